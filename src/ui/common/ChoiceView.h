// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QListView>

/// A list from which the player chooses one row. A click beside the rows or with the Ctrl key does not clear the
/// selection.
class ChoiceView : public QListView
{
public:
    using QListView::QListView;

protected:
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex& index, const QEvent* event) const override;
};
