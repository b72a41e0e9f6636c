// SPDX-License-Identifier: GPL-3.0-or-later
#include "InstanceFolders.h"
#include "core/Setting.h"
#include "instances/InstanceList.h"
#include "kit/LogCapture.h"

#include <QAbstractItemModelTester>
#include <QMimeData>
#include <QSignalSpy>
#include <QTest>

#include <fcntl.h>
#include <sched.h>
#include <sys/mount.h>
#include <unistd.h>

namespace {

/// The mounts are visible to this process only.
bool canMountDisks()
{
    // A new mount namespace alone is not enough, because its mounts may still propagate to the
    // parent namespace. Making the whole tree below / private stops that. Either call fails
    // without the needed privileges, and the tests that mount something are then skipped.
    return ::unshare(CLONE_NEWNS) == 0 && ::mount("none", "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0;
}

} // namespace

// Runs InstanceList against real folders on disk. Relative paths such as "instances" and the paths
// from m_folders lead to the same place, so a test can move, link or mount over the folder behind
// the list's back. A direct loadList() checks one reload at a known moment, whereas the QTRY
// macros run the event loop until the list has noticed a change by itself. Instances are held in a
// QPointer where a test must tell a kept object from one that was deleted and made again.
class tst_InstanceList : public QObject
{
    Q_OBJECT

private slots:
    // Qt Test calls this before each test function and again for each data row, so no row sees the
    // folders of another.
    void init() { m_folders = std::make_unique<InstanceFolders>(); }
    // The old folders must be gone before init() makes new ones. Assigning there without this
    // reset would construct the new object first and destroy the old one afterwards.
    void cleanup() { m_folders.reset(); }

    void findsInstances()
    {
        // The file contains linkedInstances="[\"b\"]", a JSON list inside a quoted value. The link
        // is stored in a, but is looked up below by the id of b.
        m_folders->add("a", "uuid=0123\nManagedPackName=Pack\nlinkedInstances=\"[\\\"b\\\"]\"\n");
        m_folders->add("b", "InstanceType=onesix\ntotalTimePlayed=7\n");
        m_folders->add(".hidden", "totalTimePlayed=8\n");
        QDir().mkpath(m_folders->path("no instance"));
        // A link to another instance of the same folder must not be listed, or a would appear
        // twice. The link b made below leads out of the folder and does count.
        QVERIFY(QFile::link(m_folders->path("a"), m_folders->path("link within")));
        QVERIFY(QDir().rename(m_folders->path("b"), "elsewhere"));
        // The target is absolute because a relative one would be resolved from the folder that
        // holds the link, not from the working directory.
        QVERIFY(QFile::link(QFileInfo("elsewhere").absoluteFilePath(), m_folders->path("b")));

        InstanceList list(m_folders->settings(), "instances");
        // The constructor does not load anything; the list stays empty until loadList().
        QCOMPARE(list.count(), 0);
        list.loadList();
        QCOMPARE(idsOf(list), QStringList({".hidden", "a", "b"}));

        QCOMPARE(list.getInstanceById("a")->id(), "a");
        QCOMPARE(list.getInstanceById("0123")->id(), "a");
        // An empty id matches nothing, and ids are case-sensitive.
        QVERIFY(!list.getInstanceById("") && !list.getInstanceById("A"));
        QCOMPARE(list.getInstanceIndexById("b").data(InstanceList::InstanceIdRole), "b");
        QVERIFY(!list.getInstanceIndexById("c").isValid());
        QCOMPARE(list.getInstanceByManagedName("Pack")->id(), "a");
        // Instances without a pack, such as b, must not be found by an empty name.
        QVERIFY(!list.getInstanceByManagedName(""));
        QCOMPARE(list.getLinkedInstancesById("b"), QStringList("a"));
        // The sum is 7 from b and 8 from .hidden; a has no play time stored.
        QCOMPARE(list.getTotalPlayTime(), 15);
    }

