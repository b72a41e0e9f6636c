// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/settings/SettingsForm.h"

#include <QTextCharFormat>
#include <QWidget>

#include <memory>

namespace Ui {
class AppearanceWidget;
}

/// Chooses the icon theme and the cat, which count at once, and the look of consoles and of the cat, with a preview.
class AppearanceWidget : public QWidget
{
    Q_OBJECT

public:
    /// The simple form offers the icon theme alone.
    AppearanceWidget(bool simple, QWidget* parent);
    ~AppearanceWidget() override;

    /// Also reads the folders of themes and cats again.
    void loadThemeSettings();
    void loadSettings();
    void applySettings();
    void retranslateUi();

    /// The line of the console preview that shows an error. At Halloween it has another text.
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
