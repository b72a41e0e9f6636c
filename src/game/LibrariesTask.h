// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/GameUpdateTask.h"

/// Creates the folder for an instance's game, if it is missing.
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

/// Downloads the game's jar and all libraries that an instance needs. Fails when a local library is missing, which only
/// the player can supply.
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
