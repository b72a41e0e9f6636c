// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/ProjectSearch.h"

#include "kit/HttpServer.h"
#include "kit/LogCapture.h"
#include "kit/TestServices.h"

#include <QSignalSpy>
#include <QTest>
#include <QUrlQuery>

using namespace ModPlatform;

namespace {

/// A page of projects with the ids "a1", "a2"... and one that cannot be read.
Answer pageOfHits(int count, const QString& letter = "a")
{
    QStringList hits;
    // Starts at 1, so count includes the unreadable hit: pageOfHits(25) has 24 readable projects
    // and is still a full page of 25.
    for (int i = 1; i < count; ++i)
        hits += QString(R"({"project_id": "%1%2", "title": "%1"})").arg(letter, QString::number(i));
    // The number 5 stands where an object is expected, so reading it as a project fails.
    return Answer(QString(R"({"hits": [%1]})").arg((hits + QStringList("5")).join(',')).toUtf8());
}

} // namespace

// Drives one ProjectSearch against a local server and compares the exact order of its signals.
// makeSearch() turns each signal into a text in m_heard; hears() waits for the end, compares the
// list and empties it, so each call covers only what happened since the last one.
// textsAndOffsets() shows the same story from the server's side, as the questions that really
// arrived. Both views are needed, because some mistakes, such as a page asked for twice, need not
// show in the signals.
class tst_ProjectSearch : public QObject
{
    Q_OBJECT

    TestServices m_app;
    // Declared before m_search, so that the search is destroyed first and never outlives the
    // server it talks to.
    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<ProjectSearch> m_search;
    /// The search's signals in order: "restarted", "found 24", "failed 500", "ended".
    QStringList m_heard;

    // Replaces any earlier search, whose connections go with it. A test calls this again when it
    // needs other arguments or a search that remembers no earlier text.
    void makeSearch(const std::function<ResourceAPI::SearchArgs()>& makeArguments = [] {
        return ResourceAPI::SearchArgs();
    })
    {
        m_heard.clear();
        m_search = std::make_unique<ProjectSearch>(ResourceProvider::Modrinth, ResourceType::Mod, makeArguments);
        connect(m_search.get(), &ProjectSearch::restarted, this, [this] { m_heard += "restarted"; });
        connect(m_search.get(), &ProjectSearch::pageFound, this,
                [this](const auto& projects) { m_heard += QString("found %1").arg(projects.size()); });
        // A project found by its id arrives through a signal of its own and is noted by name,
        // which tells it apart from a page, noted by its size.
        connect(m_search.get(), &ProjectSearch::projectFound, this,
                [this](const auto& project) { m_heard += "found " + project->name; });
        connect(m_search.get(), &ProjectSearch::failed, this,
                [this](const QString&, int code) { m_heard += QString("failed %1").arg(code); });
        connect(m_search.get(), &ProjectSearch::ended, this, [this] { m_heard += "ended"; });
    }

    /// Waits until the search has ended. Returns whether exactly these signals were emitted.
    bool hears(const QStringList& news)
    {
        // Returns at once when nothing is running, so hears({}) checks that the calls before it
        // had no effect.
        const bool hasEnded = QTest::qWaitFor([this] { return !m_search->isRunning(); });
        // The list is taken only after the search has ended; on a timeout it stays as it was.
        return hasEnded && std::exchange(m_heard, {}) == news;
    }

    /// Text and offset of each request, such as "lantern 25".
    QStringList textsAndOffsets() const
    {
        QStringList asked;
        for (const HttpRequest& request : m_server->requests("/v2/search")) {
            // The query stays encoded until it is split into items, so a "#" or "&" in the text
            // cannot be taken for a separator.
            const QUrlQuery query(QUrl(request.target).query(QUrl::FullyEncoded));
            asked += query.queryItemValue("query", QUrl::FullyDecoded) + ' ' + query.queryItemValue("offset");
        }
        return asked;
    }

private slots:
    void init()
    {
        m_server = std::make_unique<HttpServer>();
        // Requests meant for the platform's host reach the local server through this pointer, so
        // it has to be set again for each new server.
        m_app.m_network.m_internet = m_server.get();
        makeSearch();
    }
    // The search must be gone before the next init() replaces the server.
    void cleanup() { m_search.reset(); }

