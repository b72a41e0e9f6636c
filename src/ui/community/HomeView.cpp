// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/HomeView.h"

#include "core/BuildConfig.h"
#include "ui/community/HomeScenarios.h"
#include "ui/community/TarnwickAppearance.h"

namespace {

using Wording = Bilingual::Wording;

// Turns one `HomeState` into the texts, visibility and enabled flags of the home's widgets. The
// constructor copies the state and runs the fill functions, which write into `items` under object
// names. Many texts come from constant tables indexed by step, access state or view, so the order
// of such a table is part of its meaning. `headingOf()` picks a title and subtitle, which
// `fillHeading()` may then replace. The connection button is filled last because it reuses labels
// and enabled flags that earlier functions left in `items`.
struct Heading
{
    Wording title;
    Wording subtitle;
};

constexpr Wording progressKeptText{"Votre progression est conservée entre les ouvertures.",
                                   "Your progress is kept between sessions."};
constexpr Wording canPrepareText{"Vous pouvez préparer votre jeu ; Jouer attend la confirmation d'accès.",
                                 "You can prepare your game; Play requires access confirmation."};

// Indexed by step number minus one. The empty third entry holds the place of the access step,
// whose heading depends on the access state; without it, step 4 would read the installation
// heading.
constexpr Heading stepHeadings[] = {
    {HomeView::connectDiscord,
     {"Retrouvez votre dossier Tarnwick avec votre compte Discord.",
      "Find your Tarnwick profile with your Discord account."}},
    {HomeView::connectMicrosoft, HomeView::signInHint},
    {}, // see `accessHeadings`
    {{"Mon code de personnage", "My character code"},
     {"Ce code reste facultatif pour rejoindre Tarnwick.", "This code is optional when joining Tarnwick."}},
    {HomeView::installTarnwick, progressKeptText},
};

/// In the order of `HomeState::AccessState`. The heading for `Granted` is never shown.
constexpr Heading accessHeadings[] = {
    {{"Demander à rejoindre Tarnwick", "Apply to join Tarnwick"},
     {"Vos comptes sont liés. Envoyez votre candidature.", "Your accounts are linked. Submit your application."}},
    {{"Accès Tarnwick — En attente", "Tarnwick access — Pending"}, canPrepareText},
    {{"Accès accordé — Préparation en cours", "Access granted — Preparing"}, canPrepareText},
    {},
    {{"Candidature non retenue", "Application not accepted"}, canPrepareText},
    {{"Accès Tarnwick retiré", "Tarnwick access revoked"}, canPrepareText},
};

// Picks the heading from the active step; for the last step, the state of the pack decides between
// three headings. The step must be from 1 to 5: step 1 reads `stepHeadings[0]` and step 5 reads
// `stepHeadings[4]`, and no bounds are checked.
Heading headingOf(const HomeState& state)
{
    const int step = state.activeStep();
    if (step == HomeState::GetAccess)
        return accessHeadings[state.access()];
    // Busy is tested before done, so if both are true the title says that the installation is
    // running.
    if (step == HomeState::InstallPack && state.isBusy())
        return {{"Installation de Tarnwick", "Installing Tarnwick"}, progressKeptText};
    if (step == HomeState::InstallPack && state.isPackDone())
        return {{"Jouer à Tarnwick", "Play Tarnwick"}, progressKeptText};
    return stepHeadings[step - 1];
}

} // namespace

// Read as `stepTitles[step - 1]` here and in `fillSteps()`. The header declares the array without
// a size, so other source files cannot check an index against its length.
constexpr Wording HomeView::stepTitles[] = {
    {"Discord", "Discord"},
    {"Microsoft", "Microsoft"},
    {"Accès Tarnwick", "Tarnwick access"},
    {"Code de personnage · Facultatif", "Character code · Optional"},
    {"Installation", "Installation"},
};

// Computes everything once from a copy of the state. The fill functions do not run again, so a
// changed state needs a new `HomeView`.
HomeView::HomeView(const HomeState& state, bool french) : Bilingual(french), m_state(state)
{
    fillSessionBar();
    fillHeading();
    fillSteps();
    fillProgress();
    fillBody();
    fillCharacterCodeRow();
    fillPlayButtons();
    fillPlayHelp();
    fillFooter();
    // Must stay after `fillSessionBar()` and `fillSteps()`, whose labels, details and enabled
    // flags it copies. Without a connection button, `connectionTarget` stays empty.
    if (m_state.hasConnectionButton)
        fillConnectionButton();
}

