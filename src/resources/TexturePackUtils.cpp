// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/TexturePackUtils.h"

#include "formats/ArchiveReader.h"
#include "resources/PackFiles.h"
#include "resources/TexturePack.h"

#include <QDebug>

namespace TexturePackUtils {

namespace {

// Fills a texture pack with the text of "pack.txt" and, at the full level, its picture.
// `process()` picks the reader for a folder or a zip archive, and both pass the text through the
// same size limit. `processPackPNG()` loads just the picture, for a pack whose cached image was
// evicted.
void processPackTXT(TexturePack& pack, const QByteArray& data)
{
    pack.setDescription(QString::fromUtf8(PackFiles::emptyIfTooLarge(data)));
}

bool processFolder(TexturePack& pack, ProcessingLevel level)
{
    const auto text = PackFiles::readFromFolder(pack, "pack.txt");
    // In a folder the text is required, and without it the picture is not tried.
    if (!text)
        return false;
    processPackTXT(pack, *text);
    return level == ProcessingLevel::InfoOnly || PackFiles::setPicture(pack, PackFiles::readPicture(pack));
}

bool processZIP(TexturePack& pack, ProcessingLevel level)
{
    bool hasText = false;
    bool hasPicture = false;
    BWRZip::ArchiveReader archive(pack.fileInfo().absoluteFilePath());
    return archive.parse([&](BWRZip::ArchiveReader::File* file, bool& stop) {
        const QString name = file->filename();
        // The names must match entirely, so files of the same name in subfolders are skipped.
        if (!hasText && name == "pack.txt") {
            hasText = true;
            processPackTXT(pack, file->readAll());
            // The two files may come in either order, so whichever is found second ends the
            // reading.
            stop = hasPicture || level == ProcessingLevel::InfoOnly;
        } else if (!hasPicture && name == "pack.png") {
            hasPicture = true;
            stop = hasText;
            return PackFiles::setPicture(pack, PackFiles::toPicture(file->readAll()));
        } else {
            file->skip();
        }
        return true;
    });
}

} // namespace

bool process(TexturePack& pack, ProcessingLevel level)
{
    switch (pack.type()) {
    case ResourceType::FOLDER:
        return processFolder(pack, level);
    case ResourceType::ZIPFILE:
        return processZIP(pack, level);
    default:
        qWarning() << "Invalid type for texture pack parse task!";
        return false;
    }
}

void processPackPNG(const TexturePack& pack)
{
    if (!PackFiles::setPicture(pack, PackFiles::readPicture(pack)))
        qWarning().noquote() << "Texture pack at" << pack.fileInfo().filePath() << "does not have a valid pack.png";
}

bool validate(const QFileInfo& file)
{
    TexturePack pack(file);
    // Success alone is not enough: an empty "pack.txt" is read without error but leaves no
    // description.
    return process(pack, ProcessingLevel::InfoOnly) && pack.valid();
}

} // namespace TexturePackUtils
