// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/AtlPackVersion.h"
#include "ui/common/Dialog.h"

class AtlOptionalModListModel;

/// Asks which optional mods of an ATLauncher pack to install.
class AtlOptionalModDialog : public Dialog
{
    Q_OBJECT

public:
    AtlOptionalModDialog(QWidget* parent, const ATLauncher::PackVersion& version,
                         const QList<ATLauncher::VersionMod>& mods);

    /// The names of the checked mods, in their original order.
    QStringList getResult() const;

private:
    void useShareCode();

    AtlOptionalModListModel* const m_model;
};
