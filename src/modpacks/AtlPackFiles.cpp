// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/AtlPackFiles.h"

#include "core/FileCopy.h"
#include "core/FileSystem.h"
#include "formats/ArchiveOperations.h"
#include "resources/SameResource.h"

#include <QDebug>

#include <algorithm>

namespace ATLauncher {

namespace {

/// Returns an empty text for types without a folder of their own.
QString folderOf(ModType type, const QString& gameVersion)
{
    // With the game version "1.7.10", a `Dependency` goes to "mods/1.7.10". An empty result makes
    // `toPackFile` aim at the game folder itself.
    switch (type) {
    case ModType::Forge:
    case ModType::Jar:
        return "jarmods";
    case ModType::Mods:
        return "mods";
    case ModType::Flan:
        return "Flan";
    case ModType::Dependency:
        return "mods/" + gameVersion;
    case ModType::Ic2Lib:
        return "mods/ic2";
    case ModType::DenLib:
        return "mods/denlib";
    case ModType::Coremods:
        return "coremods";
    case ModType::Plugins:
        return "plugins";
    case ModType::TexturePack:
        return "texturepacks";
    case ModType::ResourcePack:
        return "resourcepacks";
    case ModType::ShaderPack:
        return "shaderpacks";
    default:
        return {};
    }
}

// Checks the folder first and then the name, as the pack supplies both. A name to unpack is
// measured against its own folder, but the target of a copy against the whole game folder.
bool isAllowed(const PackFile& file, const QString& gameFolder)
{
    const QString folder = FS::PathCombine(gameFolder, file.folder);
    // The game folder itself, which an empty `folder` stands for, does not have to lie inside
    // itself.
    if (folder != gameFolder && !FS::isInside(gameFolder, folder))
        return false;
    switch (file.way) {
    case PackFile::UnpackFolder:
        return file.name.isEmpty() || FS::isInside(folder, file.name);
    case PackFile::UnpackFile:
        return FS::isInside(folder, file.name);
    case PackFile::Copy:
        return FS::isInside(gameFolder, folder + '/' + file.name);
    }
    // Each way returns above, so only a value outside the enum gets here, and it is refused.
    return false;
}

bool placeFile(const PackFile& file, const QString& gameFolder, const std::function<bool()>& isAborted)
{
    // This must come before anything is written. A refusal counts as a failure, so it also ends
    // `placeFiles`.
    if (!isAllowed(file, gameFolder)) {
        qWarning() << "Blocked path traversal in" << file.folder << file.name;
        return false;
    }
    const QString folder = FS::PathCombine(gameFolder, file.folder);
    const QString target = folder + '/' + file.name;
    switch (file.way) {
    case PackFile::UnpackFolder: {
        // Cleaning the path first leaves exactly one "/" at the end: "config//" becomes "config/".
        // An empty name must stay empty, as "/" would no longer mean the whole archive.
        const QString prefix = file.name.isEmpty() ? QString() : QDir::cleanPath(file.name) + '/';
        return unpack(file.source, prefix, folder);
    }
    case PackFile::UnpackFile:
        qDebug() << "Extracting" << file.name << "to" << folder;
        if (BWRZip::extractFile(file.source, file.name, target))
            return true;
        qWarning() << "Failed to extract" << file.name;
        return false;
    case PackFile::Copy:
        break;
    }

    // The error is set in advance, so that a target that fails a check below is reported like a
    // failed copy. That happens if the name is empty or ends with "/", if a folder is in the way,
    // or if the parent folder cannot be made.
    std::error_code error = std::make_error_code(std::errc::is_a_directory);
    if (!QFileInfo(target).fileName().isEmpty() && !QFileInfo(target).isDir() && FS::ensureFilePathExists(target))
        error = FS::copyFile(file.source, target, {.overwrite = true, .isAborted = isAborted});
    if (error)
        qWarning() << "Failed to copy" << file.source << "to" << target << ":" << error.message().c_str();
    return !error;
}

} // namespace

// `chooseMods` asks this before the types are checked and downloads are added, so a mod that is
// left out cannot fail the installation by its type.
bool isLeftOut(const VersionMod& mod)
{
    if (mod.type == ModType::Millenaire)
        qWarning() << "Unsupported mod type:" << mod.typeText;
    return mod.type == ModType::Root || mod.type == ModType::Mcpc || mod.type == ModType::Millenaire;
}

// Only translates the mod into a plan and touches no file. Types without a case of their own are
// copied under their file name, into the game folder itself if `folderOf` knows no folder.
PackFile toPackFile(const VersionMod& mod, const QString& source, const QString& gameVersion)
{
    switch (mod.type) {
    case ModType::Extract: {
        // Entries of an archive have no leading slash, so "/config" becomes "config". A lone "/"
        // becomes empty, which means the whole archive.
        const bool isAbsolute = mod.extractFolder.startsWith('/');
        return {PackFile::UnpackFolder, source, folderOf(mod.extractTo, gameVersion),
                mod.extractFolder.mid(isAbsolute ? 1 : 0)};
    }
    case ModType::TexturePackExtract:
        return {PackFile::UnpackFolder, source, "texturepacks/extracted", {}};
    case ModType::ResourcePackExtract:
        return {PackFile::UnpackFolder, source, "resourcepacks/extracted", {}};
    case ModType::Decomp:
        return {PackFile::UnpackFile, source, folderOf(mod.decompType, gameVersion), mod.decompFile};
    default:
        return {PackFile::Copy, source, folderOf(mod.type, gameVersion), mod.file};
    }
}

std::optional<QString> findUnknownType(const VersionMod& mod)
{
    if (mod.type == ModType::Unknown)
        return mod.typeText;
    // `toPackFile` reads `extractTo` only for this type, and `decompType` only for `Decomp`. An
    // unknown value in them does no harm to other mods.
    if (mod.type == ModType::Extract && mod.extractTo == ModType::Unknown)
        return mod.extractToText;
    if (mod.type == ModType::Decomp && mod.decompType == ModType::Unknown)
        return mod.decompTypeText;
    return {};
}

QString takeFreeName(const QString& fileName, QSet<QString>& taken)
{
    // `taken` holds lower-case names, and both the test and the insertion must keep to that.
    // "Core.jar" and "core.jar" would be one file on a file system that ignores case.
    const QString name =
        freeFileName(fileName, [&taken](const QString& name) { return !taken.contains(name.toLower()); });
    taken.insert(name.toLower());
    return name;
}

bool unpack(const QString& archive, const QString& prefix, const QString& folder)
{
    qDebug() << "Extracting" << archive << "to" << folder;
    // Only a missing result is a failure. What the result contains is not looked at.
    return BWRZip::extractDir(archive, prefix, folder).has_value();
}

bool placeFiles(QList<PackFile> files, const QString& gameFolder, const std::function<bool()>& isAborted)
{
    // Archives come first, so that single files replace what was unpacked. The sort must be stable
    // to keep the pack's order within a way: copy A, unpack B, copy C becomes B, A, C.
    std::stable_sort(files.begin(), files.end(), [](const PackFile& a, const PackFile& b) { return a.way < b.way; });
    // An abort is checked before each file and gives false, just like a failure. Files placed
    // until then stay where they are.
    return std::all_of(files.begin(), files.end(),
                       [&](const PackFile& file) { return !isAborted() && placeFile(file, gameFolder, isAborted); });
}

} // namespace ATLauncher
