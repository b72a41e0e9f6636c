// SPDX-License-Identifier: GPL-3.0-or-later
#include "BuiltLauncher.h"
#include "kit/KeyRingSession.h"

/// Tests a player's evening with the whole launcher, and that everything is still there the next day.
class tst_OneEvening : public QObject, KeyRingSession, BuiltLauncher
{
    Q_OBJECT

private slots:
    void isFoundAsItWasLeft()
    {
        const QString runningGame = path("running");
        SampleServices services(gameJar(), "--while " + runningGame);
        services.offerSite();
        reach(services);
        FS::write(runningGame, {});
        FS::write(m_data + "/tarnwick-launcher.cfg", "Language=en_US\n"); // the sample has few French texts
        m_environment.insert("RUNNING_GAME", runningGame);
        m_environment.insert("GAME_SERVER", services.gameServers().first());
        m_environment.insert("ASAN_OPTIONS", "detect_leaks=0"); // the web engine leaks
        QCOMPARE(run({}, "evening"), 0);
        QCOMPARE(run({}, "nextEvening"), 0);
    }
};

QTEST_GUILESS_MAIN(tst_OneEvening)
#include "tst_OneEvening.moc"
