// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "game/MCEditTool.h"
#include "game/Profilers.h"
#include "kit/FakeJava.h"
#include "kit/FileListing.h"
#include "kit/TemporaryData.h"
#include "kit/TestLaunchHost.h"

#include <QSignalSpy>
#include <QTest>

// Checks the external programs that can be attached to a running game, and the world editor,
// without needing a real install. Small shell scripts and fake programs stand in for them inside a
// temporary folder that init() makes anew for every test. The profiler tests put a program under
// "tool", let makeProfiler() point the settings at it, and then follow the two signals with which
// a profiler reports that it is ready or that the launch must end. Files such as "began" and
// "asked", written by the scripts, tell a test how far the other process has come.
class tst_ExternalTools : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        // Comes first, because relative paths such as "settings.cfg" and "tool/visualvm" are meant
        // to lie in this folder.
        m_data = std::make_unique<TemporaryData>();
        m_settings = std::make_unique<INISettingsObject>("settings.cfg");
        // The keys are also the data tags of attachesToTheGame(), which looks its factory up by
        // tag. The factories are made anew with the settings, since registerSettings() receives a
        // plain pointer to an object that lives for one test.
        m_factories = {{"JProfiler", std::make_shared<JProfilerFactory>()},
                       {"VisualVM", std::make_shared<JVisualVMFactory>()},
                       {"Generic", std::make_shared<GenericProfilerFactory>()}};
        for (const auto& factory : std::as_const(m_factories))
            factory->registerSettings(m_settings.get());
    }
    void cleanup()
    {
        m_settings.reset();
        m_data.reset();
    }

    // An empty error means that the path must be accepted. Entries that end with a slash stand for
    // folders, the others for files.
    void checksWhatThePlayerChose_data()
    {
        QTest::addColumn<QString>("tool");
        QTest::addColumn<QStringList>("files");
        QTest::addColumn<QString>("path");
        QTest::addColumn<QString>("error");
        // The tag is built from the input, for example "JProfiler: t/bin/agent.jar in 't'", so a
        // failure shows its case without a look at the table.
        const auto row = [](const char* tool, const QStringList& files, const char* path, const char* error) {
            QTest::addRow("%s: %s in '%s'", tool, qPrintable(files.join(' ')), path) << tool << files << path << error;
        };
        const char* badJProfiler = "Invalid JProfiler install";
        row("JProfiler", {}, "", "Empty path");
        row("JProfiler", {}, "missing", "Path does not exist");
        // JProfiler is chosen by its folder, so a plain file is refused with the same words as a
        // missing path. The next rows show that the launcher program and the agent must both be in
        // "bin".
        row("JProfiler", {"file"}, "file", "Path does not exist");
        row("JProfiler", {"t/bin/agent.jar"}, "t", badJProfiler);
        row("JProfiler", {"t/bin/jprofiler"}, "t", badJProfiler);
        row("JProfiler", {"t/bin/jprofiler", "t/bin/agent.jar"}, "t", "");
        row("JProfiler", {"t/bin/jprofiler.exe", "t/bin/agent.jar"}, "t", "");

        const char* badVisualVM = "Invalid path to VisualVM";
        // VisualVM is chosen by its program file, so the existing folder "visualvm" is refused.
        // The name of the file decides: "visualvm/other" fails although its folder has the right
        // name, and "run/VisualVM" fails because of its capitals.
        row("VisualVM", {}, "", "Empty path");
        row("VisualVM", {}, "visualvm", badVisualVM);
        row("VisualVM", {"visualvm/"}, "visualvm", badVisualVM);
        row("VisualVM", {"run/VisualVM"}, "run/VisualVM", badVisualVM);
        row("VisualVM", {"visualvm/other"}, "visualvm/other", badVisualVM);
        row("VisualVM", {"run/jvisualvm"}, "run/jvisualvm", "");

        const char* badMCEdit = "Path does not seem to be a MCEdit path";
        // The editor is chosen by folder, and one known entry is enough. Its text for an empty
        // path differs from that of the profilers.
        row("mcedit", {}, "", "Path is empty");
        row("mcedit", {}, "missing", "Path does not exist");
        row("mcedit", {"t/"}, "t", badMCEdit);
        row("mcedit", {"t/Contents/"}, "t", "");
        row("mcedit", {"t/mcedit2.exe"}, "t", "");
    }
    void checksWhatThePlayerChose()
    {
        QFETCH(QString, tool);
        QFETCH(QStringList, files);
        QFETCH(QString, path);
        QFETCH(QString, error);
        makeFiles(".", files);
        // With this permission on each file, a refusal such as that of "run/VisualVM" can't be due
        // to a file that isn't executable.
        for (const QString& file : files)
            QFile::setPermissions(file, QFile::permissions(file) | QFile::ExeOwner | QFile::ExeUser);

        // A marker that no check would write. It shows below that an accepted path leaves the
        // caller's text alone instead of clearing it.
        const QString untouched = "as it was";
        QString reported = untouched;
        bool isGood = false;
        if (tool == "mcedit") {
            isGood = MCEditTool::check(path, reported);
        } else {
            BaseProfilerFactory& factory = *m_factories[tool];
            isGood = factory.check(path, &reported);

            // The overload without a path reads it from the settings. Both overloads must agree in
            // result and text, so each profiler row is checked twice.
            m_settings->set(tool == "JProfiler" ? "JProfilerPath" : "JVisualVMPath", path);
            QString ofSetting = untouched;
            QCOMPARE(factory.check(&ofSetting), isGood);
            QCOMPARE(ofSetting, reported);
        }
        QCOMPARE(isGood, error.isEmpty());
        QCOMPARE(reported, isGood ? untouched : error);
    }

    // The search runs when the settings are registered and its result becomes the default value,
    // so each look needs a new settings object in which no path was set.
    void findsAnInstalledVisualVM()
    {
        const QByteArray systemPath = qgetenv("PATH");
        // A failing QCOMPARE returns from the function at once, so the guard is what gives later
        // tests their PATH back in that case too.
        const auto restore = qScopeGuard([&] { qputenv("PATH", systemPath); });
        // The folder doesn't exist yet. This hides any VisualVM of the machine itself, and the
        // first search must therefore find nothing.
        qputenv("PATH", m_data->path("bin").toUtf8());
        const auto found = [] {
            INISettingsObject settings("other.cfg");
            JVisualVMFactory().registerSettings(&settings);
            return settings.get("JVisualVMPath").toString();
        };
        QCOMPARE(found(), "");
        for (const char* name : {"bin/visualvm", "bin/jvisualvm"}) {
            const FakeJava program(name);
            QCOMPARE(found(), m_data->path(name));
        }
    }

    // An empty program means that the profiler starts no process. 4711 is the process id that
    // makeProfiler() gives the game, and the port in JProfiler's message must be the one in its
    // arguments.
    void attachesToTheGame_data()
    {
        QTest::addColumn<QString>("program");
        QTest::addColumn<QStringList>("arguments");
        QTest::addColumn<QString>("message");
        QTest::newRow("JProfiler") << "tool/bin/jpenable" << QStringList{"-d", "4711", "--gui", "-p", "42042"}
                                   << "Listening on port: 42042";
        QTest::newRow("VisualVM") << "tool/visualvm" << QStringList{"--openpid", "4711"} << "VisualVM started";
        QTest::newRow("Generic") << "" << QStringList() << "Started process: 4711";
    }
    void attachesToTheGame()
    {
        QFETCH(QString, program);
        const auto profiler = makeProfiler(QTest::currentDataTag());
        // Both spies exist before profiling begins, so a signal sent from within beginProfiling()
        // is counted too.
        QSignalSpy ready(profiler.get(), &BaseProfiler::readyToLaunch);
        QSignalSpy aborted(profiler.get(), &BaseProfiler::abortLaunch);
        // Filled only in rows that name a program. The program has to be in place before the
        // profiler tries to start it.
        std::optional<FakeJava> attached;
        if (!program.isEmpty())
            attached.emplace(program);

        profiler->beginProfiling(m_launch.get());
        QTRY_COMPARE(ready.size(), 1);
        QTEST(ready[0][0].toString(), "message");
        QTRY_VERIFY(profiler->findChildren<QProcess*>().isEmpty()); // the end of the program changes nothing
        if (attached)
            QTEST(attached->arguments(), "arguments");
        // The program has already ended here, so there is nothing left to stop and no abort may be
        // reported.
        profiler->abortProfiling();
        QVERIFY(aborted.isEmpty());
    }

    // The first script kills its own shell, which counts as a crash. Without a script no file is
    // written and the start itself fails, with a text that comes from the system.
    void endsTheLaunchWithTheProfiler_data()
    {
        QTest::addColumn<QByteArray>("script");
        QTest::addColumn<QString>("reason");
        QTest::newRow("crash") << QByteArray("#!/bin/sh\nkill -9 $$\n") << "Profiler aborted";
        QTest::newRow("no such program") << QByteArray() << "No such file or directory";
    }
    void endsTheLaunchWithTheProfiler()
    {
        QFETCH(QByteArray, script);
        QFETCH(QString, reason);
        if (!script.isEmpty())
            writeProgram("tool/visualvm", script);
        const auto profiler = makeProfiler("VisualVM");
        QSignalSpy aborted(profiler.get(), &BaseProfiler::abortLaunch);
        profiler->beginProfiling(m_launch.get());
        // Waiting for the process object to go, rather than for the signal, lets a second report
        // of the same failure show up in the count.
        QTRY_VERIFY(profiler->findChildren<QProcess*>().isEmpty());
        QCOMPARE(aborted.size(), 1);
        QVERIFY2(aborted[0][0].toString().contains(reason), qPrintable(aborted[0][0].toString()));
    }

    void stopsTheProfiler()
    {
        // The shell's message about the ended process would meet a closed pipe and end the script, so errors are
        // discarded.
        writeProgram("tool/visualvm", "#!/bin/sh\nexec 2>/dev/null\n(trap 'echo >asked; exit 1' TERM; echo >began\n"
                                      "while true; do sleep 0.01; done)\nexit 1\n");
        // The script's trap sits in a subshell, which is a process of its own. "asked" therefore
        // appears only if the request to end reaches the children of the started program as well.
        const auto profiler = makeProfiler("VisualVM");
        QSignalSpy aborted(profiler.get(), &BaseProfiler::abortLaunch);
        profiler->beginProfiling(m_launch.get());
        // "began" is written after the trap is set. Stopping earlier could end the subshell before
        // it is able to leave its mark.
        QTRY_VERIFY(QFile::exists("began"));

        // Called twice on purpose: the repeated call must not lead to a second abortLaunch, as the
        // count below shows.
        profiler->abortProfiling();
        profiler->abortProfiling();
        QTRY_VERIFY(profiler->findChildren<QProcess*>().isEmpty());
        // Needs its own wait, because the subshell may still be writing after the outer shell has
        // ended.
        QTRY_VERIFY(QFile::exists("asked"));
        QCOMPARE(aborted.size(), 1);
        QCOMPARE(aborted[0][0].toString(), "Profiler aborted");
    }

    /// The profiler object is deleted with its launch, but the player may still use the program's window.
    void leavesItsWindowOpen()
    {
        // The script runs until the test removes "began", and writes "ended" only if it gets to
        // its last line.
        writeProgram("tool/visualvm", "#!/bin/sh\necho >began\nwhile [ -e began ]; do sleep 0.01; done\necho >ended\n");
        auto profiler = makeProfiler("VisualVM");
        profiler->beginProfiling(m_launch.get());
        QTRY_VERIFY(QFile::exists("began"));
        // A QProcess kills its program when it is deleted, so this child must outlive the
        // profiler. The QPointer turns null once the object is gone, which has to happen after the
        // program's end and not before.
        const QPointer process = profiler->findChild<QProcess*>();
        profiler.reset();
        QVERIFY(QFile::remove("began"));
        QTRY_VERIFY(!process);
        QVERIFY(QFile::exists("ended"));
    }

    // The editor is created before its path is set, so this also shows that it reads the setting
    // at each call.
    void opensWorldsInTheEditor()
    {
        const MCEditTool editor(m_settings.get());
        QCOMPARE(editor.getProgramPath(), "");
        const QString folder = m_data->path("editor");
        m_settings->set("MCEditPath", folder);
        // No known program is in the folder yet, so the folder itself is returned.
        QCOMPARE(editor.getProgramPath(), folder);

        for (const char* script : {"mcedit.py", "mcedit.sh"}) { // the second script is preferred
            // The script prints its own name, its first argument and the name of its working
            // folder, for example "mcedit.py saves/world editor". In the second pass both scripts
            // exist.
            writeProgram(folder + '/' + script, "#!/bin/sh\necho $(basename $0) $1 $(basename $PWD)\n");
            QProcess process;
            MCEditTool::startApplication(process, editor.getProgramPath(), {"saves/world"}, editor.path());
            QVERIFY(process.waitForFinished());
            QCOMPARE(process.readAll(), QByteArray(script) + " saves/world editor\n");
        }
    }

