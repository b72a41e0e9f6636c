// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePage.h"
#include "ui/settings/MinecraftSettingsWidget.h"

/// The page with the settings of one instance. Saves them before the launcher's settings are shown, and reloads them
/// when those were changed.
class InstanceSettingsPage : public MinecraftSettingsWidget, public BasePage
{
    Q_OBJECT

public:
    explicit InstanceSettingsPage(MinecraftInstance* instance, QWidget* parent = nullptr);

    QString displayName() const override { return tr("Settings"); }
    QIcon icon() const override { return QIcon::fromTheme("instance-settings"); }
    QString id() const override { return "settings"; }
    bool apply() override;
    QString helpPage() const override { return "Instance-settings"; }
    void openedImpl() override { refreshJoinControls(); }
    void retranslate() override { retranslateUi(); }
};
