// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/TestServices.h"

TestServices::TestServices()
{
    m_settings.registerSetting("RequestTimeout", 60);
    m_settings.registerSetting("NumberOfConcurrentDownloads", 6);
    m_settings.registerSetting("NumberOfManualRetries", 1);
}