    void findsTheInstanceOfAPackThatWasPlayedLast_data()
    {
        QTest::addColumn<int>("first");
        QTest::addColumn<int>("copy");
        QTest::addColumn<QString>("found");
        QTest::newRow("first") << 2 << 1 << "Pack";
        QTest::newRow("copy") << 1 << 2 << "Pack (copy)";
        // With equal times the name without the copy suffix wins, as it does when neither was ever
        // launched.
        QTest::newRow("not since the copy was made") << 1 << 1 << "Pack";
        QTest::newRow("none") << 0 << 0 << "Pack";
    }
    void findsTheInstanceOfAPackThatWasPlayedLast()
    {
        QFETCH(int, first);
        QFETCH(int, copy);
        const QString settings = "ManagedPackName=Trails\nlastLaunchTime=%1\n";
        m_folders->add("Pack", settings.arg(first));
        m_folders->add("Pack (copy)", settings.arg(copy));
        // This one has the latest launch time of all, 3, but belongs to another pack and so must
        // not be found.
        m_folders->add("Other", "ManagedPackName=Other\nlastLaunchTime=3\n");
        InstanceList list(m_folders->settings(), "instances");
        list.loadList();
        QTEST(list.getInstanceByManagedName("Trails")->id(), "found");
    }

    void makesTheKindOfInstanceThatTheFolderNames()
    {
        m_folders->add("old");
        m_folders->add("game", "InstanceType=OneSix\n");
        m_folders->add("other", "InstanceType=onesix\n");
        QMap<QString, SettingsObject*> games;
        // The last argument replaces the factory for game instances. It is called for a missing
        // InstanceType and for OneSix, but not for onesix, which is still listed and makes the
        // count 3.
        InstanceList list(
            m_folders->settings(), "instances", nullptr,
            [&games](SettingsObject* global, std::unique_ptr<SettingsObject> settings, const QString& root) {
                // The pointer has to be taken before the settings are moved into the instance. It
                // stays usable afterwards because the instance lives on in the list.
                games.insert(QFileInfo(root).fileName(), settings.get());
                return std::make_unique<NullInstance>(global, std::move(settings), root);
            });
        list.loadList();
        QCOMPARE(games.keys(), QStringList({"game", "old"}));
        QCOMPARE(list.count(), 3);

        // Most settings are registered only when an instance is requested, as long lists do without them.
        QVERIFY(!games["game"]->contains("OverrideConsole"));
        QVERIFY(list.getInstanceById("game")->settings()->contains("OverrideConsole"));
    }

    void followsItsFolder()
    {
        for (int i = 0; i < 10; ++i)
            m_folders->add(QString::number(i));
        InstanceList list(m_folders->settings(), "instances");
        // Checks the consistency of the model whenever it signals a change, so a wrong row range
        // fails the test even if the final content is right.
        const QAbstractItemModelTester tester(&list);
        list.loadList();
        const BaseInstance* const kept = list.at(9);

        // Views release an instance when its row is removed, so the instance must live until then.
        QStringList events;
        // Rows 2 and 3 are adjacent and 7 stands alone, so the removal has to handle a range as
        // well as a single row.
        for (const int row : {2, 3, 7}) {
            const BaseInstance* const instance = list.at(row);
            connect(instance, &BaseInstance::statusChanged, this,
                    [&events, row] { events += QString("gone %1").arg(row); });
            connect(instance, &QObject::destroyed, this, [&events] { events += "deleted"; });
            QVERIFY(QDir(instance->instanceRoot()).removeRecursively());
        }
        connect(&list, &InstanceList::rowsRemoved, this, [&](const QModelIndex&, int first, int last) {
            events += QString("removed %1..%2").arg(first).arg(last);
        });
        const QString removedId = list.at(3)->id();
        QTRY_COMPARE(list.count(), 7);
        // All instances first announce that they are gone, while every row still exists. Rows are
        // then removed from the end, so that removing 7 does not shift 2 and 3, and each instance
        // is deleted only after its row was removed.
        QCOMPARE(events, QStringList({"gone 7", "gone 3", "gone 2", "removed 7..7", "deleted", "removed 2..3",
                                      "deleted", "deleted"}));
        // Row 9 moves up by the three removed rows to 6 and must still be the same object, not a
        // reloaded one.
        QCOMPARE(list.at(6), kept);
        QVERIFY(!list.getInstanceById(removedId));

        QSignalSpy reports(&list, &InstanceList::instancesChanged);
        QVERIFY(QDir().mkdir(m_folders->path("new")));
        // An empty folder is reported as a change but adds no row, since it has no settings yet.
        QTRY_COMPARE(reports.size(), 1);
        QCOMPARE(list.count(), 7);
        m_folders->add("new");
        m_folders->add("newer");
        QTRY_COMPARE(list.count(), 9);
        QVERIFY(list.getInstanceById("new"));
    }

