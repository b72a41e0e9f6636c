// SPDX-License-Identifier: GPL-3.0-or-later
#include "Settle.h"
#include "core/FileSystem.h"
#include "core/Json.h"
#include "kit/HttpServer.h"
#include "kit/ModPlatforms.h"
#include "kit/TestServices.h"
#include "modplatform/Hashing.h"
#include "resources/EnsureMetadataTask.h"
#include "resources/FlameCheckUpdate.h"
#include "resources/ModFolderModel.h"
#include "resources/ModrinthCheckUpdate.h"
#include "tasks/RunToEnd.h"

using enum ModPlatform::ModLoaderType;
using enum ModPlatform::ResourceProvider;
using ModPlatform::ModLoaderType;
using ModPlatform::ResourceProvider;

Q_DECLARE_METATYPE(Answer)

class tst_CheckUpdateTask : public QObject
{
    Q_OBJECT

    TestServices m_app;
    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<ModPlatforms> m_platforms;
    std::unique_ptr<QTemporaryDir> m_folder;
    std::unique_ptr<ModFolderModel> m_mods;
    QStringList m_reports;
    QList<CheckUpdateTask::Update> m_updates;

    /// Installs mods with the records that the platform gives them.
    void install(ResourceProvider provider, const QStringList& names)
    {
        for (const QString& name : names)
            FS::write(m_folder->filePath(name), m_platforms->files()[name]);
        settle(*m_mods);
        EnsureMetadataTask task(m_mods->allResources(), m_mods->indexDir(), provider);
        runToEnd(*task.getHashingTask());
        runToEnd(task);
        for (const QString& name : names)
            QVERIFY(m_mods->find(name)->metadata());
    }

    /// Changes what the launcher knows of an installed file.
    template <typename Change>
    void changeRecord(const QString& name, Change change)
    {
        Packwiz::V1::Mod record = *m_mods->find(name)->metadata();
        change(record);
        m_mods->find(name)->setMetadata(record);
    }

    std::unique_ptr<CheckUpdateTask> createTask(ResourceProvider provider, const QString& game,
                                                const QList<ModLoaderType>& loaders)
    {
        QList<CheckUpdateTask::ResourcePtr> resources;
        for (const Resource* resource : m_mods->allResources())
            resources.append(m_mods->find(resource->internalId()));
        const QList versions{Version(game)};
        std::unique_ptr<CheckUpdateTask> task;
        if (provider == CurseForge)
            task = std::make_unique<FlameCheckUpdate>(resources, versions, loaders, m_mods.get());
        else
            task = std::make_unique<ModrinthCheckUpdate>(resources, versions, loaders, m_mods.get());
        m_reports.clear();
        const auto note = [this](const QString& what) { m_reports.append(what); };
        connect(task.get(), &CheckUpdateTask::checkFailed, this,
                [note](const Resource* resource, const QString& reason, const QUrl& address) {
                    note(resource->name() + ": " + reason + address.path());
                });
        connect(task.get(), &Task::failed, this, [note] { note("failed"); });
        connect(task.get(), &Task::aborted, this, [note] { note("aborted"); });
        return task;
    }

    /// Each update as "Copper Lanterns 1.0 -> 2.0", and " = Torch Rain" for what is up to date, in order of the text.
    QStringList check(ResourceProvider provider, const QString& game, const QList<ModLoaderType>& loaders)
    {
        const auto task = createTask(provider, game, loaders);
        runToEnd(*task);
        m_reports.sort();
        m_updates = task->getUpdates();
        QStringList found;
        QStringList names;
        for (const CheckUpdateTask::Update& update : std::as_const(m_updates)) {
            names.append(update.name);
            found.append(update.name + ' ' + update.oldVersion + " -> " + update.newVersion);
        }
        for (const PackDependency::Ptr& newest : task->getDependencies()) {
            if (!names.removeOne(newest->pack->name))
                found.append("= " + newest->pack->name);
        }
        found.sort();
        return found + names; // each update has its entry there
    }

    static QString unavailable(const QString& name)
    {
        return name + ": No valid version found for this resource. It's probably unavailable for the current game "
                      "version / mod loader.";
    }

private slots:
    void initTestCase()
    {
        m_app.m_capabilities = AppServices::SupportsFlame;
        m_app.m_flameKey = ModPlatforms::curseForgeKey;
    }

    void init()
    {
        m_server = std::make_unique<HttpServer>();
        m_platforms = std::make_unique<ModPlatforms>(*m_server);
        m_app.m_network.m_internet = m_server.get();
        m_folder = std::make_unique<QTemporaryDir>();
        m_mods = std::make_unique<ModFolderModel>(m_folder->path(), nullptr, true, true);
    }

    void findsUpdates_data()
    {
        QTest::addColumn<ResourceProvider>("provider");
        QTest::addColumn<QString>("update");
        QTest::addColumn<QString>("changelog");
        QTest::newRow("CurseForge")
            << CurseForge << "Copper Lanterns Copper Lanterns 1.4.0+fabric -> Copper Lanterns 2.1.0-beta.1+fabric"
            << "<ul><li>Works with 1.21.4</li></ul>";
        QTest::newRow("Modrinth") << Modrinth << "Copper Lanterns 1.4.0+fabric -> 2.1.0-beta.1+fabric"
                                  << "- Works with **1.21.4**";
    }
    void findsUpdates()
    {
        QFETCH(const ResourceProvider, provider);
        QFETCH(const QString, changelog);
        install(provider, {"copper-lanterns-1.4.0+fabric.jar", "torch-rain-0.3.jar", "ancient-maps-1.9.jar"});
        QFETCH(const QString, update);
        QCOMPARE(check(provider, "1.21.4", {Fabric}), QStringList({"= Torch Rain", update}));
        QCOMPARE(m_reports, QStringList(unavailable("Ancient Maps")));

        const CheckUpdateTask::Update& lanterns = m_updates.first();
        QVERIFY(lanterns.changelog.startsWith(changelog));
        QCOMPARE(lanterns.newVersionType, ModPlatform::IndexedVersionType::Beta);
        QCOMPARE(lanterns.provider, provider);
        QCOMPARE(lanterns.download->version().fileName, "copper-lanterns-2.1.0-beta.1+fabric.jar");
        QCOMPARE(lanterns.download->pack()->slug, "copper-lanterns");
    }
};

QTEST_GUILESS_MAIN(tst_CheckUpdateTask)
#include "tst_CheckUpdateTask.moc"
