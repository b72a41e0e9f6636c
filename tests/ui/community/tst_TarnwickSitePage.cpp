// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickSitePage.h"

#include "LinkedPlayer.h"
#include "core/BuildConfig.h"
#include "kit/CommunityPages.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/Widgets.h"
#include "net/SystemProxies.h"

#include <QApplication>
#include <QClipboard>
#include <QDesktopServices>
#include <QLabel>
#include <QMenu>
#include <QProcess>
#include <QQuickItem>
#include <QQuickView>
#include <QSignalSpy>
#include <QTest>

#include <csignal>
#include <unistd.h>

namespace {

// Drives the map and the wiki in a real web view against two local servers: m_site plays the site
// that the view loads, and the one in m_player answers the launcher itself, for example when it
// wants a ticket. Before each test init() makes both anew; the test then opens a page with show()
// and steers it with clicks and with scripts through run(). The web engine works in its own time,
// so results are mostly polled through status(), title(), url() and hit counts. The port of m_site
// must never change, because the engine's host rule names it.
const QByteArray ticketPath = LinkedPlayer::path("map/ticket");
const QByteArray exchangePath = LinkedPlayer::path("map/session");

} // namespace

/// Tests pages in a real web view.
class tst_TarnwickSitePage : public QObject
{
    Q_OBJECT

public slots:
    // QDesktopServices calls this by its name through the meta-object, so it has to stay a slot.
    void takeUrl(const QUrl& url) { m_opened += url; }

private slots:
    void initTestCase()
    {
        // The site starts first because the rule below needs its port. That rule sends all hosts
        // under .test, such as tarnwick.test and another.test, to this one server.
        startSite();
        // The first flag is for a desktop that prefers dark colours.
        qputenv("QTWEBENGINE_CHROMIUM_FLAGS", "--force-dark-mode --ignore-certificate-errors "
                                              "\"--host-resolver-rules=MAP *.test 127.0.0.1:" +
                                                  QByteArray::number(m_port) + '"');
    }

    void init()
    {
        m_player = std::make_unique<LinkedPlayer>();
        offerCommunityPages(m_player->m_site);
        // A new server on the same port: hit counts and special answers of the test before are
        // gone, and the host rule still fits.
        startSite();
    }

    void cleanup()
    {
        m_player->m_session.disconnectAccount(); // also ends the session of the site
        // The page holds a pointer to the session inside m_player, so it has to go before the
        // player does.
        m_page.reset();
        m_player.reset();
    }

    void showsTheMapToWhoIsLinked()
    {
        show(TarnwickSitePage::Map);
        QCOMPARE(status(), "Connect Discord to view the live map.");
        QCOMPARE(buttons(), "Connect Discord");
        // Without an account no web view is made at all; the message stands alone.
        QVERIFY(!webView());

        const CommunitySite site(m_player->m_site, BuildConfig.siteBaseURL);
        findButton(*m_page, "Connect Discord")->click();
        QTRY_VERIFY2(status().contains("code 7A12B0E1AA"), qPrintable(status()));
        QVERIFY2(status().contains("/launcher/connect?code=7A12B0E1AA</a>"), qPrintable(status()));
        // No account is linked yet, only a code is on show. Disconnecting has to bring back the
        // first message at once.
        m_player->m_session.disconnectAccount();
        QCOMPARE(status(), "Connect Discord to view the live map.");

        m_player->signIn();
        QTRY_COMPARE_WITH_TIMEOUT(title(), "Tarnwick · Map · Steve", 20000);
        QCOMPARE(status(), "");
        QCOMPARE(buttons(), "Refresh");
        // The ticket has to reach the site unchanged, all 64 characters of it, in the body of the
        // exchange.
        QCOMPARE(m_site->lastRequest(exchangePath).body, "{\"ticket\":\"" + QByteArray(64, '7') + "\"}");

        findButton(*m_page, "Refresh")->click();
        // Refresh runs the whole chain again, from the launch page over a new ticket to a new
        // exchange, so each count goes from 1 to 2.
        QTRY_COMPARE(m_site->hits("/launcher/map"), 2);
        QTRY_COMPARE(m_player->m_site.hits(ticketPath), 2);
        QTRY_COMPARE(m_site->hits(exchangePath), 2);
        m_player->m_session.disconnectAccount();
        // The message and the hidden view are due at once. Only the change to about:blank is
        // waited for, as the engine carries it out.
        QCOMPARE(status(), "Connect Discord to view the live map.");
        QVERIFY(!isViewShown());
        QTRY_COMPARE(url(), "about:blank");
    }

