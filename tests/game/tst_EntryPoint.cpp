// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "kit/HttpServer.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"

#include <QProcess>
#include <QTest>

/// Tests the programs that start the game in the player's Java: runs them like the launcher, with a stub game.
class tst_EntryPoint : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_data = std::make_unique<TemporaryData>();
        m_javaOptions.clear();
        m_wrapper.clear();
    }

    void startsTheMainClass_data()
    {
        QTest::addColumn<QStringList>("script");
        QTest::addColumn<QStringList>("arguments");
        const QString single = "traits feature:is_quick_play_singleplayer";
        const QString multi = "traits feature:is_quick_play_multiplayer";
        const QStringList server = {"serverAddress play.example", "serverPort 25570"};

        // "param " with nothing after it is an empty argument, and double spaces are kept. The %1
        // has to come through unreplaced.
        QTest::newRow("as they are") << QStringList{"param --name", "param Zoë 日本 %1", "param ", "param a  b"}
                                     << QStringList{"--name", "Zoë 日本 %1", "", "a  b"};
        QTest::newRow("window") << QStringList{"param x", "windowParams 1024x600"}
                                << QStringList{"x", "--width", "1024", "--height", "600"};
        // The script's own --width keeps out both window arguments, the height as well.
        QTest::newRow("window of its own")
            << QStringList{"param --width", "param 9", "windowParams 1024x600"} << QStringList{"--width", "9"};
        QTest::newRow("server") << server << QStringList{"--server", "play.example", "--port", "25570"};
        // With both traits given, the server address decides, and --server and --port are left
        // out.
        QTest::newRow("server by quick play")
            << server + QStringList{single, multi} << QStringList{"--quickPlayMultiplayer", "play.example:25570"};
        // An IPv6 address needs brackets, or its colons could not be told from the one before the
        // port.
        QTest::newRow("IPv6 by quick play") << QStringList{"serverAddress ::1", "serverPort 1", multi}
                                            << QStringList{"--quickPlayMultiplayer", "[::1]:1"};
        QTest::newRow("world") << QStringList{"worldName New World", single}
                               << QStringList{"--quickPlaySingleplayer", "New World"};
        // The trait for worlds is missing, so the world is left out instead of being passed in a
        // way the game does not know.
        QTest::newRow("world in an older game") << QStringList{"worldName New World", multi} << QStringList{};
    }

    void startsTheMainClass()
    {
        QFETCH(QStringList, script);
        QFETCH(QStringList, arguments);
        // Asks Java for a default encoding without ë or 日, so the names come through only if the
        // programs do not rely on the default.
        m_javaOptions = {"-Dfile.encoding=US-ASCII"};
        script << "mainClass StubGame"
               << "launcherBrand Brand"
               << "launcherVersion 1.2"
               << "launcher standard";
        QCOMPARE(run(script, "launch\n"), 0);
        QCOMPARE(told("argument"), arguments);
        QCOMPARE(told("minecraft.launcher.brand"), QStringList("Brand"));
        QCOMPARE(told("minecraft.launcher.version"), QStringList("1.2"));
        QCOMPARE(m_errors, "");
    }

    void saysWhyThereIsNoGame_data()
    {
        QTest::addColumn<QString>("mainClass");
        QTest::addColumn<QByteArray>("end");
        QTest::addColumn<QByteArray>("error");
        const QByteArray givenUp = "The launcher has given up this launch.";
        QTest::newRow("abort") << "StubGame" << QByteArray("abort\n") << givenUp;
        QTest::newRow("launcher gone") << "StubGame" << QByteArray() << givenUp;
        // Without its line end the order may have been cut off, so it must not start the game.
        QTest::newRow("launcher gone within a line") << "StubGame" << QByteArray("launch") << givenUp;
        // Both this class and the session in the script below contain "hush", which must not show
        // up in the error output.
        QTest::newRow("no such class") << "hush.Hush" << QByteArray("launch\n")
                                       << QByteArray("The game has no mainClass.");
        QTest::newRow("no main method") << "java.lang.Object" << QByteArray("launch\n")
                                        << QByteArray("The game's mainClass has no main method.");
        QTest::newRow("game throws") << "StubGame" << QByteArray("launch\n") << QByteArray("at StubGame.main");
    }

    void saysWhyThereIsNoGame()
    {
        QFETCH(QString, mainClass);
        QFETCH(QByteArray, end);
        QFETCH(QByteArray, error);
        QCOMPARE(run({"mainClass " + mainClass, "param --fail", "sessionId hush", "launcher standard"}, end), 1);
        QVERIFY2(m_errors.contains(error), m_errors);
        QVERIFY2(!m_errors.contains("hush"), m_errors);
        // Just the row whose error starts with "at" gets as far as the stub game. In the others an
        // argument told would mean that the game was started after all.
        QCOMPARE(told("argument"), error.startsWith("at") ? QStringList("--fail") : QStringList());
    }

    void givesOldGamesTheirFolder()
    {
        QCOMPARE(run({"mainClass StubGame", "param Zoe", "launcher legacy"}, "launch\n"), 0);
        QCOMPARE(told("argument"), QStringList("Zoe"));
        // The process inherits the test's working folder. The game must learn of it, although it
        // is not among the arguments.
        QCOMPARE(told("folder"), QStringList(QDir::currentPath()));
    }

    void showsAppletsInAWindow()
    {
        // Follows links such as /usr/bin/java to the real folder of the program. A Java without
        // support for windows lacks the library looked for from there.
        const QString java = QFileInfo(FS::ResolveExecutable("java")).canonicalPath();
        if (FS::ResolveExecutable("xvfb-run").isEmpty() || !QFileInfo::exists(java + "/../lib/libawt_xawt.so"))
            QSKIP("This takes xvfb-run, and a Java that opens windows");
        m_wrapper = {"xvfb-run", "-a"};
        QCOMPARE(run({"mainClass StubGame", "appletClass StubApplet", "serverAddress play.example", "serverPort 25570",
                      "windowTitle Launcher: Zoë", "windowParams 640x360", "instanceIconPath icon.png", "userName Zoe",
                      "sessionId 1234", "launcher legacy"},
                     "launch\n"),
                 0);
        const QByteArray expected = "username=Zoe\nsessionid=1234\nserver=play.example\nport=25570\nsize=640x360\n"
                                    "title=Launcher: Zoë\nfolder=" +
                                    QDir::currentPath().toUtf8() + '\n';
        // first() must not be asked for more than there is, so a short output is compared as a
        // whole. What the applet prints between these lines and the last one is not compared.
        QCOMPARE(m_output.first(qMin(expected.size(), m_output.size())), expected);
        QVERIFY(m_output.endsWith("destroyed\n"));
    }

    void reachesTodaysServices()
    {
        HttpServer server;
        server.on("/session/minecraft/join", Answer(204));
        server.on("/minecraft/profile/lookup/name/Zoe", Answer("{\n  \"id\" : \"0123abcd\",\n  \"name\" : \"Zoe\"\n}"));
        // The cape comes first and has a url too, so taking the first url in the text would be
        // wrong.
        const QByteArray textures = "{\"textures\":{\"CAPE\":{\"url\":\"no\"},\"SKIN\":{\"url\":\"" +
                                    server.url("/texture").toEncoded() + "\"}}}";
        server.on("/session/minecraft/profile/0123abcd",
                  Answer("{\"properties\":[{\"name\":\"textures\",\"value\":\"" + textures.toBase64() + "\"}]}"));
        server.on("/texture", Answer("a picture"));
        server.on("/other?x=1", Answer("another"));

        const QString base = server.url("").toString();
        // One server plays both services. env sets the variables and then runs the rest of the
        // command, which begins with "java".
        m_wrapper = {"env", "TARNWICK_GAME_SERVICES=" + base, "TARNWICK_SESSION_SERVER=" + base};
        // Decoded, the sessionId is "token:ab.c-d:0123abcd". The request compared at the end of
        // the test has its middle part as accessToken and its last part as selectedProfile.
        const QString join =
            "http://session.minecraft.net/game/joinserver.jsp?user=Zoe&sessionId=token%3Aab.c-d%3A0123abcd";
        QCOMPARE(run({"mainClass StubGame", "param --get", "param " + join + "&serverId=-12ef",
                      "param http://skins.minecraft.net/MinecraftSkins/Zoe.png",
                      "param " + server.url("/other?x=1").toString(), "onlineFixes true", "launcher standard"},
                     "launch\n"),
                 0);
        // The service answers the join with 204 and no text, but the game must get "200 ok". The
        // picture takes a lookup of the name, then the profile, then the texture.
        QCOMPARE(told("answer"), QStringList({"200 ok", "200 a picture", "200 another"}));
        QCOMPARE(server.lastRequest("/session/minecraft/join").body,
                 "{\"accessToken\":\"ab.c-d\",\"selectedProfile\":\"0123abcd\",\"serverId\":\"-12ef\"}");
    }

    void keepsTheSessionFromListeners()
    {
        HttpServer server; // also the proxy for all other machines
        server.on("/session/minecraft/join", Answer(204));
        for (const QString protocol : {"http", "https"})
            m_javaOptions << "-D" + protocol + ".proxyHost=127.0.0.1"
                          << QString("-D%1.proxyPort=%2").arg(protocol).arg(server.url("").port());
        m_wrapper = {"env", "TARNWICK_SESSION_SERVER=" + server.url("").toString()};

        const QString join = "param http://session.minecraft.net/game/joinserver.jsp?user=Zoe&sessionId=token:ab:01";
        // The server ids are one with a quote and a backslash, which must be escaped in the JSON,
        // one with an incomplete percent code, which is kept as it is, and none, which gives an
        // empty text.
        QCOMPARE(run({"mainClass StubGame", "param --get", join + "&serverId=a.b \"c\\", join + "&serverId=50%", join,
                      "param http://mcoapi.minecraft.net/worlds", "onlineFixes true", "launcher standard"},
                     "launch\n"),
                 1); // as the last address does not answer
        QCOMPARE(told("answer"), QStringList({"200 ok", "200 ok", "200 ok"}));
        QStringList asked;
        for (const HttpRequest& request : server.requests())
            asked += request.method + ' ' + request.target + ' ' + request.body;
        const QString today = R"(POST /session/minecraft/join {"accessToken":"ab","selectedProfile":"01","serverId":)";
        // The last address is given with http, but CONNECT to port 443 shows that it is asked for
        // over https, so the proxy learns no more than machine and port. That request has no body,
        // hence the space at its end.
        QCOMPARE(asked, QStringList({today + R"("a.b \u0022c\u005c"})", today + R"("50%"})", today + R"(""})",
                                     "CONNECT mcoapi.minecraft.net:443 "}));
    }

