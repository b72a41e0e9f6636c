// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FileSystem.h"
#include "modplatform/Packwiz.h"

#include <QDir>

/// Notes where a file came from, under a name of the test's choice.
inline void writeRecord(const QDir& indexFolder, const Packwiz::V1::Mod& record)
{
    FS::write(indexFolder.filePath(record.slug + ".pw.toml"), Packwiz::V1::toText(record));
}
