// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/AuthSession.h"
#include "accounts/MinecraftAccount.h"
#include "formats/ArchiveReader.h"
#include "game/CheckSteps.h"
#include "game/JarSteps.h"
#include "game/PrepareSteps.h"
#include "instances/InstanceQuestions.h"
#include "kit/FileListing.h"
#include "kit/FullDisk.h"
#include "kit/OrdinaryUser.h"
#include "kit/TestArchive.h"
#include "kit/TestGame.h"
#include "kit/TestLaunchHost.h"
#include "tasks/RunToEnd.h"

#include <QJsonArray>
#include <QTest>

namespace {

// Answers the memory question with a function given by the test, so no window is needed and the
// test can see whether and how it was asked.
class LaunchQuestion : public InstanceQuestions
{
public:
    explicit LaunchQuestion(std::function<bool(bool critical)> answer) : m_answer(std::move(answer)) {}

    bool askIfShouldLaunchWithLittleMemory(bool critical) override { return m_answer(critical); }

private:
    const std::function<bool(bool)> m_answer;
};

// Builds the JSON of a library. With natives, "a:native:1" refers to the file native-1-n.jar, as
// "n" is the classifier for Linux.
QJsonObject library(const QString& name, bool native = false)
{
    QJsonObject json{{"name", name}};
    if (native)
        json["natives"] = QJsonObject{{"linux", "n"}};
    return json;
}

} // namespace

