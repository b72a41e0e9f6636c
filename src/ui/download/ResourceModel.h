// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/VersionChoice.h"
#include "resources/ResourceDownloadTask.h"
#include "ui/download/ProjectListModel.h"

class QMessageBox;
class ResourceFolderModel;

namespace ResourceDownload {

using DownloadTaskPtr = ResourceDownloadTask::Ptr;

/// The projects that a search has found, their versions and details, and the downloads that the player has chosen.
/// Chosen downloads are kept when another search starts. Each kind of resource has a derived class.
///
/// The version that is proposed depends on the instance of the folder, and on what is installed there.
class ResourceModel : public ProjectListModel
{
    Q_OBJECT

public:
    ~ResourceModel() override;

    void setFolder(ResourceFolderModel* folder);
    /// Only offers other versions of this file from now on, and ignores the filter.
    void setVersionToChange(const Packwiz::V1::Mod& record);

    void searchWithTerm(const QString& term, int sorting, bool hasFilterChanged) override;

    using ProjectListModel::packAt;
    /// Returns null for an invalid index.
    ModPlatform::IndexedPack::Ptr packAt(const QModelIndex& index) const;
    /// Loads the versions and details of the project, unless they are loaded. A new search aborts the requests.
    void loadEntry(const QModelIndex& index);

    /// Returns the `fileId` of the installed version, or a null variant when the project is not installed.
    QVariant getInstalledPackVersion(const ModPlatform::IndexedPack& pack) const;
    bool isPackInstalled(const ModPlatform::IndexedPack& pack) const;
    /// Whether to offer the version to the player.
    virtual bool checkVersionFilters(const ModPlatform::IndexedVersion&) const { return true; }
    /// Returns the filter as criteria, limited to the instance's game version if that passes the filter.
    virtual ModPlatform::VersionCriteria createVersionCriteria() const;
    /// Returns the index in `pack.versions` of the version that is preselected, or -1 when none fits.
    int indexOfProposedVersion(const ModPlatform::IndexedPack& pack) const;

    const QList<DownloadTaskPtr>& selectedPacks() const { return m_selected; }
    bool isChosen(const ModPlatform::IndexedPack& pack) const { return downloadOf(pack) != nullptr; }
    /// Adds the download, and marks the version in `pack->versions`. Call `removePack` first to replace a version.
    void addPack(const ModPlatform::IndexedPack::Ptr& pack, const ModPlatform::IndexedVersion& version,
                 ResourceFolderModel* folder, bool isIndexed, const QString& reason);
    void removePack(const QString& name);

    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;

signals:
    void versionListUpdated(const QModelIndex& index);
    /// Emitted after an error message. The next `loadEntry` tries again.
    void versionListFailed(const QModelIndex& index);
    void projectInfoUpdated(const QModelIndex& index);

protected:
    ResourceModel(ModPlatform::ResourceProvider provider, ModPlatform::ResourceType type);

    virtual ResourceAPI::VersionSearchArgs createVersionsArguments(const ModPlatform::IndexedPack::Ptr& pack) const;
    bool isChangingVersion() const { return m_versionToChange.has_value(); }

private:
    /// Runs the latest request first: players move through a list, and wait at the project where they stop.
    class InfoJob : public ConcurrentTask
    {
    public:
        using ConcurrentTask::ConcurrentTask;
        void prependTask(Task::Ptr task)
        {
            m_queue.prepend(std::move(task));
            scheduleNextSubTask(); // otherwise the task waits until another one ends
        }
    };

    std::optional<ModPlatform::IndexedVersion> installedVersion(const ModPlatform::IndexedPack& pack) const;
    void clearInstalledCache();

    const ResourceDownloadTask* downloadOf(const ModPlatform::IndexedPack& pack) const;
    void markChosenVersion(ModPlatform::IndexedPack& pack);

    void loadVersions(const ModPlatform::IndexedPack::Ptr& pack, const std::shared_ptr<bool>& isErrorShown);
    void loadInfo(const ModPlatform::IndexedPack::Ptr& pack, const std::shared_ptr<bool>& isErrorShown);
    void runInfoRequest(const Net::JsonRequest::Ptr& request);
    void dropInfoRequests();
    void reportSearchFailure(int code);
    void showError(const QString& text);

    QModelIndex indexOf(const ModPlatform::IndexedPack& pack) const;
    void announce(const ModPlatform::IndexedPack& pack, void (ResourceModel::*news)(const QModelIndex&));

    QPointer<ResourceFolderModel> m_folder;
    std::optional<ModPlatform::IndexedVersion> m_versionToChange; ///< set by `setVersionToChange`
    /// By `projectKey`. Cached until the folder changes, as rows look them up whenever they are painted.
    mutable std::optional<QHash<QString, ModPlatform::IndexedVersion>> m_installed;

    QList<DownloadTaskPtr> m_selected;

    InfoJob m_infoJob; ///< requests for versions and details
    QSet<const ModPlatform::IndexedPack*> m_loadingVersions;
    QSet<const ModPlatform::IndexedPack*> m_loadingInfo;
    QPointer<QMessageBox> m_error;
};

} // namespace ResourceDownload
