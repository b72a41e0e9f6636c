// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/FlameAPI.h"
#include "modplatform/ModrinthAPI.h"
#include "tasks/RunToEnd.h"

#include "kit/HttpServer.h"
#include "kit/LogCapture.h"
#include "kit/ModPlatforms.h"
#include "kit/TestServices.h"

#include <QCryptographicHash>
#include <QTest>

using namespace ModPlatform;

/// Tests the way from a search to a file and its dependencies, on each platform.
class tst_PlatformClients : public QObject
{
    Q_OBJECT

    TestServices m_app;
    // Has to be declared before m_platforms, which is constructed from it.
    HttpServer m_server;
    const ModPlatforms m_platforms{m_server};

    // Set by init() before each test, together with m_isCurseForge, to the platform of the current
    // global row.
    const ResourceAPI* m_api = nullptr;
    bool m_isCurseForge = false;

    // Blocks until the request has ended, which is why the callback may write to a local variable.
    // A failure gives an empty list. The arguments must suit the platform, since the returned
    // request is dereferenced without a check.
    QList<IndexedPack::Ptr> search(const ResourceAPI::SearchArgs& args) const
    {
        QList<IndexedPack::Ptr> found;
        runToEnd(*m_api->searchProjects(args, {.onSucceed = [&](auto& packs) { found = packs; }}));
        return found;
    }

    /// The project's versions for the wanted loaders.
    QList<IndexedVersion> versions(const ResourceAPI::VersionSearchArgs& args) const
    {
        QList<IndexedVersion> found;
        runToEnd(*m_api->getProjectVersions(args, {.onSucceed = [&](auto& versions) { found = versions; }}));
        // CurseForge's answer can hold files for other loaders or for none, so they are sorted out
        // here. Without wanted loaders the filter must not run: a mask of 0 matches nothing and
        // would remove every version.
        if (const ModLoaderTypes loaders = args.loaders.value_or(ModLoaderTypes()); loaders && m_isCurseForge)
            found.removeIf([loaders](const IndexedVersion& version) { return !(version.loaders & loaders); });
        return found;
    }

private slots:
    void initTestCase() { m_platforms.serve(m_app); }

    // Global data: QTest runs each test function of this class once per row, so once per platform.
    void initTestCase_data()
    {
        QTest::addColumn<ResourceProvider>("provider");
        QTest::newRow("CurseForge") << ResourceProvider::CurseForge;
        QTest::newRow("Modrinth") << ResourceProvider::Modrinth;
    }

    void init()
    {
        QFETCH_GLOBAL(ResourceProvider, provider);
        m_isCurseForge = provider == ResourceProvider::CurseForge;
        // Kept as a pointer because a reference member could not switch to the other platform
        // between rows.
        m_api = &ResourceAPI::of(provider);
    }

    void leadFromASearchToTheFiles()
    {
        const QList<Version> game{Version("1.20.1")};
        const auto found = search({.search = "copper lantern", .loaders = Fabric | Quilt, .versions = game});
        // QCOMPARE leaves the test when it fails, so the size check also guards the access to
        // found[0] below.
        QCOMPARE(found.size(), 1);
        QCOMPARE(found[0]->slug, "copper-lanterns");

        // Fills the project through the shared pointer, so no callback is needed to see the
        // result.
        runToEnd(*m_api->getExtraData({found[0]}, {}));
        QVERIFY(found[0]->extraDataLoaded);
        QVERIFY(found[0]->extraData.body.contains("wax that stops them"));
        QCOMPARE(found[0]->extraData.issuesUrl, "https://issues.example.org/copper-lanterns");

        const auto fitting = versions({.pack = found[0], .mcVersions = game, .loaders = ModLoaderTypes(Fabric)});
        QCOMPARE(fitting.size(), 1);
        QCOMPARE(fitting[0].fileName, "copper-lanterns-1.4.0+fabric.jar");
        // The platforms' records carry different hashes: SHA-1 for CurseForge, SHA-512 for
        // Modrinth. The expected value is computed from the served file's bytes and compared as
        // hex text.
        const auto algorithm = m_isCurseForge ? QCryptographicHash::Sha1 : QCryptographicHash::Sha512;
        QCOMPARE(fitting[0].hash.toLatin1(),
                 QCryptographicHash::hash(m_platforms.files()[fitting[0].fileName], algorithm).toHex());

        QStringList needed;
        for (const Dependency& dependency : fitting[0].dependencies) {
            if (dependency.type != DependencyType::REQUIRED)
                continue;
            // Each dependency is looked up to the end before the next one starts, so the names are
            // gathered in the order of the version's dependencies.
            runToEnd(*m_api->getDependencyVersion(
                {.dependency = dependency, .mcVersion = game[0], .loaders = {Fabric}},
                {.onSucceed = [&](const IndexedVersion& version) { needed += version.fileName; }}));
        }
        QCOMPARE(needed, QStringList({"fabric-api-0.92.2.jar", "lantern-lib-fabric-2.1.0.jar"}));
    }

