// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"

class QFileInfo;

namespace ResourceUtils {

/// The kind of resource that is in a file from elsewhere. Folders are never recognised.
ModPlatform::ResourceType identify(const QFileInfo& file);

/// The same for a file that may also hold an instance, which brings resources of all kinds: then it is a modpack.
ModPlatform::ResourceType identifyImport(const QFileInfo& file);

} // namespace ResourceUtils
