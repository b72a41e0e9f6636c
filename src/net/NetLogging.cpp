// SPDX-License-Identifier: GPL-3.0-or-later
#include "net/NetLogging.h"

#include "core/StringUtils.h"

#include <QUrl>

// Defines the logging categories, which Qt's filter rules can switch on or off by these names, and
// makes URLs loggable by passing them through `StringUtils::withoutSecrets` before they become
// text.
Q_LOGGING_CATEGORY(taskNetLogC, "launcher.task.net")
Q_LOGGING_CATEGORY(taskDownloadLogC, "launcher.task.net.download")
Q_LOGGING_CATEGORY(taskUploadLogC, "launcher.task.net.upload")
Q_LOGGING_CATEGORY(taskMCSkinsLogC, "launcher.task.minecraft.skins")
Q_LOGGING_CATEGORY(taskMetaCacheLogC, "launcher.task.net.metacache")
Q_LOGGING_CATEGORY(taskHttpMetaCacheLogC, "launcher.task.net.metacache.http")

QString Net::loggableAddress(const QUrl& url)
{
    return StringUtils::withoutSecrets(url).toString();
}
