// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QTreeWidget>

/// A table of names and values. The tab key moves from a name to its value. In a `QTreeWidget`, it would move to the
/// next name.
class VariableList : public QTreeWidget
{
public:
    using QTreeWidget::QTreeWidget;

protected:
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override
    {
        if (action != MoveNext && action != MovePrevious)
            return QTreeWidget::moveCursor(action, modifiers);
        const int cell = 2 * currentIndex().row() + currentIndex().column() + (action == MoveNext ? 1 : -1);
        return model()->index(cell / 2, cell % 2);
    }
};
