// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"

#include <QPointer>

#include <optional>

class QUrl;
class QWidget;

// CurseForge's site opens a file in a launcher with a link such as "curseforge://install?addonId=1&fileId=2".

/// Also accepts such a link with the launcher's own scheme.
bool isFlameInstallLink(const QUrl& link);

/// Requests the metadata of the linked file, with a progress dialog. Returns nothing if that fails, after an error
/// message. The file has no download URL when only players may download it. `window` may be deleted meanwhile.
std::optional<ModPlatform::IndexedVersion> fetchLinkedFileInfo(const QUrl& link, const QPointer<QWidget>& window);
