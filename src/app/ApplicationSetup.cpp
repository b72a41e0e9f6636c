// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/Application.h"

#include "accounts/AccountList.h"
#include "app/FirstQuestions.h"
#include "app/Services.h"
#include "appearance/ThemeManager.h"
#include "core/BuildConfig.h"
#include "core/SettingsObject.h"
#include "ui/settings/AutoJavaWizardPage.h"
#include "ui/settings/JavaWizardPage.h"
#include "ui/settings/LanguageWizardPage.h"
#include "ui/settings/LoginWizardPage.h"
#include "ui/settings/PasteWizardPage.h"
#include "ui/settings/SetupWizard.h"
#include "ui/settings/ThemeWizardPage.h"

namespace {

// Decides at the start whether the player must answer questions first, and builds the setup wizard
// from the settings that are missing. `createSetupWizard` needs the services, as the settings,
// themes and accounts come from them. While the wizard is open, `m_setupWizard` is set, which
// keeps the launcher from exiting and holds back links to import. `setupWizardFinished` clears it
// and goes on to the main startup action.
bool hasMicrosoftAccount(const AccountList& accounts)
{
    for (int row = 0; row < accounts.count(); ++row) {
        if (accounts.at(row)->accountData()->type == AccountType::MSA)
            return true;
    }
    return false;
}

} // namespace

/// Shows the wizard with the missing settings. Returns false when there is nothing to ask.
bool Application::createSetupWizard()
{
    SettingsObject& settings = *m_services->settings();
    if (!BuildConfig.publicKey.isEmpty() || settings.get("TarnwickLocalMode").toBool())
        return false;
    ThemeManager* const themes = m_services->themeManager();
    const auto questions = FirstQuestions::find(settings, QSysInfo::machineHostName(),
                                                themes->isValidIconTheme(settings.get("IconTheme").toString()),
                                                BuildConfig.javaDownloaderEnabled);
    // A missing Microsoft account does not open the wizard by itself. Its page is only added below
    // if another question is open too.
    if (!questions.any())
        return false;

    // Replaces the invalid name before `applyAppearance`, so that the wizard is not shown with an
    // icon theme that cannot be used.
    if (questions.iconTheme)
        settings.set("IconTheme", "pe_colored");
    themes->applyAppearance(true);
    m_setupWizard = new SetupWizard;
    if (questions.language)
        m_setupWizard->addPage(new LanguageWizardPage(m_setupWizard));
    if (questions.java)
        m_setupWizard->addPage(new JavaWizardPage(m_setupWizard));
    if (questions.automaticJava)
        m_setupWizard->addPage(new AutoJavaWizardPage(m_setupWizard));
    if (questions.pasteService)
        m_setupWizard->addPage(new PasteWizardPage(m_setupWizard));
    if (questions.iconTheme)
        m_setupWizard->addPage(new ThemeWizardPage(m_setupWizard));
    if (m_services->capabilities().testFlag(AppServices::SupportsMSA) && !hasMicrosoftAccount(*m_services->accounts()))
        m_setupWizard->addPage(new LoginWizardPage(m_setupWizard));
    connect(m_setupWizard, &QDialog::finished, this, &Application::setupWizardFinished);
    m_setupWizard->show();
    return true;
}

/// Continues the start, even if the player closed the wizard without an answer.
void Application::setupWizardFinished(int result)
{
    qDebug() << "Wizard result =" << result;
    m_setupWizard->deleteLater(); // the wizard is still emitting `finished`
    // Cleared before the start goes on, as `importUrls` and `shouldExitNow` take a pointer that is
    // not null for an open wizard.
    m_setupWizard = nullptr;
    performMainStartupAction();
}
