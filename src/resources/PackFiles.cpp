// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/PackFiles.h"

#include "core/FileSystem.h"
#include "core/ForeignPicture.h"
#include "formats/ArchiveReader.h"
#include "resources/Resource.h"

#include <QDebug>

namespace PackFiles {

// Reads files of packs that are a folder or an archive. readPicture picks the way by the pack's
// type and hands the bytes to toPicture. A pack without a picture yields a null image and skips
// the warning, which toPicture logs only for data that it can't decode.
std::optional<QByteArray> readFromFolder(const Resource& pack, const QString& name)
{
    constexpr qint64 limit = 64 * 1024 * 1024; // the same as in archives
    QFile file(FS::PathCombine(pack.fileInfo().absoluteFilePath(), name));
    if (!QFileInfo(file).isFile() || !file.open(QIODevice::ReadOnly))
        return std::nullopt;
    // A longer file is cut off at the limit, whereas emptyIfTooLarge drops the whole text.
    return file.read(limit);
}

QByteArray emptyIfTooLarge(const QByteArray& text)
{
    constexpr qsizetype limit = 1024 * 1024;
    return text.size() <= limit ? text : QByteArray();
}

QImage toPicture(const QByteArray& data)
{
    QImage picture = ForeignPicture::read(data);
    if (picture.isNull())
        qWarning() << "Failed to parse pack.png.";
    return picture;
}

QImage readPicture(const Resource& pack)
{
    const QString name = "pack.png";
    if (pack.type() == ResourceType::FOLDER) {
        const auto data = readFromFolder(pack, name);
        return data ? toPicture(*data) : QImage();
    }
    const auto file = BWRZip::ArchiveReader(pack.fileInfo().absoluteFilePath()).goToFile(name);
    return file ? toPicture(file->readAll()) : QImage();
}

} // namespace PackFiles
