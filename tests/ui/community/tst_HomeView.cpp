// SPDX-License-Identifier: GPL-3.0-or-later
#include "HomeStates.h"
#include "ui/community/HomeView.h"

#include <QTest>

namespace {

// A state with demo data only. Both accounts are connected and isInstalled keeps its default, so
// that the access decides what is shown.
HomeState demoAt(HomeState::AccessState access)
{
    HomeState state;
    state.demo = {.isLinked = true, .isSignedIn = true, .access = access};
    return state;
}

// A linked player with this answer from the service. The Microsoft account and the pack keep their
// defaults, so even a granted profile leaves steps open.
HomeState liveWith(const QJsonObject& profile, const QString& status = {})
{
    HomeState state;
    state.community = {.isLinked = true, .isBusy = false, .profile = profile, .status = status};
    return state;
}

// Takes the state by value: the shared "ready" of the tables stays as it is, and each row starts
// from the same complete state.
template <class Change>
HomeState changed(HomeState state, Change change)
{
    change(state);
    return state;
}

} // namespace

// Lets the tables below hold whole states. A HomeView is built from a state and a language and
// holds texts, visibility, styles and targets as plain data, so these tests look up its items by
// name and need no widgets.
Q_DECLARE_METATYPE(HomeState)

class tst_HomeView : public QObject
{
    Q_OBJECT

private slots:
    void tellsWhereThePlayerStands_data()
    {
        QTest::addColumn<HomeState>("state");
        QTest::addColumn<QString>("item");
        QTest::addColumn<QString>("french");
        QTest::addColumn<QString>("english");
        // The texts are converted as UTF-8 because the French ones contain accents and typographic
        // apostrophes.
        const auto row = [](const char* name, const HomeState& state, const char* item, const char* french,
                            const char* english) {
            QTest::newRow(name) << state << item << QString::fromUtf8(french) << QString::fromUtf8(english);
        };
        const HomeState ready = readyToPlay();

        // A default state stands at the first step.
        row("first step", {}, "eyebrow", "Étape 1 · Discord", "Step 1 · Discord");
        row("application", demoAt(HomeState::None), "heading", "Demander à rejoindre Tarnwick",
            "Apply to join Tarnwick");
        row("revoked", demoAt(HomeState::Revoked), "heading", "Accès Tarnwick retiré", "Tarnwick access revoked");
        row("guild", liveWith(profileWith("guild_required")), "heading", "Rejoindre le Discord Tarnwick",
            "Join the Tarnwick Discord");
        row("no profile", liveWith({}), "heading", "Vérifier votre accès Tarnwick", "Verify your Tarnwick access");
        // With access granted, the heading goes on to what is still missing, here the Microsoft
        // account.
        row("unlocked", liveWith(profileWith("granted")), "heading", "Connexion Microsoft en attente",
            "Microsoft sign-in pending");
        row("page title", changed(ready, [](auto& state) { state.view = HomeState::MainHome; }), "heading", "Jouer",
            "Play");

        row("account", ready, "detail1", "Steven", "Steven");
        // Only the text before the line break is shown.
        row("first line", changed(ready, [](auto& state) { state.microsoft.message = "First\nsecond"; }), "detail2",
            "First", "First");
        row("pack to repair", changed(ready, [](auto& state) { state.pack->isReady = false; }), "install",
            "Vérifier / réparer", "Verify / repair");
        row("pack is busy", changed(ready, [](auto& state) { state.pack->isBusy = true; }), "install", "Annuler",
            "Cancel");
        row("nothing installed", demoAt(HomeState::Granted), "status5", "À préparer", "Not prepared");

        row("ready", ready, "helpText", "Minecraft s’ouvrira sur son menu principal.",
            "Minecraft will open at its main menu.");
        row("ready to join", changed(ready, [](auto& state) { state.joinsOnPlay = true; }), "helpText",
            "Prêt à rejoindre Tarnwick avec Steve.", "Ready to join Tarnwick as Steve.");
        // The profile name "%1" looks like a placeholder of QString::arg(). It must appear as it
        // is and not be replaced by the other name.
        row("two names",
            changed(ready,
                    [](auto& state) {
                        state.joinsOnPlay = true;
                        state.community->profile = profileWith("granted", "%1");
                    }),
            "helpText", "Compte Minecraft : Steve · Dossier Tarnwick : %1. Connectez le compte correspondant.",
            "Minecraft account: Steve · Tarnwick profile: %1. Connect the matching account.");
        row("game runs", changed(ready, [](auto& state) { state.isGameBusy = true; }), "play", "Jeu en cours",
            "Game running");
    }

