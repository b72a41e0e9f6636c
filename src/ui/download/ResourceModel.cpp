// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ResourceModel.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/SettingsObject.h"
#include "ui/common/CustomMessageBox.h"

#include <QSize>

#include <algorithm>
#include <utility>

namespace ResourceDownload {

using ModPlatform::IndexedPack;
using ModPlatform::IndexedVersion;

ResourceModel::ResourceModel(ModPlatform::ResourceProvider provider, ModPlatform::ResourceType type)
    : m_provider(provider)
    , m_type(type)
    , m_search(provider, [this] { return createSearchArguments(); })
    , m_infoJob("InfoJob", AppServices::instance()->settings()->get("NumberOfConcurrentDownloads").toInt())
    , m_logos(iconCacheBase())
{
    connect(&m_search, &ProjectSearch::restarted, this, &ResourceModel::clear);
    connect(&m_search, &ProjectSearch::requested, this, &ResourceModel::searchStarted);
    connect(&m_search, &ProjectSearch::pageFound, this, &ResourceModel::appendFound);
    connect(&m_search, &ProjectSearch::projectFound, this, [this](const IndexedPack::Ptr& pack) { append({pack}); });
    connect(&m_search, &ProjectSearch::failed, this, &ResourceModel::reportSearchFailure);
    connect(&m_search, &ProjectSearch::ended, this, &ResourceModel::searchEnded);
    connect(&m_infoJob, &Task::finished, &m_infoJob, &ConcurrentTask::clear); // it holds long answers
    connect(&m_logos, &ProjectLogos::loaded, this, &ResourceModel::announceLogo);
}

ResourceModel::~ResourceModel()
{
    dropInfoRequests();
}

QString ResourceModel::iconCacheBase() const
{
    return m_provider == ModPlatform::ResourceProvider::CurseForge ? "FlameMods" : "ModrinthPacks";
}

void ResourceModel::searchWithTerm(const QString& term, int sorting, bool hasFilterChanged)
{
    if (hasFilterChanged) {
        for (const DownloadTaskPtr& task : std::as_const(m_selected))
            task->pack()->versionsLoaded = false; // others may fit now
    }
    const bool isSortedAnew = std::exchange(m_sorting, sorting) != sorting;
    m_search.search(term, hasFilterChanged || isSortedAnew);
}

ResourceAPI::SearchArgs ResourceModel::createSearchArguments()
{
    ResourceAPI::SearchArgs args{.type = m_type};
    for (const ResourceAPI::SortingMethod& method : api().getSortingMethods()) {
        if (method.index == m_sorting)
            args.sorting = method;
    }
    return args;
}

ResourceAPI::VersionSearchArgs ResourceModel::createVersionsArguments(const IndexedPack::Ptr& pack) const
{
    return {.pack = pack, .resourceType = m_type};
}

void ResourceModel::clear()
{
    dropInfoRequests();
    beginResetModel();
    m_packs.clear();
    endResetModel();
}

void ResourceModel::appendFound(const Packs& found)
{
    Packs fitting;
    std::ranges::copy_if(found, std::back_inserter(fitting), [this](const auto& pack) { return checkFilters(*pack); });
    append(fitting);
}

void ResourceModel::append(Packs packs)
{
    if (packs.isEmpty()) {
        // Else a view does not ask for the next page.
        emit layoutAboutToBeChanged();
        emit layoutChanged();
        return;
    }
    std::ranges::transform(packs, packs.begin(), [this](const auto& pack) { return chosenOr(pack); });
    beginInsertRows({}, int(m_packs.size()), int(m_packs.size() + packs.size()) - 1);
    m_packs.append(packs);
    endInsertRows();
}

/// What the player has chosen of an earlier search keeps its record, and so its mark.
IndexedPack::Ptr ResourceModel::chosenOr(const IndexedPack::Ptr& found) const
{
    const auto chosen = std::ranges::find_if(m_selected, [&found](const DownloadTaskPtr& task) {
        return task->pack()->provider == found->provider && task->pack()->projectId == found->projectId;
    });
    return chosen == m_selected.end() ? found : (*chosen)->pack();
}

void ResourceModel::reportSearchFailure(const QString&, int code)
{
    if (code == 409)
        showError(tr("API version too old!\nPlease update %1!").arg(BuildConfig.displayName));
    else if (code != 404)
        showError(tr("A network error occurred. Could not load mods."));
}

/// When the network goes, all that is under way fails with it.
void ResourceModel::showError(const QString& text)
{
    if (m_error && m_error->isVisible())
        return;
    m_error = CustomMessageBox::plain(nullptr, tr("Error"), text, QMessageBox::Critical);
    m_error->show();
}

void ResourceModel::loadEntry(const QModelIndex& index)
{
    const IndexedPack::Ptr pack = packAt(index);
    if (!pack)
        return;
    const auto isPlayerTold = std::make_shared<bool>(false);
    if (!pack->extraDataLoaded && !m_loadingInfo.contains(pack.get()))
        loadInfo(pack, isPlayerTold);
    if (!pack->versionsLoaded && !m_loadingVersions.contains(pack.get()))
        loadVersions(pack, isPlayerTold);
}

void ResourceModel::loadVersions(const IndexedPack::Ptr& pack, const std::shared_ptr<bool>& isPlayerTold)
{
    m_loadingVersions.insert(pack.get());
    const auto receive = [this, pack](QList<IndexedVersion>& versions) {
        m_loadingVersions.remove(pack.get());
        pack->versions = std::move(versions);
        pack->versionsLoaded = true;
        markChosenVersion(*pack);
        announce(*pack, &ResourceModel::versionListUpdated);
    };
    const auto fail = [this, pack, isPlayerTold](const QString& reason, int) {
        m_loadingVersions.remove(pack.get());
        if (!std::exchange(*isPlayerTold, true))
            showError(tr("A network error occurred. Could not load project versions: %1").arg(reason));
        announce(*pack, &ResourceModel::versionListFailed);
    };
    runInfoRequest(api().getProjectVersions(createVersionsArguments(pack), {receive, fail}));
}

void ResourceModel::loadInfo(const IndexedPack::Ptr& pack, const std::shared_ptr<bool>& isPlayerTold)
{
    m_loadingInfo.insert(pack.get());
    const auto receive = [this](const IndexedPack::Ptr& filled) {
        m_loadingInfo.remove(filled.get());
        announce(*filled, &ResourceModel::projectInfoUpdated);
    };
    const auto fail = [this, pack, isPlayerTold](const QString& reason, int) {
        m_loadingInfo.remove(pack.get());
        if (!std::exchange(*isPlayerTold, true))
            showError(tr("A network error occurred. Could not load project info: %1").arg(reason));
    };
    runInfoRequest(api().getExtraData({pack}, {receive, fail}));
}

void ResourceModel::runInfoRequest(const Net::JsonRequest::Ptr& request)
{
    request->setAskRetry(false); // the player only has to choose the row again
    m_infoJob.addFirst(request);
    if (!m_infoJob.isRunning())
        m_infoJob.start();
}

void ResourceModel::dropInfoRequests()
{
    m_loadingVersions.clear();
    m_loadingInfo.clear();
    if (m_infoJob.isRunning())
        m_infoJob.abort();
}

void ResourceModel::addPack(const IndexedPack::Ptr& pack, const IndexedVersion& version, ResourceFolderModel* folder,
                            bool isIndexed, const QString& reason)
{
    m_selected.append(makeShared<ResourceDownloadTask>(pack, version, folder, isIndexed, reason));
    markChosenVersion(*pack);
}

void ResourceModel::removePack(const QString& name)
{
    for (const DownloadTaskPtr& task : QList(m_selected)) {
        if (task->pack()->name != name)
            continue;
        m_selected.removeOne(task);
        markChosenVersion(*task->pack());
    }
}

/// Null while none of its versions is chosen.
const ResourceDownloadTask* ResourceModel::downloadOf(const IndexedPack& pack) const
{
    const auto isIts = [&pack](const DownloadTaskPtr& task) { return task->pack().get() == &pack; };
    const auto found = std::ranges::find_if(m_selected, isIts);
    return found == m_selected.end() ? nullptr : found->get();
}

void ResourceModel::markChosenVersion(IndexedPack& pack)
{
    const ResourceDownloadTask* const download = downloadOf(pack);
    for (IndexedVersion& version : pack.versions)
        version.isCurrentlySelected = download && download->version().fileId == version.fileId;
    if (const QModelIndex row = indexOf(pack); row.isValid())
        emit dataChanged(row, row);
}

IndexedPack::Ptr ResourceModel::packAt(const QModelIndex& index) const
{
    return index.model() == this ? m_packs.value(index.row()) : nullptr;
}

QModelIndex ResourceModel::indexOf(const IndexedPack& pack) const
{
    const auto isThis = [&pack](const IndexedPack::Ptr& listed) { return listed.get() == &pack; };
    return index(int(std::ranges::find_if(m_packs, isThis) - m_packs.begin()));
}

/// Nobody wants to hear of what is not listed any more.
void ResourceModel::announce(const IndexedPack& pack, void (ResourceModel::*news)(const QModelIndex&))
{
    if (const QModelIndex row = indexOf(pack); row.isValid())
        emit(this->*news)(row);
}

void ResourceModel::announceLogo(const QString& url)
{
    for (int row = 0; row < m_packs.size(); ++row) {
        if (m_packs[row]->logoUrl == url)
            emit dataChanged(index(row), index(row), {Qt::DecorationRole});
    }
}

QVariant ResourceModel::data(const QModelIndex& index, int role) const
{
    const IndexedPack::Ptr pack = packAt(index);
    if (!pack)
        return QString("INVALID INDEX %1").arg(index.row());
    switch (role) {
    case Qt::ToolTipRole:
        return shortDescription(pack->description);
    case Qt::DecorationRole:
        return m_logos.find(pack->logoUrl);
    case Qt::SizeHintRole:
        return QSize(0, 58);
    case Qt::CheckStateRole:
        return isChosen(*pack) ? Qt::Checked : Qt::Unchecked;
    case PackRole:
        return QVariant::fromValue(pack);
    case Qt::DisplayRole:
    case TitleRole:
        return pack->name;
    case DescriptionRole:
        return pack->description;
    case InstalledRole:
        return isPackInstalled(*pack);
    default:
        return {};
    }
}

int ResourceModel::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : int(m_packs.size());
}

bool ResourceModel::canFetchMore(const QModelIndex& parent) const
{
    return !parent.isValid() && m_search.canFetchMore();
}

void ResourceModel::fetchMore(const QModelIndex& parent)
{
    if (!parent.isValid())
        m_search.fetchMore();
}

} // namespace ResourceDownload
