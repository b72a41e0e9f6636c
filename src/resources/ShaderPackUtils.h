// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

class QFileInfo;
class ShaderPack;

namespace ShaderPackUtils {

/// Whether this is a shader pack, which the pack then knows.
bool process(ShaderPack& pack);

bool validate(const QFileInfo& file);

} // namespace ShaderPackUtils
