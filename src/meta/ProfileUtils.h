// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "meta/VersionFile.h"

class QFileInfo;
class QJsonDocument;

/// The patch files of instances, which players edit by hand.
namespace ProfileUtils {

/// Never null: an unreadable file gives a version file named after it, with the error as its problem.
VersionFilePtr parseJsonFile(const QFileInfo& file, bool requireOrder);
/// On failure, the old file is kept.
bool saveJsonFile(const QJsonDocument& document, const QString& path);

} // namespace ProfileUtils
