// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStyledItemDelegate>

/// A delegate for names and pictures from outside. Removes line breaks, as many lists give all rows the height of the
/// first one, and shrinks pictures that would be cut off.
class NameDelegate : public QStyledItemDelegate
{
public:
    using QStyledItemDelegate::QStyledItemDelegate;

    QString displayText(const QVariant& value, const QLocale& locale) const override
    {
        return QStyledItemDelegate::displayText(value, locale).simplified();
    }

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override
    {
        QStyledItemDelegate::initStyleOption(option, index);
        constexpr QSize margins(6, 0);
        if (!option->rect.isEmpty()) // is empty when the view only needs the cell's size
            option->decorationSize = option->decorationSize.boundedTo(option->rect.size() - margins);
    }
};
