// SPDX-License-Identifier: GPL-3.0-or-later
#include "InstanceFolders.h"
#include "core/FileSystem.h"
#include "instances/InstanceList.h"
#include "kit/FileListing.h"
#include "kit/LogCapture.h"
#include "kit/OrdinaryUser.h"

#include <QTest>
#include <QThreadPool>

/// Uses the instance "a" in the group "Group", with a shortcut.
class tst_InstanceTrash : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_folders = std::make_unique<InstanceFolders>();
        // A trash on the same disk, which is empty for each test.
        qputenv("XDG_DATA_HOME", QFileInfo("home").absoluteFilePath().toUtf8());
        // Set along with XDG_DATA_HOME, so that nothing falls back to the real home folder of
        // whoever runs the tests.
        qputenv("HOME", QFileInfo("home").absoluteFilePath().toUtf8());
        m_folders->add("a");
        m_list = std::make_unique<InstanceList>(m_folders->settings(), "instances");
        m_list->loadList();
        m_list->setInstanceGroup("a", "Group");
        makeFiles("desk", {"a.desktop"});
        // The shortcut file exists before it is registered, so the tests can watch it go to the
        // trash and come back.
        m_list->at(0)->registerShortcut({"A", shortcutPath(), ShortcutTarget::Desktop});
    }
    void cleanup()
    {
        m_list.reset();
        m_folders.reset();
    }

    void trashesAndRestores()
    {
        QVERIFY(!m_list->trashedSomething());
        // Uses the uuid, while the other tests use the folder name; both find the instance.
        QVERIFY(m_list->trashInstance(m_list->at(0)->uuid()));
        QVERIFY(m_list->trashedSomething());
        QVERIFY(m_list->getGroups().isEmpty());
        QVERIFY(!QFile::exists(shortcutPath()));
        // The group and the shortcut are gone at once, but the list drops the instance only after
        // events are handled.
        QTRY_COMPARE(m_list->count(), 0);

        QVERIFY(m_list->undoTrashInstance());
        QCOMPARE(m_list->count(), 1);
        QCOMPARE(m_list->getInstanceGroup("a"), "Group");
        QCOMPARE(m_list->at(0)->shortcuts().size(), 1);
        QVERIFY(contentOf(m_folders->path("instgroups.json")).contains("Group"));
        // Both folders of the trash are empty again, so no file and no description of one is left
        // behind.
        QCOMPARE(listingOf("home/Trash"), QStringList({"files/", "info/"}));

        QVERIFY(!m_list->trashedSomething());
        const LogCapture log;
        // With nothing to undo, the call counts as a success and only writes to the log.
        QVERIFY(m_list->undoTrashInstance());
        QVERIFY(log.contains("Nothing to recover from trash."));
    }

    void restoresBesideWhatTookItsPlace()
    {
        QVERIFY(m_list->trashInstance("a"));
        m_folders->add("a");
        // Both "a" and "a1" are taken on disk, though the list has not loaded them. A "1" is
        // appended until a name is free: "a", "a1", "a11".
        m_folders->add("a1");
        makeFiles("desk", {"a.desktop"});
        QVERIFY(!m_list->undoTrashInstance()); // its place is taken, so the shortcut stays in the trash
        QVERIFY(m_list->getInstanceById("a11"));
        QCOMPARE(m_list->getInstanceGroup("a11"), "Group");
        QCOMPARE(contentOf(shortcutPath()), "a.desktop");
        QCOMPARE(listingOf("home/Trash/files"), QStringList("a.desktop"));
    }

    void restoresTheIconOfAShortcut()
    {
        // The "%1" stays in the path so that arg() can fill in the folder name, "a" before and
        // "a1" after.
        const QString icon = "\nIcon=" + m_folders->path("%1/shortcut-grass.png") + '\n';
        FS::write(shortcutPath(), icon.arg("a").toUtf8());
        QVERIFY(m_list->trashInstance("a"));
        // Takes the old place, so the instance returns as "a1" and the icon path in the shortcut
        // has to follow. The desktop is free this time, so the undo succeeds completely.
        m_folders->add("a");
        QVERIFY(m_list->undoTrashInstance());
        QCOMPARE(contentOf(shortcutPath()), icon.arg("a1"));
    }

    void restoresIntoTheFolderOfBefore()
    {
        QVERIFY(m_list->trashInstance("a"));
        // The list now shows another folder. The undo still puts the instance where it came from,
        // so the list stays empty and gets no group.
        m_list->on_InstFolderChanged(Setting({"InstanceDir"}, {}), "new");
        QVERIFY(m_list->undoTrashInstance());
        QVERIFY(QFile::exists(m_folders->path("a/instance.cfg")));
        QCOMPARE(m_list->count(), 0);
        QVERIFY(m_list->getGroups().isEmpty());
    }

    void tellsWhatItCannotDo()
    {
        QVERIFY(!m_list->trashInstance("b"));
        // An unknown id changes nothing.
        m_list->deleteInstance("b");
        QCOMPARE(m_list->count(), 1);

        QVERIFY(m_list->trashInstance("a"));
        // Empties the trash behind the launcher's back. The undo fails, and its entry is dropped,
        // so it isn't offered again.
        QVERIFY(QDir("home").removeRecursively());
        QVERIFY(!m_list->undoTrashInstance());
        QVERIFY(!m_list->trashedSomething());

        m_folders->add("c");
        m_list->loadList();
        makeFiles(".", {"home"}); // a file, so that no trash can be created
        QVERIFY(!m_list->trashInstance("c"));
        // An instance that can't go to the trash stays where it is.
        QVERIFY(QFile::exists(m_folders->path("c/instance.cfg")));
    }

    void deletes()
    {
        m_list->deleteInstance("a");
        QVERIFY(!QFile::exists(m_folders->path("a")));
        QVERIFY(!QFile::exists(shortcutPath()));
        // Deleting is final, so it leaves nothing to undo.
        QVERIFY(!m_list->trashedSomething());
        QVERIFY(m_list->getGroups().isEmpty());
        QTRY_COMPARE(m_list->count(), 0);
    }

    void deletesAllOrNothing()
    {
        // Opens the folders to everyone, since the rest runs as an ordinary user who may not own
        // them.
        QVERIFY(QFile::setPermissions(".", QFile::Permissions(0x7777)));
        QVERIFY(QFile::setPermissions("instances", QFile::Permissions(0x7777)));
        // Permissions don't hold back root, so the locked folders below would mean nothing if the
        // test ran as root. "b" is added after this line so that it belongs to the ordinary user.
        const OrdinaryUser user;
        // Without the write permission, a folder can be read and entered, but nothing in it can be
        // removed or renamed.
        constexpr auto locked = QFile::ReadOwner | QFile::ExeOwner;
        m_folders->add("b");
        makeFiles(m_folders->path("b"), {"saves/world/level.dat"});
        const QStringList whole = listingOf(m_folders->path("b"));
        // "b" itself is locked because Linux wants write access to a folder that moves to another
        // parent, and "world" because its file can't be deleted otherwise.
        for (const char* folder : {"b", "b/saves/world"})
            QVERIFY(QFile::setPermissions(m_folders->path(folder), locked));
        m_list->loadList();

        makeFiles(m_folders->path(), {".tmp"}); // blocks the folder for deleted files
        // Deleted instances go through ".tmp" first. If that step fails, not a single file may be
        // missing.
        QVERIFY(!m_list->deleteInstance("b"));
        QCOMPARE(listingOf(m_folders->path("b")), whole);

        QVERIFY(QFile::remove(m_folders->path(".tmp")));
        QVERIFY(m_list->deleteInstance("b"));
        QVERIFY(!QFile::exists(m_folders->path("b")));
        // The files are deleted in the thread pool after the call has returned, including the one
        // in the locked folder.
        QVERIFY(QThreadPool::globalInstance()->waitForDone());
        QCOMPARE(listingOf(m_folders->path(".tmp")), QStringList());
    }

    void leavesWhatIsNoShortcut()
    {
        makeFiles("photos", {"me.png"});
        const QString photos = QFileInfo("photos").absoluteFilePath();
        // Registers a folder and then a picture as shortcuts. Deleting the instance removes its
        // real shortcut but must leave these two alone.
        m_list->at(0)->registerShortcut({"B", photos, ShortcutTarget::Other});
        m_list->at(0)->registerShortcut({"C", photos + "/me.png", ShortcutTarget::Other});
        m_list->deleteInstance("a");
        QVERIFY(!QFile::exists(shortcutPath()));
        QVERIFY(QFile::exists("photos/me.png"));
    }

private:
    // Absolute, as the path is stored with the instance and compared with what is on disk.
    static QString shortcutPath() { return QFileInfo("desk/a.desktop").absoluteFilePath(); }

    std::unique_ptr<InstanceFolders> m_folders;
    std::unique_ptr<InstanceList> m_list;
};

QTEST_GUILESS_MAIN(tst_InstanceTrash)
#include "tst_InstanceTrash.moc"
