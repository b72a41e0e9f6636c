// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"

class QJsonObject;

/// Helpers for reading the answers of both platforms.
namespace ModPlatform {

/// Returns the loader with this name, or none if mods for it are not supported.
ModLoaderTypes supportedLoaderFromName(const QString& name);

/// Reads a URL, without a trailing slash. Empty when there is none.
QString readUrl(const QJsonObject& object, const QString& key);

void sortNewestFirst(QList<IndexedVersion>& versions);

} // namespace ModPlatform
