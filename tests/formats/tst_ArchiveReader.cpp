// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/ArchiveReader.h"

#include "core/FileSystem.h"
#include "formats/ArchiveWriter.h"
#include "kit/FileListing.h"
#include "kit/FullDisk.h"
#include "kit/LogCapture.h"
#include "kit/TemporaryData.h"
#include "kit/TestArchive.h"
#include "tasks/WorkerTask.h"

#include <QSemaphore>
#include <QTest>

#include <climits>
#include <clocale>

#include <sys/stat.h>

using BWRZip::ArchiveReader;

// Checks how archives are read: walking the entries with a callback, collecting and looking up
// names, reading one entry's data, and writing entries to disk. The extraction tests share a
// helper that sends each entry through one disk writer into the folder "target" and stops at the
// first refusal. Many inputs are damaged, cut short or hold links that lead elsewhere; the tests
// then check both the result and that nothing appears outside the target. Each test starts with a
// new temporary folder, to which relative paths refer.
class tst_ArchiveReader : public QObject
{
    Q_OBJECT

    std::optional<TemporaryData> m_data;

    /// Extracts into the folder "target", until an entry is refused.
    static bool extract(const QString& archive)
    {
        const QDir root("target");
        const auto disk = BWRZip::ArchiveWriter::createDiskWriter();
        return ArchiveReader(archive).parse([&](ArchiveReader::File* file) {
            // An absolute entry name comes back from absoluteFilePath unchanged, and ".." is
            // merely joined on, so the path alone may lead anywhere. The root is passed along for
            // writeFile to check against. Its result is returned, so a refused entry ends the walk
            // and makes the helper return false.
            return file->writeFile(disk.get(), root.absoluteFilePath(file->filename()), root, false);
        });
    }

private slots:
    void init() { m_data.emplace(); }

    void walksUntilStopped()
    {
        writeArchive("a.tar.gz", {{"folder/"}, {"folder/b", "content"}, {"c"}});
        ArchiveReader reader("a.tar.gz");
        QStringList names;
        const auto note = [&names](ArchiveReader::File* file) { names.append(file->filename()); };

        QVERIFY(reader.parse([&](ArchiveReader::File* file) {
            note(file);
            return true;
        }));
        QCOMPARE(names, QStringList({"folder/", "folder/b", "c"}));

        names.clear();
        // The second form of callback can stop the walk early and still succeed. "folder/" is no
        // file, so the walk goes on; "folder/b" sets the flag, and "c" is not reached. The same
        // reader starts again at the first entry for each walk.
        QVERIFY(reader.parse([&](ArchiveReader::File* file, bool& stop) {
            note(file);
            stop = file->isFile();
            return true;
        }));
        QCOMPARE(names, QStringList({"folder/", "folder/b"}));

        LogCapture log;
        // Returning false, unlike setting the flag, makes the whole walk fail and names the entry
        // in the log.
        QVERIFY(!reader.parse([&](ArchiveReader::File*) { return false; }));
        QVERIFY(log.contains("Failed to parse file: \"folder/\""));
        QVERIFY(!ArchiveReader("missing").parse([](ArchiveReader::File*) { return true; }));
        QVERIFY(log.contains("Failed to open archive file: \"missing\" - "));
    }

    void takesOneCompressionAroundATar_data()
    {
        QTest::addColumn<QString>("archive");
        QTest::addColumn<bool>("isTaken");
        QTest::newRow("zip") << "a.zip" << true;
        QTest::newRow("tar") << "a.tar" << true;
        QTest::newRow("gzip") << "a.tar.gz" << true;
        QTest::newRow("xz") << "a.tar.xz" << true;
        QTest::newRow("another compression") << "a.tar.bz2" << false;
        QTest::newRow("another format") << "a.7z" << false;
        QTest::newRow("zip in gzip") << "a.zip.gz" << false;
        QTest::newRow("gzip in gzip") << "a.tar.gz.gz" << false;
    }
    void takesOneCompressionAroundATar()
    {
        QFETCH(QString, archive);
        QFETCH(bool, isTaken);
        // Cutting off ".gz" leaves "a.zip" or "a.tar.gz" only for the two nested rows. For
        // "a.tar.gz" it leaves "a.tar", which is not treated as nested, so that archive is written
        // directly.
        const QString inner = archive.chopped(3);
        const bool isNested = inner == "a.zip" || inner == "a.tar.gz";
        writeArchive(isNested ? inner : archive, {{"file", "content"}});
        if (isNested) {
            ::archive* const out = archive_write_new();
            // The raw format stores the bytes of one entry without any header, so together with
            // the filter it yields a plain gzip file around the inner archive.
            archive_write_set_format_raw(out);
            archive_write_add_filter_gzip(out);
            archive_write_open_filename(out, QFile::encodeName(archive));
            writeEntries(out, {{"data", FS::read(inner)}});
        }
        ArchiveReader reader(archive);
        QCOMPARE(reader.collectFiles(true), isTaken);
        // A refused archive must leave the list empty and not offer the inner file as an entry
        // named "data".
        QCOMPARE(reader.getFiles(), isTaken ? QStringList{"file"} : QStringList());
    }

