// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FileSystem.h"
#include "modplatform/Packwiz.h"

#include <QDir>

/// Writes the metadata file of a mod, under the name in `record.slug`.
inline void writeRecord(const QDir& indexFolder, const Packwiz::V1::Mod& record)
{
    FS::write(indexFolder.filePath(record.slug + ".pw.toml"), Packwiz::V1::toText(record));
}