    void endsTheSessionOfAnEarlierWindow_data()
    {
        QTest::addColumn<bool>("isWikiOpen");
        QTest::newRow("without a page") << false;
        QTest::newRow("with the wiki") << true;
    }
    // The session of the site outlives the window that began it. Disconnecting must end it even
    // when that window is gone, so that the wiki then greets a guest and not Steve.
    void endsTheSessionOfAnEarlierWindow()
    {
        QFETCH(bool, isWikiOpen);
        m_player->signIn();
        show(TarnwickSitePage::Map);
        QTRY_COMPARE_WITH_TIMEOUT(title(), "Tarnwick · Map · Steve", 20000);
        m_page.reset();

        // This page is never opened. In the first row it is the only page alive when the account
        // is disconnected.
        const TarnwickSitePage map(TarnwickSitePage::Map, &m_player->m_session); // each window has its own
        if (isWikiOpen) {
            show(TarnwickSitePage::Wiki);
            QTRY_COMPARE(title(), "Tarnwick · Wiki · Steve");
        }
        m_player->m_session.disconnectAccount();
        // An open wiki has to lose the name on Refresh, and a wiki opened only now must not show
        // it either.
        if (isWikiOpen)
            findButton(*m_page, "Refresh")->click();
        else
            show(TarnwickSitePage::Wiki);
        QTRY_COMPARE(title(), "Tarnwick · Wiki · Guest");
    }

    void recoversFromALostServer()
    {
        m_player->signIn();
        show(TarnwickSitePage::Map);
        QTRY_COMPARE_WITH_TIMEOUT(title(), "Tarnwick · Map · Steve", 20000);
        // Nothing listens at the port any more, so the next load fails.
        m_site.reset();
        findButton(*m_page, "Refresh")->click();
        // The click itself sets this text, so it needs no waiting; the error follows when the
        // engine has given up.
        QCOMPARE(status(), "Loading…");
        QTRY_COMPARE(status(), "The page could not load. Try Refresh.");
        QVERIFY(!isViewShown());

        startSite();
        // Closing and opening has to load the failed page again, without a click on Refresh.
        m_page->closed();
        m_page->opened();
        // The new server counts from zero, so this one hit belongs to the recovery.
        QTRY_COMPARE(m_site->hits("/carte/"), 1);
        QTRY_COMPARE(status(), "");
        QVERIFY(isViewShown());
    }

    void asksForOneTicketAtATime()
    {
        // The answer is held until release(), which leaves time to reload the page while the first
        // request for a ticket is pending.
        m_player->m_site.holdBack(ticketPath);
        m_player->signIn();
        show(TarnwickSitePage::Map);
        QTRY_COMPARE_WITH_TIMEOUT(m_player->m_site.hits(ticketPath), 1, 20000);
        run("location.reload()");
        // The second load has to be complete, or the count below could be taken before the page
        // had its chance to ask again.
        QTRY_VERIFY(m_site->hits("/launcher/map") == 2 && !isLoading());
        m_player->m_site.release();
        QTRY_COMPARE(title(), "Tarnwick · Map · Steve");
        // The reloaded page was served by the ticket that the first load had asked for.
        QCOMPARE(m_player->m_site.hits(ticketPath), 1);
    }

    void tellsWhenTheMapRefuses_data()
    {
        QTest::addColumn<Answer>("ticket");
        // Here the ticket is well formed, so only the status 403 can be the reason to refuse it.
        // The other rows spoil its length, 63 instead of 64, and its letters.
        QTest::newRow("refused") << Answer(403, "{\"ticket\": \"" + QByteArray(64, '7') + "\"}");
        QTest::newRow("too short") << Answer("{\"ticket\": \"" + QByteArray(63, '7') + "\"}");
        QTest::newRow("in capitals") << Answer("{\"ticket\": \"" + QByteArray(64, 'A') + "\"}");
    }
    void tellsWhenTheMapRefuses()
    {
        QFETCH(Answer, ticket);
        m_player->m_site.on(ticketPath, ticket);
        m_player->signIn();
        show(TarnwickSitePage::Map);
        QTRY_COMPARE_WITH_TIMEOUT(status(), "The page could not load. Try Refresh.", 20000);
        // An unusable ticket must not get as far as the site.
        QCOMPARE(m_site->hits(exchangePath), 0);
        // Puts the good answer back, so that Refresh alone has to recover the page.
        offerCommunityPages(m_player->m_site);
        findButton(*m_page, "Refresh")->click();
        QTRY_COMPARE(title(), "Tarnwick · Map · Steve");
    }

    // The ticket is well formed, but the exchange does not open the map. The site's page says so
    // in its own words, so the launcher must not put a message in its place.
    void leavesARefusedTicketToThePage()
    {
        m_site->on(exchangePath, Answer::redirect("/carte/"));
        m_player->signIn();
        show(TarnwickSitePage::Map);
        QTRY_COMPARE_WITH_TIMEOUT(m_site->hits(exchangePath), 1, 20000);
        // The script is repeated with each try, as the redirected page may not be there at the
        // first one. The comma makes title() the result of the expression.
        QTRY_VERIFY((run("document.title = document.body.textContent"), title() == "The map could not open."));
        QCOMPARE(status(), "");
    }

