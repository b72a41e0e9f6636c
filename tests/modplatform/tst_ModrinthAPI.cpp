// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/ModrinthAPI.h"

#include "core/Json.h"
#include "tasks/RunToEnd.h"

#include "kit/HttpServer.h"
#include "kit/TestServices.h"

#include <QTest>
#include <QUrlQuery>

using namespace ModPlatform;
using SearchArgs = ResourceAPI::SearchArgs;

// Lets SearchArgs be a column type of the test data and be fetched again with QFETCH.
Q_DECLARE_METATYPE(SearchArgs)

class tst_ModrinthAPI : public QObject
{
    Q_OBJECT

    TestServices m_app;
    HttpServer m_server;
    const ResourceAPI& m_api = ResourceAPI::of(ResourceProvider::Modrinth);

    /// The decoded path and query of a request, without the address of the service.
    static QString understood(const std::optional<QString>& address)
    {
        // Decoding makes the expected texts readable but hides whether a character was escaped,
        // which searchesForAnyText() checks on the encoded form. The address must hold a value, as
        // it is dereferenced unchecked.
        return QUrl::fromPercentEncoding(QUrl(*address).toEncoded()).section("/v2", 1);
    }

private slots:
    // Requests go to the local server from here on, so a test must register an answer for a path
    // before it runs a request.
    void initTestCase() { m_app.m_network.m_internet = &m_server; }

    void searches_data()
    {
        QTest::addColumn<SearchArgs>("args");
        QTest::addColumn<QString>("query");
        // Without arguments the search is for mods, starts at 0 and names neither a text nor a
        // sorting.
        QTest::newRow("anything") << SearchArgs() << R"(offset=0&limit=25&facets=[["project_type:mod"]])";
        // Alternatives share an inner list, and separate conditions get lists of their own.
        // Cauldron has no place in the query, the pre-release is turned into "1.14-pre2", and
        // Side::Both asks for "required" on both sides.
        QTest::newRow("all that counts")
            << SearchArgs{.type = ResourceType::ResourcePack,
                          .offset = 50,
                          .search = "sodium",
                          .sorting = ResourceAPI::SortingMethod{4, "newest", ""},
                          .loaders = Quilt | Fabric | Cauldron,
                          .versions = QList{Version("1.14 Pre-Release 2"), Version("1.14.4")},
                          .side = Side::Both,
                          .categoryIds = QStringList{"512x+", "simple"},
                          .openSource = true}
            << R"(offset=50&limit=25&query=sodium&index=newest&facets=[["categories:fabric","categories:quilt"],)"
               R"(["versions:1.14-pre2","versions:1.14.4"],["client_side:required"],["server_side:required"],)"
               R"(["categories:512x+","categories:simple"],["open_source:true"],["project_type:resourcepack"]])";
        // The loaders are given but empty, which must add no list of categories. The client has to
        // be supported, and the server must not be required.
        QTest::newRow("client") << SearchArgs{.loaders = ModLoaderTypes(), .side = Side::Client}
                                << R"(offset=0&limit=25&facets=[["client_side:required","client_side:optional"],)"
                                   R"(["server_side:optional","server_side:unsupported"],["project_type:mod"]])";
        QTest::newRow("server") << SearchArgs{.side = Side::Server}
                                << R"(offset=0&limit=25&facets=[["server_side:required","server_side:optional"],)"
                                   R"(["client_side:optional","client_side:unsupported"],["project_type:mod"]])";
        // A type that the service does not know yields an empty project type instead of dropping
        // the condition.
        QTest::newRow("of no type") << SearchArgs{.type = ResourceType::WorldSave}
                                    << R"(offset=0&limit=25&facets=[["project_type:"]])";
    }

    void searches()
    {
        QFETCH(SearchArgs, args);
        QFETCH(QString, query);
        QCOMPARE(understood(m_api.getSearchURL(args)), "/search?" + query);
    }

    void searchesForAnyText()
    {
        // Unescaped, "&" and "#" would end the search text early, and "+" could be read as a
        // space.
        const QString text = R"(a&b #1+50% "x")";
        const auto address = m_api.getSearchURL({.search = text, .categoryIds = QStringList{"512x+"}});
        const QByteArray query = QUrl(*address).query(QUrl::FullyEncoded).toLatin1();
        QVERIFY(query.contains("&query=a%26b%20%231%2B50%25%20%22x%22&"));
        QVERIFY(query.contains("512x%2B"));
    }

