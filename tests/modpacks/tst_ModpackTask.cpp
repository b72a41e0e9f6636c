// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/ModpackTask.h"

#include "game/MinecraftInstance.h"
#include "kit/FileListing.h"
#include "kit/ScriptedTask.h"
#include "kit/TemporaryData.h"
#include "modpacks/BlockedMod.h"
#include "tasks/ConcurrentTask.h"

#include <QTest>
#include <QTimer>

namespace {

// Tests the helpers with which a modpack task runs subtasks, asks the player and copies supplied
// files. Installation makes these helpers public and calls a script from createInstance(), so each
// test can use them at the point where a real installation would. The helpers wait in an event
// loop of their own, which is why the tests use timers to end, abort, quit or delete something
// during the wait. Their result tells the script whether it may continue.
class Installation : public ModpackTask
{
public:
    using ModpackTask::ask;
    using ModpackTask::copyBlockedMods;
    using ModpackTask::runJob;
    using ModpackTask::runPart;
    using ModpackTask::runPartAllowingFailure;

    /// Runs in place of the installation, which then ends without an instance.
    std::function<void(Installation&)> m_script;

protected:
    std::unique_ptr<MinecraftInstance> createInstance() override
    {
        const auto script = m_script; // a copy, as the script may delete this object
        script(*this);
        return nullptr;
    }
};

} // namespace

class tst_ModpackTask : public QObject
{
    Q_OBJECT

private slots:
    void endsAsItsPartDoes_data()
    {
        using End = std::function<void(Installation&, ScriptedTask&)>;
        QTest::addColumn<End>("end");
        QTest::addColumn<QString>("reason");
        QTest::newRow("failed") << End([](auto&, auto& part) { part.emitFailed("No internet"); }) << "No internet";
        QTest::newRow("part aborted") << End([](auto&, auto& part) { part.emitAborted(); }) << "Aborted";
        QTest::newRow("aborted") << End([](auto& task, auto&) { QVERIFY(task.abort()); }) << "Aborted";
        // The part has ended, but runPart() has not returned yet, as the timer's function still
        // runs in its event loop. The part refuses to abort by then, and the task must end as
        // aborted all the same.
        QTest::newRow("aborted when the part has just ended") << End([](auto& task, auto& part) {
            part.m_onAbort = [](const Task& part) { return part.isRunning(); };
            part.emitSucceeded();
            QVERIFY(task.abort());
        }) << "Aborted";
    }
    void endsAsItsPartDoes()
    {
        QFETCH(std::function<void(Installation&, ScriptedTask&)>, end);
        Installation task;
        const auto part = makeShared<ScriptedTask>();
        bool mayContinue = true;
        task.m_script = [&](Installation& self) { mayContinue = self.runPart(part); };
        // Set up before start(), which returns only when the task has ended; the timer fires in
        // the event loop in which runPart() waits.
        QTimer::singleShot(0, &task, [&] { end(task, *part); });
        task.start();
        // Starts as true, so this also fails if the script never ran.
        QVERIFY(!mayContinue);
        QTEST(task.failReason(), "reason");
        QCOMPARE(task.wasAborted(), task.failReason() == "Aborted");
    }

    void goesOnWithoutWhatItCanDoWithout()
    {
        for (const bool isAborted : {false, true}) {
            Installation task;
            // Starts as the opposite of what is expected, so a script that did not run would be
            // noticed.
            bool mayContinue = isAborted;
            task.m_script = [&](Installation& self) {
                // The part ends as soon as it is started. Its failure is tolerated, but an abort
                // still stops the installation.
                mayContinue = self.runPartAllowingFailure(makeShared<ScriptedTask>(
                    [&](ScriptedTask& part) { isAborted ? part.emitAborted() : part.emitFailed("No internet"); }));
            };
            task.start();
            QCOMPARE(mayContinue, !isAborted);
        }
    }

