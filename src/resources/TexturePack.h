// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/CachedImage.h"
#include "resources/Resource.h"

/// The predecessor of resource packs in old versions of the game: an archive or a folder with a "pack.txt".
class TexturePack : public Resource
{
    Q_OBJECT

public:
    explicit TexturePack(const QFileInfo& file) : Resource(file) {}

    /// Plain text of several lines.
    QString description() const { return m_description; }
    void setDescription(const QString& text) { m_description = text; }

    /// Null when there is none. Reads the pack's file again when the cache has evicted the picture.
    QPixmap image(const QSize& size, Qt::AspectRatioMode mode) const;
    void setImage(const QImage& image) const { m_image.set(image); }

    /// Moves the details from another object for the same file.
    void takeDetails(TexturePack& read);

    bool valid() const override { return !m_description.isEmpty(); }

private:
    QString m_description;
    mutable CachedImage m_image;
};
