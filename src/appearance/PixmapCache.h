// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>
#include <QPixmapCache>

#include <chrono>
#include <functional>
#include <optional>

/// Qt's pixmap cache, which only the main thread may use, for all threads. It grows when pictures fall out of it
/// faster than they are shown. One of these lives on the main thread, as long as the application.
class PixmapCache : public QObject
{
    Q_OBJECT

public:
    explicit PixmapCache(QObject* parent = nullptr);
    ~PixmapCache() override;

    static PixmapCache* instance();

    // These work on any thread, and find nothing while there is no instance. Other threads wait until the main
    // thread has done the work, so the main thread must never wait for a thread that calls them.
    static bool find(const QString& key, QPixmap* pixmap);
    static bool find(const QPixmapCache::Key& key, QPixmap* pixmap);
    static bool insert(const QString& key, const QPixmap& pixmap);
    static QPixmapCache::Key insert(const QPixmap& pixmap);
    static void remove(const QString& key);
    static void remove(const QPixmapCache::Key& key);
    /// To be called when a stored picture has fallen out of the cache. True when the cache has grown.
    static bool markCacheMissByEviciton();

public slots:
    int _cacheLimit(); ///< KiB
    void _clear();
    bool _find(const QString& key, QPixmap* pixmap);
    bool _find(const QPixmapCache::Key& key, QPixmap* pixmap);
    bool _insert(const QString& key, const QPixmap& pixmap);
    QPixmapCache::Key _insert(const QPixmap& pixmap);
    void _remove(const QString& key);
    void _remove(const QPixmapCache::Key& key);
    /// Only for a key that is in use; it becomes the key of the new picture.
    bool _replace(QPixmapCache::Key& key, const QPixmap& pixmap);
    void _setCacheLimit(int n);
    bool _markCacheMissByEviciton();
    void _setFastEvictionThreshold(int threshold);

protected:
    bool countMiss(std::chrono::steady_clock::time_point now);

private:
    static void onMainThread(const std::function<void(PixmapCache&)>& operation);
    static void setInstance(PixmapCache* instance);
    static void release();

    static PixmapCache* s_instance;

    std::optional<std::chrono::steady_clock::time_point> m_lastMiss;
    int m_fastMisses = 0;
    int m_fastEvictionThreshold = 15;
};
