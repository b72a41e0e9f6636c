// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/WorldSaveUtils.h"

#include "formats/ArchiveReader.h"
#include "resources/WorldSave.h"

#include <QDebug>

#include <algorithm>

namespace WorldSaveUtils {

namespace {

/// Finds the first folder with a world, and sets its name, which is "." for `folder` itself.
bool findLevelDat(WorldSave& save, const QDir& folder, WorldSaveFormat format)
{
    // "." stays in the list, as only ".." is left out, so a folder that is a world itself is found
    // too.
    const QStringList names = folder.entryList(QDir::Dirs | QDir::NoDotDot, QDir::Name | QDir::IgnoreCase);
    for (const QString& name : names) {
        // A folder "saves" decides the result, so folders sorted after it are not checked. Inside
        // it the format is `Multi`, so another "saves" is treated like any other folder there.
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
    // An archive that cannot be read ends like one without a world.
    const QString levelDat = archive.collectFiles(true) ? findWorld(archive.getFiles()) : QString();
    if (levelDat.isEmpty())
        return false;
    // Takes the last folder of the path. "saves/A/level.dat" gives "A" and `Multi`, "A/level.dat"
    // gives "A" and `Single`, and a bare "level.dat" gives ".".
    save.setSaveDirName(levelDat.contains('/') ? levelDat.section('/', -2, -2) : ".");
    save.setSaveFormat(levelDat.startsWith("saves/", Qt::CaseInsensitive) ? WorldSaveFormat::Multi
                                                                          : WorldSaveFormat::Single);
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
    // Only the return value matters here; the folder and format are dropped with this object.
    WorldSave save(file);
    return process(save);
}

QString findWorld(const QStringList& entries, const QStringList& passed)
{
    const QString levelDat = "level.dat";
    QString found;
    for (const QString& entry : entries) {
        // Compares only the beginning, so a passed folder needs its final slash: "A" would also
        // skip "AB/level.dat".
        const auto holds = [&entry](const QString& folder) { return entry.startsWith(folder); };
        if (entry.section('/', -1).compare(levelDat, Qt::CaseInsensitive) != 0 || std::ranges::any_of(passed, holds))
            continue;
        const QString folder = entry.chopped(levelDat.size());
        // A later entry wins only if its folder encloses the found one. After "A/DIM1/level.dat",
        // "A/level.dat" replaces it, but "B/level.dat" does not.
        if (found.isEmpty() || found.startsWith(folder))
            found = entry;
    }
    return found;
}

} // namespace WorldSaveUtils
