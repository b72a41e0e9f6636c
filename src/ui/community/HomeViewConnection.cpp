// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/HomeView.h"

// Fills the single button that leads the player through setup, and the account menu that belongs
// to it. The state decides between three cases: the next unfinished step, a pack update, or a
// finished setup with an empty `connectionTarget`, which makes the button open its menu. `offer()`
// ties the button to an existing one by name and takes over its enabled flag, so the functions
// here need the items of `fillSessionBar()` and `fillSteps()` to be complete.
void HomeView::fillConnectionButton()
{
    Item& button = items["nav-connection"];
    const bool hasUpdate = m_state.pack && !m_state.pack->isBusy && !m_state.pack->updateVersion.isEmpty();
    QString progress = "start";
    // An incomplete setup goes before an update, so `hasUpdate` counts only once the setup is
    // complete. With no step done the progress is "start"; one done step, such as a linked Discord
    // account, makes it "partial".
    if (!m_state.isSetupComplete()) {
        offerNextStep();
        if (m_state.isLinked() || m_state.isMicrosoftDone() || m_state.isAccessDone() || m_state.isPackDone())
            progress = "partial";
    } else if (hasUpdate) {
        offerUpdate();
        progress = "update";
    } else {
        const Wording connected{"Vous êtes connecté !", "You're connected!"};
        button = {.text = m_state.saysConnected ? text(connected) : text("tout est bon ?", "All set?"),
                  .toolTip = text("Cliquez pour gérer vos comptes ou vérifier le pack.",
                                  "Click to manage your accounts or verify the pack."),
                  .accessibleName = text(connected)};
        progress = "complete";
    }
    // Set after the offers, because `offer()` replaces the whole item and would drop the style.
    // `button` still refers to that item, since assigning to a map entry does not move it.
    button.style = {{"progress", progress}};
    fillAccountMenu();
}

// `target` must have been filled before: an unknown name would add an empty, enabled item. The
// enabled flag is copied but not the visibility, so this button can stand for `install` although
// `fillPackStep()` hides that one.
void HomeView::offer(const QString& target, const QString& text, const QString& toolTip)
{
    connectionTarget = target;
    items["nav-connection"] = {.text = text, .toolTip = toolTip, .isEnabled = items[target].isEnabled};
}

void HomeView::offerUpdate()
{
    const QString toolTip = m_state.isGameBusy ? text("Fermez le jeu pour mettre à jour le pack vers %1.",
                                                      "Close the game to update the pack to %1.")
                                               : text("Le pack %1 est disponible. Cliquez pour le mettre à jour.",
                                                      "Pack %1 is available. Click to update.");
    offer("install", text("Mise à jour disponible", "Pack update available"), toolTip.arg(m_state.pack->updateVersion));
}

// Offers the first unfinished step in the order Discord, Microsoft, access, pack. The character
// code is optional and is not offered.
void HomeView::offerNextStep()
{
    const auto& community = m_state.community;
    if (!m_state.isLinked()) {
        QString toolTip = text("Validez la connexion Discord dans le navigateur, puis revenez au launcher.",
                               "Confirm Discord sign-in in your browser, then return to the launcher.");
        if (community && !community->status.isEmpty())
            toolTip.prepend(community->status + '\n');
        offer(community ? "discordSessionConnect" : "discord",
              community && community->isBusy ? text("Annuler la connexion", "Cancel sign-in") : text(connectDiscord),
              toolTip);
    } else if (!m_state.isMicrosoftDone()) {
        offer("microsoft", text(connectMicrosoft),
              m_state.microsoft.mode == HomeState::Unavailable ? items["detail2"].text : text(signInHint));
    } else if (!m_state.isAccessDone()) {
        offerAccess();
    } else {
        offer("install", items["install"].text,
              m_state.isBusy()
                  ? text("Le pack est en cours de préparation. Cliquez pour interrompre la synchronisation.",
                         "The pack is being prepared. Click to cancel synchronization.")
                  : text("Installez ou vérifiez le pack officiel avant de lancer Minecraft.",
                         "Install or verify the official pack before launching Minecraft."));
    }
}

// Reached once Discord and Microsoft are done, so `fillAccessStep()` has already set the `access`
// label for a player who has not applied. After applying in the demo, the status, such as
// "Pending", becomes the label.
void HomeView::offerAccess()
{
    const QString detail = items["detail3"].text;
    const QString status = m_state.accessStatus();
    if (!m_state.community) // the demo has no service that could be asked again
        offer("access", m_state.access() == HomeState::None ? items["access"].text : items["status3"].text, detail);
    else if (status.isEmpty() || m_state.isAccessPending())
        offer("discordSessionRefresh", text(refreshAccess),
              detail + '\n' + text("Cliquez pour vérifier votre accès.", "Click to check your access."));
    else if (status == "guild_required")
        offer("access", text("Rejoindre le Discord", "Join the Discord"), detail);
    else
        offer("access", text(openProfile), detail);
}

void HomeView::fillAccountMenu()
{
    const auto& community = m_state.community;
    const bool isLinked = m_state.isLinked();
    const bool canUpdate = m_state.pack && m_state.pack->isReady && !m_state.pack->isBusy;
    items["connectionRefresh"] = {.text = text(refreshAccess),
                                  .isEnabled = isLinked && !(community && community->isBusy)};
    items["connectionProfile"] = {.text = text("Ouvrir mon dossier Tarnwick", "Open my Tarnwick profile"),
                                  .isEnabled = isLinked};
    // Needs both a signed-in account and an enabled `microsoft` button, which
    // `fillMicrosoftStep()` disables while a game is busy.
    items["connectionMicrosoft"] = {.text = text("Changer de compte Microsoft", "Change Microsoft account"),
                                    .isEnabled = m_state.microsoft.isSignedIn && items["microsoft"].isEnabled};
    items["connectionDisconnect"] = {.text = text(disconnectDiscord), .isEnabled = isLinked};
    items["connectionPack"] = {.text =
                                   canUpdate ? text("Mettre à jour le pack", "Update the pack") : items["install"].text,
                               .isEnabled = m_state.pack && items["install"].isEnabled};
}
