// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/LanguageWizardPage.h"

#include "appearance/TranslationsModel.h"
#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/SettingsObject.h"
#include "ui/settings/LanguageSelectionWidget.h"

#include <QVBoxLayout>

LanguageWizardPage::LanguageWizardPage(QWidget* parent) : BaseWizardPage(parent)
{
    TranslationsModel* const languages = AppServices::instance()->translations();
    if (!languages->selectedIndex().isValid())
        languages->selectLanguage({}); // the built-in language, until the service offers that of the system
    m_languages = new LanguageSelectionWidget(this);

    setObjectName("languagePage");
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_languages);
    LanguageWizardPage::retranslate();
}

void LanguageWizardPage::refresh()
{
    AppServices::instance()->translations()->downloadIndex();
}

/// Clears the language if the player closes the wizard without an answer, so that the next start asks again.
void LanguageWizardPage::initializePage()
{
    connect(wizard(), &QDialog::rejected, this, [this] {
        if (!m_isAnswered)
            AppServices::instance()->settings()->set("Language", "");
    });
}

bool LanguageWizardPage::validatePage()
{
    m_isAnswered = true;
    const QString key = m_languages->getSelectedLanguageKey();
    if (!key.isEmpty())
        AppServices::instance()->settings()->set("Language", key);
    return true;
}

void LanguageWizardPage::retranslate()
{
    setTitle(tr("Language"));
    setSubTitle(tr("Select the language to use in %1").arg(BuildConfig.displayName));
    m_languages->retranslate();
}
