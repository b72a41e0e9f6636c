// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/FlameAPI.h"

#include "core/Json.h"
#include "tasks/RunToEnd.h"

#include "kit/HttpServer.h"
#include "kit/TestServices.h"

#include <QTest>

using namespace ModPlatform;
using SearchArgs = ResourceAPI::SearchArgs;

// Checks the addresses and bodies of requests to CurseForge and how some of its answers are read.
// The tests of searches and file lists send nothing and compare only what follows "/v1" in the
// address. The others that make requests run them against m_server, which initTestCase() puts in
// the place of the internet. m_app and m_server are shared by all tests, so the key and the
// registered answers stay once they are set. The metatype lets SearchArgs be a column of test
// data.
Q_DECLARE_METATYPE(SearchArgs)

class tst_FlameAPI : public QObject
{
    Q_OBJECT

    TestServices m_app;
    HttpServer m_server;
    const ResourceAPI& m_api = ResourceAPI::of(ResourceProvider::CurseForge);

    /// The path of a request, without the address of the service.
    static QString pathOf(const std::optional<QString>& address) { return address->section("/v1", 1); }

private slots:
    void initTestCase() { m_app.m_network.m_internet = &m_server; }

    void searches_data()
    {
        QTest::addColumn<SearchArgs>("args");
        QTest::addColumn<QString>("query");
        // Even an empty search sends a class, a page and a direction; the sort field is left out
        // when no sorting is chosen.
        QTest::newRow("anything") << SearchArgs() << "classId=6&index=0&pageSize=25&sortOrder=desc";
        // Not all that is set arrives in the query: side and openSource leave no trace, DataPack
        // is dropped beside Fabric, which is 4, and only the first of the two game versions is
        // sent.
        QTest::newRow("all that counts")
            << SearchArgs{.type = ResourceType::ResourcePack,
                          .offset = 25,
                          .search = "jei",
                          .sorting = ResourceAPI::SortingMethod{2, "", ""},
                          .loaders = Fabric | DataPack,
                          .versions = QList{Version("1.20.1"), Version("1.20")},
                          .side = Side::Client,
                          .categoryIds = QStringList{"5", "7"},
                          .openSource = true}
            << "classId=12&index=25&pageSize=25&searchFilter=jei&sortField=2&sortOrder=desc&modLoaderTypes=[4]"
               "&categoryIds=[5,7]&gameVersion=1.20.1";
        // The direction depends on the sorting method: this one goes upwards, while method 2 above
        // goes downwards.
        QTest::newRow("from A to Z") << SearchArgs{.sorting = ResourceAPI::SortingMethod{4, "Name", ""}}
                                     << "classId=6&index=0&pageSize=25&sortField=4&sortOrder=asc";
        // Each reserved character is escaped, so "a&b" becomes a%26b. A bare "&" would end the
        // search text and begin another parameter.
        QTest::newRow("any text") << SearchArgs{.search = "a&b #1+50%"}
                                  << "classId=6&index=0&pageSize=25&searchFilter=a%26b%20%231%2B50%25&sortOrder=desc";
        // The numbers follow a fixed order and not the order of the flags here. Five flags give
        // four numbers, so a loader without one is left out silently.
        QTest::newRow("order of loaders") << SearchArgs{.loaders = Quilt | Fabric | NeoForge | Forge | Cauldron}
                                          << "classId=6&index=0&pageSize=25&sortOrder=desc&modLoaderTypes=[6,1,4,5]";
        // An unknown loader leaves an empty list in the query, whereas DataPack alone, in the next
        // row, removes the parameter altogether.
        QTest::newRow("unknown loader") << SearchArgs{.loaders = ModLoaderTypes(LiteLoader)}
                                        << "classId=6&index=0&pageSize=25&sortOrder=desc&modLoaderTypes=[]";
        QTest::newRow("no filter at all") << SearchArgs{.loaders = ModLoaderTypes(DataPack),
                                                        .versions = QList<Version>(),
                                                        .categoryIds = QStringList()}
                                          << "classId=6&index=0&pageSize=25&sortOrder=desc";
    }

    void searches()
    {
        QFETCH(SearchArgs, args);
        QFETCH(QString, query);
        QCOMPARE(pathOf(m_api.getSearchURL(args)), "/mods/search?gameId=432&" + query);
    }

