// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QImage>
#include <QPixmapCache>

#include <functional>

/// The thumbnail of a resource. Can be set on any thread. When it is first shown, it moves into the application's
/// pixmap cache, which may evict it.
class CachedImage
{
public:
    CachedImage() = default;
    CachedImage(const CachedImage&) = delete;
    /// Removes the previous picture from the cache.
    CachedImage& operator=(CachedImage&& other);

    void set(const QImage& image);

    /// Returns the picture, scaled to `size`, or null when there is none. With an empty `size`, returns all pixels for
    /// a list, which shows them as 32 x 32 on a plain screen. `reload` has to set the picture again after the cache has
    /// evicted it. That reads the file, so only ask for visible pictures.
    QPixmap pixmap(const QSize& size, Qt::AspectRatioMode mode, const std::function<void()>& reload);

private:
    bool find(QPixmap* pixmap);

    QImage m_uncached;
    QPixmapCache::Key m_key;
    bool m_isSet = false; ///< there is, or was, a picture to show
};