    void showsTheWikiToEverybody()
    {
        show(TarnwickSitePage::Wiki);
        QCOMPARE(buttons(), "Back, Refresh");
        QTRY_COMPARE_WITH_TIMEOUT(title(), "Tarnwick · Wiki · Guest", 20000);
        QTRY_COMPARE(status(), "");
        run("document.querySelector('a').click()");
        QTRY_COMPARE(url(), "https://tarnwick.test/launcher/wiki/rules?lang=en");
        findButton(*m_page, "Back")->click();
        QTRY_COMPARE(url(), "https://tarnwick.test/launcher/wiki?lang=en");

        // The engine was started with the flag for dark colours, yet the page has to be told that
        // light ones are preferred.
        run("document.title = matchMedia('(prefers-color-scheme: dark)').matches");
        QTRY_COMPARE(title(), "false");

        // From here on a logged warning with this word fails the test, so what pages write to
        // their console must stay out of the program's log.
        QTest::failOnWarning(QRegularExpression("flood"));
        run("console.warn('flood'); location = 'https://another.test/launcher/wiki'");
        QTRY_COMPARE(url(), "https://another.test/launcher/wiki");
        QCOMPARE(status(), "");
        // The view is on another host now. Refresh has to lead back to the wiki instead of loading
        // the foreign page again.
        findButton(*m_page, "Refresh")->click();
        QTRY_COMPARE(url(), "https://tarnwick.test/launcher/wiki?lang=en");
        QTRY_COMPARE(status(), "");

        // An open page follows a change of language by itself, without Refresh.
        m_page->setFrench(true);
        QTRY_VERIFY(title() == "Tarnwick · Wiki · Visiteur" && status() == "");
        QCOMPARE(buttons(), "Retour, Actualiser");
        m_page->closed();
        m_page->setFrench(false);
        m_page->opened();
        // An empty status rules out "Loading…": a page that is already loaded stays as it was,
        // even though the language changed while it was closed.
        QCOMPARE(status(), "");
        QCOMPARE(title(), "Tarnwick · Wiki · Visiteur");
    }

    void startsTheWebViewOnlyWhereItRuns()
    {
        // Chromium does not start for root while its sandbox is on, and just this case is wanted
        // here.
        if (geteuid() != 0)
            QSKIP("It runs for all but root.");
        qunsetenv("QTWEBENGINE_DISABLE_SANDBOX");
        show(TarnwickSitePage::Wiki);
        QCOMPARE(status(), "The page could not load. Try Refresh.");
        QVERIFY(!webView());
        // Without the sandbox the view can start, so Refresh has to get further than before. The
        // variable stays set, since the later tests of a run by root need it.
        qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
        // The same message now has another cause: the view runs, but the site answers 503 with no
        // page. "Loading…" in between tells the two apart.
        m_site->on("/launcher/wiki", Answer(503));
        findButton(*m_page, "Refresh")->click();
        QCOMPARE(status(), "Loading…");
        QTRY_COMPARE_WITH_TIMEOUT(status(), "The page could not load. Try Refresh.", 20000);
    }

    /// Without OpenGL, Qt Quick would abort the program.
    void tellsWhereThereIsNoOpenGL()
    {
        QSurfaceFormat other;
        other.setRenderableType(QSurfaceFormat::OpenVG);
        QSurfaceFormat::setDefaultFormat(other);
        show(TarnwickSitePage::Wiki);
        QCOMPARE(status(), "The page could not load. Try Refresh.");
        QVERIFY(!webView());
        // The format holds for the whole program, so it is reset for the later tests as well as
        // for the Refresh below.
        QSurfaceFormat::setDefaultFormat({});
        findButton(*m_page, "Refresh")->click();
        QTRY_COMPARE_WITH_TIMEOUT(title(), "Tarnwick · Wiki · Guest", 20000);
    }

    void restsWhileNobodySeesIt_data()
    {
        QTest::addColumn<bool>("isMinimised");
        QTest::newRow("behind another page") << false;
        QTest::newRow("minimised") << true;
    }
    void restsWhileNobodySeesIt()
    {
        QFETCH(bool, isMinimised);
        // The page asks for /tick every 20 ms, so a growing count shows that its scripts run. The
        // field and the great height give it a text and a scroll position that loading it again
        // would lose.
        const QByteArray page =
            "<input><p style='height: 9999px'><script>setInterval(() => fetch('/tick'), 20)</script>";
        m_site->on("/tick", Answer(""));
        m_site->on("/launcher/wiki", Answer(page).with("Content-Type", "text/html"));
        show(TarnwickSitePage::Wiki);
        QTRY_VERIFY_WITH_TIMEOUT(m_site->hits("/tick") > 2 && status() == "", 20000);
        run("document.querySelector('input').value = 'half a'; scrollTo(0, 777)");
        // Scripts return nothing to the test, so the state travels in the title: the text "half a"
        // and the position 777 make "half a 777".
        const auto isSame = [] {
            run("document.title = document.querySelector('input').value + ' ' + scrollY");
            return title() == "half a 777";
        };
        QTRY_VERIFY(isSame());

        isMinimised ? m_page->showMinimized() : m_page->hide();
        QTRY_VERIFY(isFrozen());
        m_page->showNormal();
        QTRY_VERIFY(!isFrozen());
        // The same text and position mean that the page was woken and not loaded anew.
        QTRY_VERIFY(isSame());
        // Counted only after waking, so that a higher number proves the page's timer to be running
        // again.
        const int hits = m_site->hits("/tick");
        QTRY_VERIFY(m_site->hits("/tick") > hits);
        QCOMPARE(status(), "");
    }

