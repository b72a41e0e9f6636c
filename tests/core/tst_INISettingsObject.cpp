// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/INISettingsObject.h"

#include "core/FileSystem.h"
#include "core/UnsavedFiles.h"
#include "kit/FullDisk.h"
#include "kit/TestServices.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

// Checks INISettingsObject, which keeps registered settings in step with an INI file. A change is
// written at once unless saving is suspended, and a change that can't be written is held until
// UnsavedFiles tries again. Further tests cover renamed keys, changes made to the file by others,
// older files that are taken over, and the copy kept of a damaged file. The tests compare both the
// values in the store and the exact bytes on disk.
class tst_INISettingsObject : public QObject
{
    Q_OBJECT

private slots:
    // Qt Test calls this before each test function, so each starts in an empty folder, and there
    // is no file at m_path until something is written.
    void init()
    {
        m_folder = std::make_unique<QTemporaryDir>();
        m_path = m_folder->filePath("settings.cfg");
    }

    void movesAValueToItsNewKey()
    {
        FS::write(m_path, "[General]\nConfigVersion=1.3\nOldA=7\n");
        INISettingsObject store(m_path);
        // The first name is the current key, the second an older one that is read only if the
        // first is missing. With both in the file, A=8 therefore wins over OldA=7 below.
        const auto setting = store.registerSetting({"A", "OldA"}, 5);
        QCOMPARE(store.get("A").toInt(), 7);
        FS::write(m_path, "[General]\nA=8\nConfigVersion=1.3\nOldA=7\n"); // written by an old and a new version in turn
        QVERIFY(store.reload());
        QCOMPARE(store.get("A").toInt(), 8);

        store.set("A", 9);
        // Writing the new key removes the old one. If OldA stayed, its 7 would come back after the
        // reset instead of the default 5.
        QCOMPARE(FS::read(m_path), "[General]\nA=9\nConfigVersion=1.3\n");
        store.reset("A");
        QCOMPARE(FS::read(m_path), "[General]\nConfigVersion=1.3\n");
        QCOMPARE(store.get("A").toInt(), 5);

        QVERIFY(QFile::remove(m_path));
        store.reset("A");
        QVERIFY(!QFile::exists(m_path)); // nothing changed, nothing to write
    }

    void writesOnceAfterASuspension()
    {
        INISettingsObject store(m_path);
        store.registerSetting("A", 0);
        store.suspendSave();
        for (int n = 1; n <= 10; ++n)
            store.set("A", n);
        // Ten changes have been made, but the file appears only with resumeSave, and it holds just
        // the last value.
        QVERIFY(!QFile::exists(m_path));
        store.resumeSave();
        QCOMPARE(FS::read(m_path), "[General]\nA=10\nConfigVersion=1.3\n");
    }

    void reloadsWhatOthersWrote()
    {
        INISettingsObject store(m_path);
        store.registerSetting("A", 0);
        store.registerSetting("B", 0);
        // There is no file yet, and reload reports that by returning false.
        QVERIFY(!store.reload());
        store.set("A", 1);
        FS::write(m_path, "[General]\nB=2\nConfigVersion=1.3\n");
        QVERIFY(store.reload());
        // The other writer's file has no A, but the store keeps its 1: reloading merges the file
        // into the known values and doesn't reset keys that it lacks.
        QCOMPARE(store.get("A").toInt(), 1);
        QCOMPARE(store.get("B").toInt(), 2);
    }

