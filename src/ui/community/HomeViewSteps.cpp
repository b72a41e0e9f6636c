// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/HomeView.h"

#include "core/BuildConfig.h"

namespace {

/// The texts of the access step after the player has applied. In the order of `HomeState::AccessState`.
struct AccessLook
{
    // Replaced by another text when access is granted with a community, when the profile is
    // unavailable and when the Discord still has to be joined.
    Bilingual::Wording detail;
    Bilingual::Wording status;
    // Becomes the `kind` style property of `status3`. It is null in the first entry, which is not
    // read.
    const char* kind;
};

// Indexed by `AccessState`, so the order must match. The first entry, for `None`, is empty because
// `fillAccessStep()` shows such a player a button instead of reading the table.
constexpr AccessLook accessLooks[] = {
    {},
    {{"Votre candidature est en cours d'examen.", "Your application is being reviewed."},
     {"En attente", "Pending"},
     "waiting"},
    {{"Confirmation serveur en attente.", "Waiting for server confirmation."},
     {"Préparation en cours", "Preparing"},
     "waiting"},
    {{"Accès de démonstration uniquement.", "Demo access only."}, {"Validé", "Granted"}, "complete"},
    {{"Consultez l'équipe pour connaître la suite.", "Contact the team for next steps."},
     {"Refusée", "Rejected"},
     "error"},
    {{"Vos fichiers et réglages sont conservés.", "Your files and preferences are preserved."},
     {"Accès retiré", "Access revoked"},
     "error"},
};

// Gives the object name of a widget that exists once per step: "status" and 3 give "status3".
QString stepItemName(const char* name, int step)
{
    return name + QString::number(step);
}

} // namespace

// Works in two passes. The loop gives the five steps their default look with hidden buttons, then
// one function per step adds texts and shows the button where it is needed. The order matters: if
// the loop ran later, it would hide the buttons again.
void HomeView::fillSteps()
{
    const int active = m_state.activeStep();
    for (int step = HomeState::LinkDiscord; step <= HomeState::InstallPack; ++step) {
        const bool isWaiting = step == HomeState::GetAccess && m_state.isAccessPending();
        const char* kind = "neutral";
        // Waiting goes before done, and done before current, so a pending application is marked as
        // waiting even while it is the active step. The optional character code stays "neutral"
        // while it is active and not done.
        if (isWaiting)
            kind = "waiting";
        else if (m_state.isDone(step))
            kind = "complete";
        else if (step == active && step != HomeState::CharacterCode)
            kind = "current";
        items[stepItemName("step", step)].style = {{"active", step == active}, {"waiting", isWaiting}};
        items[stepItemName("number", step)] = {.text = QString::number(step), .style = {{"kind", kind}}};
        items[stepItemName("title", step)].text = text(stepTitles[step - 1]);
        items[stepItemName("status", step)].style = {{"kind", m_state.isDone(step) ? "complete" : "neutral"}};
        items[stepButtons[step - 1]] = {.isVisible = false, .style = {{"primary", false}}};
    }
    fillDiscordStep();
    fillMicrosoftStep();
    fillAccessStep();
    fillCharacterCodeStep();
    fillPackStep();
}

/// Shows the button of a step instead of its status. The last step has both.
void HomeView::showStepButton(int step, const QString& text, bool isPrimary)
{
    if (step != HomeState::InstallPack)
        items[stepItemName("status", step)].isVisible = false;
    // Replaces the whole item, which makes the button visible and enabled, without a tool tip.
    // Callers have to set `isEnabled` and `toolTip` after this call, or their values are lost.
    items[stepButtons[step - 1]] = {.text = text, .style = {{"primary", isPrimary}}};
}

// A linked account shows its name next to the status and returns before the button is shown.
// Otherwise the button is primary only while this is the active step.
void HomeView::fillDiscordStep()
{
    QString& detail = items["detail1"].text;
    items["status1"].text = text("Connecté", "Connected");
    if (m_state.isLinked()) {
        detail = m_state.community ? m_state.memberDisplayName() : text("Compte de démonstration", "Demo account");
        if (detail.isEmpty())
            detail = text("Compte Discord", "Discord account");
        return;
    }
    detail = text("Votre identité Tarnwick", "Your Tarnwick identity");
    showStepButton(HomeState::LinkDiscord,
                   m_state.community || m_state.demo ? text(connectDiscord) : text("Ouvrir le site", "Open website"),
                   m_state.activeStep() == HomeState::LinkDiscord);
}

