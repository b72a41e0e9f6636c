// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "formats/Nbt.h"

#include <QByteArray>
#include <QFileInfo>

/// What the game stores about a world, mostly in "level.dat". Where there is no such file, or it is of no use, the
/// result is null, empty or false.

/// The root, from a file as it is.
std::unique_ptr<nbt::tag_compound> parseLevelDat(const QByteArray& zipped);
/// Not zipped yet.
QByteArray serializeLevelDat(const nbt::tag_compound* root);

/// The tag of this type in a compound, for strings, ints and longs. The log tells of one that is missing.
template <class Tag>
const Tag* findTag(const nbt::value& compound, const char* name);

/// From the file in which newer games keep it.
qint64 loadSeed(const QByteArray& worldGenSettings);

/// The absolute path of a file in a world's folder.
QString getDatFromFS(const QFileInfo& world, const QString& relativePath);
QString getLevelDatFromFS(const QFileInfo& world);
QByteArray getDatDataFromFS(const QFileInfo& world, const QString& relativePath);
/// Zips the data. Replaces "level.dat" wholly or not at all, and makes none.
bool putLevelDatDataToFS(const QFileInfo& world, const QByteArray& data);
