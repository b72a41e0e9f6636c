// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/settings/SettingsForm.h"

#include <QPointer>
#include <QWidget>

#include <memory>

class BaseInstance;

namespace JavaCommon {
class TestCheck;
}

namespace Ui {
class JavaSettingsWidget;
}

/// The settings for Java, memory and JVM arguments, of one instance or of the launcher.
class JavaSettingsWidget : public QWidget
{
    Q_OBJECT

public:
    /// Without an instance, these are the settings of the launcher.
    JavaSettingsWidget(BaseInstance* instance, QWidget* parent);
    ~JavaSettingsWidget() override;

    void loadSettings();
    void saveSettings();
    void retranslate();

private:
    void bindSettings();
    void connectControls();
    void orderMemoryLimits();
    void clearAutomaticJavaFlag();

    void onJavaTest();
    void onJavaAutodetect();
    void onJavaBrowse();
    void updateThresholds();

    BaseInstance* const m_instance;
    const std::unique_ptr<Ui::JavaSettingsWidget> m_ui;
    SettingsForm m_form;
    QPointer<JavaCommon::TestCheck> m_checker;
};
