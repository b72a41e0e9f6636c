// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class QFileInfo;
class TexturePack;

namespace TexturePackUtils {

enum class ProcessingLevel {
    Full,
    InfoOnly, ///< without the picture
};

/// False when this is no pack that can be read. It may still be no valid one.
bool process(TexturePack& pack, ProcessingLevel level);

/// Reads the picture again.
void processPackPNG(const TexturePack& pack);

bool validate(const QFileInfo& file);

} // namespace TexturePackUtils
