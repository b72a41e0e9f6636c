// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "core/SysInfo.h"
#include "game/AutoInstallJava.h"
#include "game/CheckJava.h"
#include "game/CheckSteps.h"
#include "game/MinecraftLoadAndCheck.h"
#include "java/JavaInstallList.h"
#include "java/JavaInstallTasks.h"
#include "kit/FakeJava.h"
#include "kit/FileListing.h"
#include "kit/HttpServer.h"
#include "kit/MetadataTree.h"
#include "kit/TestArchive.h"
#include "kit/TestGame.h"
#include "kit/TestLaunchHost.h"
#include "launch/CommandSteps.h"
#include "meta/Version.h"
#include "tasks/RunToEnd.h"

#include <QTest>

namespace {

// The metadata package from which AutoInstallJava takes the runtimes it can download. Its versions
// are named after the major version, such as "java21".
const QString package = "net.minecraft.java";

// Builds what a FakeJava prints when CheckJava asks it about itself. The vendor is a fixed "V",
// which returns in the expected log.
QByteArray properties(const char* version, const char* architecture = "x86_64")
{
    return QByteArray("java.vendor=V\njava.version=") + version + "\nos.arch=" + architecture + "\n";
}

} // namespace

/// Tests the steps of a launch that choose and check its Java. Each step runs in its own launch.
class tst_JavaSteps : public QObject
{
    Q_OBJECT

private slots:
    // Both automatic settings start switched on, and tests that need less turn them off. The
    // services get a plain pointer to the Java list, which m_javas continues to own.
    void init()
    {
        m_game = std::make_unique<TestGame>();
        m_server = std::make_unique<HttpServer>();
        m_game->set("AutomaticJavaSwitch", true);
        m_game->set("AutomaticJavaDownload", true);
        m_game->set("NumberOfConcurrentTasks", 4);
        m_javas = std::make_unique<JavaInstallList>(nullptr, true);
        m_game->services().m_javalist = m_javas.get();
    }

    void cleanup()
    {
        // The launch was made for the game's instance, so it has to go before the game does.
        m_launch.reset();
        m_game.reset();
    }

    void asksAJavaOnce()
    {
        const FakeJava java("java17", properties("17.0.2"));
        m_game->set("JavaPath", "./java17");
        const QString path = "3 Java path is:\n  " + java.path();
        const QString facts = "3 Java is version 17.0.2, using 64 (x86_64) architecture, from V";

        QCOMPARE(run<CheckJava>(), "");
        // The number before a line is its log level. The first launch starts Java and says so, the
        // second takes the stored facts and prints the same result without "Checking".
        QCOMPARE(log(), path + "\n3 Checking Java version...\n" + facts);
        QCOMPARE(run<CheckJava>(), "");
        QCOMPARE(log(), path + '\n' + facts);

        // Runs a launch and tells whether it had to start Java, judged by the line "Checking" in
        // its log.
        const auto asksAgain = [&] { return run<CheckJava>().isEmpty() && log().contains("Checking"); };
        // A single missing fact is enough to ask again. The answer is stored, so the launch after
        // that is quiet.
        own("JavaVendor", "");
        QVERIFY(asksAgain());
        QVERIFY(!asksAgain());
        // Gives a file one fixed time of change. QFile can set it only on an open file, and
        // ReadWrite leaves the content as it is.
        const auto setTime = [](const QString& path) {
            QFile file(path);
            return file.open(QIODevice::ReadWrite) &&
                   file.setFileTime(QDateTime(QDate(2024, 1, 31), {}), QFileDevice::FileModificationTime);
        };
        QVERIFY(setTime(java.path()));
        QVERIFY(asksAgain());

        const FakeJava newer("java21", properties("21"));
        // Both programs now have the same time of change, so the time alone cannot tell them apart
        // once the link is switched.
        QVERIFY(setTime(newer.path()));
        m_game->set("JavaPath", "./java");
        QVERIFY(QFile::link("java17", "java"));
        QVERIFY(asksAgain());
        // The path in the settings stays "./java" and only the target of the link changes. The
        // facts about java17 must not be used for java21.
        QVERIFY(QFile::remove("java") && QFile::link("java21", "java"));
        QVERIFY(asksAgain());
        QVERIFY(!asksAgain());
    }

