// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/HttpServer.h"
#include "kit/LogCapture.h"
#include "kit/TestPicture.h"
#include "kit/TestServices.h"
#include "net/HttpMetaCache.h"
#include "ui/main/NewsChecker.h"
#include "ui/main/NewsDialog.h"

#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QSignalSpy>
#include <QTest>
#include <QTextBrowser>

// Drives NewsChecker against a local HTTP server whose answers the tests script, and NewsDialog
// with articles built by hand. Results are read from the checker's signals and entries, from the
// server's record of requests and from the dialog's child widgets. Server, cache and folder are
// shared by the whole run, so the tests use paths of their own to keep hit counts and cached
// copies apart. initTestCase() has to hand the cache to the services before anything is loaded.
class tst_News : public QObject
{
    Q_OBJECT

    TestServices m_services;
    HttpMetaCache m_cache;
    QTemporaryDir m_folder;
    HttpServer m_server;

    /// An answer that is requested again each time.
    static Answer fresh(const QByteArray& feed) { return Answer(feed).with("Cache-Control", "max-age=0"); }

    /// Each entry as "title|content|link".
    static QStringList textsOf(const NewsChecker& checker)
    {
        QStringList texts;
        for (const auto& entry : checker.getNewsEntries())
            texts += QStringList({entry->title, entry->content, entry->link}).join('|');
        return texts;
    }

    static std::shared_ptr<NewsEntry> article(const QString& title, const QString& content, const QString& link = {})
    {
        return std::make_shared<NewsEntry>(title, content, link);
    }

private slots:
    void initTestCase()
    {
        // Files of the base "feed" land in this folder; keepsPicturesWithTheFeed() looks for
        // "images" below it.
        m_cache.addBase("feed", m_folder.path());
        m_services.m_metacache = &m_cache;
    }

    void readsTheFeed()
    {
        const QByteArray feed = "<feed xmlns='http://www.w3.org/2005/Atom'><title>News</title>"
                                "<entry><title>One &amp; only</title><id>https://a/1</id>"
                                "<content type='html'>&lt;b>Hi&lt;/b></content></entry>"
                                "<entry><summary/><entry><title>In<b>ner</b></title></entry></entry></feed>";
        m_server.answers("/feed", {fresh(feed), fresh("<feed><entry></feed>"), fresh("<feed/>")});
        // Two entries at the top give three results, since the nested one counts as well. "Inner"
        // comes twice because the outer entry has no title of its own and gets the one inside it,
        // with the text around and in the b element joined.
        const QStringList entries{"One & only|<b>Hi</b>|https://a/1", "Inner|No content.|", "Inner|No content.|"};
        NewsChecker checker(m_services.network(), m_server.url("/feed").toString());
        QSignalSpy loaded(&checker, &NewsChecker::newsLoaded);
        QSignalSpy failed(&checker, &NewsChecker::newsLoadingFailed);

        checker.reloadNews();
        QVERIFY(checker.isLoadingNews());
        // A reload during a load must not send a second request, so the hit count below stays at
        // 1.
        checker.reloadNews();
        // wait() counts only signals that arrive while it runs, so the checker has to report from
        // the event loop and not within reloadNews().
        QVERIFY(loaded.wait());
        QVERIFY(!checker.isLoadingNews());
        QCOMPARE(textsOf(checker), entries);
        QCOMPARE(m_server.hits("/feed"), 1);

        checker.reloadNews();
        QVERIFY(failed.wait());
        QVERIFY(!checker.isLoadingNews());
        const QString reason = failed[0][0].toString();
        QVERIFY2(reason.startsWith("Error parsing RSS feed XML. ") && reason.contains(" at 1:"), qPrintable(reason));
        QCOMPARE(checker.getLastLoadErrorMsg(), reason);
        // A failed load keeps the entries of the last good one.
        QCOMPARE(textsOf(checker), entries);

        checker.reloadNews();
        QVERIFY(loaded.wait());
        QCOMPARE(checker.getLastLoadErrorMsg(), "");
        QVERIFY(checker.getNewsEntries().isEmpty());
    }

