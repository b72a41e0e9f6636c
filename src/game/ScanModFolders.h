// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/GameStep.h"

/// Updates the lists of mods, which are printed into the game log.
class ScanModFolders : public GameStep
{
    Q_OBJECT

public:
    using GameStep::GameStep;

protected:
    void executeTask() override;

private:
    int m_scans = 0; ///< the number of running scans
};
