// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/GetModDependenciesTask.h"

#include "FakeGame.h"
#include "Settle.h"
#include "core/FileSystem.h"
#include "kit/HttpServer.h"
#include "kit/LogCapture.h"
#include "kit/ModPlatforms.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"
#include "modplatform/ResourceAPI.h"
#include "resources/ModFolderModel.h"
#include "tasks/RunToEnd.h"

using namespace ModPlatform;

using Choice = QList<PackDependency::Ptr>;
using Loaders = QList<ModLoaderType>;

Q_DECLARE_METATYPE(Loaders)

class tst_GetModDependenciesTask : public QObject
{
    Q_OBJECT

    TestServices m_app;
    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<ModPlatforms> m_platforms;
    std::unique_ptr<TemporaryData> m_data;
    std::unique_ptr<FakeGame> m_game;
    QHash<QString, GetModDependenciesTask::ExtraInfo> m_info;

    /// As the player does it: with all versions of the project at hand.
    static PackDependency::Ptr choose(const QVariant& projectId, const QString& fileName)
    {
        const bool isNumber = projectId.typeId() == QMetaType::Int;
        const auto provider = isNumber ? ResourceProvider::CurseForge : ResourceProvider::Modrinth;
        const auto choice = std::make_shared<PackDependency>();
        choice->pack = std::make_shared<IndexedPack>();
        choice->pack->projectId = projectId;
        const ResourceAPI& api = ResourceAPI::of(provider);
        runToEnd(*api.getProjectInfo({choice->pack}, {}, false));
        runToEnd(*api.getProjectVersions({.pack = choice->pack}, {.onSucceed = [&](QList<IndexedVersion>& versions) {
                                             choice->pack->versions = versions;
                                         }}));
        for (const IndexedVersion& version : choice->pack->versions) {
            if (version.fileName == fileName)
                choice->version = version;
        }
        if (choice->version.fileName.isEmpty())
            qFatal("There is no %s", qPrintable(fileName));
        return choice;
    }

    /// The files that the chosen ones need, in the order in which they are found.
    QStringList resolve(const Choice& selected)
    {
        ModFolderModel list(QDir("mods"), m_game.get(), true, true);
        settle(list);
        const auto task = makeShared<GetModDependenciesTask>(m_game.get(), &list, selected);
        runToEnd(*task);
        if (!task->wasSuccessful())
            return {"failed: " + task->failReason()};
        m_info = task->getExtraInfo();
        QStringList files;
        for (const PackDependency::Ptr& found : task->getDependencies()) {
            files.append(found->version.fileName);
            if (found->pack->name.isEmpty() || !found->version.isCurrentlySelected || !found->pack->versionsLoaded ||
                found->pack->versions.size() != 1 || found->pack->projectId != found->version.projectId)
                files.last() += " (incomplete)";
        }
        return files;
    }

private slots:
    void initTestCase()
    {
        m_app.settings()->set("NumberOfManualRetries", 0);
        m_app.m_capabilities = AppServices::SupportsFlame;
        m_app.m_flameKey = ModPlatforms::curseForgeKey;
    }

    void init()
    {
        m_server = std::make_unique<HttpServer>();
        m_platforms = std::make_unique<ModPlatforms>(*m_server);
        m_app.m_network.m_internet = m_server.get();
        m_data = std::make_unique<TemporaryData>();
        m_game = std::make_unique<FakeGame>(m_data->path());
        m_game->m_version = "1.20.1";
        m_game->m_loaders = {Fabric};
    }
    void cleanup()
    {
        m_game.reset();
        m_data.reset();
    }

    void findsWhatIsNeeded_data()
    {
        QTest::addColumn<QString>("game");
        QTest::addColumn<Loaders>("loaders");
        QTest::addColumn<QVariant>("project");
        QTest::addColumn<QString>("fileName");
        QTest::addColumn<QStringList>("needed");
        const QVariant lanterns[] = {"CoppLant", 900102};
        const QVariant torches[] = {"TorchRai", 900103};
        const Loaders quilt = {Quilt, Fabric};
        for (const int i : {0, 1}) {
            const char* platform = i == 0 ? "Modrinth" : "CurseForge";
            const auto add = [platform](const char* what) -> QTestData& {
                return QTest::addRow("%s, %s", platform, what);
            };
            add("Fabric") << "1.20.1" << Loaders{Fabric} << lanterns[i] << "copper-lanterns-1.4.0+fabric.jar"
                          << QStringList{"fabric-api-0.92.2.jar", "lantern-lib-fabric-2.1.0.jar"};
            add("Quilt") << "1.20.1" << quilt << lanterns[i] << "copper-lanterns-1.4.0+fabric.jar"
                         << QStringList{"quilt-api-7.7.0.jar", "lantern-lib-fabric-2.1.0.jar"};
            add("nothing for Quilt") << "1.21.4" << quilt << lanterns[i] << "copper-lanterns-2.0.0+fabric.jar"
                                     << QStringList{"lantern-lib-fabric-2.1.0.jar", "fabric-api-0.119.2.jar"};
            add("Kotlin") << "1.20.1" << quilt << torches[i] << "torch-rain-0.3.jar"
                          << QStringList{"kotlin-for-quilt-2.1.3.jar"};
            add("one version") << "1.21.4" << Loaders{Fabric} << lanterns[i]
                               << "copper-lanterns-2.1.0-beta.1+fabric.jar"
                               << QStringList{"fabric-api-0.119.2.jar", "lantern-lib-fabric-2.1.0.jar"};
            add("for another game") << "1.21.4" << Loaders{Fabric} << lanterns[i] << "copper-lanterns-1.4.0+fabric.jar"
                                    << QStringList();
            add("for another loader") << "1.20.1" << Loaders{Fabric} << lanterns[i] << "copper-lanterns-1.4.0+forge.jar"
                                      << QStringList();
        }
    }
    void findsWhatIsNeeded()
    {
        QFETCH(const QString, game);
        QFETCH(const Loaders, loaders);
        QFETCH(const QVariant, project);
        QFETCH(const QString, fileName);
        m_game->m_version = game;
        m_game->m_loaders = loaders;
        QTEST(resolve({choose(project, fileName)}), "needed");
    }
};

QTEST_GUILESS_MAIN(tst_GetModDependenciesTask)
#include "tst_GetModDependenciesTask.moc"