    void comesBackToWhereThePlayerWas()
    {
        show(TarnwickSitePage::Wiki);
        QTRY_COMPARE_WITH_TIMEOUT(status(), "", 20000);
        run("document.querySelector('a').click()");
        QTRY_COMPARE(url(), "https://tarnwick.test/launcher/wiki/rules?lang=en");
        m_page->hide();
        QTRY_VERIFY(isFrozen());
        // The whole view goes away here, so the address of the article has to be kept outside it.
        QTRY_VERIFY(unloadView());
        m_page->show();
        QTRY_COMPARE(url(), "https://tarnwick.test/launcher/wiki/rules?lang=en");
        QTRY_COMPARE(status(), "");
    }

    void unloadsPagesThatHangWhileLoading()
    {
        // The script never returns, so the page never finishes loading. Hiding it must still lead
        // to its unloading.
        m_site->on("/launcher/wiki", Answer("<script>for (;;);</script>").with("Content-Type", "text/html"));
        show(TarnwickSitePage::Wiki);
        QTRY_COMPARE_WITH_TIMEOUT(m_site->hits("/launcher/wiki"), 1, 20000);
        QTRY_VERIFY(unloadView());
        // Brings back the usual wiki, which would otherwise hang again when the page is shown.
        m_site->forget("/launcher/wiki");
        m_page->show();
        QTRY_COMPARE(title(), "Tarnwick · Wiki · Guest");
        QTRY_COMPARE(status(), "");
    }

    void keepsUnsavedText()
    {
        // The handler returns the typed text, or null for an empty field, and only a text makes
        // the engine ask before leaving. The field is large enough for a click in the middle of
        // the view to hit it.
        m_site->on("/launcher/wiki", Answer("<input style='width: 750px; height: 450px'><script>onbeforeunload = () => "
                                            "document.querySelector('input').value || null</script>")
                                         .with("Content-Type", "text/html"));
        show(TarnwickSitePage::Wiki);
        QTRY_COMPARE_WITH_TIMEOUT(status(), "", 20000);
        const auto text = [] {
            run("document.title = document.querySelector('input').value");
            return title();
        };
        const auto type = [] { // as often as the page needs to be ready
            QTest::mouseClick(view(), Qt::LeftButton);
            QTest::keyClick(view(), Qt::Key_A);
        };
        // Each try types one more letter, so two tries leave "aa"; that is why only the start is
        // compared.
        QTRY_VERIFY((type(), text().startsWith('a')));

        // The signal belongs to the root object of the view and not to QQuickItem, so it can be
        // connected only by its text.
        QSignalSpy questions(webView(), SIGNAL(dialogRequested(QObject*)));
        m_page->hide();
        QTRY_VERIFY(!webView()->isVisible());
        run("for (const end = Date.now() + 700; Date.now() < end;);"); // slow, as while a game is starting
        // The result is not checked, because the page may object. Each attempt has to raise one
        // question and leave the page frozen again, so the count goes from 1 to 2.
        unloadView();
        QTRY_COMPARE(questions.size(), 1);
        QTRY_VERIFY(isFrozen());
        unloadView();
        QTRY_COMPARE(questions.size(), 2);
        m_page->show();
        QTRY_VERIFY(webView()->isVisible());
        MessageBoxAnswerer player;
        // Cancel has to keep the page and its text. Ok further down lets it go, which shows as the
        // second hit.
        player.expect("Wiki", QMessageBox::Cancel);
        findButton(*m_page, "Refresh")->click();
        QTRY_COMPARE(player.texts().value(0), "Leave this page? The text that you typed there will be lost.");
        QTRY_COMPARE(status(), "");
        QTRY_VERIFY(text().startsWith('a'));
        player.expect("Wiki", QMessageBox::Ok);
        findButton(*m_page, "Refresh")->click();
        QTRY_COMPARE(m_site->hits("/launcher/wiki"), 2);
        // The field of the new page is empty, so its handler returns null and nothing holds up the
        // unloading.
        QTRY_VERIFY(unloadView());
    }

    /// The map is loaded again with its old session, or with a new one if that has ended.
    void bringsTheMapBack()
    {
        m_player->signIn();
        show(TarnwickSitePage::Map);
        // The expected number of exchanges in each round: the first visit needs one, the second
        // still uses that session, and the third needs another because the second round deletes
        // the cookies.
        for (const int sessions : {1, 1, 2}) {
            QTRY_COMPARE_WITH_TIMEOUT(title(), "Tarnwick · Map · Steve", 20000);
            QTRY_COMPARE(status(), "");
            QCOMPARE(m_site->hits(exchangePath), sessions);
            // In the second round the map itself has been loaded twice; without cookies its
            // session is lost for the next load.
            if (m_site->hits("/carte/") == 2)
                QMetaObject::invokeMethod(webView(), "deleteAllCookies");
            QTRY_VERIFY(unloadView());
            // After the last round the page stays hidden, so the account is disconnected while no
            // view exists.
            if (sessions == 1)
                m_page->show();
        }
        m_player->m_session.disconnectAccount();
        m_page->show();
        QCOMPARE(status(), "Connect Discord to view the live map.");
        QVERIFY(!webView());
        show(TarnwickSitePage::Wiki);
        // The site has forgotten Steve although no view was there when the account was
        // disconnected.
        QTRY_COMPARE(title(), "Tarnwick · Wiki · Guest");
    }