    void tellsWhereThePlayerStands()
    {
        QFETCH(HomeState, state);
        QFETCH(QString, item);
        // The second argument selects French. Both languages are built from the same state, so a
        // row fails if either text is wrong.
        QTEST(HomeView(state, true).items.at(item).text, "french");
        QTEST(HomeView(state, false).items.at(item).text, "english");
    }

    void offersTheNextStepInOneButton_data()
    {
        QTest::addColumn<HomeState>("state");
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("progress");
        QTest::addColumn<QString>("target");
        QTest::addColumn<bool>("isEnabled");
        // The expected text also names the row, so each text can stand for one row. The state
        // comes last to keep the long lambdas at the end of a call.
        const auto row = [](const char* text, const char* progress, const char* target, bool isEnabled,
                            const HomeState& state) {
            QTest::newRow(text) << state << text << progress << target << isEnabled;
        };
        const HomeState ready = readyToPlay();
        const auto withUpdate = [](auto& state) { state.pack->updateVersion = "2"; };

        row("Connect Discord", "start", "discord", true, {});
        // liveWith() makes a linked player, so the link is taken back first. While linking runs,
        // the same button cancels it.
        row("Cancel sign-in", "start", "discordSessionConnect", true, changed(liveWith({}), [](auto& state) {
                state.community->isLinked = false;
                state.community->isBusy = true;
            }));
        // The button names the missing step but is disabled as long as the game runs.
        row("Connect Microsoft", "partial", "microsoft", false, changed(ready, [](auto& state) {
                state.microsoft.isSignedIn = false;
                state.isGameBusy = true;
            }));
        // For a live profile that is pending, the button asks the service again; in the demo row
        // further down it leads to the access step instead.
        row("Refresh my access", "partial", "discordSessionRefresh", true,
            changed(ready, [](auto& state) { state.community->profile = profileWith("pending"); }));
        row("Join the Discord", "partial", "access", true,
            changed(ready, [](auto& state) { state.community->profile = profileWith("guild_required"); }));
        row("Open my profile", "partial", "access", true,
            changed(ready, [](auto& state) { state.community->profile = profileWith("rejected"); }));
        row("Pending", "partial", "access", true, demoAt(HomeState::Pending));
        row("Install Tarnwick", "partial", "install", true, demoAt(HomeState::Granted));
        // The pack is ready and could be played, but an available version turns "complete" into
        // "update".
        row("Pack update available", "update", "install", true, changed(ready, withUpdate));
        // Nothing is left to do, so the target is empty, though the button stays enabled.
        row("All set?", "complete", "", true, ready);
        // A busy pack no longer offers its update: the progress is "complete" again, and
        // saysConnected picks the other text.
        row("You're connected!", "complete", "", true, changed(ready, [&](auto& state) {
                withUpdate(state); // while the update is being installed
                state.pack->isBusy = true;
                state.saysConnected = true;
            }));
    }

