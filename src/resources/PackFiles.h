// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QByteArray>
#include <QImage>

#include <optional>

class Resource;

/// What the readers of packs and mods share.
namespace PackFiles {

/// A small file right in the folder of a pack; no value when it cannot be read.
std::optional<QByteArray> readFromFolder(const Resource& pack, const QString& name);

/// Texts have some KiB. A small archive can hold one that would fill the memory, and the log with complaints.
QByteArray unlessTooLarge(const QByteArray& text);

/// Of "pack.png". Null, with a warning, when these bytes are no picture.
QImage toPicture(const QByteArray& data);

/// The picture of a pack in an archive or a folder; null when it has none.
QImage readPicture(const Resource& pack);

/// Whether there is a picture, which the pack then keeps.
template <typename Pack>
bool storePicture(const Pack& pack, const QImage& picture)
{
    if (!picture.isNull())
        pack.setImage(picture);
    return !picture.isNull();
}

} // namespace PackFiles
