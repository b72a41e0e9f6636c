// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/AuthSession.h"
#include "core/BuildConfig.h"
#include "kit/TestGame.h"
#include "launch/MinecraftTarget.h"

#include <QJsonArray>
#include <QMainWindow>
#include <QScreen>
#include <QTest>
#include <QWindow>

namespace {

// The values differ so that a result shows which field it came from: "secret" fills
// ${auth_access_token}, while "token:secret" ends up in the sessionId line.
const AuthSession session{"token:secret", "secret", "player_one", "0123", "msa", LaunchMode::Normal};

// The anchor and the trailing space make the key match only as the whole first word of a line. The
// key enters the pattern unescaped, so it must not hold regex characters.
QStringList linesWith(const QString& script, const QString& key)
{
    return script.split('\n').filter(QRegularExpression('^' + key + ' '));
}

} // namespace

// Each test shapes a fresh TestGame through settings and added components, then compares the
// arguments or script that its instance builds from them. No Java process is started here.
class tst_LaunchScript : public QObject
{
    Q_OBJECT

private slots:
    // Qt Test calls this before each data row too, so components added for one row can't affect
    // the next.
    void init() { m_game = std::make_unique<TestGame>(); }
    void cleanup() { m_game.reset(); }

    void fillsInTheGameArguments()
    {
        m_game->instance().setName("My Game");
        // The double space must not produce an empty argument, but the unknown ${no_such_name}
        // must leave one. "My Game" has to stay a single argument despite its space, and the
        // tweakers must keep their order instead of being sorted.
        m_game->add("net.minecraft", {{"version", "1.20.1"},
                                      {"minecraftArguments", "--name  ${profile_name} --user ${auth_player_name} "
                                                             "--token ${auth_access_token} ${no_such_name}"},
                                      {"+tweakers", QJsonArray{"b.B", "a.A"}}});
        const auto arguments = [&](const AuthSession* of) {
            return m_game->instance().processMinecraftArgs(of, nullptr);
        };
        const QStringList tweakers{"--tweakClass", "b.B", "--tweakClass", "a.A"};
        QCOMPARE(arguments(&session),
                 QStringList({"--name", "My Game", "--user", "player_one", "--token", "secret", ""}) + tweakers);
        // Without a session the user and token become empty arguments rather than vanishing, so
        // the options keep their places.
        QCOMPARE(arguments(nullptr), QStringList({"--name", "My Game", "--user", "", "--token", "", ""}) + tweakers);
    }

    void joinsATarget_data()
    {
        QTest::addColumn<MinecraftTarget>("target");
        QTest::addColumn<QString>("plain");
        QTest::addColumn<QString>("quickPlay");
        QTest::addColumn<QString>("script");
        // An address wins over a world name, so "unused" appears in none of the results.
        QTest::newRow("server") << MinecraftTarget{"host1", 25570, "unused"} << "--server host1 --port 25570"
                                << "--quickPlayMultiplayer host1:25570"
                                << "serverAddress host1\nserverPort 25570\n";
        // Without the quick play traits there is no argument for joining a world. With them the
        // placeholder is filled in, so "My ${version_name}" becomes "My 1", whereas the script
        // keeps the raw name.
        QTest::newRow("world") << MinecraftTarget{{}, 25565, "My ${version_name}"} << ""
                               << "--quickPlaySingleplayer My 1"
                               << "worldName My ${version_name}\n";
        QTest::newRow("none") << MinecraftTarget{} << ""
                              << ""
                              << "";
    }
    void joinsATarget()
    {
        QFETCH(const MinecraftTarget, target);
        m_game->add("net.minecraft");
        QTEST(m_game->instance().processMinecraftArgs(nullptr, &target).join(' '), "plain");
        // This changes the same game, so the plain arguments have to be checked before it.
        m_game->add("new", {{"+traits",
                             QJsonArray{"feature:is_quick_play_multiplayer", "feature:is_quick_play_singleplayer"}}});
        QTEST(m_game->instance().processMinecraftArgs(nullptr, &target).join(' '), "quickPlay");

        const QString script = m_game->instance().createLaunchScript(nullptr, &target);
        // The target's lines come before windowTitle, so cutting there isolates them. For "none"
        // the script must start with windowTitle itself.
        QTEST(script.first(script.indexOf("windowTitle")), "script");
    }

    void writesTheWholeScript()
    {
        m_game->instance().setName("Fun\nlaunch\r\nabort"); // line breaks must not add lines to the script
        m_game->set("OnlineFixes", true);
        m_game->add("net.minecraft", {{"mainClass", "a.Main"},
                                      {"appletClass", "a.Applet"},
                                      {"minecraftArguments", "--title ${profile_name}"},
                                      {"+traits", QJsonArray{"legacyServices"}}});
        // Every line break character becomes one space, hence the two spaces where "\r\n" stood.
        // The final empty entry stands for the line break at the end of the script, after which a
        // command such as "launch" can be appended on its own line.
        const QStringList expected = {
            "mainClass a.Main",
            "appletClass a.Applet",
            "param --title",
            "param Fun launch  abort",
            "windowTitle " + BuildConfig.displayName + ": Fun launch  abort",
            "windowParams 854x480",
            "launcherBrand " + BuildConfig.launcherName,
            "launcherVersion " + BuildConfig.printableVersionString(),
            "instanceName Fun launch  abort",
            "instanceIconKey Fun launch  abort",
            "instanceIconPath icon.png",
            "userName player_one",
            "sessionId token:secret",
            "traits legacyServices",
            "onlineFixes true",
            "launcher standard",
            "",
        };
        QCOMPARE(m_game->instance().createLaunchScript(&session, nullptr).split('\n'), expected);
    }

    void sizesTheWindow()
    {
        m_game->set("LaunchMaximized", true);
        // The script is built anew on each call, so the same lambda shows the effect of every
        // later change.
        const auto params = [&] {
            return linesWith(m_game->instance().createLaunchScript(nullptr, nullptr), "windowParams").value(0);
        };
        const QSize screen = QGuiApplication::primaryScreen()->availableSize();
        const auto paramsOf = [](QSize size) {
            return QString("windowParams %1x%2").arg(size.width()).arg(size.height());
        };
        QCOMPARE(params(), paramsOf(screen));

        QMainWindow window;
        QCOMPARE(params(), paramsOf(screen)); // the size is unknown, as the window was never shown
        window.show();
        const QMargins frame = window.windowHandle()->frameMargins();
        // With empty margins the next comparison would equal the one before and prove nothing.
        QVERIFY(!frame.isNull());
        // The frame is taken off both dimensions: a 1920x1080 area with margins of 2 at the left,
        // right and bottom and 30 at the top gives 1916x1048.
        QCOMPARE(params(), paramsOf(screen.shrunkBy(frame)));

        // The legacy launcher gets the word instead of a size, even though the window and its
        // frame are still known.
        m_game->add("old", {{"+traits", QJsonArray{"alphaLaunch"}}});
        QCOMPARE(params(), "windowParams maximized");
        QCOMPARE(m_game->instance().getLauncher(), "legacy");
    }

private:
    std::unique_ptr<TestGame> m_game;
};

QTEST_MAIN(tst_LaunchScript)
#include "tst_LaunchScript.moc"
