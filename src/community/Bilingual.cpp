// SPDX-License-Identifier: GPL-3.0-or-later
#include "community/Bilingual.h"

#include "core/AppServices.h"
#include "core/SettingsObject.h"

// Answers French when no services are running, or when the language key begins with "fr", as
// "fr_CA" does.
bool Bilingual::isFrenchChosen()
{
    const AppServices* services = AppServices::instance();
    return !services || services->settings()->get("Language").toString().startsWith("fr");
}
