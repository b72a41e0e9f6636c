// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/GetModDependenciesTask.h"

#include "FakeGame.h"
#include "core/FileSystem.h"
#include "kit/HttpServer.h"
#include "kit/LogCapture.h"
#include "kit/ModPlatforms.h"
#include "kit/Settle.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"
#include "kit/WriteRecord.h"
#include "modplatform/ResourceAPI.h"
#include "resources/ModFolderModel.h"
#include "tasks/RunToEnd.h"

using namespace ModPlatform;

using Choice = QList<PackDependency::Ptr>;
using Loaders = QList<ModLoaderType>;

// Runs GetModDependenciesTask against a local server that plays Modrinth and CurseForge, and
// compares the files it finds with the expected ones. A test picks files with choose(), which
// loads them through the platforms' API, and hands them to resolve(), which scans "mods", runs the
// task to its end and returns the file names in the order found. resolve() also leaves the task's
// extra info and warnings in two members, to be read before the next call replaces them. init()
// sets up a new server, folder and game, for 1.20.1 with Fabric; a test that needs another game
// changes it before it calls resolve().
Q_DECLARE_METATYPE(Loaders)

class tst_GetModDependenciesTask : public QObject
{
    Q_OBJECT

    TestServices m_app;
    // Made anew by init(), so answers replaced with on() and counted hits do not carry over to the
    // next test or row.
    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<ModPlatforms> m_platforms;
    std::unique_ptr<TemporaryData> m_data;
    std::unique_ptr<FakeGame> m_game;
    // Keyed by the project id as text on both platforms, so CurseForge's number 308769 is found
    // under "308769". A failed resolve() leaves the earlier content in place.
    QHash<QString, GetModDependenciesTask::ExtraInfo> m_info;
    QStringList m_warnings;

    /// Selects a file as the player does, with all versions of its project loaded.
    static PackDependency::Ptr choose(const QVariant& projectId, const QString& fileName)
    {
        // The type of the id selects the platform: 900102 as a number goes to CurseForge,
        // "CoppLant" to Modrinth. A number written as text would therefore be looked up on
        // Modrinth.
        const bool isNumber = projectId.typeId() == QMetaType::Int;
        const auto provider = isNumber ? ResourceProvider::CurseForge : ResourceProvider::Modrinth;
        const auto choice = std::make_shared<PackDependency>();
        choice->pack = std::make_shared<IndexedPack>();
        choice->pack->projectId = projectId;
        const ResourceAPI& api = ResourceAPI::of(provider);
        runToEnd(*api.getProjectInfo({choice->pack}, {}, false));
        // The callback captures the local variable by reference, which works because runToEnd()
        // returns only when the request is over. The loop below relies on that too.
        runToEnd(*api.getProjectVersions({.pack = choice->pack}, {.onSucceed = [&](QList<IndexedVersion>& versions) {
                                             choice->pack->versions = versions;
                                         }}));
        // Without a break, the last version wins if several have a file of this name.
        for (const IndexedVersion& version : choice->pack->versions) {
            if (version.fileName == fileName)
                choice->version = version;
        }
        // A mistyped name ends the whole test program. An empty selection could otherwise pass
        // unnoticed in the rows that expect nothing to be needed.
        if (choice->version.fileName.isEmpty())
            qFatal("There is no %s", qPrintable(fileName));
        return choice;
    }

    PackDependency::Ptr chooseLanterns() const { return choose("CoppLant", "copper-lanterns-1.4.0+fabric.jar"); }

    /// Makes a file require a version of another project, without naming that project.
    static void needVersion(PackDependency& choice, const PackDependency& other)
    {
        // Replaces the whole list, so whatever else the file needed is dropped. The choice is
        // shared by pointer, so every later resolve() with it sees the change.
        choice.version.dependencies = {{.projectId = "", .version = other.version.fileId.toString()}};
    }

