// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ModrinthCheckUpdate.h"

#include "core/AppServices.h"
#include "core/Json.h"
#include "core/SettingsObject.h"
#include "modplatform/Hashing.h"
#include "modplatform/Modrinth.h"
#include "modplatform/ModrinthAPI.h"
#include "resources/Mod.h"
#include "tasks/ConcurrentTask.h"

#include <algorithm>

using ModPlatform::IndexedVersion;
using ModPlatform::ModLoaderType;
using ModPlatform::ResourceProvider;

namespace {

// Finds the newest Modrinth version of each installed file by its hash. Hashes come from the
// records or from hashing tasks and become the keys of m_lookups, which all later steps share. One
// request per loader then adds candidates, a further request may fetch the installed versions, and
// others may fetch all versions of a project. The last step reports an update, or that there is
// none. The steps run one after the other, each started by the callback of the one before, since
// each needs what the earlier ones have stored. A file with an error is reported and leaves
// m_lookups, so later steps don't see it.
QString modrinthHashType()
{
    return ModPlatform::ProviderCapabilities::hashType(ResourceProvider::Modrinth).first();
}

/// Whether the choice depends on the date of the installed version: there is a newer version for a less preferred
/// loader, and an older one for a better loader.
bool needsInstalledDate(const QList<IndexedVersion>& versions, const ModPlatform::VersionCriteria& criteria)
{
    const auto chosen = chooseVersion(versions, criteria);
    const auto isInstalled = [&criteria](const IndexedVersion& version) {
        return isSameVersion(version, *criteria.installed);
    };
    const auto isNewer = [&chosen](const IndexedVersion& version) { return version.date > chosen->date; };
    // The check of `chosen` comes first because isNewer dereferences it. An empty hash leaves
    // nothing to ask for, and an installed version among the candidates already brings its date.
    // Example: if the chosen version is of March and a candidate for another loader is of May, the
    // result is true, provided that the installed version is not among them.
    return chosen && !criteria.installed->hash.isEmpty() && std::ranges::none_of(versions, isInstalled) &&
           std::ranges::any_of(versions, isNewer);
}

} // namespace

void ModrinthCheckUpdate::executeTask()
{
    setStatus(tr("Preparing resources for Modrinth..."));
    m_loadersLeft = loadersToAsk();
    setProgress(0, m_loadersLeft.size() + 1);

    const auto hashers = makeShared<ConcurrentTask>(
        "MakeModrinthHashesTask", AppServices::instance()->settings()->get("NumberOfConcurrentTasks").toInt());
    for (const Installed& installed : std::as_const(m_installed)) {
        // A recorded hash of the right kind saves reading the file.
        if (installed.record->hashFormat == modrinthHashType())
            addLookup(installed, installed.record->hash);
        else
            hashers->addTask(createHasher(installed));
    }
    runStep(hashers, [this] { requestNextLoader(); });
}

/// The instance's loaders, then those of installed files for other loaders.
QList<ModrinthCheckUpdate::Loader> ModrinthCheckUpdate::loadersToAsk() const
{
    // A single entry without a value leads to one request that names no loader.
    if (m_loaders.isEmpty())
        return {std::nullopt};
    ModPlatform::ModLoaderTypes others;
    for (const Installed& installed : m_installed) {
        if (isForOtherLoaders(installed))
            others |= installed.record->loaders;
    }
    // The instance's loaders come first. None occurs twice, because isForOtherLoaders accepts only
    // files that share no loader with the instance. Each entry has a value here, so the filter
    // below can dereference it.
    QList<Loader> loaders(m_loaders.begin(), m_loaders.end());
    for (const ModLoaderType loader : modLoaderTypesToList(others))
        loaders.append(loader);
    // For an unknown loader, Modrinth would return files for any loader.
    loaders.removeIf([](const Loader& loader) { return !ModrinthAPI::supportsModLoaders(*loader); });
    return loaders;
}

/// Whether the file is a mod for none of the instance's loaders.
bool ModrinthCheckUpdate::isForOtherLoaders(const Installed& installed) const
{
    const ModPlatform::ModLoaderTypes loaders = installed.record->loaders;
    // A record without loaders counts as fitting. In a Fabric instance, a file for Forge gives
    // true, but one for Fabric and Quilt gives false, as one common loader is enough. With
    // DataPack among the instance's loaders, the result is false for every file.
    return loaders && !(loaders & modLoaderTypesFromList(m_loaders)) && !m_loaders.contains(ModPlatform::DataPack);
}

