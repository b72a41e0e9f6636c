// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePage.h"
#include "ui/settings/MinecraftSettingsWidget.h"

/// The page with the game settings for all instances that have none of their own.
class MinecraftPage : public MinecraftSettingsWidget, public BasePage
{
    Q_OBJECT

public:
    explicit MinecraftPage(QWidget* parent = nullptr) : MinecraftSettingsWidget(nullptr, parent) {}

    QString displayName() const override { return tr("Minecraft"); }
    QIcon icon() const override { return QIcon::fromTheme("minecraft"); }
    QString id() const override { return "minecraft-settings"; }
    QString helpPage() const override { return "Minecraft-settings"; }
    bool apply() override
    {
        saveSettings();
        return true;
    }
    void retranslate() override { retranslateUi(); }
};
