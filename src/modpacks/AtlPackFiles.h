// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/AtlPackVersion.h"

#include <QSet>

#include <functional>
#include <optional>

namespace ATLauncher {

/// How to install a downloaded file of a pack. `folder` and `name` come from the pack, and are checked before use.
struct PackFile
{
    enum Way { UnpackFolder, UnpackFile, Copy }; ///< in the order in which they are done

    Way way = Copy;
    QString source;
    QString folder; ///< relative to the game folder; may be empty
    QString name;   ///< the target in `folder` or, for an archive, the entry to unpack; empty for all
};

/// Whether the mod is skipped, as its type has no place in the game folder.
bool isLeftOut(const VersionMod& mod);

PackFile toPackFile(const VersionMod& mod, const QString& source, const QString& gameVersion);

/// Returns the text of an unknown type, if the mod has one that matters.
std::optional<QString> findUnknownType(const VersionMod& mod);

/// Returns the name, or a similar one if `taken` contains it. Adds the result to `taken`. Ignores case.
QString takeFreeName(const QString& fileName, QSet<QString>& taken);

/// Call these two on a worker thread. They log the reason of a failure.

/// `prefix` is the folder of the archive to unpack, with "/" at its end, or empty for all.
bool unpack(const QString& archive, const QString& prefix, const QString& folder);
/// Sorts the files by `way`, otherwise keeps their order: later files replace earlier ones. Stops at the first failure.
bool placeFiles(QList<PackFile> files, const QString& gameFolder, const std::function<bool()>& isAborted);

} // namespace ATLauncher