    /// The facts about the Java of every game are also saved in the global settings.
    void keepsFactsOfOtherGamesApart()
    {
        const FakeJava java("java21", properties("21", "aarch64"));
        own("OverrideJavaLocation", true);
        own("JavaPath", java.path());
        m_game->set("JavaRealArchitecture", "aarch64");
        QCOMPARE(run<CheckJava>(), "");
        // Stands for another game that has saved its own facts in the global settings.
        m_game->set("JavaRealArchitecture", "x86_64");
        // Two rounds, because the first could still be right and yet store the other game's value,
        // which the second would then read.
        for (int launch = 0; launch < 2; ++launch) {
            QCOMPARE(run<CheckJava>(), "");
            QCOMPARE(own("JavaRealArchitecture"), "aarch64");
        }
        // log() covers just the last launch. It must know its facts without starting Java again.
        QVERIFY(!log().contains("Checking"));
    }

    void reportsBadJava_data()
    {
        QTest::addColumn<QByteArray>("output");
        QTest::addColumn<int>("exitCode");
        QTest::addColumn<QString>("reason");
        QTest::addColumn<QString>("lines");
        // Java ran and ended normally, so the launch goes on with a warning. The output is
        // repeated line by line, including the empty line in the middle.
        QTest::newRow("says nothing useful")
            << QByteArray("a\n\nb") << 0 << ""
            << "9 Java checker returned some invalid data we don't understand:\n8 a\n8 \n8 b\n3 \n"
               "Minecraft might not start properly.";
        QTest::newRow("fails") << QByteArray() << 1 << "Could not start java!"
                               << "9 Could not start java:\n9 \n3 \nCheck your Java settings.";
    }
    void reportsBadJava()
    {
        QFETCH(QByteArray, output);
        QFETCH(int, exitCode);
        // The FakeJava object is gone after this statement, but its file stays and can still be
        // started by the launch.
        m_game->set("JavaPath", FakeJava("bad", output, exitCode).path());
        QTEST(run<CheckJava>(), "reason");
        // Skips the first three lines: the heading of the path, the path itself and "Checking Java
        // version...".
        QTEST(log().section('\n', 3), "lines");
        // A bad answer must leave no signature, even in the row where the launch succeeds.
        QCOMPARE(own("JavaSignature"), "");
    }

    void missesJava()
    {
        const QString missing = "8 The Java binary \"./gone\" couldn't be found. ";
        m_game->set("JavaPath", "./gone");
        QCOMPARE(run<CheckJava>(), "Java path is not valid.");
        QCOMPARE(log(), missing + "Please set up Java in the settings.");
        // The same missing path, now set in the instance. The message has to lead the player to
        // the place where the path can be fixed.
        own("OverrideJavaLocation", true);
        own("JavaPath", "./gone");
        QCOMPARE(run<CheckJava>(), "Java path is not valid.");
        QCOMPARE(log(), missing + "Please fix the Java path override in the instance's settings or disable it.");
    }