    void fetchesPageAfterPage()
    {
        // The third page has 24 hits, fewer than a full 25, and so marks the end of the list.
        m_server->answers("/v2/search", {pageOfHits(25), pageOfHits(25), pageOfHits(24)});
        m_search->search("", false);
        QVERIFY(hears({"restarted", "found 24", "ended"}));
        for (const int count : {24, 23}) {
            QVERIFY(m_search->canFetchMore());
            m_search->fetchMore();
            // A second call while the page is still being fetched changes nothing: offsets 25 and
            // 50 are each asked for once.
            m_search->fetchMore();
            QVERIFY(hears({QString("found %1").arg(count), "ended"}));
        }
        QVERIFY(!m_search->canFetchMore());
        m_search->fetchMore();
        m_search->search("", false); // the same search again, which does nothing
        QVERIFY(hears({}));
        // The flag forces the same search to begin anew at offset 0. The server repeats its last
        // answer, hence 23 projects.
        m_search->search("", true);
        QVERIFY(hears({"restarted", "found 23", "ended"}));
        // The offset moves by the hits received, 25, and not by the 24 that could be read.
        // Otherwise the second page would repeat a hit.
        QCOMPARE(textsAndOffsets(), QStringList({" 0", " 25", " 50", " 0"}));
    }

    void leavesTheOldTextForTheNewOne()
    {
        m_server->answers("/v2/search", {pageOfHits(2), pageOfHits(3), pageOfHits(4)});
        m_server->holdBack("/v2/search");
        const LogCapture log;
        for (const char* text : {"l", "la", "lan"}) {
            m_search->search(text, false);
            // Each question has to reach the server before the next text is entered, or there
            // would be no running request to leave.
            QTRY_VERIFY(textsAndOffsets().endsWith(text + QString(" 0")));
        }
        m_server->release();
        // Leaving a text makes no sound of its own: three restarts, but neither a failure nor an
        // end for the first two.
        QVERIFY(hears({"restarted", "restarted", "restarted", "found 1", "ended"}));
        // Gives late answers to the abandoned questions time to arrive; none may be heard.
        QTest::qWait(50);
        QVERIFY(hears({}));

        m_server->on("/v2/project/Lantern", Answer(R"({"id": "L", "title": "Lantern", "slug": "lantern"})"));
        m_server->holdBack("/v2/search");
        m_search->search("a", false);
        // Three questions came from the typed texts above; this is the fourth.
        QTRY_COMPARE(m_server->hits("/v2/search"), 4);
        m_search->search("#Lantern", false);
        QVERIFY(hears({"restarted", "restarted", "found Lantern", "ended"}));
        // The search knows the aborts it causes itself, so they must not be logged like the one in
        // startsAnewAfterAStrangeAbort().
        QVERIFY(!log.contains("aborted by an unknown reason"));
    }

    void findsOneProjectByItsId()
    {
        m_server->on("/v2/project/Lantern", Answer(R"({"id": "L", "title": "Lantern", "slug": "lantern"})"));
        m_search->search("#Lantern", false);
        QVERIFY(hears({"restarted", "found Lantern", "ended"}));
        // A hit by id is the whole result: there is no further page, and no text search was sent.
        QVERIFY(!m_search->canFetchMore() && textsAndOffsets().isEmpty());

        // No project has this id, so the text is searched for.
        m_server->on("/v2/search", pageOfHits(25));
        m_search->search("#1", false);
        QVERIFY(hears({"restarted", "found 24", "ended"}));
        // Continues the text search and does not look for the id again, which the single hit on
        // the project's path confirms below.
        m_search->fetchMore();
        QVERIFY(hears({"found 24", "ended"}));
        // With nothing after the "#" there is no id to look up, so the sign itself becomes the
        // text.
        m_search->search("#", false);
        QVERIFY(hears({"restarted", "found 24", "ended"}));
        QCOMPARE(textsAndOffsets(), QStringList({"#1 0", "#1 25", "# 0"}));
        QCOMPARE(m_server->hits("/v2/project/1"), 1);
        m_search->search("#Lantern", false);
        QVERIFY(hears({"restarted", "found Lantern", "ended"}));
    }

