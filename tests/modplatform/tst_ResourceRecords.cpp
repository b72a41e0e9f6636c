// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/ResourceRecords.h"

#include "core/FileSystem.h"
#include "kit/FileListing.h"
#include "kit/FullDisk.h"
#include "kit/LogCapture.h"

#include <QTemporaryDir>
#include <QTest>
#include <QThreadPool>

using ModPlatform::ResourceProvider;
using Record = ResourceRecords::Record;

namespace {

// Exercises ResourceRecords on a real temporary folder: records are written, looked up, removed
// and read back as .pw.toml files in a folder named .index. Before each test, init makes a new
// folder and points m_index into it. The private helpers write and records construct a new
// ResourceRecords from m_index for each call, so no object carries state from step to step.
// Several tests also put text, folders or links there directly, in the role of another program or
// an interrupted write.
Record recordOf(const QString& fileName, const QString& slug, const QString& projectId = "project")
{
    // The provider is left at its default, which the tests below find again as Modrinth. A file id
    // is needed, since writing a record without one fails with "Invalid metadata".
    Record record;
    record.slug = slug;
    record.name = "Of " + fileName;
    record.filename = fileName;
    record.fileId = "1";
    record.projectId = projectId;
    return record;
}

} // namespace

class tst_ResourceRecords : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        // Replacing the pointer destroys the folder of the previous test along with its files. The
        // .index folder is only named here, not made, so the first write has to create it.
        m_folder = std::make_unique<QTemporaryDir>();
        m_index = QDir(m_folder->filePath(".index"));
    }

    void keepsOneRecordForEachFile()
    {
        // A slug that another file's record holds gets the provider appended, then a number. Case
        // does not tell names apart: "Lamps" collides with "lamps", and for c.jar "lamps-modrinth"
        // collides with "Lamps-modrinth", which leaves "lamps-modrinth-2".
        QCOMPARE(write(recordOf("a.jar", "lamps")), "lamps");
        QCOMPARE(write(recordOf("b.jar", "Lamps")), "Lamps-modrinth");
        QCOMPARE(write(recordOf("c.jar", "lamps")), "lamps-modrinth-2");
        QCOMPARE(write(recordOf("b.jar", "lights")), "lights"); // now from another platform
        // The new record of b.jar replaced its old one instead of joining it, and c.jar keeps its
        // number although "Lamps-modrinth" is free again.
        QCOMPARE(records(), QStringList({"a.jar: lamps", "b.jar: lights", "c.jar: lamps-modrinth-2"}));

        // The old file name leads to the record being replaced, with or without ".disabled". As
        // that record goes, its name is free for a-2.jar and gets no suffix.
        QCOMPARE(write(recordOf("a-2.jar", "lamps"), "a.jar.disabled"), "lamps"); // an update
        // With an empty slug the file's present record keeps its name.
        QCOMPARE(write(recordOf("c.jar", "")), "lamps-modrinth-2");
        QCOMPARE(records(), QStringList({"a-2.jar: lamps", "b.jar: lights", "c.jar: lamps-modrinth-2"}));

        const ResourceRecords folder(m_index);
        // This removes nothing, because the update above moved the record from a.jar to a-2.jar.
        // The next call does find b.jar in spite of the suffix.
        folder.remove("a.jar");
        folder.remove("b.jar.disabled");
        QCOMPARE(records(), QStringList({"a-2.jar: lamps", "c.jar: lamps-modrinth-2"}));
        QCOMPARE(folder.find("c.jar.disabled").name, "Of c.jar");
        QVERIFY(!folder.find("b.jar").isValid());
        QCOMPARE(folder.recordsOfProject(ResourceProvider::Modrinth, "project").size(), 2);
        QVERIFY(folder.recordsOfProject(ResourceProvider::CurseForge, "project").isEmpty());
    }

    void keepsNamesWithinTheFolder()
    {
        // The slash becomes a dash, so a slug cannot lead out of the folder.
        QCOMPARE(write(recordOf("a.jar", "../a")), "..-a");
        FS::write(m_index.filePath("yes!.pw.toml"), Packwiz::V1::toText(recordOf("b.jar", "yes!")));
        QCOMPARE(write(recordOf("b.jar", "yes!")), "yes!"); // a name given by another version of the launcher
        // A new name has "!" replaced, whereas b.jar above kept the name under which its record
        // already existed.
        QCOMPARE(write(recordOf("c.jar", "yes!")), "yes-");
        // Three records and the .index folder itself make 4, so nothing was written beside it.
        QCOMPARE(listingOf(m_folder->path()).size(), 4);
    }

    void givesNoNameToTwo()
    {
        const ResourceRecords folder(m_index);
        QThreadPool threads;
        threads.setMaxThreadCount(16);
        for (int i = 0; i < 50; ++i) {
            // Each task writes two records. All 50 own files compete for the slug "lamps" and need
            // 50 different names, while shared.jar is written under seven slugs in turn and must
            // end up with a single record: 50 + 1 = 51.
            threads.start([&folder, i] {
                Record own = recordOf(QString("%1.jar").arg(i), "lamps");
                Record shared = recordOf("shared.jar", QString("shared-%1").arg(i % 7));
                for (Record* record : {&own, &shared}) {
                    // A failure is only logged here; the counts after waitForDone decide the test.
                    if (const QString failure = folder.write(*record); !failure.isEmpty())
                        qWarning() << failure;
                }
            });
        }
        // The tasks hold a reference to folder, so it has to outlive them.
        threads.waitForDone();
        // Hidden files count too, so a temporary file left behind would show. The next check
        // counts records that can be read, not just files.
        QCOMPARE(m_index.entryList(QDir::Files | QDir::Hidden).size(), 51);
        QCOMPARE(folder.all().size(), 51);
    }

    void leavesAllAsItWasWhenItCannotWrite()
    {
        write(recordOf("a.jar", "lamps"));
        write(recordOf("b.jar", "lights"));
        const QByteArray text = FS::read(m_index.filePath("lamps.pw.toml"));
        const ResourceRecords folder(m_index);
        // This record would replace two others at once: that of a.jar, its own file, and that of
        // b.jar, given as the old name. A failed write must therefore leave both in place.
        Record record = recordOf("a.jar", "Lamps", "another");
        {
            // The disk is full until the end of this block; the write of "folder" further down
            // needs room again.
            const FullDisk fullDisk;
            QCOMPARE(folder.write(record, "b.jar"), "File too large");
        }
        record.fileId = {};
        QCOMPARE(folder.write(record, "b.jar"), "Invalid metadata");
        // No record of c.jar exists whose name could stand in for the empty slug, so this fails
        // where the same slug worked in keepsOneRecordForEachFile.
        Record nameless = recordOf("c.jar", "");
        QCOMPARE(folder.write(nameless), "Invalid metadata");
        // A folder occupies the name as much as a file would, and the record has to move to the
        // next one.
        QDir().mkdir(m_index.filePath("folder.pw.toml"));
        QCOMPARE(write(recordOf("c.jar", "folder")), "folder-modrinth");
        folder.remove("c.jar");
        QCOMPARE(m_index.entryList(QDir::Files | QDir::Hidden), QStringList({"lamps.pw.toml", "lights.pw.toml"}));
        QCOMPARE(FS::read(m_index.filePath("lamps.pw.toml")), text);

        QVERIFY(m_folder->remove()); // as when the instance is deleted; the folder must not come back
        // The record is valid this time, so the error can only come from the missing folder. A
        // write makes .index, but not the folder around it.
        QCOMPARE(folder.write(nameless = recordOf("c.jar", "c")), "No such file or directory");
        QVERIFY(!QFile::exists(m_folder->path()));
    }

    /// An instance can be copied with links in place of its files.
    void doesNotWriteThroughALink()
    {
        const QString original = m_folder->filePath("original");
        makeFiles(m_folder->path(), {"original", ".index/"});
        QVERIFY(QFile::link(original, m_index.filePath("lamps.pw.toml")));
        // The name "lamps" is taken by a link to the file original. Writing through it would
        // change the file of the instance that was copied.
        write(recordOf("a.jar", "lamps"));
        QCOMPARE(contentOf(original), "original");
    }

    /// Such files are damaged, or come from the tool that introduced the format.
    void leavesWhatItCannotRead()
    {
        // The first text breaks off within a string. The other two name their file but lack the
        // rest of a record, which is enough to tell whose they are.
        FS::write(m_index.filePath("lamps.pw.toml"), "name = 'Lam");
        FS::write(m_index.filePath("own.pw.toml"), "filename = 'own.jar'\n[download]\n");
        FS::write(m_index.filePath("other.pw.toml"), "filename = 'other.jar'\n[download]\n");
        LogCapture log;
        // A file that cannot be read still holds its name, so the new record moves aside instead
        // of overwriting it.
        QCOMPARE(write(recordOf("a.jar", "lamps")), "lamps-modrinth");
        QCOMPARE(write(recordOf("b.jar", "own")), "own-modrinth");
        QCOMPARE(write(recordOf("other.jar", "else")), "else");              // replaces the other record of this file
        // The three writes above each used their own ResourceRecords, so what was read must be
        // remembered for longer than one object lives.
        QCOMPARE(log.texts(QtWarningMsg).filter("lamps.pw.toml").size(), 1); // the damaged file is read only once
        QCOMPARE(records(), QStringList({"a.jar: lamps-modrinth", "b.jar: own-modrinth", "other.jar: else"}));
        QCOMPARE(contentOf(m_index.filePath("lamps.pw.toml")), "name = 'Lam");
        QVERIFY(m_index.exists("own.pw.toml"));
        QVERIFY(!m_index.exists("other.pw.toml"));
    }

    /// Interrupted writes and other versions of the launcher can leave several records.
    void settlesSeveralRecordsOfOneFile()
    {
        const auto makeRecords = [this] {
            int age = 3;
            for (const char* name : {"b", "a", "c"}) {
                const QString path = m_index.filePath(name + QString(".pw.toml"));
                // The files are written directly, because ResourceRecords would leave only one
                // record for x.jar.
                FS::write(path, Packwiz::V1::toText(recordOf("x.jar", name)));
                QFile file(path);
                // The age is counted down only for "b" and "c": b becomes 120 s old, c 60 s, and
                // a, written between them, is the newest.
                const QDateTime time = QDateTime::currentDateTime().addSecs(name == QString("a") ? 0 : -60 * --age);
                QVERIFY(file.open(QFile::ReadWrite) && file.setFileTime(time, QFile::FileModificationTime));
            }
        };
        makeRecords();
        QCOMPARE(records(), QStringList("x.jar: a"));
        QCOMPARE(m_index.entryList(QDir::Files).size(), 3); // reading changes nothing
        // A write replaces all three records of the file, not only the newest, and remove below
        // clears all three as well.
        write(recordOf("x.jar", "d"));
        QCOMPARE(m_index.entryList(QDir::Files), QStringList("d.pw.toml"));
        makeRecords();
        ResourceRecords(m_index).remove("x.jar");
        QVERIFY(m_index.isEmpty());
    }

    void knowsFilesWhoseCaseMakesNoDifference()
    {
        // In an ordinary folder the two spellings are different files, so the record must not be
        // found.
        write(recordOf("Lamps.jar", "lamps"));
        QVERIFY(!ResourceRecords(m_index).find("lamps.jar").isValid());

        const QString mods = m_folder->filePath("mods");
        // With the link, "mods" and "MODS" lead to the same folder, as they would where case is
        // ignored. The records inside must then be matched without regard to case.
        QVERIFY(QDir().mkdir(mods) && QFile::link(mods, m_folder->filePath("MODS"))); // as if names ignored case
        m_index = QDir(mods + "/.index");
        write(recordOf("Lamps.jar", "lamps"));
        QCOMPARE(ResourceRecords(m_index).find("lamps.jar.disabled").slug, "lamps");
        write(recordOf("lamps.jar", "lights"));
        QCOMPARE(records(), QStringList("lamps.jar: lights"));
    }

    void knowsFilesThatOthersCallDisabled()
    {
        FS::write(m_index.filePath("lamps.pw.toml"), Packwiz::V1::toText(recordOf("a.jar.disabled", "lamps")));
        // The suffix is dropped on reading, so the record belongs to a.jar, and the write below
        // replaces it instead of adding a second one.
        QCOMPARE(records(), QStringList("a.jar: lamps"));
        QCOMPARE(write(recordOf("a.jar", "lights")), "lights");
        QCOMPARE(records(), QStringList("a.jar: lights"));
    }

    void seesWhatOthersChange()
    {
        write(recordOf("a.jar", "lamps"));
        const QString path = m_index.filePath("lamps.pw.toml");
        QByteArray text = FS::read(path);
        QFile file(path);
        // The text is overwritten in place from the start of the file. Both names have the same
        // length, so the size stays the same and cannot give the change away.
        QVERIFY(file.open(QFile::ReadWrite) && file.write(text.replace("a.jar", "b.jar")) > 0);
        file.close();
        QCOMPARE(records(), QStringList("b.jar: lamps"));
        // The text is still that of "lamps" apart from the file name, so the slug "lights"
        // expected below can only come from the name of the record's own file.
        FS::write(m_index.filePath("lights.pw.toml"), text.replace("b.jar", "c.jar"));
        QFile::remove(path);
        QCOMPARE(records(), QStringList("c.jar: lights"));
    }

private:
    /// Returns the name that the record gets, or the error.
    QString write(Record record, const QString& oldFileName = {}) const
    {
        // The record is taken by value because writing stores the final name in its slug.
        const QString failure = ResourceRecords(m_index).write(record, oldFileName);
        return failure.isEmpty() ? record.slug : failure;
    }

    QStringList records() const
    {
        QStringList lines;
        for (const Record& record : ResourceRecords(m_index).all())
            lines += record.filename + ": " + record.slug;
        return lines;
    }

    std::unique_ptr<QTemporaryDir> m_folder;
    // Both helpers work on this folder, so a test can redirect them by assigning another one.
    QDir m_index;
};

QTEST_GUILESS_MAIN(tst_ResourceRecords)
#include "tst_ResourceRecords.moc"