    void choosesOnlyWhenAsked_data()
    {
        QTest::addColumn<bool>("automatic");
        QTest::addColumn<bool>("overridden");
        QTest::addColumn<QString>("path");
        QTest::addColumn<bool>("chooses");
        // Without the automatic choice, even a path that leads nowhere stays as the player set it.
        QTest::newRow("the player chooses") << false << true << "gone" << false;
        QTest::newRow("the instance has its own") << true << true << "./own" << false;
        // "sh" has no folder in front, so it is searched for among the programs of the system and
        // counts as present.
        QTest::newRow("its own is that of the system") << true << true << "sh" << false;
        QTest::newRow("its own is gone") << true << true << "./gone" << true;
        // A folder of this name lies in the current directory, but only a program of the system
        // would count, so the launcher has to choose.
        QTest::newRow("that of the system is gone, whose name a folder has")
            << true << true << "java-of-system" << true;
        // The file exists, but the instance does not override the location, so the path is not the
        // instance's own choice.
        QTest::newRow("the path is the global one") << true << false << "./own" << true;
    }
    void choosesOnlyWhenAsked()
    {
        QFETCH(bool, automatic);
        QFETCH(bool, overridden);
        QFETCH(QString, path);
        QFETCH(bool, chooses);
        // The file x exists only to create the folder java-of-system. The other file is the
        // runtime that the game names, already installed.
        makeFiles(".", {"java-of-system/x", "java/jre/bin/java"});
        const FakeJava ownJava("own");
        m_game->add("net.minecraft", {{"compatibleJavaName", "jre"}});
        m_game->set("AutomaticJavaSwitch", automatic);
        own("OverrideJavaLocation", overridden);
        own("JavaPath", path);

        const QString managed = m_game->path("java/jre/bin/java");
        QCOMPARE(run<AutoInstallJava>(), "");
        QCOMPARE(own("JavaPath"), chooses ? managed : path);
        QCOMPARE(own("AutomaticJava"), chooses ? "true" : "false");
        // When nothing is chosen, the step must be silent.
        QCOMPARE(log(), chooses ? "3 Compatible Java found at: " + managed + '.' : "");
    }

    void choosesAgainForAnotherGameOrJava_data()
    {
        QTest::addColumn<bool>("isChosenByPlayer");
        QTest::addColumn<int>("wanted");
        QTest::addColumn<QString>("update"); ///< the version to which the system updates the Java that was chosen
        QTest::addColumn<QString>("java");
        QTest::addColumn<bool>("starts");
        // The launcher chose Java 17 for the old game, so it may replace that choice by Java 21.
        QTest::newRow("the launcher chose") << false << 21 << "" << "java/21/bin/java" << true;
        // The player's choice stays although it does not fit, and the check after it then stops
        // the launch.
        QTest::newRow("the player chose") << true << 21 << "" << "java/17/bin/java" << false;
        QTest::newRow("it fits the new game, too") << false << 17 << "" << "java/17/bin/java" << true;
        // Nothing fits Java 8, so the choice of the launcher is dropped for the global path. That
        // is Java 11, which does not fit either.
        QTest::newRow("none fits") << false << 8 << "" << "default" << false;
        // Here 0 also switches on IgnoreJavaCompatibility. The Java chosen before stays, as there
        // is no need to go back to the default.
        QTest::newRow("none fits, but any will do") << false << 0 << "" << "java/17/bin/java" << true;
        // The file at java/17 now reports 25, so the other Java 17, at java/17b, must be found.
        QTest::newRow("updated") << false << 17 << "25" << "java/17b/bin/java" << true;
        QTest::newRow("updated, and no longer starts") << false << 17 << "broken" << "java/17b/bin/java" << true;
        QTest::newRow("updated, but the player chose") << true << 17 << "25" << "java/17/bin/java" << false;
    }
    void choosesAgainForAnotherGameOrJava()
    {
        QFETCH(const bool, isChosenByPlayer);
        QFETCH(const int, wanted);
        QFETCH(const QString, update);
        QFETCH(const QString, java);
        QFETCH(const bool, starts);
        const FakeJava old("java/17/bin/java", properties("17"));
        const FakeJava other("java/17b/bin/java", properties("17"));
        const FakeJava newer("java/21/bin/java", properties("21"));
        const FakeJava byDefault("default", properties("11"));
        m_game->set("JavaPath", m_game->path("default"));
        m_game->set("AutomaticJavaDownload", false);
        // Plays a launch of a game that needs this major version: choose a Java, ask it for its
        // facts, then verify them. The old component is removed first so that it is replaced and
        // not added twice.
        const auto launch = [this](int major) {
            m_game->components().remove("net.minecraft");
            m_game->add("net.minecraft", {{"compatibleJavaMajors", QJsonArray{major}}});
            LaunchTask& task = prepare<AutoInstallJava>();
            task.appendStep(makeShared<CheckJava>(&task));
            task.appendStep(makeShared<VerifyJavaInstall>(&task));
            runToEnd(task);
            return task.wasSuccessful();
        };
        QVERIFY(launch(17));
        // Both java/17 and java/17b fit, and the first is taken.
        QCOMPARE(own("JavaPath"), old.path());
        if (isChosenByPlayer)
            own("AutomaticJava", false);
        own("IgnoreJavaCompatibility", wanted == 0);
        // The object lives for this line only, but the file it writes stays in place of the old
        // Java. For "broken" the comparison is true and becomes exit code 1.
        if (!update.isEmpty())
            const FakeJava updated(old.path(), properties(qPrintable(update)), update == "broken");

        QCOMPARE(launch(wanted), starts);
        QCOMPARE(own("JavaPath"), m_game->path(java));
    }