    void giveTheFileForTheLoader()
    {
        // value(0) gives a null pointer when nothing was found, which the next line reports
        // instead of a crash.
        const auto pack = search({.search = "Lantern Library"}).value(0);
        QVERIFY(pack);
        const QList<Version> game{Version("1.21.4")};
        for (const ModLoaderType loader : {Fabric, Quilt, Forge, NeoForge}) {
            const auto fitting = versions({.pack = pack, .mcVersions = game, .loaders = ModLoaderTypes(loader)});
            QCOMPARE(fitting.size(), 1);
            // There is no separate file for Quilt; it is given the Fabric one,
            // "lantern-lib-fabric-2.1.0.jar". The other loaders get the file that carries their
            // own name.
            const QString name = loader == Quilt ? "fabric" : getModLoaderAsString(loader);
            QCOMPARE(fitting[0].fileName, "lantern-lib-" + name + "-2.1.0.jar");
        }
        if (m_isCurseForge) // each file is a version there
            return;
        // All three loaders are acceptable here, so only instanceLoaders can decide which file of
        // the version is taken.
        const auto fitting = versions(
            {.pack = pack, .mcVersions = game, .loaders = Fabric | Forge | NeoForge, .instanceLoaders = Forge});
        QCOMPARE(fitting.value(0).fileName, "lantern-lib-forge-2.1.0.jar");
    }

    // Compares what a walk through all searches finds with a count made directly from the offered
    // projects. The log is captured from the start, so that a message from any of the searches is
    // noticed.
    void readAllThatIsOnOffer()
    {
        const LogCapture log;
        QMap<QString, qsizetype> expected;
        for (const OfferedProject& project : offeredProjects()) {
            // An id of 0 or an empty id marks a project that the platform does not have.
            const bool isThere = m_isCurseForge ? project.curseForgeId != 0 : !project.modrinthId.isEmpty();
            qsizetype files = 0;
            for (const OfferedVersion& version : project.versions) {
                // A Modrinth version counts once, however many files it has. On CurseForge each
                // file counts, provided that the version is shared: a version with four files
                // gives 1 on Modrinth, and 4 or 0 on CurseForge.
                if (!m_isCurseForge)
                    ++files;
                else if (version.isShared)
                    files += version.files.size();
            }
            // A project without countable files is still expected, with 0, because the search
            // finds it all the same.
            if (isThere)
                expected.insert(project.slug, files);
        }

        QMap<QString, qsizetype> found;
        for (const auto type : {ResourceType::Mod, ResourceType::ResourcePack, ResourceType::ShaderPack,
                                ResourceType::DataPack, ResourceType::Modpack}) {
            QList<IndexedPack::Ptr> packs;
            // Moves on by 25 projects at a time and stops at the first empty page, so one more
            // search is made than there are pages.
            for (int offset = 0; !(packs = search({.type = type, .offset = offset})).isEmpty(); offset += 25) {
                for (const IndexedPack::Ptr& pack : packs)
                    found.insert(pack->slug, versions({.pack = pack, .resourceType = type}).size());
            }
        }
        // Comparing whole maps also catches projects that should not have been found, not just
        // missing ones.
        QCOMPARE(found, expected);
        QVERIFY(!log.contains("Error while"));
    }

    void findAnyTitle()
    {
        // Unless they are encoded, "&" would cut the text off after "Fish " and "#" would begin
        // the URL's fragment.
        const auto found = search({.search = "Fish & Chips: the Guide Book #1 <3"});
        QCOMPARE(found.size(), 1);
        QCOMPARE(found[0]->slug, "guide-book");
        // A bare "%" would look like the start of an escape, and a bare "+" is often read as a
        // space.
        QCOMPARE(search({.search = "100 % of all recipes + pictures"}).size(), 1);
    }

    void searchByCategory()
    {
        const auto request = m_isCurseForge ? FlameAPI::getModCategories() : ModrinthAPI::getModCategories();
        runToEnd(*request);
        // The answers differ in form, so each has to go to the reader of the platform that was
        // asked.
        const QList<Category> categories = m_isCurseForge ? FlameAPI::loadModCategories(request->answer())
                                                          : ModrinthAPI::loadModCategories(request->answer());
        QStringList libraries;
        for (const Category& category : categories) {
            // The platforms need not agree on capitals, so the name is compared without regard to
            // case.
            if (category.name.compare("library", Qt::CaseInsensitive) == 0)
                libraries += category.id;
        }
        // The ids go straight into the next search, where none or several would make the count of
        // 5 meaningless.
        QCOMPARE(libraries.size(), 1);
        QCOMPARE(search({.categoryIds = libraries}).size(), 5);
    }
};

QTEST_GUILESS_MAIN(tst_PlatformClients)
#include "tst_PlatformClients.moc"
