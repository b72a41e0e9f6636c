// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"

class QJsonObject;

/// Helpers for reading the answers of both platforms.
namespace ModPlatform {

/// The loader by its name. Returns no loader for names that files are not marked with.
ModLoaderTypes loaderOfFile(const QString& name);

/// Reads a URL, without a trailing slash. Empty when there is none.
QString readLink(const QJsonObject& object, const QString& key);

void sortNewestFirst(QList<IndexedVersion>& versions);

} // namespace ModPlatform
