// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/ResourceAPI.h"

#include "modplatform/ModrinthAPI.h"
#include "tasks/RunToEnd.h"

#include "kit/DeclinedRetries.h"
#include "kit/HttpServer.h"
#include "kit/TestServices.h"

#include <QJsonArray>
#include <QTest>

using namespace ModPlatform;

namespace {

/// The arguments with which the callbacks were called.
template <typename T>
struct Heard
{
    QList<T> results;
    QStringList failures;
    int aborts = 0;

    // The handlers for success, failure and abort, in that order. They point back to this object,
    // so it has to outlive the request. A failure is kept as code and reason, such as "-1 Failed
    // to create search URL".
    ResourceAPI::Callback<T> callback()
    {
        return {[this](T& result) { results.append(result); },
                [this](const QString& reason, int code) { failures.append(QString::number(code) + ' ' + reason); },
                [this] { ++aborts; }};
    }
};

// A version for game 1.20 with a single primary file. Names and numbers are blank; the tests tell
// versions apart by id, date and loader. A year is enough as a date, since only the order counts.
QJsonObject modrinthVersion(const QString& id, const QString& date, const QString& loader = "fabric")
{
    const QJsonObject file{{"filename", "a"}, {"url", "https://cdn/a"}, {"primary", true}, {"hashes", QJsonObject()}};
    return {{"project_id", "P"},
            {"id", id},
            {"date_published", date},
            {"name", ""},
            {"version_number", ""},
            {"version_type", "release"},
            {"files", QJsonArray{file}},
            {"game_versions", QJsonArray{"1.20"}},
            {"loaders", QJsonArray{loader}}};
}

// The id alone is enough to ask for a project's details or versions. It is a QVariant because
// Modrinth uses text and CurseForge numbers.
IndexedPack::Ptr packWithId(const QVariant& id)
{
    const auto pack = std::make_shared<IndexedPack>();
    pack->projectId = id;
    return pack;
}

} // namespace

// Sends requests of both platform clients to a local server and checks which callback is called,
// and with what. Heard supplies the callbacks and collects their arguments; runToEnd() blocks
// until a request has ended, so the results can be read right after it. The server lives as long
// as the test object, so an answer stays in place until another test sets the same path. Each test
// therefore prepares the paths that it asks for.
class tst_ResourceAPI : public QObject
{
    Q_OBJECT

    TestServices m_app;
    HttpServer m_server;
    const ResourceAPI& m_modrinth = ResourceAPI::of(ResourceProvider::Modrinth);
    const ResourceAPI& m_flame = ResourceAPI::of(ResourceProvider::CurseForge);

private slots:
    void initTestCase() { m_app.m_network.m_internet = &m_server; }

    void searchesProjects()
    {
        // Of these four hits, "B" lacks a title and 5 is no object. Both are skipped without
        // spoiling the rest, so "A" and "C" remain.
        m_server.on("/v2/search", Answer(R"({"hits": [{"project_id": "A", "title": "a"}, {"project_id": "B"}, 5,
            {"project_id": "C", "title": "c"}]})"));
        Heard<QList<IndexedPack::Ptr>> heard;
        m_app.m_modrinthToken = "token";
        runToEnd(*m_modrinth.searchProjects({}, heard.callback()));
        QCOMPARE(heard.results.size(), 1);
        QCOMPARE(heard.results[0].size(), 2);
        QCOMPARE(heard.results[0][1]->projectId, QVariant("C"));
        QCOMPARE(m_server.lastRequest("/v2/search").header("Authorization"), "token");

        // An object without "hits" counts as a success with no projects, not as a failure.
        m_server.on("/v2/search", Answer("{}"));
        runToEnd(*m_modrinth.searchProjects({}, heard.callback()));
        QCOMPARE(heard.results.size(), 2);
        QVERIFY(heard.results[1].isEmpty());

