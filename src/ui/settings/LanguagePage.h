// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePage.h"

#include <QWidget>

// Declares the settings page that shows the list of languages and stores the selected one when
// applied.
class LanguageSelectionWidget;

// QWidget has to be the first base, as Qt's moc requires for classes with several bases.
class LanguagePage : public QWidget, public BasePage
{
    Q_OBJECT

public:
    explicit LanguagePage(QWidget* parent = nullptr);

    QString id() const override { return "language-settings"; }
    QString displayName() const override { return tr("Language"); }
    QIcon icon() const override { return QIcon::fromTheme("language"); }
    QString helpPage() const override { return "Language-settings"; }
    bool apply() override;
    void retranslate() override;

private:
    void applySettings();

    LanguageSelectionWidget* m_languages;
};
