// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QImage>
#include <QPixmapCache>

#include <functional>

/// The small picture of a resource. It can be set on any thread; when it is first shown it goes into the program's
/// cache of pictures, which may drop it.
class CachedImage
{
public:
    CachedImage() = default;
    CachedImage(const CachedImage&) = delete;
    /// The picture that was here leaves the cache.
    CachedImage& operator=(CachedImage&& other);

    void set(const QImage& image);

    /// Scaled to `size`, unless that is empty. Null when there is no picture.
    /// `reload` sets the picture again when the cache has dropped it. It reads the file each time, so ask only for what
    /// is seen.
    QPixmap pixmap(const QSize& size, Qt::AspectRatioMode mode, const std::function<void()>& reload);

private:
    bool find(QPixmap* pixmap);

    QImage m_unshown;
    QPixmapCache::Key m_key;
    bool m_isSet = false; ///< there is, or was, a picture to show
};
