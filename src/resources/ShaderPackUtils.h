// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

class QFileInfo;
class ShaderPack;

namespace ShaderPackUtils {

/// Checks whether this is a shader pack, and sets its format accordingly.
bool process(ShaderPack& pack);

bool validate(const QFileInfo& file);
/// Whether an archive with these entries is a shader pack.
bool validate(const QStringList& entries);

} // namespace ShaderPackUtils
