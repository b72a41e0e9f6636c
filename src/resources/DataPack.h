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

    /// A pack names the one format that it is made for, or the first and the last of several.
    void setPackFormat(int packFormat, PackFormat minFormat, PackFormat maxFormat);
    /// With the versions of the game that know it, such as "15 (1.20 - 1.20.1)".
    QString packFormatStr() const;

    /// Safe HTML, whatever the pack holds.
    QString description() const { return m_description; }
    void setDescription(const QString& html) { m_description = html; }

    /// Null when there is none. Reads the pack's file again when the cache has dropped the picture.
    QPixmap image(const QSize& size, Qt::AspectRatioMode mode) const;
    void setImage(const QImage& image) const { m_image.set(image); }

    /// Takes over what another object has read from the same file.
    void takeDetails(DataPack& read);

    bool valid() const override;
    /// `other` is one of the same list.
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