    void leadsTheKeyboardThroughPages_data()
    {
        QTest::addColumn<bool>("isOnWayland");
        QTest::newRow("X11") << false;
        QTest::newRow("Wayland") << true;
    }
    void leadsTheKeyboardThroughPages()
    {
        QFETCH(bool, isOnWayland);
        show(TarnwickSitePage::Wiki);
        QTRY_COMPARE_WITH_TIMEOUT(title(), "Tarnwick · Wiki · Guest", 20000);
        QTRY_COMPARE(status(), ""); // the page's link is there too
        // Wayland gives the keyboard only to the main window.
        QWindow* const keyWindow = isOnWayland ? m_page->windowHandle() : view();
        // In the Wayland row the view refuses the focus, so keys sent to the main window have to
        // find their way into the page.
        view()->setFlag(Qt::WindowDoesNotAcceptFocus, isOnWayland);
        run("document.addEventListener('focusin', () => document.title = 'link')");
        // Tab on Refresh enters the page, and the next one reaches its link. One more Tab leaves
        // forwards to Back, the first button; with Shift it leaves backwards to Refresh, the last.
        for (const auto& [modifier, next] : {std::pair(Qt::NoModifier, "Back"), {Qt::ShiftModifier, "Refresh"}}) {
            run("document.title = 'ready'");
            QTRY_COMPARE(title(), "ready"); // otherwise the keys could arrive before the script
            m_page->activateWindow();
            findButton(*m_page, "Refresh")->setFocus();
            QTRY_VERIFY(findButton(*m_page, "Refresh")->hasFocus());
            QTest::keyClick(m_page.get(), Qt::Key_Tab);
            QTRY_COMPARE(QGuiApplication::focusWindow(), keyWindow);
            QTest::keyClick(keyWindow, Qt::Key_Tab, modifier);
            QTRY_COMPARE(title(), "link");
            QTest::keyClick(keyWindow, Qt::Key_Tab, modifier);
            QTRY_VERIFY(findButton(*m_page, next)->hasFocus());
        }
        // Typing has to work too: after a click the key must reach the page as the letter "a",
        // whichever window has the keyboard.
        run("document.addEventListener('keydown', event => document.title = event.key)");
        QTest::mouseClick(view(), Qt::LeftButton);
        QTRY_COMPARE(QGuiApplication::focusWindow(), keyWindow);
        QTRY_VERIFY((QTest::keyClick(keyWindow, Qt::Key_A), title() == "a"));
    }

    void showsErrorPagesOfTheSite()
    {
        // An error that brings its own page is shown like any other page, without the launcher's
        // message.
        m_site->on("/launcher/wiki", Answer(404, "<title>No such article</title>").with("Content-Type", "text/html"));
        show(TarnwickSitePage::Wiki);
        QTRY_COMPARE_WITH_TIMEOUT(title(), "No such article", 20000);
        QTRY_COMPARE(status(), "");
        QVERIFY(isViewShown());
    }

    void leadsBackFromDeadLinks()
    {
        // Unlike an error with a page of its own, this 404 has an empty body, so the launcher's
        // message has to appear.
        m_site->on("/launcher/wiki/gone", Answer(404));
        show(TarnwickSitePage::Wiki);
        QTRY_COMPARE_WITH_TIMEOUT(title(), "Tarnwick · Wiki · Guest", 20000);
        const QString elsewhere = "https://another.test/launcher/wiki";
        run("location = '" + elsewhere + '\'');
        QTRY_COMPARE(url(), elsewhere);
        // The first link gets an answer without a page, the second gets no page from any server.
        // After both, Back must return to the foreign page and not to the start of the wiki.
        for (const char* link : {"https://tarnwick.test/launcher/wiki/gone", "http://localhost:9"}) {
            run(QString("location = '%1'").arg(link));
            QTRY_COMPARE(status(), "The page could not load. Try Refresh.");
            QVERIFY(!isViewShown());
            findButton(*m_page, "Back")->click();
            QTRY_COMPARE(status(), "");
            QVERIFY(isViewShown());
            QCOMPARE(url(), elsewhere);
        }
    }

    void endsAPageThatHangs()
    {
        show(TarnwickSitePage::Wiki);
        QTRY_COMPARE_WITH_TIMEOUT(status(), "", 20000);
        auto* answerTimer = m_page->findChild<QTimer*>("answerTimer");
        findButton(*m_page, "Refresh")->click();
        QVERIFY(answerTimer->isActive());
        // A healthy page answers the Refresh, which stops the timer before it runs out.
        QTRY_VERIFY(!answerTimer->isActive());
        QTRY_COMPARE(status(), "");

        const int engine = enginePid();
        // From now on the page can answer nothing, as its script never returns.
        run("for (;;);");
        findButton(*m_page, "Refresh")->click();
        // Replaces the waiting time by none, so that the page counts as hung at once.
        answerTimer->start(0);
        // Three loads: the first one, the Refresh of the healthy page and the one after the hung
        // page was ended.
        QTRY_COMPARE(m_site->hits("/launcher/wiki"), 3);
        QTRY_COMPARE(status(), "");
        // Signal 0 only asks whether the process exists, so a result other than 0 means that the
        // hung one is gone.
        QTRY_VERIFY(::kill(engine, 0) != 0);
    }

