// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/ArchiveWriter.h"

#include "kit/FileListing.h"
#include "kit/FullDisk.h"
#include "kit/LogCapture.h"
#include "kit/TemporaryData.h"
#include "kit/TestArchive.h"

#include <QTest>

using BWRZip::ArchiveReader;
using BWRZip::ArchiveWriter;

// Checks creating archives from files on disk or from entries of another archive, mostly by
// reading the result back. A writer is opened, given files, and then closed, discarded or simply
// destroyed; the tests cover each of these endings. Others check what is refused, that existing
// files survive an abandoned archive, and that the disk writer follows no links.
class tst_ArchiveWriter : public QObject
{
    Q_OBJECT

    std::optional<TemporaryData> m_data;

private slots:
    void init() { m_data.emplace(); }

    void addsFilesAndLinks()
    {
        makeFiles(".", {"folder/file"});
        // Unusual permissions make sure that the comparison below sees copied ones and not the
        // defaults for new files.
        QVERIFY(QFile::setPermissions("folder/file", QFile::ReadOwner | QFile::ExeOwner));
        QVERIFY(QFile::link("file", "folder/link"));
        // Names outside ASCII have to come back unchanged from the archive.
        const QStringList names = {"\u00e9t\u00e9/\u65e5\u672c", "link"};
        {
            ArchiveWriter writer("a.zip");
            QVERIFY(writer.open());
            QVERIFY(writer.addFile("folder/file", names[0]));
            QVERIFY(writer.addFile("folder/link", names[1]));
        } // the destructor finishes the archive

        const auto disk = ArchiveWriter::createDiskWriter();
        QStringList found;
        QVERIFY(ArchiveReader("a.zip").parse([&](ArchiveReader::File* file) {
            found << file->filename();
            // Without a root the entry gets its stored permissions as they are. The files are
            // numbered by the names found so far, so "out1" is the file and "out2" the link.
            return file->writeFile(disk.get(), m_data->path("out" + QString::number(found.size())));
        }));
        QCOMPARE(found, names);
        QCOMPARE(contentOf("out1"), "folder/file");
        QCOMPARE(QFile::permissions("out1"), QFile::permissions("folder/file"));
        QCOMPARE(QFileInfo("out1").lastModified().toSecsSinceEpoch(),
                 QFileInfo("folder/file").lastModified().toSecsSinceEpoch());
        // The link was made with the relative target "file" but is stored with the full path, so
        // it still leads to the same file from another folder.
        QVERIFY(listingOf(".").contains("out2 -> " + m_data->path("folder/file")));
    }

    void copiesEntriesOfAnotherArchive()
    {
        writeArchive("from.tar", {{"folder/"}, {"folder/file", QByteArray(100'000, 'x')}});
        ArchiveWriter writer("to.zip");
        QVERIFY(writer.open());
        // The callback returns the result of addFile, so an entry that cannot be copied makes the
        // whole walk fail.
        QVERIFY(ArchiveReader("from.tar").parse([&](ArchiveReader::File* file) { return writer.addFile(file); }));
        QVERIFY(writer.close());
        const auto file = ArchiveReader("to.zip").goToFile("folder/file");
        QVERIFY(file);
        QCOMPARE(file->readAll(), QByteArray(100'000, 'x'));
        QCOMPARE(file->dateTime(), QDateTime::fromSecsSinceEpoch(1'600'000'000));
    }

    void refusesWhatIsNoFile_data()
    {
        QTest::addColumn<QString>("path");
        QTest::addColumn<QString>("message");
        QTest::newRow("missing") << "missing"
                                 << "File does not exist: \"missing\"";
        QTest::newRow("broken link") << "broken"
                                     << "File does not exist: \"broken\"";
        QTest::newRow("folder") << "folder"
                                << "Unsupported file type: \"folder\"";
    }
    void refusesWhatIsNoFile()
    {
        QFETCH(QString, path);
        makeFiles(".", {"folder/"});
        // The link itself exists but its target does not, and it is reported in the same way as a
        // missing file.
        QVERIFY(QFile::link("gone", "broken"));
        ArchiveWriter writer("a.zip");
        QVERIFY(writer.open());
        LogCapture log;
        QVERIFY(!writer.addFile(path, path));
        // Asking for the value at index 0 gives an empty text when nothing was logged, so the
        // comparison fails cleanly instead of reading beyond the list.
        QTEST(log.texts(QtCriticalMsg).value(0), "message");
    }

    void keepsWhatIsThereWhenItGivesUp()
    {
        makeFiles(".", {"folder/file", "old.zip"});
        const QStringList before = listingOf(".");
        LogCapture log;
        ArchiveWriter nameless("");
        QVERIFY(!nameless.open());
        // Closing a writer that was never opened counts as success, as there is nothing to finish.
        QVERIFY(nameless.close());
        QVERIFY(log.contains("Archive m_filename not set."));

        ArchiveWriter folder("folder");
        QVERIFY(!folder.open());
        QVERIFY(log.contains("Failed to open archive file: \"folder\" - "));
        for (const char* archive : {"new.zip", "old.zip"}) {
            ArchiveWriter writer(archive);
            // For "old.zip" the input has the same path as the output. Adding it works and its
            // content survives the discard, so the old file must stay in place while the new
            // archive is being written.
            QVERIFY(writer.open() && writer.addFile("old.zip", "file"));
            // The destructor runs right after this and would finish an open archive, so discarding
            // must leave it nothing to do.
            writer.discard();
        }
        QCOMPARE(listingOf("."), before);
        QCOMPARE(contentOf("old.zip"), "old.zip");
    }

    void noticesAFullDisk()
    {
        makeFiles(".", {"small"});
        const FullDisk full;
        ArchiveWriter writer("a.zip");
        QVERIFY(writer.open());
        QVERIFY(writer.addFile("small", "small")); // stays in a buffer
        // A successful addFile does not prove that the data reached the disk. The buffer is
        // written on closing, so callers must check this result too.
        QVERIFY(!writer.close());
    }

    void diskWriterGoesThroughNoLink()
    {
        makeFiles(".", {"real/"});
        QVERIFY(QFile::link("real", "link"));
        writeArchive("a.zip", {{"file"}});
        const auto disk = ArchiveWriter::createDiskWriter();
        // The first path passes through a link. The second contains "..", which is refused
        // although it leads back to an ordinary place.
        for (const char* path : {"link/file", "real/../file"}) {
            const auto file = ArchiveReader("a.zip").goToFile("file");
            QVERIFY(!file->writeFile(disk.get(), m_data->path(path)));
        }
        QCOMPARE(listingOf("real"), QStringList());
    }
};

QTEST_GUILESS_MAIN(tst_ArchiveWriter)
#include "tst_ArchiveWriter.moc"
