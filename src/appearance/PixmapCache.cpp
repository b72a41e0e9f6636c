// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/PixmapCache.h"

#include <QCoreApplication>
#include <QMutex>
#include <QSemaphore>
#include <QThread>

#include <memory>
#include <utility>

using namespace std::chrono_literals;

namespace {
// Passes pixmap cache calls from other threads to the thread of the one instance, where Qt's cache
// may be used. Calls such as find wrap their underscore counterpart in a lambda for onMainThread,
// which runs it directly, or posts it and waits for the result. The mutex guards s_instance and
// also covers the posting: release either comes first, and the caller finds no instance, or comes
// later and removes the posted call. Evictions reported in quick succession raise the cache limit.
QMutex pixmapCacheInstanceMutex;
}

PixmapCache* PixmapCache::s_instance = nullptr;

PixmapCache::PixmapCache(QObject* parent) : QObject(parent)
{
    setInstance(this);
    // The application waits for worker threads before it deletes this object, so release them earlier.
    qAddPostRoutine(release);
}

PixmapCache::~PixmapCache()
{
    qRemovePostRoutine(release);
    release();
}

PixmapCache* PixmapCache::instance()
{
    QMutexLocker lock(&pixmapCacheInstanceMutex);
    return s_instance;
}

void PixmapCache::setInstance(PixmapCache* instance)
{
    QMutexLocker lock(&pixmapCacheInstanceMutex);
    s_instance = instance;
}

// Clears the instance before it removes the calls: once it is null, onMainThread posts nothing
// more, so no call can slip in after the removal and leave its thread waiting. A second run, from
// the destructor after the post routine, finds null and does nothing.
void PixmapCache::release()
{
    PixmapCache* const released = instance();
    setInstance(nullptr);
    if (released)
        QCoreApplication::removePostedEvents(released, QEvent::MetaCall); // releases the waiting threads
}

void PixmapCache::onMainThread(const std::function<void(PixmapCache&)>& operation)
{
    QMutexLocker lock(&pixmapCacheInstanceMutex);
    PixmapCache* const cache = s_instance;
    if (!cache)
        return;
    if (cache->thread() == QThread::currentThread()) {
        // The mutex is not recursive, so it must be free in case the operation leads back to a
        // static function here.
        lock.unlock();
        operation(*cache);
        return;
    }

    // The posted call owns the ticket, which releases `done` when the call was executed or removed.
    QSemaphore done;
    std::shared_ptr<QSemaphore> ticket(&done, [](QSemaphore* semaphore) { semaphore->release(); });
    // Capturing by reference works because this function does not return before the call was
    // executed or removed. The ticket must be moved: a copy left here would keep the semaphore
    // from being released, and acquire would block forever.
    QMetaObject::invokeMethod(
        cache, [&operation, cache, ticket = std::move(ticket)] { operation(*cache); }, Qt::QueuedConnection);
    // Waiting with the mutex held would deadlock as soon as the main thread locks it, for example
    // in release.
    lock.unlock();
    done.acquire();
}

bool PixmapCache::find(const QString& key, QPixmap* pixmap)
{
    // Stays false if the posted call is removed instead of executed.
    bool found = false;
    onMainThread([&](PixmapCache& cache) { found = cache._find(key, pixmap); });
    return found;
}

bool PixmapCache::find(const QPixmapCache::Key& key, QPixmap* pixmap)
{
    bool found = false;
    onMainThread([&](PixmapCache& cache) { found = cache._find(key, pixmap); });
    return found;
}

bool PixmapCache::insert(const QString& key, const QPixmap& pixmap)
{
    bool inserted = false;
    onMainThread([&](PixmapCache& cache) { inserted = cache._insert(key, pixmap); });
    return inserted;
}

QPixmapCache::Key PixmapCache::insert(const QPixmap& pixmap)
{
    QPixmapCache::Key key;
    onMainThread([&](PixmapCache& cache) { key = cache._insert(pixmap); });
    return key;
}

void PixmapCache::remove(const QString& key)
{
    onMainThread([&](PixmapCache& cache) { cache._remove(key); });
}

void PixmapCache::remove(const QPixmapCache::Key& key)
{
    onMainThread([&](PixmapCache& cache) { cache._remove(key); });
}

bool PixmapCache::markCacheMissByEviciton()
{
    bool grown = false;
    onMainThread([&](PixmapCache& cache) { grown = cache._markCacheMissByEviciton(); });
    return grown;
}

int PixmapCache::_cacheLimit()
{
    return QPixmapCache::cacheLimit();
}

void PixmapCache::_clear()
{
    QPixmapCache::clear();
}

bool PixmapCache::_find(const QString& key, QPixmap* pixmap)
{
    return QPixmapCache::find(key, pixmap);
}

bool PixmapCache::_find(const QPixmapCache::Key& key, QPixmap* pixmap)
{
    return QPixmapCache::find(key, pixmap);
}

bool PixmapCache::_insert(const QString& key, const QPixmap& pixmap)
{
    return QPixmapCache::insert(key, pixmap);
}

QPixmapCache::Key PixmapCache::_insert(const QPixmap& pixmap)
{
    return QPixmapCache::insert(pixmap);
}

void PixmapCache::_remove(const QString& key)
{
    QPixmapCache::remove(key);
}

void PixmapCache::_remove(const QPixmapCache::Key& key)
{
    QPixmapCache::remove(key);
}

// The old picture is gone even if the new one cannot be stored; the key is then invalid and the
// result false.
bool PixmapCache::_replace(QPixmapCache::Key& key, const QPixmap& pixmap)
{
    if (!key.isValid())
        return false;
    QPixmapCache::remove(key);
    key = QPixmapCache::insert(pixmap);
    return key.isValid();
}

void PixmapCache::_setCacheLimit(int n)
{
    QPixmapCache::setCacheLimit(n);
}

void PixmapCache::_setFastEvictionThreshold(int threshold)
{
    m_fastEvictionThreshold = threshold;
}

bool PixmapCache::_markCacheMissByEviciton()
{
    return countMiss(std::chrono::steady_clock::now());
}

// Counts misses that follow the previous one in less than a second; a longer gap sets the count
// back to 0. With the threshold 15, the first miss gives 0, and the 16th in such a row gives 15
// and raises the limit. The fields have no lock, so this belongs on the main thread.
bool PixmapCache::countMiss(std::chrono::steady_clock::time_point now)
{
    if (m_lastMiss)
        m_fastMisses = now - *m_lastMiss < 1s ? m_fastMisses + 1 : 0;
    m_lastMiss = now;
    if (m_fastMisses < m_fastEvictionThreshold)
        return false;

    constexpr int step = 10240;        // KiB
    constexpr int largest = 536870911; // KiB
    const int limit = _cacheLimit();
    // Compares before adding, so the sum stays below the largest value: 10240 becomes 20480, while
    // a limit from 536860671 on is set to the largest value itself.
    if (limit < largest - step) {
        _setCacheLimit(limit + step);
        qDebug().noquote() << m_fastMisses
                           << tr("pixmap cache misses by eviction happened too fast, increasing cache size to")
                           << limit + step;
    } else {
        _setCacheLimit(largest);
        qDebug().noquote() << m_fastMisses
                           << tr("pixmap cache misses by eviction happened too fast, doing nothing as the cache size "
                                 "reached it's limit");
    }
    // The time of the last miss stays, so the next fast miss already counts as 1.
    m_fastMisses = 0;
    return true;
}
