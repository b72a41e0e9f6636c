// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileTree.h"
#include "core/INISettingsObject.h"
#include "instances/NullInstance.h"
#include "kit/FileListing.h"
#include "kit/OrdinaryUser.h"
#include "kit/TemporaryData.h"
#include "kit/TestArchive.h"
#include "kit/TestWorld.h"
#include "resources/WorldList.h"

#include <QAbstractItemModelTester>
#include <QMimeData>
#include <QSignalSpy>
#include <QTest>
#include <QThreadPool>
#include <QUrl>

// Checks the list model for the worlds in a "saves" folder: what its cells show, how it follows
// the disk, and how worlds are deleted, dropped and installed. update() reads the folder at once,
// while startWatching() scans in the background and reports through modelReset, so those tests
// need a running event loop and wait with QTRY_ macros or signal spies. Installing goes through a
// task that the list creates but does not start. Rows follow the folder names and not the names
// shown.
class tst_WorldList : public QObject
{
    Q_OBJECT

private:
    std::unique_ptr<TemporaryData> m_data;

    static QStringList names(const WorldList& list)
    {
        QStringList names;
        for (int row = 0; row < list.rowCount(); row++)
            names << list.index(row, 0).data().toString();
        return names;
    }

private slots:
    void init() { m_data = std::make_unique<TemporaryData>(); }
    void cleanup() { m_data.reset(); }

