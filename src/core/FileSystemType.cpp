// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystemType.h"

#include <QDir>
#include <QFileInfo>
#include <QMap>
#include <QStorageInfo>

namespace FS {

namespace {

/// Names are matched in the order of the types. The first name of each type is its display name.
const QMap<FilesystemType, QStringList>& filesystemNames()
{
    // `QMap` sorts by the enum's values, not by the order written here. Where one name contains
    // another, as "HFSPLUS" contains "HFS", the enum therefore decides which type is found first.
    // Each type needs at least one name, and `UNKNOWN` must stay, as `getFilesystemTypeName` falls
    // back to it.
    static const QMap<FilesystemType, QStringList> names = {
        {FilesystemType::FAT, {"FAT"}},
        {FilesystemType::NTFS, {"NTFS"}},
        {FilesystemType::REFS, {"REFS"}},
        {FilesystemType::EXT, {"EXT"}},
        {FilesystemType::EXT_2_OLD, {"EXT_2_OLD", "EXT2_OLD"}},
        {FilesystemType::EXT_2_3_4, {"EXT2/3/4", "EXT_2_3_4", "EXT2", "EXT3", "EXT4"}},
        {FilesystemType::XFS, {"XFS"}},
        {FilesystemType::BTRFS, {"BTRFS"}},
        {FilesystemType::NFS, {"NFS"}},
        {FilesystemType::ZFS, {"ZFS"}},
        {FilesystemType::APFS, {"APFS"}},
        {FilesystemType::HFS, {"HFS"}},
        {FilesystemType::HFSPLUS, {"HFSPLUS"}},
        {FilesystemType::HFSX, {"HFSX"}},
        {FilesystemType::FUSEBLK, {"FUSEBLK"}},
        {FilesystemType::F2FS, {"F2FS"}},
        {FilesystemType::BCACHEFS, {"BCACHEFS"}},
        {FilesystemType::UNKNOWN, {"UNKNOWN"}},
    };
    return names;
}

} // namespace

QString getFilesystemTypeName(FilesystemType type)
{
    const auto& names = filesystemNames();
    return names.value(type, names[FilesystemType::UNKNOWN]).first();
}

// Matches known names as parts of the given one, so "vfat" becomes "VFAT" and is found as `FAT`. A
// name that contains none of them, such as "tmpfs", gives `UNKNOWN`.
FilesystemType getFilesystemTypeFuzzy(const QString& name)
{
    const QString upperCase = name.toUpper();
    for (const auto& [type, names] : filesystemNames().asKeyValueRange()) {
        if (std::any_of(names.begin(), names.end(), [&](const QString& known) { return upperCase.contains(known); }))
            return type;
    }
    return FilesystemType::UNKNOWN;
}

// An existing path is returned as it is, even when relative. Otherwise this climbs from the
// absolute path: for "/data/new/a", with only "/data" present, the result is "/data". The check
// for the root ends the loop.
QString nearestExistentAncestor(const QString& path)
{
    if (QFileInfo::exists(path))
        return path;
    QDir folder(QDir::cleanPath(QFileInfo(path).absoluteFilePath()));
    while (!folder.exists() && !folder.isRoot())
        folder.setPath(QDir::cleanPath(folder.filePath("..")));
    return folder.exists() ? folder.path() : QString();
}

FilesystemInfo statFS(const QString& path)
{
    // `QStorageInfo` needs an existing path. The ancestor lies on the volume where a path yet to
    // be created would end up.
    const QStorageInfo volume(nearestExistentAncestor(path));
    const QString typeName = QString::fromUtf8(volume.fileSystemType());
    return {
        .fsType = getFilesystemTypeFuzzy(typeName),
        .fsTypeName = typeName,
        .blockSize = volume.blockSize(),
        .bytesAvailable = volume.bytesAvailable(),
        .bytesFree = volume.bytesFree(),
        .bytesTotal = volume.bytesTotal(),
        .name = volume.name(),
        .rootPath = volume.rootPath(),
    };
}

// Also true for `UNKNOWN`, so callers must still expect that linking fails.
bool canLinkOnFS(FilesystemType type)
{
    return type != FilesystemType::FAT;
}

// Unlike `canLinkOnFS`, this says no to unknown types. A yes is not a guarantee either: XFS, for
// example, can be formatted without support for clones.
bool canCloneOnFS(FilesystemType type)
{
    switch (type) {
    case FilesystemType::BTRFS:
    case FilesystemType::APFS:
    case FilesystemType::ZFS:
    case FilesystemType::XFS:
    case FilesystemType::REFS:
    case FilesystemType::BCACHEFS:
        return true;
    default:
        return false;
    }
}

bool canClone(const QString& source, const QString& destination)
{
    const FilesystemInfo from = statFS(source);
    const FilesystemInfo to = statFS(destination);
    // Clones share blocks, which works only within one file system: two separate Btrfs disks have
    // different root paths and are rejected.
    return from.rootPath == to.rootPath && canCloneOnFS(from.fsType) && canCloneOnFS(to.fsType);
}

} // namespace FS