    void waitsForAFolderThatIsMovedAway()
    {
        m_folders->add("a");
        InstanceList list(m_folders->settings(), "instances");
        list.loadList();
        list.setInstanceGroup("a", "Group");
        QVERIFY(QDir().rename("instances", "away"));
        // Neither this nor the calls below may create the missing folder again; otherwise the
        // rename back to "instances" would fail.
        list.at(0)->setNotes("new");
        list.setInstanceGroup("a", "Other");
        QVERIFY(list.getStagedInstancePath().isEmpty());
        QTRY_COMPARE(list.count(), 0);
        list.saveGroupList();
        QVERIFY(!QFileInfo::exists("instances"));

        // A leftover staging folder is deleted when the list finds its folder again, not only at
        // the first load.
        QVERIFY(QDir().mkpath("away/.tmp/left by a killed launcher"));
        QVERIFY(QDir().rename("away", "instances"));
        QTRY_COMPARE(list.count(), 1);
        QVERIFY(!QFileInfo::exists(m_folders->path(".tmp/left by a killed launcher")));
        // The group comes from the file in the returned folder. "Other" was set while that folder
        // was away, so it was never stored there.
        QCOMPARE(list.getInstanceGroup("a"), "Group");
        // Shows that the returned folder is being watched again, not merely loaded once.
        m_folders->add("b");
        QTRY_COMPARE(list.count(), 2);
    }

    /// Simulates a network disk whose server does not answer for a while.
    void keepsItsInstancesWhileTheFolderCannotBeReached()
    {
        const int server = ::open("/dev/fuse", O_RDWR | O_CLOEXEC);
        // The kernel takes the FUSE connection from this open descriptor. The root mode is octal,
        // and 40000 denotes a directory.
        const QByteArray options = QString("fd=%1,rootmode=40000,user_id=0,group_id=0").arg(server).toUtf8();
        if (server < 0 || !canMountDisks())
            QSKIP("This user may not mount disks");
        m_folders->add("a");
        InstanceList list(m_folders->settings(), "instances");
        list.loadList();
        list.setInstanceGroup("a", "Group");
        const QPointer played = list.at(0);
        played->setRunning(true);

        // The mount hides the real folder. Closing the server's end afterwards makes each access
        // fail at once; with the descriptor open but nobody answering, the next access would block
        // the test.
        QCOMPARE(::mount("none", "instances", "fuse", 0, options.data()), 0);
        ::close(server);
        QVERIFY(!QFileInfo::exists("instances"));
        // The folder looks as if it were missing, yet the error is a different one. Treating it as
        // deleted would destroy a running instance.
        list.loadList();
        QVERIFY(played);
        // A lazy unmount succeeds even if something still uses the mount, and uncovers the
        // original folder with its content.
        QCOMPARE(::umount2("instances", MNT_DETACH), 0);
        m_folders->add("b");
        QTRY_COMPARE(list.count(), 2);
        // It must be the same object, still running, and not a new one loaded after the disk came
        // back.
        QVERIFY(played && played->isRunning());
        QCOMPARE(list.getInstanceGroup("a"), "Group");
    }

    /// Network disks get a new device number each time.
    void keepsTheGroupsWhenTheDiskIsMountedAgain()
    {
        if (!canMountDisks())
            QSKIP("This user may not mount disks");
        m_folders->add("a");
        InstanceList list(m_folders->settings(), "instances");
        list.loadList();
        list.setInstanceGroup("a", "Group");
        const QPointer kept = list.at(0);

        QVERIFY(QDir().mkdir("changes") && QDir().mkdir("work"));
        // The overlay shows the same files at the same path but on another device. A list that
        // recognised its folder by the device number would drop its instances and groups here.
        QCOMPARE(::mount("none", "instances", "overlay", 0, "lowerdir=instances,upperdir=changes,workdir=work"), 0);
        list.loadList();
        QVERIFY(kept);
        QCOMPARE(list.getInstanceGroup("a"), "Group");
        QCOMPARE(::umount2("instances", MNT_DETACH), 0);
    }

