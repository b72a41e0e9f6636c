// SPDX-License-Identifier: GPL-3.0-or-later
#include "FakeGame.h"
#include "core/FileSystem.h"
#include "kit/FileListing.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"
#include "kit/WriteRecord.h"
#include "modplatform/ResourceRecords.h"
#include "resources/ResourceFolderLoadTask.h"
#include "tasks/RunToEnd.h"

#include <QCryptographicHash>
#include <QTest>

// Checks what a ResourceFolderLoadTask reports about a folder and its records, and what it renames
// or deletes there. Tests lay out files and records in a temporary folder, which has to be the
// current one for the relative paths to work, and compare the sorted lines from scan() with what
// they expect. Where the folder must change during a run, the test builds the task itself and
// makes the change in the function that creates resources, or between events.
class tst_ResourceFolderLoadTask : public QObject
{
    Q_OBJECT

private slots:
    // Runs before each data row too, so no scan meets files that an earlier one renamed or
    // deleted.
    void init() { m_data = std::make_unique<TemporaryData>(); }
    void cleanup() { m_data.reset(); }

    void matchesFilesWithTheirRecords()
    {
        // The records below are numbered in order, so gone.jar gets record2. The damaged record
        // names own.jar, yet that file has to appear without metadata, and .hidden must not appear
        // at all.
        makeFiles("mods", {"on.jar", "off.jar.disabled", "own.jar", "own off.jar.disabled", "folder/", ".hidden"});
        addRecords("mods/.index", {"on.jar", "off.jar", "gone.jar"});
        FS::write("mods/.index/readme.txt", "x");
        FS::write("mods/.index/damaged.pw.toml", "filename = 'own.jar'");

        const QStringList files = {"folder", "off.jar.disabled: off.jar", "on.jar: on.jar", "own off.jar.disabled",
                                   "own.jar"};
        // This scan has to come first: the next one passes true, which deletes record2, and then
        // gone.jar is no longer reported as missing.
        QCOMPARE(scan({"mods", "mods/.index"}),
                 files.mid(0, 1) + QStringList("gone.jar (missing): gone.jar") + files.mid(1));
        QCOMPARE(scan({"mods", "mods/.index", true}), files);
        QCOMPARE(listingOf("mods/.index"),
                 QStringList({"damaged.pw.toml", "readme.txt", "record0.pw.toml", "record1.pw.toml"}));
        // With false as the fourth value the same files are found, but the two remaining records
        // are not attached to them.
        QCOMPARE(scan({"mods", "mods/.index", true, false}),
                 QStringList({"folder", "off.jar.disabled", "on.jar", "own off.jar.disabled", "own.jar"}));
    }

    void findsRecordsBesideTheFiles()
    {
        makeFiles("shaderpacks", {"pack.zip"});
        addRecords("shaderpacks", {"pack.zip", "gone.zip"});
        QCOMPARE(scan({"shaderpacks", "shaderpacks", true}), QStringList("pack.zip: pack.zip"));
        // Only the record of gone.zip is deleted. The remaining record lies among the files but is
        // never listed as a resource, even when metadata is turned off.
        QCOMPARE(listingOf("shaderpacks"), QStringList({"pack.zip", "record0.pw.toml"}));
        QCOMPARE(scan({"shaderpacks", "shaderpacks", true, false}), QStringList("pack.zip"));
    }

    /// Otherwise the list would contain the folder itself, or files elsewhere, which the player could then delete.
    void ignoresRecordsOfWhatIsNoFileThere()
    {
        makeFiles(".", {"other/file"});
        QDir().mkpath("mods");
        addRecords("mods/.index", {"", ".", "..", "../other", ".index", "/", m_data->path("other")});
        const QStringList records = listingOf("mods/.index");
        // Makes sure that all seven records were written, as two empty listings would also be
        // equal at the end.
        QCOMPARE(records.size(), 7);
        QCOMPARE(scan({"mods", "mods/.index", true}), QStringList());
        QCOMPARE(listingOf("mods/.index"), records);
    }

