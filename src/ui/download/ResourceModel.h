// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/ProjectSearch.h"
#include "resources/ResourceDownloadTask.h"
#include "ui/download/ProjectLogos.h"
#include "ui/download/ProjectRole.h"

#include <QAbstractListModel>

class QMessageBox;
class ResourceFolderModel;

namespace ResourceDownload {

using DownloadTaskPtr = ResourceDownloadTask::Ptr;

/// The projects that a search on one platform has found, a page at a time, and what the player has chosen of them.
/// A choice outlasts the search that found it. What sets the kinds of projects apart is in the derived classes.
class ResourceModel : public QAbstractListModel
{
    Q_OBJECT

public:
    ~ResourceModel() override;

    const ResourceAPI& api() const { return ResourceAPI::of(m_provider); }
    /// The folder in the cache for logos and for the images of descriptions.
    QString iconCacheBase() const;

    /// Starts anew, unless that would only repeat the last search. What has failed is asked for again.
    /// A term of "#" and an id finds that one project.
    void searchWithTerm(const QString& term, int sorting, bool hasFilterChanged = false);
    /// Until the first answer to a new search is there, or an answer with more.
    bool isSearching() const { return m_search.isRunning(); }

    /// Null for any other index.
    ModPlatform::IndexedPack::Ptr packAt(const QModelIndex& index) const;
    /// Asks for what the platform has not told yet of the project, unless that is under way. A new search drops it.
    void loadEntry(const QModelIndex& index);

    /// The `fileId` of the one in the instance; null when there is none.
    virtual QVariant getInstalledPackVersion(const ModPlatform::IndexedPack&) const { return {}; }
    virtual bool isPackInstalled(const ModPlatform::IndexedPack&) const { return false; }
    /// Whether the version is offered.
    virtual bool checkVersionFilters(const ModPlatform::IndexedVersion&) const { return true; }

    const QList<DownloadTaskPtr>& selectedPacks() const { return m_selected; }
    bool isChosen(const ModPlatform::IndexedPack& pack) const { return downloadOf(pack) != nullptr; }
    /// Marks the version in the project's own list. Whoever chooses another one removes this one before.
    void addPack(const ModPlatform::IndexedPack::Ptr& pack, const ModPlatform::IndexedVersion& version,
                 ResourceFolderModel* folder, bool isIndexed, const QString& reason);
    void removePack(const QString& name);

    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    int rowCount(const QModelIndex& parent = {}) const override;
    bool canFetchMore(const QModelIndex& parent) const override;
    void fetchMore(const QModelIndex& parent) override;

signals:
    /// Each request of the search, when it starts.
    void searchStarted(Task* request);
    /// `isSearching` has become false, well or not.
    void searchEnded();
    void versionListUpdated(const QModelIndex& index);
    /// The player was told. The next `loadEntry` asks again.
    void versionListFailed(const QModelIndex& index);
    void projectInfoUpdated(const QModelIndex& index);

protected:
    ResourceModel(ModPlatform::ResourceProvider provider, ModPlatform::ResourceType type);

    /// For the next page. Its text and offset come later.
    virtual ResourceAPI::SearchArgs createSearchArguments();
    virtual ResourceAPI::VersionSearchArgs createVersionsArguments(const ModPlatform::IndexedPack::Ptr& pack) const;
    /// Whether a project is listed.
    virtual bool checkFilters(const ModPlatform::IndexedPack&) const { return true; }

private:
    using Packs = ProjectSearch::Projects;

    /// Does first what was added last: players run through a list, and wait where they stop.
    class InfoJob : public ConcurrentTask
    {
    public:
        using ConcurrentTask::ConcurrentTask;
        void addFirst(Task::Ptr task)
        {
            m_queue.prepend(std::move(task));
            scheduleNextSubTask(); // else it waits until another one ends
        }
    };

    void clear();
    void appendFound(const Packs& found);
    void append(Packs packs);
    ModPlatform::IndexedPack::Ptr chosenOr(const ModPlatform::IndexedPack::Ptr& found) const;
    const ResourceDownloadTask* downloadOf(const ModPlatform::IndexedPack& pack) const;
    void markChosenVersion(ModPlatform::IndexedPack& pack);

    void loadVersions(const ModPlatform::IndexedPack::Ptr& pack, const std::shared_ptr<bool>& isPlayerTold);
    void loadInfo(const ModPlatform::IndexedPack::Ptr& pack, const std::shared_ptr<bool>& isPlayerTold);
    void runInfoRequest(const Net::JsonRequest::Ptr& request);
    void dropInfoRequests();
    void reportSearchFailure(const QString& reason, int code);
    void showError(const QString& text);

    QModelIndex indexOf(const ModPlatform::IndexedPack& pack) const;
    void announce(const ModPlatform::IndexedPack& pack, void (ResourceModel::*news)(const QModelIndex&));
    void announceLogo(const QString& url);

    const ModPlatform::ResourceProvider m_provider;
    const ModPlatform::ResourceType m_type;
    int m_sorting = 0;
    ProjectSearch m_search;
    Packs m_packs;
    QList<DownloadTaskPtr> m_selected;

    InfoJob m_infoJob; ///< requests for versions and details
    QSet<const ModPlatform::IndexedPack*> m_loadingVersions;
    QSet<const ModPlatform::IndexedPack*> m_loadingInfo;
    QPointer<QMessageBox> m_error;

    mutable ProjectLogos m_logos;
};

} // namespace ResourceDownload
