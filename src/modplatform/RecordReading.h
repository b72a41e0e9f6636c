// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"

class QJsonObject;

/// What the readers of both platforms' answers have in common.
namespace ModPlatform {

/// Of the few loaders that files are marked with; no loader for any other name.
ModLoaderTypes loaderOfFile(const QString& name);

/// Empty when there is none; without the slash that it may end in.
QString readLink(const QJsonObject& object, const QString& key);

void sortNewestFirst(QList<IndexedVersion>& versions);

} // namespace ModPlatform
