// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/Dialog.h"

/// Warns of a modpack with files that no mod platform vouches for. Players can only go on after a moment to read that.
class UntrustedModsDialog : public Dialog
{
    Q_OBJECT

public:
    UntrustedModsDialog(const QStringList& files, QWidget* parent);
};
