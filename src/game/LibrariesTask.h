// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/GameUpdateTask.h"

/// Makes sure that an instance has a folder for its game.
class FoldersTask : public Task
{
    Q_OBJECT

public:
    explicit FoldersTask(MinecraftInstance* instance) : m_instance(instance) {}

protected:
    void executeTask() override;

private:
    MinecraftInstance* const m_instance;
};

/// Fetches the game's jar and all others that an instance needs to start it. Those that only the player can supply have
/// to be there.
class LibrariesTask : public GameUpdateTask
{
    Q_OBJECT

public:
    using GameUpdateTask::GameUpdateTask;

protected:
    void executeTask() override;

private slots:
    void jarlibFailed(const QString& reason);
};
