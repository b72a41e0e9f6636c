// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/community/HomeState.h"

/// The service's answer about a player.
inline QJsonObject profileWith(const QString& access, const QString& name = "Steve")
{
    return {{"version", 1},
            {"user", QJsonObject{{"display_name", "Steven"}, {"minecraft_username", name}}},
            {"access", QJsonObject{{"status", access}}}};
}

/// A state in which all steps of the setup are complete.
inline HomeState readyToPlay()
{
    HomeState state;
    state.pack.emplace(HomeState::Pack()).isReady = true;
    state.community = {.isLinked = true, .isBusy = false, .profile = profileWith("granted"), .status = ""};
    state.microsoft = {.mode = HomeState::Official, .isSignedIn = true, .profileName = "Steve", .message = ""};
    state.instanceExists = true;
    state.canSignInToMicrosoft = true;
    return state;
}
