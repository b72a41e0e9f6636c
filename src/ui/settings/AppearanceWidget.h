// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/settings/SettingsForm.h"

#include <QTextCharFormat>
#include <QWidget>

#include <memory>

namespace Ui {
class AppearanceWidget;
}

/// Sets the icon theme and the cat, which change at once, and the look of the console and the cat, with a preview.
class AppearanceWidget : public QWidget
{
    Q_OBJECT

public:
    /// `simple` only offers the icon theme.
    AppearanceWidget(bool simple, QWidget* parent);
    ~AppearanceWidget() override;

    /// Also reloads the themes and cats from their folders.
    void loadThemeSettings();
    void loadSettings();
    void applySettings();
    void retranslateUi();

    /// The error line of the console preview, which has a special text on Halloween.
    static QString errorLine(const QDate& date);

private:
    void createPreview();
    void bindSettings();
    void connectControls();
    void applyIconTheme(int row);
    void applyCatTheme(int row);
    void updateConsolePreview();
    void updateCatPreview();

    const std::unique_ptr<Ui::AppearanceWidget> m_ui;
    SettingsForm m_form;
    QTextCharFormat m_defaultFormat;
    const bool m_isSimple;
};
