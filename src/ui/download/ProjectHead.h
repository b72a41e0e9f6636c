// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"

/// Returns the HTML above the description of a project: title, authors and links. `context` is the translation context
/// of its texts.
QString projectHead(const ModPlatform::IndexedPack& pack, const char* context = "ResourceDownload::ResourcePage");

/// Returns the description of a project as HTML. CurseForge sends HTML, Modrinth sends Markdown.
QString projectBody(const ModPlatform::IndexedPack& pack);
