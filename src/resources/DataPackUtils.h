// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class DataPack;
class QFileInfo;
class QJsonValue;
class QString;

/// Reads data packs, and resource packs, which look the same.
namespace DataPackUtils {

enum class ProcessingLevel {
    Full,
    InfoOnly, ///< without the picture
};

/// False when this is no pack that can be read. It may still be no valid one.
bool process(DataPack& pack, ProcessingLevel level);

/// Reads the picture again.
void processPackPNG(const DataPack& pack);

/// A text as the game writes it in JSON, with its colours, styles and web links, as safe HTML.
QString processComponent(const QJsonValue& component);

bool validate(const QFileInfo& file);
bool validateResourcePack(const QFileInfo& file);

} // namespace DataPackUtils
