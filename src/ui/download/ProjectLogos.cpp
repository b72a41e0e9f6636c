// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ProjectLogos.h"

#include "appearance/PixmapCache.h"
#include "core/AppServices.h"
#include "net/Download.h"
#include "net/HttpMetaCache.h"

#include <QCryptographicHash>
#include <QIcon>

ProjectLogos::~ProjectLogos()
{
    if (m_job && m_job->isRunning())
        m_job->abort();
}

QPixmap ProjectLogos::find(const QString& url)
{
    QPixmap logo;
    if (!url.isEmpty() && !PixmapCache::find(url, &logo) && !m_missing.contains(url))
        load(url);
    return logo;
}

void ProjectLogos::load(const QString& url)
{
    if (m_shown.contains(url))
        PixmapCache::markCacheMissByEviciton(); // so that long lists get room for all of theirs
    m_missing.insert(url);
    const auto* app = AppServices::instance();
    if (!m_job) {
        m_job = makeShared<NetJob>("IconJob", app->network());
        m_job->setAskRetry(false);
    }
    if (!m_job->isRunning())
        m_job->clear();

    const QString name = QCryptographicHash::hash(QUrl(url).toEncoded(), QCryptographicHash::Sha1).toHex();
    const auto entry = app->metacache()->resolveEntry(m_cacheBase, "logos/" + name);
    const auto download = Net::ApiDownload::makeCached(QUrl(url), entry);
    connect(download.get(), &Task::succeeded, this, [this, url, path = entry->getFullPath()] { show(url, path); });
    m_job->addNetAction(download);
    if (!m_job->isRunning())
        m_job->start();
}

void ProjectLogos::show(const QString& url, const QString& path)
{
    const QPixmap logo = QIcon(path).pixmap(64, 64);
    if (logo.isNull() || !PixmapCache::insert(url, logo))
        return;
    m_missing.remove(url);
    m_shown.insert(url);
    emit loaded(url);
}
