// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/HardwareInfo.h"
#include "game/GameStep.h"

/// Warns when memory is short, and asks the player whether to go on, unless the setting "LowMemWarning" is off.
class EnsureAvailableMemory : public GameStep
{
    Q_OBJECT

public:
    using GameStep::GameStep;

    /// For tests, which cannot make memory short.
    static inline int (*s_pressureLevel)() = MacOSHardwareInfo::memoryPressureLevel;

protected:
    void executeTask() override;
};

/// For launches without a network, before which nothing is downloaded.
class EnsureOfflineLibraries : public GameStep
{
    Q_OBJECT

public:
    using GameStep::GameStep;

protected:
    void executeTask() override;
};

/// Whether the Java that was found can run this version of the game.
class VerifyJavaInstall : public GameStep
{
    Q_OBJECT

public:
    using GameStep::GameStep;

protected:
    void executeTask() override;
};
