// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"

#include <QPointer>

#include <optional>

class QUrl;
class QWidget;

// CurseForge's site opens a file in a launcher with a link such as "curseforge://install?addonId=1&fileId=2".

/// Also for such a link in the launcher's own scheme.
bool isFlameLink(const QUrl& link);

/// What CurseForge tells of the file that the link names. It has no address when only players may fetch it. The player
/// waits in a progress dialog, and is told why there is no record. Events are handled meanwhile, so the window may be
/// gone afterwards.
std::optional<ModPlatform::IndexedVersion> askForLinkedFile(const QUrl& link, const QPointer<QWidget>& window);
