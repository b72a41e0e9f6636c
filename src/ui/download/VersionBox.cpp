// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/VersionBox.h"

#include <QAbstractItemView>
#include <QStyleOptionComboBox>

#include <algorithm>

VersionBox::VersionBox(QWidget* parent) : QComboBox(parent)
{
    setStyleSheet("combobox-popup: 0;"); // else it covers the whole screen in some styles
    setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    setMinimumContentsLength(8);
    view()->setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
    view()->setVerticalScrollMode(QAbstractItemView::ScrollPerPixel);
    view()->parentWidget()->setMaximumHeight(300);
}

void VersionBox::setVersions(const QList<Version>& versions, const QString& textForNone, const QVariant& idForNone)
{
    const QSignalBlocker blocker(this);
    clear();
    if (versions.isEmpty())
        addItem(textForNone, idForNone);
    QString longest = itemText(0);
    for (const Version& version : versions) {
        addItem(version.label, version.id);
        if (version.label.size() > longest.size())
            longest = version.label;
    }
    // The box may be so narrow that all versions look alike.
    view()->setMinimumWidth(std::min(window()->width(), fontMetrics().horizontalAdvance(longest + "MMMM")));
}

/// Styles cut a text that is too long as if it ended there.
void VersionBox::initStyleOption(QStyleOptionComboBox* option) const
{
    QComboBox::initStyleOption(option);
    const QRect field = style()->subControlRect(QStyle::CC_ComboBox, option, QStyle::SC_ComboBoxEditField, this);
    option->currentText = fontMetrics().elidedText(option->currentText, Qt::ElideRight, field.width() - 2);
}