    /// A single download reports its own progress, so no files are counted.
    void countsOnlyFiles()
    {
        for (const int files : {1, 2}) {
            Installation task;
            QString details;
            const auto job = makeShared<SequentialTask>("Downloads");
            for (int i = 0; i < files; ++i) {
                job->addTask(makeShared<ScriptedTask>([&](ScriptedTask& file) {
                    file.setProgress(20'000, 100'000);
                    // Read while the file is running and overwritten by the next one. With two
                    // files, the text is therefore from the second, when one is complete.
                    details = task.getDetails();
                    file.emitSucceeded();
                }));
            }
            task.m_script = [&](Installation& self) { QVERIFY(self.runJob(job)); };
            task.start();
            QCOMPARE(details, files == 1 ? "" : "1 out of 2 complete");
            QCOMPARE(task.getTotalProgress(), files == 1 ? 100 : 2); // 100 while the total is unknown
        }
    }

    /// When the launcher ends, all event loops return, but the subtask could still write files.
    void stopsItsPartWhenTheLauncherEnds()
    {
        Installation task;
        const auto part = makeShared<ScriptedTask>();
        bool mayContinue = true;
        task.m_script = [&](Installation& self) {
            // Fires only once runPart() waits, as nothing processes events before that.
            QTimer::singleShot(0, &QCoreApplication::quit);
            mayContinue = self.runPart(part);
        };
        // Started from within exec(), because quit() ends only event loops that are already
        // running.
        QTimer::singleShot(0, &task, &Task::start);
        QCoreApplication::exec();
        QVERIFY(!mayContinue);
        // Nothing in this test ends the part, so it can only have been aborted by runPart().
        QVERIFY(part->wasAborted());
    }

    /// The task may be destroyed at any time, as when the launcher ends.
    void canVanishWhileItWaits()
    {
        for (const bool asks : {false, true}) {
            auto* task = new Installation;
            const auto part = makeShared<ScriptedTask>();
            bool mayContinue = true;
            task->m_script = [&mayContinue, part, asks](Installation& self) {
                // Has no context object, and deletes the task while the script's call on it is
                // still waiting. After that call the script must not touch self again.
                QTimer::singleShot(0, [&self] { delete &self; });
                // The question waits for 10 ms so that the deletion happens meanwhile. Its answer
                // is true, yet ask() must return false, as there is no task left to go on with.
                mayContinue = asks ? self.ask([] { return QTest::qWait(10), true; }) : self.runPart(part);
            };
            task->start();
            QVERIFY(!mayContinue);
        }
    }

    void takesWhatThePlayerSupplies()
    {
        const TemporaryData data;
        makeFiles("downloads", {"a (1).jar", "b.jar", "c.jar"});
        const auto mod = [](const QString& name, const QString& source, const QString& folder = "mods") {
            return BlockedMod{.name = name,
                              .matched = !source.isEmpty(),
                              .localPath = "downloads/" + source,
                              .destinationFolder = folder};
        };
        // The first two can be copied. The third was never matched, the fourth would leave the
        // staging folder, and the source of the fifth does not exist.
        QList<BlockedMod> mods = {mod("a.jar", "a (1).jar"), mod("b.jar", "b.jar"), mod("never found.jar", ""),
                                  mod("away.jar", "c.jar", "../.."), mod("d.jar", "vanished.jar")};
        // The file still gets the name from the list, a.jar instead of a (1).jar, with .disabled
        // appended.
        mods[0].installDisabled = true;
        mods[1].moveFromDownloads = true;
        Installation task;
        // The files therefore arrive in minecraft below the current folder, where the listing
        // looks for them.
        task.setStagingFolder(QDir::currentPath());
        task.m_script = [&](Installation& self) {
            // Mods that cannot be copied do not stop the installation; they are left out, with two
            // warnings for the three of them.
            QVERIFY(self.copyBlockedMods(mods));
            QVERIFY(QFile::exists("downloads/b.jar")); // kept until the instance is complete
        };
        task.start();
        QCOMPARE(listingOf("minecraft"), QStringList({"mods/", "mods/a.jar.disabled", "mods/b.jar"}));
        QCOMPARE(task.warnings().size(), 2);
        // Sent by hand, as no instance is committed here. Only now is b.jar removed from the
        // downloads, while a (1).jar stays because it was not marked to be moved.
        emit task.committed();
        QCOMPARE(listingOf("downloads"), QStringList({"a (1).jar", "c.jar"}));
    }
};

QTEST_GUILESS_MAIN(tst_ModpackTask)
#include "tst_ModpackTask.moc"
