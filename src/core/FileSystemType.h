// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

/// What kind of file system a path lies on, and what that kind can do.
namespace FS {

enum class FilesystemType {
    FAT,
    NTFS,
    REFS,
    EXT,
    EXT_2_OLD,
    EXT_2_3_4,
    XFS,
    BTRFS,
    NFS,
    ZFS,
    APFS,
    HFS,
    HFSPLUS,
    HFSX,
    FUSEBLK,
    F2FS,
    BCACHEFS,
    UNKNOWN
};

struct FilesystemInfo
{
    FilesystemType fsType = FilesystemType::UNKNOWN;
    QString fsTypeName; ///< as the system calls it
    int blockSize = 0;
    qint64 bytesAvailable = 0;
    qint64 bytesFree = 0;
    qint64 bytesTotal = 0;
    QString name;
    QString rootPath;
};

/// The display name.
QString getFilesystemTypeName(FilesystemType type);

/// Returns the first type with a name that `name` contains, so that "ext4" is `EXT`.
FilesystemType getFilesystemTypeFuzzy(const QString& name);

/// The path itself when it exists, else the nearest folder above it that does; empty when there is none.
QString nearestExistentAncestor(const QString& path);

/// The volume that holds the path, or would hold it.
FilesystemInfo statFS(const QString& path);

bool canLinkOnFS(FilesystemType type);

/// Whether files can share their storage until one of them changes.
bool canCloneOnFS(FilesystemType type);

/// Whether both paths are on the same volume, and that supports clones.
bool canClone(const QString& source, const QString& destination);

} // namespace FS
