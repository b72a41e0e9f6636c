// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "kit/LogCapture.h"
#include "kit/TestGame.h"

#include <QJsonArray>
#include <QStandardPaths>
#include <QTest>

namespace {

/// A library in the instance's folder, without rules that could exclude it.
QJsonObject localLibrary(const QString& name)
{
    // The hint moves the file into the instance: "a:library:1" is expected at
    // instances/test/libraries/library-1.jar. Without the hint, "a:game:1" is expected in the
    // shared folder, at libraries/a/game/1/game-1.jar.
    return {{"name", name}, {"BWR-hint", "local"}};
}

// Takes the object by value, so the caller's library stays as it was. A key that already exists
// gets the new value.
QJsonObject with(QJsonObject object, const QString& key, const QJsonValue& value)
{
    object.insert(key, value);
    return object;
}

// Marks a library as one with native code for Linux and macOS, which belongs neither on the class
// path nor among jar mods or agents.
const QJsonObject nativesHere{{"linux", "natives-linux"}, {"osx", "natives-osx"}};
// The single rule has no condition, so it excludes the library on every system.
const QJsonArray neverAllowed{QJsonObject{{"action", "disallow"}}};

} // namespace

// Tests what an instance passes to Java: arguments, class path, jar mods, environment and tokens.
// The tests describe a game through components and settings, then compare whole lists where order
// matters. Relative paths such as "assets/indexes" land in the folder of the TestGame, which is
// why they match m_game->path().
class tst_JavaCommand : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_game = std::make_unique<TestGame>();
        // A fixed version keeps the arguments the same on every computer, as they depend on it:
        // sizesTheMemory shows an option that only old or unknown versions get.
        m_game->set("JavaVersion", "17.0.2");
        m_game->set("JavaArchitecture", "64");
        m_game->set("JavaRealArchitecture", "amd64");
        m_game->instance().settings(); // loads the stored facts about Java
    }
    void cleanup() { m_game.reset(); }

    void expandsTokens_data()
    {
        QTest::addColumn<QString>("text");
        QTest::addColumn<QString>("expanded");
        // Text that merely resembles a token, such as "$a" or the empty "${}", stays as it is.
        QTest::newRow("none") << "$a {a} ${}"
                              << "$a {a} ${}";
        // The value of b is itself "${a}". Values are not expanded again, so "-${a}-${b}-" becomes
        // "-1-${a}-" and not "-1-1-".
        QTest::newRow("several") << "-${a}-${b}-"
                                 << "-1-${a}-";
        // An unknown token disappears instead of reaching the game as raw text.
        QTest::newRow("unknown") << "x=${c}"
                                 << "x=";
        QTest::newRow("only") << "${a}"
                              << "1";
    }
    void expandsTokens()
    {
        QFETCH(const QString, text);
        QTEST(expandProfileTokens(text, {{"a", "1"}, {"b", "${a}"}}), "expanded");
    }

    void namesTheFoldersOfTheGame()
    {
        m_game->instance().setName("My Game");
        m_game->add("net.minecraft", {{"version", "1.5.2"}, {"type", "release"}});
        QDir().mkpath("assets/indexes");
        // This index asks for the files to be laid out as resources, so game_assets must be the
        // resources folder of the instance. The component names no index, and "legacy" is what the
        // game then gets.
        FS::write("assets/indexes/legacy.json", "{\"map_to_resources\": true, \"objects\": {}}");
        const QMap<QString, QString> expected = {
            {"profile_name", "My Game"},
            {"version_name", "1.5.2"},
            {"version_type", "release"},
            {"game_directory", m_game->path("instances/test/minecraft")},
            {"game_assets", m_game->path("instances/test/minecraft/resources")},
            {"assets_root", m_game->path("assets")},
            {"assets_index_name", "legacy"},
            {"library_directory", m_game->path("libraries")},
        };
        // The whole map is compared, so a token that is added or dropped fails here as well.
        QCOMPARE(m_game->instance().makeProfileVarMapping(*m_game->components().getProfile()), expected);
    }

    void ordersTheJavaArguments()
    {
        // The quotes keep "-Dfoo=a b" together as one argument and are gone from the result.
        m_game->set("JvmArgs", "-Xmx2G \"-Dfoo=a b\"");
        m_game->set("OnlineFixes", true);
        m_game->instance().setName("My Game");
        m_game->add(
            "net.minecraft",
            {{"version", "1.5.2"},
             {"type", "release"},
             {"+traits", QJsonArray{"FirstThreadOnMacOS", "legacyServices"}},
             {"+jvmArgs", QJsonArray{"-Dassets=${assets_root}/x", "-Dv=${version_name}-${version_type}", "-Da=${no}"}},
             {"jarMods", QJsonArray{localLibrary("a:mod:1")}},
             {"+agents", QJsonArray{with(localLibrary("a:agent:1"), "argument", "x=1"), localLibrary("a:plain:1")}}});

        const QString libraries = m_game->path("instances/test/libraries/");
        // The order matters: Java takes the last of several -Xmx options, so the memory from the
        // settings, 1024m, wins over the player's -Xmx2G. The agent without an argument ends at
        // its path, with no "=" after it.
        QCOMPARE(
            m_game->instance().javaArguments(),
            QStringList({"-Duser.language=en", "-Xmx2G", "-Dfoo=a b", "-Dfml.ignoreInvalidMinecraftCertificates=true",
                         "-Dfml.ignorePatchDiscrepancies=true", "-Dassets=" + m_game->path("assets/x"),
                         "-Dv=1.5.2-release", "-Da=", "-javaagent:" + libraries + "agent-1.jar=x=1",
                         "-javaagent:" + libraries + "plain-1.jar", "-Xdock:icon=icon.png",
                         "-Xdock:name=\"" + m_game->instance().windowTitle() + '"', "-XstartOnFirstThread", "-Xms512m",
                         "-Xmx1024m", "--add-opens", "java.base/java.net=ALL-UNNAMED"}));
    }

    /// Java ends the path of an agent at the first "=".
    void namesAgentsWithoutAnEqualsSign()
    {
        // The first game is destroyed before the second is made. Assigning alone would build the
        // new one while the old one still existed.
        m_game.reset();
        m_game = std::make_unique<TestGame>("a=b");
        m_game->add("agent", {{"+agents", QJsonArray{with(localLibrary("a:agent:1"), "argument", "x=1")}}});
        // value(0) gives empty text if there are no arguments, so a missing agent fails the
        // comparison instead of crashing the test.
        const auto agent = [this] { return m_game->instance().extraArguments().value(0); };
        // The path starts from the game's folder, instances/a=b/minecraft. One step up is the
        // instance itself, so its name with the "=" never appears before the argument.
        QCOMPARE(agent(), "-javaagent:../libraries/agent-1.jar=x=1");

        // Behind a link, ".." leads to the parent of the link's target, not of the link.
        QVERIFY(QDir().mkpath("instances/a=b/on/disk") && QFile::link("on/disk", "instances/a=b/minecraft"));
        // The game's folder now really is instances/a=b/on/disk, so it takes two steps up to reach
        // the libraries.
        QCOMPARE(agent(), "-javaagent:../../libraries/agent-1.jar=x=1");
    }

    void sizesTheMemory_data()
    {
        QTest::addColumn<int>("min");
        QTest::addColumn<int>("max");
        QTest::addColumn<QString>("javaVersion");
        QTest::addColumn<int>("permGen");
        QTest::addColumn<QString>("arguments");
        QTest::newRow("as set") << 512 << 4096 << "1.8.0_292" << 128 << "-Xms512m -Xmx4096m";
        // The smaller value must become -Xms even if the player swapped the two, since Java
        // refuses to start with an initial heap larger than the maximum.
        QTest::newRow("mixed up") << 4096 << 512 << "17" << 128 << "-Xms512m -Xmx4096m";
        QTest::newRow("same") << 1024 << 1024 << "17" << 128 << "-Xms1024m -Xmx1024m";
        // Java 8 removed the permanent generation, so the option is for older versions. "1.7.0_80"
        // gets it, "1.8.0_292" above does not.
        QTest::newRow("old Java") << 1 << 2 << "1.7.0_80" << 128 << "-Xms1m -Xmx2m -XX:PermSize=128m";
        // With no known version, the option is passed as for an old Java.
        QTest::newRow("unknown Java") << 1 << 2 << "" << 256 << "-Xms1m -Xmx2m -XX:PermSize=256m";
        // A value of 64 adds no option, even for an old Java.
        QTest::newRow("default PermGen") << 1 << 2 << "1.7.0_80" << 64 << "-Xms1m -Xmx2m";
    }
    void sizesTheMemory()
    {
        QFETCH(const int, min);
        QFETCH(const int, max);
        QFETCH(const QString, javaVersion);
        QFETCH(const int, permGen);
        m_game->set("MinMemAlloc", min);
        m_game->set("MaxMemAlloc", max);
        m_game->set("JavaVersion", javaVersion);
        m_game->set("PermGen", permGen);
        // Skips the language and the two -Xdock options, which come before the memory when nothing
        // else is set.
        QTEST(m_game->instance().javaArguments().sliced(3).join(' '), "arguments");
    }

    void usesThePlayersNativeLibraries()
    {
        m_game->set("UseNativeOpenAL", true);
        m_game->set("CustomOpenALPath", "libopenal.so");
        m_game->set("UseNativeGLFW", true);
        // The file of OpenAL does not exist yet and GLFW has no path, so neither adds an argument,
        // although both settings are on.
        QCOMPARE(m_game->instance().extraArguments(), QStringList());
        FS::write("libopenal.so", {});
        // The setting holds a relative path, but the game must get an absolute one, as it runs in
        // another folder.
        QCOMPARE(m_game->instance().extraArguments(),
                 QStringList("-Dorg.lwjgl.openal.libname=" + m_game->path("libopenal.so")));
        m_game->set("CustomGLFWPath", m_game->path("libopenal.so"));
        QCOMPARE(m_game->instance().extraArguments().value(1),
                 "-Dorg.lwjgl.glfw.libname=" + m_game->path("libopenal.so"));
        // The path is still set, but without its switch it has no effect. What remains is the
        // argument for GLFW.
        m_game->set("UseNativeOpenAL", false);
        QCOMPARE(m_game->instance().extraArguments().size(), 1);
    }

    void gathersTheClassPath()
    {
        m_game->add("net.minecraft",
                    {{"mainClass", "a.Main"},
                     {"mainJar", QJsonObject{{"name", "a:game:1"}}},
                     {"libraries", QJsonArray{localLibrary("a:library:1"),
                                              QJsonObject{{"name", "a:native:1"}, {"natives", nativesHere}}}}});
        MinecraftInstance& instance = m_game->instance();
        const QString library = m_game->path("instances/test/libraries/library-1.jar");
        // The main jar comes after the libraries. The library with natives is missing here and
        // shows up in getNativeJars() instead.
        QCOMPARE(instance.getClassPath(), QStringList({library, m_game->path("libraries/a/game/1/game-1.jar")}));
        QCOMPARE(instance.getNativeJars().size(), 1);
        QCOMPARE(instance.getMainClass(), "a.Main");

        // With a jar mod, the class path holds the patched jar inside the instance in place of the
        // original main jar.
        m_game->add("mod", {{"jarMods", QJsonArray{localLibrary("a:mod:1")}}});
        QCOMPARE(instance.getClassPath(),
                 QStringList({library, m_game->path("instances/test/minecraft/bin/minecraft.jar")}));
    }

    void skipsWhatHasNoJar()
    {
        const auto library = [](const QString& name) { return localLibrary("a:" + name + ":1"); };
        // Seven jar mods go in and five come out: the one with natives and the one that the rules
        // exclude are dropped. The others differ in file name, as the ending decides the kind.
        m_game->add("mods", {{"jarMods", QJsonArray{with(library("natives"), "natives", nativesHere), library("mod"),
                                                    with(library("disabled"), "BWR-filename", "old.zip.disabled"),
                                                    with(library("folder"), "BWR-filename", "f.disabled"),
                                                    with(library("class"), "BWR-filename", "a.class"),
                                                    with(library("lite"), "BWR-filename", "a.litemod"),
                                                    with(library("elsewhere"), "rules", neverAllowed)}},
                             {"+agents", QJsonArray{with(library("agent"), "natives", nativesHere)}}});
        // A real folder, so its ending does not count: it is enabled, while "old.zip.disabled" is
        // a disabled zip file.
        QDir().mkpath("instances/test/jarmods/f.disabled");

        // Starts after the component is added and is read before javaArguments() runs, so the two
        // warnings appear while the jar mods are gathered.
        const LogCapture log;
        const QList<BWRZip::JarMod> mods = m_game->instance().getJarMods();
        QCOMPARE(log.texts(QtWarningMsg).size(), 2);

        using Kind = BWRZip::JarMod::Kind;
        const QList<std::tuple<QString, Kind, bool>> expected = {{"mod-1.jar", Kind::ZipFile, true},
                                                                 {"old.zip.disabled", Kind::ZipFile, false},
                                                                 {"f.disabled", Kind::Folder, true},
                                                                 {"a.class", Kind::SingleFile, true},
                                                                 {"a.litemod", Kind::Other, true}};
        QList<std::tuple<QString, Kind, bool>> found;
        for (const BWRZip::JarMod& mod : mods)
            found.append({mod.file.fileName(), mod.kind, mod.enabled});
        QCOMPARE(found, expected);
        // Despite the local hint, jar mods are looked up in jarmods and not in the instance's
        // libraries folder.
        QCOMPARE(mods.first().file.filePath(), m_game->path("instances/test/jarmods/mod-1.jar"));
        // An agent with natives has no jar to name, so no -javaagent option may appear.
        QVERIFY(!m_game->instance().javaArguments().join(' ').contains("-javaagent"));
    }

    void fillsTheEnvironment()
    {
        // These variables belong to the test's own process, from which the environment of the game
        // is derived. They are removed right after the call so that later tests do not inherit
        // them.
        qputenv("JAVA_TOOL_OPTIONS", "-Dbad");
        qputenv("STEAM_DYLD_INSERT_LIBRARIES", "overlay");
        m_game->instance().setName("My Game");
        m_game->set("JavaPath", "sh"); // a program of the system, not the folder below
        QDir().mkdir("sh");
        // The player's variables are applied last: INST_ID is "other" and not the instance's own
        // "test". The number 1 arrives as text.
        m_game->set("Env", "{\"A\": 1, \"INST_ID\": \"other\"}");
        const QProcessEnvironment environment = m_game->instance().createEnvironment();
        qunsetenv("JAVA_TOOL_OPTIONS");
        qunsetenv("STEAM_DYLD_INSERT_LIBRARIES");

        const QMap<QString, QString> expected = {
            {"INST_NAME", "My Game"},
            {"INST_ID", "other"},
            {"INST_DIR", m_game->path("instances/test")},
            {"INST_MC_DIR", m_game->path("instances/test/minecraft")},
            {"INST_JAVA", QStandardPaths::findExecutable("sh")},
            {"INST_JAVA_ARGS", "-Duser.language=en -Xms512m -Xmx1024m"}, // without the options for macOS
            {"NO_COLOR", "1"},
            {"DYLD_INSERT_LIBRARIES", "overlay"},
            {"A", "1"},
            {"JAVA_TOOL_OPTIONS", ""},
            {"PATH", qEnvironmentVariable("PATH")},
        };
        // value() gives empty text for a missing variable too, which is how the removed
        // JAVA_TOOL_OPTIONS matches.
        for (const auto& [name, value] : expected.asKeyValueRange())
            QCOMPARE(environment.value(name), value);

        // An Env that is valid JSON but not an object is ignored as a whole, so INST_ID is the
        // instance's own again.
        m_game->set("Env", "[\"not an object\"]");
        QCOMPARE(m_game->instance().createEnvironment().value("INST_ID"), "test");
        QVERIFY(!m_game->instance().getVariables().contains("DYLD_INSERT_LIBRARIES"));
    }

    void needsNoScreen() // this test has no QGuiApplication
    {
        m_game->set("LaunchMaximized", true);
        // The size of a maximized window comes from a screen. With none to ask, the script must
        // fall back to the plain size instead of crashing.
        QVERIFY(m_game->instance().createLaunchScript(nullptr, nullptr).contains("\nwindowParams 854x480\n"));
    }

private:
    std::unique_ptr<TestGame> m_game;
};

QTEST_GUILESS_MAIN(tst_JavaCommand)
#include "tst_JavaCommand.moc"
