// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/VersionBox.h"

#include "ui/common/PlainToolTips.h"

#include <QAbstractItemView>
#include <QEvent>
#include <QScreen>
#include <QStyleOptionComboBox>

#include <algorithm>

VersionBox::VersionBox(QWidget* parent) : QComboBox(parent)
{
    setStyleSheet("combobox-popup: 0;"); // otherwise the popup covers the whole screen in some styles
    setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(8);
    view()->setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
    view()->setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
    view()->setTextElideMode(Qt::ElideMiddle);
    view()->parentWidget()->setMaximumHeight(300);
}

void VersionBox::setVersions(const QString& project, const QList<Version>& versions, const QString& textForNone,
                             const QVariant& idForNone)
{
    const QSignalBlocker blocker(this);
    m_project = project;
    clear();
    if (versions.isEmpty())
        addItem(textForNone, idForNone);
    QString longest = itemText(0);
    for (const Version& version : versions) {
        addItem(version.label, version.id);
        if (version.label.size() > longest.size())
            longest = version.label;
    }
    // The popup must be wide, as all versions may look alike when they are cut to the width of the box.
    view()->setMinimumWidth(std::min(window()->width(), fontMetrics().horizontalAdvance(longest + "MMMM")));
}

/// Moves the popup onto the screen, as Qt places it as if it were as narrow as the box.
void VersionBox::showPopup()
{
    QComboBox::showPopup();
    QWidget* const popup = view()->window();
    const QRect space = screen()->availableGeometry();
    popup->move(std::max(space.left(), std::min(popup->x(), space.right() + 1 - popup->width())), popup->y());
}

/// Shortens the text with an ellipsis, as styles cut it off without one.
void VersionBox::initStyleOption(QStyleOptionComboBox* option) const
{
    QComboBox::initStyleOption(option);
    const QRect field = style()->subControlRect(QStyle::CC_ComboBox, option, QStyle::SC_ComboBoxEditField, this);
    const int room = field.width() - 2;
    if (fontMetrics().horizontalAdvance(option->currentText) > room)
        option->currentText = fontMetrics().elidedText(withoutProjectName(option->currentText), Qt::ElideMiddle, room);
}

/// Removes the project's name, which alone may fill the box.
QString VersionBox::withoutProjectName(const QString& label) const
{
    const auto difference = std::ranges::mismatch(label, m_project);
    qsizetype same = difference.in1 - label.begin();
    const bool isWhole = difference.in2 == m_project.end() && label.mid(same, 1) == " ";
    same = isWhole ? same + 1 : label.left(same).lastIndexOf(' ') + 1;
    return same == 0 ? label : "…" + label.mid(same);
}

/// Shows the whole text as a tool tip when the box shortens it.
bool VersionBox::event(QEvent* event)
{
    if (event->type() == QEvent::ToolTip) {
        QStyleOptionComboBox option;
        initStyleOption(&option);
        setToolTip(option.currentText == currentText() ? QString() : PlainToolTips::toolTip(currentText()));
    }
    return QComboBox::event(event);
}