private:
    // The scripts name their shell in the first line, so the permission to execute is all they
    // need to be started like a program.
    static void writeProgram(const QString& path, const QByteArray& script)
    {
        FS::write(path, script);
        QFile::setPermissions(path, QFile::permissions(path) | QFile::ExeOwner | QFile::ExeUser);
    }

    /// Creates a profiler for a game with the process id 4711.
    std::unique_ptr<BaseProfiler> makeProfiler(const QString& name)
    {
        // JProfiler is given its folder and VisualVM its program file, the two kinds of path that
        // the checks above accept. Callers may add the program before or after, as long as it is
        // there when profiling begins.
        m_settings->set("JProfilerPath", "tool");
        m_settings->set("JVisualVMPath", m_data->path("tool/visualvm"));
        m_launch->setPid(4711);
        // Created without an instance to profile for; the returned pointer is the sole owner.
        return std::unique_ptr<BaseProfiler>(m_factories[name]->createProfiler(nullptr));
    }

    std::unique_ptr<TemporaryData> m_data;
    std::unique_ptr<INISettingsObject> m_settings;
    QMap<QString, std::shared_ptr<BaseProfilerFactory>> m_factories; ///< by name
    TestLaunchHost m_host;
    // Made once and shared by all tests, unlike the members that init() renews. It is declared
    // after the host whose address it receives, so it is destroyed first.
    const std::unique_ptr<LaunchTask> m_launch = LaunchTask::create(&m_host);
};

QTEST_GUILESS_MAIN(tst_ExternalTools)
#include "tst_ExternalTools.moc"