private:
    /// Runs the game, and returns the exit code.
    int run(const QStringList& script, const QByteArray& end)
    {
        const QString stub = QCoreApplication::applicationDirPath() + "/stubgame/StubGame.jar";
        const QStringList classPath = {m_services.getJarPath("VozErovurLegacy.jar"),
                                       m_services.getJarPath("VozErovur.jar"), stub};
        QStringList command = m_wrapper + QStringList("java") + m_javaOptions;
        command << "-cp" << classPath.join(':') << "org.vidaveridaduze.EntryPoint";

        QProcess process;
        // takeFirst() removes the program from the list. The second parameter is a reference to
        // the same list, so start() finds just the arguments in it.
        process.start(command.takeFirst(), command);
        process.write(script.join('\n').toUtf8() + '\n' + end);
        // Ends the input after what was written. Without this the program would wait for more, and
        // the rows where the launcher is gone could not end.
        process.closeWriteChannel();
        while (process.state() != QProcess::NotRunning) // the test's servers need the event loop meanwhile
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        m_output = process.readAllStandardOutput();
        m_errors = process.readAllStandardError();
        // A crash gives -1, which no test expects, so it cannot pass for the exit code 1 of a
        // failed launch.
        return process.exitStatus() == QProcess::NormalExit ? process.exitCode() : -1;
    }

    /// The values that the stub game printed in its lines "name=value".
    QStringList told(const QString& name) const
    {
        QStringList values;
        for (const QString& line : QString::fromUtf8(m_output).split('\n')) {
            // A line "argument=" gives an empty value, while no such line gives an empty list, so
            // an empty argument can be told from none.
            if (line.startsWith(name + '='))
                values.append(line.sliced(name.size() + 1));
        }
        return values;
    }

    const TestServices m_services;
    std::unique_ptr<TemporaryData> m_data;
    QStringList m_wrapper;
    QStringList m_javaOptions;
    QByteArray m_output;
    QByteArray m_errors;
};

// Makes an application without a GUI, so the tests need no display. The applet gets one from
// xvfb-run.
QTEST_GUILESS_MAIN(tst_EntryPoint)
#include "tst_EntryPoint.moc"
