// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/InstanceQuestions.h"
#include "instances/InstanceTask.h"
#include "tasks/SharedQObjectPtr.h"

#include <QStringList>

class MinecraftInstance;
class QDir;

/// Base class for tasks that create or update a game instance. A subclass builds the instance; this class then
/// downloads the game's files. If that fails, a new instance is kept with a warning, while an update fails.
class InstanceCreationTask : public InstanceTask
{
    Q_OBJECT

public:
    /// Schedules the deletion of a file that the next version lacks. Ignores paths that lead out of `dir`. At the first
    /// world, asks the player whether to keep all worlds. `withDisabledTwin` also deletes the same mod with or without
    /// ".disabled". Returns false when this task was deleted during the question.
    bool scheduleToDelete(QWidget* parent, const QDir& dir, const QString& path, bool withDisabledTwin = false);

public slots:
    /// While the game's files are being downloaded, only skips the rest of them; the instance is still created.
    bool abort() override;

protected:
    void executeTask() override;

    // These two may run event loops.

    /// Decides whether to update an existing instance. Returns true when there is nothing left to do.
    virtual bool updateInstance() { return false; }
    /// Builds the instance in the staging folder. Returns null when cancelled, or with an `m_errorMessage`.
    virtual std::unique_ptr<MinecraftInstance> createInstance();
    /// The error message for the player when there is no instance.
    virtual QString describeFailure() const;

    /// Creates an instance without components in the staging folder, with the name of this task.
    std::unique_ptr<MinecraftInstance> createEmptyInstance() const;
    /// Saves the settings and components. On errors, returns null and sets `m_errorMessage`.
    std::unique_ptr<MinecraftInstance> saveInstance(std::unique_ptr<MinecraftInstance> instance);

    bool m_abortRequested = false;
    QString m_errorMessage;

private:
    bool endIfAborted();
    void fetchGameFiles(std::unique_ptr<MinecraftInstance> instance);
    void failUpdateOrFinish(const QString& reason);

    void addObsoleteFile(const QDir& dir, const QString& path);

    SavesAnswer m_savesAnswer = SavesAnswer::NotAsked;
    Task::Ptr m_gameFiles;
};