void HomeView::fillSessionBar()
{
    const auto& community = m_state.community;
    items["demoBar"].isVisible = m_state.view != HomeState::MainHome && (community || m_state.demo);
    items["scenarios"].isVisible = m_state.isLocalDemo();
    // The first entry is a caption, so the scenario at index 0 of `homeScenarios` becomes entry 1
    // of this list.
    scenarios = {text("Scénarios locaux", "Local scenarios")};
    for (const HomeScenario& scenario : homeScenarios)
        scenarios.append(text(scenario.title));
    items["resetPreview"] = {.text = text("Recommencer", "Start over"), .isVisible = m_state.isLocalDemo()};

    Item& notice = items["previewNotice"];
    if (community && !community->status.isEmpty())
        notice.text = community->status;
    else if (community)
        notice.text = text("Retrouvez votre compte Tarnwick avec Discord.", "Find your Tarnwick account with Discord.");
    else if (m_state.pack)
        notice.text = text("Mode local · comptes et accès simulés · pack officiel",
                           "Local mode · simulated accounts and access · official pack");
    else
        notice.text = text("Mode local · comptes, accès et installation simulés",
                           "Local mode · simulated accounts, access and installation");

    items["previewNoticeLink"] = codePageLink();

    Item& connect = items["discordSessionConnect"];
    connect.isVisible = community.has_value();
    // Linked is tested before busy, so a linked account keeps the disconnect label while the
    // community is busy, and an unfinished sign-in offers to cancel.
    if (m_state.isLinked())
        connect.text = text(disconnectDiscord);
    else if (community && community->isBusy)
        connect.text = text("Annuler", "Cancel");
    else
        connect.text = text(connectDiscord);
    // The `community &&` tests keep an empty optional from being dereferenced. Without a community
    // the button is hidden and disabled.
    items["discordSessionRefresh"] = {.text = text(refreshAccess),
                                      .isVisible = community && community->isLinked,
                                      .isEnabled = community && !community->isBusy};
}

/// The link to the page where the player enters the code, for players whose browser did not open. Shown below the code.
HomeView::Item HomeView::codePageLink() const
{
    const QUrl page = m_state.community ? m_state.community->confirmationPage : QUrl();
    return {.text = page.isEmpty() ? QString() : TarnwickAppearance::linkTo(page), .isVisible = !page.isEmpty()};
}

void HomeView::fillHeading()
{
    const bool isUnlocked = m_state.communityUnlocked();
    const int step = m_state.activeStep();
    Heading heading = headingOf(m_state);
    // Replaces the title but keeps the subtitle of the step. If both cases apply, the request to
    // join the Discord goes before the unavailable profile.
    if (m_state.accessStatus() == "guild_required")
        heading.title = {"Rejoindre le Discord Tarnwick", "Join the Tarnwick Discord"};
    else if (m_state.isCommunityProfileUnavailable())
        heading.title = {"Vérifier votre accès Tarnwick", "Verify your Tarnwick access"};
    // Comes after the changes above because an unlocked community replaces both title and
    // subtitle, whatever the step.
    if (isUnlocked && m_state.community)
        heading = {{"Connexion Microsoft en attente", "Microsoft sign-in pending"},
                   {"Accès Tarnwick confirmé. Vos publications sont disponibles ; le jeu attend Microsoft.",
                    "Tarnwick access confirmed. Your posts are available; the game awaits Microsoft."}};
    else if (isUnlocked)
        heading = {{"Tarnwick", "Tarnwick"}, {"Les nouvelles de votre communauté.", "The latest from your community."}};

    const bool isMain = m_state.view == HomeState::MainHome;
    // Both values go into one `arg()` call, which fills the places in a single pass. Step 3 gives
    // "Step 3 · Tarnwick access" in English.
    items["eyebrow"] = {
        .text = text("Étape %1 · %2", "Step %1 · %2").arg(QString::number(step), text(stepTitles[step - 1])),
        .isVisible = !isMain && !isUnlocked};
    items["heading"] = {.text = isMain ? text("Jouer", "Play") : text(heading.title),
                        .isVisible = !m_state.hasTitleElsewhere};
    if (!isMain) // the main home shows the time instead
        items["subtitle"].text = text(heading.subtitle);
    items["serverStatus"].text = text("Serveur · statut non vérifié", "Server · status not checked");
}

void HomeView::fillProgress()
{
    const auto& pack = m_state.pack;
    items["installationProgress"].isVisible = m_state.isBusy();
    if (pack)
        progress = pack->progress;
    else
        progress = m_state.demo ? m_state.demo->progress : 0;
    // `%p` is the placeholder of `QProgressBar` for the percentage: at 40 the bar shows "40%" with
    // a pack and "Simulation · 40%" without one.
    progressFormat = pack ? "%p%" : "Simulation · %p%";

    const QString summary =
        pack ? pack->status : text("Installation locale de développement", "Local development installation");
    items["packSummary"] = {.text = summary, .toolTip = summary};
}

