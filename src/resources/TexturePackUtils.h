// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class QFileInfo;
class TexturePack;

namespace TexturePackUtils {

enum class ProcessingLevel {
    Full,
    InfoOnly, ///< without the picture
};

/// Reads a pack's file. Returns false on errors. Otherwise the pack may still not be `valid()`.
bool process(TexturePack& pack, ProcessingLevel level);

/// Reads only the picture.
void processPackPNG(const TexturePack& pack);

bool validate(const QFileInfo& file);

} // namespace TexturePackUtils