    void takesOnlyWhatIsWantedByItsId()
    {
        // The search is for mods. The id exists but belongs to a resource pack, so the result is
        // dropped and "#7" is searched for as text.
        m_server->on("/v2/project/7", Answer(R"({"id": "7", "title": "Pack", "project_type": "resourcepack",
                                                 "loaders": ["minecraft"]})"));
        m_server->on("/v2/search", pageOfHits(3));
        m_search->search("#7", false);
        QVERIFY(hears({"restarted", "found 2", "ended"}));
        QCOMPARE(textsAndOffsets(), QStringList("#7 0"));

        // A new search is needed, since the old one would ignore the same text. The permission has
        // to be given before searching.
        makeSearch();
        m_search->allowAnyTypeForIdSearch();
        m_search->search("#7", false);
        QVERIFY(hears({"restarted", "found Pack", "ended"}));
    }

    void knowsTheTypesOfAProject_data()
    {
        QTest::addColumn<ResourceProvider>("provider");
        QTest::addColumn<QByteArray>("kind"); ///< as the platform describes it
        QTest::addColumn<QList<ResourceType>>("types");
        using enum ResourceType;
        // The JSON fragment serves both as the row's name and as the part of the project that
        // varies.
        const auto modrinth = [](const char* kind, const QList<ResourceType>& types) {
            QTest::newRow(kind) << ResourceProvider::Modrinth << QByteArray(kind) << types;
        };
        modrinth(R"("project_type": "mod", "loaders": ["fabric", "forge"])", {Mod});
        // The platform calls a data pack a mod; only the loaders tell them apart. With a further
        // loader, as in the next row, the project is both.
        modrinth(R"("project_type": "mod", "loaders": ["datapack"])", {DataPack});
        modrinth(R"("project_type": "mod", "loaders": ["datapack", "fabric"])", {Mod, DataPack});
        modrinth(R"("project_type": "resourcepack", "loaders": ["minecraft"])", {ResourcePack});
        modrinth(R"("project_type": "shader", "loaders": ["iris"])", {ShaderPack});
        modrinth(R"("project_type": "modpack", "loaders": ["fabric"])", {Modpack});
        modrinth(R"("project_type": "project", "loaders": [])", {}); // has no version yet
        const auto curseForge = [](const char* kind, const QList<ResourceType>& types) {
            QTest::newRow(kind) << ResourceProvider::CurseForge << QByteArray(kind) << types;
        };
        curseForge(R"("classId": 6)", {Mod});
        curseForge(R"("classId": 12)", {ResourcePack});
        curseForge(R"("classId": 6552)", {ShaderPack});
        curseForge(R"("classId": 4471)", {Modpack});
        curseForge(R"("classId": 6945)", {DataPack});
        // A class that is not known gives Unknown, whereas a missing one gives an empty list. The
        // two must stay distinct.
        curseForge(R"("classId": 5)", {Unknown});
        curseForge(R"("classId": null)", {});
    }
    void knowsTheTypesOfAProject()
    {
        QFETCH(ResourceProvider, provider);
        QFETCH(QByteArray, kind);
        const bool isModrinth = provider == ResourceProvider::Modrinth;
        // The beginning of an object, completed by the kind and a closing brace. Ids are text on
        // Modrinth and numbers on CurseForge.
        const QByteArray project =
            isModrinth ? R"({"id": "7", "title": "It", )" : R"({"id": 7, "name": "It", "slug": "it", )";
        IndexedPack pack;
        ResourceAPI::of(provider).loadIndexedPack(pack, QJsonDocument::fromJson(project + kind + '}').object());
        QTEST(pack.types, "types");
    }

