// SPDX-License-Identifier: GPL-3.0-or-later
#include "InstanceFolders.h"
#include "core/FileSystem.h"
#include "core/FileTree.h"
#include "instances/InstanceList.h"
#include "instances/InstanceStaging.h"
#include "instances/InstanceTask.h"
#include "kit/FileListing.h"
#include "kit/FullDisk.h"
#include "kit/LogCapture.h"

#include <QSignalSpy>
#include <QTest>
#include <QThreadPool>

/// Writes an instance, and runs until the test ends the task.
class WritingTask : public InstanceTask
{
public:
    // The name is given without version text, and the task can be aborted, so a test can end it
    // through emitSucceeded(), emitFailed() or the abort() of its wrapper.
    explicit WritingTask(const QString& name = "Pack", const QString& group = {})
    {
        setName(InstanceName(name, "1.0"));
        setGroupName(group);
        setAbortable(true);
    }

    using InstanceTask::addObsoleteFiles;
    using InstanceTask::setOverridesExisting;
    using Task::emitFailed;
    using Task::emitSucceeded;

protected:
    // Returns without reporting a result, so the task keeps running until the test ends it.
    // makeFiles() gives each file its own relative path as content; the tests use this to tell
    // which version of a file they see.
    void executeTask() override { makeFiles(stagingFolder(), {"instance.cfg", "minecraft/mods/new"}); }
};

