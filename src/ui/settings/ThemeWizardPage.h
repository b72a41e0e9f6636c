// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/settings/AppearanceWidget.h"
#include "ui/settings/BaseWizardPage.h"

// Makes the AppearanceWidget usable as a page of a wizard.
class ThemeWizardPage : public BaseWizardPage
{
    Q_OBJECT

public:
    explicit ThemeWizardPage(QWidget* parent = nullptr);

protected:
    void retranslate() override { m_appearance.retranslateUi(); }

private:
    // Destroyed before the base class deletes its children, so it is not deleted twice.
    AppearanceWidget m_appearance{true, this};
};
