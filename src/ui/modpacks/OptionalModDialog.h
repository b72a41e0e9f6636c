// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/Dialog.h"

class QListWidget;

/// Asks which optional files of a modpack to enable. At first, none is checked.
class OptionalModDialog : public Dialog
{
    Q_OBJECT

public:
    OptionalModDialog(const QStringList& files, QWidget* parent);

    /// The checked files, in their original order.
    QStringList getResult() const;

private:
    void setAllChecked(Qt::CheckState state);

    QListWidget* m_list;
};
