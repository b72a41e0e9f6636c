// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QListView>

/// A list out of which the player chooses one row. A click beside the rows or with the Ctrl key does not take the
/// choice back.
class ChoiceView : public QListView
{
public:
    using QListView::QListView;

protected:
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex& index, const QEvent* event) const override;
};