    void endsAPageThatAsksForEver()
    {
        show(TarnwickSitePage::Wiki);
        QTRY_COMPARE_WITH_TIMEOUT(status(), "", 20000);
        // The script waits in each alert until it is answered, and then the next one follows.
        run("for (;;) alert('You won!')");
        QTRY_VERIFY(m_page->findChild<QMessageBox*>());
        const QPointer first = m_page->findChild<QMessageBox*>();
        // A modal box would keep the player from clicking Refresh.
        QVERIFY(!first->isModal());
        findButton(*m_page, "Refresh")->click();
        // Refresh ends the first question, but the loop asks again. The QPointer turns null with
        // the first box, which tells it from the second.
        QTRY_VERIFY(!first && m_page->findChild<QMessageBox*>());
        auto* answerTimer = m_page->findChild<QTimer*>("answerTimer");
        QVERIFY(answerTimer->isActive());
        // A page that keeps asking has to be ended like one that hangs, here without the wait.
        answerTimer->start(0);
        QTRY_COMPARE(m_site->hits("/launcher/wiki"), 2);
        QTRY_COMPARE(status(), "");
    }

    void refreshesAPageThatDoesNotCome()
    {
        m_site->on("/launcher/wiki", Answer::never());
        show(TarnwickSitePage::Wiki);
        QTRY_COMPARE_WITH_TIMEOUT(m_site->hits("/launcher/wiki"), 1, 20000);
        // The first request has arrived and stays unanswered; only a new one can get the usual
        // wiki.
        m_site->forget("/launcher/wiki");
        findButton(*m_page, "Refresh")->click();
        QTRY_COMPARE(title(), "Tarnwick · Wiki · Guest");
        QTRY_COMPARE(status(), "");
    }

    void givesItsPasswordOnlyToTheProxy()
    {
        HttpServer proxy;
        // A proxy is asked for the full address in plain http, so the server knows the page by
        // that and not by a path.
        const QByteArray page = "http://another.test/private";
        // First the proxy wants a password; when it has been given, the site behind the proxy
        // wants one too. Only the first may get it.
        proxy.answers(page, {Answer(407).with("Proxy-Authenticate", "Basic realm=\"proxy\""),
                             Answer(401).with("WWW-Authenticate", "Basic realm=\"site\"")});
        show(TarnwickSitePage::Wiki);
        QTRY_COMPARE_WITH_TIMEOUT(status(), "", 20000);
        const auto refresh = [this] { // the web engine notices another proxy after its next request
            findButton(*m_page, "Refresh")->click();
            QTRY_VERIFY(status() != "Loading…");
        };
        qputenv("https_proxy", "http://Steve:secret@" + proxy.url("").authority().toLatin1());
        // Qt owns the factory from here on.
        QNetworkProxyFactory::setApplicationProxyFactory(new SystemProxies);
        refresh();
        run("location = '" + page + '\'');
        QTRY_COMPARE(proxy.hits(page), 2);
        QTRY_COMPARE(status(), "The page could not load. Try Refresh.");
        qunsetenv("https_proxy");
        // Lets the engine notice that the proxy is gone, so that later tests reach the site
        // directly.
        refresh();

        // The last request is the one after the 407, so it carries the password for the proxy,
        // while the header meant for the site has to be empty.
        const HttpRequest request = proxy.lastRequest(page);
        QCOMPARE(request.header("Proxy-Authorization"), "Basic " + QByteArray("Steve:secret").toBase64());
        QCOMPARE(request.header("Authorization"), "");
    }

    void sharesNoSocketsWithOtherPrograms()
    {
        show(TarnwickSitePage::Wiki);
        QTRY_COMPARE_WITH_TIMEOUT(status(), "", 20000);
        QProcess program;
        // /proc/self is the process that looks, so ls lists its own files, including those
        // inherited from this program with its running web engine.
        program.start("ls", {"-l", "/proc/self/fd"});
        QVERIFY(program.waitForFinished());
        const QByteArray files = program.readAll();
        QVERIFY2(!files.contains("socket:"), files.constData());
    }

    void recoversFromALostWebEngine()
    {
        show(TarnwickSitePage::Wiki);
        QTRY_COMPARE_WITH_TIMEOUT(title(), "Tarnwick · Wiki · Guest", 20000);
        QTRY_COMPARE(status(), ""); // the title comes before the page is loaded
        const int engine = enginePid();
        // With 0 the kill below would strike the whole process group, and this test with it.
        QVERIFY(engine > 0);
        ::kill(engine, SIGKILL);
        QTRY_COMPARE(status(), "The page could not load. Try Refresh.");
        findButton(*m_page, "Refresh")->click();
        QTRY_COMPARE(status(), "");
        // One load at the start and one by Refresh: the loss of the engine alone must not load
        // anything.
        QCOMPARE(m_site->hits("/launcher/wiki"), 2);
    }

