// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Filter.h"

#include <QFileInfo>
#include <QSet>
#include <QStringList>

#include <functional>
#include <optional>

/// These functions log errors, and return false or nullopt on failure.
namespace BWRZip {

class ArchiveReader;
class ArchiveWriter;

/// A mod that goes into the game's own jar.
struct JarMod
{
    enum class Kind { Other, ZipFile, SingleFile, Folder };

    QFileInfo file;
    Kind kind = Kind::Other;
    bool enabled = true;
};

/// Writes a copy of the game's jar without its signatures and with the mods in it. Of files with the same name, that of
/// the last mod is used. On failure, there is no target, and `reason` is the error of the system, if any.
bool createModdedJar(const QString& sourceJar, const QString& targetJar, const QList<JarMod>& mods,
                     QString* reason = nullptr);

/// Adds the entries that the filter matches and whose names are not in `added` yet.
bool mergeZipFiles(ArchiveWriter* into, const QFileInfo& from, QSet<QString>* added, const Filter& filter = {});

/// Adds the files under their paths relative to the folder.
bool compressDirFiles(ArchiveWriter* into, const QString& folder, const QList<QFileInfo>& files);

/// Lists the files below `root`, or only below its folder `subFolder`, including hidden ones. Those in subfolders come
/// first.
bool collectFileListRecursively(const QString& root, const QString& subFolder, QList<QFileInfo>* files,
                                const std::function<bool(const QFileInfo&)>& exclude = {});

/// Extracts the entries whose names begin with `prefix`, and returns the paths written. If an entry fails or leads out
/// of the target, removes the written files in their order, but stops at the first folder.
std::optional<QStringList> extractSubDir(ArchiveReader* reader, const QString& prefix, const QString& target);
std::optional<QStringList> extractDir(const QString& archive, const QString& target);
std::optional<QStringList> extractDir(const QString& archive, const QString& prefix, const QString& target);

/// Extracts the entry of exactly this name.
bool extractFile(const QString& archive, const QString& entryName, const QString& targetPath);

} // namespace BWRZip
