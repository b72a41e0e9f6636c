// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"

#include "kit/FileListing.h"
#include "kit/OrdinaryUser.h"

#include <QTemporaryDir>
#include <QTest>
#include <QThreadPool>

class tst_FileMove : public QObject
{
    Q_OBJECT

    std::unique_ptr<QTemporaryDir> m_folder;

    QString at(const QString& path) const { return m_folder->filePath(path); }

private slots:
    void init() { m_folder = std::make_unique<QTemporaryDir>(); }

    void renames()
    {
        makeFiles(at("a"), {"file", "sub/x"});
        QVERIFY(FS::move(at("a"), at("new/parent/b")));
        QCOMPARE(listingOf(at("new")),
                 QStringList({"parent/", "parent/b/", "parent/b/file", "parent/b/sub/", "parent/b/sub/x"}));
        QVERIFY(FS::move(at("new/parent/b/file"), at("new/parent/b/sub/x")));
        QCOMPARE(contentOf(at("new/parent/b/sub/x")), "file");

        QTest::ignoreMessage(QtWarningMsg, "Failed to move file: No such file or directory 2");
        QVERIFY(!FS::move(at("none"), at("some")));
    }

    void refusesToMoveAFolderIntoItself_data()
    {
        QTest::addColumn<QString>("source");
        QTest::addColumn<QString>("destination");
        QTest::newRow("itself") << "a"
                                << "a/";
        QTest::newRow("inside") << "a"
                                << "a/sub/new/b";
        QTest::newRow("inside by a link") << "a"
                                          << "link/b";
        QTest::newRow("dots") << "a"
                              << "a/../a/b";
        QTest::newRow("over its parent, and back by name") << "a/sub"
                                                           << "a";
        QTest::newRow("onto a link to itself") << "a"
                                               << "link";
        QTest::newRow("onto a link into it") << "a"
                                             << "sublink";
    }
    void refusesToMoveAFolderIntoItself()
    {
        QFETCH(QString, source);
        QFETCH(QString, destination);
        makeFiles(at("a"), {"file", "sub/sub/x"});
        QVERIFY(QFile::link(at("a"), at("link")));
        QVERIFY(QFile::link(at("a/sub"), at("sublink")));
        const QStringList before = listingOf(at("."));

        QVERIFY(!FS::move(at(source), at(destination)));
        QVERIFY(!FS::moveByCopy(at(source), at(destination)));
        QCOMPARE(listingOf(at(".")), before);
    }

    void takesNoEmptyPathForTheWorkingDirectory()
    {
        makeFiles(at("data"), {"world/level"});
        const QStringList before = listingOf(at("."));
        const QString workingFolder = QDir::currentPath();
        QDir::setCurrent(at("data"));
        const bool moved = FS::move("", at("b")) || FS::move("world", "");
        QDir::setCurrent(workingFolder);
        QVERIFY(!moved);
        QCOMPARE(listingOf(at(".")), before);
    }

    void movesALinkIntoTheFolderItNames()
    {
        makeFiles(at("a"), {"file"});
        QVERIFY(QFile::link(at("a"), at("link")));
        QVERIFY(FS::move(at("link"), at("a/link")));
        QCOMPARE(listingOf(at("a")), QStringList({"file", "link -> " + at("a")}));
    }

    void movesToAnotherDevice()
    {
        const QTemporaryDir device("/dev/shm/tst_FileMove-XXXXXX");
        if (!device.isValid())
            QSKIP("No second file system at /dev/shm");
        makeFiles(at("a"), {".hidden", "sub/file", "empty/inner/"});
        QFile::link("sub/file", at("a/filelink"));
        QFile::link("sub", at("a/folderlink"));
        QFile::link("gone", at("a/broken"));
        const QStringList whole = listingOf(at("a"));
        const auto onlyMine = QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner;
        for (const char* folder : {"a", "a/sub", "a/empty/inner"})
            QVERIFY(QFile::setPermissions(at(folder), onlyMine));

        makeFiles(device.path(), {"taken/sub/file"});
        QVERIFY(!FS::move(at("a"), device.filePath("taken")));
        QCOMPARE(listingOf(at("a")), whole);

        QVERIFY(FS::move(at("a/"), device.filePath("b/")));
        QCOMPARE(listingOf(device.filePath("b")), whole);
        for (const char* folder : {"b", "b/sub", "b/empty/inner"})
            QVERIFY(!(QFile::permissions(device.filePath(folder)) & QFile::ReadOther));
        QVERIFY(!QFileInfo::exists(at("a")));

        makeFiles(at("."), {"empty/"});
        QVERIFY(FS::move(at("empty"), device.filePath("new/empty")));
        QVERIFY(QFile::link(device.filePath("b"), at("link")));
        QVERIFY(FS::move(at("link"), device.filePath("new/link")));
        QCOMPARE(listingOf(device.filePath("new")), QStringList({"empty/", "link -> " + device.filePath("b")}));

        makeFiles(at("."), {"file"});
        QVERIFY(FS::move(at("file"), device.filePath("taken/sub/file")));
        QCOMPARE(contentOf(device.filePath("taken/sub/file")), "file");
    }

