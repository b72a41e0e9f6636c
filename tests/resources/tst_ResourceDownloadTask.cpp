// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ResourceDownloadTask.h"

#include "FakeGame.h"
#include "Settle.h"
#include "core/BuildConfig.h"
#include "kit/FileListing.h"
#include "kit/HttpServer.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"
#include "resources/PackFolderModels.h"
#include "tasks/RunToEnd.h"

#include <QCryptographicHash>

using Packwiz::V1::getIndexForMod;

Q_DECLARE_METATYPE(Answer)

class tst_ResourceDownloadTask : public QObject
{
    Q_OBJECT

    TestServices m_app;
    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<TemporaryData> m_data;
    std::unique_ptr<ResourceFolderModel> m_list;

    ResourceDownloadTask::Ptr createTask(const QString& fileName, bool isIndexed = true) const
    {
        const auto pack = std::make_shared<ModPlatform::IndexedPack>();
        pack->projectId = "LanternL";
        pack->slug = "lantern-lib";
        pack->name = "Lantern Library";
        ModPlatform::IndexedVersion version;
        version.projectId = pack->projectId;
        version.fileId = "new version";
        version.fileName = fileName;
        version.downloadUrl = m_server->url("/new").toString();
        version.hashType = "sha512";
        version.hash = QCryptographicHash::hash("new", QCryptographicHash::Sha512).toHex();
        return makeShared<ResourceDownloadTask>(pack, version, m_list.get(), isIndexed, "standalone");
    }

    /// As the project's installed version.
    void install(const QString& file)
    {
        FS::write("mods/" + file, "old");
        Packwiz::V1::Mod record = recordNamed("lanterns of old", QString(file).remove(".disabled"));
        record.projectId = "LanternL";
        QVERIFY(Packwiz::V1::updateModIndex(m_list->indexDir(), record));
        settle(*m_list);
    }

    /// Each file with what it holds, a record with the file that it is about.
    QStringList files() const
    {
        QStringList lines;
        for (const QString& name : QDir("mods").entryList(QDir::Files))
            lines += name + ": " + contentOf("mods/" + name);
        for (const QString& name : m_list->indexDir().entryList({"*.toml"}, QDir::Files))
            lines += name + ": " + getIndexForMod(m_list->indexDir(), name).filename;
        return lines;
    }

private slots:
    void init()
    {
        m_server = std::make_unique<HttpServer>();
        m_server->on("/new", Answer("new"));
        m_app.m_network.m_internet = m_server.get();
        m_data = std::make_unique<TemporaryData>();
        m_list = std::make_unique<ResourceFolderModel>(
            ResourceKind{"mods", ResourceFolderModel::plainColumns, &makeResource<Resource>}, QDir("mods"), nullptr,
            true, true);
    }
    void cleanup()
    {
        m_list.reset();
        m_data.reset();
    }

    void putsTheNewVersionInPlaceOfTheOld_data()
    {
        QTest::addColumn<QString>("old");
        QTest::addColumn<QString>("fileName");
        QTest::addColumn<QStringList>("after");
        const QString record = "lantern-lib.pw.toml: new.jar";
        QTest::newRow("none") << ""
                              << "new.jar" << QStringList({"new.jar: new", record});
        QTest::newRow("another name") << "old.jar"
                                      << "new.jar" << QStringList({"new.jar: new", record});
        QTest::newRow("the same name") << "new.jar"
                                       << "new.jar" << QStringList({"new.jar: new", record});
        const QStringList disabled{"new.jar.disabled: new", record};
        QTest::newRow("disabled") << "old.jar.disabled"
                                  << "new.jar" << disabled;
        QTest::newRow("disabled, the same name") << "new.jar.disabled"
                                                 << "new.jar" << disabled;
        QTest::newRow("with a folder") << ""
                                       << "../../new.jar" << QStringList({"new.jar: new", record});
    }
    void putsTheNewVersionInPlaceOfTheOld()
    {
        QFETCH(const QString, old);
        QFETCH(const QString, fileName);
        if (!old.isEmpty())
            install(old);
        const auto task = createTask(fileName);
        runToEnd(*task);
        QVERIFY2(task->wasSuccessful(), qPrintable(task->failReason()));
        QTEST(files(), "after");
    }
};

QTEST_GUILESS_MAIN(tst_ResourceDownloadTask)
#include "tst_ResourceDownloadTask.moc"