    void followsAnotherFolderInItsPlace_data()
    {
        // Each row makes "instances", a link to "first", lead to a different folder. The first two
        // rely on the test creating "first" again; the last one points the link itself to
        // "second".
        QTest::addColumn<std::function<void()>>("replace");
        QTest::newRow("made anew") << std::function<void()>([] { QDir("first").removeRecursively(); });
        QTest::newRow("moved there") << std::function<void()>([] { QDir().rename("first", "old"); });
        QTest::newRow("link") << std::function<void()>([] {
            QFile::remove("instances");
            QFile::link("second", "instances");
        });
    }
    void followsAnotherFolderInItsPlace()
    {
        QFETCH(const std::function<void()>, replace);
        QVERIFY(QDir("instances").removeRecursively() && QFile::link("first", "instances"));
        for (const char* folder : {"first", "second"})
            QDir().mkdir(folder);
        m_folders->add("a");
        // The replacement has no instance of this name, so the list can only end up with a alone
        // if it really reads the new folder.
        m_folders->add("old");
        InstanceList list(m_folders->settings(), "instances");
        list.loadList();
        list.setInstanceGroup("a", "Old");
        const QPointer old = list.getInstanceById("a");

        replace();
        // For the link row this fails harmlessly, because "first" still exists there.
        QDir().mkdir("first"); // before the list notices that the folder was missing
        m_folders->add("a");
        // The list still has the old folder loaded at this point, so this group must not end up in
        // the new folder's groups.
        list.setInstanceGroup("a", "Lost");
        // Both folders contain an instance a, but the object of the old one must be deleted rather
        // than reused for the new one.
        QTRY_VERIFY(!old);
        QCOMPARE(idsOf(list), QStringList("a"));
        QVERIFY(list.getGroups().isEmpty());
        m_folders->add("b");
        QTRY_COMPARE(idsOf(list), QStringList({"a", "b"}));
    }

    void waitsForAnInstanceThatIsBeingCopied()
    {
        InstanceList list(m_folders->settings(), "instances");
        list.loadList();
        QDir().mkdir(m_folders->path("copy"));
        QFile settings(m_folders->path("copy/instance.cfg"));
        // Opening creates an empty instance.cfg, the state in which a copying program may leave it
        // for a while. Such a folder is not an instance yet.
        QVERIFY(settings.open(QIODevice::WriteOnly));
        list.loadList();
        QCOMPARE(list.count(), 0);
        QVERIFY(settings.write("[General]\nname=From elsewhere\n") > 0);
        // The text is buffered until the file is closed. Only the file changes then, not the
        // instance folder's entries, and the list still has to notice.
        settings.close();
        QTRY_COMPARE(list.count(), 1);
        QCOMPARE(list.at(0)->name(), "From elsewhere");
    }

    /// A large instance may still be copied when the list finds its folder.
    void findsAnInstanceWhoseSettingsComeLast()
    {
        QDir().mkdir(m_folders->path("large"));
        InstanceList list(m_folders->settings(), "instances");
        list.loadList();
        // The folder already exists, so only its own content changes and not that of the folder
        // above it. Watching just the upper folder would miss this instance.
        m_folders->add("large");
        QTRY_COMPARE(list.count(), 1);
    }

    void tellsFoldersApartThatSwapTheirNames()
    {
        m_folders->add("a", "notes=of a\n");
        if (!birthOf("a").isValid())
            QSKIP("This file system does not know when a folder was made");
        // The file system's clock may give both folders the same creation time, so b is made again
        // until the times differ.
        do {
            QDir(m_folders->path("b")).removeRecursively();
            m_folders->add("b", "notes=of b\n");
        } while (birthOf("b") == birthOf("a"));
        InstanceList list(m_folders->settings(), "instances");
        list.loadList();

        QDir folder(m_folders->path());
        QVERIFY(folder.rename("a", "c") && folder.rename("b", "a") && folder.rename("c", "b"));
        list.loadList();
        QCOMPARE(list.count(), 2);
        // Saving must reach the folder that is now called a, which was b before. Its notes show
        // whether the list matched the objects to the right folders.
        list.getInstanceById("a")->setName("renamed");
        QCOMPARE(m_folders->open("a")->notes(), "of b");
    }

