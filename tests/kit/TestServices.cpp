// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/TestServices.h"

#include "tasks/SharedQObjectPtr.h"

TestServices::TestServices()
{
    m_settings.registerSetting("RequestTimeout", 60);
    m_settings.registerSetting("NumberOfConcurrentDownloads", 6);
    m_settings.registerSetting("NumberOfManualRetries", 1);
    m_settings.registerSetting("MetaURLOverride", "");
}

bool TestServices::launch(BaseInstance* instance, LaunchMode mode, std::shared_ptr<MinecraftTarget>,
                          shared_qobject_ptr<MinecraftAccount>, const QString&)
{
    m_launches.append({instance, mode});
    return false;
}