    void filtersFiles()
    {
        const auto pack = std::make_shared<IndexedPack>();
        pack->projectId = 42;
        const auto versions = [&](std::optional<ModLoaderTypes> loaders,
                                  std::optional<QList<Version>> mcVersions = {}) {
            return pathOf(m_api.getVersionsURL({.pack = pack, .mcVersions = mcVersions, .loaders = loaders}));
        };
        const QString files = "/mods/42/files?pageSize=10000";
        QCOMPARE(versions({}), files);
        // A loader is sent only if it is the single one: Fabric | Forge gives no modLoaderType,
        // and Fabric alone gives 4. Of the versions, again only the first is sent.
        QCOMPARE(versions(Fabric | Forge, QList{Version("1.20.1"), Version("1.20")}), files + "&gameVersion=1.20.1");
        QCOMPARE(versions(Fabric, QList<Version>()), files + "&modLoaderType=4");
        // Babric is sent as 0 and not left out, unlike DataPack in the next check.
        QCOMPARE(versions(Babric), files + "&modLoaderType=0");
        QCOMPARE(versions(DataPack), files);

        const auto dependency = [&](const QList<ModLoaderType>& loaders) {
            return pathOf(m_api.getDependencyURL(
                {.dependency = {.projectId = 42}, .mcVersion = Version("1.20"), .loaders = loaders}));
        };
        QCOMPARE(dependency({}), files + "&gameVersion=1.20");
        // For a dependency DataPack does become 0, so the two kinds of address treat it
        // differently.
        QCOMPARE(dependency({DataPack}), files + "&gameVersion=1.20&modLoaderType=0");
    }

    void asksForMany()
    {
        // Both are set before the first request, and the key must turn up in the x-api-key header
        // below.
        m_app.m_capabilities = AppServices::SupportsFlame;
        m_app.m_flameKey = "key";
        const auto bodyOf = [&](const Net::JsonRequest::Ptr& request, const QByteArray& path) {
            m_server.on(path, Answer("{}"));
            runToEnd(*request);
            return m_server.lastRequest(path).body;
        };
        // 4294967295 is the largest unsigned 32-bit number. It would turn negative in a signed
        // int, and it is sent as text like the others.
        QCOMPARE(bodyOf(FlameAPI::matchFingerprints({1, 4294967295}), "/v1/fingerprints"),
                 R"({"fingerprints":["1","4294967295"]})");
        // Repeated ids are passed on as they are, not merged.
        QCOMPARE(bodyOf(m_api.getProjects({"5", "5"}), "/v1/mods"), R"({"modIds":["5","5"]})");
        QCOMPARE(bodyOf(FlameAPI::getFiles({"8"}), "/v1/mods/files"), R"({"fileIds":["8"]})");
        QCOMPARE(m_server.lastRequest("/v1/mods/files").header("x-api-key"), "key");
        bodyOf(FlameAPI::getFile("5", "8"), "/v1/mods/5/files/8");
        QCOMPARE(m_server.hits("/v1/mods/5/files/8"), 1);

        // Status 308 demands that the method and body are kept, so the POST must arrive at the new
        // address with its ids. The redirect also changes the host name to localhost.
        m_server.on("/v1/mods/files", Answer::redirect(m_server.url("/moved", "localhost").toEncoded(), 308));
        m_server.on("/moved", Answer("{}"));
        runToEnd(*FlameAPI::getFiles({"9"}));
        QCOMPARE(m_server.lastRequest("/moved").body, R"({"fileIds":["9"]})");
    }

    void listsCategories()
    {
        // The third category has no name. Reading stops there and keeps the two before it, so the
        // sound fourth one is not in the result either.
        m_server.on(
            "/v1/categories?gameId=432&classId=6552",
            Answer(R"({"data": [{"id": 1, "name": "a"}, {"id": 2, "name": "b"}, {"id": 3}, {"id": 4, "name": "d"}]})"));
        const auto request = FlameAPI::getCategories(ResourceType::ShaderPack);
        runToEnd(*request);
        const QList<Category> categories = FlameAPI::loadModCategories(request->answer());
        QCOMPARE(categories.size(), 2);
        QCOMPARE(categories[1].id, "2");
        // An array in the place of the object gives an empty list and no exception.
        QVERIFY(FlameAPI::loadModCategories(QJsonDocument(QJsonArray())).isEmpty());
    }

    void knowsOldTexturePacks_data()
    {
        QTest::addColumn<QJsonArray>("gameVersions");
        QTest::addColumn<bool>("isKept");
        // One old version in the list is enough, although 1.8 is too new. The limit lies at 1.6
        // itself: 1.6 is kept, 1.6.4 is not, and neither is a file without versions.
        QTest::newRow("1.5.2") << QJsonArray{"1.8", "1.5.2"} << true;
        QTest::newRow("1.6") << QJsonArray{"1.6"} << true;
        QTest::newRow("1.6.4") << QJsonArray{"1.6.4"} << false;
        QTest::newRow("none") << QJsonArray() << false;
    }

    void knowsOldTexturePacks()
    {
        QFETCH(QJsonArray, gameVersions);
        const QJsonObject file{{"id", 1},
                               {"modId", 2},
                               {"fileDate", ""},
                               {"displayName", ""},
                               {"fileName", ""},
                               {"releaseType", 1},
                               {"gameVersions", gameVersions}};
        // A null fileId is the sign that a file was turned down. The same file passes as a
        // resource pack whatever its versions are.
        QTEST(!m_api.loadIndexedPackVersion(file, ResourceType::TexturePack, {}).fileId.isNull(), "isKept");
        QVERIFY(!m_api.loadIndexedPackVersion(file, ResourceType::ResourcePack, {}).fileId.isNull());
    }
};

QTEST_GUILESS_MAIN(tst_FlameAPI)
#include "tst_FlameAPI.moc"
