// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FileSystem.h"
#include "resources/ResourceFolderModel.h"

namespace Net {
struct ModrinthDownloadMeta;
}

/// Downloads one version of a project into a folder of an instance, and notes there where it came from. The version
/// that was installed before goes when the new one is there; until then it stays as it was. So does the same mod from
/// the other platform. Where something else has the file's name, the new file gets a free one.
class ResourceDownloadTask : public Task
{
    Q_OBJECT

public:
    using Ptr = shared_qobject_ptr<ResourceDownloadTask>;

    /// Without a record, an older version stays beside the new one. The platforms count by the `reason`: "standalone"
    /// for the player's own choice, "dependency" or "update". With `oldFileName`, this is another version of that file,
    /// which stays disabled if it was. Else what the player has of the project makes way for one that is enabled.
    ResourceDownloadTask(ModPlatform::IndexedPack::Ptr pack, const ModPlatform::IndexedVersion& version,
                         ResourceFolderModel* folder, bool isIndexed, const QString& reason,
                         const QString& oldFileName = {});
    ~ResourceDownloadTask() override;

    const ModPlatform::IndexedPack::Ptr& pack() const { return m_pack; }
    const ModPlatform::IndexedVersion& version() const { return m_version; }

    // What makes way for the new file, as far as the folder's list tells beforehand. Null when nothing does.

    const Resource* findOldVersion() const;
    /// Another file by its name, or of a project by its name. It stays when it turns out to be something else.
    const Resource* findNamesake() const;

    bool canAbort() const override { return true; }
    bool isSettling() const override { return m_isSettling; }

public slots:
    bool abort() override;

protected slots:
    void emitFailed(QString reason) override;
    void emitAborted() override;

protected:
    void executeTask() override;

private:
    class Installation;

    const Resource* findInstalled(const std::function<bool(const Resource&)>& isMeant) const;
    QString findObstacle() const;
    /// Runs a step beside those under way. `next` follows when all of them have succeeded.
    void runStep(const Task::Ptr& step, void (ResourceDownloadTask::*next)());
    void download();
    void install();
    void finish();
    void carryShaderConfigOver();
    void letGo();

    Net::ModrinthDownloadMeta statistics() const;

    const ModPlatform::IndexedPack::Ptr m_pack;
    const ModPlatform::IndexedVersion m_version;
    const QPointer<ResourceFolderModel> m_folder;
    const bool m_isIndexed;
    const QString m_reason;
    const QString m_oldFileName;

    QList<Task::Ptr> m_steps; ///< what is under way
    bool m_isSettling = false;
    std::shared_ptr<Installation> m_installation;
};
