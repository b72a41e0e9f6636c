// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/CachedImage.h"

#include "appearance/PixmapCache.h"

#include <QDebug>

#include <utility>

// Keeps a shrunken picture that starts as a `QImage` and ends up in the shared pixmap cache. `set`
// stores the image, the next `pixmap` call has `find` move it into the cache, and later calls look
// it up by key. `m_isSet` stays true after an eviction, which is how `pixmap` knows to call
// `reload` instead of returning null.
CachedImage& CachedImage::operator=(CachedImage&& other)
{
    if (this == &other)
        return *this;
    if (m_key.isValid())
        PixmapCache::remove(m_key);
    m_uncached = std::exchange(other.m_uncached, {});
    m_key = std::exchange(other.m_key, {});
    m_isSet = std::exchange(other.m_isSet, false);
    return *this;
}

void CachedImage::set(const QImage& image)
{
    // Limit the size, as an enlarged strip of one pixel by a million would fill the memory.
    const QSize size = image.size().scaled(64, 64, Qt::KeepAspectRatioByExpanding).boundedTo({1024, 1024});
    // For example, 256 x 128 becomes 128 x 64, while 1 x 1000000 would become 64 x 64000000 and is
    // cut to 64 x 1024.
    m_uncached = image.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    m_uncached.setDevicePixelRatio(2);
    m_isSet = !m_uncached.isNull();
}

QPixmap CachedImage::pixmap(const QSize& size, Qt::AspectRatioMode mode, const std::function<void()>& reload)
{
    QPixmap pixmap;
    if (!find(&pixmap)) {
        if (!m_isSet)
            return {};
        PixmapCache::markCacheMissByEviciton();
        reload();
        if (!find(&pixmap))
            return {};
    }
    if (size.isEmpty())
        return pixmap;
    QPixmap scaled = pixmap.scaled(size, mode, Qt::SmoothTransformation);
    // `size` counts pixels, so the ratio of 2 from `set` must not carry over.
    scaled.setDevicePixelRatio(1);
    return scaled;
}

bool CachedImage::find(QPixmap* pixmap)
{
    if (!m_uncached.isNull()) {
        if (m_key.isValid())
            PixmapCache::remove(m_key);
        *pixmap = QPixmap::fromImage(std::exchange(m_uncached, {}));
        m_key = PixmapCache::insert(*pixmap);
        m_isSet = m_key.isValid();
        if (!m_isSet)
            qWarning() << "Could not insert a image cache entry! Ignoring it.";
        return m_isSet;
    }
    return m_key.isValid() && PixmapCache::find(m_key, pixmap);
}
