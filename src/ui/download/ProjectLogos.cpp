// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ProjectLogos.h"

#include "appearance/PictureTask.h"
#include "appearance/PixmapCache.h"
#include "core/AppServices.h"
#include "net/Download.h"
#include "net/HttpMetaCache.h"
#include "net/Sinks.h"

#include <QCryptographicHash>
#include <QGuiApplication>

namespace {

constexpr QSize logoSize(96, 64);
constexpr qint64 maxLogoFile = 16 * 1024 * 1024;

} // namespace

ProjectLogos::~ProjectLogos()
{
    blockSignals(true); // an aborted download may still emit `loaded`, while the owner is being destroyed
    if (m_job && m_job->isRunning())
        m_job->abort();
}

QIcon ProjectLogos::find(const QString& url)
{
    QPixmap logo;
    if (!url.isEmpty() && !PixmapCache::find(url, &logo) && !m_missing.contains(url))
        load(url);
    return logo.isNull() ? QIcon::fromTheme(m_placeholder) : QIcon(logo);
}

QString ProjectLogos::findFilePath(const QString& url)
{
    if (url.isEmpty() || m_missing.contains(url))
        return {};
    // The file may be missing although the logo was shown: another list may have loaded it into its own folder.
    const QString path = cacheEntryOf(url)->getFullPath();
    if (QFile::exists(path))
        return path;
    load(url);
    return {};
}

/// The file name ends with ".png", as instance icons need the extension of a picture.
MetaEntryPtr ProjectLogos::cacheEntryOf(const QString& url) const
{
    const QString name = QCryptographicHash::hash(QUrl(url).toEncoded(), QCryptographicHash::Sha1).toHex();
    return AppServices::instance()->metacache()->resolveEntry(m_cacheBase, "logos/" + name + ".png");
}

void ProjectLogos::load(const QString& url)
{
    if (m_shown.contains(url))
        PixmapCache::markCacheMissByEviciton(); // evicted, so the cache may have to grow for a long list
    m_missing.insert(url);
    if (!m_job) {
        m_job = makeShared<NetJob>("IconJob", AppServices::instance()->network());
        m_job->setAskRetry(false);
    }
    if (!m_job->isRunning())
        m_job->clear();

    const MetaEntryPtr entry = cacheEntryOf(url);
    const bool isFromCache = !entry->stale;
    const auto download = Net::ApiDownload::makeCached(QUrl(url), entry);
    download->setFileCheck(&PictureTask::canRead);
    download->addValidator(new Net::SizeLimit(maxLogoFile));
    // Doesn't retry when there is an older copy, which is good enough while the service is busy.
    download->enableAutoRetry(!QFileInfo::exists(entry->getFullPath()));
    connect(download.get(), &Task::finished, this, [this, url, entry, isFromCache] { read(url, entry, isFromCache); });
    m_job->addNetAction(download);
    if (!m_job->isRunning())
        m_job->start();
}

void ProjectLogos::read(const QString& url, const MetaEntryPtr& entry, bool isFromCache)
{
    auto* const task = new PictureTask(entry->getFullPath(), logoSize * qGuiApp->devicePixelRatio());
    task->setParent(this);
    connect(task, &Task::finished, task, &QObject::deleteLater);
    connect(task, &Task::succeeded, this, [this, task, url, entry, isFromCache] {
        if (task->result().isNull() && isFromCache) { // stored by a version that did not check its downloads
            entry->markForRefetch();
            load(url);
        } else {
            show(url, QIcon(QPixmap::fromImage(task->result())).pixmap(logoSize));
        }
    });
    task->start();
}

void ProjectLogos::show(const QString& url, const QPixmap& logo)
{
    if (logo.isNull() || !PixmapCache::insert(url, logo))
        return;
    m_missing.remove(url);
    m_shown.insert(url);
    emit loaded(url);
}
