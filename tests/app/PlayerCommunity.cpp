// SPDX-License-Identifier: GPL-3.0-or-later
#include "Player.h"

#include <QFile>

// Needs the launcher in French, as `press()` compares the whole text of a button. The second step
// waits until its button can be pressed, whatever the first has set off.
QList<Player::Step> Player::connectAccounts()
{
    return {
        {"connects Discord", [] { return press("TarnwickWorkspace", "Connecter Discord"); }},
        {"connects Microsoft", [] { return press("TarnwickWorkspace", "Connecter Microsoft"); }},
    };
}

QList<Player::Step> Player::leaveWithoutKeyStore()
{
    // Takes the first message box with an enabled "OK", whatever it says.
    return {
        {"reads that the sign-ins cannot be kept", [] { return press("QMessageBox", "OK"); }},
        {"closes the main window", [] { return close("MainWindow"); }},
    };
}

QList<Player::Step> Player::joinCommunity()
{
    // The steps act on what earlier ones left: `choose()` selects the mod that "actionDisableItem"
    // is meant for. Waiting for the end of the game is left to the button "Mods", which `press()`
    // finds only once it is enabled.
    return connectAccounts() +
           QList<Step>{
               {"installs the pack", [] { return press("TarnwickWorkspace", "Installer Tarnwick"); }},
               {"wants to join the server", [] { return trigger("playJoin", "TarnwickHome"); }},
               {"plays", [] { return press("TarnwickHome", "Rejoindre Tarnwick"); }},
               {"reads that it is the server", [] { return reads("LogPage", "Told to join the server: 127.0.0.1:"); }},
               {"looks at all instances", [] { return trigger("actionShowInstances"); }},
               {"edits that of the pack", [] { return trigger("actionEditInstance"); }},
               {"looks at the mods when the game has ended", [] { return press("TarnwickWorkspace", "Mods"); }},
               {"goes to one that is optional", [] { return choose("ModFolderPage", "Lanterns"); }},
               {"disables that", [] { return trigger("actionDisableItem", "ModFolderPage"); }},
           } +
           leaveWithoutKeyStore();
}

QList<Player::Step> Player::updatePack()
{
    return connectAccounts() +
           QList<Step>{
               {"updates the pack", [] { return press("TarnwickWorkspace", "Mise à jour disponible"); }},
               {"can play again",
                [] {
                    // The file comes first, as `press()` has an effect: the button is pressed only
                    // when the new version is in place. The path is relative to the data folder,
                    // which is the working directory.
                    return QFile::exists("instances/Tarnwick Beta/minecraft/mods/tarnwick-2.0.jar") &&
                           press("TarnwickHome", "Rejoindre Tarnwick");
                }},
               {"reads that the mod is still disabled", [] { return reads("LogPage", "lanterns-2.0.jar (disabled)"); }},
           } +
           leaveWithoutKeyStore();
}
