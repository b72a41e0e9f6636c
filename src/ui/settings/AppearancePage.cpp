// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/AppearancePage.h"

#include <QLayout>

AppearancePage::AppearancePage() : AppearanceWidget(false, nullptr)
{
    layout()->setContentsMargins(0, 0, 6, 0);
}

bool AppearancePage::apply()
{
    applySettings();
    return true;
}
