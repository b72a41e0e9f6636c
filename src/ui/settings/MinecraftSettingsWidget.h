// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/settings/SettingsForm.h"

#include <QMap>
#include <QWidget>

#include <memory>
#include <optional>

class JavaSettingsWidget;
class MinecraftInstance;

namespace Ui {
class MinecraftSettingsWidget;
}

/// The game settings of one instance, where most groups can follow the launcher's, or those of the launcher.
class MinecraftSettingsWidget : public QWidget
{
    Q_OBJECT

public:
    /// Without an instance, these are the settings of the launcher.
    MinecraftSettingsWidget(MinecraftInstance* instance, QWidget* parent);
    ~MinecraftSettingsWidget() override;

    void loadSettings();
    void saveSettings();

protected:
    void retranslateUi();
    void refreshJoinControls();

    MinecraftInstance* const m_instance;

private:
    using Texts = QMap<QString, QString>; ///< by the ids of their settings

    void setUpForInstance();
    void setUpForLauncher();
    void connectControls();
    void bindControls();
    void updateMaximizedWarning();
    void openGlobalSettings();

    void loadCommands();
    Texts commands() const;
    void loadEnvironment();
    Texts environment() const;
    void saveTexts(const QString& gate, bool isOn, const Texts& texts);

    // MinecraftSettingsWidgetInstance.cpp: settings that only an instance has
    void connectInstanceOnlyControls();
    void loadInstanceOnlySettings();
    void onComponentsResolved();

    void updateAccountsMenu();

    bool isQuickPlaySupported() const;
    std::optional<bool> canJoinWorlds() const;
    void loadJoinTarget();
    void listWorlds(const QString& chosen);
    void updateWorldJoinVisibility();
    void saveJoinTarget();

    void loadSelectedLoaders();
    void saveSelectedLoaders();

    void loadDataPacksPath();
    void saveDataPacksPath();
    void selectDataPacksFolder();

    SettingsObject* const m_settings;
    const std::unique_ptr<Ui::MinecraftSettingsWidget> m_ui;
    SettingsForm m_form;
    JavaSettingsWidget* m_javaSettings = nullptr; ///< null for the launcher's settings
    Texts m_shownTexts;                           ///< commands and variables as they were loaded
    QString m_accountId;                          ///< the selected account, which may be missing in the list
    bool m_isJoinTargetEdited = false;            ///< the player has changed the server or world to join
    bool m_isWorldSupportUnknown = false;         ///< until the version of the game is loaded
};