    void listsVersions()
    {
        const auto pack = std::make_shared<IndexedPack>();
        pack->projectId = "P";
        QCOMPARE(understood(m_api.getVersionsURL({.pack = pack})), "/project/P/version?include_changelog=false");
        // Game versions keep the order in which they are given, while loaders follow an order of
        // their own: NeoForge comes before Fabric here.
        QCOMPARE(understood(m_api.getVersionsURL({.pack = pack,
                                                  .mcVersions = QList{Version("1.20.1"), Version("1.20")},
                                                  .loaders = Fabric | NeoForge,
                                                  .includeChangelog = true})),
                 R"(/project/P/version?game_versions=["1.20.1","1.20"]&loaders=["neoforge","fabric"])"
                 "&include_changelog=true");

        // No loader is set, and the query then contains one empty name, not an absent parameter.
        ResourceAPI::DependencySearchArgs args{.dependency = {.projectId = "P"}, .mcVersion = Version("1.20")};
        QCOMPARE(understood(m_api.getDependencyURL(args)),
                 R"(/project/P/version?game_versions=["1.20"]&loaders=[""]&include_changelog=false)");
        // A dependency on a certain version is asked for directly, and its project and game
        // version no longer matter.
        args.dependency.version = "V";
        QCOMPARE(understood(m_api.getDependencyURL(args)), "/version/V");
    }

    void asksByHash()
    {
        // Registers the answer, runs the request to its end and returns the body that the server
        // received. Bodies are compared as text, which works because QJsonObject keeps its keys
        // sorted.
        const auto bodyOf = [&](const Net::JsonRequest::Ptr& request, const QByteArray& path) {
            m_server.on(path, Answer("{}"));
            runToEnd(*request);
            return m_server.lastRequest(path).body;
        };
        QCOMPARE(bodyOf(ModrinthAPI::currentVersions({"h", "i"}, "sha512"), "/v2/version_files"),
                 R"({"algorithm":"sha512","hashes":["h","i"]})");
        QCOMPARE(bodyOf(ModrinthAPI::latestVersions({"h"}, "sha1", QList{Version("1.14 Pre-Release 2")}, Fabric),
                        "/v2/version_files/update"),
                 R"({"algorithm":"sha1","game_versions":["1.14-pre2"],"hashes":["h"],"loaders":["fabric"]})");
        // Empty lists of versions and loaders leave their keys out altogether, where empty arrays
        // would be a different question.
        QCOMPARE(bodyOf(ModrinthAPI::latestVersions({"h"}, "sha1", QList<Version>(), {}), "/v2/version_files/update"),
                 R"({"algorithm":"sha1","hashes":["h"]})");
    }

    void asksForManyProjects()
    {
        m_server.on(R"(/v2/projects)", Answer("[]"));
        const auto request = m_api.getProjects({"A", "B"});
        runToEnd(*request);
        QVERIFY(request->wasSuccessful());
        // The answer was registered for the bare path, but the recorded target includes the query
        // with the ids as a JSON array.
        QCOMPARE(QByteArray::fromPercentEncoding(m_server.lastRequest("/v2/projects").target),
                 R"(/v2/projects?ids=["A","B"])");
    }

    void listsCategories()
    {
        const QJsonDocument answer = Json::requireDocument(QByteArray(
            R"([ )"
            R"({"name": "a", "project_type": "mod"}, {"name": "b", "project_type": "modpack"}, )"
            R"({"name": "c", "project_type": "mod"}, {"project_type": "mod"}, {"name": "e", "project_type": "mod"}])"));
        const QList<Category> categories = ModrinthAPI::loadModCategories(answer);
        // Reading stops at the entry without a name but keeps what came before: "a" and "c" are
        // returned, and "e" behind it is lost.
        QCOMPARE(categories.size(), 2);
        QCOMPARE(categories[1].id, "c");
        // The one modpack category stands before the broken entry, so it is still found.
        QCOMPARE(ModrinthAPI::loadCategories(answer, "modpack").size(), 1);
    }

    void hasFilesForMostLoaders()
    {
        // One supported loader in the set is enough. Cauldron alone or an empty set is not.
        QVERIFY(ModrinthAPI::supportsModLoaders(Cauldron | Rift));
        QVERIFY(!ModrinthAPI::supportsModLoaders(Cauldron));
        QVERIFY(!ModrinthAPI::supportsModLoaders({}));
    }
};

QTEST_GUILESS_MAIN(tst_ModrinthAPI)
#include "tst_ModrinthAPI.moc"
