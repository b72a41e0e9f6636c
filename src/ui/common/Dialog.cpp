// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/Dialog.h"

#include "ui/common/PageScrollArea.h"
#include "ui/common/WindowState.h"

#include <QDialogButtonBox>
#include <QEvent>
#include <QLayout>
#include <QScreen>

Dialog::Dialog(QWidget* parent, const QString& geometrySetting) : QDialog(parent), m_geometrySetting(geometrySetting)
{
    outliveParent(this);
}

void Dialog::open()
{
    setAttribute(Qt::WA_DeleteOnClose);
    QDialog::open();
}

void Dialog::setVisible(bool visible)
{
    const bool changes = visible != isVisible();
    if (changes && visible) {
        shrinkToScreen();
        if (!m_geometrySetting.isEmpty())
            WindowState::restoreGeometry(*this, m_geometrySetting);
        growToFit();
    } else if (changes && !m_geometrySetting.isEmpty()) {
        WindowState::store(m_geometrySetting, saveGeometry());
    }
    QDialog::setVisible(visible);
}

bool Dialog::event(QEvent* event)
{
    const bool isHandled = QDialog::event(event);
    if (event->type() == QEvent::LanguageChange)
        retranslate();
    if (event->type() == QEvent::LayoutRequest && isVisible())
        growToFit();
    return isHandled;
}

void Dialog::shrinkToScreen()
{
    const QSize maxSize = WindowState::maxWindowSize(*this);
    if (testAttribute(Qt::WA_Resized) && size().boundedTo(maxSize) != size())
        resize(size().boundedTo(maxSize * 0.95));
}

/// Makes room for wrapped texts, of which a layout only counts the first line.
void Dialog::growToFit()
{
    if (!layout())
        return;
    layout()->activate();                               // applies new texts
    const bool isSized = testAttribute(Qt::WA_Resized); // otherwise the dialog gets the size that its layout prefers
    const QSize minSize = layout()->totalMinimumSize();
    const int newWidth = isSized ? width() : layout()->totalSizeHint().width();
    int wanted = std::max(minSize.height(), layout()->totalMinimumHeightForWidth(newWidth));
    const int maxHeight = WindowState::maxWindowSize(*this).height();
    if (wanted > maxHeight) {
        wanted = maxHeight;
        makeScrollable();
    } else if (!isSized || height() >= wanted) {
        return;
    }
    resize(newWidth, wanted);
    const QRect room = screen()->availableGeometry();
    if (isVisible() && frameGeometry().bottom() > room.bottom()) // the buttons are at the bottom
        move(x(), room.bottom() - frameGeometry().height() + 1);
}

void Dialog::makeScrollable()
{
    if (findChild<PageScrollArea*>({}, Qt::FindDirectChildrenOnly))
        return;
    const QWidget* const contents = PageScrollArea::wrapContents(*this);
    if (auto* const buttons = contents->findChild<QDialogButtonBox*>({}, Qt::FindDirectChildrenOnly))
        layout()->addWidget(buttons);
    layout()->activate();
}

/// Detaches the window from its parent, which would delete it even if it is on the stack.
void outliveParent(QWidget* window)
{
    if (const QWidget* parent = window->parentWidget())
        QObject::connect(parent, &QObject::destroyed, window, [window] {
            if (window->testAttribute(Qt::WA_DeleteOnClose))
                return;
            window->setParent(nullptr, window->windowFlags());
            // The `exec()` of this dialog cannot return before that of a dialog on top of it.
            for (QDialog* dialog : window->findChildren<QDialog*>()) {
                if (!dialog->testAttribute(Qt::WA_DeleteOnClose))
                    dialog->hide();
            }
        });
}