    void endsWithWhatIsTooMuch_data()
    {
        QTest::addColumn<Answer>("answer");
        // The tags are balanced, so the depth of 100,000 is all that is wrong.
        QTest::newRow("deep") << Answer(QByteArray("<entry>").repeated(100'000) +
                                        QByteArray("</entry>").repeated(100'000));
        // Announces 1,073,741,824 bytes but has only 9,000,006 to send, so the checker must fail
        // without the rest.
        QTest::newRow("endless") << Answer("<feed>" + QByteArray(9'000'000, ' ')).announcing(1 << 30);
    }

    /// The first answer would take minutes to read, the second would fill the disk.
    void endsWithWhatIsTooMuch()
    {
        QFETCH(Answer, answer);
        m_server.on("/much", answer);
        NewsChecker checker(m_services.network(), m_server.url("/much").toString());
        QSignalSpy failed(&checker, &NewsChecker::newsLoadingFailed);
        checker.reloadNews();
        QVERIFY(failed.wait());
    }

    void asksAtEachStartButKeepsTheCopy()
    {
        // A new checker for each read stands for a new start of the program: only the cache and
        // the server carry over. The entries are returned whether loading worked or failed;
        // "never" marks a timeout and matches no expected list.
        const auto read = [this](const QByteArray& path) {
            NewsChecker checker(m_services.network(), m_server.url(path).toString());
            checker.reloadNews();
            return QTest::qWaitFor([&] { return !checker.isLoadingNews(); }) ? textsOf(checker) : QStringList("never");
        };
        const QStringList entries{"One|No content.|"};
        m_server.on("/dated", Answer("<feed><entry><title>One</title></entry></feed>").with("ETag", "1"));
        QCOMPARE(read("/dated"), entries);
        QCOMPARE(read("/dated"), entries);
        QCOMPARE(m_server.hits("/dated"), 2);
        // The second read asks again, but sends the tag that came with the stored copy.
        QCOMPARE(m_server.lastRequest("/dated").header("If-None-Match"), "1");

        m_server.on("/dated", Answer(500)); // the server fails, as if the player were offline
        QCOMPARE(read("/dated"), entries);
        // Another address must yield neither the entries nor the tag stored for "/dated".
        m_server.on("/moved", Answer("<feed/>"));
        QCOMPARE(read("/moved"), QStringList());
        QCOMPARE(m_server.lastRequest("/moved").header("If-None-Match"), "");
    }

    void tellsOfNetworkFailures()
    {
        NewsChecker checker(m_services.network(), m_server.url("/missing").toString());
        QSignalSpy failed(&checker, &NewsChecker::newsLoadingFailed);
        checker.reloadNews();
        QVERIFY(failed.wait());
        QVERIFY(failed[0][0].toString().startsWith("Failed to load news RSS feed:\n"));
        QVERIFY(!checker.isLoadingNews());
    }

    void isSilentWithoutAFeed()
    {
        const LogCapture log;
        NewsChecker checker(m_services.network(), "");
        checker.reloadNews();
        QVERIFY(!checker.isLoadingNews());
        QVERIFY(log.lines().isEmpty());
    }

    void showsArticles()
    {
        // Link and title contain quotes, angle brackets and place markers. They must be escaped,
        // and not inserted by chained arg() calls: the %1 in the link would then be replaced by
        // the title.
        NewsDialog dialog({article("1 < 2 %2", "<b>Bold</b>", "https://a/?x='><u>%1"), article("Plain", "a < b"),
                           article("Plain", "later")});
        const auto* title = dialog.findChild<QLabel*>();
        const auto* content = dialog.findChild<QTextBrowser*>();
        auto* list = dialog.findChild<QListWidget*>();
        QCOMPARE(title->text(), "<a href='https://a/?x=&#39;&gt;&lt;u&gt;%1'>1 &lt; 2 %2</a>");
        QCOMPARE(content->toPlainText(), "Bold");
        QCOMPARE(list->count(), 3);
        // Rows 1 and 2 share a title, so the content must be found by row, not by title.
        list->setCurrentRow(1);
        QCOMPARE(content->toPlainText(), "a < b");
        list->setCurrentRow(2);
        QCOMPARE(content->toPlainText(), "later");
        QVERIFY(title->text().contains("Plain"));

        auto* toggle = dialog.findChild<QPushButton*>("toggleListButton");
        dialog.toggleArticleList();
        // The dialog is never shown here, so isVisible() would be false in both states; isHidden()
        // tells them apart.
        QVERIFY(list->isHidden());
        QCOMPARE(toggle->text(), "Show article list");
        toggle->click();
        QVERIFY(!list->isHidden());
        QCOMPARE(toggle->text(), "Hide article list");
    }

    void keepsPicturesWithTheFeed()
    {
        m_server.on("/picture", Answer(testPicture(8, 8)));
        NewsDialog dialog({article("Look", QString("<img src='%1'>").arg(m_server.url("/picture").toString()))});
        dialog.show();
        // The picture is loaded in the background, hence the repeated check.
        QTRY_VERIFY(!QDir(m_folder.filePath("images")).isEmpty());
    }

    void staysWhereItWas()
    {
        const QList entries{article("News", "News")};
        // Returns the size with which the dialog opens, then resizes it and closes it by reject(),
        // after which the next dialog must open with the new size.
        const auto sizeAfter = [&entries](const QSize& size) {
            NewsDialog dialog(entries);
            dialog.show();
            const QSize before = dialog.size();
            if (size.isValid())
                dialog.resize(size);
            dialog.reject();
            return before;
        };
        // Expects the default size, so no other size may have been stored before this call.
        QCOMPARE(sizeAfter({600, 444}), QSize(800, 500));
        // An empty QSize is invalid, so this call only looks at the size and does not change it.
        QCOMPARE(sizeAfter({}), QSize(600, 444));
    }
};

QTEST_MAIN(tst_News)
#include "tst_News.moc"