    /// The command changes the game's version, as pack installers do. Only the next launch uses the new version.
    void followsACommandThatChangesTheGame()
    {
        MetadataTree tree;
        tree.add("net.minecraft", "1", {{"compatibleJavaMajors", QJsonArray{17}}});
        tree.add("net.minecraft", "2", {{"compatibleJavaMajors", QJsonArray{21}}});
        m_game->set("MetaURLOverride", tree.serve(*m_server).toString());
        m_game->set("AutomaticJavaDownload", false);
        const FakeJava old("java/17/bin/java", properties("17"));
        const FakeJava newer("java/21/bin/java", properties("21"));
        PackProfile& components = m_game->components();
        components.setComponentVersion("net.minecraft", "1", true);
        // The command edits the file on the disk, so the components have to be written before it
        // runs.
        components.saveNow();
        // Changes version 1 to version 2 in the file of the components. In the second launch there
        // is nothing left to replace.
        FS::write("update", "sed -i 's/\"version\": \"1\"/\"version\": \"2\"/' '" +
                                components.componentsFilePath().toUtf8() + "'");
        m_game->set("PreLaunchCommand", "sh \"" + m_game->path("update") + '"');

        for (const auto& [version, java] : {std::pair("1", old.path()), {"2", newer.path()}}) {
            m_launch = LaunchTask::create(&m_game->instance());
            LaunchTask* const launch = m_launch.get();
            // A step that waits for the player's consent would stop the test, so the launch is
            // told to go on each time.
            connect(launch, &LaunchTask::requestProgress, launch, &LaunchTask::proceed);
            const auto load = makeShared<MinecraftLoadAndCheck>(&m_game->instance(), Net::Mode::Online);
            launch->appendStep(makeShared<TaskStepWrapper>(launch, load));
            launch->appendStep(makeShared<AutoInstallJava>(launch));
            launch->appendStep(makeShared<CheckJava>(launch));
            launch->appendStep(makeShared<VerifyJavaInstall>(launch));
            // The command runs after the Java has been chosen and verified. The first launch must
            // therefore still end with version 1 and Java 17, and the second loads version 2 and
            // takes Java 21.
            launch->appendStep(makeShared<PreLaunchCommand>(launch));
            runToEnd(*launch);
            QCOMPARE(launch->failReason(), "");
            QCOMPARE(components.getComponentVersion("net.minecraft"), version);
            QCOMPARE(own("JavaPath"), java);
        }
    }

    void refusesNamesThatLeadElsewhere_data()
    {
        QTest::addColumn<QString>("name");
        // Simply joined to the java folder, "" and "." would give java itself, ".." and "../jre"
        // would leave it, and "jre/x" would go a level deeper. A backslash is refused as well.
        for (const char* name : {"", ".", "..", "jre/x", "../jre", "a\\b"})
            QTest::newRow(name) << name;
    }
    void refusesNamesThatLeadElsewhere()
    {
        QFETCH(QString, name);
        // Puts a program at the places to which such names would lead, so that a step that
        // followed them would find one and fail the test.
        makeFiles(".", {"bin/java", "java/bin/java", "java/jre/x/bin/java", "jre/bin/java"});
        m_game->add("net.minecraft", {{"compatibleJavaName", name}, {"compatibleJavaMajors", QJsonArray{17}}});
        QCOMPARE(run<AutoInstallJava>(), "");
        // Refusing a name does not stop the launch. It warns and chooses no path.
        QVERIFY(log().startsWith("8 Your meta information is out of date"));
        QCOMPARE(own("JavaPath"), "");
    }

