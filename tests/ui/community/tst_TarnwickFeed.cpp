// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickFeed.h"

#include "kit/HttpServer.h"
#include "kit/TestPicture.h"
#include "kit/TestServices.h"
#include "ui/community/TarnwickNewsPage.h"

#include <QLabel>
#include <QPushButton>
#include <QSignalSpy>
#include <QTest>
#include <QTextBrowser>

/// Tests the public news, for players without access.
class tst_TarnwickFeed : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        // The old services must be gone by now, as their network points to the server replaced
        // here; cleanup() sees to that.
        m_server = std::make_unique<HttpServer>();
        m_services = std::make_unique<TestServices>();
        m_services->m_network.m_internet = m_server.get();
    }

    void cleanup() { m_services.reset(); }

    void readsArticlesFromTheSitesPage_data()
    {
        QTest::addColumn<QString>("page");
        QTest::addColumn<QString>("articles");
        // Only rows with a numbered "version-" id and a heading count. Tags match in either case,
        // the time is set off by a dot, and scripts are dropped. Once there are versions, the
        // release articles of the page are ignored.
        QTest::newRow("list of versions")
            << "<table><TR class=a id=\"version-2\"><th>Two<TIME>May</time></th>\n "
               "<td>New\nmap<script>x()</script></td>"
               "</tr><tr id=\"version-1\"><td>no heading</td></tr><tr id=\"other\"><th>a</th><td>b</td></tr></table>"
               "<article class=\"release-entry\">older</article>"
            << "<h3>Two · <time>May</time></h3>New\nmap<hr>";
        // "release-entry" may be one of several classes. The form inside the article is removed,
        // the article without the class skipped.
        QTest::newRow("releases")
            << "<article class=\"big release-entry\">One<form a>b</form></article><article>c</article>"
            << "<article class=\"big release-entry\">One</article><hr>";
        QTest::newRow("neither") << "<p>Welcome</p>"
                                 << "";
        // 21 entries go in and 20 come out: the list is cut at 20.
        QTest::newRow("many") << QString("<tr id=\"version-1\"><th>a</th><td>b</td></tr>").repeated(21)
                              << QString("<h3>a</h3>b<hr>").repeated(20);
    }

    void readsArticlesFromTheSitesPage()
    {
        QFETCH(QString, page);
        QFETCH(QString, articles);
        QCOMPARE(TarnwickFeed::publicNewsArticles(page), articles);
    }

    void newsOpenTheSiteOnly()
    {
        m_server->on("/actualites", Answer("<article class=\"release-entry\"><a href='/wiki'>a</a></article>"));
        TarnwickNewsPage page;
        page.opened();
        auto* browser = page.findChild<QTextBrowser*>("feedContent-news");
        QTRY_COMPARE(browser->toPlainText().trimmed(), "a");
        // The page starts in French; changing the language asks the site again.
        QCOMPARE(m_server->lastRequest("/actualites").target, "/actualites?lang=fr");
        page.setFrench(false);
        QTRY_COMPARE(m_server->lastRequest("/actualites").target, "/actualites?lang=en");

        QSignalSpy links(&page, &TarnwickNewsPage::linkRequested);
        // Only the first two get through: a path on the site and an https address of its host.
        // Plain http, other hosts, local files and "//host" addresses are ignored.
        for (const char* link : {"/wiki?a=b", "https://tarnwick.test/x", "http://tarnwick.test/", "https://evil.test/",
                                 "file:///etc/passwd", "//evil.test/wiki"})
            emit browser->anchorClicked(QUrl(link));
        // Gives a signal that is emitted late the chance to be counted.
        QCoreApplication::processEvents();
        QCOMPARE(links.size(), 2);
        // The relative link is completed with the address of the site, and its query is kept.
        QCOMPARE(links[0][0].toUrl(), QUrl("https://tarnwick.test/wiki?a=b"));
    }

    void newsStayWhenTheSiteFails()
    {
        // One answer for each refresh: a post, an error, a page one byte over 2 MiB, and a valid
        // page without posts.
        m_server->answers("/actualites", {Answer("<article class=\"release-entry\">Old</article>"), Answer(503),
                                          Answer(QByteArray(2 * 1024 * 1024 + 1, ' ')), Answer("<p>empty</p>")});
        TarnwickFeed feed("news");
        feed.setFrench(false);
        const auto* browser = feed.findChild<QTextBrowser*>();
        const auto* status = feed.findChild<QLabel*>("feedStatus");
        // Pairs of status and shown text. After a failure the old post stays; only a valid answer
        // without posts clears it.
        const QStringList expected[] = {{"Latest website posts", "Old"},
                                        {"Content unavailable — Retry", "Old"},
                                        {"Content unavailable — Retry", "Old"},
                                        {"No posts available", ""}};
        for (const QStringList& shown : expected) {
            feed.findChild<QPushButton*>("refresh-news")->click();
            feed.reload(); // does not start a second request
            QTRY_COMPARE(QStringList({status->text(), browser->toPlainText().trimmed()}), shown);
            // The status must change with the language at once. The feed sends no request for
            // that, as the count below shows.
            feed.setFrench(true);
            QVERIFY(status->text() != shown[0]);
            feed.setFrench(false);
        }
        // Four clicks, four requests: neither reload() nor setFrench() added one.
        QCOMPARE(m_server->hits("/actualites"), 4);
    }

    void knowsFaces_data()
    {
        QTest::addColumn<QByteArray>("data");
        QTest::addColumn<QSize>("size");
        // Faces are scaled to fit 32 x 32 with their proportions kept, so 64 x 32 becomes 32 x 16.
        QTest::newRow("png") << testPicture(64, 32) << QSize(32, 16);
        QTest::newRow("webp") << testPicture(64, 64, "webp") << QSize(32, 32);
        // One pixel wider than 512 is refused.
        QTest::newRow("too wide") << testPicture(513, 8) << QSize(0, 0);
        // A valid picture padded with spaces to 262145 bytes, one more than 256 KiB, so its amount
        // of data alone rules it out.
        QTest::newRow("too much") << testPicture(64, 64).leftJustified(256 * 1024 + 1) << QSize(0, 0);
        QTest::newRow("other format") << testPicture(64, 64, "jpeg") << QSize(0, 0);
        QTest::newRow("none") << QByteArray() << QSize(0, 0);
    }

    void knowsFaces()
    {
        QFETCH(QByteArray, data);
        QFETCH(QSize, size);
        // Refused data gives a null picture, whose size is 0 x 0.
        QCOMPARE(TarnwickFeed::decodePlayerFace(data).size(), size);
    }

    void asksForFacesOfPlayersOnly()
    {
        QCOMPARE(TarnwickFeed::playerFaceUrl("Steve_12"), QUrl("https://faces.test/render/FACE/Steve_12/JAVA?size=64"));
        // Names that must give no address: too short with 2 characters, too long with 17, or with
        // characters other than letters, digits and underscores. The one ending in a line break
        // matters because "$" in a regular expression also matches before a final line break.
        for (const QString name : {"ab", "a-bcd", "abcdefghijklmnopq", "Steve\n", "../x", ""})
            QVERIFY2(TarnwickFeed::playerFaceUrl(name).isEmpty(), qPrintable(name));
    }

private:
    std::unique_ptr<HttpServer> m_server;
    // Declared after the server and so destroyed before it, as its network uses the server.
    std::unique_ptr<TestServices> m_services;
};

QTEST_MAIN(tst_TarnwickFeed)
#include "tst_TarnwickFeed.moc"
