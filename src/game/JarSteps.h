// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/GameStep.h"

/// Makes the game jar with the jar mods in it, which exists only while the launch runs.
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
    /// Whether none is left.
    bool removeJar();
};

/// Unpacks the native libraries into a folder that exists only while the launch runs.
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
