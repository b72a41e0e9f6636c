// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ProjectListModel.h"

#include <utility>

using ModPlatform::IndexedPack;

// Shows the results of a `ProjectSearch` as rows. The constructor connects the signals of the
// search: a restart empties the list, a page of results passes `checkFilters` on its way to
// `addFound`, and a project found by its id goes there unfiltered. The search asks back for its
// arguments through `createSearchArguments`, which reads the sorting and the filter of that
// moment, so both have to be in place before `search` is called.
ProjectListModel::ProjectListModel(QObject* parent, const QString& cacheBase, ModPlatform::ResourceProvider provider,
                                   ModPlatform::ResourceType type)
    : PackList(parent, cacheBase)
    , m_type(type)
    , m_api(ResourceAPI::of(provider))
    , m_search(provider, type, [this] { return createSearchArguments(); })
{
    connect(&m_search, &ProjectSearch::restarted, this, [this] {
        enterLoadingState();
        setPacks({});
    });
    connect(&m_search, &ProjectSearch::requested, this, [this](Net::JsonRequest* request) {
        enterLoadingState();
        connect(request, &Net::JsonRequest::paused, this, &ProjectListModel::setPauseNotice);
        emit searchStarted(request);
    });
    connect(&m_search, &ProjectSearch::pageFound, this, [this](ProjectSearch::Projects projects) {
        projects.removeIf([this](const IndexedPack::Ptr& project) { return !checkFilters(*project); });
        addFound(projects);
    });
    connect(&m_search, &ProjectSearch::projectFound, this, [this](const auto& project) { addFound({project}); });
    connect(&m_search, &ProjectSearch::failed, this, [this](const QString& reason, int code) {
        endLoading(reason);
        emit searchFailed(code);
    });
    connect(&m_search, &ProjectSearch::ended, this, [this] {
        // The handler of `failed` ends the loading with its reason; the check avoids a second call
        // without one.
        if (isLoading())
            endLoading();
        emit searchEnded();
    });
}

void ProjectListModel::searchWithTerm(const QString& term, int sorting, bool hasFilterChanged)
{
    // Stores the new sorting before the search asks for its arguments, and compares it with the
    // old one in the same step.
    const bool hasSortingChanged = std::exchange(m_sorting, sorting) != sorting;
    m_search.search(term, hasFilterChanged || hasSortingChanged);
}

ResourceAPI::SearchArgs ProjectListModel::createSearchArguments()
{
    ResourceAPI::SearchArgs args{.type = m_type};
    for (const ResourceAPI::SortingMethod& method : m_api.getSortingMethods()) {
        // An index that no method has leaves `args.sorting` at its default.
        if (method.index == m_sorting)
            args.sorting = method;
    }
    m_filter->applyTo(args);
    return args;
}

void ProjectListModel::addFound(ProjectSearch::Projects projects)
{
    if (projects.isEmpty()) {
        // Makes the views ask for the next page.
        emit layoutAboutToBeChanged();
        emit layoutChanged();
        return;
    }
    // Projects that are not kept stay as they are, through the default of `value`.
    for (IndexedPack::Ptr& project : projects)
        project = m_kept.value(project->projectId.toString(), project);
    addPacks(projects);
}

PackInfo ProjectListModel::packInfo(int row) const
{
    const IndexedPack& pack = *packAt(row);
    return {pack.name, pack.description, pack.logoUrl};
}

bool ProjectListModel::canFetchMore(const QModelIndex& parent) const
{
    return !parent.isValid() && m_search.canFetchMore();
}

void ProjectListModel::fetchMore(const QModelIndex& parent)
{
    if (!parent.isValid())
        m_search.fetchMore();
}