    void opensLinksInTheBrowserOnly_data()
    {
        QTest::addColumn<QString>("link");
        QTest::addColumn<bool>("isOpened");
        QTest::newRow("page") << "href='https://another.test/' target='_blank'" << true;
        QTest::newRow("program") << "href='steam://run/1'" << false;
        QTest::newRow("program in a window") << "href='steam://run/1' target='_blank'" << false;
    }
    void opensLinksInTheBrowserOnly()
    {
        QFETCH(QString, link);
        QFETCH(bool, isOpened);
        // Both schemes lead to takeUrl(), so an address that should not get out is noted instead
        // of starting a program.
        for (const char* scheme : {"https", "steam"})
            QDesktopServices::setUrlHandler(scheme, this, "takeUrl");
        m_opened.clear();
        showLink(link + " onclick='document.title = 1'");
        // Early clicks can get lost while the page is not ready, so it clicks until the handler
        // has set the title.
        QTRY_VERIFY((QTest::mouseClick(view(), Qt::LeftButton), title() == "1"));
        QTRY_VERIFY((run("document.title = 2"), title() == "2"));
        // If nothing was opened, value(0) is an empty QUrl. Repeated clicks can add addresses, so
        // only the first is compared; it must not be the one that the page opens unasked.
        QCOMPARE(m_opened.value(0), isOpened ? QUrl("https://another.test/") : QUrl());
        for (const char* scheme : {"https", "steam"})
            QDesktopServices::unsetUrlHandler(scheme);
    }

    /// Also with a second view, as all views get their downloads from one profile.
    void opensDownloadsInTheBrowser()
    {
        QDesktopServices::setUrlHandler("https", this, "takeUrl");
        m_site->on("/map.zip", Answer("PK").with("Content-Type", "application/zip"));
        m_opened.clear();
        showLink("href='/map.zip'");
        // Kept before the second view exists, because view() returns just one of them.
        QWindow* const link = view();
        TarnwickSitePage other(TarnwickSitePage::Wiki, &m_player->m_session);
        other.opened();
        QTest::mouseClick(link, Qt::LeftButton);
        // The list has to hold one address: not one for each view, and not the unasked one.
        QTRY_COMPARE(m_opened, QList<QUrl>{QUrl("https://tarnwick.test/map.zip")});
        QCOMPARE(status(), "");
        QDesktopServices::unsetUrlHandler("https");
    }

    void letsPagesCopyAndFillTheView()
    {
        // Web pages may do both only after an action of the user, so one click has to allow the
        // two.
        showLink("onclick='navigator.clipboard.writeText(\"/tp 7 7\"); this.requestFullscreen()'");
        const auto isFull = [] {
            return webView()->property("engine").value<QObject*>()->property("isFullScreen").toBool();
        };
        QTest::mouseClick(view(), Qt::LeftButton);
        QTRY_COMPARE(QGuiApplication::clipboard()->text(), "/tp 7 7");
        QTRY_VERIFY(isFull());
        QTRY_VERIFY((QTest::keyClick(view(), Qt::Key_Escape), !isFull()));
        QTRY_VERIFY((QTest::mouseClick(view(), Qt::LeftButton), isFull()));
        // Hiding the page has to end the full screen as well, not only Escape.
        m_page->hide();
        QTRY_VERIFY(!isFull());
    }

    void offersAMenu()
    {
        showLink("href='/rules'");
        const auto texts = [] {
            QStringList texts;
            if (const auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget()))
                for (const QAction* entry : menu->actions())
                    texts += entry->text();
            return texts.join(", ");
        };
        QTest::mouseClick(view(), Qt::RightButton);
        QTRY_COMPARE(texts(), "Open Link in Browser, Copy Link Address");
        // No entry is selected yet, so Up goes to the last one, which copies the address.
        QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Up);
        QTest::keyClick(QApplication::activePopupWidget(), Qt::Key_Return);
        QTRY_COMPARE(QGuiApplication::clipboard()->text(), "https://tarnwick.test/rules");
    }

    /// The web engine crashes the program when the package with its handles for touched text is missing.
    void takesTouchesOfText()
    {
        const QByteArray page = "<input value='words' style='width: 750px; height: 450px'>";
        m_site->on("/launcher/wiki", Answer(page).with("Content-Type", "text/html"));
        show(TarnwickSitePage::Wiki);
        QTRY_COMPARE_WITH_TIMEOUT(status(), "", 20000);
        // Each touch sequence is sent when its temporary object ends, so this makes two events, a
        // press and a release at the same spot in the field.
        const auto tap = [screen = QTest::createTouchDevice()] {
            QTest::touchEvent(view(), screen).press(0, {60, 230});
            QTest::touchEvent(view(), screen).release(0, {60, 230});
        };
        run("onclick = () => document.title = 'touched'");
        QTRY_VERIFY((tap(), title() == "touched"));
        QTRY_VERIFY((run("document.title = 'alive'"), title() == "alive"));
    }

    void showsTheQuestionsOfPages()
    {
        show(TarnwickSitePage::Wiki);
        QTRY_COMPARE_WITH_TIMEOUT(status(), "", 20000);
        MessageBoxAnswerer player;
        player.expect("Wiki", QMessageBox::Ok);
        run("document.title = confirm('<b>Sure?</b>')");
        QTRY_COMPARE(title(), "true");
        // The text has to arrive as the page wrote it, tags included.
        QCOMPARE(player.texts(), QStringList("<b>Sure?</b>"));
    }

