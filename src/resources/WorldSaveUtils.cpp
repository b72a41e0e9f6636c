// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/WorldSaveUtils.h"

#include "core/FileSystem.h"
#include "formats/ArchiveReader.h"
#include "resources/WorldSave.h"

#include <QDebug>

#include <algorithm>
#include <optional>

namespace WorldSaveUtils {

namespace {

/// Finds the first folder with a world, and sets its name, which is "." for `folder` itself.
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

struct ArchivedWorld
{
    QString folder;
    WorldSaveFormat format;
};

/// Finds the first world. Prefers the root of the archive, as ".", if that is a world itself.
std::optional<ArchivedWorld> findWorld(const QStringList& entries)
{
    const QString levelData = "level.dat";
    if (entries.contains(levelData))
        return ArchivedWorld{".", WorldSaveFormat::Single};
    const QString savesFolder = "saves/";
    const bool hasSaves = std::ranges::any_of(entries, [&savesFolder](const QString& name) {
        return name.startsWith(savesFolder, Qt::CaseInsensitive) && !name.endsWith('/');
    });
    for (QString name : entries) {
        if (hasSaves) {
            if (!name.startsWith(savesFolder, Qt::CaseInsensitive))
                continue;
            name.remove(0, savesFolder.size());
        }
        if (!name.endsWith('/' + levelData))
            continue;
        name.chop(levelData.size() + 1);
        if (FS::isFileName(name))
            return ArchivedWorld{name, hasSaves ? WorldSaveFormat::Multi : WorldSaveFormat::Single};
    }
    return std::nullopt;
}

bool processZIP(WorldSave& save)
{
    BWRZip::ArchiveReader archive(save.fileInfo().absoluteFilePath());
    const auto world = archive.collectFiles(true) ? findWorld(archive.getFiles()) : std::nullopt;
    if (!world)
        return false;
    save.setSaveDirName(world->folder);
    save.setSaveFormat(world->format);
    return true;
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

bool validate(const QStringList& entries)
{
    return findWorld(entries).has_value();
}

} // namespace WorldSaveUtils