    /// The files that the selected ones need, in the order found.
    QStringList resolve(const Choice& selected)
    {
        // The list is built from the disk in each call, so it contains the files and records that
        // a test has written before.
        ModFolderModel list(QDir("mods"), m_game.get(), true, true);
        // The scan has to be over before the task starts, as files not yet listed would look as if
        // they were not installed.
        settle(list);
        const auto task = makeShared<GetModDependenciesTask>(*m_game, &list, selected);
        runToEnd(*task);
        // The reason takes the place of the file names, so a failed comparison prints it.
        if (!task->wasSuccessful())
            return {"failed: " + task->failReason()};
        m_info = task->getExtraInfo();
        m_warnings = task->warnings();
        QStringList files;
        for (const PackDependency::Ptr& found : task->getDependencies()) {
            files.append(found->version.fileName);
            // The mark makes each comparison of names also a check of the found objects. They need
            // a name, a selected version, and exactly that one version loaded, which belongs to
            // the same project. Otherwise "a.jar" becomes "a.jar (incomplete)" and no longer
            // equals the expected text.
            if (found->pack->name.isEmpty() || !found->version.isCurrentlySelected || !found->pack->versionsLoaded ||
                found->pack->versions.size() != 1 || found->pack->projectId != found->version.projectId)
                files.last() += " (incomplete)";
        }
        return files;
    }

private slots:

    void init()
    {
        // The order matters: the platforms are built on the server, and the game on the path of
        // the temporary folder. Relative paths such as "mods" lead into that folder, so it has to
        // exist before a test writes files.
        m_server = std::make_unique<HttpServer>();
        m_platforms = std::make_unique<ModPlatforms>(*m_server);
        m_platforms->serve(m_app);
        m_data = std::make_unique<TemporaryData>();
        m_game = std::make_unique<FakeGame>(m_data->path());
        m_game->m_version = "1.20.1";
        m_game->m_loaders = {Fabric};
    }
    void cleanup()
    {
        // The game goes before the folder that it was created in.
        m_game.reset();
        m_data.reset();
    }