    void offersTheNextStepInOneButton()
    {
        QFETCH(HomeState, state);
        // Set here for all rows, as the items checked below depend on it.
        state.hasConnectionButton = true;
        const HomeView view(state, false);
        const HomeView::Item& button = view.items.at("nav-connection");
        QTEST(button.text, "text");
        QTEST(button.style["progress"].toString(), "progress");
        QTEST(view.connectionTarget, "target");
        QTEST(button.isEnabled, "isEnabled");
        QVERIFY(!button.toolTip.isEmpty());
        QVERIFY(!view.items.at("install").isVisible); // hidden, as the connection button does the same
        // The play modes open only when the whole setup is complete, whichever step the button
        // offers.
        QCOMPARE(view.items.at("playModes").isEnabled, state.isSetupComplete());
    }

    void aStepHasEitherAButtonOrAStatus()
    {
        const auto shown = [](const HomeState& state) {
            HomeView view(state, false);
            QStringList result;
            // Covers steps 1 to 4 and stops before the pack. Steps count from 1 and stepButtons
            // from 0, hence step - 1.
            for (int step = HomeState::LinkDiscord; step < HomeState::InstallPack; ++step) {
                const HomeView::Item& status = view.items[QString("status%1").arg(step)];
                const HomeView::Item& button = view.items[HomeView::stepButtons[step - 1]];
                // Returning this single text makes the comparison fail for a step that shows both
                // its button and its status, or neither.
                if (status.isVisible == button.isVisible)
                    return QStringList("both or none");
                // A status gives its text and its kind, as in "Rejected error"; a button gives its
                // text alone. This tells the two apart in the lists below.
                result += status.isVisible ? status.text + ' ' + status.style["kind"].toString() : button.text;
            }
            return result;
        };
        QCOMPARE(shown({}),
                 QStringList({"Open website", "Connect Microsoft", "Not checked neutral", "Hidden neutral"}));
        QCOMPARE(shown(demoAt(HomeState::Rejected)),
                 QStringList({"Connected complete", "Connected complete", "Rejected error", "Hidden neutral"}));
        // Completed steps may still have a button: step 2 offers another account and step 4 the
        // profile, while steps 1 and 3 show a status.
        QCOMPARE(shown(readyToPlay()),
                 QStringList({"Connected complete", "Change account", "Granted complete", "View my profile"}));
    }

    void tellsWhereToEnterTheCode()
    {
        HomeState state;
        // Linking is in progress and not yet complete, and the player has to confirm a code on a
        // page of the service.
        state.community = {.isBusy = true, .status = "code A", .confirmationPage = QUrl("https://a.test/?b&code=A")};
        for (const char* name : {"dashboardLink", "previewNoticeLink"}) {
            const HomeView::Item link = HomeView(state, false).items.at(name);
            QVERIFY(link.isVisible);
            // The address stands in an HTML attribute, so its "&" must be written as "&amp;".
            QVERIFY2(link.text.contains("href='https://a.test/?b&amp;code=A'"), qPrintable(link.text));
            // Without a confirmation page the links must be hidden.
            QVERIFY(!HomeView(readyToPlay(), false).items.at(name).isVisible);
        }
    }

    void saysWhenTheServiceDoesNotAnswer()
    {
        // Linked, but with an empty profile: the service gave a reason instead of an answer.
        HomeState state = liveWith({}, "Access not verified.");
        state.view = HomeState::MainHome;
        state.hasConnectionButton = true;
        HomeView view(state, false);
        QCOMPARE(view.body, "dashboard");
        QCOMPARE(view.items["dashboardMessage"].text, "Access not verified.");
        QCOMPARE(view.items["startSetup"].text, "Refresh my access");
        QVERIFY(view.items["startSetup"].isVisible);

        state.community->isLinked = false; // linking has failed
        view = HomeView(state, false);
        // The reason now follows another text on a line of its own, and refreshing is no longer
        // offered, as there is no link to refresh.
        QVERIFY(view.items["dashboardMessage"].text.endsWith("\nAccess not verified."));
        QVERIFY(!view.items["startSetup"].isVisible);
    }
};

QTEST_GUILESS_MAIN(tst_HomeView)
#include "tst_HomeView.moc"
