// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "meta/VersionFile.h"

class QFileInfo;
class QJsonDocument;

/// The patch files of instances, which players edit by hand.
namespace ProfileUtils {

/// A file that cannot be read gives a version file named after it, with the reason as its problem. Never null.
VersionFilePtr parseJsonFile(const QFileInfo& file, bool requireOrder);
/// The old file stays when this fails.
bool saveJsonFile(const QJsonDocument& document, const QString& path);

} // namespace ProfileUtils
