// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/WorldSaveUtils.h"

#include "core/FileSystem.h"
#include "formats/ArchiveReader.h"
#include "resources/WorldSave.h"

#include <QDebug>

namespace WorldSaveUtils {

namespace {

/// The name of the first folder with a world, which is "." when that is `folder` itself.
bool findLevelDat(WorldSave& save, const QDir& folder, WorldSaveFormat format)
{
    const QStringList names = folder.entryList(QDir::Dirs | QDir::NoDotDot, QDir::Name | QDir::IgnoreCase);
    for (const QString& name : names) {
        if (format == WorldSaveFormat::Single && name == "saves")
            return findLevelDat(save, folder.filePath(name), WorldSaveFormat::Multi);
        if (QFileInfo(folder.filePath(name + "/level.dat")).isFile()) {
            save.setSaveDirName(name);
            save.setSaveFormat(format);
            return true;
        }
    }
    return false;
}

bool processZIP(WorldSave& save)
{
    BWRZip::ArchiveReader archive(save.fileInfo().absoluteFilePath());
    if (!archive.collectFiles(true))
        return false;
    const QString savesFolder = "saves/";
    const QString levelData = "/level.dat";
    const bool hasSaves = archive.exists(savesFolder);
    for (QString name : archive.getFiles()) {
        if (hasSaves) {
            if (!name.startsWith(savesFolder, Qt::CaseInsensitive))
                continue;
            name.remove(0, savesFolder.size());
        }
        if (!name.endsWith(levelData))
            continue;
        name.chop(levelData.size());
        if (FS::isFileName(name)) {
            save.setSaveDirName(name);
            save.setSaveFormat(hasSaves ? WorldSaveFormat::Multi : WorldSaveFormat::Single);
            return true;
        }
    }
    return false;
}

} // namespace

bool process(WorldSave& save)
{
    switch (save.type()) {
    case ResourceType::FOLDER:
        return findLevelDat(save, save.fileInfo().absoluteFilePath(), WorldSaveFormat::Single);
    case ResourceType::ZIPFILE:
        return processZIP(save);
    default:
        qWarning() << "Invalid type for world save parse task!";
        return false;
    }
}

bool validate(const QFileInfo& file)
{
    WorldSave save(file);
    return process(save);
}

} // namespace WorldSaveUtils
