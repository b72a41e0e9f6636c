// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/Override.h"

#include "kit/FileListing.h"
#include "kit/FullDisk.h"
#include "kit/LogCapture.h"

#include <QTemporaryDir>
#include <QTest>

using namespace Override;

// Writes lists of a pack folder's files with createOverrides() and reads them back with
// readOverrides(), including lists that are linked, damaged or absent.
class tst_Override : public QObject
{
    Q_OBJECT

private slots:
    void listsTheFilesOfAFolder()
    {
        const QTemporaryDir folder;
        const QString pack = folder.filePath("pack");
        const QString lists = folder.filePath("instance/flame");
        makeFiles(pack, {"config/overrides.json", "mods/ü.jar", "empty/", ".hidden", ".git/head", "options.txt"});
        makeFiles(folder.path(), {"elsewhere/file"});
        // The linked folder contains a file, which must not show up in the list.
        QVERIFY(QFile::link(folder.filePath("elsewhere"), pack + "/link"));

        createOverrides("overrides", lists, pack);
        QStringList files = readOverrides("overrides", lists);
        // The order of the list is not part of what is tested.
        files.sort();
        QCOMPARE(files, (QStringList{".git/head", ".hidden", "config/overrides.json", "mods/ü.jar", "options.txt"}));
        // Five files give five line ends, so the last line is terminated too.
        QCOMPARE(contentOf(lists + "/overrides.txt").count('\n'), 5);

        {
            const FullDisk fullDisk;
            createOverrides("overrides", lists, pack);
        }
        // A failed write must leave the earlier list whole.
        QCOMPARE(readOverrides("overrides", lists).size(), 5);

        createOverrides("overrides", lists, pack + "/empty");
        // An empty folder still replaces the old list, with an empty one.
        QVERIFY(QFile::exists(lists + "/overrides.txt"));
        QCOMPARE(readOverrides("overrides", lists), QStringList());
    }

    void doesNotWriteThroughALink()
    {
        const QTemporaryDir folder;
        makeFiles(folder.path(), {"original", "pack/file", "flame/"});
        // The list's own path is a link here. It must be replaced, leaving its target as it was.
        QVERIFY(QFile::link(folder.filePath("original"), folder.filePath("flame/overrides.txt")));
        createOverrides("overrides", folder.filePath("flame"), folder.filePath("pack"));
        QCOMPARE(contentOf(folder.filePath("original")), "original");
        QCOMPARE(readOverrides("overrides", folder.filePath("flame")), QStringList("file"));
    }

    void readsNothingThatLeadsOutOfTheGameFolder()
    {
        const QTemporaryDir folder;
        QFile file(folder.filePath("overrides.txt"));
        QVERIFY(file.open(QFile::WriteOnly));
        // The carriage return is stripped, the blank line stays as an empty entry, and the last
        // line counts without a line end. "mods/../../d" is dropped because it climbs out in the
        // end, although it starts inside.
        file.write("config/a.cfg\r\n\n../../b\n/etc/c\nmods/../../d\nmods/e.jar");
        file.close();
        QCOMPARE(readOverrides("overrides", folder.path()), (QStringList{"config/a.cfg", "", "mods/e.jar"}));

        const LogCapture log;
        // A missing list is an ordinary case: it gives no files and no log message.
        QCOMPARE(readOverrides("client-overrides", folder.path()), QStringList());
        QVERIFY(log.lines().isEmpty());
    }
};

QTEST_GUILESS_MAIN(tst_Override)
#include "tst_Override.moc"
