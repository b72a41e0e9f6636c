// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class DataPack;
class QFileInfo;
class QJsonValue;
class QString;

/// Reads data packs and resource packs, which have the same structure.
namespace DataPackUtils {

enum class ProcessingLevel {
    Full,
    InfoOnly, ///< without the picture
};

/// Reads a pack's file. Returns false on errors. Otherwise the pack may still not be `valid()`.
bool process(DataPack& pack, ProcessingLevel level);

/// Reads only the picture.
void processPackPNG(const DataPack& pack);

/// Converts a text component of the game, with its colours, styles and web links, to safe HTML.
QString processComponent(const QJsonValue& component);

bool validate(const QFileInfo& file);
bool validateResourcePack(const QFileInfo& file);

} // namespace DataPackUtils