    void findsWhatIsNeeded_data()
    {
        QTest::addColumn<QString>("game");
        QTest::addColumn<Loaders>("loaders");
        // Holds text for Modrinth and a number for CurseForge, since choose() tells the platforms
        // apart by that type.
        QTest::addColumn<QVariant>("project");
        QTest::addColumn<QString>("fileName");
        QTest::addColumn<QStringList>("needed");
        // Index 0 is the id on Modrinth and index 1 the one on CurseForge, in step with the
        // platform's name in the loop below.
        const QVariant lanterns[] = {"CoppLant", 900102};
        const QVariant torches[] = {"TorchRai", 900103};
        // Fabric as the second loader lets files for Fabric count as well, which the rows for
        // Quilt depend on.
        const Loaders quilt = {Quilt, Fabric};
        for (const int i : {0, 1}) {
            const char* platform = i == 0 ? "Modrinth" : "CurseForge";
            // Returns the new row, so that the values can be streamed into it. They must follow
            // the order of the columns above.
            const auto add = [platform](const char* what) -> QTestData& {
                return QTest::addRow("%s, %s", platform, what);
            };
            add("Fabric") << "1.20.1" << Loaders{Fabric} << lanterns[i] << "copper-lanterns-1.4.0+fabric.jar"
                          << QStringList{"fabric-api-0.92.2.jar", "lantern-lib-fabric-2.1.0.jar"};
            add("Forge") << "1.20.1" << Loaders{Forge} << lanterns[i] << "copper-lanterns-1.4.0+forge.jar"
                         << QStringList{"lantern-lib-forge-2.1.0.jar"};
            // The Fabric API is replaced by its counterpart for Quilt, while the library stays the
            // Fabric file.
            add("Quilt") << "1.20.1" << quilt << lanterns[i] << "copper-lanterns-1.4.0+fabric.jar"
                         << QStringList{"quilt-api-7.7.0.jar", "lantern-lib-fabric-2.1.0.jar"};
            // With 1.21.4 no counterpart is expected, so the Fabric API itself is taken. The lists
            // are compared with their order, and here the API comes after the library.
            add("nothing for Quilt") << "1.21.4" << quilt << lanterns[i] << "copper-lanterns-2.0.0+fabric.jar"
                                     << QStringList{"lantern-lib-fabric-2.1.0.jar", "fabric-api-0.119.2.jar"};
            add("Kotlin") << "1.20.1" << quilt << torches[i] << "torch-rain-0.3.jar"
                          << QStringList{"kotlin-for-quilt-2.1.3.jar"};
            add("one version") << "1.21.4" << Loaders{Fabric} << lanterns[i]
                               << "copper-lanterns-2.1.0-beta.1+fabric.jar"
                               << QStringList{"fabric-api-0.119.2.jar", "lantern-lib-fabric-2.1.0.jar"};
            // The selected file does not fit the game, which is 1.21.4 here. The task is to
            // succeed with an empty list; a failure would show up as one "failed: " entry.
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
        // Replaces what init() has set. This has to happen before resolve(), which gives the game
        // to the task.
        m_game->m_version = game;
        m_game->m_loaders = loaders;
        QTEST(resolve({choose(project, fileName)}), "needed");
    }

    void leavesOutWhatIsInstalled_data()
    {
        QTest::addColumn<QString>("file");
        QTest::addColumn<QVariant>("project"); ///< in the file's metadata; null without metadata
        QTest::addColumn<bool>("isNeeded");
        QTest::addColumn<bool>("mayBeInstalled");
        const QVariant none;
        // The file name says nothing about the Fabric API, so only the project id in the record
        // can identify it.
        QTest::newRow("with a record") << "api.jar" << QVariant("P7dR8mSH") << false << false;
        QTest::newRow("disabled") << "api.jar.disabled" << QVariant("P7dR8mSH") << false << false;
        // A record from CurseForge does not count for a dependency from Modrinth, and gives no
        // hint that it may be installed either.
        QTest::newRow("from the other platform") << "api.jar" << QVariant(306612) << true << false;
        QTest::newRow("the file is gone") << "" << QVariant("P7dR8mSH") << true << false;
        // Without a record the file name decides: "Fabric_API-0.92.2.jar" is accepted for
        // "fabric-api-0.92.2.jar" despite its capitals and the underscore.
        QTest::newRow("without a record") << "Fabric_API-0.92.2.jar" << none << false << false;
        // The name fits but the version does not, so the file is still offered, with the hint that
        // it may be installed already.
        QTest::newRow("another version") << "Fabric_API-0.91.jar" << none << true << true;
        // With a record a disabled file counts as installed, but by its name alone it does not.
        QTest::newRow("disabled, without a record") << "fabric-api-0.92.2.jar.disabled" << none << true << false;
    }
    void leavesOutWhatIsInstalled()
    {
        QFETCH(const QString, file);
        QFETCH(const QVariant, project);
        QFETCH(const bool, isNeeded);
        if (!file.isEmpty())
            FS::write("mods/" + file, "x");
        if (!project.isNull()) {
            // The record names "api.jar" also in the row where the file on the disk is
            // "api.jar.disabled".
            Packwiz::V1::Mod record = recordNamed("api", "api.jar");
            record.projectId = project;
            if (project.typeId() == QMetaType::Int) {
                record.provider = ResourceProvider::CurseForge;
                record.fileId = 1;
            }
            // In the row without a file nothing has created "mods" yet, so the whole path is made.
            QDir().mkpath("mods/.index");
            writeRecord(QDir("mods/.index"), record);
        }
        // The library is needed in each row as well, so this looks only for the one file.
        QCOMPARE(resolve({chooseLanterns()}).contains("fabric-api-0.92.2.jar"), isNeeded);
        QTEST(m_info["P7dR8mSH"].mayBeInstalled, "mayBeInstalled");
    }

    void leavesOutWhatIsChosenInAnotherForm()
    {
        const auto lanterns = chooseLanterns();
        const auto oldLibrary = choose("LanternL", "lantern-lib-fabric-2.0.0.jar");
        const auto library = choose("LanternL", "lantern-lib-fabric-2.1.0.jar");
        // Version 2.0.0 of the library is accepted although 2.1.0 would be found, because the
        // player has selected that project.
        QCOMPARE(resolve({lanterns, oldLibrary}), QStringList("fabric-api-0.92.2.jar"));
        // The same library under its id on CurseForge also meets the need of a file from Modrinth.
        const auto fromCurseForge = choose(900101, "lantern-lib-fabric-2.1.0.jar");
        QCOMPARE(resolve({lanterns, fromCurseForge}), QStringList("fabric-api-0.92.2.jar"));
        // From here on the file needs only one version of the library and no longer the Fabric
        // API, hence the empty list below.
        needVersion(*lanterns, *library);
        QCOMPARE(resolve({lanterns, oldLibrary}), QStringList());
        QCOMPARE(resolve({lanterns}), QStringList("lantern-lib-fabric-2.1.0.jar"));
    }

    void looksUpOnceWhatSeveralNeed()
    {
        const auto lanterns = chooseLanterns();
        const auto echoes = choose("CaveEcho", "cave-echoes-0.9.jar");
        const auto torches = choose(900103, "torch-rain-0.3.jar");
        // The Fabric API appears once although two files need it, at the place where it was found
        // first.
        QCOMPARE(
            resolve({lanterns, echoes, torches}),
            QStringList({"fabric-api-0.92.2.jar", "lantern-lib-fabric-2.1.0.jar", "kotlin-for-fabric-1.10.20.jar"}));
        // Three selected projects and three found ones. The size is checked before the lookups,
        // since operator[] adds an entry for a missing key.
        QCOMPARE(m_info.size(), 6);
        QCOMPARE(m_info["P7dR8mSH"].requiredBy, QStringList({"Copper Lanterns", "Cave Echoes"}));
        QCOMPARE(m_info["LanternL"].requiredBy, QStringList("Copper Lanterns"));
        QCOMPARE(m_info["308769"].requiredBy, QStringList("Torch Rain"));
        QCOMPARE(m_info["CoppLant"].requiredBy, QStringList());
    }

    void takesTheLibraryForQuiltAlsoWhereOneVersionIsNamed()
    {
        const auto lanterns = chooseLanterns();
        // Names version 0.92.2 of the Fabric API as the only need; even so the file for Quilt is
        // expected in its place.
        needVersion(*lanterns, *choose("P7dR8mSH", "fabric-api-0.92.2.jar"));
        m_game->m_loaders = {Quilt, Fabric};
        QCOMPARE(resolve({lanterns}), QStringList("quilt-api-7.7.0.jar"));
    }

    void followsLongChainsOnly()
    {
        HttpServer server; // each project on it needs the next one
        m_app.m_network.m_internet = &server;
        const QString project = R"({"id": "%1", "title": "%1"})";
        // Project "7" gets one version "v7" with the file "7.jar", which requires project "8".
        const QString versions =
            R"([{"project_id": "%1", "id": "v%1", "name": "", "version_number": "1", "version_type": "release",
            "loaders": [], "date_published": "2024", "game_versions": ["1.20.1"],
            "files": [{"url": "u", "filename": "%1.jar", "primary": true, "hashes": {"sha1": "0"}}],
            "dependencies": [{"project_id": "%2", "dependency_type": "required"}]}])";
        server.answerBelow("/v2/project/", [&](const HttpRequest& request) {
            // For "/v2/project/7/version?x" the part before the question mark splits into "",
            // "v2", "project", "7" and "version", so index 3 is the id.
            const QString id = request.target.split('?').first().split('/').at(3);
            const bool isAskedForVersions = request.target.contains("/version");
            const QString next = QString::number(id.toInt() + 1);
            return Answer((isAskedForVersions ? versions.arg(id, next) : project.arg(id)).toUtf8());
        });
        const auto first = choose("0", "0.jar");
        const LogCapture log;
        const QStringList files = resolve({first});
        // These are "1.jar" to "20.jar"; "0.jar" is missing because it was selected and not found.
        // The chain has no circle, yet it ends with the message about one, since the depth is
        // limited.
        QCOMPARE(files.size(), 20);
        QCOMPARE(files.last(), "20.jar");
        QVERIFY(log.contains("Dependency cycle exceeded"));
        // Only the versions of project 21 would name project 22, so no request for it shows that
        // the search stopped before that.
        QCOMPARE(server.hits("/v2/project/22"), 0);
    }

    void goesOnWithoutWhatIsGone_data()
    {
        QTest::addColumn<QVariant>("chosen");
        QTest::addColumn<QString>("gone"); ///< the address that fails
        QTest::addColumn<QString>("warning");
        // Starts with a blank because it follows the first sentence of the warning.
        const QString requirer = " Required by: Copper Lanterns";
        QTest::newRow("Modrinth") << QVariant("CoppLant") << "/v2/project/LanternL"
                                  << "Modrinth has no project \"LanternL\" any more." + requirer;
        QTest::newRow("CurseForge") << QVariant(900102) << "/v1/mods/900101"
                                    << "CurseForge has no project \"900101\" any more." + requirer;
        // Here the project itself is still answered, so the warning can give its title instead of
        // the id.
        QTest::newRow("its versions") << QVariant("CoppLant") << "/v2/project/LanternL/version"
                                      << "Modrinth has no project \"Lantern Library\" any more." + requirer;
    }
    void goesOnWithoutWhatIsGone()
    {
        QFETCH(const QVariant, chosen);
        QFETCH(const QString, gone);
        const auto lanterns = choose(chosen, "copper-lanterns-1.4.0+fabric.jar");
        // A 404 means that the project is gone, which costs only this dependency and one warning.
        // Other errors of the server make the task fail, as failsWhenAPlatformDoes() shows.
        m_server->on(gone.toLatin1(), Answer(404));
        QCOMPARE(resolve({lanterns}), QStringList("fabric-api-0.92.2.jar"));
        // A wrong size leaves the test function here, so first() is not called on an empty list.
        QCOMPARE(m_warnings.size(), 1);
        QTEST(m_warnings.first(), "warning");
    }

    void takesAnotherVersionForOneThatIsGone()
    {
        const auto lanterns = chooseLanterns();
        // The dependency names both a project and a version. When the version is gone, a fitting
        // one of the same project is taken without a warning.
        lanterns->version.dependencies = {{.projectId = "LanternL", .version = "gone"}};
        m_server->on("/v2/version/gone", Answer(404));
        QCOMPARE(resolve({lanterns}), QStringList("lantern-lib-fabric-2.1.0.jar"));
        QCOMPARE(m_warnings, QStringList());
    }

    void failsWhenAPlatformDoes()
    {
        const auto lanterns = chooseLanterns();
        m_server->on("/v2/project/P7dR8mSH", Answer("{}")); // only this dependency is given up
        QCOMPARE(resolve({lanterns}), QStringList("lantern-lib-fabric-2.1.0.jar"));
        // Unlike the unreadable answer above, an error 500 ends the whole task, and resolve()
        // returns its reason as the only entry.
        m_server->on("/v2/project/LanternL/version", Answer(500));
        const LogCapture log;
        QVERIFY(resolve({lanterns}).first().startsWith("failed: "));
        QVERIFY(log.contains("A network error occurred. Could not load project dependencies:"));
    }
};

// Runs with a QCoreApplication, which provides the event loop for the requests without needing a
// display.
QTEST_GUILESS_MAIN(tst_GetModDependenciesTask)
#include "tst_GetModDependenciesTask.moc"
