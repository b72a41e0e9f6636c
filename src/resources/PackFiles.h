// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QByteArray>
#include <QImage>

#include <optional>

class Resource;

/// Helpers for reading packs and mods.
namespace PackFiles {

/// Reads a small file directly in the folder of a pack. Returns nothing on errors.
std::optional<QByteArray> readFromFolder(const Resource& pack, const QString& name);

/// Returns the text, or an empty one if it is larger than 1 MiB, as it could fill memory and log.
QByteArray emptyIfTooLarge(const QByteArray& text);

/// Decodes a "pack.png". Logs a warning and returns null for an invalid picture.
QImage toPicture(const QByteArray& data);

/// The picture of a pack in an archive or a folder; null when it has none.
QImage readPicture(const Resource& pack);

/// Sets the picture of a pack. Returns false when the picture is null.
template <typename Pack>
bool setPicture(const Pack& pack, const QImage& picture)
{
    if (!picture.isNull())
        pack.setImage(picture);
    return !picture.isNull();
}

} // namespace PackFiles
