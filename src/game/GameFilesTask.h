// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/Task.h"

class MinecraftInstance;
class SettingsObject;

/// The last half of every way to a new instance: fetches what its game needs, so that it can be played at once, also
/// offline. Its abort button says "Skip", and that is a success: the first launch fetches the rest.
///
/// A failure leaves the instance as it was. The caller decides whether it is of use without the files.
class GameFilesTask : public Task
{
    Q_OBJECT

public:
    /// The instance is finished. This task saves it, as its folder may move afterwards.
    explicit GameFilesTask(std::unique_ptr<MinecraftInstance> instance);
    ~GameFilesTask() override;
    /// For an instance that anybody may have made. The player decides whether its own version files are followed: they
    /// can put files among the libraries of all instances, which run them.
    static std::unique_ptr<Task> forFolder(SettingsObject* globalSettings, const QString& instanceRoot);

public slots:
    bool abort() override;

protected:
    void executeTask() override;

private:
    void askForTrust();
    void downloadFinished();
    void saveAndEnd();

    const shared_qobject_ptr<MinecraftInstance> m_instance;
    Task::Ptr m_download; ///< while it runs
    bool m_isSkipped = false;
    bool m_isForeign = false;
};