// Handles three cases: a usable sign-in, a simulated one that is done, and one that is still to be
// done but unavailable. In the first, the button stays visible after signing in, to change the
// account, and so replaces the "Connected" status.
void HomeView::fillMicrosoftStep()
{
    const auto& microsoft = m_state.microsoft;
    const bool isActive = m_state.activeStep() == HomeState::SignInToMicrosoft;
    Item& detail = items["detail2"];
    Item& button = items["microsoft"];
    items["status2"].text = text("Connecté", "Connected");

    if (microsoft.mode != HomeState::Unavailable) {
        // A message goes before the account name. `section` keeps its first line: a message with
        // "Denied" and "Try later" on two lines shows "Denied", and the tool tip holds both.
        if (!microsoft.message.isEmpty())
            detail = {.text = microsoft.message.section('\n', 0, 0), .toolTip = microsoft.message};
        else if (microsoft.isSignedIn)
            detail.text = microsoft.profileName;
        else if (microsoft.mode == HomeState::Official)
            detail.text = text(signInHint);
        else
            detail.text = text("Test réel Microsoft → Xbox → Minecraft disponible.",
                               "Live Microsoft → Xbox → Minecraft test available.");
        // Being signed in goes before the mode: an account signed in under `DevTest` gets "Change
        // account", not the test label.
        QString label = text(connectMicrosoft);
        if (microsoft.isSignedIn)
            label = text("Changer de compte", "Change account");
        else if (microsoft.mode == HomeState::DevTest)
            label = text("Tester Microsoft · dev", "Test Microsoft · dev");
        showStepButton(HomeState::SignInToMicrosoft, label, isActive);
        button.isEnabled = m_state.canSignInToMicrosoft && !m_state.isGameBusy;
        button.toolTip = text("Connexion réelle par code avec l’application Tarnwick.",
                              "Live device-code sign-in with the Tarnwick application.");
    } else if (m_state.isMicrosoftDone()) {
        detail.text = "Minecraft Java · simulation";
    } else {
        showStepButton(HomeState::SignInToMicrosoft, text(connectMicrosoft), isActive);
        detail.text = text("Votre compte Minecraft Java", "Your Minecraft Java account");
        button.isEnabled = m_state.demo || m_state.canSignInToMicrosoft;
        // With a community the button is disabled even if `canSignInToMicrosoft` is true, and its
        // tool tip gives the reason.
        if (m_state.community) {
            detail.text = text("Connexion en attente d’autorisation Microsoft/Mojang.",
                               "Sign-in awaits Microsoft/Mojang approval.");
            button.isEnabled = false;
            button.toolTip = detail.text;
        }
    }
}

void HomeView::fillAccessStep()
{
    const bool isLive = m_state.community.has_value();
    const HomeState::AccessState access = m_state.access();
    QString& detail = items["detail3"].text;
    Item& status = items["status3"];
    detail = text("Candidature ou parrainage", "Application or sponsorship");
    status.text = text("À vérifier", "Not checked");
    items["historicalBadge"] = {.text = text("Joueur historique de la bêta", "Historical Beta player"),
                                .isVisible = m_state.isLocalDemo() && m_state.demo->isHistorical};

    // With a community the access step does not wait for Microsoft; without one, both accounts are
    // needed first.
    const bool isReached = m_state.isLinked() && (m_state.isMicrosoftDone() || isLive);
    const bool canApply = isReached && access == HomeState::None;
    items["sponsor"] = {.text = text("Simuler un parrainage", "Simulate sponsorship"),
                        .isVisible = canApply && m_state.isLocalDemo()};
    if (canApply) {
        showStepButton(HomeState::GetAccess,
                       isLive ? text(openProfile) : text("Envoyer ma candidature", "Submit application"), true);
    } else if (isReached) {
        const AccessLook& look = accessLooks[access];
        detail = text(look.detail);
        status = {.text = text(look.status), .style = {{"kind", look.kind}}};
        if (isLive && access == HomeState::Granted)
            detail = text("Accès confirmé par le site Tarnwick.", "Access confirmed by the Tarnwick website.");
    }
    // Checked last because these two cases replace the detail chosen above, whatever the access
    // state. The status text stays as it is.
    if (m_state.isCommunityProfileUnavailable())
        detail = text("Actualisez pour vérifier votre dossier.", "Refresh to verify your profile.");
    else if (m_state.accessStatus() == "guild_required")
        detail = text("Rejoignez le Discord depuis votre dossier sur le site.",
                      "Join Discord from your profile on the website.");
}

