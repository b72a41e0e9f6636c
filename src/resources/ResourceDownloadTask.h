// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FileSystem.h"
#include "resources/ResourceFolderModel.h"

namespace Net {
struct ModrinthDownloadMeta;
}

/// Downloads a version of a project into a folder of an instance, with a metadata file. Replaces the previously
/// installed version, or the same mod from elsewhere. Files that the player has added or edited go to the trash; where
/// that fails, so does the task. If another file already has the name, the new file gets a free one.
class ResourceDownloadTask : public Task
{
    Q_OBJECT

public:
    using Ptr = shared_qobject_ptr<ResourceDownloadTask>;

    /// Without `isIndexed`, writes no metadata, and keeps older versions with other names unless they are the same mod.
    /// `reason` is for the platforms' statistics: "standalone" for the player's own choice, "dependency" or "update".
    /// With `oldFileName`, replaces that file, and keeps it disabled if it was. Otherwise replaces the installed
    /// version of the project by an enabled file.
    ResourceDownloadTask(ModPlatform::IndexedPack::Ptr pack, const ModPlatform::IndexedVersion& version,
                         ResourceFolderModel* folder, bool isIndexed, const QString& reason,
                         const QString& oldFileName = {});
    ~ResourceDownloadTask() override;

    const ModPlatform::IndexedPack::Ptr& pack() const { return m_pack; }
    const ModPlatform::IndexedVersion& version() const { return m_version; }

    /// Returns the resource that the new file will replace, according to the folder's list, or null.
    const Resource* findOldVersion() const;
    /// A resource with the same file name, or a similar one. It is only replaced if it is the same mod.
    const Resource* findSimilar() const;
    /// Whether the resource is of the same project, or has its name.
    bool isSimilar(const Resource& installed) const;

    bool canAbort() const override { return true; }
    bool isSyncingToDisk() const override { return m_isSyncing; }

public slots:
    bool abort() override;

protected slots:
    void emitFailed(QString reason) override;
    void emitAborted() override;

protected:
    void executeTask() override;

private:
    class Installation;
    using ModIds = QHash<QString, QString>; ///< the id of the first mod in a file, by its name without ".disabled"

    const Resource* findInstalled(const std::function<bool(const Resource&)>& isMeant) const;
    ModIds allInstalledModIds() const;
    QString checkVersionAndCreateFolder() const;
    /// Runs a step in parallel with the running ones. Calls `next` when all of them have succeeded.
    void runStep(const Task::Ptr& step, void (ResourceDownloadTask::*next)());
    void download();
    void install();
    void finish();
    void renameShaderConfig();
    void abortStepsAndCleanUp();

    Net::ModrinthDownloadMeta statisticsForModrinth() const;

    const ModPlatform::IndexedPack::Ptr m_pack;
    const ModPlatform::IndexedVersion m_version;
    const QPointer<ResourceFolderModel> m_folder;
    const bool m_isIndexed;
    const QString m_reason;
    const QString m_oldFileName;

    QList<Task::Ptr> m_steps; ///< the running steps
    bool m_isSyncing = false;
    std::shared_ptr<Installation> m_installation;
};
