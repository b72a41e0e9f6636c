// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/HomeView.h"

// Decides whether Play can be pressed, what it says and how its state is explained. `joinsOnPlay`
// selects the mode: joining the server depends on `canLaunchGame()`, opening the main menu on
// `canPlayMinecraft()`. Both functions write single fields of the shared `play` item, so neither
// erases what the other set. The help starts from a general text, which later and more specific
// cases overwrite.
void HomeView::fillPlayButtons()
{
    const bool canPlay = m_state.joinsOnPlay ? m_state.canLaunchGame() : m_state.canPlayMinecraft();
    Item& solo = items["playSolo"];
    Item& join = items["playJoin"];
    solo = {.text = text("Jouer", "Play"), .isChecked = !m_state.joinsOnPlay};
    join = {.text = text("Rejoindre Tarnwick", "Join Tarnwick"), .isChecked = m_state.joinsOnPlay};
    Item& play = items["play"];
    // In a demo the button can be enabled although the game cannot be launched.
    play.isEnabled = canPlay || m_state.isPlayEnabledInDemo();
    play.style = {{"primary", true}};
    if (m_state.isGameBusy)
        play.text = text("Jeu en cours", "Game running");
    else
        play.text = m_state.joinsOnPlay ? join.text : solo.text;

    const QString modes = text("Mode de lancement", "Launch mode");
    // The mode cannot be changed while the game is busy. With a connection button, it also has to
    // wait until the setup is complete.
    items["playModes"] = {.text = "▾",
                          .toolTip = modes,
                          .accessibleName = modes,
                          .isEnabled =
                              !m_state.isGameBusy && (!m_state.hasConnectionButton || m_state.isSetupComplete())};
}

/// Explains what the Play button does, or why it is disabled.
void HomeView::fillPlayHelp()
{
    // Both references stay valid when items are added, because a `std::map` does not move its
    // entries.
    QString& help = items["helpText"].text;
    QString& toolTip = items["play"].toolTip;
    const auto& microsoft = m_state.microsoft;

    if (m_state.community) {
        help = text("Discord et accès réels · lancement Minecraft en attente de Microsoft/Mojang.",
                    "Real Discord account and access · Minecraft launch awaits Microsoft/Mojang.");
        toolTip = text("Le lancement attend le raccordement Microsoft/Mojang.",
                       "Game launch awaits Microsoft/Mojang integration.");
    } else {
        toolTip = text("En mode local, ce bouton vérifie le parcours sans lancer Minecraft.",
                       "In local mode, this checks the flow without launching Minecraft.");
        if (m_state.pack)
            help = text("Comptes et accès locaux. Les essais du jeu et du serveur attendent Mojang.",
                        "Local accounts and access. Game and server tests await Mojang.");
        else if (m_state.demo)
            help = text("Simulation locale uniquement. Minecraft, serveur et personnage seront testés après "
                        "l'approbation Mojang.",
                        "Local simulation only. Minecraft, server and character tests await Mojang approval.");
        else
            help = text("Connexion et accès au serveur en attente du raccordement Microsoft/Mojang.",
                        "Sign-in and server access await Microsoft/Mojang integration.");
    }

    // Where a sign-in exists, this replaces both texts from above; with `Unavailable` they remain.
    if (microsoft.mode != HomeState::Unavailable) {
        help = toolTip = text("Connectez vos comptes et vérifiez le pack pour rejoindre Tarnwick.",
                              "Connect your accounts and verify the pack to join Tarnwick.");
        if (m_state.community && microsoft.isSignedIn && m_state.isAccessDone()) {
            const QString name = m_state.memberMinecraftName();
            // Names that differ only in case count as equal: "Steve" and "steve" give no warning.
            // A missing or different name changes the help but leaves the general tool tip.
            if (name.isEmpty())
                help = text("Le dossier Tarnwick ne fournit pas de pseudo Minecraft. Actualisez votre accès.",
                            "Your Tarnwick profile has no Minecraft name. Refresh your access.");
            else if (name.compare(microsoft.profileName, Qt::CaseInsensitive) != 0)
                help = text("Compte Minecraft : %1 · Dossier Tarnwick : %2. Connectez le compte correspondant.",
                            "Minecraft account: %1 · Tarnwick profile: %2. Connect the matching account.")
                           .arg(microsoft.profileName, name);
        }
        // Comes after the name check, so a launch that is possible replaces its message. In solo
        // mode, a mismatch is therefore not shown once `canPlayMinecraft()` is true.
        if (m_state.joinsOnPlay && m_state.canLaunchGame()) {
            help =
                text("Prêt à rejoindre Tarnwick avec %1.", "Ready to join Tarnwick as %1.").arg(microsoft.profileName);
            toolTip =
                text("Rejoindre directement le serveur Tarnwick Beta.", "Join the Tarnwick Beta server directly.");
        } else if (!m_state.joinsOnPlay && m_state.canPlayMinecraft()) {
            help = toolTip =
                text("Minecraft s’ouvrira sur son menu principal.", "Minecraft will open at its main menu.");
        }
    }
    // Comes last so that a busy game overrides each text above.
    if (m_state.isGameBusy)
        help = toolTip = text("Le jeu est en cours de lancement ou ouvert. Les journaux restent disponibles.",
                              "The game is starting or running. Game logs remain available.");
}