void HomeView::fillBody()
{
    const bool isUnlocked = m_state.communityUnlocked();
    if (isUnlocked)
        body = "communityHome";
    else
        body = m_state.view == HomeState::MainHome ? "dashboard" : "inlineAccounts";

    const bool isGuided = m_state.hasConnectionButton;
    Item& message = items["dashboardMessage"];
    Item& start = items["startSetup"];
    // Relies on this state implying a community, which is dereferenced without a test. The start
    // button becomes a refresh button and stays visible even with a connection button, unlike in
    // the other branch.
    if (m_state.isCommunityProfileUnavailable()) { // for example without a network
        message.text = m_state.community->status;
        start = {.text = text(refreshAccess), .isEnabled = !m_state.community->isBusy};
    } else {
        message.text = isGuided ? text("Suivez l’étape indiquée dans la barre latérale pour préparer Tarnwick.",
                                       "Follow the step shown in the sidebar to set up Tarnwick.")
                                : text("Retrouvez votre accès et les publications de Tarnwick dans Bien démarrer.",
                                       "Find your Tarnwick access and posts in Getting started.");
        if (!m_state.isLinked() && m_state.community && !m_state.community->status.isEmpty())
            message.text += '\n' + m_state.community->status; // the progress of connecting Discord, or the error
        start = {.text = text("Bien démarrer", "Getting started"), .isVisible = !isGuided};
    }
    items["dashboardLink"] = codePageLink();

    // Indexed by `m_state.view`, so the order must match that enumeration, and a new view needs an
    // entry here.
    constexpr Wording otherPlaces[] = {
        {"Mes comptes", "My accounts"}, {"Bien démarrer", "Getting started"}, {"Voir l’accueil", "View home"}};
    // With a connection button the toggle is hidden. Otherwise it is missing only in the
    // standalone view while the community is locked.
    items["setupToggle"] = {.text = text(otherPlaces[m_state.view]),
                            .isVisible = !isGuided && (isUnlocked || m_state.view != HomeState::Standalone)};
}

// A second place for the character code, besides step 4. This sets labels and visibility; the code
// itself, in `readyCodeValue`, comes from `fillCharacterCodeStep()`.
void HomeView::fillCharacterCodeRow()
{
    const bool isUnlocked = m_state.communityUnlocked();
    Item& toggle = items["readyCodeToggle"];
    toggle.isVisible = isUnlocked && m_state.view == HomeState::Standalone;
    if (m_state.community)
        toggle.text = text("Mon dossier Tarnwick", "My Tarnwick profile");
    else if (m_state.isCodeRevealed)
        toggle.text = text("Masquer le code SGA", "Hide SGA code");
    else
        toggle.text = text("Code SGA · facultatif", "SGA code · optional");
    // With a community this stays hidden even if `isCodeRevealed` is set, and the toggle is
    // labelled for the profile instead.
    items["readyCode"].isVisible = isUnlocked && !m_state.community && m_state.isCodeRevealed;
    items["readyCodeCopy"].text = text("Copier le code fictif", "Copy fictional code");
}

// When the home is embedded, the items here are hidden except `help` and `settings`, whose
// `isVisible` keeps its default of true.
void HomeView::fillFooter()
{
    const bool hasTools = m_state.demo || m_state.instanceExists;
    const bool isAlone = !m_state.isEmbedded;
    items["tools"].isVisible = isAlone;
    items["mods"] = {.text = "Mods", .isVisible = isAlone && hasTools};
    items["shaders"] = {.text = "Shaders", .isVisible = isAlone && hasTools};
    items["instanceSettings"] = {.text = text("Réglages", "Settings"), .isVisible = isAlone && hasTools};
    items["advanced"] = {.text = text("Tous les outils", "All tools"), .isVisible = isAlone};
    items["header"].isVisible = isAlone;
    items["news"] = {.text = text("Actualités", "News"), .isVisible = isAlone};
    items["site"] = {.text = "Site Tarnwick", .isVisible = isAlone};
    items["help"].text = text("Aide", "Help");
    items["settings"].text = text("Réglages du launcher", "Launcher settings");
    items["footerVersion"] = {
        .text = m_state.demo ? text("Mode local · aucune connexion serveur", "Local mode · no server connection")
                             : QString("Tarnwick · %1 %2").arg(BuildConfig.displayName, BuildConfig.versionString()),
        .isVisible = isAlone};
}