    /// Shortcuts refer to the uuid, and are deleted with their instance.
    void givesACopyMadeByHandItsOwnUuid()
    {
        addTwin("original");
        if (!birthOf("original").isValid())
            QSKIP("This file system does not know when a folder was made");
        // The copies must be measurably newer than the original, or their creation times could not
        // tell them apart.
        while (QDateTime::currentDateTime() < birthOf("original").addMSecs(20)) // the file system's clock is coarse
            QTest::qWait(5);
        // One name is shorter than "original" and one longer, and both sort before it, so only the
        // creation time can pick the right one.
        for (const char* copy : {"a", "a longer name"})
            addTwin(copy);
        InstanceList list(m_folders->settings(), "instances");
        list.loadList();
        QCOMPARE(list.getInstanceById("0123")->id(), "original");
        QCOMPARE(originals(), QStringList("original"));

        // A copy that appears while the original is missing keeps the uuid until the original is back.
        QVERIFY(QDir().rename(m_folders->path("original"), "away"));
        addTwin("b");
        list.loadList();
        QCOMPARE(list.getInstanceById("0123")->id(), "b");
        // Renaming keeps the creation time, so the returning folder is still older than b and
        // takes the uuid back, although b held it in the meantime.
        QVERIFY(QDir().rename("away", m_folders->path("renamed")));
        list.loadList();
        QCOMPARE(list.getInstanceById("0123")->id(), "renamed");
        QCOMPARE(originals(), QStringList("renamed"));
    }

    /// Some file systems don't store when a folder was created, and some programs copy that time.
    void knowsACopyByItsNameWhereTimesDontTell()
    {
        // Repeats until both times are equal, which includes file systems where both are invalid.
        // The copy is made first, so the order of creation would point to the wrong folder.
        do {
            for (const char* id : {"Pack", "Pack (copy)"})
                QDir(m_folders->path(id)).removeRecursively();
            QVERIFY(QDir().mkdir(m_folders->path("Pack (copy)")) && QDir().mkdir(m_folders->path("Pack")));
        } while (birthOf("Pack") != birthOf("Pack (copy)"));
        for (const char* id : {"Pack", "Pack (copy)"})
            addTwin(id);
        InstanceList(m_folders->settings(), "instances").loadList();
        QCOMPARE(originals(), QStringList("Pack"));
    }

    /// The official pack was restored from a backup, so its folder is the newer one.
    void leavesTheOfficialPackItsUuid()
    {
        // The default value names the official instance by its folder. That takes precedence over
        // age, by which Backup would win.
        m_folders->settings()->registerSetting("TarnwickInstanceId", "Official");
        addTwin("Backup");
        QTest::qWait(20); // the file system's clock is coarse
        addTwin("Official");
        InstanceList(m_folders->settings(), "instances").loadList();
        QCOMPARE(originals(), QStringList("Official"));
    }

    void leavesTwoLinksToOneInstance()
    {
        m_folders->add("a", "uuid=0123\n");
        QVERIFY(QDir().rename(m_folders->path("a"), "elsewhere"));
        // Both links share one settings file, so a new uuid for one would change the other as
        // well. Both are listed and the uuid stays.
        for (const char* link : {"a", "b"})
            QVERIFY(QFile::link(QFileInfo("elsewhere").absoluteFilePath(), m_folders->path(link)));
        InstanceList list(m_folders->settings(), "instances");
        list.loadList();
        QCOMPARE(list.count(), 2);
        QCOMPARE(m_folders->open("a")->uuid(), "0123");
    }

    /// A window that closes with its instance may first show a question, and meanwhile the watched folder may change.
    void reloadsOneAfterTheOther()
    {
        for (const char* id : {"a", "b", "c"})
            m_folders->add(id);
        InstanceList list(m_folders->settings(), "instances");
        list.loadList();
        const QString last = list.at(2)->id();
        for (const int row : {0, 1}) {
            // The handler runs in the middle of loadList(), when the list says farewell to a
            // removed instance. It adds a folder and asks for another reload, which must wait for
            // the current one instead of running inside it.
            connect(list.at(row), &BaseInstance::statusChanged, &list, [this, &list] {
                m_folders->add("d");
                emit list.instancesChanged();
            });
            QVERIFY(QDir(list.at(row)->instanceRoot()).removeRecursively());
        }
        list.loadList();
        // Although two handlers asked for a reload, d appears exactly once.
        QCOMPARE(idsOf(list), QStringList({last, "d"}));
    }

