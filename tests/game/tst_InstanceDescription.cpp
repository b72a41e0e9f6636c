// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/AuthSession.h"
#include "kit/TestGame.h"
#include "launch/MinecraftTarget.h"

#include <QJsonArray>
#include <QSignalSpy>
#include <QTest>

// Checks the words an instance uses about itself: its long description, the filter that hides a
// session's secrets, and the line for the status bar. Before a test, init makes a fresh TestGame,
// and cleanup drops it, so no component or setting leaks into the next test. The tests add
// components and settings to that game and compare the text of its instance, often as a whole, so
// order and blank lines count too.
class tst_InstanceDescription : public QObject
{
    Q_OBJECT

private slots:
    void init() { m_game = std::make_unique<TestGame>(); }
    void cleanup() { m_game.reset(); }

    void describesAPlainGame()
    {
        m_game->add("net.minecraft", {{"name", "Minecraft"}, {"version", "1.20.1"}, {"mainClass", "a.Main"}});
        const QStringList expected = {
            "Components:",
            "  1) Minecraft (net.minecraft) 1.20.1",
            "",
            "Launcher: standard",
            "Main class: a.Main",
            "",
            "Libraries:",
            "",
            "Native libraries:",
            "",
            "Natives path:",
            "  " + m_game->path("instances/test/natives"),
            "",
            "Minecraft arguments:",
            "  ",
            "",
            "Window size: 854 x 480",
            "",
        };
        // Without a session or a target the argument section stays, with just its indentation of
        // two spaces as content.
        QCOMPARE(m_game->instance().verboseDescription(nullptr, nullptr), expected);
    }

    void describesAllThatIsSpecial()
    {
        m_game->set("UseNativeGLFW", true);
        m_game->set("LaunchMaximized", true);
        // B stands before A and A is a number, yet the description must sort the names and print
        // the number as text: "A=1", then "B=b".
        m_game->set("Env", "{\"B\": \"b\", \"A\": 1}");
        // The token of the session must not show up in the description. It becomes empty text, so
        // two spaces of indentation and the space before "go" make three. The first jar mod has a
        // file name other than its original name and shows both, the second shows its name once.
        m_game->add("old", {{"minecraftArguments", "${auth_access_token} go"},
                            {"+traits", QJsonArray{"legacyLaunch"}},
                            {"libraries", QJsonArray{QJsonObject{{"name", "a:library:1"}}}},
                            {"+jarMods", QJsonArray{QJsonObject{{"name", "1.jar"}, {"originalName", "Fun"}},
                                                    QJsonObject{{"name", "2.jar"}, {"originalName", "2.jar"}}}}});
        const auto session = std::make_shared<AuthSession>();
        session->accessToken = "secret";
        const auto target = std::make_shared<MinecraftTarget>(MinecraftTarget{"host", 1, {}});
        const QStringList expected = {
            "Launcher: legacy",
            "Main class: ",
            "",
            "Jar Mods:",
            "  Fun (1.jar)",
            "  2.jar",
            "",
            "Traits:",
            "  legacyLaunch",
            "",
            "Using system GLFW.",
            "",
            "Libraries:",
            "  " + m_game->path("libraries/a/library/1/library-1.jar"),
            "",
            "Native libraries:",
            "",
            "Natives path:",
            "  " + m_game->path("instances/test/natives"),
            "",
            "Minecraft arguments:",
            "   go --server host --port 1",
            "",
            "Window size: max (if available)",
            "",
            "Custom environment variables:",
            "  A=1",
            "  B=b",
            "",
        };
        // The first three lines are the heading of the components, the one component and a blank
        // line, which describesAPlainGame covers.
        QCOMPARE(m_game->instance().verboseDescription(session, target).sliced(3), expected);
    }

    void hidesSecrets_data()
    {
        using Filter = QMap<QString, QString>;
        QTest::addColumn<AuthSession>("session");
        QTest::addColumn<Filter>("filter");
        QTest::newRow("online") << AuthSession{"s", "t", "name", "id", "msa"}
                                << Filter{{"s", "<SESSION ID>"}, {"t", "<ACCESS TOKEN>"}, {"id", "<PROFILE ID>"}};
        // Once the session is offline, just the profile id is left to hide. The name is not hidden
        // in either row.
        AuthSession offline{"s", "t", "name", "id", "msa"};
        offline.MakeOffline("other name");
        QTest::newRow("offline") << offline << Filter{{"id", "<PROFILE ID>"}};
        // A filter entry for a space or a tab would match nearly every line of a log, so blank
        // values must give no entry.
        QTest::newRow("blank") << AuthSession{"", " ", "name", "\t", ""} << Filter();
    }
    void hidesSecrets()
    {
        QFETCH(const AuthSession, session);
        QTEST(MinecraftInstance::createCensorFilterFromSession(&session), "filter");
        QVERIFY(MinecraftInstance::createCensorFilterFromSession(nullptr).isEmpty());
    }

    void tellsOfAnotherVersion()
    {
        // The first version is set before the spy exists, so the spy sees only the signals of the
        // change from 1.20 to 1.21.
        m_game->components().setComponentVersion("net.minecraft", "1.20");
        const QSignalSpy changes(&m_game->instance(), &BaseInstance::propertiesChanged);
        m_game->components().setComponentVersion("net.minecraft", "1.21");
        QVERIFY(!changes.isEmpty());
        QCOMPARE(m_game->instance().getStatusbarDescription(), "Minecraft 1.21");
    }

    void tellsThePlayTime()
    {
        m_game->add("net.minecraft", {{"version", "1.20.1"}});
        MinecraftInstance& instance = m_game->instance();
        QCOMPARE(instance.getStatusbarDescription(), "Minecraft 1.20.1");

        const QDateTime start({2024, 5, 1}, {12, 0});
        instance.setMinecraftRunning(true, start);
        // 90000 seconds are 25 hours: 1d 1h 0min with days, 25h 0min without them. The time of the
        // last launch that is shown is the start, not the end.
        instance.setMinecraftRunning(false, start.addSecs(90000));
        instance.setLastLaunchFailed(true);
        const QString lastStart = QLocale().toString(start, QLocale::ShortFormat);
        QCOMPARE(instance.getStatusbarDescription(), "Minecraft 1.20.1, last played on " + lastStart +
                                                         " for 1d 1h 0min, total played for 1d 1h 0min, has crashed.");
        m_game->set("ShowGameTimeWithoutDays", true);
        QVERIFY(instance.getStatusbarDescription().contains("total played for 25h 0min"));
        // This setting hides both the last and the total play time, but the note about the crash
        // must stay.
        m_game->set("ShowGameTime", false);
        QCOMPARE(instance.getStatusbarDescription(), "Minecraft 1.20.1, has crashed.");
    }

    void readsTheVersionWhenAsked()
    {
        m_game->add("net.minecraft", {{"version", "1.20.1"}});
        // After reopening, nothing in the test loads the components, so the description has to get
        // the version by itself.
        m_game->reopen();
        QCOMPARE(m_game->instance().getStatusbarDescription(), "Minecraft 1.20.1");
    }

private:
    std::unique_ptr<TestGame> m_game;
};

QTEST_GUILESS_MAIN(tst_InstanceDescription)
#include "tst_InstanceDescription.moc"