// Tests launch steps one at a time on a small game. run() puts a step into a launch, lets it go to
// its end and returns the reason of a failure, empty on success. start() runs the step outside the
// launch's own sequence, so a test can look at the files before it calls finalize() itself. The
// step points to the launch and the launch to the instance, which fixes the order in which they
// are destroyed. log() reads the lines of the current launch, each beginning with the number of
// its level.
class tst_PrepareSteps : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_game = std::make_unique<TestGame>();
        m_game->set("JavaRealArchitecture", "amd64"); // decides which natives are used
        m_game->instance().settings();                // read at the start of each launch
    }

    // Destroys the step before the launch it points to, and the launch before the game. The
    // question and the pressure function are static and would reach the next test, where the
    // lambda's references to local variables would dangle.
    void cleanup()
    {
        m_step.reset();
        m_launch.reset();
        m_game.reset();
        InstanceQuestions::setCurrent(nullptr);
        EnsureAvailableMemory::s_pressureLevel = MacOSHardwareInfo::memoryPressureLevel;
    }

    void makesTheFolders()
    {
        QCOMPARE(run<CreateGameFolders>(), "");
        QVERIFY(QFileInfo(instancePath("minecraft/server-resource-packs")).isDir());

        QDir(instancePath("minecraft")).removeRecursively();
        // A plain file now has the name of the game folder, so the folder cannot be made. The real
        // folder had to be removed first to free the name.
        makeFiles(instancePath(), {"minecraft"});
        QCOMPARE(run<CreateGameFolders>(), "Couldn't create the main game folder");
        QCOMPARE(log(), QStringList("9 Couldn't create the main game folder"));
    }

    void holdsTheAccountWhileTheGameRuns()
    {
        const auto account = MinecraftAccount::createBlankMSA();
        const auto session = std::make_shared<AuthSession>();
        session->account = account;

        // run() would go on to the end of the launch and release the account, so the step is
        // started alone to see it while it is held.
        start<ClaimAccount>(session);
        QVERIFY(m_step->wasSuccessful());
        QVERIFY(account->isInUse());
        m_step->finalize();
        QVERIFY(!account->isInUse());

        start<ClaimAccount>(session);
        // The destructor has to release the account too, since finalize() is not called here.
        m_step.reset(); // as when the launcher ends before the game
        QVERIFY(!account->isInUse());

        // The session is shared and changed in place. An offline launch must not claim the account
        // at all.
        session->launchMode = LaunchMode::Offline;
        start<ClaimAccount>(session);
        QVERIFY(!account->isInUse());
    }

    // The functions return 1, 2 and 4, which the step takes as normal, raised and critical. They
    // capture nothing, so they convert to the plain function pointer that s_pressureLevel holds.
    // An empty question means that none was asked.
    void asksWhenMemoryIsShort_data()
    {
        using Level = int (*)();
        const Level normal = [] { return 1; };
        const Level raised = [] { return 2; };
        const Level critical = [] { return 4; };
        QTest::addColumn<Level>("level");
        QTest::addColumn<bool>("mayAsk");
        QTest::addColumn<bool>("answer");
        QTest::addColumn<QString>("question");
        QTest::addColumn<QString>("reason");
        QTest::addColumn<QStringList>("lines");
        const QString text = "The system is under high memory pressure";
        QTest::newRow("normal") << normal << true << false << ""
                                << "" << QStringList();
        QTest::newRow("raised, no") << raised << true << false << "raised" << text << QStringList("10 " + text);
        QTest::newRow("critical, no") << critical << true << false << "critical" << text << QStringList("10 " + text);
        // With consent the launch goes on, so there is no reason and the line is written at level
        // 8 instead of 10.
        QTest::newRow("critical, yes") << critical << true << true << "critical"
                                       << "" << QStringList("8 " + text);
        // With the warning turned off, the answer "no" is not asked for and cannot stop the
        // launch. The pressure is still logged.
        QTest::newRow("not asked") << critical << false << false << ""
                                   << "" << QStringList("8 " + text);
    }
    void asksWhenMemoryIsShort()
    {
        using Level = int (*)();
        QFETCH(Level, level);
        QFETCH(bool, mayAsk);
        QFETCH(bool, answer);
        QString question;
        EnsureAvailableMemory::s_pressureLevel = level;
        m_game->set("LowMemWarning", mayAsk);
        InstanceQuestions::setCurrent(std::make_unique<LaunchQuestion>([&](bool critical) {
            question = critical ? "critical" : "raised";
            return answer;
        }));
        // The question is filled in while the launch runs, so the run has to come before the
        // comparisons.
        const QString reason = run<EnsureAvailableMemory>();
        QTEST(question, "question");
        QTEST(reason, "reason");
        QTEST(log(), "lines");
    }

    void survivesTheEndOfTheLaunchWhileItAsks()
    {
        EnsureAvailableMemory::s_pressureLevel = [] { return 4; };
        m_game->set("LowMemWarning", true);
        InstanceQuestions::setCurrent(std::make_unique<LaunchQuestion>([this](bool) {
            // Destroys the launch while its step is still waiting for this answer. The step has to
            // notice that after the question returns, even though the answer is yes.
            m_launch.reset();
            return true;
        }));
        // Put together by hand, because run() reads the reason from m_launch at the end, which is
        // null by then.
        m_launch = LaunchTask::create(&m_game->instance());
        m_launch->appendStep(makeShared<EnsureAvailableMemory>(m_launch.get()));
        m_launch->start();
        QVERIFY(!m_launch);
    }

    void namesMissingLibraries()
    {
        // Covers the places a jar can come from. Only "here" exists at first, and it must not be
        // named as missing.
        m_game->add("game",
                    {{"libraries", QJsonArray{library("a:here:1"), library("a:native:1", true), library("a:gone:1")}},
                     {"mainJar", library("a:game:1")},
                     {"jarMods", QJsonArray{library("a:mod:1")}}});
        makeFiles("libraries/a", {"here/1/here-1.jar"});
        QCOMPARE(run<EnsureOfflineLibraries>(), "Required libraries are missing");
        const QString folder = "9   " + QDir("libraries/a").absolutePath();
        // The native library is declared before "gone" but reported last, after the ordinary
        // libraries and the main jar. Only the first four lines are compared.
        QCOMPARE(log().first(4), QStringList({"9 Missing libraries:", folder + "/gone/1/gone-1.jar",
                                              folder + "/game/1/game-1.jar", folder + "/native/1/native-1-n.jar"}));

        // The file of the jar mod is still absent, yet the next run succeeds, so this step does
        // not count jar mods as libraries.
        makeFiles("libraries/a", {"gone/1/gone-1.jar", "game/1/game-1.jar", "native/1/native-1-n.jar"});
        QCOMPARE(run<EnsureOfflineLibraries>(), "");
        QCOMPARE(log(), QStringList());
    }

    void comparesTheJavaVersion_data()
    {
        QTest::addColumn<QString>("version");
        QTest::addColumn<QJsonArray>("majors");
        QTest::addColumn<bool>("ignore");
        QTest::addColumn<int>("memory");
        QTest::addColumn<QString>("reason");
        QTest::addColumn<QStringList>("lines"); // the beginnings of the lines
        const QString incompatible = "Incompatible Java major version";
        // One match in the list is enough: 17.0.1 has the major version 17, which is in {8, 17}.
        QTest::newRow("fits") << "17.0.1" << QJsonArray{8, 17} << false << 2048 << "" << QStringList();
        // An empty list sets no condition, so even an empty version passes.
        QTest::newRow("any") << "" << QJsonArray{} << false << 2048 << "" << QStringList();
        QTest::newRow("too new") << "17.0.1" << QJsonArray{8, 11} << false << 2048 << incompatible
                                 << QStringList{"9 This instance is not compatible with Java version 17.\n",
                                                "9 Java version 8", "9 Java version 11", "9 Go to instance Java"};
        QTest::newRow("ignored") << "17.0.1" << QJsonArray{8} << true << 2048 << ""
                                 << QStringList{"8 Java major version is incompatible."};
        // The test sets a 32-bit Java for these rows. 2048 passes without a line and 2049 is the
        // first value above the limit. It is only logged and does not stop the launch. "1.8.0_1"
        // counts as version 8.
        QTest::newRow("much memory") << "1.8.0_1" << QJsonArray{8} << false << 2049 << ""
                                     << QStringList{"9 Max memory allocation exceeds the supported value.\n"};
    }
    void comparesTheJavaVersion()
    {
        QFETCH(QString, version);
        QFETCH(QJsonArray, majors);
        QFETCH(bool, ignore);
        QFETCH(int, memory);
        QFETCH(QStringList, lines);
        m_game->add("game", {{"compatibleJavaMajors", majors}});
        m_game->set("JavaVersion", version);
        m_game->set("JavaArchitecture", "32");
        m_game->set("IgnoreJavaCompatibility", ignore);
        m_game->set("MaxMemAlloc", memory);
        QTEST(run<VerifyJavaInstall>(), "reason");
        const QStringList written = log();
        // Must come before the loop, which uses the same index for both lists.
        QCOMPARE(written.size(), lines.size());
        for (qsizetype i = 0; i < lines.size(); ++i)
            QVERIFY2(written[i].startsWith(lines[i]), qUtf8Printable(written[i]));
    }

    void putsJarModsIntoTheGame()
    {
        const QString jar = instancePath("minecraft/bin/minecraft.jar");
        makeFiles(instancePath("minecraft"), {"bin/minecraft.jar"});
        m_game->add("game", {{"mainJar", library("a:game:1")}});
        start<ModMinecraftJar>();
        QVERIFY(QFile::exists(jar)); // unchanged, as there are no jar mods

        QJsonObject mod = library("a:mod:1");
        // The hint makes the step take mod-1.jar from the instance's jarmods folder instead of the
        // shared libraries.
        mod["BWR-hint"] = "local";
        m_game->add("mod", {{"jarMods", QJsonArray{mod}}});
        // Names that end with a slash become folders. The current directory is cut off because
        // makeFiles() takes paths relative to its first argument.
        makeFiles(".", {"libraries/a/game/1/", instancePath("jarmods/").remove(QDir::currentPath() + '/')});
        // "a" is in both jars and must come from the mod, "b" only in the game. The signature file
        // must be left out, since it no longer fits a changed jar.
        writeArchive("libraries/a/game/1/game-1.jar", {{"a", "game"}, {"b", "game"}, {"META-INF/X.SF"}});
        writeArchive(instancePath("jarmods/mod-1.jar"), {{"a", "mod"}});
        start<ModMinecraftJar>();
        QVERIFY(m_step->wasSuccessful());
        BWRZip::ArchiveReader reader(jar);
        QVERIFY(reader.collectFiles(true));
        QCOMPARE(reader.getFiles(), QStringList({"a", "b"}));
        QCOMPARE(reader.goToFile("a")->readAll(), "mod");
        // The merged jar exists only for the launch and is deleted when the step is finalized.
        m_step->finalize();
        QVERIFY(!QFile::exists(jar));

        QFile::remove("libraries/a/game/1/game-1.jar");
        QCOMPARE(run<ModMinecraftJar>(), "Failed to create the custom Minecraft jar file.");
        QVERIFY(!QFile::exists(jar));

        // A folder in place of the jar cannot be deleted as a file, which makes the removal of the
        // old jar fail.
        QVERIFY(QDir().mkpath(jar));
        QCOMPARE(run<ModMinecraftJar>(), "Couldn't remove stale jar file: " + jar);
    }

    // A jar mod with nothing but natives adds no file, but the class path still ends with the
    // custom jar, so the step has to make it.
    void makesTheJarForAJarModWithoutAFile()
    {
        m_game->add("game", {{"mainJar", library("a:game:1")}, {"jarMods", QJsonArray{library("a:mod:1", true)}}});
        makeFiles(".", {"libraries/a/game/1/"});
        writeArchive("libraries/a/game/1/game-1.jar", {{"a", "game"}});
        start<ModMinecraftJar>();
        QVERIFY(QFile::exists(m_game->instance().getClassPath().constLast()));
    }

    void extractsNatives_data()
    {
        QTest::addColumn<QString>("javaVersion");
        QTest::addColumn<QStringList>("files");
        // These keep their names with each version. "b.JNILIB" shows that the ending is compared
        // with regard to case.
        const QStringList others = {"META-INF/", "META-INF/MANIFEST.MF", "b.JNILIB"};
        QTest::newRow("Java 8") << "1.8.0_1" << others + QStringList("liba.dylib");
        QTest::newRow("Java 7") << "1.7.0_1" << others + QStringList("liba.jnilib");
        // A version that cannot be read is treated like an old one, so the file is not renamed to
        // .dylib.
        QTest::newRow("unknown") << "?" << others + QStringList("liba.jnilib");
    }
    void extractsNatives()
    {
        QFETCH(QString, javaVersion);
        m_game->set("JavaVersion", javaVersion);
        addNatives({{"META-INF/MANIFEST.MF"}, {"liba.jnilib", "code"}, {"b.JNILIB"}});
        // The folder is deleted in finalize(), so the step is started alone to list the files
        // before that.
        start<ExtractNatives>();
        QVERIFY(m_step->wasSuccessful());
        QTEST(listingOf(instancePath("natives")), "files");
        m_step->finalize();
        QVERIFY(!QFile::exists(instancePath("natives")));
    }

    void removesForeignNatives()
    {
        const QString natives = instancePath("natives");
        // Old natives must go even when the current components bring none.
        m_game->add("plain"); // a component without natives
        makeFiles(instancePath(), {"natives/liba.so", "elsewhere/file"});
        start<ExtractNatives>();
        QVERIFY(m_step->wasSuccessful());
        QVERIFY(!QFileInfo::exists(natives));

        addNatives({{"liba.so"}});
        // The step has to remove the link itself. Following it would delete the file in
        // "elsewhere" or put liba.so there.
        QVERIFY(QFile::link(instancePath("elsewhere"), natives));
        start<ExtractNatives>();
        QCOMPARE(listingOf(natives), QStringList("liba.so"));
        QCOMPARE(listingOf(instancePath("elsewhere")), QStringList("file"));

        const QFile::Permissions permissions = QFile::permissions(instancePath());
        // Without the right to write in the parent folder, "natives" cannot be removed from it.
        QFile::setPermissions(instancePath(), QFile::ReadOwner | QFile::ExeOwner);
        // The administrator is not bound by permissions, so the step runs as an ordinary user. The
        // lambda ends that before the permissions are restored, and they are restored before the
        // comparison, which would leave the function on failure.
        const QString reason = [this] {
            const OrdinaryUser user;
            return run<ExtractNatives>();
        }();
        QFile::setPermissions(instancePath(), permissions);
        QCOMPARE(reason, "Couldn't remove stale native libraries: " + natives);
    }

    void extractsNoNativesElsewhere()
    {
        // The folder of the instances may be a link.
        QVERIFY(QDir().rename("instances", "real") && QFile::link("real", "instances"));
        // The second entry would land beside the natives folder, in the instance's root. The first
        // is harmless and shows that extraction works through the link.
        const QString jar = addNatives({{"liba.so"}, {"../climber"}});
        const QString reason = QString("Couldn't extract native jar '%1' to destination '%2'")
                                   .arg(jar, m_game->instance().getNativePath());
        start<ExtractNatives>();
        QCOMPARE(m_step->failReason(), reason);
        QCOMPARE(log(), QStringList("10 " + reason));
        // What was extracted before the failure stays until finalize() deletes the folder.
        QCOMPARE(listingOf(instancePath("natives")), QStringList("liba.so"));
        QVERIFY(!QFile::exists(instancePath("climber")));
        m_step->finalize();
        QVERIFY(!QFile::exists(instancePath("natives")));

        // A jar that is missing must fail with the same message as one that cannot be extracted.
        QFile::remove(jar);
        QCOMPARE(run<ExtractNatives>(), reason);
    }

    void saysThatTheDiskIsFull()
    {
        // The uid is "jar" because addNatives() adds its own component as "game", and the list
        // refuses a second one with the same uid.
        m_game->add("jar", {{"mainJar", library("a:game:1")}, {"jarMods", QJsonArray{library("a:mod:1", true)}}});
        makeFiles(".", {"libraries/a/game/1/"});
        writeArchive("libraries/a/game/1/game-1.jar", {{"a", "game"}});
        addNatives({{"liba.so", "code of it"}});
        // Comes after the archives are written, as they need room themselves. The native file has
        // content because an empty one would need none.
        const FullDisk full;
        for (const QString& reason : {run<ModMinecraftJar>(), run<ExtractNatives>()})
            QVERIFY2(reason.endsWith("\nFile too large"), qPrintable(reason));
    }

    void describesSystemAndInstance()
    {
        m_game->add("game");
        // The null target stands for a launch that joins no server or world, and the step must
        // cope with it.
        QCOMPARE(run<PrintInstanceInfo>(std::make_shared<AuthSession>(), std::shared_ptr<MinecraftTarget>()), "");
        const QStringList lines = log();
        QCOMPARE(lines[0], "3 ");
        QCOMPARE(lines[1], "3 OS: " + QSysInfo::prettyProductName() + " | " + QSysInfo::kernelType() + " | " +
                               QSysInfo::kernelVersion());
        // The rest of this line and the next depends on the machine, so only the beginnings are
        // compared.
        QVERIFY(lines[2].startsWith("3 CPU: "));
        QVERIFY(lines[3].startsWith("3 Memory pressure level: "));
        // The search for an empty line starts at 1 to skip the one at the top. A missing heading
        // gives -1 and fails the comparison too.
        QVERIFY(lines.indexOf("3 Components:") > lines.indexOf("3 ", 1));
    }

    void reconstructsLegacyAssets()
    {
        m_game->add("net.minecraft", {{"assets", "old"}});
        // Without an index the step only logs the problem and the launch still succeeds.
        QCOMPARE(run<ReconstructAssets>(), "");
        QCOMPARE(log(), QStringList("9 Failed to reconstruct Minecraft assets."));

        // Objects are stored in a folder named after the first two characters of their hash, so
        // "abc" lies in "ab". The content is the path itself, whose 14 characters match the size
        // in the index.
        makeFiles("assets", {"indexes/", "objects/ab/abc"});
        QFile index("assets/indexes/old.json");
        QVERIFY(index.open(QIODevice::WriteOnly));
        index.write("{\"map_to_resources\": true, \"objects\": {\"sound/a.ogg\": {\"hash\": \"abc\", \"size\": 14}}}");
        // Closing writes the buffered text to the disk, where the step reads it.
        index.close();
        QCOMPARE(run<ReconstructAssets>(), "");
        QCOMPARE(log(), QStringList());
        QCOMPARE(contentOf(instancePath("minecraft/resources/sound/a.ogg")), "objects/ab/abc");
    }

