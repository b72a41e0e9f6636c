// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/ChoiceView.h"

// Turns mouse and keyboard commands that would clear the selection into no change. Calls without
// an event, from code, pass unchanged.
QItemSelectionModel::SelectionFlags ChoiceView::selectionCommand(const QModelIndex& index, const QEvent* event) const
{
    const auto command = QListView::selectionCommand(index, event);
    const bool wouldDeselect = !index.isValid() || command.testFlag(QItemSelectionModel::Deselect);
    return event && wouldDeselect ? QItemSelectionModel::NoUpdate : command;
}
