// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/InstanceSettingsPage.h"

#include "core/AppServices.h"
#include "core/SettingsObject.h"
#include "game/MinecraftInstance.h"

#include <QScopeGuard>

InstanceSettingsPage::InstanceSettingsPage(MinecraftInstance* instance, QWidget* parent)
    : MinecraftSettingsWidget(instance, parent)
{
    const AppServices* services = AppServices::instance();
    connect(services, &AppServices::globalSettingsAboutToOpen, this, &InstanceSettingsPage::apply);
    // `apply` saves before it reloads, as the player may have typed something meanwhile.
    connect(services, &AppServices::globalSettingsApplied, this, &InstanceSettingsPage::apply);
}

bool InstanceSettingsPage::apply()
{
    {
        SettingsObject* settings = m_instance->settings();
        settings->suspendSave();
        const auto resume = qScopeGuard([settings] { settings->resumeSave(); });
        saveSettings();
    }
    loadSettings(); // groups that are off now show the launcher's settings
    return true;
}