private:
    QString instancePath(const QString& name = {}) const { return m_game->instance().instanceRoot() + '/' + name; }
    // Needs a launch, so it may only be called after run() or start(). Each of them makes a new
    // launch, and the log starts empty.
    QStringList log() const { return gameLog(*m_launch); }

    /// Runs a launch with only this step. Returns the reason of its failure.
    template <typename Step, typename... Args>
    QString run(const Args&... args)
    {
        m_launch = LaunchTask::create(&m_game->instance());
        m_launch->appendStep(makeShared<Step>(m_launch.get(), args...));
        runToEnd(*m_launch);
        return m_launch->failReason();
    }

    /// Runs the same step, but stops before the launch ends.
    template <typename Step, typename... Args>
    void start(const Args&... args)
    {
        // The old step points to the old launch, so it has to go before that launch is replaced.
        m_step.reset();
        m_launch = LaunchTask::create(&m_game->instance());
        m_step = std::make_unique<Step>(m_launch.get(), args...);
        // Keeps the launch from hearing that the step has finished, so finalizing is left to the
        // test.
        disconnect(m_step.get(), &Task::finished, m_launch.get(), nullptr);
        m_step->start();
    }

    /// Adds a library with these natives. Returns the path of its jar.
    QString addNatives(const QList<ArchivedEntry>& entries)
    {
        // Uses the uid "game", so a test that calls this must not have added a component with that
        // uid before.
        m_game->add("game", {{"libraries", QJsonArray{library("a:native:1", true)}}});
        makeFiles(".", {"libraries/a/native/1/"});
        const QString jar = QDir("libraries/a/native/1").absoluteFilePath("native-1-n.jar");
        writeArchive(jar, entries);
        return jar;
    }

    std::unique_ptr<TestGame> m_game;
    std::unique_ptr<LaunchTask> m_launch;
    // Members are destroyed in reverse order, so the step goes first and the game last, as in
    // cleanup().
    std::unique_ptr<LaunchStep> m_step;
};

QTEST_MAIN(tst_PrepareSteps)
#include "tst_PrepareSteps.moc"