    /// Stops even in the middle of an entry, as a single entry can unpack to any size.
    void readsNothingForAnAbortedTask()
    {
        writeArchive("a.tar", {{"first", QByteArray(1'000'000, 'x')}, {"second"}});
        QSemaphore reached;
        QSemaphore aborted;
        qsizetype size = 0;
        QStringList names;
        WorkerTask<bool> task([&] {
            return ArchiveReader("a.tar").parse([&](ArchiveReader::File* file) {
                names += file->filename();
                // The callback reports that it is inside the first entry and then waits, so the
                // abort surely comes after the walk has begun and before the data is read.
                reached.release();
                aborted.acquire();
                size = file->readAll().size();
                return true;
            });
        });
        task.start();
        reached.acquire();
        QVERIFY(task.abort());
        // The second permit is for a callback on the second entry. Should the walk go on after
        // all, the test fails on the names instead of waiting forever.
        aborted.release(2);
        // The worker writes the names and the size without a lock, so they may be compared only
        // after it has finished.
        QVERIFY(QThreadPool::globalInstance()->waitForDone());
        QCOMPARE(names, QStringList{"first"});
        QVERIFY(size < 1'000'000);
    }

    void collectsNames()
    {
        writeArchive("a.tar", {{"folder/"}, {"file"}, {"link", "", "file"}});
        ArchiveReader files("a.tar");
        QVERIFY(files.collectFiles(true));
        QCOMPARE(files.getFiles(), QStringList{"file"});

        ArchiveReader all("a.tar");
        // Each call adds to the list without clearing it, so two calls give each name twice. With
        // false, folders and links are listed too; with true, only the plain file was.
        QVERIFY(all.collectFiles(false) && all.collectFiles(false));
        QCOMPARE(all.getFiles(), QStringList({"folder/", "file", "link", "folder/", "file", "link"}));
    }

    void knowsFilesAndFoldersInAnyCase()
    {
        writeArchive("a.zip", {{"Shaders/Core/main.fsh"}, {"level.dat"}, {"\xc3\x89t\xc3\xa9/x"}});
        ArchiveReader reader("a.zip");
        // The root exists even before any names have been collected, while a real entry is unknown
        // until then.
        for (const char* path : {"", "/", ".", "./"})
            QVERIFY(reader.exists(path));
        QVERIFY(!reader.exists("level.dat"));

        QVERIFY(reader.collectFiles(true));
        // Paths are cleaned before the lookup: doubled and outer slashes go, and "x/.." cancels
        // out. Folders are known from the paths of their files, as the archive has no entries for
        // them, and case is ignored beyond ASCII too.
        for (const char* path : {"shaders", "/shaders/", "SHADERS//core", "x/../LEVEL.DAT", "\xc3\xa9T\xc3\x89"})
            QVERIFY2(reader.exists(path), path);
        // Only whole names from the root on count: "shade" is part of a name, "core" is not at the
        // top, and "level.dat" is a file with nothing below it.
        for (const char* path : {"..", "shade", "core", "shaders/core/main", "level.dat/x"})
            QVERIFY2(!reader.exists(path), path);
    }