        // No URL can be built for this loader, so the failure is reported during the call and the
        // returned pointer is null. Callers have to check it before starting the request.
        QVERIFY(!m_modrinth.searchProjects({.loaders = ModLoaderTypes(Cauldron)}, heard.callback()));
        QCOMPARE(heard.failures, QStringList("-1 Failed to create search URL"));
    }

    void callsOneHandler()
    {
        Heard<QList<IndexedVersion>> versions;
        // An HTTP error passes its status on as the code. An answer that arrives but is not JSON,
        // like the next one, gives -1.
        m_server.on("/v2/project/P/version", Answer(404, "{}"));
        runToEnd(*m_modrinth.getProjectVersions({.pack = packWithId("P")}, versions.callback()));
        m_server.on("/v2/project/P/version", Answer("<html>"));
        runToEnd(*m_modrinth.getProjectVersions({.pack = packWithId("P")}, versions.callback()));
        QCOMPARE(versions.failures.size(), 2);
        QVERIFY(versions.failures[0].startsWith("404 "));
        QVERIFY(versions.failures[1].startsWith("-1 "));

        // Without an answer the request cannot end by itself, so the abort is the only thing that
        // can be reported.
        m_server.on("/v2/project/P/version", Answer::never());
        Heard<IndexedVersion> dependency;
        const auto request = m_modrinth.getDependencyVersion({.dependency = {.projectId = "P"}}, dependency.callback());
        request->start();
        request->abort();
        QCOMPARE(dependency.aborts, 1);

        m_server.on("/v2/project/P/version", Answer("[]"));
        // All three callbacks may be left empty; the request has to cope with that when it ends.
        runToEnd(*m_modrinth.getProjectVersions({.pack = packWithId("P")}, {}));
        QVERIFY(versions.results.isEmpty() && dependency.results.isEmpty() && dependency.failures.isEmpty());
    }

    void offersAnotherTryUnlessTheCallerDealsWithFailures()
    {
        const DeclinedRetries offers;
        for (const char* path : {"/v2/search", "/v2/project/P", "/v2/version_files"})
            m_server.on(path, Answer(500));
        // With false, and for currentVersions(), the caller handles the failure itself, so the
        // player is not asked.
        runToEnd(*m_modrinth.getProject("P", false));
        runToEnd(*ModrinthAPI::currentVersions({"h"}, "sha1"));
        QCOMPARE(offers.count(), 0);
        // With true, and for a search without further arguments, a failure leads to an offer: one
        // for each of the two requests.
        runToEnd(*m_modrinth.getProject("P", true));
        runToEnd(*m_modrinth.searchProjects({}, {}));
        QCOMPARE(offers.count(), 2);
    }

    void fillsTheProject()
    {
        m_server.on("/v1/mods/42", Answer(R"({"data": {"id": 42, "name": "Cubes", "slug": "cubes",
            "links": {"wikiUrl": "wiki"}}})"));
        // The description has an address of its own. getProjectInfo() leaves it out, so
        // extraDataLoaded stays false until getExtraData() has run.
        m_server.on("/v1/mods/42/description", Answer(R"({"data": "<p>Cubes!</p>"})"));
        Heard<IndexedPack::Ptr> heard;
        const auto pack = packWithId(42);
        runToEnd(*m_flame.getProjectInfo({pack}, heard.callback(), false));
        QVERIFY(pack->name == "Cubes" && !pack->extraDataLoaded);
        runToEnd(*m_flame.getExtraData({pack}, heard.callback()));
        QVERIFY(pack->extraData.body == "<p>Cubes!</p>" && pack->extraDataLoaded);
        // Both calls hand back the very pointer they were given: the project is filled in place,
        // not copied.
        QCOMPARE(heard.results, QList({pack, pack}));

        // An answer of the wrong form still leads to the success callback, and what the project
        // already holds is kept.
        m_server.on("/v1/mods/42", Answer("[]"));
        runToEnd(*m_flame.getProjectInfo({pack}, heard.callback(), false));
        QCOMPARE(heard.results.size(), 3);
        QCOMPARE(pack->name, "Cubes");
    }

    void listsVersionsNewestFirst()
    {
        // A version without any game version is left out, and so is the entry that is just a text.
        // Of the five entries three remain, sorted by date and not by their place in the answer.
        QJsonObject noFile = modrinthVersion("blocked", "2023");
        noFile["game_versions"] = QJsonArray();
        const QJsonArray versions{modrinthVersion("old", "2022"), noFile, modrinthVersion("new", "2024"), "unreadable",
                                  modrinthVersion("newest", "2025")};
        m_server.on("/v2/project/P/version", Answer(QJsonDocument(versions).toJson()));
        Heard<QList<IndexedVersion>> heard;
        runToEnd(*m_modrinth.getProjectVersions({.pack = packWithId("P")}, heard.callback()));
        QCOMPARE(heard.results.size(), 1);
        QStringList ids;
        for (const IndexedVersion& version : heard.results[0])
            ids.append(version.fileId.toString());
        QCOMPARE(ids, QStringList({"newest", "new", "old"}));
    }

    void findsTheVersionForADependency_data()
    {
        QTest::addColumn<QJsonDocument>("answer");
        QTest::addColumn<QString>("version");
        QTest::addColumn<QVariant>("found");
        const QJsonObject old = modrinthVersion("old", "2022");
        const QJsonObject forge = modrinthVersion("forge", "2025", "forge");
        const QJsonObject quilt = modrinthVersion("quilt", "2023", "quilt");
        const QJsonObject fabric = modrinthVersion("fabric", "2024");
        // The order of the wanted loaders, Quilt before Fabric, counts more than the date: the
        // Quilt version of 2023 wins over the Fabric one of 2024. The 5 is skipped as unreadable.
        QTest::newRow("newest for the best loader")
            << QJsonDocument({old, 5, fabric, quilt}) << "" << QVariant("quilt");
        // The Forge version is the newest but is not for a wanted loader, so the newer of the two
        // Fabric versions is taken.
        QTest::newRow("newest that fits") << QJsonDocument({old, fabric, forge}) << "" << QVariant("fabric");
        QTest::newRow("none fits") << QJsonDocument({forge}) << "" << QVariant();
        QJsonObject named = old;
        // A version that the dependency names is taken as it is, even though it is for 1.19 and
        // 1.20 is asked for. Its answer is a single object, not a list.
        named["game_versions"] = QJsonArray{"1.19"};
        QTest::newRow("the one that is named") << QJsonDocument(named) << "old" << QVariant("old");
    }

    void findsTheVersionForADependency()
    {
        QFETCH(QJsonDocument, answer);
        QFETCH(QString, version);
        // Both addresses give the same document; whether the dependency names a version decides
        // which one is asked.
        m_server.on("/v2/project/P/version", Answer(answer.toJson()));
        m_server.on("/v2/version/old", Answer(answer.toJson()));
        Heard<IndexedVersion> heard;
        runToEnd(*m_modrinth.getDependencyVersion({.dependency = {.projectId = "P", .version = version},
                                                   .mcVersion = Version("1.20"),
                                                   .loaders = {Quilt, Fabric}},
                                                  heard.callback()));
        // The callback comes even when nothing fits, with a version whose fileId is empty. Callers
        // have to check for that.
        QCOMPARE(heard.results.size(), 1);
        QTEST(heard.results[0].fileId, "found");
    }

    /// CurseForge omits these files when it is asked for a loader.
    void findsFilesThatNameNoLoader()
    {
        // The first argument is used twice, as id and as date, so "2024" is both the newer file
        // and the one recognised by its id. The second adds a loader or nothing.
        const QString file = R"({"id": %1, "modId": 42, "fileDate": "%1", "displayName": "", "fileName": "a",
            "downloadUrl": "a", "releaseType": 1, "gameVersions": ["1.20"%2]})";
        const QString files = R"({"data": [%1, %2]})";
        // The address names the game but no loader. If the request asked for one, it would not
        // match this answer.
        m_server.on("/v1/mods/42/files?pageSize=10000&gameVersion=1.20",
                    Answer(files.arg(file.arg("2024", ""), file.arg("2023", R"(, "Fabric")")).toUtf8()));
        Heard<QList<IndexedVersion>> versions;
        runToEnd(*m_flame.getProjectVersions(
            {.pack = packWithId(42), .mcVersions = QList{Version("1.20")}, .loaders = Fabric}, versions.callback()));
        // The file without a loader is kept next to the one that names Fabric.
        QCOMPARE(versions.results.value(0).size(), 2);
        Heard<IndexedVersion> needed;
        runToEnd(*m_flame.getDependencyVersion(
            {.dependency = {.projectId = 42}, .mcVersion = Version("1.20"), .loaders = {Fabric}}, needed.callback()));
        // The newer file is chosen although it names no loader and the older one names Fabric: for
        // a dependency, naming none counts as fitting.
        QCOMPARE(needed.results.value(0).fileId, 2024);
    }
};

QTEST_GUILESS_MAIN(tst_ResourceAPI)
#include "tst_ResourceAPI.moc"
