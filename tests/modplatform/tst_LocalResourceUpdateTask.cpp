// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/LocalResourceUpdateTask.h"

#include "kit/FullDisk.h"
#include "modplatform/ResourceRecords.h"

#include <QTemporaryDir>
#include <QTest>

// Runs the task that writes a mod's record into an index folder and checks which record files it
// leaves there. Before each test and data row, init() lays out a new temporary folder and resets
// the project and version. A test then changes a few of those fields and calls update() again, so
// that successive tasks meet the records of earlier ones.
class tst_LocalResourceUpdateTask : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_folder = std::make_unique<QTemporaryDir>();
        // The path is only put together here. The folder does not exist until the first successful
        // update creates it.
        m_index = QDir(m_folder->filePath(".index"));
        // A full reset drops what a test did to the slug. For the version it is enough to set the
        // two fields that tests change.
        m_project = {};
        m_project.projectId = "AbC";
        m_project.name = "Example";
        m_project.slug = "example";
        m_version.fileId = "v1";
        m_version.fileName = "example-1.jar";
    }

    void replacesTheRecordOfTheFile_data()
    {
        QTest::addColumn<QString>("slug");
        QTest::addColumn<QStringList>("records");
        QTest::newRow("under its name") << "example" << QStringList("example.pw.toml");
        QTest::newRow("under another name") << "renamed" << QStringList("renamed.pw.toml");
        QTest::newRow("in another case") << "Example" << QStringList("Example.pw.toml");
        QTest::newRow("when its name is not known") << "" << QStringList("example.pw.toml");
    }
    void replacesTheRecordOfTheFile()
    {
        QFETCH(const QString, slug);
        QFETCH(const QStringList, records);
        QVERIFY(update());

        m_project.slug = slug;
        m_version.fileId = "v2";
        QVERIFY(update());
        QCOMPARE(m_index.entryList(QDir::Files), records);
        // The file name was the same in both updates, so the lookup must find v2 and no leftover
        // of v1.
        QCOMPARE(ResourceRecords(m_index).find("example-1.jar").fileId, QVariant("v2"));
    }

    void keepsThatOfAnotherVersion()
    {
        update();
        m_project.slug.clear();
        // A new file name with no slug must not replace the first record, even though the project
        // is the same.
        m_version.fileName = "example-2.jar";
        update();
        QCOMPARE(ResourceRecords(m_index).recordsOfProject(m_project.provider, m_project.projectId).size(), 2);
    }

    void keepsTheOldRecordWhenTheNewOneCannotBeWritten()
    {
        update();
        m_project.slug = "renamed";
        {
            // The inner scope ends fullDisk before the third update runs.
            const FullDisk fullDisk;
            update();
        }
        m_version.fileId = {};
        update();
        QCOMPARE(m_index.entryList(QDir::Files), QStringList("example.pw.toml"));
    }

    void failsWithoutAName()
    {
        m_project.slug.clear();
        LocalResourceUpdateTask task(m_index, m_project, m_version);
        task.start();
        QCOMPARE(task.failReason(), "Invalid metadata");
        QVERIFY(m_index.isEmpty());
    }

    void failsWithoutAFolder()
    {
        QVERIFY(m_folder->remove()); // the task must not create the folder again
        LocalResourceUpdateTask task(m_index, m_project, m_version);
        task.start();
        QCOMPARE(task.failReason(), "Unable to create index directory at " + m_index.absolutePath() + '!');
        QVERIFY(!QFile::exists(m_folder->path()));
    }

private:
    bool update()
    {
        // The result is read straight after start(), without an event loop, so this relies on the
        // task finishing inside start().
        LocalResourceUpdateTask task(m_index, m_project, m_version);
        task.start();
        return task.wasSuccessful();
    }

    std::unique_ptr<QTemporaryDir> m_folder;
    QDir m_index;
    ModPlatform::IndexedPack m_project;
    ModPlatform::IndexedVersion m_version;
};

QTEST_GUILESS_MAIN(tst_LocalResourceUpdateTask)
#include "tst_LocalResourceUpdateTask.moc"