void HomeView::fillCharacterCodeStep()
{
    const bool isLive = m_state.community.has_value();
    const bool hasAccess = m_state.isAccessDone();
    // `isCodeRevealed` alone is not enough: access must be done and there must be no community.
    const bool isRevealed = !isLive && hasAccess && m_state.isCodeRevealed;
    items["detail4"].text = hasAccess ? text("Aucun code à saisir pour jouer.", "No code entry needed to play.")
                                      : text("Disponible après admission.", "Available after admission.");
    items["status4"].text = text("Masqué", "Hidden");
    // Without access the button stays hidden, and the "Hidden" status is shown in its place.
    if (hasAccess) {
        QString label =
            isRevealed ? text("Masquer mon code", "Hide my code") : text("Afficher mon code SGA", "Show my SGA code");
        if (isLive)
            label = text("Voir mon dossier", "View my profile");
        showStepButton(HomeState::CharacterCode, label, false);
    }
    items["codeLine"].isVisible = isRevealed;
    // Both labels get the code even while it is hidden; `codeLine` and `readyCode` decide whether
    // it is seen.
    for (const char* value : {"codeValue", "readyCodeValue"})
        items[value] = {.text = "QUILLPORTMAZE",
                        .accessibleName = text("Code fictif de démonstration", "Fictional demo code")};
    items["copyCode"].text = text("Copier", "Copy");
    items["codeHelp"] = {
        .text = text("Code fictif · ne permet aucune admission réelle", "Fictional code · grants no real admission"),
        .isVisible = isRevealed};
}

void HomeView::fillPackStep()
{
    const auto& pack = m_state.pack;
    QString& detail = items["detail5"].text;
    QString& status = items["status5"].text;
    if (pack)
        detail = pack->version.isEmpty() ? text("Pack officiel du site", "Official website pack")
                                         : "Tarnwick " + pack->version;
    else if (m_state.demo)
        detail = text("Java et pack · simulation locale", "Java and pack · local simulation");
    else
        detail =
            text("Profil %1 · contenu à vérifier", "%1 profile · contents not verified").arg(BuildConfig.displayName);
    // With neither a pack nor a demo, an existing instance is enough. With a pack, an instance
    // whose pack is not done still reads "Not prepared".
    const bool exists = m_state.isPackDone() || (!pack && !m_state.demo && m_state.instanceExists);
    if (!exists)
        status = text("À préparer", "Not prepared");
    else if (pack)
        status = text("Pack vérifié", "Pack verified");
    else if (m_state.demo)
        status = text("Installé · simulation", "Installed · simulation");
    else
        status = text("Profil présent", "Profile present");

    Item& button = items["install"];
    const int step = m_state.activeStep();
    QString label = text(installTarnwick);
    // Busy goes first so that the button offers to cancel. An existing instance without a ready
    // pack gets the repair label, and with no instance the install label remains.
    if (pack) {
        if (pack->isBusy)
            label = text("Annuler", "Cancel");
        else if (pack->isReady)
            label = text("Mettre à jour", "Update");
        else if (m_state.instanceExists)
            label = text("Vérifier / réparer", "Verify / repair");
        showStepButton(HomeState::InstallPack, label, !pack->isReady);
    } else {
        if (m_state.isBusy())
            label = text("Simulation en cours", "Simulation in progress");
        // Without a pack, the button is primary during the access step too once the player has
        // applied, so the installation can be started while waiting.
        showStepButton(HomeState::InstallPack, label,
                       step == HomeState::InstallPack ||
                           (step == HomeState::GetAccess && m_state.access() != HomeState::None));
        button.isVisible = !m_state.isPackDone() && (m_state.demo || !m_state.instanceExists);
        button.isEnabled = !m_state.isBusy();
    }
    // The connection button replaces this one, if there is one. The files must not change while a game uses them.
    button.isVisible = button.isVisible && !m_state.hasConnectionButton;
    // Matters for a hidden button too, because `offer()` and `fillAccountMenu()` read this flag.
    // The `&&` keeps a button disabled that was disabled above.
    button.isEnabled = button.isEnabled && !m_state.isGameBusy;
}
