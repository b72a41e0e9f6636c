// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"

class QFileInfo;

namespace ResourceUtils {

/// Identifies the kind of resource in a file. Never recognises folders.
ModPlatform::ResourceType identify(const QFileInfo& file);

/// Like `identify`, but returns `Modpack` for an archive with an instance, which contains resources of all kinds.
ModPlatform::ResourceType identifyImport(const QFileInfo& file);

} // namespace ResourceUtils
