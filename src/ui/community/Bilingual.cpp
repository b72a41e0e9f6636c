// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/Bilingual.h"

#include "appearance/TranslationsModel.h"
#include "core/AppServices.h"
#include "core/SettingsObject.h"

bool Bilingual::isFrenchChosen()
{
    const AppServices* services = AppServices::instance();
    if (!services)
        return true;
    // The setting is stored later, when the player leaves the page with the languages.
    const TranslationsModel* languages = services->translations();
    const QString chosen = languages ? languages->selectedLanguage() : services->settings()->get("Language").toString();
    return chosen.startsWith("fr");
}
