// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/HardwareInfo.h"
#include "game/GameStep.h"

/// Warns when memory is low, and asks the player whether to continue, unless the setting "LowMemWarning" is off.
class EnsureAvailableMemory : public GameStep
{
    Q_OBJECT

public:
    using GameStep::GameStep;

    /// Replaced by tests.
    static inline int (*s_pressureLevel)() = MacOSHardwareInfo::memoryPressureLevel;

protected:
    void executeTask() override;
};

/// Fails when libraries are missing. For offline launches, which download nothing.
class EnsureOfflineLibraries : public GameStep
{
    Q_OBJECT

public:
    using GameStep::GameStep;

protected:
    void executeTask() override;
};

/// Checks whether the instance's Java can run this version of the game.
class VerifyJavaInstall : public GameStep
{
    Q_OBJECT

public:
    using GameStep::GameStep;

protected:
    void executeTask() override;
};