// The file gets its lookup only when its hash is ready. After a failure it is reported and never
// enters m_lookups. The lambdas copy `installed`, since they run after the loop in executeTask has
// moved on.
Task::Ptr ModrinthCheckUpdate::createHasher(const Installed& installed)
{
    const auto hasher =
        Hashing::createHasher(installed.resource->fileInfo().absoluteFilePath(), ResourceProvider::Modrinth);
    connect(hasher.get(), &Hashing::Hasher::resultsReady, this,
            [this, installed](const QString& hash) { addLookup(installed, hash); });
    connect(hasher.get(), &Task::failed, this, [this, installed] { report(installed, tr("Failed to generate hash")); });
    return hasher;
}

void ModrinthCheckUpdate::addLookup(const Installed& installed, const QString& hash)
{
    Lookup lookup{installed, createVersionCriteria(installed)};
    // A missing file has no hash to compare, so its criteria stay as created. chooseVersions
    // treats it separately for the same reason.
    if (!installed.isFileMissing()) {
        lookup.criteria.installed->hashType = modrinthHashType();
        lookup.criteria.installed->hash = hash;
    }
    // Replaces an entry with the same hash: of two identical files, the later one stays.
    m_lookups.insert(hash, lookup);
}

/// Calls `read` with the version for each hash in the answer, then `next`. Reports and drops files with errors.
void ModrinthCheckUpdate::ask(const Net::JsonRequest::Ptr& request, const QStringList& hashes,
                              const std::function<void(const QString& hash, const QJsonObject& version)>& read,
                              const std::function<void()>& next)
{
    setStatus(tr("Waiting for the API response from Modrinth..."));
    request->setAskRetry(false); // players see all failures together after the check
    connect(request.get(), &Net::JsonRequest::paused, this, &ModrinthCheckUpdate::setStatus);
    runStep(request, [this, hashes, read, next, asked = request.get()] {
        setStatus(tr("Parsing the API response from Modrinth..."));
        const QJsonObject versions = asked->wasSuccessful() ? asked->answer().object() : QJsonObject();
        // Goes through the hashes that were asked for, not those in the answer. A hash that the
        // answer lacks is no error: its lookup stays, just without a new version from this
        // request.
        for (const QString& hash : hashes) {
            // Inside the loop, so that a malformed entry costs only its own file. If the second of
            // three entries is broken, the first and third are still read.
            try {
                if (!asked->wasSuccessful())
                    report(m_lookups.take(hash).installed, asked->failReason());
                else if (const QJsonObject version = versions[hash].toObject(); !version.isEmpty())
                    read(hash, version);
            } catch (const Json::JsonException& e) {
                report(m_lookups.take(hash).installed, QString::fromUtf8(e.what()));
            }
        }
        next();
    });
}

// Sends the request for one loader and is called again by its callback, until no loader with
// hashes is left.
void ModrinthCheckUpdate::requestNextLoader()
{
    Loader loader;
    QStringList hashes;
    // Skips loaders for which no file is left, for example because the files that needed them were
    // dropped after an error.
    while (hashes.isEmpty() && !m_loadersLeft.isEmpty()) {
        loader = m_loadersLeft.takeFirst();
        hashes = hashesFor(loader);
    }
    // With two loaders the total is 3: the first request sets 1, the second 2. The last unit stays
    // open for the steps after the loaders.
    setProgress(getTotalProgress() - m_loadersLeft.size() - 1, getTotalProgress());
    // Tests the hashes and not m_loadersLeft, which is already empty when the last loader is about
    // to be asked.
    if (hashes.isEmpty()) {
        requestInstalledVersions();
        return;
    }
    const auto request = ModrinthAPI::latestVersions(hashes, modrinthHashType(), m_gameVersions, loader);
    const auto read = [this](const QString& hash, const QJsonObject& version) { addCandidateVersion(hash, version); };
    ask(request, hashes, read, [this] { requestNextLoader(); });
}

/// Returns all hashes. For a loader that the instance lacks, returns only those of mods that need this loader.
QStringList ModrinthCheckUpdate::hashesFor(Loader loader) const
{
    QStringList hashes;
    for (auto it = m_lookups.begin(); it != m_lookups.end(); ++it) {
        const Installed& installed = it->installed;
        if (!loader || m_loaders.contains(*loader) ||
            (isForOtherLoaders(installed) && installed.record->loaders.testFlag(*loader)))
            hashes.append(it.key());
    }
    return hashes;
}

