// SPDX-License-Identifier: GPL-3.0-or-later
#include "HomeStates.h"

#include <QTest>

#include <functional>

using Change = std::function<void(HomeState&)>;
// Lets a table column hold a function, which QFETCH needs. Each row of the first test names one
// change to a state in which all steps are complete, and what must follow from it: whether the
// player can play, can join the server, and which step is active. Thus a failing row points to a
// single condition. The second test asks when the community's content is unlocked.
Q_DECLARE_METATYPE(Change)

class tst_HomeState : public QObject
{
    Q_OBJECT

private slots:
    void playersPlayWhenNothingIsMissing_data()
    {
        QTest::addColumn<Change>("change"); // applied to a state in which all is well
        QTest::addColumn<bool>("canPlay");
        QTest::addColumn<bool>("canJoin");
        QTest::addColumn<int>("step");
        // The values must be streamed in the order in which the columns were added above.
        const auto row = [](const char* name, bool canPlay, bool canJoin, int step, const Change& change) {
            QTest::newRow(name) << change << canPlay << canJoin << step;
        };
        // Step 5 is the last one, so it stays active when nothing is left to do.
        row("all is well", true, true, 5, [](auto&) {});
        row("signed out", false, false, 2, [](auto& state) { state.microsoft.isSignedIn = false; });
        row("no instance", false, false, 5, [](auto& state) { state.instanceExists = false; });
        row("nothing known of the pack", false, false, 5, [](auto& state) { state.pack.reset(); });
        row("pack not verified", false, false, 5, [](auto& state) { state.pack->isReady = false; });
        row("pack is updated", false, false, 5, [](auto& state) { state.pack->isBusy = true; });
        row("game runs", false, false, 5, [](auto& state) { state.isGameBusy = true; });
        // Playing alone needs no link to the community; only joining does. With the connection
        // button, as in the next row, the link is needed for both.
        row("not linked", true, false, 1, [](auto& state) { state.community->isLinked = false; });
        row("not linked, guided", false, false, 1, [](auto& state) {
            state.community->isLinked = false;
            state.hasConnectionButton = true;
        });
        // A link in progress blocks joining but does not send the player back to step 1.
        row("link is made", true, false, 5, [](auto& state) { state.community->isBusy = true; });
        row("no profile", true, false, 3, [](auto& state) { state.community->profile = {}; });
        row("not in the guild", true, false, 3,
            [](auto& state) { state.community->profile = profileWith("guild_required"); });
        row("access is prepared", true, false, 3,
            [](auto& state) { state.community->profile = profileWith("synchronizing"); });
        // Minecraft names are compared without regard to case: "sTEVE" matches the signed-in
        // "Steve".
        row("name in other letters", true, true, 5,
            [](auto& state) { state.community->profile = profileWith("granted", "sTEVE"); });
        row("another name", true, false, 5,
            [](auto& state) { state.community->profile = profileWith("granted", "Alex"); });
        // Two empty names are equal, yet must not count as a match.
        row("no name", true, false, 5, [](auto& state) {
            state.community->profile = profileWith("granted", "");
            state.microsoft.profileName = "";
        });
    }

    void playersPlayWhenNothingIsMissing()
    {
        QFETCH(Change, change);
        HomeState state = readyToPlay();
        change(state);
        // QTEST compares with the named column of the current row.
        QTEST(state.canPlayMinecraft(), "canPlay");
        QTEST(state.canLaunchGame(), "canJoin");
        QTEST(state.activeStep(), "step");
    }

    void postsComeWithTheAccess()
    {
        HomeState state = readyToPlay();
        state.microsoft.isSignedIn = false;
        // Access alone decides here; the Microsoft account, signed out above, plays no part.
        QVERIFY(state.communityUnlocked());
        state.view = HomeState::Setup;
        QVERIFY(!state.communityUnlocked());

        HomeState demo;
        demo.demo = {.isLinked = true, .isSignedIn = true, .access = HomeState::Granted, .isInstalled = true};
        QVERIFY(demo.communityUnlocked());
        demo.view = HomeState::MainHome; // never shows demo data
        QVERIFY(!demo.communityUnlocked());
    }
};

QTEST_GUILESS_MAIN(tst_HomeState)
#include "tst_HomeState.moc"
