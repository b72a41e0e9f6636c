// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QByteArray>
#include <QString>

#include <filesystem>
#include <functional>
#include <system_error>

/// One file at a time, copied by the kernel. Whole trees: see `FileTree.h`.
namespace FS {

struct CopyOptions
{
    bool followLinks = true; ///< off: a link is copied as a link, with the same target
    bool overwrite = false;  ///< off: an existing destination is the error `file_exists`
    bool hardLink = false;   ///< where the file system can do that, the destination is another name of the same file
    std::function<bool()> isAborted = {}; ///< asked again and again; leaves nothing then, and `operation_canceled`
};

/// Copies content and permissions; the storage is shared where the file system can do that.
/// The destination is either whole or as it was, and never written through: when it is a link or has
/// other names, those keep their content. With `overwrite`, that also holds when the launcher is killed meanwhile.
/// Its folder must exist.
std::error_code copyFile(const QString& source, const QString& destination, CopyOptions options = {});

/// Makes a file that shares its storage with the source until one of them changes; the destination must not exist.
/// Fails where the file system cannot do that, and never copies instead. Paths are in the system's encoding.
bool macos_bsd_clonefile(const QByteArray& source, const QByteArray& destination, std::error_code& error);

/// Whether both are files with the same content, which is read only where the sizes are the same.
bool haveSameContent(const QString& path, const QString& otherPath);

/// A new, hidden name for a copy that shall appear in its place only when it is whole.
QString nameForCopy();

/// The path as the system's calls take it.
std::filesystem::path nativePath(const QString& path);

/// A name from the disk. Bytes that are no valid text become characters that only `nativePath` turns back into them.
QString decodeName(const std::filesystem::path& name);

} // namespace FS
