// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/ProfileUtils.h"

#include "core/FileSystem.h"

#include "kit/FullDisk.h"
#include "kit/JsonText.h"
#include "kit/LogCapture.h"
#include "kit/TemporaryData.h"

#include <QTest>

using namespace ProfileUtils;

// Checks how version files are saved to disk and read from it. Saving reports failure by its
// result and a log message, and leaves an existing file as it was. Reading gives a version file
// even if there is nothing to read: it is then marked as unreadable, takes its uid and name from
// the file name and carries the reason as a problem. File names are relative, so a test creates
// its TemporaryData before it touches a file.
class tst_ProfileUtils : public QObject
{
    Q_OBJECT

private slots:
    void savesAndReads()
    {
        TemporaryData data;
        QVERIFY(saveJsonFile(jsonDocument("{'uid': 'b', 'name': 'N', 'order': 3}"), "a.json"));
        // The keys come out in alphabetical order, whatever their order in the source, so the
        // saved text does not depend on how the object was built.
        QCOMPARE(FS::read("a.json"), "{\n    \"name\": \"N\",\n    \"order\": 3,\n    \"uid\": \"b\"\n}\n");
        QCOMPARE(parseJsonFile(QFileInfo("a.json"), false)->uid, "b");
        QCOMPARE(parseJsonFile(QFileInfo("a.json"), true)->order, 3);
    }

    void keepsTheOldFileWhenSavingFails()
    {
        TemporaryData data;
        LogCapture log;
        FS::write("a.json", "old");
        {
            // The block ends the full disk before the old file is read and the next file is saved.
            const FullDisk full;
            QVERIFY(!saveJsonFile(jsonDocument("{'uid': 'b'}"), "a.json"));
        }
        QCOMPARE(FS::read("a.json"), "old");
        QVERIFY(log.contains("Couldn't save \"a.json\" error: "));
        // The folder is not created on the way, so this fails on opening, with another message
        // than a failure while writing.
        QVERIFY(!saveJsonFile(jsonDocument("{}"), "missing/a.json"));
        QVERIFY(log.contains("Couldn't open \"missing/a.json\" for writing: "));
    }

    void explainsWhatItCannotRead_data()
    {
        QTest::addColumn<QByteArray>("text"); // null: there is no file
        QTest::addColumn<QString>("problem"); // %1 is the folder

        QTest::newRow("no file") << QByteArray()
                                 << "Unable to open the version file net.minecraftforge.json: No such file or "
                                    "directory.";
        QTest::newRow("first line") << QByteArray("no")
                                    << "Unable to process the version file net.minecraftforge.json: illegal value at "
                                       "line 1 column 1.";
        QTest::newRow("third line") << QByteArray("{\n  \"uid\": \"a\",\n  \"name\": x\n}")
                                    << "Unable to process the version file net.minecraftforge.json: illegal number at "
                                       "line 3 column 10.";
        // This is one byte above the limit. The text is no valid JSON either, so the message also
        // shows that the size is checked first.
        QTest::newRow("too large") << QByteArray(FS::maxReadSize + 1, ' ') << "%1/net.minecraftforge.json is too large";
        QTest::newRow("wrong structure") << QByteArray("[1, 2]") << "%1/net.minecraftforge.json is not an object";
    }
    void explainsWhatItCannotRead()
    {
        QFETCH(QByteArray, text);
        QFETCH(QString, problem);
        TemporaryData data;
        if (!text.isNull())
            FS::write("net.minecraftforge.json", text);

        const VersionFilePtr patch = parseJsonFile(QFileInfo("net.minecraftforge.json"), false);
        QVERIFY(!patch->isReadable);
        // Only the last suffix is cut off: a uid contains dots itself, and cutting at the first
        // one would leave "net".
        QCOMPARE(patch->uid, "net.minecraftforge");
        QCOMPARE(patch->name, "net.minecraftforge");
        QCOMPARE(patch->getProblems().size(), 1);
        // The folder is known only now, so the rows hold a placeholder for it.
        QCOMPARE(patch->getProblems().first().description, problem.replace("%1", QDir::currentPath()));
        QCOMPARE(patch->getProblemSeverity(), ProblemSeverity::Error);
    }
};

QTEST_GUILESS_MAIN(tst_ProfileUtils)
#include "tst_ProfileUtils.moc"
