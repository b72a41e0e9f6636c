// SPDX-License-Identifier: GPL-3.0-or-later
#include "launch/LaunchHost.h"

#include "core/SettingsObject.h"

#include <QDebug>

// Reads the console settings for a game log, and replaces a line count that is not an integer by
// the default.
int getConsoleMaxLines(SettingsObject* settings)
{
    const auto setting = settings->getSetting("ConsoleMaxLines");
    bool isNumber = false;
    int maxLines = setting->get().toInt(&isNumber);
    // Values such as 0 or -5 pass here; `LogModel::setMaxLines` raises them to 1.
    if (!isNumber) {
        maxLines = setting->defValue().toInt();
        qWarning() << "ConsoleMaxLines has nonsensical value, defaulting to" << maxLines;
    }
    return maxLines;
}

bool shouldStopOnConsoleOverflow(SettingsObject* settings)
{
    return settings->get("ConsoleOverflowStop").toBool();
}