    void goesOnWhereItHasFailed()
    {
        const Answer broken(500);
        // A request is tried three times before it counts as failed, so each "failed 500" uses up
        // three broken answers.
        m_server->answers("/v2/search",
                          {broken, broken, broken, pageOfHits(25), broken, broken, broken, pageOfHits(3)});
        m_search->search("a", false);
        QVERIFY(hears({"restarted", "failed 500", "ended"}));
        // The same text normally does nothing, but after a failure it goes on where the search
        // stopped. Hence there is no "restarted".
        m_search->search("a", false);
        QVERIFY(hears({"found 24", "ended"}));
        m_search->fetchMore();
        QVERIFY(hears({"failed 500", "ended"}));
        // After a failure, scrolling must not ask again and again; only a new call of search()
        // does, and it repeats offset 25 instead of starting over.
        QVERIFY(!m_search->canFetchMore());
        m_search->search("a", false);
        QVERIFY(hears({"found 2", "ended"}));
        QCOMPARE(textsAndOffsets().last(), "a 25");

        // Failures of the id search are reported and not covered up by a text search, unlike an id
        // that does not exist. The second answer arrives without an HTTP error but is no object,
        // so its code is -1.
        m_server->on("/v2/project/1", broken);
        m_server->on("/v2/project/2", Answer("[]"));
        for (const auto& [text, failure] : {std::pair("#1", "failed 500"), {"#2", "failed -1"}}) {
            m_search->search(text, false);
            QVERIFY(hears({"restarted", failure, "ended"}));
        }

        // Modrinth offers no search for this loader, so no request can be made. The search must
        // still report a failure and end.
        makeSearch([] { return ResourceAPI::SearchArgs{.loaders = ModLoaderTypes(Cauldron)}; });
        m_search->search("a", false);
        QVERIFY(hears({"restarted", "failed -1", "ended"}));
    }

    void startsAnewAfterAStrangeAbort()
    {
        // The first question stays open, so the request is sure to be running when it is aborted.
        m_server->answers("/v2/search", {Answer::never(), pageOfHits(2)});
        Task* request = nullptr;
        connect(m_search.get(), &ProjectSearch::requested, this, [&request](Task* task) { request = task; });
        m_search->search("a", false);
        QTRY_COMPARE(m_server->hits("/v2/search"), 1);
        const LogCapture log;
        // Aborted from outside, behind the search's back. The search notes this in the log and
        // begins again, which explains the second "restarted".
        request->abort();
        QVERIFY(hears({"restarted", "restarted", "found 1", "ended"}));
        QVERIFY(log.contains("aborted by an unknown reason"));
    }

    /// The callback that returns the arguments may process events.
    void mayGoOrStartAnewInTheMiddle()
    {
        std::function<void()> meanwhile;
        makeSearch([&meanwhile] {
            // Emptied before the call, because a search started in here asks for the arguments
            // again and would otherwise repeat this without end.
            if (const auto now = std::exchange(meanwhile, {}))
                now();
            return ResourceAPI::SearchArgs();
        });
        m_server->on("/v2/search", pageOfHits(2));
        // While "a" is still gathering its arguments, "b" takes over. Both restart, but only "b"
        // may reach the server.
        meanwhile = [this] { m_search->search("b", false); };
        m_search->search("a", false);
        QVERIFY(hears({"restarted", "restarted", "found 1", "ended"}));
        QCOMPARE(textsAndOffsets(), QStringList("b 0"));
        // Deletes the search from within its own callback; after the callback returns, the search
        // must not touch its members.
        meanwhile = [this] { m_search.reset(); };
        m_search->search("a", false);
        QVERIFY(m_search); // the search may be owned by an object whose constructor still runs
        // The callback runs later, from the event loop, and only then does the search disappear.
        QTRY_VERIFY(!m_search);
    }
};

QTEST_GUILESS_MAIN(tst_ProjectSearch)
#include "tst_ProjectSearch.moc"