    void takesTheFirstFittingJava()
    {
        m_game->set("AutomaticJavaDownload", false);
        m_game->add("net.minecraft", {{"compatibleJavaMajors", QJsonArray{21, 17}}});
        const FakeJava old("java/a/bin/java", properties("11"));
        QCOMPARE(run<AutoInstallJava>(), "");
        QCOMPARE(log(), "8 No compatible Java version was found. Using the default one.");

        const FakeJava newest("java/b/bin/java", properties("21"));
        const FakeJava fitting("java/c/bin/java", properties("17", "i386"));
        QCOMPARE(run<AutoInstallJava>(), "");
        // Java 17 is taken although the game lists 21 first and java/b comes before java/c, so
        // neither of these orders decides.
        QCOMPARE(own("JavaPath"), fitting.path());
        QVERIFY(log().startsWith("3 The automatic Java mechanism detected a 32-bit installation of Java."));

        // Overwrites the Java that was just chosen. It no longer fits, so the step has to notice
        // the change and move on to Java 21.
        const FakeJava updated("java/c/bin/java", properties("25"));
        QCOMPARE(run<AutoInstallJava>(), "");
        QCOMPARE(own("JavaPath"), newest.path());
    }

    void downloadsJava_data()
    {
        QTest::addColumn<QList<int>>("majors");
        QTest::addColumn<QString>("type");
        QTest::addColumn<QByteArray>("archive");
        QTest::addColumn<QString>("reason");
        QTest::addColumn<QString>("line");
        // The archive has a top folder, jdk, which must not appear in the result: the program ends
        // up at java/jre/bin/java.
        const QByteArray good = archiveOf({{"jdk/bin/java", "x"}});
        const QString found = "3 Compatible Java found at: ";
        QTest::newRow("first major") << QList<int>{21} << "archive" << good << "" << found;
        // Each major before 21 fails in its own way, as set up in offerJava: another name,
        // metadata that cannot be loaded, another system. The search has to go on to 21.
        QTest::newRow("others have none, or cannot be loaded")
            << QList<int>{8, 16, 17, 21} << "archive" << good << "" << found;
        QTest::newRow("none has it") << QList<int>{8, 17} << "archive" << good << ""
                                     << "8 No compatible version of Java was found. Using the default one.";
        QTest::newRow("no major") << QList<int>{} << "archive" << good << ""
                                  << "8 No compatible version of Java was found. Using the default one.";
        // Once the runtime has been found, a failed installation ends the launch with its reason.
        // The step does not go on to the next major, 25.
        QTest::newRow("no archive") << QList<int>{21, 25} << "archive" << QByteArray("x")
                                    << "Unable to open supplied zip file."
                                    << "";
        QTest::newRow("no Java in it") << QList<int>{21, 25} << "archive" << archiveOf({{"jdk/readme", "x"}})
                                       << "Failed to find Java binary path"
                                       << "";
        QTest::newRow("unknown type") << QList<int>{21, 25} << "torrent" << good
                                      << "Could not determine Java download type!"
                                      << "";
    }
    void downloadsJava()
    {
        QFETCH(QList<int>, majors);
        QFETCH(QString, type);
        QFETCH(QByteArray, archive);
        QFETCH(QString, reason);
        QFETCH(QString, line);
        offerJava(majors, type);
        m_server->on("/jdk.zip", Answer(archive));
        // java/jre/half stands for an installation that was never completed, and java/other for a
        // different runtime.
        makeFiles("java", {"jre/half", "other/bin/java"});

        const QString fault = run<AutoInstallJava>();
        // The launch must fail exactly when the row gives a reason. contains() accepts the empty
        // reason of a row that succeeds.
        QVERIFY2(fault.isEmpty() == reason.isEmpty() && fault.contains(reason), qPrintable(fault));
        QVERIFY2(log().contains(line), qPrintable(log()));
        const bool installed = line.startsWith('3');
        QCOMPARE(own("JavaPath"), installed ? m_game->path("java/jre/bin/java") : "");
        // The incomplete folder is replaced only by a successful installation. If that fails, what
        // was there stays.
        QCOMPARE(QFileInfo::exists("java/jre/half"), !installed);
        QVERIFY(QFileInfo::exists("java/other/bin/java"));
    }

