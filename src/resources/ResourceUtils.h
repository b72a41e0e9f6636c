// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"

class QFileInfo;

namespace ResourceUtils {

/// What a file is that somebody has got from elsewhere. Folders are never known.
ModPlatform::ResourceType identify(const QFileInfo& file);

} // namespace ResourceUtils
