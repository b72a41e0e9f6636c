// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ProjectLogos.h"

#include "appearance/PixmapCache.h"
#include "core/AppServices.h"
#include "net/Download.h"
#include "net/HttpMetaCache.h"
#include "net/Sinks.h"
#include "ui/common/PictureTask.h"

#include <QCryptographicHash>
#include <QGuiApplication>

namespace {

constexpr QSize logoSize(96, 64);
constexpr qint64 maxLogoFile = 16 * 1024 * 1024;

} // namespace

ProjectLogos::~ProjectLogos()
{
    blockSignals(true); // an aborted download may still emit `loaded`, when the owner is half gone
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

QString ProjectLogos::findFile(const QString& url)
{
    if (url.isEmpty() || m_missing.contains(url))
        return {};
    // Another list may have shown the logo: each list keeps its own files.
    const QString path = entryOf(url)->getFullPath();
    if (QFile::exists(path))
        return path;
    load(url);
    return {};
}

/// Named like a picture, as only such files become icons.
MetaEntryPtr ProjectLogos::entryOf(const QString& url) const
{
    const QString name = QCryptographicHash::hash(QUrl(url).toEncoded(), QCryptographicHash::Sha1).toHex();
    return AppServices::instance()->metacache()->resolveEntry(m_cacheBase, "logos/" + name + ".png");
}

void ProjectLogos::load(const QString& url)
{
    if (m_shown.contains(url))
        PixmapCache::markCacheMissByEviciton(); // so that long lists get room for all of theirs
    m_missing.insert(url);
    if (!m_job) {
        m_job = makeShared<NetJob>("IconJob", AppServices::instance()->network());
        m_job->setAskRetry(false);
    }
    if (!m_job->isRunning())
        m_job->clear();

    const MetaEntryPtr entry = entryOf(url);
    const auto download = Net::ApiDownload::makeCached(QUrl(url), entry);
    download->addValidator(new Net::SizeLimit(maxLogoFile));
    // An older copy does where this fails, and need not wait for a busy service.
    download->enableAutoRetry(!QFileInfo::exists(entry->getFullPath()));
    connect(download.get(), &Task::finished, this, [this, url, path = entry->getFullPath()] { read(url, path); });
    m_job->addNetAction(download);
    if (!m_job->isRunning())
        m_job->start();
}

void ProjectLogos::read(const QString& url, const QString& path)
{
    auto* const task = new PictureTask(path, logoSize * qGuiApp->devicePixelRatio());
    task->setParent(this);
    connect(task, &Task::finished, task, &QObject::deleteLater);
    connect(task, &Task::succeeded, this,
            [this, task, url] { show(url, QIcon(QPixmap::fromImage(task->result())).pixmap(logoSize)); });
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
