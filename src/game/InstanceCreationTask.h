// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/InstanceQuestions.h"
#include "instances/InstanceTask.h"
#include "tasks/SharedQObjectPtr.h"

#include <QStringList>

class MinecraftInstance;
class QDir;

/// Builds a game instance, or the next version of one that exists, and fetches the game's files, so that it can be
/// played at once. Without these files a new instance stays, with a warning, while an update fails. A subclass knows
/// what the instance is made of.
class InstanceCreationTask : public InstanceTask
{
    Q_OBJECT

public:
    /// Names a file that the old version brought and the next one has no more. A path that leads out of `dir` is
    /// ignored, and so are worlds when the player, who is asked once, wants to keep them. The twin is the same mod
    /// disabled, or enabled if the path is of a disabled one. False when this task is gone after the question.
    bool scheduleToDelete(QWidget* parent, const QDir& dir, const QString& path, bool withDisabledTwin = false);

public slots:
    /// Once the game's files are being fetched, this skips the rest of them, and the instance is made all the same.
    bool abort() override;

protected:
    void executeTask() override;

    // Both may run event loops.

    /// Settles whether this is an update of an existing instance. True when there is nothing left to do.
    virtual bool updateInstance() { return false; }
    /// Builds the instance in the staging folder. Without one, `m_errorMessage` says why, or the player has cancelled.
    virtual std::unique_ptr<MinecraftInstance> createInstance();
    /// What the player reads when there is no instance.
    virtual QString describeFailure() const;

    /// An instance in the staging folder, without components, that has the name of this task.
    std::unique_ptr<MinecraftInstance> beginInstance() const;
    /// Writes the settings and components. Null, with an error message, when the disk does not take them.
    std::unique_ptr<MinecraftInstance> endInstance(std::unique_ptr<MinecraftInstance> instance);

    bool m_abortRequested = false;
    QString m_errorMessage;

private:
    bool endIfAborted();
    void fetchGameFiles(std::unique_ptr<MinecraftInstance> instance);
    void gameFilesFailed(const QString& reason);

    void schedule(const QDir& dir, const QString& path);

    SavesAnswer m_savesAnswer = SavesAnswer::NotAsked;
    Task::Ptr m_gameFiles;
};