    void prefersTheRuntimeThatTheGameNames()
    {
        offerJava({17, 21}, "archive");
        m_server->on("/jdk.zip", Answer(archiveOf({{"jdk/bin/java", "x"}})));
        // This Java 17 would do, but the game names the runtime "jre", so that one is downloaded
        // instead.
        const FakeJava fitting("java/a/bin/java", properties("17"));
        QCOMPARE(run<AutoInstallJava>(), "");
        QCOMPARE(own("JavaPath"), m_game->path("java/jre/bin/java"));
    }

    void replacesARuntimeThatDoesNotStart()
    {
        offerJava({21}, "archive");
        m_server->on("/jdk.zip", Answer(archiveOf({{"jdk/bin/java", "x"}})));
        const QString path = FakeJava("java/jre/bin/java", {}, 1).path();
        // Writes a working Java to the path of the broken one, as another launch would that
        // finishes first.
        const auto replace = [path] { const FakeJava byAnotherLaunch(path, properties("21")); };
        // Runs once, after the first reply, while the step is still busy. The step has to look at
        // the folder again before it installs.
        connect(m_game->services().network(), &QNetworkAccessManager::finished, this, replace,
                Qt::SingleShotConnection);
        QCOMPARE(run<AutoInstallJava>(), "");
        // The file is still the one from the other launch. The download would have left just "x".
        QVERIFY(FS::read(path).contains("java.version=21"));

        const FakeJava brokenAgain(path, {}, 1);
        // Withdraws the earlier choice, so that the step searches again and finds the broken
        // runtime. This time nobody repairs it and the download replaces it.
        own("OverrideJavaLocation", false);
        QCOMPARE(run<AutoInstallJava>(), "");
        QCOMPARE(FS::read(path), "x");
    }

    void takesWhatIsThereWithoutANetwork_data()
    {
        QTest::addColumn<Net::Mode>("mode");
        QTest::addColumn<bool>("isChosen");
        QTest::newRow("online") << Net::Mode::Online << false;
        QTest::newRow("offline, where only the player would look") << Net::Mode::Offline << true;
    }
    void takesWhatIsThereWithoutANetwork()
    {
        QFETCH(const Net::Mode, mode);
        QFETCH(const bool, isChosen);
        m_game->add("net.minecraft", {{"compatibleJavaName", "jre"}, {"compatibleJavaMajors", QJsonArray{16, 17}}});
        m_game->set("MetaURLOverride", HttpServer::refusingUrl().toString());
        const FakeJava old("java/old/bin/java", properties("11"));
        const QString fault = run<AutoInstallJava>(mode);
        // The message names every major that would do, joined as "16/17", and carries the reason
        // of the network error.
        QVERIFY2(fault.startsWith("This game needs Java 16/17, which is not on this computer and could not be") &&
                     fault.contains("refused"),
                 qPrintable(fault));
        QCOMPARE(log(), "10 The launch failed: " + fault);

        // With this setting, the launch accepts any Java.
        m_game->set("IgnoreJavaCompatibility", true);
        QCOMPARE(run<AutoInstallJava>(mode), "");
        // The launch goes on with the player's Java, so the path must not be marked as chosen by
        // the launcher.
        QCOMPARE(own("AutomaticJava"), "false");
        m_game->set("IgnoreJavaCompatibility", false);

        // In the first row the Java lies in the launcher's own folder. In the second, it is at a
        // place known only through the global path, which the step has to consider as well.
        const FakeJava fitting(isChosen ? "chosen/java" : "java/a/bin/java", properties("17"));
        if (isChosen)
            m_game->set("JavaPath", fitting.path());
        QCOMPARE(run<AutoInstallJava>(mode), "");
        QCOMPARE(own("JavaPath"), fitting.path());
    }

