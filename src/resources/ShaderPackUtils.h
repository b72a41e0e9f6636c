// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

class QFileInfo;
class ShaderPack;

namespace ShaderPackUtils {

/// Whether this is a shader pack, which the pack then knows.
bool process(ShaderPack& pack);

bool validate(const QFileInfo& file);
/// The same for an archive with these entries.
bool validate(const QStringList& entries);

} // namespace ShaderPackUtils
