// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/SettingsPages.h"

#include "ui/settings/APIPage.h"
#include "ui/settings/AccountListPage.h"
#include "ui/settings/AppearancePage.h"
#include "ui/settings/ExternalToolsPage.h"
#include "ui/settings/JavaPage.h"
#include "ui/settings/LanguagePage.h"
#include "ui/settings/LauncherPage.h"
#include "ui/settings/MinecraftPage.h"
#include "ui/settings/ProxyPage.h"

#include <QCoreApplication>

// Registers the pages of the launcher's settings with the base class, one addPage call for each
// type, and supplies the title of their dialog.
SettingsPages::SettingsPages() : GenericPageProvider({})
{
    addPage<LauncherPage>();
    addPage<LanguagePage>();
    addPage<AppearancePage>();
    addPage<MinecraftPage>();
    addPage<JavaPage>();
    addPage<AccountListPage>();
    addPage<APIPage>();
    addPage<ExternalToolsPage>();
    addPage<ProxyPage>();
}

QString SettingsPages::dialogTitle()
{
    // The context is "Application" and not the name of this class, so translations must list the
    // text there.
    return QCoreApplication::translate("Application", "Settings");
}
