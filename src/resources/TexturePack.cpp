// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/TexturePack.h"

#include "resources/TexturePackUtils.h"

#include <QDebug>

#include <utility>

// Serves the picture from a cache that calls back into `TexturePackUtils` to read it again after
// eviction, and hands over details between pack objects.
QPixmap TexturePack::image(const QSize& size, Qt::AspectRatioMode mode) const
{
    return m_image.pixmap(size, mode, [this] {
        qDebug() << "Texture Pack" << name() << "Had it's image evicted from the cache. reloading...";
        TexturePackUtils::processPackPNG(*this);
    });
}

void TexturePack::takeDetails(TexturePack& read)
{
    m_description = read.m_description;
    // Leaves `read` without its picture.
    m_image = std::move(read.m_image);
}