    /// The network may never answer.
    void asksNobodyOffline()
    {
        offerJava({17, 21}, "archive");
        m_server->on("/jdk.zip", Answer(archiveOf({{"jdk/bin/java", "x"}})));
        const FakeJava fitting("java/a/bin/java", properties("17"));
        QCOMPARE(run<AutoInstallJava>(Net::Mode::Offline), "");
        QCOMPARE(own("JavaPath"), fitting.path());
        // A fitting Java is on the disk, so offline the step must not even ask for metadata,
        // although the game names a runtime that it could download.
        QCOMPARE(m_server->requests().size(), 0);

        // With nothing that fits left, the step does use the network in offline mode, since the
        // game could not start otherwise.
        QVERIFY(QFile::remove(fitting.path()));
        QCOMPARE(run<AutoInstallJava>(Net::Mode::Offline), "");
        QCOMPARE(own("JavaPath"), m_game->path("java/jre/bin/java"));
    }

    void tellsCommandsWhichJavaItIs()
    {
        makeFiles(".", {"java/jre/bin/java"});
        QFile::setPermissions("java/jre/bin/java", QFile::ReadOwner | QFile::ExeOwner);
        m_game->add("net.minecraft", {{"compatibleJavaName", "jre"}});
        // The command belongs to the same launch that chooses the Java, so INST_JAVA must be
        // worked out when the command runs and not when the launch is created.
        m_game->set("PreLaunchCommand", R"(sh -c "echo It is $INST_JAVA")");
        LaunchTask& launch = prepare<AutoInstallJava>();
        launch.appendStep(makeShared<PreLaunchCommand>(&launch));
        runToEnd(launch);
        QVERIFY2(log().contains("\n0 It is " + m_game->path("java/jre/bin/java")), qPrintable(log()));
    }

    void sharesAnInstallation()
    {
        offerJava({21}, "archive");
        m_server->on("/jdk.zip", Answer(archiveOf({{"jdk/bin/java", "x"}})));
        prepare<AutoInstallJava>().start();
        // Moving the launch out of m_launch keeps it alive, as the next prepare() replaces what
        // m_launch holds.
        const auto first = std::move(m_launch);
        prepare<AutoInstallJava>().start();
        const auto aborted = std::move(m_launch);
        Task::Ptr byHand;
        // Waits for the reply with the archive, at which point the launches share one
        // installation. One of them is then aborted and an installation by hand joins in. Checking
        // byHand makes this happen once.
        connect(m_game->services().network(), &QNetworkAccessManager::finished, aborted.get(), [&](auto* reply) {
            if (reply->url().path() != "/jdk.zip" || byHand)
                return;
            aborted->abort();
            const auto version = m_game->services().metadataIndex()->get(package, "java21");
            // The last runtime of java21 is "jre" in offerJava, so this installs the same runtime
            // into the same folder.
            byHand = Java::installTask(version->data()->runtimes.last(), "java/jre");
            byHand->start();
        });
        QCOMPARE(run<AutoInstallJava>(), "");
        // The third launch has ended, but the others may need some more turns of the event loop.
        QTRY_VERIFY(first->wasSuccessful() && byHand->wasSuccessful());
        QCOMPARE(aborted->failReason(), "Aborted");
        // One download served all of them, and aborting one launch did not stop it for the rest.
        QCOMPARE(m_server->hits("/jdk.zip"), 1);
    }

    void abortsASearch()
    {
        m_game->set("AutomaticJavaDownload", false);
        m_game->add("net.minecraft", {{"compatibleJavaMajors", QJsonArray{17}}});
        const FakeJava java("java/a/bin/java", properties("17"));
        prepare<AutoInstallJava>().start();
        // Aborts before the event loop has run, so the search of the shared list is still under
        // way.
        QVERIFY(m_launch->abort());
        QCOMPARE(m_launch->failReason(), "Aborted");
        // The list finishes loading for whoever needs it next, but the aborted launch must not
        // store a path.
        QTRY_VERIFY(m_javas->isLoaded());
        QCOMPARE(own("JavaPath"), "");
        QCOMPARE(run<AutoInstallJava>(), "");
        QCOMPARE(own("JavaPath"), java.path());
    }