    void keepsAChangeUntilThereIsRoom()
    {
        const TestServices services;
        // The spy has to exist before the first failure, since it records only signals sent after
        // its creation.
        const QSignalSpy warnings(services.unsavedFiles(), &UnsavedFiles::keepFailing);
        INISettingsObject store(m_path);
        store.registerSetting("A", "");
        store.set("A", "old");
        {
            const FullDisk full;
            store.set("A", "new");
            // The file still has the old value. Reloading succeeds but must not replace the change
            // that is waiting to be saved.
            QVERIFY(store.reload());
            QCOMPARE(store.get("A"), "new");
            QVERIFY(warnings.isEmpty()); // not yet, as the problem may pass
            services.unsavedFiles()->retry();
            services.unsavedFiles()->retry();
        }
        // One signal with the path of the file, although the first save and both retries failed.
        QCOMPARE(warnings, QList<QVariantList>{{m_path}});
        QCOMPARE(FS::read(m_path), "[General]\nA=old\nConfigVersion=1.3\n");
        // Now there is room, so the waiting change reaches the file without another call to set.
        services.unsavedFiles()->retry();
        QCOMPARE(FS::read(m_path), "[General]\nA=new\nConfigVersion=1.3\n");

        {
            const FullDisk full;
            store.set("A", "newer");
        }
        // This save succeeds and also settles the failed one before it. If that stayed on the
        // list, the retry below would overwrite the edit made by hand.
        store.set("A", "newest");
        FS::write(m_path, "[General]\nA=by hand\nConfigVersion=1.3\n");
        services.unsavedFiles()->retry(); // there is nothing left to save
        QCOMPARE(FS::read(m_path), "[General]\nA=by hand\nConfigVersion=1.3\n");
    }

    void takesOverAnOlderFile()
    {
        const QString older = m_folder->filePath("older.cfg");
        const QString oldest = m_folder->filePath("oldest.cfg");
        FS::write(older, "A=older\n");
        FS::write(oldest, "A=oldest\n");
        // Each call creates a new store, so the files are looked up afresh as at a program start.
        const auto open = [&] {
            INISettingsObject store(QStringList{m_path, older, oldest});
            store.registerSetting("A", "");
            return store.get("A").toString();
        };
        QCOMPARE(open(), "older");
        // The first existing file in the list wins and is copied unchanged: its text is still in
        // the first form, without section or version.
        QCOMPARE(FS::read(m_path), "A=older\n");
        FS::write(m_path, "A=current\n");
        QCOMPARE(open(), "current");
    }

    void readsAnOlderFileThatCannotBeCopied()
    {
        const QString older = m_folder->filePath("older.cfg");
        FS::write(older, "A=older\n");
        // The older file has to be written before the disk is full. The copy to m_path then fails,
        // and the store must use the values of the older file all the same.
        const FullDisk full;
        INISettingsObject store(QStringList{m_path, older});
        store.registerSetting("A", "");
        QCOMPARE(store.get("A").toString(), "older");
    }

    void keepsADamagedFileBeforeTheFirstSave()
    {
        const QByteArray damaged(50, '\0');
        FS::write(m_path, damaged);
        INISettingsObject store(m_path);
        store.registerSetting("A", 0);
        // Loading alone makes no copy; the damaged file stays as it is as long as nothing is
        // saved.
        QCOMPARE(QDir(m_folder->path()).entryList(QDir::Files), QStringList{"settings.cfg"});

        const QString moved = m_folder->filePath("moved.cfg");
        QVERIFY(QFile::rename(m_path, moved));
        // The path changes between loading and saving, so the name of the copy has to come from
        // the path at the time of the save.
        store.setFilePath(moved);
        store.set("A", 1);
        // The second save must leave the copy alone, or it would replace the damaged bytes with
        // the good file from the first save.
        store.set("A", 2);
        QCOMPARE(QDir(m_folder->path()).entryList(QDir::Files), QStringList({"moved.cfg", "moved.cfg.damaged"}));
        QCOMPARE(FS::read(moved + ".damaged"), damaged);
        QCOMPARE(FS::read(moved), "[General]\nA=2\nConfigVersion=1.3\n");
    }

private:
    // Replaced by init, which also deletes the folder of the previous test with its files.
    std::unique_ptr<QTemporaryDir> m_folder;
    QString m_path;
};

QTEST_GUILESS_MAIN(tst_INISettingsObject)
#include "tst_INISettingsObject.moc"
