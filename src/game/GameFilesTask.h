// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/Task.h"

class MinecraftInstance;
class SettingsObject;

/// Downloads the game's files for a new instance, so that it can be played at once, even offline. This is the last step
/// of creating any instance. Aborting it ("Skip") is a success, as the first launch downloads the rest.
///
/// On errors, the instance stays as it was. The caller decides whether to keep it without the files.
class GameFilesTask : public Task
{
    Q_OBJECT

public:
    /// The instance must be complete. The task saves it at the end, as its folder may be moved afterwards.
    explicit GameFilesTask(std::unique_ptr<MinecraftInstance> instance);
    ~GameFilesTask() override;
    /// Creates a task for an untrusted instance. Asks the player before downloading the files that its own version
    /// files name, as they would be placed among the libraries that all instances use.
    static std::unique_ptr<Task> forFolder(SettingsObject* globalSettings, const QString& instanceRoot);

public slots:
    bool abort() override;

protected:
    void executeTask() override;

private:
    void confirmForeignDownloads();
    void downloadFinished();
    void saveInstanceAndEnd();

    const shared_qobject_ptr<MinecraftInstance> m_instance;
    Task::Ptr m_download; ///< null unless it is running
    bool m_isSkipped = false;
    bool m_isForeign = false;
};
