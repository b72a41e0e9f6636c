// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/newinstance/ProjectListModel.h"

// Turns the signals of a ProjectSearch into the state of a list. A restart marks the list as
// loading and empties it, pages and single projects go through addFound(), and a failure ends the
// loading with its reason before its code is passed on. Views pull further pages with
// canFetchMore() and fetchMore(). m_known is kept across restarts, so a pack that is found again
// can keep its earlier record.
ProjectListModel::ProjectListModel(QObject* parent, const QString& cacheBase, ModPlatform::ResourceProvider provider,
                                   std::function<ResourceAPI::SearchArgs()> makeArguments)
    : PackList(parent, cacheBase), m_search(provider, std::move(makeArguments))
{
    connect(&m_search, &ProjectSearch::restarted, this, [this] {
        startLoading();
        setPacks({});
    });
    connect(&m_search, &ProjectSearch::requested, this, &ProjectListModel::startLoading);
    connect(&m_search, &ProjectSearch::pageFound, this, &ProjectListModel::addFound);
    connect(&m_search, &ProjectSearch::projectFound, this, [this](const auto& project) { addFound({project}); });
    connect(&m_search, &ProjectSearch::failed, this, [this](const QString& reason, int code) {
        endLoading(reason);
        emit searchFailed(code);
    });
    connect(&m_search, &ProjectSearch::ended, this, [this] {
        if (isLoading())
            endLoading();
    });
}

void ProjectListModel::addFound(ProjectSearch::Projects projects)
{
    for (ModPlatform::IndexedPack::Ptr& project : projects) {
        auto& known = m_known[project->projectId.toString()];
        // A known record with loaded versions takes the place of the new one in the list.
        // Otherwise, the new record becomes the known one, also for a new id, whose entry is still
        // null.
        if (known && known->versionsLoaded)
            project = known;
        else
            known = project;
    }
    addPacks(projects);
}

PackLook ProjectListModel::lookOf(int row) const
{
    const ModPlatform::IndexedPack& pack = *packAt(row);
    return {pack.name, pack.description, pack.logoUrl};
}

bool ProjectListModel::canFetchMore(const QModelIndex& parent) const
{
    // The list is flat, so only the invalid root index can get more rows.
    return !parent.isValid() && m_search.canFetchMore();
}

void ProjectListModel::fetchMore(const QModelIndex& parent)
{
    if (!parent.isValid())
        m_search.fetchMore();
}
