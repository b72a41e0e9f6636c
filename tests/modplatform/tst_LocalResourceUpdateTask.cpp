// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/LocalResourceUpdateTask.h"

#include "kit/FullDisk.h"
#include "modplatform/Packwiz.h"

#include <QTemporaryDir>
#include <QTest>

using namespace Packwiz::V1;

class tst_LocalResourceUpdateTask : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_folder = std::make_unique<QTemporaryDir>();
        m_index = QDir(m_folder->filePath("mods/.index"));
        m_project = {};
        m_project.projectId = "AbC";
        m_project.name = "Example";
        m_project.slug = "example";
        m_version.fileId = "v1";
        m_version.fileName = "example-1.jar";
    }

    void replacesTheRecordOfTheProject_data()
    {
        QTest::addColumn<QString>("slug");
        QTest::addColumn<QStringList>("records");
        QTest::newRow("under its name") << "example" << QStringList("example.pw.toml");
        QTest::newRow("under another name") << "renamed" << QStringList("renamed.pw.toml");
        QTest::newRow("in another case") << "Example" << QStringList("Example.pw.toml");
        QTest::newRow("when its name is not known") << "" << QStringList("example.pw.toml");
    }
    void replacesTheRecordOfTheProject()
    {
        QFETCH(const QString, slug);
        QFETCH(const QStringList, records);
        QVERIFY(update());

        m_project.slug = slug;
        m_version.fileName = "example-2.jar";
        QVERIFY(update());
        QCOMPARE(m_index.entryList(QDir::Files), records);
        QCOMPARE(getIndexForMod(m_index, m_project.projectId).filename, "example-2.jar");
    }

    void keepsTheOldRecordWhenTheNewOneCannotBeWritten()
    {
        update();
        m_project.slug = "renamed";
        {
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
        QFile file(m_folder->filePath("mods"));
        QVERIFY(file.open(QFile::WriteOnly));
        LocalResourceUpdateTask task(m_index, m_project, m_version);
        task.start();
        QCOMPARE(task.failReason(), "Unable to create index directory at " + m_index.absolutePath() + '!');
    }

private:
    bool update()
    {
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
