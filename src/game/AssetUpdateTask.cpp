// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/AssetUpdateTask.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/SettingsObject.h"

QString AssetUpdateTask::resourceUrl()
{
    const QString chosen = AppServices::instance()->settings()->get("ResourceURLOverride").toString();
    return chosen.isEmpty() ? BuildConfig.resourceBaseURL : chosen;
}
