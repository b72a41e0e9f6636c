// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/AtlPackVersion.h"

#include <QSet>

#include <functional>
#include <optional>

namespace ATLauncher {

/// What becomes of a file of a pack that lies on the disk. Both paths come from the pack and are checked before use.
struct PackFile
{
    enum Way { UnpackFolder, UnpackFile, Copy }; ///< in the order in which they are done

    Way way = Copy;
    QString source;
    QString folder; ///< below the game folder, or empty for that
    QString name;   ///< in `folder`; of an archive, what to unpack from it, or empty for all
};

/// Whether it has no place in the game folder.
bool isLeftOut(const VersionMod& mod);

PackFile placeOf(const VersionMod& mod, const QString& source, const QString& gameVersion);

/// The text of a type that nobody knows, if the mod has one and it matters.
std::optional<QString> findUnknownType(const VersionMod& mod);

/// The name itself, or one like it that is not taken yet, on disks that do not tell capitals apart either. Takes it.
QString takeFreeName(const QString& fileName, QSet<QString>& taken);

/// These two are for a worker thread. The reason of a failure is in the log.

/// `prefix` is the folder that is taken, with "/" at its end, or empty for all.
bool unpack(const QString& archive, const QString& prefix, const QString& folder);
/// One way after the other, each in this order: later files replace earlier ones. Stops at the first failure.
bool placeFiles(QList<PackFile> files, const QString& gameFolder, const std::function<bool()>& isAborted);

} // namespace ATLauncher
