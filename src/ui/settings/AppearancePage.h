// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePage.h"
#include "ui/settings/AppearanceWidget.h"

// Makes the appearance widget a page of the settings, with the full set of controls. Applying
// stores the bound values and reports success.
class AppearancePage : public AppearanceWidget, public BasePage
{
    Q_OBJECT

public:
    AppearancePage();

    QString id() const override { return "appearance-settings"; }
    QString displayName() const override { return tr("Appearance"); }
    QIcon icon() const override { return QIcon::fromTheme("appearance"); }
    QString helpPage() const override { return "Launcher-settings"; }
    bool apply() override;
    void retranslate() override { retranslateUi(); }
    QSize sizeHint() const override;

private:
    // Set in the constructor, and needed by `sizeHint`, which doesn't check for null.
    QWidget* m_contents;
};