// Adds the newest version for the current loader to the file's candidates. One without a download
// URL is only logged, so it can't be chosen later. A JSON exception from here ends up in ask,
// which drops the file.
void ModrinthCheckUpdate::addCandidateVersion(const QString& hash, const QJsonObject& version)
{
    Lookup& lookup = m_lookups[hash];
    const IndexedVersion newest = Modrinth::loadIndexedPackVersion(
        Modrinth::withInstalledVariant(version, *lookup.criteria.installed, m_loaders), modrinthHashType(), m_loaders);
    if (newest.downloadUrl.isEmpty())
        qCritical() << "Modrinth mod without download url!" << newest.fileName;
    else
        lookup.versions.append(newest);
}

// Runs after all loaders, because needsInstalledDate compares the candidates of all of them.
void ModrinthCheckUpdate::requestInstalledVersions()
{
    QStringList hashes;
    for (auto it = m_lookups.begin(); it != m_lookups.end(); ++it) {
        if (needsInstalledDate(it->versions, it->criteria))
            hashes.append(it.key());
    }
    if (hashes.isEmpty()) {
        requestAllVersions();
        return;
    }
    const auto read = [this](const QString& hash, const QJsonObject& version) {
        // Replaces the whole record of the installed version, so that the following calls of
        // chooseVersion know its date. A version can have several files, hence the choice by hash.
        // Files without an answer keep their old record.
        m_lookups[hash].criteria.installed =
            Modrinth::loadIndexedPackVersion(Modrinth::withFileOfHash(version, modrinthHashType(), hash));
    };
    ask(ModrinthAPI::currentVersions(hashes, modrinthHashType()), hashes, read, [this] { requestAllVersions(); });
}

/// Only for files whose newest version is another variant than the installed one.
void ModrinthCheckUpdate::requestAllVersions()
{
    QStringList hashes;
    QList<Net::JsonRequest::Ptr> requests;
    for (auto it = m_lookups.begin(); it != m_lookups.end(); ++it) {
        const auto newest = chooseVersion(it->versions, it->criteria);
        // Nothing more is needed when there is no candidate, when the newest version is the
        // installed one, or when both file names show the same variant.
        if (!newest || isSameVersion(*newest, *it->criteria.installed) ||
            ModPlatform::isSameVariant(newest->fileName, it->criteria.installed->fileName))
            continue;
        // Both lists must grow together: the callback below takes failures[i] as the result for
        // hashes[i], and an empty text as success.
        hashes.append(it.key());
        requests.append(createAllVersionsRequest(it.key()));
    }
    runAll("Get all versions", requests, [this, hashes](const QStringList& failures) {
        for (qsizetype i = 0; i < failures.size(); ++i) {
            if (!failures[i].isEmpty())
                report(m_lookups.take(hashes[i]).installed, failures[i]);
        }
        chooseVersions();
    });
}

Net::JsonRequest::Ptr ModrinthCheckUpdate::createAllVersionsRequest(const QString& hash)
{
    const auto& [installed, criteria, versions] = m_lookups[hash];
    const bool isMod = qobject_cast<const Mod*>(installed.resource.get());
    const auto loaders = modLoaderTypesFromList(m_loaders);
    // The answer may arrive after this task has been deleted, hence the guarded pointer. The
    // versions are added to the candidates from the loader requests and don't replace them.
    const auto receive = [check = QPointer(this), hash](const QList<IndexedVersion>& all) {
        if (check)
            check->m_lookups[hash].versions += all;
    };
    // Only with DataPack among them do the loaders go into `.loaders`. They are passed as
    // instanceLoaders in each case. Whatever is not a Mod is requested as a resource pack.
    return ResourceAPI::of(ResourceProvider::Modrinth)
        .getProjectVersions(
            {.pack = createPack(installed),
             .mcVersions = m_gameVersions,
             .loaders = loaders & ModPlatform::DataPack ? std::optional(loaders) : std::nullopt,
             .resourceType = isMod ? ModPlatform::ResourceType::Mod : ModPlatform::ResourceType::ResourcePack,
             .includeChangelog = true,
             .instanceLoaders = loaders,
             .installed = criteria.installed},
            {.onSucceed = receive});
}

void ModrinthCheckUpdate::chooseVersions()
{
    for (auto it = m_lookups.begin(); it != m_lookups.end(); ++it) {
        // The key is the hash of the installed file. If the newest version has the same hash, the
        // file is up to date and the last argument is false. For a missing file it is true even
        // then, as there is no file on disk.
        if (const auto newest = chooseVersion(it->versions, it->criteria))
            addNewest(it->installed, *newest, it->installed.isFileMissing() || newest->hash != it.key());
        else
            reportNoValidVersion(it->installed);
    }
    finish();
}
