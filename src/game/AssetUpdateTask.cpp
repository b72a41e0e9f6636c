// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/AssetUpdateTask.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "core/SettingsObject.h"
#include "game/MinecraftInstance.h"
#include "meta/LaunchProfile.h"
#include "net/Download.h"
#include "net/HttpMetaCache.h"
#include "net/Sinks.h"
#include "tasks/StallTimeout.h"

// Brings a game's assets up to date in two stages, first the index and then the objects that it
// names. From executeTask, an index with the right digest goes straight to checkObjects, and
// otherwise it is downloaded first. The search for missing objects runs in the background, and its
// result reaches fetchObjects through m_missing. Failures go through emitFailed, which turns them
// into a success with a warning in offline mode.
QString AssetUpdateTask::resourceUrl()
{
    const QString chosen = AppServices::instance()->settings()->get("ResourceURLOverride").toString();
    return chosen.isEmpty() ? BuildConfig.resourceBaseURL : chosen;
}

AssetUpdateTask::AssetUpdateTask(MinecraftInstance* instance, Net::Mode mode) : GameUpdateTask(instance, mode)
{
    // A result that arrives when the task no longer runs is dropped. With the instance as context,
    // the connection also ends when the instance is destroyed.
    connect(&m_missing, &QFutureWatcherBase::finished, instance, [this] {
        if (isRunning())
            fetchObjects(m_missing.future().results());
    });
}

void AssetUpdateTask::executeTask()
{
    setStatus(tr("Updating assets index..."));
    const auto info = m_instance->launchProfile()->getMinecraftAssets();
    if (!FS::isFileName(info->id)) { // the id comes from a version file, and becomes a path
        emitFailed(tr("Failed to read the assets index!"));
        return;
    }

    const auto* app = AppServices::instance();
    // Loading an index adds to its objects, so start from an empty one, or those of an earlier run
    // would remain.
    m_index = AssetsIndex();
    m_index.id = info->id;
    m_indexEntry = app->metacache()->resolveEntry("asset_indexes", info->id + ".json");
    if (hasCurrentIndex(info->sha1)) {
        checkObjects();
        return;
    }
    m_indexEntry->stale = true; // there may be a newer one
    // Several versions can share an id, so download the index even if the server says that it has not changed.
    if (!info->sha1.isEmpty())
        m_indexEntry->markForRefetch();
    qDebug() << "Asset index SHA1:" << info->sha1;
    const auto request = Net::ApiDownload::makeCached(QUrl(info->url), m_indexEntry);
    request->addValidator(new Net::ChecksumValidator(QCryptographicHash::Sha1, info->sha1));

    const auto job = makeShared<NetJob>(tr("Asset index for %1").arg(m_instance->name()), app->network());
    job->addNetAction(request);
    connect(job.get(), &Task::succeeded, this, &AssetUpdateTask::assetIndexFinished);
    connect(job.get(), &Task::failed, this, &AssetUpdateTask::assetIndexFailed);
    qDebug() << "Starting asset index download for" << m_instance->name();
    download(job);
}

/// Whether the local index is current. In offline mode, any readable one will do, unless it has a wrong digest.
bool AssetUpdateTask::hasCurrentIndex(const QString& sha1)
{
    const QString path = m_indexEntry->getFullPath();
    // Without a digest there is nothing to compare, so online this is false and the index is
    // downloaded again. Offline, the file must also parse, which fills m_index; checkObjects()
    // later loads the same keys over it.
    if (sha1.isEmpty())
        return m_mode == Net::Mode::Offline && QFileInfo::exists(path) && readIndexFile();
    return Net::hasDigest(path, QCryptographicHash::Sha1, sha1);
}

bool AssetUpdateTask::readIndexFile()
{
    return AssetsUtils::loadAssetsIndexJson(m_index.id, m_indexEntry->getFullPath(), m_index);
}

/// Starts a download. In offline mode, it fails without asking the player when the service does not respond.
void AssetUpdateTask::download(const NetJob::Ptr& job)
{
    if (m_mode == Net::Mode::Offline) {
        job->setAskRetry(false);
        addStallTimeout(*job, s_timeout, this, [this] {
            // Disconnect first, or the abort could report a second failure to this task.
            m_job->disconnect(this);
            m_job->abort();
            emitFailed(tr("The service does not answer."));
        });
    }
    startJob(job);
}

// Callers must return after this, as it does not stop them. In offline mode the task ends as
// succeeded, even for an unusable id or an unreadable index.
void AssetUpdateTask::emitFailed(QString reason)
{
    if (m_mode == Net::Mode::Online) {
        GameUpdateTask::emitFailed(reason);
        return;
    }
    logWarning(tr("The game starts without some of its sounds and texts.\n%1").arg(reason));
    emitSucceeded();
}

void AssetUpdateTask::assetIndexFinished()
{
    qDebug() << "Finished asset index download for" << m_instance->name();
    checkObjects();
}

void AssetUpdateTask::checkObjects()
{
    if (!readIndexFile()) {
        m_indexEntry->markForRefetch(); // otherwise the server may reply that the file has not changed
        AppServices::instance()->metacache()->evictEntry(m_indexEntry);
        emitFailed(tr("Failed to read the assets index!"));
        return;
    }
    // The handler from the constructor continues with fetchObjects(), also when nothing is
    // missing.
    m_missing.setFuture(m_index.findMissing());
}

void AssetUpdateTask::fetchObjects(const QList<AssetObject>& missing)
{
    // A null job means that nothing is missing, so the task succeeds without requesting any
    // object.
    const NetJob::Ptr job = m_index.getDownloadJob(missing);
    if (!job) {
        emitSucceeded();
        return;
    }

    const QString base = resourceUrl();
    const QString source = base == BuildConfig.resourceBaseURL ? tr("Mojang") : QUrl(base).host();
    setStatus(tr("Getting the asset files from %1...").arg(source));
    connect(job.get(), &Task::succeeded, this, &AssetUpdateTask::emitSucceeded);
    connect(job.get(), &Task::failed, this, &AssetUpdateTask::assetsFailed);
    download(job);
}

void AssetUpdateTask::assetIndexFailed(const QString& reason)
{
    qDebug() << m_instance->name() + ": Failed asset index download";
    emitFailed(tr("Failed to download the assets index:\n%1").arg(reason));
}

void AssetUpdateTask::assetsFailed(const QString& reason)
{
    emitFailed(tr("Failed to download assets:\n%1").arg(reason));
}
