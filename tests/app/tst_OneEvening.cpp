// SPDX-License-Identifier: GPL-3.0-or-later
#include "BuiltLauncher.h"
#include "kit/KeyRingSession.h"

/// What a player does with the whole launcher, and finds again the next day.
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
        FS::write(m_data + "/tarnwick-launcher.cfg", "Language=en_US\n"); // as in the sample
        m_environment.insert("RUNNING_GAME", runningGame);
        m_environment.insert("GAME_SERVER", services.gameServers().first());
        m_environment.insert("ASAN_OPTIONS", "detect_leaks=0"); // those of the web engine
        QCOMPARE(run({}, "evening"), 0);
        QCOMPARE(run({}, "nextEvening"), 0);
    }
};

QTEST_GUILESS_MAIN(tst_OneEvening)
#include "tst_OneEvening.moc"
