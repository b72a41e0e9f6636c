// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "core/FileSystemType.h"
#include "core/FileTree.h"
#include "core/INISettingsObject.h"
#include "instances/InstanceCopyPrefs.h"
#include "instances/InstanceCopyTask.h"
#include "instances/NullInstance.h"

#include "kit/FileListing.h"
#include "kit/FullDisk.h"
#include "kit/HeldFile.h"
#include "kit/LogCapture.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

namespace {

using Option = void (InstanceCopyPrefs::*)(bool);

// Starts from the defaults, where everything is copied, and switches the given parts off.
InstanceCopyPrefs without(const QList<Option>& parts)
{
    InstanceCopyPrefs prefs;
    for (const Option part : parts)
        (prefs.*part)(false);
    return prefs;
}

// The counterpart for the ways of linking or cloning, which are off by default and are switched on
// here.
InstanceCopyPrefs with(const QList<Option>& ways)
{
    InstanceCopyPrefs prefs;
    for (const Option way : ways)
        (prefs.*way)(true);
    return prefs;
}

const Option symLinks = &InstanceCopyPrefs::enableUseSymLinks;
const Option hardLinks = &InstanceCopyPrefs::enableUseHardLinks;
const Option recursively = &InstanceCopyPrefs::enableLinkRecursively;
const Option savesApart = &InstanceCopyPrefs::enableDontLinkSaves;

/// An instance whose game runs in a subfolder.
class GameInstance : public NullInstance
{
public:
    explicit GameInstance(const QString& root)
        : NullInstance(nullptr, std::make_unique<INISettingsObject>(root + "/instance.cfg"), root)
    {
    }
    // Differs from the instance's root, so the tests can tell whether the task uses the right one
    // of the two, as for the allowed links.
    QString gameRoot() const override { return instanceRoot() + "/.minecraft"; }
};

} // namespace

// Runs the real copy task from a small source instance into a staging folder and checks the files,
// settings, signals and errors that result. Each test starts from the same four files. Some tests
// hold a file open to stop the copy at a known point, so that they can interfere while it works.
class tst_InstanceCopy : public QObject
{
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> m_folder;
    // Its folder is called "Old", which is also the id that a linked copy notes for its source.
    QString m_source;
    QString m_staging;

    // Makes the copy big enough to be watched, disturbed or aborted while it runs.
    void addManyFiles() const
    {
        QStringList files;
        for (int file = 0; file < 1000; ++file)
            files << QString(".minecraft/config/%1").arg(file);
        makeFiles(m_source, files);
    }

    // Returns the task without starting it, so a test can connect its spies first. The task must
    // take what it needs from the source in its constructor, as the source dies when this returns.
    std::unique_ptr<InstanceCopyTask> makeTask(const InstanceCopyPrefs& prefs) const
    {
        GameInstance source(m_source); // deleted before the task starts
        auto task = std::make_unique<InstanceCopyTask>(&source, prefs);
        task->setModifiedName("New");
        task->setIconKey("grass");
        task->setStagingFolder(m_staging);
        return task;
    }

