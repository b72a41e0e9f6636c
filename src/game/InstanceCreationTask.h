// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/InstanceQuestions.h"
#include "instances/InstanceTask.h"
#include "tasks/SharedQObjectPtr.h"

#include <QStringList>

class MinecraftInstance;
class QDir;

/// Builds a game instance, or the new version of one that exists, and fetches the game's files, so that it can be
/// played at once. Those who build from a modpack say what is in it.
///
/// The files that the new version no longer has are renamed first. They go when the new ones are in their place, and
/// come back when anything fails.
class InstanceCreationTask : public InstanceTask
{
    Q_OBJECT

public:
    InstanceCreationTask() = default;
    ~InstanceCreationTask() override;

    /// Removes a file of the old version, if this becomes an update of that. The path is relative to `dir` and does not
    /// lead out of it. The player is asked once about worlds. A mod's twin is its file in the other of its two states,
    /// enabled and disabled.
    void scheduleToDelete(QWidget* parent, const QDir& dir, const QString& path, bool withDisabledTwin = false);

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

    bool m_abortRequested = false;
    QString m_errorMessage;

private:
    bool endIfAborted();
    void downloadGameFiles();
    void gameFilesFinished();
    void finish();
    void fail(const QString& reason);

    void schedule(const QDir& dir, const QString& path);
    bool setOldFilesAside();
    void putOldFilesBack();
    void dropOldFiles();

    SavesAnswer m_savesAnswer = SavesAnswer::NotAsked;
    QStringList m_scheduled;
    QStringList m_setAside; ///< the paths where they were
    shared_qobject_ptr<MinecraftInstance> m_instance;
    Task::Ptr m_gameFiles; ///< while it runs; it works on the instance, so it goes first
};
