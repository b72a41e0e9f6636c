// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/GameStep.h"

/// Brings the lists of mods up to date, for the game log to name them.
class ScanModFolders : public GameStep
{
    Q_OBJECT

public:
    using GameStep::GameStep;

protected:
    void executeTask() override;

private:
    int m_scans = 0; ///< still to wait for
};