// Each test hands a WritingTask to the list through wrap(), starts the wrapper and mostly ends the
// inner task by hand. The success of the inner task starts the commit, which moves the staging
// folder into place as a new instance or merges it into an existing one. A new instance can be
// ready when emitSucceeded() returns; updates and retries need the event loop, hence the QTRY
// macros.
class tst_InstanceStaging : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_folders = std::make_unique<InstanceFolders>();
        m_list = std::make_unique<InstanceList>(m_folders->settings(), "instances");
        m_list->loadList();
    }
    void cleanup()
    {
        // The list works with the settings of m_folders, so it has to go first.
        m_list.reset();
        m_folders.reset();
    }

    void namesInstances_data()
    {
        QTest::addColumn<QString>("version");
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("folder");
        QTest::newRow("as the source") << ""
                                       << ""
                                       << "Pack"
                                       << "Pack";
        QTest::newRow("with its version") << "1.0"
                                          << ""
                                          << "Pack 1.0"
                                          << "Pack";
        // A version that already contains the name replaces it: "Pack" and "Pack 1.0" give "Pack
        // 1.0", not "Pack Pack 1.0".
        QTest::newRow("with a version that names it") << "Pack 1.0"
                                                      << ""
                                                      << "Pack 1.0"
                                                      << "Pack";
        // A typed name wins over both the source name and the version, for the shown name and for
        // the folder.
        QTest::newRow("as the player") << "1.0"
                                       << "Mine"
                                       << "Mine"
                                       << "Mine";
    }
    void namesInstances()
    {
        QFETCH(QString, version);
        QFETCH(QString, typed);
        InstanceName name("Pack", version);
        name.setModifiedName(typed);
        // QTEST compares with the column of the current row that has the given name.
        QTEST(name.name(), "name");
        QTEST(name.modifiedName(), "folder");
    }

    void putsNewInstancesIntoTheList()
    {
        QStringList selected;
        // The instance is looked up while the signal is being delivered. A request sent before the
        // list knows the instance would be recorded as "not there yet".
        connect(m_list.get(), &InstanceList::instanceSelectRequest, this, [&](const QString& id) {
            selected += m_list->getInstanceById(id) ? id + " in " + m_list->getInstanceGroup(id) : "not there yet";
        });
        for (const char* group : {"A", "B", ""}) {
            auto* task = new WritingTask("My: Pack", group);
            const std::unique_ptr<Task> staging = wrap(task);
            // The staging folder exists as soon as the task is wrapped, before start().
            QCOMPARE(QFileInfo(task->stagingFolder()).path(), m_folders->path(".tmp"));
            QVERIFY(QFileInfo::exists(task->stagingFolder()));
            staging->start();
            // No event loop runs between this and the checks, so a new instance has to be
            // committed within this call.
            task->emitSucceeded();
            QVERIFY(staging->wasSuccessful());
            QVERIFY(!QFileInfo::exists(task->stagingFolder()));
        }
        // The colon becomes a dash in the folder name, and equal names are numbered: the second
        // "My: Pack" gets "(1)", the third "(2)".
        const QStringList ids = {"My- Pack", "My- Pack(1)", "My- Pack(2)"};
        QCOMPARE(m_list->count(), 3);
        QCOMPARE(selected, QStringList({"My- Pack in A", "My- Pack(1) in B", "My- Pack(2) in "}));

        // A second list reads everything from disk, which shows that the groups were saved and not
        // just kept in memory. The empty group is not listed as a group.
        InstanceList again(m_folders->settings(), "instances");
        again.loadList();
        for (const InstanceList* list : {m_list.get(), &again}) {
            QCOMPARE(list->getGroups(), QStringList({"A", "B"}));
            QCOMPARE(list->getInstanceGroup(ids[0]), "A");
            QCOMPARE(list->getInstanceGroup(ids[1]), "B");
            QCOMPARE(list->getInstanceGroup(ids[2]), "");
        }
    }

    void updatesInPlace()
    {
        // The staged instance.cfg replaces this one, but the uuid has to survive the update.
        m_folders->add("old", "uuid=0123\n");
        makeFiles(m_folders->path("old/minecraft"), {"gone", "mods/kept", "mods/new"});
        m_list->loadList();
        m_list->setInstanceGroup("old", "A");
        // Kept to check that the update goes on using the same object, so that pointers to the
        // instance stay valid.
        const BaseInstance* const instance = m_list->at(0);

        // Group "B" must have no effect, since an updated instance stays in the group it has.
        auto* task = new WritingTask("Pack", "B");
        const std::unique_ptr<Task> staging = wrap(task);
        staging->start();
        // Gives the staged file a second name outside the instance. If the update moves or links
        // the file, the count is 2 at the end; a copy would leave this name alone with a count of
        // 1.
        std::filesystem::create_hard_link((task->stagingFolder() + "/minecraft/mods/new").toStdString(), "same file");
        task->setOverridesExisting(true, "old");
        // A link gives one file two names, and a folder has replaced a file.
        QVERIFY(QFile::link(".", m_folders->path("old/minecraft/same")));
        // "gone" is listed twice, once directly and once through the link "same", which leads back
        // to its own folder. The second removal must not make the update fail. "mods" is a folder,
        // so it stays, along with "kept".
        task->addObsoleteFiles({m_folders->path("old/minecraft/gone"), m_folders->path("old/minecraft/same/gone"),
                                m_folders->path("old/minecraft/mods")});
        QSignalSpy committed(task, &InstanceTask::committed);
        QSignalSpy details(staging.get(), &Task::details);
        task->emitSucceeded();
        // The update goes on after the inner task has ended. From here on it can no longer be
        // aborted, and committed() has not been emitted yet.
        QVERIFY(staging->isRunning() && !staging->canAbort());
        QVERIFY(committed.isEmpty());
        QTRY_VERIFY(staging->wasSuccessful());
        QCOMPARE(committed.size(), 1);
        // Two files were staged, but instance.cfg is not counted with the files of the game.
        QCOMPARE(details.last().first(), "1 out of 1 files");
        // Removes only the link, which the listing would show otherwise.
        QVERIFY(QFile::remove(m_folders->path("old/minecraft/same")));
        QCOMPARE(listingOf(m_folders->path("old")), QStringList({"instance.cfg", "minecraft/", "minecraft/mods/",
                                                                 "minecraft/mods/kept", "minecraft/mods/new"}));
        QCOMPARE(contentOf(m_folders->path("old/minecraft/mods/new")), "minecraft/mods/new");
        QCOMPARE(m_folders->open("old")->uuid(), "0123");
        // Staging folders are deleted in the thread pool, perhaps after the success was reported.
        // Without this wait the count could still include the name in the staging folder.
        QVERIFY(QThreadPool::globalInstance()->waitForDone());
        QCOMPARE(FS::hardLinkCount("same file"), 2); // not copied, and the staging folder is deleted
        QCOMPARE(m_list->count(), 1);
        QCOMPARE(m_list->at(0), instance);
        QCOMPARE(m_list->getInstanceGroup("old"), "A");
    }

    /// The player's settings stay, even if they change during the update. Names from the pack change together with its
    /// files, not earlier.
    void tellsOfAnUpdateOnceItIsInPlace()
    {
        // The name contains the version of the pack, so the update is expected to turn "Mine 1.0"
        // into "Mine 1.1".
        m_folders->add("old", "uuid=0123\nname=Mine 1.0\nnotes=mine\nManagedPack=true\nManagedPackVersionName=1.0\n");
        m_list->loadList();
        BaseInstance* const instance = m_list->at(0);
        auto* task = new WritingTask;
        const std::unique_ptr<Task> staging = wrap(task);
        staging->start();
        // Removes the placeholder text that makeFiles() wrote, so that the calls below create real
        // settings in the staging folder.
        QVERIFY(FS::deletePath(task->stagingFolder() + "/instance.cfg"));
        // The name of the staging folder also marks the backups of an update: "new" is set aside
        // as "new.before-<name>".
        const QString name = QFileInfo(task->stagingFolder()).fileName();
        m_folders->open(".tmp/" + name)->setName("Mine 1.1");
        m_folders->open(".tmp/" + name)->setManagedPack("flame", "1", "Pack", "11", "1.1");
        task->setOverridesExisting(true, "old");
        // A folder with a file in it occupies the name that the backup of "new" needs, so the
        // first attempt has to fail.
        makeFiles(m_folders->path("old/minecraft/mods"), {"new", "new.before-" + name + "/in the way"});
        const auto facts = [](const BaseInstance& of) {
            return QStringList({of.name(), of.notes(), of.getManagedPackVersionName(), of.uuid()}).join(", ");
        };
        const LogCapture log;
        task->emitSucceeded();
        // Changes a setting after the update has begun. The note has to survive both the failed
        // attempt and the later success.
        instance->setNotes("changed");
        QTRY_VERIFY(log.contains("Failed to commit instance"));
        QVERIFY(staging->isRunning());
        // After a failed attempt, neither the object in memory nor the file on disk may show the
        // new name or version.
        QCOMPARE(facts(*instance), "Mine 1.0, changed, 1.0, 0123");
        QCOMPARE(facts(*m_folders->open("old")), "Mine 1.0, changed, 1.0, 0123");

        QVERIFY(FS::deletePath(m_folders->path("old/minecraft/mods/new.before-" + name)));
        // Progress is reported during the next attempt, so this changes the notes in the middle of
        // it. The retry comes by itself while QTRY_VERIFY handles events.
        connect(staging.get(), &Task::details, instance, [instance] { instance->setNotes("changed again"); });
        QTRY_VERIFY(staging->wasSuccessful());
        QCOMPARE(facts(*instance), "Mine 1.1, changed again, 1.1, 0123");
        QCOMPARE(facts(*m_folders->open("old")), "Mine 1.1, changed again, 1.1, 0123");
    }

    void updatesAllOrNothing()
    {
        m_folders->add("old");
        makeFiles(m_folders->path("old"), {"minecraft/kept", "minecraft/mods/gone", "minecraft/mods/new"});
        // Both versions would otherwise have the same content. An empty file marks the old one.
        QVERIFY(QFile::resize(m_folders->path("old/minecraft/mods/new"), 0));
        auto* task = new WritingTask;
        const std::unique_ptr<Task> staging = wrap(task);
        staging->start();
        task->setOverridesExisting(true, "old");
        task->addObsoleteFiles({m_folders->path("old/minecraft/mods/gone")});
        // A file that the old version lacks; it has to be gone again after the failed attempt.
        makeFiles(task->stagingFolder(), {"minecraft/added"});
        const QString name = QFileInfo(task->stagingFolder()).fileName();
        const QString obstacle = m_folders->path("old/minecraft/mods/new.before-" + name);
        makeFiles(obstacle, {"x"});
        // Taken after the obstacle was made, so the obstacle is part of the expected listing.
        const QStringList before = listingOf(m_folders->path("old"));
        const LogCapture log;
        task->emitSucceeded();
        QTRY_VERIFY(log.contains("Failed to commit instance"));
        QVERIFY(staging->isRunning());
        QCOMPARE(listingOf(m_folders->path("old")), before);
        QCOMPARE(contentOf(m_folders->path("old/minecraft/mods/new")), "");

        // A file that could not be restored is restored by the next attempt.
        QVERIFY(
            QFile::rename(m_folders->path("old/minecraft/kept"), m_folders->path("old/minecraft/kept.before-" + name)));
        // Imitates an attempt that had set "kept" aside and could not put it back. The record
        // names the instance and the files that have a backup. The next attempt has to restore
        // them before it starts anew, or "kept" would be missing at the end.
        QVERIFY(record(name + ".update", R"({"instance": "old", "old": ["minecraft/kept"]})"));
        QVERIFY(FS::deletePath(obstacle));
        QTRY_VERIFY(staging->wasSuccessful());
        QCOMPARE(listingOf(m_folders->path("old/minecraft")), QStringList({"added", "kept", "mods/", "mods/new"}));
        QCOMPARE(contentOf(m_folders->path("old/minecraft/mods/new")), "minecraft/mods/new");
    }

    void asksToMakeWayForAnUpdate()
    {
        m_folders->add("old");
        // The update has a file called "new" where the player has a folder with a file of their
        // own.
        makeFiles(m_folders->path("old"), {"minecraft/mods/new/mine"});
        auto* task = new WritingTask;
        const std::unique_ptr<Task> staging = wrap(task);
        staging->start();
        task->setOverridesExisting(true, "old");
        QSignalSpy committed(task, &InstanceTask::committed);
        task->emitSucceeded();
        QTRY_VERIFY(staging->isFinished());
        // Waiting would not help here, so the task fails at once, without retries, and the message
        // has the path in the way on a line of its own.
        QVERIFY2(staging->failReason().contains('\n' + m_folders->path("old/minecraft/mods/new") + '\n'),
                 qUtf8Printable(staging->failReason()));
        QVERIFY(committed.isEmpty());
        QTRY_COMPARE(listingOf(m_folders->path(".tmp")), QStringList()); // the next attempt creates the folder again
    }

    /// The task is destroyed when the launcher ends, or when the instance disappears.
    void bringsTheOldVersionBackWhenItGoes()
    {
        m_folders->add("old");
        makeFiles(m_folders->path("old"), {"minecraft/mods/new"});
        QVERIFY(QFile::resize(m_folders->path("old/minecraft/mods/new"), 0));
        const QStringList before = listingOf(m_folders->path("old"));
        // The first round destroys the wrapper right after the commit has begun, when any part of
        // the files may have been changed. The second waits until a new file is in place.
        for (const bool isPlaced : {false, true}) {
            auto* task = new WritingTask;
            std::unique_ptr<Task> staging = wrap(task);
            staging->start();
            task->setOverridesExisting(true, "old");
            makeFiles(task->stagingFolder(), {"minecraft/added"});
            task->emitSucceeded();
            // This loop handles no events, so it can end only because another thread puts the
            // files in place.
            while (isPlaced && !QFile::exists(m_folders->path("old/minecraft/added")))
                QThread::yieldCurrentThread();
            // The check follows directly, so the destructor has to bring the old files back before
            // it returns. Only the deletion of the staging folder may come later.
            staging.reset();
            QCOMPARE(listingOf(m_folders->path("old")), before);
            QCOMPARE(contentOf(m_folders->path("old/minecraft/mods/new")), "");
            QTRY_COMPARE(listingOf(m_folders->path(".tmp")), QStringList());
        }
    }

    void followsTheInstancesToAnotherFolder()
    {
        auto* task = new WritingTask;
        const std::unique_ptr<Task> staging = wrap(task);
        staging->start();
        const auto setting = m_folders->settings()->registerSetting("InstanceDir", "instances");
        // The folder changes between the start and the commit. The instance has to end up in the
        // new folder, although it was staged in the old one.
        QVERIFY(m_list->on_InstFolderChanged(*setting, "others"));
        task->emitSucceeded();
        QTRY_VERIFY(staging->wasSuccessful());
        QCOMPARE(m_list->count(), 1);
        QVERIFY(QFile::exists("others/Pack/minecraft/mods/new"));
        QCOMPARE(listingOf("others/.tmp"), QStringList());
    }

    /// Another running copy of the launcher may use the same instances.
    void tidiesAwayWhatNobodyUses()
    {
        auto* task = new WritingTask;
        const std::unique_ptr<Task> staging = wrap(task);
        staging->start();
        makeFiles(m_folders->path(".tmp"), {"left/x"});
        // Constructing a list is enough to start the tidying, without loadList(). "left" belongs
        // to no task and has to go, while the folder of the running task has to stay.
        const InstanceList other(m_folders->settings(), "instances");
        QVERIFY(QThreadPool::globalInstance()->waitForDone());
        QCOMPARE(QDir(m_folders->path(".tmp")).entryList(QDir::AllEntries | QDir::NoDotAndDotDot),
                 QStringList(QFileInfo(task->stagingFolder()).fileName()));
    }

    void tidiesAwayNothingBehindLinks()
    {
        makeFiles("home", {"photos/me.png"});
        // With ".tmp" as a link, "photos" looks like an abandoned staging folder, yet it belongs
        // to the player.
        QVERIFY(QFile::link(QFileInfo("home").absoluteFilePath(), m_folders->path(".tmp")));
        const InstanceList other(m_folders->settings(), "instances");
        QVERIFY(QThreadPool::globalInstance()->waitForDone());
        QCOMPARE(contentOf("home/photos/me.png"), "photos/me.png");
    }

    /// The launcher was killed during an update: first before the new version was in place, then afterwards.
    void endsUpdatesThatWereBrokenOff()
    {
        // Stands for one start of the launcher: the list begins the tidying when constructed, and
        // the wait lets it finish before the list is destroyed.
        const auto start = [this] {
            const InstanceList list(m_folders->settings(), "instances");
            QThreadPool::globalInstance()->waitForDone();
        };
        m_folders->add("old");
        // "mod.before-left" is the backup of "mod", but a folder with a file in it has taken the
        // place of "mod", so the backup can't be put back at first.
        makeFiles(m_folders->path("old"), {"added", "mod.before-left", "mod/in the way"});
        makeFiles("home", {"letter", "letter.before-left", "photo"});
        const QStringList home = listingOf("home"); // must stay unchanged, as no update wrote these files
        QVERIFY(QFile::link(QFileInfo("home").absoluteFilePath(), m_folders->path("old/link")));
        makeFiles(m_folders->path(".tmp/left"), {"added", "link/letter"});
        QVERIFY(QFile::link(QFileInfo("home/photo").absoluteFilePath(), m_folders->path(".tmp/left/link/photo")));
        // "old" lists files to restore from their backups, "new" lists files to remove. Some
        // entries lead out of the instance: "../../home/letter" goes up from instances/old, and
        // "link" leads to the same folder. Following them would replace or delete files in "home".
        QVERIFY(record("left.update", R"({"instance": "old", "old": ["mod", "../../home/letter"],
                                          "new": ["added", "link/letter", "link/photo"]})"));

        QVERIFY(QDir().rename(m_folders->path("old"), "away")); // as when its disk is missing
        start();
        QVERIFY(QDir().rename("away", m_folders->path("old")));
        // The instance is back, but "mod" is still blocked. The record has to outlast both of
        // these starts, or the third could not restore "mod".
        start();
        QVERIFY(FS::deletePath(m_folders->path("old/mod")));
        start();
        // "added" is removed, "mod" is back under its own name, and no backup is left.
        const QStringList whole = {"instance.cfg", "link -> " + QFileInfo("home").absoluteFilePath(), "mod"};
        QCOMPARE(listingOf(m_folders->path("old")), whole);
        QCOMPARE(listingOf("home"), home);
        QVERIFY(QDir(m_folders->path(".tmp")).isEmpty());

        makeFiles(m_folders->path(), {".tmp/left/x", "old/mod.before-left", "old/gone.before-left"});
        // This record ends in ".cleanup" instead of ".update": the new version is in place, so the
        // backups are deleted, not restored.
        QVERIFY(record("left.cleanup", R"({"instance": "old", "old": ["mod", "gone"]})"));
        start();
        QCOMPARE(listingOf(m_folders->path("old")), whole);
        // This content comes from the backup restored in the first half. The backup made above
        // contains "old/mod.before-left", so a wrong restore would show here.
        QCOMPARE(contentOf(m_folders->path("old/mod")), "mod.before-left");
        QVERIFY(QDir(m_folders->path(".tmp")).isEmpty());
    }

    void waitsForABlockedInstance()
    {
        auto* task = new WritingTask;
        const std::unique_ptr<Task> staging = wrap(task);
        staging->start();
        // Without its staging folder, the first attempt to commit fails.
        QDir().rename(task->stagingFolder(), "away");
        task->emitSucceeded();
        QVERIFY(staging->isRunning());
        // Once the commit has begun, abort() is refused, even while the task only waits for its
        // next attempt.
        QVERIFY(!staging->canAbort() && !staging->abort());
        QDir().rename("away", task->stagingFolder());
        QTRY_VERIFY(staging->wasSuccessful());
        QCOMPARE(m_list->count(), 1);
    }

    void givesUpOnAnInstanceWithoutAPlace()
    {
        auto* task = new WritingTask;
        const std::unique_ptr<Task> staging = wrap(task);
        staging->start();
        task->setOverridesExisting(true, ""); // an empty id would mean the folder of all instances
        task->emitSucceeded();
        // The first attempt had the empty id. The other four look for an instance that doesn't
        // exist.
        task->setOverridesExisting(true, "moved away");
        // Attempts 2 to 4 leave the task running, as the check at the start of the next round
        // shows. The fifth ends it.
        for (int attempt = 2; attempt <= 5; ++attempt) {
            QVERIFY(staging->isRunning());
            // Makes writing fail during the attempt; the error shows up as the last line of the
            // reason.
            const FullDisk full;
            QMetaObject::invokeMethod(staging.get(), "childSucceeded"); // the timer calls this after some seconds
        }
        QCOMPARE(staging->failReason(), "Failed to commit instance, even after multiple retries. It is being blocked "
                                        "by something.\nFile too large");
        // After giving up, the staging folder stays, unlike after an abort or a failed download.
        QVERIFY(QFileInfo::exists(task->stagingFolder()));
        QVERIFY(!QFileInfo::exists(m_folders->path("instance.cfg")));
        QVERIFY(!QFileInfo::exists(m_folders->path("moved away")));
    }

    void leavesNothingOfABrokenOffInstance()
    {
        for (const bool aborts : {true, false}) {
            auto* task = new WritingTask;
            const std::unique_ptr<Task> staging = wrap(task);
            staging->start();
            // Either way the wrapper passes on the outcome of the inner task and deletes the
            // staging folder before the call returns.
            if (aborts)
                QVERIFY(staging->abort());
            else
                task->emitFailed("No network");
            QCOMPARE(staging->failReason(), aborts ? "Aborted" : "No network");
            QCOMPARE(staging->wasAborted(), aborts);
            QVERIFY(!QFileInfo::exists(task->stagingFolder()));
        }
        std::unique_ptr<Task> staging = wrap(new WritingTask);
        staging->start();
        // Nothing reports an end here, so the destructor has to see to the deletion, which may
        // finish a little later.
        staging.reset(); // while it runs
        QTRY_COMPARE(listingOf(m_folders->path(".tmp")), QStringList());
    }

    void failsWithoutAStagingFolder()
    {
        // A file called ".tmp" prevents the folder from being created. Wrapping still returns a
        // task; the failure is reported when it starts.
        makeFiles(m_folders->path(), {".tmp"});
        const std::unique_ptr<Task> staging = wrap(new WritingTask);
        staging->start();
        QCOMPARE(staging->failReason(), "Could not create staging folder");
    }

private:
    // The list takes ownership of the task. Tests may go on using their plain pointer as long as
    // the returned wrapper lives.
    std::unique_ptr<Task> wrap(WritingTask* task)
    {
        return m_list->wrapInstanceTask(std::unique_ptr<InstanceTask>(task));
    }

    /// Writes the record of the files that an update has changed.
    bool record(const QString& name, const char* text) const
    {
        // The folder ".tmp" has to exist already, as open() creates no folders. The file is closed
        // on return, so the text is on disk for the next step.
        QFile file(m_folders->path(".tmp/" + name));
        return file.open(QIODevice::WriteOnly) && file.write(text) > 0;
    }

    std::unique_ptr<InstanceFolders> m_folders;
    std::unique_ptr<InstanceList> m_list;
};

QTEST_GUILESS_MAIN(tst_InstanceStaging)
#include "tst_InstanceStaging.moc"
