// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>
#include <QPixmapCache>

#include <chrono>
#include <functional>
#include <optional>

/// Gives all threads access to `QPixmapCache`, which only the main thread may use. The cache grows when pictures are
/// evicted too fast. There is one instance, on the main thread, as long as the application.
class PixmapCache : public QObject
{
    Q_OBJECT

public:
    explicit PixmapCache(QObject* parent = nullptr);
    ~PixmapCache() override;

    static PixmapCache* instance();

    // Thread-safe. Without an instance, they find and store nothing. Other threads wait for the main thread to execute
    // the call, so the main thread must never wait for a thread that uses them.
    static bool find(const QString& key, QPixmap* pixmap);
    static bool find(const QPixmapCache::Key& key, QPixmap* pixmap);
    static bool insert(const QString& key, const QPixmap& pixmap);
    static QPixmapCache::Key insert(const QPixmap& pixmap);
    static void remove(const QString& key);
    static void remove(const QPixmapCache::Key& key);
    /// Called when a stored picture was evicted from the cache. Returns true when the cache has grown.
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
    /// Replaces a picture, and sets `key` to the new picture's key. Returns false for an invalid key.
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