    void putsOffReloadsWhileSuspended()
    {
        InstanceList list(m_folders->settings(), "instances");
        list.suspendWatch();
        m_folders->add("a");
        QSignalSpy reports(&list, &InstanceList::instancesChanged);
        QTRY_VERIFY(!reports.isEmpty());
        // The change was reported, but no reload followed while the watch is suspended.
        QCOMPARE(list.count(), 0);
        list.resumeWatch();
        // There is no event loop between these lines, so resumeWatch() itself catches up on the
        // reload.
        QCOMPARE(list.count(), 1);
        const LogCapture log;
        // Suspending and resuming must be balanced; one resume too many only leaves a message in
        // the log.
        list.resumeWatch();
        QVERIFY(log.contains("Bad suspend level resume in instance list"));
    }

    void movesToAnotherFolder()
    {
        m_folders->add("a");
        InstanceList list(m_folders->settings(), "instances");
        list.loadList();
        list.setInstanceGroup("a", "Old");
        list.on_GroupStateChanged("Old", true);
        const QPointer<BaseInstance> old = list.at(0);
        const Setting setting({"InstanceDir"}, {});

        QVERIFY(QFile("file").open(QIODevice::WriteOnly));
        // A folder below a file cannot be created, a file is no folder, and the last path is the
        // current folder written differently. In each case the list must keep its content.
        for (const QString& unusable :
             {QString("file/instances"), QString("file"), QString(), QString("instances/../instances")})
            list.on_InstFolderChanged(setting, unusable);
        QVERIFY(old);

        old->setRunning(true);
        // The game started 100 seconds ago. That time must be saved to the old folder before the
        // instance is deleted with the move.
        old->setMinecraftRunning(true, QDateTime::currentDateTime().addSecs(-100));
        const QSignalSpy farewells(old, &BaseInstance::statusChanged); // emitted to close the windows of the instance
        list.on_InstFolderChanged(setting, "new/folder");
        QCOMPARE(farewells.size(), 1);
        QVERIFY(m_folders->open("a")->totalTimePlayed() >= 100);
        QVERIFY(!old && list.getGroups().isEmpty() && !list.isGroupCollapsed("Old"));
        // This works only because the list has created the new folder.
        QVERIFY(QDir().rename(m_folders->path("a"), "new/folder/a"));
        QTRY_COMPARE(list.count(), 1);
        // Groups are stored with their folder, so the same id has none in the new one.
        QCOMPARE(list.getInstanceGroup("a"), "");

        list.on_InstFolderChanged(setting, "instances");
        // The folder a was moved away above, but the old folder still stores its group and that
        // the group was collapsed.
        m_folders->add("a");
        QTRY_COMPARE(list.getInstanceGroup("a"), "Old");
        QVERIFY(list.isGroupCollapsed("Old"));
    }

    void waitsForTheDiskOfItsFolder()
    {
        QVERIFY(QFile("disk").open(QIODevice::WriteOnly)); // a file, so that no folder can be created below it
        InstanceList list(m_folders->settings(), "disk/instances");
        list.loadList();
        m_folders->add("a");
        // The missing parent and the folder itself appear together, and the list has to find them
        // without another loadList().
        QVERIFY(QFile::remove("disk") && QDir().mkdir("disk") && QDir().rename("instances", "disk/instances"));
        QTRY_COMPARE(list.count(), 1);
    }

