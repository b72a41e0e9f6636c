// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ResourceModel.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/SettingsObject.h"
#include "instances/BaseInstance.h"
#include "instances/ModTarget.h"
#include "resources/Resource.h"
#include "ui/common/CustomMessageBox.h"

#include <algorithm>
#include <utility>

namespace ResourceDownload {

using ModPlatform::IndexedPack;
using ModPlatform::IndexedVersion;

namespace {

// The provider's number comes first, so equal ids on two platforms give different keys. Provider
// number 1 with id 42 gives "1 42", whether the id is held as a number or as text.
QString projectKey(ModPlatform::ResourceProvider provider, const QVariant& id)
{
    return QString::number(int(provider)) + ' ' + id.toString();
}

} // namespace

ResourceModel::ResourceModel(ModPlatform::ResourceProvider provider, ModPlatform::ResourceType type)
    : ProjectListModel(nullptr, provider == ModPlatform::ResourceProvider::CurseForge ? "FlameMods" : "ModrinthPacks",
                       provider, type)
    , m_infoJob("InfoJob", AppServices::instance()->settings()->get("NumberOfConcurrentDownloads").toInt())
{
    // A reset replaces the rows, so requests for the old projects are aborted before it happens.
    connect(this, &ResourceModel::modelAboutToBeReset, this, &ResourceModel::dropInfoRequests);
    connect(this, &ResourceModel::searchFailed, this, &ResourceModel::reportSearchFailure);
    connect(&m_infoJob, &Task::finished, &m_infoJob, &ConcurrentTask::clear); // frees the answers, which can be long
}

ResourceModel::~ResourceModel()
{
    // The handlers of running requests use this object, so the requests must end while its members
    // still exist.
    dropInfoRequests();
}

void ResourceModel::setFolder(ResourceFolderModel* folder)
{
    m_folder = folder;
    // A folder update can add, remove or disable files, so the cached versions are dropped then
    // and read again at the next lookup.
    connect(folder, &ResourceFolderModel::updateFinished, this, &ResourceModel::clearInstalledCache);
}

void ResourceModel::setVersionToChange(const Packwiz::V1::Mod& record)
{
    m_versionToChange = toIndexedVersion(record);
    // A fresh filter takes the place of the one the player has set, and `createVersionCriteria`
    // reads its values from then on.
    attachFilter(std::make_shared<SearchFilter>());
    allowAnyTypeForIdSearch(); // the project's type may have changed on the platform
}

void ResourceModel::searchWithTerm(const QString& term, int sorting, bool hasFilterChanged)
{
    // Chosen downloads hold on to their projects across searches. Without this step, such a
    // project would count as loaded and keep the versions that were fetched for the old filter. It
    // has to happen before the base class starts the search.
    if (hasFilterChanged) {
        for (const DownloadTaskPtr& task : std::as_const(m_selected))
            task->pack()->versionsLoaded = false; // the new filter may allow other versions
    }
    ProjectListModel::searchWithTerm(term, sorting, hasFilterChanged);
}

ResourceAPI::VersionSearchArgs ResourceModel::createVersionsArguments(const IndexedPack::Ptr& pack) const
{
    return {.pack = pack, .resourceType = m_type};
}

void ResourceModel::reportSearchFailure(int code)
{
    // Code 409 is reported as an outdated API version, and 404 is passed over in silence. Any
    // other code, such as 500, counts as a network error.
    if (code == 409)
        showError(tr("API version too old!\nPlease update %1!").arg(BuildConfig.displayName));
    else if (code != 404)
        showError(tr("A network error occurred. Could not load mods."));
}

/// Shows one box at a time, as all running requests fail together when the network does.
void ResourceModel::showError(const QString& text)
{
    // `m_error` becomes null by itself when the box is deleted, so a closed box does not block the
    // next message.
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
    // Both requests share this flag. When both fail, the first failure shows its message and the
    // second one stays silent.
    const auto isErrorShown = std::make_shared<bool>(false);
    // The set holds the projects whose request is still running, so selecting a row twice does not
    // send the same request twice.
    if (!pack->extraDataLoaded && !m_loadingInfo.contains(pack.get()))
        loadInfo(pack, isErrorShown);
    if (!pack->versionsLoaded && !m_loadingVersions.contains(pack.get()))
        loadVersions(pack, isErrorShown);
}

void ResourceModel::loadVersions(const IndexedPack::Ptr& pack, const std::shared_ptr<bool>& isErrorShown)
{
    m_loadingVersions.insert(pack.get());
    // The handlers share ownership of the project. Its address in `m_loadingVersions` therefore
    // can't pass to another project while the request runs.
    const auto receive = [this, pack](QList<IndexedVersion>& versions) {
        m_loadingVersions.remove(pack.get());
        pack->versions = std::move(versions);
        pack->versionsLoaded = true;
        // The received versions replace the old objects and their marks, so the mark is derived
        // again from `m_selected`. This comes before the signal, because its receivers read
        // `isCurrentlySelected`.
        markChosenVersion(*pack);
        announce(*pack, &ResourceModel::versionListUpdated);
    };
    const auto fail = [this, pack, isErrorShown](const QString& reason, int) {
        m_loadingVersions.remove(pack.get());
        // `std::exchange` returns the old value and stores true, so the test passes once for the
        // two requests.
        if (!std::exchange(*isErrorShown, true))
            showError(tr("A network error occurred. Could not load project versions: %1").arg(reason));
        announce(*pack, &ResourceModel::versionListFailed);
    };
    ResourceAPI::VersionSearchArgs args = createVersionsArguments(pack);
    // Set after the virtual call, so derived classes do not have to fill it in, and a value they
    // set is overwritten.
    args.installed = installedVersion(*pack);
    runInfoRequest(api().getProjectVersions(args, {receive, fail}));
}

void ResourceModel::loadInfo(const IndexedPack::Ptr& pack, const std::shared_ptr<bool>& isErrorShown)
{
    m_loadingInfo.insert(pack.get());
    const auto receive = [this](const IndexedPack::Ptr& filled) {
        // Marks are found by address, so this relies on the answer arriving in the same object
        // that was passed to the request.
        m_loadingInfo.remove(filled.get());
        announce(*filled, &ResourceModel::projectInfoUpdated);
    };
    // A failure sends no signal, as the page already shows the short description. Removing the
    // mark lets the next `loadEntry` try again.
    const auto fail = [this, pack, isErrorShown](const QString& reason, int) {
        m_loadingInfo.remove(pack.get());
        if (!std::exchange(*isErrorShown, true))
            showError(tr("A network error occurred. Could not load project info: %1").arg(reason));
    };
    runInfoRequest(api().getExtraData({pack}, {receive, fail}));
}

void ResourceModel::runInfoRequest(const Net::JsonRequest::Ptr& request)
{
    request->setAskRetry(false); // the player can retry by selecting the row again
    connect(request.get(), &Net::JsonRequest::paused, this, &ResourceModel::setPauseNotice);
    // The request is queued before the start, so that an idle job has something to run. A running
    // job learns of it inside `prependTask`.
    m_infoJob.prependTask(request);
    if (!m_infoJob.isRunning())
        m_infoJob.start();
}

void ResourceModel::dropInfoRequests()
{
    // Clearing the marks here makes the aborted projects loadable again, whether or not their
    // handlers still run.
    m_loadingVersions.clear();
    m_loadingInfo.clear();
    if (m_infoJob.isRunning())
        m_infoJob.abort();
}

void ResourceModel::addPack(const IndexedPack::Ptr& pack, const IndexedVersion& version, ResourceFolderModel* folder,
                            bool isIndexed, const QString& reason)
{
    // Stays null unless a version is being changed. Otherwise the download gets the name of the
    // file on record.
    const QString oldFileName = m_versionToChange ? m_versionToChange->fileName : QString();
    m_selected.append(makeShared<ResourceDownloadTask>(pack, version, folder, isIndexed, reason, oldFileName));
    keep(pack);
    // Has to follow the append, because the mark is derived from `m_selected`.
    markChosenVersion(*pack);
}

void ResourceModel::removePack(const QString& name)
{
    // Loops over a copy, because the body removes entries from `m_selected`. The copy also keeps
    // the removed download alive for the two calls that follow. Every download with this name is
    // removed.
    for (const DownloadTaskPtr& task : QList(m_selected)) {
        if (task->pack()->name != name)
            continue;
        m_selected.removeOne(task);
        forget(*task->pack());
        markChosenVersion(*task->pack());
    }
}

std::optional<IndexedVersion> ResourceModel::installedVersion(const IndexedPack& pack) const
{
    // While a version is being changed, that record counts as installed for whatever project is
    // asked about, and the folder is not searched.
    if (m_versionToChange)
        return m_versionToChange;
    // Filled at the first lookup. Without a folder, an empty table is stored, which is kept until
    // `clearInstalledCache` as well.
    if (!m_installed) {
        m_installed.emplace();
        for (const Resource* resource : m_folder ? m_folder->installedResources() : QList<Resource*>()) {
            const auto record = resource->metadata();
            const QString key = record ? projectKey(record->provider, record->projectId) : QString();
            // When several files belong to one project, an enabled file wins over a disabled one
            // in either order. Of two enabled files the later one stays, and of two disabled files
            // the first. Files without a record are left out.
            if (record && (resource->enabled() || !m_installed->contains(key)))
                m_installed->insert(key, toIndexedVersion(*record));
        }
    }
    const auto found = m_installed->constFind(projectKey(pack.provider, pack.projectId));
    return found == m_installed->constEnd() ? std::nullopt : std::optional(*found);
}

void ResourceModel::clearInstalledCache()
{
    // The table must be gone before the signal, as views respond to it by asking for
    // `InstalledRole` again.
    m_installed.reset();
    if (rowCount() > 0)
        emit dataChanged(index(0), index(rowCount() - 1), {InstalledRole});
}

QVariant ResourceModel::getInstalledPackVersion(const IndexedPack& pack) const
{
    return installedVersion(pack).value_or(IndexedVersion()).fileId;
}

bool ResourceModel::isPackInstalled(const IndexedPack& pack) const
{
    return installedVersion(pack).has_value();
}

ModPlatform::VersionCriteria ResourceModel::createVersionCriteria() const
{
    ModPlatform::VersionCriteria criteria{.types = filter().releaseTypes};
    const auto* const target = m_folder ? dynamic_cast<const ModTarget*>(m_folder->instance()) : nullptr;
    const QString game = target ? target->gameVersion().value_or(QString()) : QString();
    // With an instance on 1.20.1, a filter that accepts 1.20.1 gives just that version, even if it
    // lists 1.19.2 too. A filter that accepts 1.19.2 alone gives 1.19.2.
    if (filter().matchesGameVersions({game})) {
        criteria.games.append(game);
    } else {
        for (const Version& other : filter().gameVersions)
            criteria.games.append(other.toString());
    }
    // An instance without a known game version yields an empty string, which must not stay in the
    // list as a version to match.
    criteria.games.removeAll(QString());
    return criteria;
}

int ResourceModel::indexOfProposedVersion(const IndexedPack& pack) const
{
    // Filters a copy, because the result has to be an index into the complete list.
    QList<IndexedVersion> offered = pack.versions;
    offered.removeIf([this](const IndexedVersion& version) { return !checkVersionFilters(version); });

    ModPlatform::VersionCriteria criteria = createVersionCriteria();
    criteria.installed = installedVersion(pack);
    // Versions that are not offered matter, too: they show, for example, whether files are marked for another loader.
    auto proposed = chooseVersion(pack.versions, criteria);
    if (!proposed) { // such as for a snapshot, which CurseForge does not know
        proposed = criteria.installed;
        criteria.games.clear();
    }
    // Refers to `proposed` itself, so the same test also works for the versions that are assigned
    // further down.
    const auto isProposed = [&proposed](const IndexedVersion& version) {
        return proposed && version.fileId == proposed->fileId;
    };
    // Also true when nothing was proposed. If the installed version 5 was proposed but 7 and 9 are
    // offered, the choice is made again between 7 and 9, without regard to 5.
    if (std::ranges::none_of(offered, isProposed)) { // such as when the installed version was removed from the platform
        criteria.installed.reset();
        proposed = chooseVersion(offered, criteria);
        if (!proposed && m_versionToChange) // such as for a mod that is made for another loader
            proposed = chooseVersion(offered, {});
    }
    // Counts hidden versions too. With ids 7, 8 and 9, of which 8 is hidden, proposing 9 gives 2
    // and not 1.
    const auto found = std::ranges::find_if(pack.versions, isProposed);
    return found == pack.versions.end() ? -1 : int(found - pack.versions.begin());
}

/// Returns null when no version of the project is chosen.
const ResourceDownloadTask* ResourceModel::downloadOf(const IndexedPack& pack) const
{
    // Compares objects and not ids, so a second object for the same project would count as not
    // chosen.
    const auto isForPack = [&pack](const DownloadTaskPtr& task) { return task->pack().get() == &pack; };
    const auto found = std::ranges::find_if(m_selected, isForPack);
    return found == m_selected.end() ? nullptr : found->get();
}

void ResourceModel::markChosenVersion(IndexedPack& pack)
{
    const ResourceDownloadTask* const download = downloadOf(pack);
    // Writes the flag of each version, so the mark of an earlier choice goes away in the same
    // pass. Without a download, they all become false.
    for (IndexedVersion& version : pack.versions)
        version.isCurrentlySelected = download && download->version().fileId == version.fileId;
    // Lets views repaint the check box. A chosen project may be missing from the current search
    // results, and then there is no row to update.
    if (const QModelIndex row = indexOf(pack); row.isValid())
        emit dataChanged(row, row);
}

IndexedPack::Ptr ResourceModel::packAt(const QModelIndex& index) const
{
    // An invalid index has no model and fails the first test. The second one rejects an index that
    // was kept from a longer list.
    return index.model() == this && index.row() < rowCount() ? packAt(index.row()) : nullptr;
}

QModelIndex ResourceModel::indexOf(const IndexedPack& pack) const
{
    int row = 0;
    while (row < rowCount() && packAt(row).get() != &pack)
        ++row;
    // If the project is not listed, `row` equals the row count here, which gives an invalid index.
    return index(row);
}

/// Emits the signal `news` with the project's row, unless the project is no longer listed.
void ResourceModel::announce(const IndexedPack& pack, void (ResourceModel::*news)(const QModelIndex&))
{
    if (const QModelIndex row = indexOf(pack); row.isValid())
        emit(this->*news)(row);
}

QVariant ResourceModel::data(const QModelIndex& index, int role) const
{
    const IndexedPack::Ptr pack = packAt(index);
    if (pack && role == Qt::CheckStateRole)
        return isChosen(*pack) ? Qt::Checked : Qt::Unchecked;
    if (pack && role == InstalledRole)
        return isPackInstalled(*pack);
    return ProjectListModel::data(index, role);
}

} // namespace ResourceDownload
