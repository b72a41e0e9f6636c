// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/VersionChoice.h"
#include "resources/ResourceDownloadTask.h"
#include "ui/download/ProjectListModel.h"

class QMessageBox;
class ResourceFolderModel;

namespace ResourceDownload {

using DownloadTaskPtr = ResourceDownloadTask::Ptr;

/// The projects that a search has found, with what the player has chosen of them and what the platform tells of a
/// single one. A choice outlasts the search that found it. What sets the kinds of projects apart is in the derived
/// classes.
///
/// What is proposed depends on the folder for which the player chooses: on its instance, and on what lies there.
class ResourceModel : public ProjectListModel
{
    Q_OBJECT

public:
    ~ResourceModel() override;

    void setFolder(ResourceFolderModel* folder);
    /// From now on only other versions of this file are offered. All of them, whatever the filter says.
    void changeOnly(const Packwiz::V1::Mod& record);

    void searchWithTerm(const QString& term, int sorting, bool hasFilterChanged) override;

    using ProjectListModel::packAt;
    /// Null for any other index.
    ModPlatform::IndexedPack::Ptr packAt(const QModelIndex& index) const;
    /// Asks for the versions and details of the project that are not known yet. A new search drops the requests.
    void loadEntry(const QModelIndex& index);

    /// The `fileId` of the version in the folder; null when the project is not installed.
    QVariant getInstalledPackVersion(const ModPlatform::IndexedPack& pack) const;
    bool isPackInstalled(const ModPlatform::IndexedPack& pack) const;
    /// Whether the version is offered.
    virtual bool checkVersionFilters(const ModPlatform::IndexedVersion&) const { return true; }
    /// What versions of any project are wanted for. What the filter leaves open, the instance decides.
    virtual ModPlatform::VersionWish createWish() const;
    /// What players get who don't choose a version: its place among all versions of the project. -1 when none is
    /// offered.
    int proposedVersion(const ModPlatform::IndexedPack& pack) const;

    const QList<DownloadTaskPtr>& selectedPacks() const { return m_selected; }
    bool isChosen(const ModPlatform::IndexedPack& pack) const { return downloadOf(pack) != nullptr; }
    /// Marks the version in the project's own list. To choose another version, first remove this one.
    void addPack(const ModPlatform::IndexedPack::Ptr& pack, const ModPlatform::IndexedVersion& version,
                 ResourceFolderModel* folder, bool isIndexed, const QString& reason);
    void removePack(const QString& name);

    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;

signals:
    void versionListUpdated(const QModelIndex& index);
    /// The player was told. The next `loadEntry` asks again.
    void versionListFailed(const QModelIndex& index);
    void projectInfoUpdated(const QModelIndex& index);

protected:
    ResourceModel(ModPlatform::ResourceProvider provider, ModPlatform::ResourceType type);

    virtual ResourceAPI::VersionSearchArgs createVersionsArguments(const ModPlatform::IndexedPack::Ptr& pack) const;
    bool isChangingOnly() const { return m_changed.has_value(); }

private:
    /// Begins with the latest request: players run through a list, and wait at the project where they stop.
    class InfoJob : public ConcurrentTask
    {
    public:
        using ConcurrentTask::ConcurrentTask;
        void addFirst(Task::Ptr task)
        {
            m_queue.prepend(std::move(task));
            scheduleNextSubTask(); // else the task waits until another one ends
        }
    };

    std::optional<ModPlatform::IndexedVersion> installedVersion(const ModPlatform::IndexedPack& pack) const;
    void forgetInstalled();

    const ResourceDownloadTask* downloadOf(const ModPlatform::IndexedPack& pack) const;
    void markChosenVersion(ModPlatform::IndexedPack& pack);

    void loadVersions(const ModPlatform::IndexedPack::Ptr& pack, const std::shared_ptr<bool>& isPlayerTold);
    void loadInfo(const ModPlatform::IndexedPack::Ptr& pack, const std::shared_ptr<bool>& isPlayerTold);
    void runInfoRequest(const Net::JsonRequest::Ptr& request);
    void dropInfoRequests();
    void reportSearchFailure(int code);
    void showError(const QString& text);

    QModelIndex indexOf(const ModPlatform::IndexedPack& pack) const;
    void announce(const ModPlatform::IndexedPack& pack, void (ResourceModel::*news)(const QModelIndex&));

    QPointer<ResourceFolderModel> m_folder;
    std::optional<ModPlatform::IndexedVersion> m_changed; ///< no value while any project can be chosen
    /// By project. Rows ask for it whenever they are painted, so it is kept until the folder changes.
    mutable std::optional<QHash<QString, ModPlatform::IndexedVersion>> m_installed;

    QList<DownloadTaskPtr> m_selected;

    InfoJob m_infoJob; ///< requests for versions and details
    QSet<const ModPlatform::IndexedPack*> m_loadingVersions;
    QSet<const ModPlatform::IndexedPack*> m_loadingInfo;
    QPointer<QMessageBox> m_error;
};

} // namespace ResourceDownload
