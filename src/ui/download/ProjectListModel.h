// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/ProjectSearch.h"
#include "ui/download/PackListModel.h"
#include "ui/download/SearchFilter.h"

/// The projects of one kind that a search on a mod platform has found so far. Views ask for more.
class ProjectListModel : public PackList<ModPlatform::IndexedPack::Ptr>
{
    Q_OBJECT

public:
    ProjectListModel(QObject* parent, const QString& cacheBase, ModPlatform::ResourceProvider provider,
                     ModPlatform::ResourceType type);

    const ResourceAPI& api() const { return m_api; }

    /// The filter panel changes this filter later, too.
    void attachFilter(std::shared_ptr<const SearchFilter> filter) { m_filter = std::move(filter); }
    /// Starts anew, unless that would only repeat the last search. What has failed is asked for again. The `sorting` is
    /// the index of one of the platform's methods. A term of "#" and an id finds that one project.
    virtual void searchWithTerm(const QString& term, int sorting, bool hasFilterChanged);
    /// Until the first answer to a new search is there, or an answer with more.
    bool isSearching() const { return m_search.isRunning(); }

    /// When another search finds the project, this record is listed, with all that has been loaded into it.
    void keep(const ModPlatform::IndexedPack::Ptr& pack) { m_kept.insert(pack->projectId.toString(), pack); }
    void forget(const ModPlatform::IndexedPack& pack) { m_kept.remove(pack.projectId.toString()); }

    bool canFetchMore(const QModelIndex& parent) const override;
    void fetchMore(const QModelIndex& parent) override;

signals:
    /// Each request of the search, when it starts.
    void searchStarted(Task* request);
    /// With the code of `ProjectSearch::failed`. The reason is in `problem`.
    void searchFailed(int code);
    /// `isSearching` has become false, well or not.
    void searchEnded();

protected:
    /// The arguments for the next page, but for its text and offset.
    virtual ResourceAPI::SearchArgs createSearchArguments();
    /// Whether a project is listed. A project that was asked for by its id always is.
    virtual bool checkFilters(const ModPlatform::IndexedPack&) const { return true; }

    PackLook lookOf(int row) const override;
    const SearchFilter& filter() const { return *m_filter; }
    /// From now on an id finds its project whatever that is.
    void findAnyType() { m_search.findAnyType(); }

    const ModPlatform::ResourceType m_type;

private:
    void addFound(ProjectSearch::Projects projects);

    const ResourceAPI& m_api;
    ProjectSearch m_search;
    int m_sorting = 0;
    std::shared_ptr<const SearchFilter> m_filter = std::make_shared<SearchFilter>();
    QHash<QString, ModPlatform::IndexedPack::Ptr> m_kept; ///< by their ids
};
