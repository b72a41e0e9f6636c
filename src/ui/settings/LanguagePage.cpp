// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/LanguagePage.h"

#include "core/AppServices.h"
#include "core/SettingsObject.h"
#include "ui/settings/LanguageSelectionWidget.h"

#include <QVBoxLayout>

// Settings page around the list of languages. The list switches the language as soon as a row is
// chosen, so applying the page only stores the key.
LanguagePage::LanguagePage(QWidget* parent) : QWidget(parent), m_languages(new LanguageSelectionWidget(this))
{
    setObjectName("languagePage");
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 6, 0);
    layout->addWidget(m_languages);
}

bool LanguagePage::apply()
{
    applySettings();
    return true;
}

void LanguagePage::retranslate()
{
    m_languages->retranslate();
}

void LanguagePage::applySettings()
{
    // Without a key the stored language is kept, and apply() still reports success.
    const QString key = m_languages->getSelectedLanguageKey();
    if (!key.isEmpty())
        AppServices::instance()->settings()->set("Language", key);
}
