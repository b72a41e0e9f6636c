// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/ZipTasks.h"

#include "core/FileSystem.h"
#include "formats/ArchiveOperations.h"
#include "formats/ArchiveReader.h"
#include "kit/FileListing.h"
#include "kit/FullDisk.h"
#include "kit/HeldFile.h"
#include "kit/LogCapture.h"
#include "kit/TemporaryData.h"
#include "kit/TestArchive.h"

#include <QSignalSpy>
#include <QTest>

using BWRZip::ExportToZipTask;
using BWRZip::ExtractZipTask;

// Runs the export and extraction tasks against real files and archives in a temporary folder. Each
// test prepares files, starts a task and looks at its signals, its fail reason and what is left on
// disk. Failed or aborted tasks must take back their own output and spare an older archive. Since
// the work happens on threads of the global pool, the tests use signals, held files and
// waitForDone() to meet a task in a known state.
class tst_ZipTasks : public QObject
{
    Q_OBJECT

    std::optional<TemporaryData> m_data;

    // False means that the task failed, was aborted or did not finish within a minute. wait() only
    // notices signals emitted after it was called, so the task has to finish through the event
    // loop and not within start().
    static bool run(Task& task)
    {
        QSignalSpy finished(&task, &Task::finished);
        task.start();
        return finished.wait(60'000) && task.wasSuccessful();
    }

    /// Starts the task, and returns while its worker still processes the first of many files.
    static void startAndSeeWork(Task& task)
    {
        QSignalSpy status(&task, &Task::status);
        task.start();
        // Only the messages about single files contain ": ", as in "Compressing: config/a.txt";
        // "Adding files..." does not. wait() also runs the event loop, through which the worker's
        // messages arrive. The loop gives up after a minute without a new status.
        while (!task.getStatus().contains(": ") && status.wait(60'000)) {
        }
    }

    static QList<QFileInfo> filesIn(const QString& folder)
    {
        QList<QFileInfo> files;
        BWRZip::collectFileListRecursively(folder, {}, &files);
        return files;
    }

    /// A file so large that its export cannot end before the test looks.
    static QList<QFileInfo> hugeFile()
    {
        makeFiles("from", {"file"});
        // Resizing writes no data, so a file system that supports sparse files hardly needs any
        // space for the 100 GB.
        if (!QFile::resize("from/file", 100'000'000'000))
            qFatal("Cannot make a huge file");
        return {QFileInfo("from/file")};
    }

private slots:
    // QtTest calls this before each test function and each data row. emplace() destroys the
    // previous folder first, so no test sees the files of another.
    void init() { m_data.emplace(); }

    void exportsFiles()
    {
        // makeFiles() writes a file's own name into it, which is why "b" is expected as the
        // content of "b" below.
        makeFiles("from", {"config/a.txt", "b", "excluded"});
        ExportToZipTask task("a.zip", QString("from"), filesIn("from"), "overrides/");
        task.setExcludeFiles({"excluded"});
        // The prefix "overrides/" applies to the files of the folder but not to extra files, which
        // come first in the archive.
        task.addExtraFile("manifest.json", "{}");
        QVERIFY(task.canAbort());
        QSignalSpy status(&task, &Task::status);
        QSignalSpy progress(&task, &Task::progress);
        QVERIFY(run(task));

        BWRZip::ArchiveReader reader("a.zip");
        QVERIFY(reader.collectFiles(false));
        QCOMPARE(reader.getFiles(), QStringList({"manifest.json", "overrides/config/a.txt", "overrides/b"}));
        QCOMPARE(reader.goToFile("overrides/b")->readAll(), "b");
        QCOMPARE(status.size(), 4);
        QCOMPARE(status.first(), QVariantList{"Adding files..."});
        // The status names the file relative to the folder, without the prefix that it gets in the
        // archive.
        QCOMPARE(status.at(1), QVariantList{"Compressing: config/a.txt"});
        QCOMPARE(progress.last(), QVariantList({3, 3}));
    }

    /// The file is compressed in parts, one per core.
    void exportsLargeFiles()
    {
        QDir().mkpath("from");
        for (const int size : {0, 1024 * 1024, 3'000'000}) {
            QByteArray content;
            // The growing numbers make every stretch of the content different, so parts joined in
            // the wrong order would not go unnoticed.
            while (content.size() < size)
                content += QByteArray::number(content.size() * 12'345) + '\n';
            FS::write("from/" + QString::number(size), content.first(size));
        }
        // The empty file is also the one that is executable and cannot be written, to see that
        // permissions survive the round trip.
        QVERIFY(QFile::setPermissions("from/0", QFile::ReadOwner | QFile::ExeOwner));
        ExportToZipTask task("a.zip", QString("from"), filesIn("from"));
        QVERIFY(run(task) && BWRZip::extractDir("a.zip", "to"));
        QCOMPARE(listingOf("to"), listingOf("from"));
        for (const QString& name : listingOf("from")) {
            QCOMPARE(contentOf("to/" + name), contentOf("from/" + name));
            QCOMPARE(QFileInfo("to/" + name).isExecutable(), QFileInfo("from/" + name).isExecutable());
            // Times are compared in whole seconds, without any finer part that the file system
            // keeps.
            QCOMPARE(QFileInfo("to/" + name).lastModified().toSecsSinceEpoch(),
                     QFileInfo("from/" + name).lastModified().toSecsSinceEpoch());
        }
        // The files have 4,048,576 bytes together, so this shows that the parts really are
        // compressed.
        QVERIFY(QFileInfo("a.zip").size() < 2'000'000);
    }

    void exportsLinksOrWhatTheyLeadTo()
    {
        makeFiles("from", {"file"});
        // Both targets are relative to the folder "from", and the second link leads to the first.
        // Following must go through the whole chain to the file; otherwise the entry is a link
        // without content.
        QVERIFY(QFile::link("file", "from/link") && QFile::link("link", "from/link to link"));
        for (const bool follow : {false, true}) {
            ExportToZipTask task("a.zip", QString("from"), filesIn("from"), {}, follow);
            QVERIFY(run(task));
            const auto link = BWRZip::ArchiveReader("a.zip").goToFile("link to link");
            QCOMPARE(link->isFile(), follow);
            QCOMPARE(link->readAll(), follow ? "file" : "");
        }
    }

    void exportsFilesWhoseNamesAreNoText()
    {
        makeFiles("from", {"x"});
        // The byte f6 on its own is not valid UTF-8. The name goes through std::rename because a
        // QString could not carry it unchanged.
        QCOMPARE(std::rename("from/x", "from/W\xf6rld"), 0);
        ExportToZipTask task("a.zip", QString("from"), filesIn("from"), {}, true);
        QVERIFY(run(task));
        BWRZip::ArchiveReader reader("a.zip");
        QVERIFY(reader.collectFiles(true));
        QCOMPARE(reader.getFiles().size(), 1);
        // The entry's name in the archive is left open; it only has to be found again under the
        // name that the reader lists.
        QCOMPARE(reader.goToFile(reader.getFiles().first())->readAll(), "x");
        QCOMPARE(std::remove("from/W\xf6rld"), 0); // Qt cannot delete files with such names
    }

    void failedExportLeavesNoArchive_data()
    {
        QTest::addColumn<QString>("output");
        QTest::addColumn<QString>("folder");
        QTest::addColumn<QString>("reason");
        QTest::addColumn<QString>("kept"); // the file that existed at the output's path
        QTest::newRow("missing folder") << "old.zip"
                                        << "missing"
                                        << "Folder doesn't exist"
                                        << "old.zip";
        QTest::newRow("folder in the way") << "old"
                                           << "from"
                                           << "Could not create file\nFilename refers to a directory"
                                           << "old/file";
        QTest::newRow("missing file") << "new.zip"
                                      << "from"
                                      << "Could not read and compress gone"
                                      << "";
        QTest::newRow("missing file, older archive") << "old.zip"
                                                     << "from"
                                                     << "Could not read and compress gone"
                                                     << "old.zip";
    }
    void failedExportLeavesNoArchive()
    {
        QFETCH(QString, output);
        QFETCH(QString, folder);
        QFETCH(QString, reason);
        QFETCH(QString, kept);
        // A trailing slash makes a folder. The old files contain their own names, so the
        // comparison at the end shows whether they were touched.
        makeFiles(".", {"from/", "old.zip", "old/file"});
        ExportToZipTask task(output, folder, {QFileInfo("from/gone")});
        QVERIFY(!run(task));
        QCOMPARE(task.failReason(), reason);
        // Without an older file, not even a partial archive may remain at the output's path.
        QCOMPARE(QFileInfo::exists(output), !kept.isEmpty());
        QCOMPARE(contentOf(kept), kept);
    }

    void leavesOutWhatHasVanished()
    {
        makeFiles("from", {"a"});
        ExportToZipTask task("a.zip", QString("from"), {QFileInfo("from/gone"), QFileInfo("from/a")});
        // With this setting a missing file is skipped, while the same situation makes the export
        // fail in the test above.
        task.setFilesMayVanish(true);
        QVERIFY(run(task));
        BWRZip::ArchiveReader reader("a.zip");
        QVERIFY(reader.collectFiles(true));
        QCOMPARE(reader.getFiles(), QStringList("a"));
    }

    void saysThatTheDiskIsFull()
    {
        makeFiles(".", {"from/a long name for content"});
        // The archive and both tasks are prepared while there is still space.
        writeArchive("a.zip", {{"file", "content"}});
        ExportToZipTask exporting("b.zip", QString("from"), {QFileInfo("from/a long name for content")});
        ExtractZipTask extracting("a.zip", QString("target"), "");
        {
            // Lives only as long as the tasks run, so that the comparisons below work under normal
            // conditions again.
            const FullDisk full;
            QVERIFY(!run(exporting) && !run(extracting));
        }
        QCOMPARE(exporting.failReason(), "A zip error occurred\nFile too large");
        QCOMPARE(extracting.failReason(),
                 "Failed to extract file file to " + m_data->path("target/file") + "\nFile too large");
    }

    void abortedExportLeavesTheOlderArchive()
    {
        makeFiles(".", {"a.zip"});
        ExportToZipTask task("a.zip", QString("from"), hugeFile());
        // A task that has not been started cannot be aborted.
        QVERIFY(!task.abort());
        startAndSeeWork(task);
        QVERIFY(task.abort());
        // Created only after abort(), so the signal must arrive later through the event loop, once
        // the worker has stopped.
        QSignalSpy aborted(&task, &Task::aborted);
        QVERIFY(aborted.wait());
        QCOMPARE(contentOf("a.zip"), "a.zip");

        ExportToZipTask abortedAtOnce("a.zip", QString("from"), {});
        // The first status is emitted within start(), so this aborts the task before start() has
        // returned.
        connect(&abortedAtOnce, &Task::status, &abortedAtOnce, &Task::abort);
        abortedAtOnce.start();
        QVERIFY(abortedAtOnce.wasAborted());
        // A worker may outlast the aborted task. Only when the pool is idle is it certain that
        // nothing will still replace the archive.
        QVERIFY(QThreadPool::globalInstance()->waitForDone());
        QCOMPARE(contentOf("a.zip"), "a.zip");
    }

    /// A task can be deleted at any time, even while its worker waits for a file.
    void canBeLetGoOf()
    {
        makeFiles("from", {"file"});
        auto exporting = std::make_unique<ExportToZipTask>("a.zip", QString("from"), filesIn("from"));
        QThreadPool* const threads = QThreadPool::globalInstance();
        // Starts from an idle pool, so that the one active thread counted below must be this
        // export's worker.
        QVERIFY(threads->waitForDone());
        {
            const HeldFile file("from/file");
            exporting->start();
            QTRY_VERIFY(file.isAwaited());
            // Deletes the task while its worker is stuck on the held file. The count that follows
            // shows that the destructor did not wait for the worker, which would have blocked
            // forever here.
            exporting.reset();
            QCOMPARE(threads->activeThreadCount(), 1);
        }
        writeArchive("b.zip", QList<ArchivedEntry>(5'000, {"file"}));
        auto extracting = std::make_unique<ExtractZipTask>("b.zip", QString("target"), "");
        {
            const HeldFile archive("b.zip");
            extracting->start();
            QTRY_VERIFY(archive.isAwaited());
            // Deletes the first task while its worker waits for the archive. The new one is not
            // started yet, so a target folder seen below could only come from the deleted task.
            extracting = std::make_unique<ExtractZipTask>("b.zip", QString("target"), "");
        }
        QVERIFY(threads->waitForDone());
        QVERIFY(!QFileInfo::exists("target")); // its owner may have deleted the folder
        // Now the task is deleted in the middle of its work. The file unpacked so far must vanish
        // again, though the empty target folder stays.
        startAndSeeWork(*extracting);
        extracting.reset();
        QVERIFY(threads->waitForDone());
        QCOMPARE(listingOf("."), QStringList({"b.zip", "from/", "from/file", "target/"}));
    }

    void extractsBelowAPrefix()
    {
        // Only what lies below "top/" is extracted, without that prefix. The colon is allowed in
        // file names here and must not be replaced.
        writeArchive("a.zip", {{"top/"}, {"top/a:b", "content"}, {"other/c"}});
        ExtractZipTask task("a.zip", QString("target"), "top/");
        QSignalSpy status(&task, &Task::status);
        QSignalSpy progress(&task, &Task::progress);
        QVERIFY(run(task));
        QCOMPARE(listingOf("target"), QStringList{"a:b"});
        QCOMPARE(contentOf("target/a:b"), "content");
        QCOMPARE(status.first(), QVariantList{"Extracting files..."});
        QCOMPARE(status.last(), QVariantList{"Unpacking: a:b"});
        QCOMPARE(progress.last(), QVariantList({3, 2})); // folders and special files are counted too, but not expected
    }

    void warnsOfAnEmptyArchive()
    {
        // An archive with nothing but a folder counts as empty, which is a warning and not a
        // failure.
        writeArchive("a.zip", {{"folder/"}});
        ExtractZipTask task("a.zip", QString("target"), "");
        QVERIFY(run(task));
        QCOMPARE(task.warnings(), QStringList{"Extracting empty archives seems odd..."});
    }

    void takesBackAFailedExtraction_data()
    {
        // The name of the archive's last entry; if it is empty, no archive is written at all.
        QTest::addColumn<QByteArray>("last");
        QTest::addColumn<QString>("reason"); // %1 is the target
        QTest::newRow("outside") << QByteArray("../outside")
                                 << "Extracting outside was cancelled, because it was effectively outside of the "
                                    "target path %1";
        QTest::newRow("wrong checksum")
            << QByteArray("damaged")
            << "Failed to extract file damaged to %1/damaged\nZIP bad CRC: 0xc180ceb3 should be 0xfec530a9";
        QTest::newRow("no archive") << QByteArray()
                                    << "Failed to enumerate files in archive\nNo such file or directory";
    }
    void takesBackAFailedExtraction()
    {
        QFETCH(QByteArray, last);
        QFETCH(QString, reason);
        if (!last.isEmpty()) {
            // The first entry is fine and is unpacked before the last one fails, so the empty
            // target below shows that it was removed again.
            writeArchive("a.zip", {{"first"}, {last, "content"}});
            // The replacement has the same length, so the archive's structure stays intact and
            // only the checksum no longer matches.
            damage("a.zip", "content", "CONTENT");
        }
        ExtractZipTask task("a.zip", QString("target"), "");
        QVERIFY(!run(task));
        QCOMPARE(task.failReason(), reason.replace("%1", m_data->path("target")));
        QCOMPARE(listingOf("target"), QStringList());
        QVERIFY(!QFile::exists("outside"));
    }

    void asksForAnArchiveWithoutAPassword_data()
    {
        QTest::addColumn<QByteArray>("encryption");
        QTest::newRow("ZipCrypto") << QByteArray("zipcrypt");
        QTest::newRow("AES") << QByteArray("aes256");
    }
    void asksForAnArchiveWithoutAPassword()
    {
        QFETCH(QByteArray, encryption);
        archive* const out = archive_write_new();
        archive_write_set_format_zip(out);
        // Checked because libarchive can be built without support for a cipher; the test would
        // otherwise go on with an archive that is not encrypted.
        QCOMPARE(archive_write_set_options(out, "zip:encryption=" + encryption), ARCHIVE_OK);
        archive_write_set_passphrase(out, "secret");
        archive_write_open_filename(out, "a.zip");
        writeEntries(out, {{"folder/"}, {"folder/file", "content"}});

        ExtractZipTask task("a.zip", QString("target"), "");
        QVERIFY(!run(task));
        QVERIFY2(task.failReason().startsWith("The archive needs a password."), qPrintable(task.failReason()));
        // whyUnreadable() must give the same text as the task, and an empty one for an archive
        // that can be read.
        QCOMPARE(BWRZip::whyUnreadable("a.zip"), task.failReason());
        writeArchive("a.zip", {{"file", "content"}});
        QCOMPARE(BWRZip::whyUnreadable("a.zip"), "");
    }

    void abortedExtractionIsTakenBack()
    {
        // With 5,000 entries the worker is still busy when the abort comes.
        writeArchive("a.zip", QList<ArchivedEntry>(5'000, {"file"}));
        ExtractZipTask task("a.zip", QString("target"), "");
        startAndSeeWork(task);
        QVERIFY(task.abort());
        // The target may only be examined after this signal, as the worker can still be writing
        // when abort() returns.
        QSignalSpy aborted(&task, &Task::aborted);
        QVERIFY(aborted.wait());
        QCOMPARE(listingOf("target"), QStringList());
    }

    /// Later steps follow the links, too, and some of them cannot be aborted.
    void endlessLinksCanBeAborted()
    {
        QList<ArchivedEntry> entries{{"30/file"}};
        for (int folder = 0; folder < 30; ++folder) {
            // Both links of a folder lead to the next one, so each level doubles the paths: 30
            // levels make 2^30, more than a billion ways to the one file, out of only 61 entries.
            for (const char* link : {"/a", "/b"})
                entries.append({QByteArray::number(folder) + link, {}, "../" + QByteArray::number(folder + 1)});
        }
        writeArchive("a.zip", entries);
        ExtractZipTask task("a.zip", QString("target"), "");
        task.start();
        // All entries are unpacked at this point and the task is not finished, so the abort meets
        // it while it deals with the links.
        QTRY_COMPARE(task.getProgress(), entries.size());
        QVERIFY(task.abort());
        QTRY_VERIFY(task.isFinished());
        QVERIFY(!task.wasSuccessful());
    }
};

QTEST_GUILESS_MAIN(tst_ZipTasks)
#include "tst_ZipTasks.moc"
