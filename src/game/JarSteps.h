// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/GameStep.h"

/// Creates a copy of the game jar that includes the jar mods, and deletes it after the launch.
class ModMinecraftJar : public GameStep
{
    Q_OBJECT

public:
    using GameStep::GameStep;

public slots:
    void finalize() override { removeJar(); }

protected:
    void executeTask() override;

private:
    QString jarPath() const;
    /// Returns false when the file still exists.
    bool removeJar();
};

/// Extracts the native libraries into a folder, which is deleted after the launch.
class ExtractNatives : public GameStep
{
    Q_OBJECT

public:
    using GameStep::GameStep;

public slots:
    void finalize() override;

protected:
    void executeTask() override;
};