    void showsWhatIsKnownOfEachWorld()
    {
        makeWorld("instance/saves/b", "Second");
        FS::write("instance/saves/b/icon.png", "x");
        makeWorld("elsewhere", "Linked");
        QVERIFY(QFile::link(m_data->path("elsewhere"), "instance/saves/C"));
        makeWorld("instance/saves/A", "First");
        QVERIFY(FS::create_link("instance/saves/A", "copy").setUseHardLinks(true)());
        // None of these may get a row: a folder without "level.dat", a plain file and an archive.
        makeFiles("instance/saves", {"no world/file", "a file"});
        writeArchive("instance/saves/archive.zip", {{"level.dat", levelDat({})}});

        auto instance = std::make_unique<NullInstance>(
            nullptr, std::make_unique<INISettingsObject>("instance/instance.cfg"), m_data->path("instance"));
        WorldList list("instance/saves", instance.get());
        // The list outlives its instance here and must not use it any more.
        instance.reset();
        // The tester stays attached during update() and checks that the model announces its
        // changes properly.
        const QAbstractItemModelTester tester(&list);
        QCOMPARE(list.rowCount(), 0);
        QVERIFY(list.update());
        // The folders are A, b and C, so the order ignores case. Otherwise C would come before b.
        QCOMPARE(names(list), QStringList({"First", "Second", "Linked"}));

        const auto cell = [&list](int row, int column, int role = Qt::DisplayRole) {
            return list.index(row, column).data(role);
        };
        const QDateTime played = QDateTime::fromSecsSinceEpoch(1'600'000'000);
        QCOMPARE(cell(1, WorldList::GameModeColumn), "Creative");
        QCOMPARE(cell(1, WorldList::LastPlayedColumn, WorldList::SortRole), played);
        QCOMPARE(cell(1, 0, WorldList::FolderPathRole), m_data->path("instance/saves/b"));
        QCOMPARE(cell(1, 0, WorldList::SeedRole), 42);
        QCOMPARE(cell(1, 0, WorldList::IconFileRole), m_data->path("instance/saves/b/icon.png"));
        QVERIFY(cell(0, 0, WorldList::IconFileRole).isNull());
        QVERIFY(cell(0, 0, 261).isNull());
        QCOMPARE(static_cast<World*>(cell(1, 0, WorldList::WorldPointerRole).value<void*>())->name(), "Second");

        QCOMPARE(cell(0, WorldList::InfoColumn), "\nThis world is hard linked elsewhere.");
        QCOMPARE(cell(1, WorldList::InfoColumn), "");
        QCOMPARE(cell(1, WorldList::InfoColumn, Qt::ToolTipRole), "b");
        QCOMPARE(cell(2, WorldList::InfoColumn), "This world is symbolically linked from elsewhere.");
        QVERIFY(cell(2, WorldList::InfoColumn, Qt::ToolTipRole).toString().endsWith(m_data->path("elsewhere")));
        QCOMPARE(list.headerData(WorldList::SizeColumn, Qt::Horizontal), "Size");

        QVERIFY(FS::deletePath("instance/saves"));
        // A folder that cannot be read makes update() fail but does not empty the list.
        QVERIFY(!list.update());
        QCOMPARE(list.rowCount(), 3);
    }

    void countsSizes()
    {
        makeWorld("saves/World", "World");
        FS::write("saves/World/.hidden/file", QByteArray(500, 'x'));
        makeFiles(".", {"elsewhere/file", "archive.zip", "archive.ZIP"});
        QVERIFY(QFile::link(m_data->path("elsewhere"), "saves/World/linked"));
        const qint64 size = 1500 + QFileInfo("saves/World/level.dat").size();

        WorldList list("saves", nullptr);
        QVERIFY(list.update());
        const QModelIndex cell = list.index(0, WorldList::SizeColumn);
        // Sizes are counted in the background. Right after update() the size is still 0, and the
        // true one arrives once the event loop runs.
        QCOMPARE(cell.data(WorldList::SizeRole), 0);
        QTRY_COMPARE(cell.data(WorldList::SortRole), size);
        QCOMPARE(cell.data(), QLocale().formattedDataSize(size, 2, QLocale::DataSizeIecFormat));

        // The 11 bytes are the file's own name, which makeFiles() writes as content. Paths that
        // are no world give -1.
        QCOMPARE(calculateWorldSize(QFileInfo("archive.zip")), 11);
        QCOMPARE(calculateWorldSize(QFileInfo("archive.ZIP")), -1);
        QCOMPARE(calculateWorldSize(QFileInfo("missing")), -1);
        // A count that is aborted at once gives 0 and not the -1 of a failure.
        QCOMPARE(calculateWorldSize(QFileInfo("saves/World"), [] { return true; }), 0);
    }

    void waitsForAnUpdateOfItsInstance()
    {
        NullInstance game(nullptr, std::make_unique<INISettingsObject>("instance.cfg"), ".");
        WorldList list("saves", &game);
        WorldList other("saves", nullptr);
        for (WorldList* each : {&list, &other}) {
            QSignalSpy resets(each, &WorldList::modelReset);
            each->startWatching();
            // Waiting for the first scan of each list makes sure that the new world below is found
            // as a later change.
            QVERIFY(resets.wait());
        }
        game.setBeingUpdated(true);
        makeWorld("saves/First", "First");
        // The second list has no instance and serves as proof that the change was noticed by now.
        // Only then does the empty first list show that it really holds back.
        QTRY_COMPARE(names(other), QStringList("First"));
        QCOMPARE(names(list), QStringList());
        // Nothing changes on the disk here, so the end of the update itself must lead to a new
        // scan.
        game.setBeingUpdated(false);
        QTRY_COMPARE(names(list), QStringList("First"));
    }

    void followsWorldsThatAreStillBeingCopied()
    {
        WorldList list("saves", nullptr);
        // The constructor has created the folder, as nothing else did so before.
        QVERIFY(QFileInfo("saves").isDir());
        makeWorld("saves/First", "First");
        list.startWatching();
        QTRY_COMPARE(names(list), QStringList("First"));

        QSignalSpy resets(&list, &WorldList::modelReset);
        makeFiles("saves", {"Second/region/file"});
        QTRY_VERIFY(resets.count() >= 2); // the list now waits for further changes
        const QByteArray data = levelDat({{"LevelName", "Second"}});
        QFile file("saves/Second/level.dat");
        // Without Unbuffered, the first 20 bytes could stay in memory until close(), and the list
        // would never meet a half-written file.
        QVERIFY(file.open(QIODevice::WriteOnly | QIODevice::Unbuffered));
        // Only a reset after the partial write may count. It proves that the list scanned the
        // incomplete file and left the world out.
        resets.clear();
        file.write(data.first(20));
        QTRY_VERIFY(!resets.isEmpty());
        QCOMPARE(names(list), QStringList("First"));
        file.write(data.sliced(20));
        file.close();
        QTRY_COMPARE(names(list), QStringList({"First", "Second"}));

        QVERIFY(FS::deletePath("saves/First"));
        QTRY_COMPARE(names(list), QStringList("Second"));
        list.stopWatching();
    }

    void forgetsWorldsThatAreDeletedDuringAScan()
    {
        makeWorld("saves/World", "World");
        WorldList list("saves", nullptr);
        QVERIFY(list.update());
        // This starts a scan in the thread pool. waitForDone() runs no event loop in this thread,
        // so the result is still undelivered when the world is deleted.
        list.startWatching();
        list.stopWatching();
        QThreadPool::globalInstance()->waitForDone(); // the world was found, but the list has not been told yet
        qputenv("XDG_DATA_HOME", m_data->path("home").toUtf8());
        const bool isDeleted = list.deleteWorld(0);
        qunsetenv("XDG_DATA_HOME");
        QVERIFY(isDeleted);
        QSignalSpy resets(&list, &WorldList::modelReset);
        // The outdated result arrives now and must not bring the deleted world back.
        QVERIFY(resets.wait());
        QCOMPARE(list.rowCount(), 0);
    }

    void keepsTheRowsOfWorldsThatStay()
    {
        if (::geteuid() != 0)
            QSKIP("Only root can make what others cannot delete");
        QDir().mkdir("saves");
        for (const QString folder : {".", "saves"})
            QVERIFY(QFile::setPermissions(folder, QFile::Permissions(0x7777)));
        // This world is made before OrdinaryUser takes effect and the others after it, so only
        // this one cannot be deleted later.
        makeWorld("saves/2", "protected");
        const QStringList files = listingOf("saves");
        const OrdinaryUser user;
        for (const QString name : {"1", "3", "4"})
            makeWorld("saves/" + name, name.toStdString());

        WorldList list("saves", nullptr);
        QVERIFY(list.update());
        QSignalSpy changes(&list, &WorldList::changed);
        qputenv("XDG_DATA_HOME", "/dev/null/x"); // there can be no trash here
        // The rows are 1, protected, 3 and 4, and both limits are included. Rows 0 to 2 lose 1 and
        // 3, but the protected world stays, so the result is false. World 4 has then moved up to
        // row 1, where the next call deletes it.
        const bool areDeleted = list.deleteWorlds(0, 2);
        const bool isDeleted = list.deleteWorld(1);
        qunsetenv("XDG_DATA_HOME");
        QVERIFY(!areDeleted);
        QVERIFY(isDeleted);
        QCOMPARE(changes.count(), 2);
        QCOMPARE(names(list), QStringList("protected"));
        QCOMPARE(listingOf("saves"), files);

        // One row is left, so -1 and 1 are the nearest rows outside the list.
        for (const int row : {-1, 1}) {
            QVERIFY(!list.deleteWorld(row));
            QVERIFY(!list.resetIcon(row));
        }
    }

    void takesAndGivesWorldsAsFiles()
    {
        makeWorld("saves/World", "World");
        makeWorld("other", "Other");
        // The nested "backup" lies within the first world, so this archive holds two worlds and
        // not three.
        writeArchive("a.zip", {{"folder/level.dat", levelDat({{"LevelName", "Archive"}})},
                               {"folder/backup/level.dat", levelDat({{"LevelName", "Archive"}})},
                               {"second/level.dat", levelDat({{"LevelName", "Second"}})}});
        makeFiles(".", {"no world/file"});
        WorldList list("saves", nullptr);
        list.startWatching();

        QMimeData files;
        // The list gets one of its own worlds, a folder, an archive, a folder without a world and
        // a remote address. Its own world must not be copied twice, and the remote one is neither
        // installed nor named as failed.
        files.setUrls({QUrl::fromLocalFile(m_data->path("saves/World/")), QUrl::fromLocalFile(m_data->path("other/")),
                       QUrl::fromLocalFile(m_data->path("a.zip")), QUrl::fromLocalFile(m_data->path("no world")),
                       QUrl("https://example.com/b.zip")});
        QVERIFY(!list.dropMimeData(&files, Qt::LinkAction, -1, -1, {}));
        QSignalSpy drops(&list, &WorldList::worldsDropped);
        // A drop copies nothing by itself. It only emits the files with worldsDropped, and the
        // receiver has to create and start the task.
        QVERIFY(list.dropMimeData(&files, Qt::CopyAction, -1, -1, {}));
        const auto task = list.createInstallTask(drops.value(0).value(0).value<QFileInfoList>());
        QSignalSpy ends(task.get(), &Task::finished);
        task->start();
        QVERIFY(ends.wait());
        // One failure does not stop the others: the task fails and names just this folder, yet the
        // remaining worlds are installed.
        QCOMPARE(task->failReason(), "These worlds could not be copied:\nno world");
        QTRY_COMPARE(names(list), QStringList({"Archive", "Other", "Second", "World"}));

        // Row 3 is given with two columns and must yield one address only. Row 0 is given without
        // its first column and yields none.
        const std::unique_ptr<QMimeData> dragged(list.mimeData({list.index(0, 1), list.index(3, 0), list.index(3, 1)}));
        QCOMPARE(dragged->urls(), QList<QUrl>{QUrl::fromLocalFile(m_data->path("saves/World"))});
    }

    void bringsBackNoDeletedInstance()
    {
        makeWorld("other", "Other");
        WorldList list("instance/saves", nullptr);
        // The task is created while the folder still exists but starts after its deletion. It must
        // fail and not create the folder again, or a deleted instance would come back.
        const auto task = list.createInstallTask({QFileInfo("other")});
        QVERIFY(FS::deletePath("instance"));
        QSignalSpy ends(task.get(), &Task::finished);
        task->start();
        QVERIFY(ends.wait());
        QCOMPARE(task->failReason(), "These worlds could not be copied:\nother");
        QVERIFY(!QFile::exists("instance"));
    }
};

QTEST_GUILESS_MAIN(tst_WorldList)
#include "tst_WorldList.moc"
