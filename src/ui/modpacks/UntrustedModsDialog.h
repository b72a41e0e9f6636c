// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/Dialog.h"

/// Warns of files in a modpack that are on no mod platform. Players can only continue after some seconds.
class UntrustedModsDialog : public Dialog
{
    Q_OBJECT

public:
    UntrustedModsDialog(const QStringList& files, QWidget* parent);
};