    void servesViews()
    {
        m_folders->add("a", "iconKey=steve\n");
        m_folders->add("b");
        InstanceList list(m_folders->settings(), "instances");
        list.loadList();
        const QModelIndex index = list.getInstanceIndexById("a");
        BaseInstance* const instance = list.getInstanceById("a");
        list.setInstanceGroup("a", "Group");

        // Some roles are given as plain numbers, so changing the value of such a role fails here.
        // The last entry stands for roles without data, which give an invalid variant.
        const QMap<int, QVariant> expected = {
            {Qt::DisplayRole, "a"},
            {Qt::EditRole, "a"},
            {Qt::DecorationRole, "steve"},
            {Qt::ToolTipRole, m_folders->path("a")},
            {Qt::AccessibleTextRole, "a Instance"},
            {256, "Group"},
            {0x34B1CB48, QVariant::fromValue<void*>(instance)},
            {0x34B1CB49, "a"},
            {Qt::FontRole, {}},
        };
        for (auto it = expected.begin(); it != expected.end(); ++it)
            QCOMPARE(index.data(it.key()), it.value());
        QCOMPARE(index.internalPointer(), instance);
        // The sum of 1 for selectable, 2 for editable and 32 for enabled.
        QCOMPARE(index.flags().toInt(), 35);
        QVERIFY(!list.data({}, Qt::DisplayRole).isValid());
        QVERIFY(!list.index(2).isValid() && !list.index(-1).isValid());

        QSignalSpy changes(&list, &InstanceList::dataChanged);
        QVERIFY(!list.setData(index, "c", Qt::DisplayRole));
        // Setting the current name succeeds but emits no change. The role defaults to
        // Qt::EditRole, the one that renames; the display role is refused above.
        QVERIFY(list.setData(index, "a"));
        QVERIFY(changes.isEmpty());
        QVERIFY(list.setData(index, "c"));
        QCOMPARE(changes.size(), 1);
        QCOMPARE(changes.first().first().toModelIndex(), index);
        QCOMPARE(m_folders->open("a")->name(), "c");
    }

    void dragsOneInstance()
    {
        m_folders->add("a");
        m_folders->add("b");
        InstanceList list(m_folders->settings(), "instances");
        list.loadList();
        QVERIFY(list.mimeTypes().contains("application/x-instanceid"));
        // The caller owns the object that mimeData() returns.
        const std::unique_ptr<QMimeData> one(list.mimeData({list.getInstanceIndexById("a")}));
        QCOMPARE(one->data("application/x-instanceid"), "a");
        // Row and column -1 with an invalid parent mean a drop on the view itself, not on an item.
        QVERIFY(list.dropMimeData(one.get(), Qt::MoveAction, -1, -1, {}));
        const std::unique_ptr<QMimeData> two(list.mimeData({list.index(0), list.index(1)}));
        QVERIFY(!list.canDropMimeData(two.get(), Qt::MoveAction, -1, -1, {}));
        QVERIFY(!list.canDropMimeData(nullptr, Qt::MoveAction, -1, -1, {}));
    }

private:
    // Sorted, because the order of the rows depends on how the folder is read.
    static QStringList idsOf(const InstanceList& list)
    {
        QStringList ids;
        for (int row = 0; row < list.count(); ++row)
            ids += list.at(row)->id();
        ids.sort();
        return ids;
    }

    // Invalid if the file system does not store creation times.
    QDateTime birthOf(const QString& id) const { return QFileInfo(m_folders->path(id)).birthTime(); }

    /// Creates one of several folders with the same settings.
    void addTwin(const QString& id)
    {
        m_folders->add(id, "uuid=0123\n");
        // The shortcuts are saved through an instance of their own, before a list sees the folder.
        m_folders->open(id)->setShortcuts({{"Play", "instances", ShortcutTarget::Desktop}});
    }

    /// The folders that still have those settings.
    QStringList originals()
    {
        QStringList ids = QDir(m_folders->path()).entryList(QDir::Dirs | QDir::NoDotAndDotDot);
        ids.removeIf([this](const QString& id) {
            const auto instance = m_folders->open(id);
            // The uuid and the shortcuts must be kept or lost together. A folder with just one of
            // them aborts the whole run, as no comparison in a test would explain it.
            if ((instance->uuid() == "0123") != (instance->shortcuts().size() == 1))
                qFatal("%s has only the uuid or only the shortcuts", qUtf8Printable(id));
            return instance->uuid() != "0123";
        });
        return ids;
    }

    std::unique_ptr<InstanceFolders> m_folders;
};

// No display is needed, but the application object is, since the QTRY macros depend on its event
// loop.
QTEST_GUILESS_MAIN(tst_InstanceList)
#include "tst_InstanceList.moc"
