// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/PagedRequest.h"

#include "tasks/RunToEnd.h"

#include "kit/DeclinedRetries.h"
#include "kit/HttpServer.h"
#include "kit/TestServices.h"

#include <QJsonArray>
#include <QSignalSpy>
#include <QTest>
#include <QUrlQuery>

namespace {

/// A list of numbered entries. The total that the service reports may be wrong.
struct ListService
{
    int size = 0;
    int mostAtOnce = 50;
    // Members are initialised in order, so this follows the size a test gives: {.size = 120}
    // reports 120 as well, unless a row names another total.
    qint64 totalCount = size;
    // When false, the index is ignored and each question is answered with the first page.
    bool readsIndex = true;

    Answer answer(const HttpRequest& request) const
    {
        const QUrlQuery query(QString(request.target).section('?', 1));
        const int index = readsIndex ? query.queryItemValue("index").toInt() : 0;
        // The smaller limit wins: a pageSize of 10000 still gives 50 entries a page unless a row
        // raises mostAtOnce.
        const int count = std::min(mostAtOnce, query.queryItemValue("pageSize").toInt());
        QJsonArray entries;
        // Ids count from 1. With size 120, index 100 and count 50 the page holds ids 101 to 120;
        // an index at or past size gives an empty page.
        for (int id = index + 1; id <= std::min(size, index + count); ++id)
            entries.append(QJsonObject{{"id", id}});
        const QJsonObject pagination{{"index", index}, {"totalCount", totalCount}};
        return Answer(QJsonDocument(QJsonObject{{"data", entries}, {"pagination", pagination}}).toJson());
    }
};

} // namespace

// QTest::addColumn refuses a type that is not declared to the meta-type system. The macro
// specialises a Qt template, so it has to stand outside the unnamed namespace.
Q_DECLARE_METATYPE(ListService)

class tst_PagedRequest : public QObject
{
    Q_OBJECT

    TestServices m_app;
    // Renewed before each test, so that hits and prepared answers do not carry over to the next
    // one.
    std::unique_ptr<HttpServer> m_server;

    // Returns the request without starting it, so that a test can still change answers or connect
    // signals. The handler keeps its own copy of the service, because callers pass temporaries.
    Net::JsonRequest::Ptr ask(const ListService& service)
    {
        m_server->answerBelow("/list", [service](const HttpRequest& request) { return service.answer(request); });
        return PagedRequest::get("list", m_server->url("/list?pageSize=10000&gameVersion=1.20%2B"));
    }

    // Spells out a later page's target exactly, including the order of the query items: the page
    // size has dropped from 10000 to 50 and the index comes last. Answers are set and held back by
    // this text, so another order in the request would miss them.
    static QByteArray pageAt(int index)
    {
        return "/list?gameVersion=1.20%2B&pageSize=50&index=" + QByteArray::number(index);
    }

private slots:
    void init() { m_server = std::make_unique<HttpServer>(); }

