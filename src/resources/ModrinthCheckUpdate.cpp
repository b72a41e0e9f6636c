// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ModrinthCheckUpdate.h"

#include "core/AppServices.h"
#include "core/Json.h"
#include "core/SettingsObject.h"
#include "modplatform/Hashing.h"
#include "modplatform/Modrinth.h"
#include "modplatform/ModrinthAPI.h"
#include "resources/Resource.h"
#include "tasks/ConcurrentTask.h"

using ModPlatform::ModLoaderType;
using ModPlatform::ResourceProvider;

namespace {

QString modrinthHashType()
{
    return ModPlatform::ProviderCapabilities::hashType(ResourceProvider::Modrinth).first();
}

} // namespace

void ModrinthCheckUpdate::executeTask()
{
    setStatus(tr("Preparing resources for Modrinth..."));
    m_loadersLeft = loadersToAsk();
    setProgress(0, 2 * m_loadersLeft.size() + 1);

    const auto hashers = makeShared<ConcurrentTask>(
        "MakeModrinthHashesTask", AppServices::instance()->settings()->get("NumberOfConcurrentTasks").toInt());
    for (const Installed& installed : std::as_const(m_installed)) {
        if (installed.record->hashFormat == modrinthHashType())
            m_pending.insert(installed.record->hash, installed);
        else
            hashers->addTask(createHasher(installed));
    }
    runStep(hashers, [this] { askForNextLoader(); });
}

/// The instance's own ones, then those that the files are made for.
QList<ModrinthCheckUpdate::Loader> ModrinthCheckUpdate::loadersToAsk() const
{
    if (m_loaders.isEmpty())
        return {std::nullopt};
    ModPlatform::ModLoaderTypes named;
    for (const Installed& installed : m_installed)
        named |= installed.record->loaders;
    QList<Loader> loaders(m_loaders.begin(), m_loaders.end());
    for (const ModLoaderType loader : modLoaderTypesToList(named)) {
        if (!m_loaders.contains(loader))
            loaders.append(loader);
    }
    // For a loader that it does not know, Modrinth would send files for any.
    loaders.removeIf([](const Loader& loader) { return !ModrinthAPI::supportsModLoaders(*loader); });
    return loaders;
}

Task::Ptr ModrinthCheckUpdate::createHasher(const Installed& installed)
{
    const auto hasher =
        Hashing::createHasher(installed.resource->fileInfo().absoluteFilePath(), ResourceProvider::Modrinth);
    connect(hasher.get(), &Hashing::Hasher::resultsReady, this,
            [this, installed](const QString& hash) { m_pending.insert(hash, installed); });
    connect(hasher.get(), &Task::failed, this, [this, installed] { report(installed, tr("Failed to generate hash")); });
    return hasher;
}

void ModrinthCheckUpdate::askForNextLoader()
{
    Loader loader;
    QStringList hashes;
    while (hashes.isEmpty() && !m_loadersLeft.isEmpty()) {
        loader = m_loadersLeft.takeFirst();
        hashes = hashesFor(loader);
    }
    if (hashes.isEmpty()) {
        for (const Installed& installed : std::as_const(m_pending))
            reportUnavailable(installed);
        finish();
        return;
    }

    setStatus(tr("Waiting for the API response from Modrinth..."));
    setProgress(getTotalProgress() - 2 * m_loadersLeft.size() - 2, getTotalProgress());
    const auto request = ModrinthAPI::latestVersions(hashes, modrinthHashType(), m_gameVersions, loader);
    request->setAskRetry(false); // the player reads of all failures at once, when the check has ended
    runStep(request, [this, hashes, asked = request.get()] {
        if (asked->wasSuccessful()) {
            readVersions(asked->answer().object(), hashes);
        } else {
            // These files are not looked up for the next loader, as there may be versions for this one.
            for (const QString& hash : hashes)
                report(m_pending.take(hash), asked->failReason());
        }
        askForNextLoader();
    });
}

/// For another loader than the instance's own, only those of the files that are made for it too.
QStringList ModrinthCheckUpdate::hashesFor(Loader loader) const
{
    QStringList hashes;
    for (auto it = m_pending.begin(); it != m_pending.end(); ++it) {
        if (!loader || m_loaders.contains(*loader) || it->record->loaders.testFlag(*loader))
            hashes.append(it.key());
    }
    return hashes;
}

void ModrinthCheckUpdate::readVersions(const QJsonObject& versions, const QStringList& hashes)
{
    setStatus(tr("Parsing the API response from Modrinth..."));
    setProgress(getProgress() + 1, getTotalProgress());
    for (const QString& hash : hashes) {
        const QJsonObject version = versions[hash].toObject();
        if (version.isEmpty()) // maybe there is one for the next loader
            continue;
        try {
            const auto newest = Modrinth::loadIndexedPackVersion(version, modrinthHashType(), m_loaders);
            if (newest.downloadUrl.isEmpty()) {
                qCritical() << "Modrinth mod without download url!" << newest.fileName;
                continue;
            }
            const Installed installed = m_pending.take(hash);
            addNewest(installed, newest, installed.isMissing() || (newest.isPreferred && newest.hash != hash));
        } catch (const Json::JsonException& e) {
            report(m_pending.take(hash), QString::fromUtf8(e.what()));
        }
    }
}