    void waitsForFilesThatAreBeingSaved()
    {
        makeFiles("mods", {"b.jar.disabled"});
        addRecords("mods/.index", {"a.jar", "b.jar"});
        QFile::link("mods", "linked"); // as in an instance that was copied with links
        PSaveFile file("mods/a.jar");
        PSaveFile update("mods/b.jar");
        QVERIFY(file.open(QIODevice::WriteOnly) && update.open(QIODevice::WriteOnly));
        const QStringList files = {"a.jar (missing): a.jar", "b.jar.disabled: b.jar"};
        QCOMPARE(scan({"mods", "mods/.index", true}), files);
        // The path through the link differs from the one the files are saved under, and
        // absolutePath() does not resolve links. If this scan took a.jar for gone, it would delete
        // the record that the last comparison needs.
        QVERIFY(scan({"linked", "linked/.index", true}).contains(files.first()));
        QVERIFY(file.commit());
        QCOMPARE(scan({"mods", "mods/.index", true}).first(), "a.jar: a.jar");
    }

    void deletesCopiesOfKilledLaunchers()
    {
        // Only .copy-1.jar.disabled may vanish from the listing below. The copy with a second
        // name, "original", stays despite its age of 72 hours, .copy-new stays because it is
        // recent, and a.jar because it is no copy.
        const QStringList old = {"a.jar", ".copy-1.jar.disabled", ".index/.copy-2", ".copy-hard link"};
        makeFiles("mods", old + QStringList(".copy-new"));
        std::filesystem::create_hard_link("mods/.copy-hard link", "original");
        using namespace std::filesystem;
        for (const QString& name : old)
            last_write_time("mods/" + name.toStdString(), file_time_type::clock::now() - std::chrono::hours(72));
        QCOMPARE(scan({"mods", "mods/.index", true}), QStringList("a.jar"));
        QCOMPARE(listingOf("mods"), QStringList({".copy-hard link", ".copy-new", ".index/", "a.jar"}));
    }

    void keepsRecordsOfFilesThatComeMeanwhile()
    {
        makeFiles("mods", {"first.jar"});
        addRecords("mods/.index", {"new.jar", "disabled.jar"});
        // Called when the resource of first.jar is made, so the files of both records appear after
        // the folder was listed. The task has to look at the disk again before it deletes a
        // record, also under the name with ".disabled".
        const auto makeAfterChanges = [](const QFileInfo& file) {
            makeFiles("mods", {"new.jar", "disabled.jar.disabled"});
            return makeIt(file);
        };
        ResourceFolderLoadTask task({m_data->path("mods"), m_data->path("mods/.index"), true}, makeAfterChanges);
        runToEnd(task);
        QCOMPARE(listingOf("mods/.index").size(), 2);
    }

    /// Otherwise a list would show the new file with its old metadata.
    void findsReplacedFilesAsTheyWereBeforeTheirRecordsWereRead()
    {
        FS::write("mods/a.jar", "old");
        const auto makeAfterChange = [](const QFileInfo& file) {
            FS::write("mods/a.jar", "newer");
            return makeIt(file);
        };
        ResourceFolderLoadTask task({m_data->path("mods"), m_data->path("mods/.index")}, makeAfterChange);
        runToEnd(task);
        // "old" has 3 bytes and "newer" has 5, so 3 shows that the size was taken before the file
        // was overwritten.
        QCOMPARE(task.result()["a.jar"]->sizeValue(), 3);
    }

    void missesNoRecordThatComesWithItsFile()
    {
        QDir().mkpath("mods");
        addRecords("mods/.index", QList<QString>(300, "old.jar")); // slow to read
        ResourceFolderLoadTask task({m_data->path("mods"), m_data->path("mods/.index")}, &makeIt);
        task.start();
        for (int i = 0; task.isRunning(); ++i) {
            const QString name = QString("%1.jar").arg(i);
            // The record is written before its file, so whoever sees the file can also find the
            // record. A task that read the records first and listed the files afterwards could
            // find a file without metadata.
            writeRecord(QDir("mods/.index"), recordNamed(name, name));
            FS::write("mods/" + name, "x");
            QCoreApplication::processEvents();
        }
        for (const auto& [id, resource] : task.result())
            QVERIFY2(resource->metadata(), qPrintable(id));
    }

