// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "formats/Nbt.h"

#include <QByteArray>
#include <QFileInfo>

/// Reads and writes the data that the game stores about a world, mostly in "level.dat". When a file is missing or
/// invalid, the functions return null, an empty value or false.

/// Decompresses and parses a file. Returns the root tag.
std::unique_ptr<nbt::tag_compound> parseLevelDat(const QByteArray& zipped);
/// Returns uncompressed data.
QByteArray serializeLevelDat(const nbt::tag_compound* root);

/// Finds a string, int or long tag in a compound. Logs a warning and returns null when it is missing.
template <class Tag>
const Tag* findTag(const nbt::value& compound, const char* name);

/// Reads the seed from "world_gen_settings.dat", where newer versions of the game store it.
qint64 loadSeed(const QByteArray& worldGenSettings);

/// The absolute path of a file in a world's folder. Empty when there is no such file.
QString getDatFromFS(const QFileInfo& world, const QString& relativePath);
QString getLevelDatFromFS(const QFileInfo& world);
QByteArray getDatDataFromFS(const QFileInfo& world, const QString& relativePath);
/// Compresses the data, and atomically replaces "level.dat", which must exist.
bool putLevelDatDataToFS(const QFileInfo& world, const QByteArray& data);
