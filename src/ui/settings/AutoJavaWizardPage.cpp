// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/AutoJavaWizardPage.h"
#include "ui_AutoJavaWizardPage.h"

#include "core/AppServices.h"
#include "core/SettingsObject.h"

// Turns a single choice into the settings for automatic Java. Unless the button for the previous
// settings is checked, `validatePage` turns on both switching and downloading. Either way it
// records that the player was asked, and lets the wizard go on.
AutoJavaWizardPage::AutoJavaWizardPage(QWidget* parent)
    : BaseWizardPage(parent), m_ui(std::make_unique<Ui::AutoJavaWizardPage>())
{
    m_ui->setupUi(this);
}

AutoJavaWizardPage::~AutoJavaWizardPage() = default;

void AutoJavaWizardPage::retranslate()
{
    m_ui->retranslateUi(this);
}

bool AutoJavaWizardPage::validatePage()
{
    SettingsObject* settings = AppServices::instance()->settings();
    const bool isAutomatic = !m_ui->previousSettingsRadioButton->isChecked();
    settings->set("AutomaticJavaSwitch", isAutomatic);
    settings->set("AutomaticJavaDownload", isAutomatic);
    settings->set("UserAskedAboutAutomaticJavaDownload", true);
    return true;
}
