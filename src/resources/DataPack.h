// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/CachedImage.h"
#include "resources/PackFormats.h"
#include "resources/Resource.h"

/// A data pack: an archive or a folder with a "pack.mcmeta" and often a picture. `DataPackUtils` reads them.
class DataPack : public Resource
{
    Q_OBJECT

public:
    explicit DataPack(const QFileInfo& file) : Resource(file) {}

    /// A pack has either one format, or the first and the last of several. The other values are 0.
    void setPackFormat(int packFormat, PackFormat minFormat, PackFormat maxFormat);
    /// The format, with the game versions that use it, such as "15 (1.20 - 1.20.1)".
    QString packFormatStr() const;

    /// Safe HTML, even if the pack is malicious.
    QString description() const { return m_description; }
    void setDescription(const QString& html) { m_description = html; }

    /// Null when there is none. Reads the pack's file again when the cache has evicted the picture.
    QPixmap image(const QSize& size, Qt::AspectRatioMode mode) const;
    void setImage(const QImage& image) const { m_image.set(image); }

    /// Moves the details from another object for the same file.
    void takeDetails(DataPack& read);

    bool valid() const override;
    /// `other` must be from the same list.
    int compare(const Resource& other, SortType type) const override;
    bool applyFilter(const QRegularExpression& filter) const override;

    virtual const PackFormats& mappings() const { return dataPackFormats(); }

private:
    int m_packFormat = 0;
    PackFormat m_minFormat;
    PackFormat m_maxFormat;
    QString m_description;
    mutable CachedImage m_image;
};
