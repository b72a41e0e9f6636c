// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/CustomMessageBox.h"

#include "ui/common/LabelLinks.h"

#include <QAbstractButton>
#include <QLabel>
#include <QLayout>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>

namespace {

constexpr int widthOfWrappedText = 500; // as in `QMessageBox`

/// Makes a long text scroll, as it could push the buttons off the screen.
void makeTextScrollable(QMessageBox& box)
{
    auto* label = box.findChild<QLabel*>("qt_msgbox_label", Qt::FindDirectChildrenOnly);
    if (!label)
        return;
    const int width = std::min(label->sizeHint().width(), widthOfWrappedText);
    const int room = box.screen()->availableSize().height() * 2 / 3;
    label->setWordWrap(true);
    if (label->heightForWidth(width) <= room)
        return;
    auto* area = new QScrollArea(&box);
    area->setFrameShape(QFrame::NoFrame);
    area->setWidgetResizable(true);
    area->setMinimumSize(width + area->verticalScrollBar()->sizeHint().width(), room);
    delete box.layout()->replaceWidget(label, area);
    area->setWidget(label);
    area->show();
}

/// A message box that opens its links with `enableLinks`, as they may come from outside.
class LinkedMessageBox : public QMessageBox
{
public:
    using QMessageBox::QMessageBox;

protected:
    void showEvent(QShowEvent* event) override
    {
        for (QLabel* label : findChildren<QLabel*>()) {
            if (label->openExternalLinks())
                enableLinks(label);
        }
        makeTextScrollable(*this);
        QMessageBox::showEvent(event);
    }

    /// Keeps the whole text visible when the window manager makes the box narrower, as some do at a scale of 150 %.
    void resizeEvent(QResizeEvent* event) override
    {
        QMessageBox::resizeEvent(event);
        if (const int needed = layout()->totalHeightForWidth(width()); needed > height())
            setFixedHeight(needed + 1); // the window manager may round the height down, too
    }
};

/// Shows the box until the player closes it, even if its parent is deleted.
void showAndOutliveParent(QMessageBox* box)
{
    box->setAttribute(Qt::WA_DeleteOnClose);
    if (const QWidget* parent = box->parentWidget())
        QObject::connect(parent, &QObject::destroyed, box, [box] {
            if (box->isHidden()) // the player has closed it just now
                return;
            box->setParent(nullptr, box->windowFlags());
            box->show();
        });
    box->show();
}

} // namespace

bool CustomMessageBox::confirm(QWidget* parent, const QString& title, const QString& question, QMessageBox::Icon icon,
                               QMessageBox::StandardButton defaultButton)
{
    return plain(parent, title, question, icon, QMessageBox::Yes | QMessageBox::No, defaultButton)->exec() ==
           QMessageBox::Yes;
}

void CustomMessageBox::showError(QWidget* parent, const QString& title, const QString& reason)
{
    showMessage(parent, title, reason, QMessageBox::Critical);
}

void CustomMessageBox::showMessage(QWidget* parent, const QString& title, const QString& text, QMessageBox::Icon icon)
{
    showAndOutliveParent(plain(parent, title, text, icon));
}

void CustomMessageBox::showHtml(QWidget* parent, const QString& title, const QString& html, QMessageBox::Icon icon)
{
    showAndOutliveParent(selectable(parent, title, html, icon));
}

QMessageBox* CustomMessageBox::plain(QWidget* parent, const QString& title, const QString& text, QMessageBox::Icon icon,
                                     QMessageBox::StandardButtons buttons, QMessageBox::StandardButton defaultButton)
{
    QMessageBox* const box = selectable(parent, title, text, icon, buttons, defaultButton);
    box->setTextFormat(Qt::PlainText);
    box->setAttribute(Qt::WA_DeleteOnClose);
    return box;
}

QMessageBox* CustomMessageBox::selectable(QWidget* parent, const QString& title, const QString& text,
                                          QMessageBox::Icon icon, QMessageBox::StandardButtons buttons,
                                          QMessageBox::StandardButton defaultButton, QCheckBox* checkBox)
{
    auto* box = new LinkedMessageBox(icon, title, text, buttons, parent);
    box->setDefaultButton(defaultButton);
    box->setTextInteractionFlags(Qt::TextBrowserInteraction);
    if (checkBox)
        box->setCheckBox(checkBox);

    // Selectable text would get the focus first.
    const QList<QAbstractButton*> all = box->buttons();
    if (defaultButton == QMessageBox::NoButton && !all.isEmpty())
        all.first()->setFocus();
    return box;
}