    void tellsNamesOfAnOldCodePageApart()
    {
        // The returned pointer may become invalid with the next setlocale call, so the name is
        // copied before the locale changes.
        const QByteArray locale = std::setlocale(LC_CTYPE, nullptr);
        std::setlocale(LC_CTYPE, "C"); // else libarchive marks the names as Unicode
        // A lone 0x94 or 0x84 is not valid UTF-8, so these names are read in the old code page as
        // "ö" and "ä". The third name is valid UTF-8 and is kept as such, so the choice is made
        // for each name, not for the archive.
        writeArchive("a.zip", {{"W\x94rld"}, {"W\x84rld"}, {"W\xc3\xbcrld"}});
        std::setlocale(LC_CTYPE, locale);
        ArchiveReader reader("a.zip");
        QVERIFY(reader.collectFiles(true));
        QCOMPARE(reader.getFiles(), QStringList({"Wörld", "Wärld", "Würld"}));
        QVERIFY(extract("a.zip"));
        QCOMPARE(listingOf("target"), QStringList({"Wärld", "Wörld", "Würld"}));
    }

    void findsAnEntryByItsExactName()
    {
        writeArchive("a.zip", {{"NAME", "upper"}, {"name", "first"}, {"name", "second"}});
        ArchiveReader reader("a.zip");
        // Here case matters, unlike in exists, so "NAME" is passed over. Of two entries with the
        // same name the first is taken.
        const auto file = reader.goToFile("name");
        QVERIFY(file);
        QCOMPARE(file->dateTime(), QDateTime::fromSecsSinceEpoch(1'600'000'000));
        int status = 0;
        QCOMPARE(file->readAll(&status), "first");
        // This status tells the caller that the entry was read to its end; the tests below get
        // other values for cut data.
        QCOMPARE(status, ARCHIVE_EOF);
        QVERIFY(!reader.goToFile("Name"));
        QVERIFY(!ArchiveReader("missing").goToFile("name"));
    }

    void readsWhatIsLeftOfACutEntry()
    {
        writeArchive("a.tar", {{"file", QByteArray(100'000, 'x')}});
        // A tar stores the data unpacked behind its header, so the cut falls into the entry. Fewer
        // than 50'000 bytes of it can be left.
        QVERIFY(QFile::resize("a.tar", 50'000));
        int status = 0;
        LogCapture log;
        const QByteArray data = ArchiveReader("a.tar").goToFile("file")->readAll(&status);
        QVERIFY(!data.isEmpty() && data.size() < 50'000 && data.count('x') == data.size());
        // The data read so far is returned despite the error, so only the negative status shows
        // that it is incomplete.
        QVERIFY(status < 0);
        QVERIFY(log.contains("libarchive read error: "));
    }

    void keepsTheHolesOfAFile()
    {
        const QByteArray data = QByteArray(4096, '\0') + "end";
        // The first 4096 bytes are stored as a hole, not as data. Reading must put the zeros back
        // and return 4099 bytes instead of just "end".
        writeArchive("a.tar", {{.name = "sparse", .data = data, .hole = 4096}});
        // The reader is a temporary that is gone after this line, so the file has to keep the
        // archive open by itself.
        const auto file = ArchiveReader("a.tar").goToFile("sparse");
        QCOMPARE(file->readAll(), data);
    }

    void readsOnlyTheBeginningOfAHugeEntry()
    {
        writeArchive("a.tar", {{"file", QByteArray(100'000'000, 'x')}});
        int status = 0;
        // An entry too large is cut, not refused, and the status differs from the end-of-entry
        // value so that a caller can tell.
        QVERIFY(ArchiveReader("a.tar").goToFile("file")->readAll(&status).size() < 70'000'000);
        QVERIFY(status != ARCHIVE_EOF);
    }

    void goesOnAfterAWarning()
    {
        writeArchive("a.tar", {{"link", "", "\xc3\xa9"}, {"after"}});
        // Both texts have the same length, so the length noted in front of the record stays right
        // and only the decoding of the target fails.
        damage("a.tar", "linkpath=\xc3\xa9", "linkpath=\xff\xff"); // a target in no known encoding
        ArchiveReader reader("a.tar");
        QVERIFY(reader.collectFiles(false));
        QCOMPARE(reader.getFiles(), QStringList({"link", "after"}));
        QVERIFY(reader.goToFile("after"));
    }

    void tellsThatADamagedArchiveEndsEarly_data()
    {
        QTest::addColumn<QString>("archive");
        QTest::addColumn<QByteArray>("bytes");
        // The rows for the zip header state the length of their byte strings, as the zero bytes
        // inside would otherwise end them.
        QTest::addColumn<QByteArray>("replacement");
        // The second header begins after the size of "content".
        QTest::newRow("zip header") << "a.zip" << QByteArray("\7\0\0\0PK", 6) << QByteArray("\7\0\0\0XX", 6);
        // A tar header holds a checksum of its own bytes, so changing the case of a name is enough
        // to make it invalid.
        QTest::newRow("tar header") << "a.tar" << QByteArray("second") << QByteArray("SECOND");
        QTest::newRow("no readable name") << "a.zip" << QByteArray("second\xc3\xa9") << QByteArray("second\xff\xff");
    }
    void tellsThatADamagedArchiveEndsEarly()
    {
        QFETCH(QString, archive);
        QFETCH(QByteArray, bytes);
        QFETCH(QByteArray, replacement);
        writeArchive(archive, {{"first", "content"}, {"second\xc3\xa9"}, {"third"}});
        ArchiveReader reader(archive);
        QVERIFY(reader.collectFiles(true));
        QVERIFY(!reader.endedEarly());

        damage(archive, bytes, replacement);
        LogCapture log;
        QStringList names;
        // The walk itself succeeds with the entries before the damage, so callers that need the
        // whole archive must ask endedEarly as well. The same reader answered false before, so the
        // answer belongs to the latest walk. collectFiles reports the damage by returning false.
        QVERIFY(reader.parse([&names](ArchiveReader::File* file) {
            names.append(file->filename());
            return true;
        }));
        QCOMPARE(names, QStringList{"first"});
        QVERIFY(reader.endedEarly());
        QVERIFY(log.contains("Archive is damaged: "));
        QVERIFY(!reader.collectFiles(true));
    }

    void writesOnlyBelowTheRoot_data()
    {
        QTest::addColumn<ArchivedEntry>("entry");
        QTest::addColumn<QString>("written"); // empty when the entry is refused
        const auto row = [](const char* name, const ArchivedEntry& entry, const QString& written = {}) {
            QTest::newRow(name) << entry << written;
        };
        row("file", {"a/b", "content"}, "a/b");
        row("empty file", {"empty"}, "empty");
        // The root is already there, so this row expects a folder that exists beforehand; it
        // checks only that the entry is accepted.
        row("the root itself", {"./"}, "lib/");
        row("file above", {"../escape"});
        row("absolute file", {"/tmp/escape"});
        row("link to a neighbour", {"lib/a.so", "", "b.so"}, "lib/a.so -> b.so");
        // Link targets count from the link's own folder: from "lib", "../c" is "target/c" and
        // inside, while "../../outside" in the next row is above the target.
        row("link that climbs inside", {"lib/a.so", "", "../c"}, "lib/a.so -> ../c");
        row("link to above", {"lib/a.so", "", "../../outside"});
        row("absolute link", {"link", "", "/tmp"});
        row("link above", {"../link", "", "target/x"});
        row("hard link", {"hard", "", "", "lib/b.so"}, "hard");
        row("hard link to above", {"hard", "", "", "../accounts.json"});
        // The target of a hard link counts from the root of the extraction. This file exists in
        // the working directory only, so linking to it by its bare name must fail.
        row("hard link to the working directory", {"hard", "", "", "accounts.json"});
        row("hard link to a link", {"hard", "", "", "lib/link"}); // would lead out of the folder from there
        row("pipe", {.name = "pipe", .mode = AE_IFIFO | 0644});
        // Repeating two characters PATH_MAX / 2 times gives a path of PATH_MAX characters, too
        // long for the system even before the target is put in front.
        row("endless path", {QByteArray("a/").repeated(PATH_MAX / 2)});
    }
    void writesOnlyBelowTheRoot()
    {
        QFETCH(ArchivedEntry, entry);
        QFETCH(QString, written);
        makeFiles(".", {"accounts.json", "target/lib/b.so"});
        QVERIFY(QFile::link("../accounts.json", "target/lib/link"));
        writeArchive("a.tar", {entry});
        // The listing covers the folder around the target too, so a refused entry that left
        // something above it would be noticed.
        const QStringList before = listingOf(m_data->path());

        QCOMPARE(extract("a.tar"), !written.isEmpty());
        if (written.isEmpty())
            QCOMPARE(listingOf(m_data->path()), before);
        else
            QVERIFY(listingOf("target").contains(written));
    }

    /// Each link of the chain is harmless by its text alone.
    void tiesLinksToThePathThatWasChecked()
    {
        makeFiles(".", {"accounts.json"});
        // As text, "sub/self/self/../.." is just "sub". On disk, each "self" leads back to "sub",
        // so the two steps up would end above the target, beside "accounts.json". The link must
        // therefore be written with the path that was checked, not with its original text.
        writeArchive("a.tar", {{"sub/self", "", "../sub"}, {"sub/up", "", "self/self/../.."}});
        QVERIFY(extract("a.tar"));
        QVERIFY(QFileInfo("target/sub/up").isDir());
        QVERIFY(!QFile::exists("target/sub/up/accounts.json"));
    }

    void takesOnlyTheRightToRun_data()
    {
        QTest::addColumn<unsigned>("stored");
        QTest::addColumn<unsigned>("given");
        // Only the right to run is taken from the archive. With the umask 027 a plain file gets
        // 0666 without 027, which is 0640; a program or folder gets 0777 without 027, which is
        // 0750. Special bits are dropped, and locked entries become accessible to their owner.
        QTest::newRow("file for all") << unsigned(AE_IFREG | 0666) << 0640u;
        QTest::newRow("locked file") << unsigned(AE_IFREG) << 0640u;
        QTest::newRow("program that runs as its owner") << unsigned(AE_IFREG | 06555) << 0750u;
        QTest::newRow("folder for all") << unsigned(AE_IFDIR | 01777) << 0750u;
        QTest::newRow("locked folder") << unsigned(AE_IFDIR) << 0750u;
    }
    void takesOnlyTheRightToRun()
    {
        QFETCH(unsigned, stored);
        QFETCH(unsigned, given);
        writeArchive("a.tar", {{.name = "entry", .mode = stored}});
        const mode_t umask = ::umask(027);
        // The result is stored first because a failing QVERIFY leaves the function at once, which
        // would keep the changed umask for later tests.
        const bool isExtracted = extract("a.tar");
        ::umask(umask);
        QVERIFY(isExtracted);
        struct stat status;
        QCOMPARE(::stat("target/entry", &status), 0);
        // The mask drops the file type but keeps the set-user, set-group and sticky bits, so one
        // that had been carried over would show.
        QCOMPARE(status.st_mode & 07777, given);
    }

    void leavesNothingOfAnEntryWithAWrongChecksum()
    {
        writeArchive("a.zip", {{"file", "content"}});
        // The archive still holds the checksum of the old bytes. The mismatch shows only once the
        // data has been read, when the file may already have been created, so it has to be removed
        // again.
        damage("a.zip", "content", "CONTENT");
        LogCapture log;
        QVERIFY(!extract("a.zip"));
        QVERIFY(log.contains("Failed reading data block:"));
        QCOMPARE(listingOf("target"), QStringList());
    }

    /// The reader misses the directory at the end of a zip when too much data follows, and so does not know the sizes.
    void writesEntriesWithTheSizeBehindTheData()
    {
        writeArchive("a.zip", {{"file", "content", "", "", false}});
        QFile file("a.zip");
        QVERIFY(file.open(QIODevice::Append) && file.write(QByteArray(100'000, 'x')) > 0);
        file.close();
        QVERIFY(extract("a.zip"));
        QCOMPARE(contentOf("target/file"), "content");

        // Without a known size to compare with, only the failed write tells of the full disk.
        const FullDisk full;
        // The file from the first extraction is still there, so the next check shows that a failed
        // write leaves neither the old file nor a partial new one.
        QVERIFY(!extract("a.zip"));
        QVERIFY(!QFile::exists("target/file"));
    }
};

QTEST_GUILESS_MAIN(tst_ArchiveReader)
#include "tst_ArchiveReader.moc"
