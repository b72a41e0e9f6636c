// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"

/// What stands above the description of a project, as HTML: its title and authors, and the links that it gives. The
/// translations of its texts belong to the class `context`.
QString projectHead(const ModPlatform::IndexedPack& pack, const char* context = "ResourceDownload::ResourcePage");

/// The description itself, as HTML: that is what CurseForge has, but Modrinth has Markdown.
QString projectBody(const ModPlatform::IndexedPack& pack);
