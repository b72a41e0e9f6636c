// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/ProjectSearch.h"
#include "ui/download/PackListModel.h"
#include "ui/download/SearchFilter.h"

/// The projects of one kind that a search on a mod platform has found so far. Views load more with `fetchMore`.
class ProjectListModel : public PackList<ModPlatform::IndexedPack::Ptr>
{
    Q_OBJECT

public:
    ProjectListModel(QObject* parent, const QString& cacheBase, ModPlatform::ResourceProvider provider,
                     ModPlatform::ResourceType type);

    const ResourceAPI& api() const { return m_api; }

    /// Sets the filter, which the filter panel may change later.
    void attachFilter(std::shared_ptr<const SearchFilter> filter) { m_filter = std::move(filter); }
    /// Starts a new search, unless it would only repeat the last one. Continues a search that has failed. `sorting` is
    /// the `index` of one of the platform's sorting methods. The term "#" with a project id finds that project.
    virtual void searchWithTerm(const QString& term, int sorting, bool hasFilterChanged);
    /// Whether the first results, or more of them, are loading.
    bool isSearching() const { return m_search.isRunning(); }

    /// Reuses this object when another search finds the project, as it has the loaded versions and details.
    void keep(const ModPlatform::IndexedPack::Ptr& pack) { m_kept.insert(pack->projectId.toString(), pack); }
    void forget(const ModPlatform::IndexedPack& pack) { m_kept.remove(pack.projectId.toString()); }

    bool canFetchMore(const QModelIndex& parent) const override;
    void fetchMore(const QModelIndex& parent) override;

signals:
    /// Emitted before each request of the search.
    void searchStarted(Task* request);
    /// `code` is the HTTP status, or -1. The error message is in `problem`.
    void searchFailed(int code);
    /// Emitted after a success and after a failure.
    void searchEnded();

protected:
    /// Returns the arguments for the next page, except for text and offset.
    virtual ResourceAPI::SearchArgs createSearchArguments();
    /// Whether to list a project. One that was searched for by its id is always listed.
    virtual bool checkFilters(const ModPlatform::IndexedPack&) const { return true; }

    PackInfo packInfo(int row) const override;
    const SearchFilter& filter() const { return *m_filter; }
    /// Lets a search for an id find projects of any type from now on.
    void allowAnyTypeForIdSearch() { m_search.allowAnyTypeForIdSearch(); }

    const ModPlatform::ResourceType m_type;

private:
    void addFound(ProjectSearch::Projects projects);

    const ResourceAPI& m_api;
    ProjectSearch m_search;
    int m_sorting = 0;
    std::shared_ptr<const SearchFilter> m_filter = std::make_shared<SearchFilter>();
    QHash<QString, ModPlatform::IndexedPack::Ptr> m_kept; ///< by project id
};
