// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QByteArray>
#include <QString>

#include <filesystem>
#include <functional>
#include <system_error>

/// Copies single files. For whole trees, see `FileTree.h`.
namespace FS {

struct CopyOptions
{
    bool followLinks = true;              ///< off: a link is copied as a link, with the same target
    bool overwrite = false;               ///< off: fails with `file_exists` when the destination exists
    bool hardLink = false;                ///< create a hard link instead of a copy, where the file system supports that
    std::function<bool()> isAborted = {}; ///< polled; true cancels with `operation_canceled`, and leaves nothing
};

/// Copies content and permissions, as a copy-on-write clone where the file system supports that. A failed copy leaves
/// the destination unchanged; `overwrite` replaces it atomically. If the destination is a symbolic or hard link, only
/// the link is replaced, and the linked file keeps its content. The destination's folder must exist.
std::error_code copyFile(const QString& source, const QString& destination, CopyOptions options = {});

/// Creates a copy-on-write clone; the destination must not exist. Fails where the file system does not support clones,
/// and never copies instead. Paths are in the system's encoding.
bool macos_bsd_clonefile(const QByteArray& source, const QByteArray& destination, std::error_code& error);

/// Whether both are files with the same content. Compares the sizes first.
bool haveSameContent(const QString& path, const QString& otherPath);

/// A unique hidden name for a temporary copy, to be renamed when it is complete.
QString temporaryCopyName();

/// Deletes the temporary copies that killed launchers have left in the folder. Copies in progress are younger.
void deleteStaleCopies(const QString& folder);

/// Encodes a path for system calls.
std::filesystem::path toFilesystemPath(const QString& path);

/// Decodes a file name from the disk. Only `toFilesystemPath` can restore bytes in it that are not valid UTF-8.
QString decodeName(const std::filesystem::path& name);

} // namespace FS
