// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/community/Bilingual.h"
#include "ui/community/HomeState.h"

/// A situation that the demo of the home can show.
struct HomeScenario
{
    // An identifier that does not depend on the language, unlike `title`, which gives the French
    // wording first and then the English one.
    const char* name;
    Bilingual::Wording title;
    bool isLinked;
    bool isSignedIn;
    HomeState::AccessState access;
    std::optional<bool> isInstalled; ///< without a value, the pack stays installed or not
    bool isHistorical;
};

// Values are matched to the fields by position, so a new field must go last or be added to every
// row. In a demo without Microsoft sign-in, `HomeState::activeStep` gives 1 for "start", 2 for
// "microsoft" and 3 for "apply". "accepted" leaves `isInstalled` empty, so it fits a demo with or
// without the pack.
inline constexpr HomeScenario homeScenarios[] = {
    {"start", {"1 · Discord", "1 · Discord"}, false, false, HomeState::None, false, false},
    {"microsoft", {"2 · Microsoft", "2 · Microsoft"}, true, false, HomeState::None, false, false},
    {"apply", {"Demande d'accès", "Access application"}, true, true, HomeState::None, false, false},
    {"pending", {"En attente", "Pending"}, true, true, HomeState::Pending, false, false},
    {"pending-ready",
     {"Attente après préparation", "Pending after preparation"},
     true,
     true,
     HomeState::Pending,
     true,
     false},
    {"sync", {"Synchronisation d'accès", "Access synchronization"}, true, true, HomeState::Synchronizing, true, false},
    {"accepted", {"Accorder l'accès local", "Grant local access"}, true, true, HomeState::Granted, std::nullopt, true},
    {"ready", {"Accès local prêt", "Local access ready"}, true, true, HomeState::Granted, true, true},
    {"rejected", {"Refus", "Rejected"}, true, true, HomeState::Rejected, true, false},
    {"revoked", {"Accès retiré", "Revoked"}, true, true, HomeState::Revoked, true, false},
};