    void movesToAnotherDeviceAllOrNothing()
    {
        const OrdinaryUser user;
        const QTemporaryDir home;
        const QTemporaryDir device("/dev/shm/tst_FileMove-XXXXXX");
        if (!device.isValid())
            QSKIP("No second file system at /dev/shm");
        makeFiles(home.path(), {"a/locked/x", "a/y"});
        QVERIFY(QFile::link("/proc/1/root/x", home.filePath("a/link to a place of others")));
        const QStringList whole = listingOf(home.filePath("a"));
        constexpr auto locked = QFile::ReadOwner | QFile::ExeOwner;
        QVERIFY(QFile::setPermissions(home.filePath("a/locked"), locked));

        QVERIFY(QFile::setPermissions(home.path(), locked));
        QVERIFY(!FS::move(home.filePath("a"), device.filePath("b")));
        QCOMPARE(listingOf(home.filePath("a")), whole);
        QCOMPARE(listingOf(device.path()), QStringList());

        QVERIFY(QFile::setPermissions(home.path(), locked | QFile::WriteOwner));
        QVERIFY(FS::move(home.filePath("a"), device.filePath("b")));
        QCOMPARE(listingOf(device.filePath("b")), whole);
        QCOMPARE(listingOf(home.path()), QStringList());
        QVERIFY(FS::deletePath(device.filePath("b"))); // Qt cannot delete files with such names
    }

    void deletes()
    {
        makeFiles(at("a"), {"x", "sub/y"});
        QVERIFY(QFile::link(at("a"), at("link")));
        QVERIFY(FS::deletePath(at("link/")));
        QVERIFY(FS::deletePath(at("missing")));
        QVERIFY(FS::deleteContents(at("missing")));
        QCOMPARE(listingOf(at(".")), QStringList({"a/", "a/sub/", "a/sub/y", "a/x"}));

        QTest::ignoreMessage(QtWarningMsg, QRegularExpression("^Attempted to delete contents of non-directory path:"));
        QVERIFY(!FS::deleteContents(at("a/x")));
        QVERIFY(FS::deleteContents(at("a")));
        QCOMPARE(listingOf(at(".")), QStringList{"a/"});
        QVERIFY(FS::deletePath(at("a")));
        QVERIFY(!QFileInfo::exists(at("a")));
    }

    void deletesInTheBackground()
    {
        m_folder.reset();
        const OrdinaryUser user;
        m_folder = std::make_unique<QTemporaryDir>();
        makeFiles(at("."), {"a/locked/x", "b/x", "b.old/y"}); // left by an earlier, interrupted run
        QVERIFY(QFile::setPermissions(at("a/locked"), QFile::ReadOwner | QFile::ExeOwner));
        for (const char* path : {"a", "b", "missing"}) {
            FS::deleteInBackground(at(path));
            QVERIFY(!QFileInfo::exists(at(path)));
        }
        FS::deleteInBackground({});
        QVERIFY(QThreadPool::globalInstance()->waitForDone());
        QCOMPARE(listingOf(at(".")), QStringList());
    }

    void trashes_data()
    {
        QTest::addColumn<QString>("home");
        QTest::addColumn<QString>("name");
        QTest::addColumn<bool>("works");
        QTest::newRow("usual") << "home"
                               << "x" << true;
        QTest::newRow("no trash can be made") << "data/file"
                                              << "x" << false;
        QTest::newRow("its records cannot be written") << "locked"
                                                       << "x" << false;
        QTest::newRow("the name is too long for its record") << "home" << QString(250, 'x') << false;
    }
    void trashes()
    {
        QFETCH(QString, home);
        QFETCH(QString, name);
        QFETCH(bool, works);
        makeFiles(at("data"), {"file", "mods/" + name});
        makeFiles(at("locked"), {"Trash/files/"});
        QVERIFY(QFile::link("/proc", at("locked/Trash/info"))); // not even root can create files there
        const QStringList before = listingOf(at("data"));
        const QString workingFolder = QDir::currentPath();
        const QByteArray realHome = qgetenv("HOME");
        qputenv("HOME", at(".").toUtf8()); // else the items would go to another disk's trash
        qputenv("XDG_DATA_HOME", at(home).toUtf8());
        QDir::setCurrent(at("data"));

        QString trashed;
        const bool result = FS::trash("mods/" + name, &trashed);
        QDir::setCurrent(workingFolder);
        qunsetenv("XDG_DATA_HOME");
        qputenv("HOME", realHome);
        QCOMPARE(result, works);
        QCOMPARE(trashed, works ? at("home/Trash/files/x") : QString());
        if (works)
            QCOMPARE(contentOf(trashed), "mods/x");
        else
            QCOMPARE(listingOf(at("data")), before);
    }
};

QTEST_GUILESS_MAIN(tst_FileMove)
#include "tst_FileMove.moc"