private:
    /// Shows a page that is one large link.
    void showLink(const QString& attributes)
    {
        // The link is fixed to all edges, so a click in the middle of the view hits it. The script
        // opens a window without any click, which must not reach the browser.
        const QString page = "<title>trap</title><a %1 style='position: fixed; inset: 0'>Click me</a>"
                             "<script>open('https://another.test/unasked')</script>";
        m_site->on("/launcher/wiki", Answer(page.arg(attributes).toUtf8()).with("Content-Type", "text/html"));
        show(TarnwickSitePage::Wiki);
        QTRY_COMPARE_WITH_TIMEOUT(title(), "trap", 20000);
        QTRY_COMPARE(status(), "");
    }

    /// Starts the site for the web view. The launcher's own requests go to the server of `m_player`.
    void startSite()
    {
        // The old server has to give up the port first; assignment alone would build the new one
        // while the old still listens.
        m_site.reset();
        m_site = std::make_unique<HttpServer>(HttpServer::Https, m_port);
        // Zero until the first start; from then on each server takes the same port again.
        m_port = m_site->url("/").port();
        offerCommunityPages(*m_site);
    }

    void show(TarnwickSitePage::Section section)
    {
        // The new page is built before the old one is destroyed. The language is set before
        // opened(), as the tests compare English texts.
        m_page = std::make_unique<TarnwickSitePage>(section, &m_player->m_session);
        m_page->setFrench(false);
        m_page->resize(800, 500);
        m_page->opened();
        m_page->show();
    }

    // Empty when the label is hidden, which is also so while the whole page is hidden, so it tells
    // something only about a page on show.
    QString status() const
    {
        const auto* label = m_page->findChild<QLabel*>();
        return label->isVisible() ? label->text() : QString();
    }

    QString buttons() const
    {
        QStringList texts;
        for (const auto* button : m_page->findChildren<QAbstractButton*>()) {
            if (button->isVisible())
                texts += button->text();
        }
        return texts.join(", ");
    }

    // Looks through all windows of the program and gives the first view, or null before one is
    // made and after it is unloaded.
    static QQuickView* view()
    {
        for (QWindow* window : QGuiApplication::allWindows()) {
            if (auto* view = qobject_cast<QQuickView*>(window))
                return view;
        }
        return nullptr;
    }
    static QQuickItem* webView() { return view() ? view()->rootObject() : nullptr; }
    static bool isViewShown() { return view() && view()->isVisible(); }
    // Gives no result back; a script reports by setting the title, which the test then polls.
    static void run(const QString& script)
    {
        QMetaObject::invokeMethod(webView(), "evaluate", Q_ARG(QVariant, script));
    }
    static bool isFrozen()
    {
        // 1 is the state Frozen of the web engine; 0 is Active and 2 is Discarded.
        return webView()->property("engine").value<QObject*>()->property("lifecycleState").toInt() == 1;
    }
    /// Ends the time after which a hidden page is unloaded.
    bool unloadView()
    {
        m_page->hide();
        auto* unloadTimer = m_page->findChild<QTimer*>("unloadTimer");
        // The signal is private to QTimer and is therefore called by name. While the timer rests
        // nothing is forced, so callers repeat this until the view is gone.
        if (unloadTimer->isActive())
            QMetaObject::invokeMethod(unloadTimer, "timeout");
        return !view();
    }
    static int enginePid()
    {
        return webView()->property("engine").value<QObject*>()->property("renderProcessPid").toInt();
    }
    static bool isLoading() { return webView()->property("loading").toBool(); }
    /// The address of the loaded page.
    static QString url() { return !webView() || isLoading() ? QString() : webView()->property("url").toString(); }
    // Unlike url(), this also answers during loading, so tests that need the finished page wait
    // for an empty status too.
    static QString title() { return webView() ? webView()->property("title").toString() : QString(); }

    quint16 m_port = 0;
    std::unique_ptr<HttpServer> m_site;
    std::unique_ptr<LinkedPlayer> m_player;
    std::unique_ptr<TarnwickSitePage> m_page;
    // Outlives the single test, so those that read it clear it first.
    QList<QUrl> m_opened;
};

int main(int argc, char** argv)
{
    // The web engine has to be prepared before the application object exists, so the usual macro
    // for main() does not fit.
    TarnwickSitePage::loadWebViewLibrary();
    QApplication application(argc, argv);
    tst_TarnwickSitePage test;
    return QTest::qExec(&test, argc, argv);
}
#include "tst_TarnwickSitePage.moc"
