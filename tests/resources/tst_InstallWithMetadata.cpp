// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "kit/FileListing.h"
#include "kit/HttpServer.h"
#include "kit/ModPlatforms.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"
#include "resources/ResourceFolderModel.h"

#include <QTest>

using Packwiz::V1::getIndexForMod;

// Installs "mod.jar" through a ResourceFolderModel while a local server plays CurseForge, and
// looks at the files and records left on the disk. install() returns a task that has been started
// but not awaited, so a test sets the server's answer first and waits with QTRY_ macros
// afterwards. The tests cover good, poor and missing answers, a file without a project, stopping
// during the request, and a folder deleted in between.
Q_DECLARE_METATYPE(Answer)

namespace {

// Describes file 6 of project 5. install(5) brings file 7 of the same project, so this is the
// record that the installation has to bring up to date.
const QByteArray oldRecord = R"(
name = "Mod"
filename = "old.jar"
[download]
mode = "metadata:curseforge"
[update.curseforge]
file-id = 6
project-id = 5
)";

} // namespace

/// Files from CurseForge are installed together with what is known of them.
class tst_InstallWithMetadata : public QObject
{
    Q_OBJECT

    TestServices m_app;
    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<TemporaryData> m_data;
    std::unique_ptr<ResourceFolderModel> m_list;

    std::unique_ptr<WorkerTask<QStringList>> install(const QVariant& projectId)
    {
        ModPlatform::IndexedVersion version;
        version.projectId = projectId;
        version.fileId = 7;
        // Differs from the local name on purpose of the comparison: the records must name
        // "mod.jar", the file that is really in the folder.
        version.fileName = "as it is called there.jar";
        auto task = m_list->createInstallTask({"mod.jar"}, version);
        task->start();
        return task;
    }

private slots:
    void initTestCase() { m_app.m_flameKey = ModPlatforms::curseForgeKey; }

    void init()
    {
        m_server = std::make_unique<HttpServer>();
        // The network keeps a plain pointer, so it has to be set again for each new server.
        m_app.m_network.m_internet = m_server.get();
        m_data = std::make_unique<TemporaryData>();
        FS::write("mod.jar", "mod");
        m_list = std::make_unique<ResourceFolderModel>(
            ResourceKind{"mods", ResourceFolderModel::plainColumns, &makeResource<Resource>}, QDir("mods"), nullptr,
            true, true);
    }
    void cleanup()
    {
        m_list.reset();
        m_data.reset();
    }

    void installsTheFileWhateverIsKnownOfIt_data()
    {
        QTest::addColumn<Answer>("answer");
        QTest::addColumn<QStringList>("records");
        // The record is named after the slug, so "new.pw.toml" takes the place of "old.pw.toml".
        QTest::newRow("all") << Answer(R"({"data": {"id": 5, "name": "Mod", "slug": "new"}})")
                             << QStringList("new.pw.toml: mod.jar");
        // A readable answer without data keeps the old record's name but still corrects its file
        // name. The two rows below leave the record as it was.
        QTest::newRow("that it has been here") << Answer("{}") << QStringList("old.pw.toml: mod.jar");
        QTest::newRow("nothing readable") << Answer("<html>") << QStringList("old.pw.toml: old.jar");
        QTest::newRow("nothing") << Answer(404) << QStringList("old.pw.toml: old.jar");
    }
    void installsTheFileWhateverIsKnownOfIt()
    {
        QFETCH(const Answer, answer);
        QFETCH(const QStringList, records);
        FS::write("mods/old.jar", "old");
        FS::write("mods/.index/old.pw.toml", oldRecord);
        m_server->on("/v1/mods/5", answer);
        const auto task = install(5);
        QTRY_VERIFY(task->wasSuccessful());
        // The result lists the files that were not installed, as bringsNoDeletedInstanceBack()
        // shows.
        QVERIFY(task->result().isEmpty());
        QCOMPARE(contentOf("mods/mod.jar"), "mod");

        QStringList found;
        const QDir index = m_list->indexDir();
        // Reads the whole index, so an old record left beside the new one would fail the
        // comparison.
        for (const QString& file : index.entryList(QDir::Files))
            found.append(file + ": " + getIndexForMod(index, file).filename);
        QCOMPARE(found, records);
    }

    void asksOnlyAboutFilesOfCurseForge()
    {
        const auto task = install({});
        QTRY_COMPARE(contentOf("mods/mod.jar"), "mod");
        // Checked only after the file has arrived, when a request would have been made already.
        QVERIFY(m_server->requests().isEmpty());
    }

    void stopsWhileCurseForgeIsAsked()
    {
        m_server->on("/v1/mods/5", Answer::never());
        const auto task = install(5);
        // Waits until the request is under way, so that abort() meets the task in that phase,
        // before anything is copied.
        QTRY_COMPARE(m_server->hits("/v1/mods/5"), 1);
        QVERIFY(task->abort() && task->wasAborted());
        QVERIFY(!QFile::exists("mods/mod.jar"));
    }

    void bringsNoDeletedInstanceBack()
    {
        m_server->on("/v1/mods/5", Answer(R"({"data": {"id": 5, "name": "Mod", "slug": "mod"}})"));
        // The folder disappears after the list was created. The task still succeeds, but reports
        // "mod.jar" as not installed and does not create the folder again.
        QVERIFY(FS::deletePath("mods"));
        const auto task = install(5);
        QTRY_VERIFY(task->wasSuccessful());
        QCOMPARE(task->result(), QStringList("mod.jar"));
        QVERIFY(!QFile::exists("mods"));
    }
};

QTEST_GUILESS_MAIN(tst_InstallWithMetadata)
#include "tst_InstallWithMetadata.moc"