    void abortsADownload()
    {
        offerJava({21}, "archive");
        m_server->on("/jdk.zip", Answer::never());
        prepare<AutoInstallJava>().start();
        // Waits until the server has the request, so that the abort hits a running download and
        // not an earlier step.
        QTRY_COMPARE(m_server->hits("/jdk.zip"), 1);
        QVERIFY(m_launch->abort());
        QTRY_VERIFY(m_launch->isFinished());
        QCOMPARE(m_launch->failReason(), "Aborted");
        // An aborted download must leave no folder behind that could pass for a runtime.
        QVERIFY(!QFileInfo::exists("java/jre"));
    }

private:
    // Makes a launch with this one step, to which callers can append more before they start it.
    // Options such as the network mode go to the step's constructor after the launch. The result
    // belongs to m_launch, so the next call destroys it and the reference ends there.
    template <typename Step, typename... Options>
    LaunchTask& prepare(Options... options)
    {
        m_launch = LaunchTask::create(&m_game->instance());
        connect(m_launch.get(), &LaunchTask::requestProgress, m_launch.get(), &LaunchTask::proceed);
        m_launch->appendStep(makeShared<Step>(m_launch.get(), options...));
        return *m_launch;
    }

    /// Returns the error message of the launch. Empty when it has succeeded.
    template <typename Step, typename... Options>
    QString run(Options... options)
    {
        runToEnd(prepare<Step>(options...));
        return m_launch->failReason();
    }

    // Covers the launch prepared last, with the log level in front of each entry.
    QString log() { return gameLog(*m_launch).join('\n'); }
    void own(const QString& id, const QVariant& value) { m_game->instance().settings()->set(id, value); }
    // Reads settings as text, so a switch compares with "true" or "false" and an unset path with
    // "".
    QString own(const QString& id) { return m_game->instance().settings()->get(id).toString(); }

    /// Makes the game require the runtime "jre", which exists for Java 21. The metadata of Java 16 cannot be loaded.
    void offerJava(const QList<int>& majors, const QString& downloadType)
    {
        // The runtimes share one address, so a test cannot tell from the download which was taken.
        // Only name and system decide whether one fits.
        const auto runtime = [&](const QString& name, const QString& system) {
            return QJsonObject{{"name", name},
                               {"runtimeOS", system},
                               {"downloadType", downloadType},
                               {"url", m_server->url("/jdk.zip").toString()}};
        };
        const QString machine = SysInfo::getSupportedJavaArchitecture();
        MetadataTree tree;
        // The name differs from "jre" just in its case, which must not count as a match.
        tree.add(package, "java8", {{"runtimes", QJsonArray{runtime("JRE", machine)}}});
        tree.add(package, "java16");
        tree.add(package, "java17", {{"runtimes", QJsonArray{runtime("jre", "mac-os-x64")}}});
        // "jre" has to stay last, as sharesAnInstallation takes the last runtime of this version.
        tree.add(package, "java21", {{"runtimes", QJsonArray{runtime("other", machine), runtime("jre", machine)}}});
        m_game->set("MetaURLOverride", tree.serve(*m_server).toString());
        // Java 16 is part of the tree, but its own file answers with an error, so the step meets
        // it and cannot load it.
        m_server->on("/meta/" + package.toUtf8() + "/java16.json", Answer(404));

        QJsonArray numbers;
        for (const int major : majors)
            numbers.append(major);
        m_game->add("net.minecraft", {{"compatibleJavaName", "jre"}, {"compatibleJavaMajors", numbers}});
    }

    std::unique_ptr<TestGame> m_game;
    std::unique_ptr<HttpServer> m_server;
    // Owns the list to which the game's services merely point. It is replaced in init, after the
    // old game is gone.
    std::unique_ptr<JavaInstallList> m_javas;
    std::unique_ptr<LaunchTask> m_launch;
};

QTEST_GUILESS_MAIN(tst_JavaSteps)
#include "tst_JavaSteps.moc"
