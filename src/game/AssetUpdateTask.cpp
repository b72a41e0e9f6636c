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

QString AssetUpdateTask::resourceUrl()
{
    const QString chosen = AppServices::instance()->settings()->get("ResourceURLOverride").toString();
    return chosen.isEmpty() ? BuildConfig.resourceBaseURL : chosen;
}

AssetUpdateTask::AssetUpdateTask(MinecraftInstance* instance) : GameUpdateTask(instance)
{
    connect(&m_missing, &QFutureWatcherBase::finished, instance, [this] {
        if (isRunning())
            fetchObjects(m_missing.future().results());
    });
}

void AssetUpdateTask::executeTask()
{
    setStatus(tr("Updating assets index..."));
    const auto info = m_instance->launchProfile()->getMinecraftAssets();
    if (!FS::isFileName(info->id)) { // it comes from a version file, and becomes a path
        emitFailed(tr("Failed to read the assets index!"));
        return;
    }

    const auto* app = AppServices::instance();
    m_index = AssetsIndex();
    m_index.id = info->id;
    m_indexEntry = app->metacache()->resolveEntry("asset_indexes", info->id + ".json");
    const bool isKnown = !info->sha1.isEmpty();
    if (isKnown && Net::hasDigest(m_indexEntry->getFullPath(), QCryptographicHash::Sha1, info->sha1)) {
        checkObjects(); // the service could send nothing else
        return;
    }
    m_indexEntry->stale = true; // there may be a newer one
    // Versions can share an id, so the server must send the index even if that of the other version has not changed.
    if (isKnown)
        m_indexEntry->refetch();
    qDebug() << "Asset index SHA1:" << info->sha1;
    const auto request = Net::ApiDownload::makeCached(QUrl(info->url), m_indexEntry);
    request->addValidator(new Net::ChecksumValidator(QCryptographicHash::Sha1, info->sha1));

    const auto job = makeShared<NetJob>(tr("Asset index for %1").arg(m_instance->name()), app->network());
    job->addNetAction(request);
    connect(job.get(), &Task::succeeded, this, &AssetUpdateTask::assetIndexFinished);
    connect(job.get(), &Task::failed, this, &AssetUpdateTask::assetIndexFailed);
    qDebug() << "Starting asset index download for" << m_instance->name();
    startJob(job);
}

void AssetUpdateTask::assetIndexFinished()
{
    qDebug() << "Finished asset index download for" << m_instance->name();
    checkObjects();
}

void AssetUpdateTask::checkObjects()
{
    if (!AssetsUtils::loadAssetsIndexJson(m_index.id, m_indexEntry->getFullPath(), m_index)) {
        m_indexEntry->refetch(); // else the server may say next time that the file has not changed
        AppServices::instance()->metacache()->evictEntry(m_indexEntry);
        emitFailed(tr("Failed to read the assets index!"));
        return;
    }
    m_missing.setFuture(m_index.findMissing());
}

void AssetUpdateTask::fetchObjects(const QList<AssetObject>& missing)
{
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
    startJob(job);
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