    /// Runs a copy task. Returns the reason of its failure, or an empty text.
    QString copy(const InstanceCopyPrefs& prefs) const
    {
        const auto task = makeTask(prefs);
        QSignalSpy finished(task.get(), &Task::finished);
        task->start();
        // wait() runs the event loop that the task needs, and notices only signals that arrive
        // meanwhile. The limit of 60 seconds turns a task that hangs into a failed test.
        return finished.wait(60'000) ? task->failReason() : "It never ended";
    }

    /// The staged files, without those that the task writes itself. Links show "source" in place of its path.
    QStringList copiedFiles() const
    {
        QStringList listing = listingOf(m_staging).replaceInStrings(m_source, "source");
        // Lines for real folders end with a slash and are dropped. A linked folder is shown with
        // its target instead and stays in the list.
        listing.removeIf([](const QString& line) {
            return line.endsWith('/') || line == "instance.cfg" || line == "allowed_symlinks.txt";
        });
        return listing;
    }

private slots:
    void init()
    {
        m_folder = std::make_unique<QTemporaryDir>();
        m_source = m_folder->filePath("Old");
        m_staging = m_folder->filePath("staging");
        QDir().mkpath(m_staging);
        makeFiles(m_source,
                  {"pack.json", ".minecraft/options.txt", ".minecraft/saves/world/level.dat", ".minecraft/mods/a.jar"});
    }

    void namesWhatStaysOut()
    {
        InstanceCopyPrefs prefs;
        QVERIFY(prefs.allTrue());
        QCOMPARE(prefs.getSelectedFiltersAsRegex(), "");
        // Additional names are left out even when no part is switched off. The optional dot lets
        // the pattern fit both ".minecraft" and "minecraft".
        QCOMPARE(prefs.getSelectedFiltersAsRegex({"logs"}), "[.]?minecraft/logs");

        prefs = without({&InstanceCopyPrefs::enableCopySaves, &InstanceCopyPrefs::enableCopyGameOptions,
                         &InstanceCopyPrefs::enableCopyResourcePacks, &InstanceCopyPrefs::enableCopyShaderPacks,
                         &InstanceCopyPrefs::enableCopyServers, &InstanceCopyPrefs::enableCopyMods,
                         &InstanceCopyPrefs::enableCopyScreenshots});
        // Seven switches give twelve names, since some of them cover several files or folders;
        // "logs" comes from the argument and stands last.
        const QStringList names = {"saves",       "options.txt", "resourcepacks",   "texturepacks",
                                   "shaderpacks", "servers.dat", "servers.dat_old", "server-resource-packs",
                                   "coremods",    "mods",        "config",          "screenshots",
                                   "logs"};
        QCOMPARE(prefs.getSelectedFiltersAsRegex({"logs"}), "[.]?minecraft/" + names.join("|[.]?minecraft/"));
        // The play time is no file and adds no name, but switching it off must still count as a
        // deviation from a full copy.
        QVERIFY(!without({&InstanceCopyPrefs::enableKeepPlaytime}).allTrue());
    }

    void takesTheFilesInTheChosenWay_data()
    {
        QTest::addColumn<InstanceCopyPrefs>("prefs");
        QTest::addColumn<QStringList>("files");
        const QString options = ".minecraft/options.txt";
        const QString mod = ".minecraft/mods/a.jar";
        const QString world = ".minecraft/saves/world/level.dat";
        const QString pack = "pack.json";
        const auto linked = [](const QString& path) { return path + " -> source/" + path; };

        QTest::newRow("copies") << InstanceCopyPrefs() << QStringList{mod, options, world, pack};
        QTest::newRow("without mods and worlds")
            << without({&InstanceCopyPrefs::enableCopyMods, &InstanceCopyPrefs::enableCopySaves})
            << QStringList{options, pack};
        // Without recursion only the top entries are linked, so the whole game folder is a single
        // link.
        QTest::newRow("links") << with({symLinks}) << QStringList{linked(".minecraft"), linked(pack)};
        QTest::newRow("links to each file")
            << with({symLinks, recursively}) << QStringList{linked(mod), linked(options), linked(world), linked(pack)};
        // The world is listed without a target, so it is a real copy, and playing in the new
        // instance leaves the old world alone.
        QTest::newRow("links, but worlds of its own") << with({symLinks, recursively, savesApart})
                                                      << QStringList{linked(mod), linked(options), world, linked(pack)};
    }
    void takesTheFilesInTheChosenWay()
    {
        QFETCH(InstanceCopyPrefs, prefs);
        QFETCH(QStringList, files);
        QCOMPARE(copy(prefs), "");
        QCOMPARE(copiedFiles(), files);
    }

    void sharesFilesOnlyWhenAskedTo()
    {
        const QString mod = m_staging + "/.minecraft/mods/a.jar";
        // Without recursion the option has no effect: the copy succeeds, but a link count of 1
        // means that the file is shared with nobody.
        QCOMPARE(copy(with({hardLinks})), ""); // hard links need recursion
        QCOMPARE(FS::hardLinkCount(mod), 1);

        // The staging folder must be empty again, as the task fails on a file that already exists.
        FS::deleteContents(m_staging);
        QCOMPARE(copy(with({hardLinks, recursively, savesApart})), "");
        // The source and the copy are now two names of one file. The world is kept apart and has
        // just one name.
        QCOMPARE(FS::hardLinkCount(mod), 2);
        QCOMPARE(FS::hardLinkCount(m_staging + "/.minecraft/saves/world/level.dat"), 1);
    }

    void copiesWorldsApartOnlyWhereThereAreSome()
    {
        const QString saves = m_source + "/.minecraft/saves";
        // Having no worlds is no error, even when they are to be copied separately.
        FS::deletePath(saves);
        QCOMPARE(copy(with({symLinks, recursively, savesApart})), "");

        FS::deleteContents(m_staging);
        // The target's name of 300 characters is longer than common file systems allow, so looking
        // it up gives an error other than "not found". The task must report it and not take it for
        // a source without worlds.
        QVERIFY(QFile::link(QString(300, 'x'), saves)); // a link that the system cannot follow
        QCOMPARE(copy(with({symLinks, recursively, savesApart})), "Instance folder copy failed.\nFile name too long");
    }

    void copiesWhatTheSourceLinks()
    {
        // The source itself was copied with links.
        QVERIFY(QFile::rename(m_source + "/.minecraft", m_folder->filePath("original")));
        QVERIFY(QFile::link(m_folder->filePath("original"), m_source + "/.minecraft"));
        // The source notes that it depends on "original". The copy gets real files, so this note
        // must not be carried over.
        GameInstance(m_source).addLinkedInstanceId("original");

        // The filter must also work behind the linked game folder: the mod is missing in the copy,
        // and what is left are files, not links.
        QCOMPARE(copy(without({&InstanceCopyPrefs::enableCopyMods})), "");
        QCOMPARE(copiedFiles(),
                 QStringList({".minecraft/options.txt", ".minecraft/saves/world/level.dat", "pack.json"}));
        QCOMPARE(GameInstance(m_staging).getLinkedInstances(), QStringList());
    }

    void isAnInstanceOfItsOwn_data()
    {
        QTest::addColumn<InstanceCopyPrefs>("prefs");
        QTest::addColumn<QString>("notes");
        QTest::addColumn<int>("playTime");
        QTest::addColumn<QStringList>("linkedInstances");
        const QStringList none;
        QTest::newRow("copy") << InstanceCopyPrefs() << "Mine" << 70 << none;
        QTest::newRow("without play time") << without({&InstanceCopyPrefs::enableKeepPlaytime}) << "Mine" << 0 << none;
        // A linked copy starts without notes and play time. It records the source by its folder
        // "Old", not by its name "Old name", so that the dependency is known.
        QTest::newRow("links") << with({symLinks}) << "" << 0 << QStringList("Old");
        // Hard links need no such record, as the files live on when the source is deleted.
        QTest::newRow("hard links") << with({hardLinks, recursively}) << "" << 0 << none;
    }
    void isAnInstanceOfItsOwn()
    {
        QFETCH(InstanceCopyPrefs, prefs);
        GameInstance source(m_source);
        source.setName("Old name");
        source.setNotes("Mine");
        source.settings()->set("totalTimePlayed", 70);
        source.registerShortcut({"Old", m_source, ShortcutTarget::Desktop});
        // Taken after the source's own changes, so the comparison at the end shows whether the
        // copying wrote to the source, which matters most when files are shared.
        const QString settings = contentOf(m_source + "/instance.cfg");

        QCOMPARE(copy(prefs), "");
        const GameInstance made(m_staging);
        QCOMPARE(made.name(), "New");
        QCOMPARE(made.iconKey(), "grass");
        QVERIFY(made.uuid() != source.uuid());
        QVERIFY(made.shortcuts().isEmpty());
        QTEST(made.notes(), "notes");
        QTEST(int(made.totalTimePlayed()), "playTime");
        QTEST(made.getLinkedInstances(), "linkedInstances");
        QCOMPARE(contentOf(m_source + "/instance.cfg"), settings);
    }

    void letsTheGameFollowItsLinks()
    {
        const QString gameRoot = m_source + "/.minecraft\n";
        const QString allowed = m_staging + "/allowed_symlinks.txt";
        QCOMPARE(copy(with({symLinks})), "");
        QCOMPARE(contentOf(allowed), gameRoot);

        FS::deleteContents(m_staging);
        // The test file contains its own name without a line break. The task must add one before
        // its own line, or the two entries would run together.
        makeFiles(m_source, {"allowed_symlinks.txt"});
        QCOMPARE(copy(with({symLinks})), "");
        QCOMPARE(contentOf(allowed), "allowed_symlinks.txt\n" + gameRoot);
        // Though other files are linked, this one must be a copy: writing through a link would
        // change the source's list.
        QCOMPARE(contentOf(m_source + "/allowed_symlinks.txt"), "allowed_symlinks.txt");
    }

    void tellsHowFarItIs()
    {
        addManyFiles();
        const auto task = makeTask({});
        QSignalSpy progress(task.get(), &Task::progress);
        QSignalSpy succeeded(task.get(), &Task::succeeded);
        task->start();
        // The status names the source, which still has the default name, and not the new instance.
        QCOMPARE(task->getStatus(), "Copying instance Unnamed Instance");
        QVERIFY(succeeded.wait(60'000));
        QCOMPARE(progress.first(), QVariantList({0, 0})); // while the task counts the files
        // The total is known once the counting is done, before the first file is finished. It
        // covers the 1000 added files and the others in the source.
        QVERIFY(progress.contains(QVariantList({0, 1005})));
        QCOMPARE(progress.last(), QVariantList({1005, 1005}));
        QVERIFY(progress.size() < 500); // not emitted for each file
    }

    void failsWhenAFileDoes()
    {
        // A file that is already there is not overwritten but ends the copy with an error, for
        // copies as well as for links.
        makeFiles(m_staging, {"pack.json"});
        QCOMPARE(copy({}), "Instance folder copy failed.\nFile exists");
        const LogCapture log;
        QCOMPARE(copy(with({symLinks})), "Instance folder copy failed.\nFile exists");
        QVERIFY(log.contains("Link Failed!"));

        FS::deleteContents(m_staging);
        {
            const FullDisk full; // room for links, but not for the settings
            QCOMPARE(copy(with({symLinks})), "Instance folder copy failed.\nFile too large");
            // Emptied again, so that the second copy fails for want of room and not because of the
            // links from the first.
            FS::deleteContents(m_staging);
            QCOMPARE(copy({}), "Instance folder copy failed.\nFile too large");
        }

        // The error can only be seen where cloning is impossible. This check stands last, as
        // skipping leaves the test.
        if (FS::canClone(m_source, m_staging))
            QSKIP("This file system can clone");
        QCOMPARE(copy(with({&InstanceCopyPrefs::enableUseClone})),
                 "Instance folder copy failed.\nOperation not supported");
    }

    void leavesOutWhatTheGameDeletes_data()
    {
        QTest::addColumn<QString>("deleted");
        QTest::addColumn<QString>("reason");
        // When a part of the source vanishes, the copy goes on without it and succeeds. When the
        // whole source vanishes, it must fail.
        QTest::newRow("a folder") << "/.minecraft/config"
                                  << "";
        QTest::newRow("the instance") << ""
                                      << "Instance folder copy failed.\nNo such file or directory";
    }
    void leavesOutWhatTheGameDeletes()
    {
        QFETCH(QString, deleted);
        addManyFiles();
        const auto task = makeTask({});
        QSignalSpy finished(task.get(), &Task::finished);
        {
            const HeldFile file(m_source + "/.minecraft/config/500");
            task->start();
            // The folder is moved only when the task waits for the held file, so the loss happens
            // in the middle of the copy on every run. Leaving the block releases the file.
            QTRY_VERIFY(file.isAwaited());
            QVERIFY(QFile::rename(m_source + deleted, m_folder->filePath("trash")));
        }
        QVERIFY(finished.wait(60'000));
        QTEST(task->failReason(), "reason");
    }

    void writesNothingAfterItsEnd()
    {
        addManyFiles();
        auto task = makeTask({});
        // Aborting is possible only while the task runs: before the start and after the end it is
        // refused.
        QVERIFY(!task->canAbort());
        QVERIFY(!task->abort());
        QSignalSpy failed(task.get(), &Task::failed);
        // Deletes the folder as soon as the failure is announced. A thread that still wrote
        // afterwards would make it reappear, which the check below would find.
        connect(task.get(), &Task::failed, [this] { FS::deletePath(m_staging); });
        task->start();
        QVERIFY(task->canAbort());
        QVERIFY(task->abort());
        QVERIFY(failed.wait(60'000));
        QVERIFY(!task->canAbort());
        QCOMPARE(task->failReason(), "Instance folder copy has been aborted.");
        QVERIFY(!QFileInfo::exists(m_staging));

        // The folder may be deleted right after the task, as the task's destructor waits for nothing.
        QVERIFY(QDir().mkdir(m_staging));
        task = makeTask({});
        QThreadPool* const threads = QThreadPool::globalInstance();
        // Waits for threads from before, so the count of 1 below can only be this task's own
        // thread.
        QVERIFY(threads->waitForDone());
        {
            const HeldFile file(m_source + "/pack.json");
            task->start();
            QTRY_VERIFY(file.isAwaited());
            // The thread is stuck at the held file while its task is destroyed. That it is still
            // active shows that the destructor did not wait for it.
            task.reset();
            QCOMPARE(threads->activeThreadCount(), 1);
            QVERIFY(FS::deletePath(m_staging));
        }
        // The file is released now and the thread runs to its end. It must notice that the task is
        // gone and not create the deleted folder again.
        QVERIFY(threads->waitForDone());
        QVERIFY(!QFileInfo::exists(m_staging));
    }
};

QTEST_GUILESS_MAIN(tst_InstanceCopy)
#include "tst_InstanceCopy.moc"