    void showsBothFilesOfOneName()
    {
        // Older versions of the launcher named files ".duplicate", and no list showed these.
        makeFiles("mods",
                  {"a.jar", "a.jar.disabled", "b.jar.duplicate", "b.jar.duplicate2", "folder/", "folder.disabled/"});
        const QStringList files = {"a (2).jar.disabled", "a.jar",  "b (2).jar.disabled",
                                   "b.jar.disabled",     "folder", "folder.disabled"};
        QCOMPARE(scan({"mods", "mods/.index"}), files);
        QCOMPARE(contentOf("mods/a (2).jar.disabled"), "a.jar.disabled");
        // A second scan must find nothing left to rename, or the names would change with each look
        // at the folder.
        QCOMPARE(scan({"mods", "mods/.index"}), files);
    }

    void leavesTheRecordWithItsFile_data()
    {
        QTest::addColumn<QString>("known"); // content of the file that the metadata describes
        QTest::addColumn<QStringList>("files");
        const QStringList ofEnabled = {"a (2).jar.disabled", "a.jar: a.jar"};
        QTest::newRow("enabled") << "a.jar" << ofEnabled;
        QTest::newRow("disabled") << "a.jar.disabled" << QStringList{"a (2).jar.disabled: a (2).jar", "a.jar"};
        QTest::newRow("neither") << "else" << ofEnabled;
    }
    void leavesTheRecordWithItsFile()
    {
        QFETCH(const QString, known);
        makeFiles("mods", {"a.jar", "a.jar.disabled", ".index/"});
        auto record = recordNamed("a", "a.jar");
        // makeFiles() writes each file's own name into it, so hashing "a.jar.disabled" makes the
        // record describe the disabled file. That file is renamed to "a (2).jar.disabled", and the
        // record has to follow it with the new name.
        record.hash = QCryptographicHash::hash(known.toUtf8(), QCryptographicHash::Sha512).toHex();
        // This record already uses the name that the renamed file will get. It has to go, or the
        // file would pick up metadata that is not its own.
        auto missing = recordNamed("b", "a (2).jar");
        const ResourceRecords records(QDir("mods/.index"));
        QCOMPARE(records.write(record) + records.write(missing), "");
        QTEST(scan({"mods", "mods/.index"}), "files");
        QCOMPARE(listingOf("mods/.index"), QStringList("a.pw.toml"));
    }

private:
    static void addRecords(const QString& folder, const QStringList& files)
    {
        QDir().mkpath(folder);
        for (int i = 0; i < files.size(); ++i) {
            writeRecord(folder, recordNamed(QString("record%1").arg(i), files.at(i)));
        }
    }

    /// The resources found, each with its metadata.
    static QStringList scan(ResourceFolderLoadTask::Folder folder)
    {
        for (QString* path : {&folder.path, &folder.indexPath})
            *path = QDir(*path).absolutePath();
        ResourceFolderLoadTask task(folder, &makeIt);
        runToEnd(task);
        QStringList lines;
        for (const auto& [id, resource] : task.result()) {
            const bool isMissing = resource->status() == ResourceStatus::NOT_INSTALLED;
            const bool isInstalled = resource->status() == ResourceStatus::INSTALLED;
            const auto record = resource->metadata();
            // A resource has a record exactly when it is missing or installed, and it is valid
            // exactly when it is not missing. It must also belong to the calling thread and be
            // stored under its own id. A breach adds the line "wrong", which fails the caller's
            // comparison.
            if (resource->thread() != QThread::currentThread() || resource->internalId() != id ||
                (isMissing || isInstalled) != bool(record) || isMissing == resource->valid())
                lines += "wrong";
            lines += id + (isMissing ? " (missing)" : "") + (record ? ": " + record->filename : "");
        }
        lines.sort();
        return lines;
    }

    static std::unique_ptr<Resource> makeIt(const QFileInfo& file) { return std::make_unique<Resource>(file); }

    TestServices m_services;
    std::unique_ptr<TemporaryData> m_data;
};

QTEST_GUILESS_MAIN(tst_ResourceFolderLoadTask)
#include "tst_ResourceFolderLoadTask.moc"