    void getsTheWholeList_data()
    {
        QTest::addColumn<ListService>("service");
        QTest::addColumn<int>("entries");
        QTest::addColumn<int>("mostQuestions");
        const auto row = [](const char* name, const ListService& service, int entries, int mostQuestions) {
            QTest::newRow(name) << service << entries << mostQuestions;
        };
        row("one page", {.size = 50}, 50, 1);
        // At 50 entries a page, the pages start at 0, 50 and 100.
        row("several pages", {.size = 120}, 120, 3);
        row("all at once", {.size = 9000, .mostAtOnce = 10'000}, 9000, 1);
        row("nothing", {.totalCount = 7}, 0, 1);
        // Two pages hold all 70 entries, but more may be under way before an empty one shows that
        // the total is wrong. The total itself does not fit into 32 bits.
        row("fewer than it says", {.size = 70, .totalCount = 1'000'000'000'000}, 70, 10);
        // Each page repeats ids 1 to 50, and the repeats must not be added to the result.
        row("always the same page", {.size = 70, .totalCount = 9000, .readsIndex = false}, 50, 10);
        // The list is cut at 10,000 entries, which takes 200 pages of 50.
        row("no end", {.size = 1'000'000}, 10'000, 200);
    }
    void getsTheWholeList()
    {
        QFETCH(const ListService, service);
        QFETCH(const int, mostQuestions);
        const auto request = ask(service);
        runToEnd(*request);
        QVERIFY(request->wasSuccessful());
        const QJsonArray entries = request->answer()["data"].toArray();
        QTEST(int(entries.size()), "entries");
        // Checks more than the number of entries: pages have to be joined by index without gaps or
        // repeats, whatever order their answers arrive in.
        for (int i = 0; i < entries.size(); ++i)
            QCOMPARE(entries[i]["id"], i + 1);

        const QList<HttpRequest> questions = m_server->requests("/list");
        QVERIFY2(questions.size() <= mostQuestions, qPrintable(QString::number(questions.size())));
        for (const HttpRequest& question : questions) {
            const QUrlQuery query(QString(question.target).section('?', 1));
            QCOMPARE(query.queryItemValue("gameVersion", QUrl::FullyDecoded), "1.20+");
            // A question without an index counts as index 0, so a first question for 10000 entries
            // just reaches the limit.
            const int end = query.queryItemValue("index").toInt() + query.queryItemValue("pageSize").toInt();
            QVERIFY(end <= 10'000); // else the service refuses to answer
        }
    }

    void failsWithAnyPage()
    {
        const auto request = ask({.size = 1000});
        // Only this page fails; the others are still answered by the handler for the whole path.
        m_server->on(pageAt(100), Answer(403));
        QSignalSpy ends(request.get(), &Task::finished);
        runToEnd(*request);
        QCOMPARE(request->failReason(), "127.0.0.1 reported an error (HTTP 403).");
        QCOMPARE(request->statusCode(), 403);
        // Other pages may be under way when one fails, yet the end is reported once.
        QCOMPARE(ends.size(), 1);

        // The same object is run a second time. It has to start from an empty list, or entries of
        // the failed run would be counted again.
        m_server->forget(pageAt(100));
        runToEnd(*request);
        QCOMPARE(request->answer()["data"].toArray().size(), 1000);
    }

    void endsAtAnyTime_data()
    {
        QTest::addColumn<bool>("isAborted");
        QTest::newRow("aborted") << true;
        QTest::newRow("let go") << false;
    }
    void endsAtAnyTime()
    {
        QFETCH(const bool, isAborted);
        auto request = ask({.size = 1000});
        int aborts = 0;
        int others = 0;
        connect(request.get(), &Task::aborted, this, [&aborts] { ++aborts; });
        connect(request.get(), &Task::succeeded, this, [&others] { ++others; });
        connect(request.get(), &Task::failed, this, [&others] { ++others; });
        // The first page is answered at once; those from 50 to 950 stay open, which keeps the
        // request in the middle of its work.
        for (int index = 50; index < 1000; index += 50)
            m_server->holdBack(pageAt(index));
        request->start();
        // One question for the first page, then six at the same time out of the 19 pages that
        // remain.
        QTRY_COMPARE(m_server->hits("/list"), 1 + 6);
        if (isAborted)
            request->abort();
        else
            request.reset();
        m_server->release();
        // Running an unrelated request to its end keeps the event loop going, so that further
        // pages or late signals would show up in the checks below.
        m_server->on("/other", Answer("{}"));
        runToEnd(*Net::JsonRequest::get("other", m_server->url("/other")));
        QCOMPARE(m_server->hits("/list"), 1 + 6);
        // An abort is signalled once; a request that is merely let go ends without a signal.
        QCOMPARE(aborts, int(isAborted));
        QCOMPARE(others, 0);
    }

    void asksThePlayerOnlyOnceWhetherToTryAgain()
    {
        const DeclinedRetries offers;
        const auto request = ask({.size = 500});
        request->setAskRetry(true);
        // All nine later pages fail, from 50 to 450, but they must lead to a single offer to try
        // again.
        for (int index = 50; index < 500; index += 50)
            m_server->on(pageAt(index), Answer(500));
        runToEnd(*request);
        QVERIFY(!request->wasSuccessful());
        QCOMPARE(offers.count(), 1);
    }
};

QTEST_GUILESS_MAIN(tst_PagedRequest)
#include "tst_PagedRequest.moc"
