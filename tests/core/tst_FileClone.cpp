// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystemType.h"
#include "core/FileTree.h"

#include "kit/FileListing.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

using FS::FilesystemType;

class tst_FileClone : public QObject
{
    Q_OBJECT

private slots:
    void namesFileSystems_data()
    {
        QTest::addColumn<QString>("systemName");
        QTest::addColumn<FilesystemType>("type");
        QTest::addColumn<QString>("shownName");
        QTest::newRow("apfs") << "apfs" << FilesystemType::APFS << "APFS";
        QTest::newRow("hfsplus") << "hfsplus" << FilesystemType::HFS << "HFS";
        QTest::newRow("ext4") << "ext4" << FilesystemType::EXT << "EXT";
        QTest::newRow("vfat") << "vfat" << FilesystemType::FAT << "FAT";
        QTest::newRow("bcachefs") << "bcachefs" << FilesystemType::BCACHEFS << "BCACHEFS";
        QTest::newRow("overlay") << "overlay" << FilesystemType::UNKNOWN << "UNKNOWN";
        QTest::newRow("empty") << "" << FilesystemType::UNKNOWN << "UNKNOWN";
    }
    void namesFileSystems()
    {
        QFETCH(QString, systemName);
        QFETCH(FilesystemType, type);
        QFETCH(QString, shownName);
        QCOMPARE(FS::getFilesystemTypeFuzzy(systemName), type);
        QCOMPARE(FS::getFilesystemTypeName(type), shownName);
        QCOMPARE(FS::getFilesystemTypeName(FilesystemType(99)), "UNKNOWN");
        QCOMPARE(FS::getFilesystemTypeName(FilesystemType::EXT_2_3_4), "EXT2/3/4");
    }

    void findsTheVolumeOfAPathToCome()
    {
        const QTemporaryDir folder;
        makeFiles(folder.path(), {"file"});
        QCOMPARE(FS::nearestExistentAncestor(folder.filePath("file")), folder.filePath("file"));
        QCOMPARE(FS::nearestExistentAncestor(folder.filePath("not/yet")), folder.path());
        QCOMPARE(FS::nearestExistentAncestor("not/yet"), QDir::currentPath());

        const FS::FilesystemInfo volume = FS::statFS(folder.filePath("not/yet"));
        QCOMPARE(volume.rootPath, FS::statFS(folder.path()).rootPath);
        QVERIFY(volume.bytesTotal > 0);
        QVERIFY(!volume.fsTypeName.isEmpty());
    }

    void refusesWhereFilesCannotBeCloned()
    {
        const QTemporaryDir folder;
        if (FS::canClone(folder.path(), folder.path()))
            QSKIP("Files can be cloned here");
        makeFiles(folder.path(), {"from/a"});
        const QString from = folder.filePath("from");
        const QString to = folder.filePath("to");

        FS::clone clone(from, to);
        QSignalSpy failed(&clone, &FS::clone::cloneFailed);
        QTest::ignoreMessage(QtWarningMsg, "Can not clone: not same device or not clone/reflink filesystem");
        QVERIFY(!clone(true));
        QCOMPARE(failed, QList<QVariantList>({{from, to}}));

        std::error_code error;
        QVERIFY(!FS::clone_file(from + "/a", folder.filePath("b"), error));
        QCOMPARE(error, std::errc::not_supported);
        QCOMPARE(listingOf(folder.path()), QStringList({"from/", "from/a"}));
    }

    /// Skipped unless TMPDIR lies on a file system that can clone, such as btrfs or XFS.
    void clones()
    {
        const QTemporaryDir folder;
        if (!FS::canClone(folder.path(), folder.path()))
            QSKIP("Temporary files do not lie on a file system that can clone");
        makeFiles(folder.path(), {"from/a", "from/b", "from/sub/c", "from/sub/left out", "to/b"});
        QFile::setPermissions(folder.filePath("from/a"), QFile::ReadOwner | QFile::ExeOwner);

        FS::clone clone(folder.filePath("from"), folder.filePath("to"));
        clone.setFilter(Filters::contains("left out"));
        QVERIFY(clone(true));
        QCOMPARE(clone.clonedCount(), 3);
        QCOMPARE(listingOf(folder.filePath("to")), QStringList{"b"});

        QSignalSpy failed(&clone, &FS::clone::cloneFailed);
        QVERIFY(!clone());
        QCOMPARE(clone.clonedCount(), 2);
        QCOMPARE(failed, QList<QVariantList>({{folder.filePath("from/b"), folder.filePath("to/b")}}));
        QCOMPARE(listingOf(folder.filePath("to")), QStringList({"a", "b", "sub/", "sub/c"}));
        QCOMPARE(contentOf(folder.filePath("to/sub/c")), "from/sub/c");
        QCOMPARE(QFile::permissions(folder.filePath("to/a")), QFile::permissions(folder.filePath("from/a")));
    }
};

QTEST_GUILESS_MAIN(tst_FileClone)
#include "tst_FileClone.moc"
