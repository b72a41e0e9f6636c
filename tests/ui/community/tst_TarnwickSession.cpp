// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickSession.h"

#include "core/BuildConfig.h"
#include "core/Json.h"
#include "core/UnsavedFiles.h"
#include "kit/CommunitySite.h"
#include "kit/HttpServer.h"
#include "kit/MemorySecretStore.h"
#include "kit/TestServices.h"

#include <QCryptographicHash>
#include <QNetworkProxy>
#include <QNetworkReply>
#include <QSignalSpy>
#include <QTest>

namespace {

// Tests how a session links the launcher to a web account, using a local HTTP server and a secret
// store held in memory. A link starts with a request to devicePath, which yields a code and a page
// for the browser; a timer then asks tokenPath until a token comes, which is stored and used to
// read profilePath. The tests replace single answers on the server, lock the store, and fire the
// session's own timers early instead of waiting for them. The server, store and services outlive a
// session, so building a second one on them plays a restart of the launcher.
const QByteArray devicePath = CommunitySite::service + "device";
const QByteArray tokenPath = CommunitySite::service + "token";
const QByteArray profilePath = CommunitySite::service + "profile";
const QString connected = "Discord connected · Tarnwick profile found";

Answer json(const QJsonObject& object, int status = 200)
{
    return Answer(status, Json::toText(object));
}

} // namespace

// Qt Test calls init and cleanup around each test and each data row, so no answer, token or prompt
// count carries over. The helpers are not slots, which keeps them from being run as tests.
class tst_TarnwickSession : public QObject
{
    Q_OBJECT

private slots:
    void init();
    void cleanup();

    void linksThePlayerUntilTheyDisconnect();
    void refusesAnUnsoundCode_data();
    void refusesAnUnsoundCode();
    void asksForTheTokenAtTheServicesPace_data();
    void asksForTheTokenAtTheServicesPace();
    void endsALinkThatCannotSucceed_data();
    void endsALinkThatCannotSucceed();
    void knowsAProfile_data();
    void knowsAProfile();
    void readsTheProfileAgainAfterAFailure();
    void endsWithARefusedToken();
    void takesUpAnOldLinkOnceTheKeyStoreOpens();
    void hasTheKeyStoreOpenedForANewLink();
    void savesANewLinkOnceTheKeyStoreOpens();
    void dropsWhatItAskedWhenThePlayerDisconnects_data();
    void dropsWhatItAskedWhenThePlayerDisconnects();
    void asksForOthers();

private:
    void makeSession();
    void link();
    /// Sends the next request for the token at once.
    void poll() { timer("pollTimer")->start(0); }
    // Finds a timer of the session by its object name. It is looked up on each call because
    // makeSession replaces the session and its timers with it.
    QTimer* timer(const char* name) { return m_session->findChild<QTimer*>(name); }

    // The services hold plain pointers to the server and the store, and the session holds one to
    // the services' network. Declared in this order, the members are destroyed from the session
    // back to the server.
    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<MemorySecretStore> m_secrets;
    std::unique_ptr<TestServices> m_services;
    std::unique_ptr<TarnwickSession> m_session;
    // The store's key for a link depends on the folder given to restore: the SHA-256 of its UTF-8
    // bytes as 64 hex digits, then "/web". It must be the same folder as in makeSession and link.
    const QString m_key = QCryptographicHash::hash("/data/é", QCryptographicHash::Sha256).toHex() + "/web";
};

void tst_TarnwickSession::init()
{
    m_server = std::make_unique<HttpServer>();
    const CommunitySite site(*m_server, BuildConfig.siteBaseURL);
    m_secrets = std::make_unique<MemorySecretStore>();
    m_services = std::make_unique<TestServices>();
    // The store and the server have to be in place before makeSession, whose call to restore
    // already looks for a saved token.
    m_services->m_secrets = m_secrets.get();
    m_services->m_network.m_internet = m_server.get();
    makeSession();
}

void tst_TarnwickSession::cleanup()
{
    // The session goes first because it still points to the network inside the services.
    m_session.reset();
    m_services.reset();
}

void tst_TarnwickSession::makeSession()
{
    m_session = std::make_unique<TarnwickSession>(&m_services->m_network);
    m_session->setFrench(false);
    m_session->restore("/data/é");
}

// Takes the short way to a linked session: the token is put straight into the store and restored,
// without a code or any request for a token. It returns once the profile has been read; a failed
// wait only leaves this helper, not the calling test.
void tst_TarnwickSession::link()
{
    m_secrets->m_items[m_key] = CommunitySite::token;
    m_session->restore("/data/é");
    QTRY_COMPARE(m_session->status(), connected);
}

void tst_TarnwickSession::linksThePlayerUntilTheyDisconnect()
{
    // The spies must exist before start, as they record only signals sent after their creation.
    QSignalSpy pages(m_session.get(), &TarnwickSession::browserRequested);
    QSignalSpy credentials(m_session.get(), &TarnwickSession::credentialsChanged);
    m_session->start();
    QVERIFY(m_session->busy());
    m_session->start(); // does not start a second request
    QTRY_COMPARE(pages.size(), 1);
    QCOMPARE(pages[0][0].toUrl(), QUrl("https://tarnwick.test/launcher/connect?code=7A12B0E1AA"));
    QCOMPARE(m_session->status(), "Confirm in your browser · code 7A12B0E1AA");
    QCOMPARE(m_session->confirmationPage(), QUrl("https://tarnwick.test/launcher/connect?code=7A12B0E1AA"));
    QCOMPARE(m_server->hits(devicePath), 1);
    const HttpRequest question = m_server->lastRequest(devicePath);
    QCOMPARE(question.method, "POST");
    QCOMPARE(question.body, R"({"client_id":"tarnwick-launcher"})");
    QCOMPARE(question.header("Accept"), "application/json");
    QCOMPARE(question.header("Content-Type"), "application/json");

    poll();
    // poll() sets the interval to 0, so seeing 5000 again proves that the answer was handled and
    // the timer set anew. This first answer leaves the link pending; the next one brings the
    // token.
    QTRY_COMPARE(timer("pollTimer")->interval(), 5000);
    QVERIFY(!m_session->linked());
    poll();
    QTRY_COMPARE(m_session->status(), connected);
    QCOMPARE(m_server->lastRequest(tokenPath).body, R"({"device_code":")" + QByteArray(64, 'd') + "\"}");
    // No token exists yet at this step, so the device code in the body is all that identifies the
    // request.
    QCOMPARE(m_server->lastRequest(tokenPath).header("Authorization"), "");
    QCOMPARE(credentials.size(), 1);
    QVERIFY(m_session->confirmationPage().isEmpty());
    QVERIFY(!m_session->busy());
    QCOMPARE(m_session->profile(), CommunitySite::profile());
    QCOMPARE(m_secrets->m_items, (QHash<QString, QString>{{m_key, CommunitySite::token}}));

    makeSession(); // as after a restart
    // The token in the store is enough to count as linked at once; the profile is awaited only
    // afterwards.
    QVERIFY(m_session->linked());
    QTRY_COMPARE(m_session->status(), connected);

    m_session->disconnectAccount();
    // These checks do not wait: the link is gone locally before the server has heard of it. The
    // request to revoke, awaited at the end, must still carry the token that the session and the
    // store have dropped.
    QVERIFY(!m_session->linked() && !m_session->busy());
    QVERIFY(m_session->profile().isEmpty());
    QCOMPARE(m_session->status(), "Discord disconnected from the launcher.");
    QVERIFY(m_secrets->m_items.isEmpty());
    QTRY_COMPARE(m_server->lastRequest(CommunitySite::service + "revoke").header("Authorization"),
                 "Bearer " + CommunitySite::token);
}

// Each row spoils one field of an otherwise sound answer, so a refusal can be traced to that field
// alone.
void tst_TarnwickSession::refusesAnUnsoundCode_data()
{
    QTest::addColumn<QString>("field");
    QTest::addColumn<QString>("value");
    QTest::newRow("code of the device") << "device_code" << QString(64, 'D');
    QTest::newRow("small letters") << "user_code"
                                   << "7a12b0e1aa";
    QTest::newRow("long code") << "user_code"
                               << "7A12B0E1AA0";
    const auto page = [](const char* name, const QString& address) {
        QTest::newRow(name) << "verification_uri_complete" << address;
    };
    page("another host", "https://evil.test/launcher/connect?code=7A12B0E1AA");
    // 443 is the default port of https, so this address leads to the same place as the sound one.
    // It is refused all the same: the address has to match as written, not merely in effect.
    page("port", "https://tarnwick.test:443/launcher/connect?code=7A12B0E1AA");
    page("not encrypted", "http://tarnwick.test/launcher/connect?code=7A12B0E1AA");
    page("user", "https://a@tarnwick.test/launcher/connect?code=7A12B0E1AA");
    page("fragment", "https://tarnwick.test/launcher/connect?code=7A12B0E1AA#a");
    page("another path", "https://tarnwick.test/launcher/connect/?code=7A12B0E1AA");
    // The page is sound in itself but carries another code than user_code, so the player would
    // confirm something other than what the launcher shows.
    page("another code", "https://tarnwick.test/launcher/connect?code=7A12B0E1AB");
}

void tst_TarnwickSession::refusesAnUnsoundCode()
{
    QFETCH(QString, field);
    QFETCH(QString, value);
    QJsonObject answer{{"device_code", QString(64, 'd')},
                       {"user_code", "7A12B0E1AA"},
                       {"verification_uri_complete", "https://tarnwick.test/launcher/connect?code=7A12B0E1AA"}};
    answer[field] = value;
    m_server->on(devicePath, json(answer));
    QSignalSpy pages(m_session.get(), &TarnwickSession::browserRequested);
    m_session->start();
    QTRY_COMPARE(m_session->status(), "Sign-in unavailable. Please retry.");
    QVERIFY(!m_session->busy());
    QVERIFY(pages.isEmpty());
    QVERIFY(!timer("pollTimer")->isActive());
}

void tst_TarnwickSession::asksForTheTokenAtTheServicesPace_data()
{
    QTest::addColumn<QList<int>>("answers"); // HTTP statuses; 0 means "slow_down"
    QTest::addColumn<QList<int>>("pauses");
    // The pace begins at 5000 ms and each "slow_down" adds 5000, up to 30000: the fifth answer
    // reaches that limit and the sixth stays there.
    QTest::newRow("slower") << QList{0, 0, 0, 0, 0, 0} << QList{10000, 15000, 20000, 25000, 30000, 30000};
    // A failure waits for the larger of the pace and 10000 ms but leaves the pace alone. So 503
    // and 429 give 10000 and the pending answer after them 5000; two "slow_down" raise the pace to
    // 15000, which then holds for the 500 and the last pending answer.
    QTest::newRow("troubled") << QList{503, 429, 200, 0, 0, 500, 200}
                              << QList{10000, 10000, 5000, 10000, 15000, 15000, 15000};
}

void tst_TarnwickSession::asksForTheTokenAtTheServicesPace()
{
    QFETCH(QList<int>, answers);
    QFETCH(QList<int>, pauses);
    m_session->start();
    QTRY_VERIFY(timer("pollTimer")->isActive());
    for (qsizetype i = 0; i < answers.size(); ++i) {
        const int status = answers[i];
        m_server->on(tokenPath, status == 0     ? json({{"error", "slow_down"}}, 400)
                                : status == 200 ? json({{"error", "authorization_pending"}})
                                                : Answer(status));
        poll();
        // Equal pauses in a row can still be told apart, since poll() puts the interval to 0 in
        // between.
        QTRY_COMPARE(timer("pollTimer")->interval(), pauses[i]);
    }

    // There is no network.
    m_services->m_network.setProxy({QNetworkProxy::HttpProxy, "127.0.0.1", quint16(HttpServer::refusingUrl().port())});
    poll();
    // A refused connection counts as a failure like a 503: 30000 stays 30000 after the first row,
    // and 15000 stays 15000 after the second.
    QTRY_COMPARE(timer("pollTimer")->interval(), std::max(pauses.last(), 10000));
    m_services->m_network.setProxy(QNetworkProxy::NoProxy);
    m_server->forget(tokenPath);
    for (int question = 0; question < 2; ++question) {
        poll();
        // After poll() the interval stays 0 until the answer is handled. The second condition
        // covers the answer that brings the token, after which the timer need not be set again.
        QTRY_VERIFY(timer("pollTimer")->interval() > 0 || m_session->linked());
    }
    QTRY_COMPARE(m_session->status(), connected);
}

void tst_TarnwickSession::endsALinkThatCannotSucceed_data()
{
    QTest::addColumn<int>("status");
    QTest::addColumn<QString>("field");
    QTest::addColumn<QString>("value");
    QTest::addColumn<QString>("text");
    const QString interrupted = "Sign-in expired or interrupted. Please retry.";
    QTest::newRow("denied") << 400 << "error"
                            << "access_denied"
                            << "Sign-in cancelled in the browser.";
    QTest::newRow("other reason") << 400 << "error"
                                  << "expired_token" << interrupted;
    QTest::newRow("no reason") << 302 << "a"
                               << "b" << interrupted;
    QTest::newRow("unsound token") << 200 << "access_token" << QString(64, 'A') << interrupted;
    // Status 0 is no HTTP status: it tells the test to let the time for the link run out before
    // any token is asked for.
    QTest::newRow("too late") << 0 << ""
                              << ""
                              << "Sign-in expired. Please retry.";
}

void tst_TarnwickSession::endsALinkThatCannotSucceed()
{
    QFETCH(int, status);
    QFETCH(QString, field);
    QFETCH(QString, value);
    QFETCH(QString, text);
    m_session->start();
    QTRY_VERIFY(timer("pollTimer")->isActive());
    QCOMPARE(timer("linkTimer")->interval(), 600001);
    // Firing the link timer early plays a player who never confirms. The poll that follows must
    // then send nothing, which is why 0 hits are expected below.
    if (status == 0) {
        timer("linkTimer")->start(0);
        QTRY_VERIFY(!timer("linkTimer")->isActive());
    }
    m_server->on(tokenPath, json({{field, value}}, status));
    poll();
    QTRY_COMPARE(m_session->status(), text);
    QVERIFY(!m_session->busy() && !m_session->linked());
    QVERIFY(!timer("pollTimer")->isActive());
    QCOMPARE(m_server->hits(tokenPath), status == 0 ? 0 : 1);

    m_session->start(); // the next attempt succeeds
    QTRY_VERIFY(timer("pollTimer")->isActive());
}

void tst_TarnwickSession::knowsAProfile_data()
{
    QTest::addColumn<QByteArray>("profile");
    QTest::addColumn<bool>("isValid");
    const auto row = [](const char* name, const QByteArray& profile, bool isValid) {
        QTest::newRow(name) << profile << isValid;
    };
    // The status of the access need not be "granted" for a profile to be sound; the rows below
    // show that it must be in small letters and sit in an object.
    row("sound", R"({"version": 1, "user": {"display_name": "a"}, "access": {"status": "guild_required"}})", true);
    row("version", R"({"version": 2, "user": {"display_name": "a"}, "access": {"status": "granted"}})", false);
    row("name", R"({"version": 1, "user": {"display_name": ""}, "access": {"status": "granted"}})", false);
    row("capital", R"({"version": 1, "user": {"display_name": "a"}, "access": {"status": "Granted"}})", false);
    row("no access", R"({"version": 1, "user": {"display_name": "a"}, "access": "granted"})", false);
}

void tst_TarnwickSession::knowsAProfile()
{
    QFETCH(QByteArray, profile);
    QFETCH(bool, isValid);
    QCOMPARE(TarnwickSession::validProfile(QJsonDocument::fromJson(profile).object()), isValid);
}

void tst_TarnwickSession::readsTheProfileAgainAfterAFailure()
{
    link();
    // JSON allows leading spaces, so the profile in this answer is sound and only its size, over 2
    // MiB, can make it fail.
    const QByteArray tooLarge = QByteArray(2 * 1024 * 1024, ' ') + Json::toText(CommunitySite::profile());
    for (const Answer& answer :
         {Answer(500), json({{"version", 1}}), Answer(tooLarge), Answer::redirect("/api/launcher/v1/residents")}) {
        m_server->on(profilePath, answer);
        m_session->refresh();
        QTRY_COMPARE(m_session->status(), "Access not verified. Refresh to retry.");
        // None of these failures says that the token is bad, so the link is kept for a later
        // refresh, while the old profile is dropped instead of being shown as current.
        QVERIFY(m_session->linked());
        QVERIFY(m_session->profile().isEmpty());
    }
    // The last answer redirected to this address; no hit means that the redirect was not followed.
    QCOMPARE(m_server->hits(CommunitySite::service + "residents"), 0);
    m_server->forget(profilePath);
    m_session->refresh();
    QTRY_COMPARE(m_session->status(), connected);
}

void tst_TarnwickSession::endsWithARefusedToken()
{
    link();
    m_server->on(profilePath, Answer(403));
    m_session->refresh();
    // Unlike the failures in the test above, a 403 is about the token itself, so the link ends and
    // the token is removed from the store too.
    QTRY_COMPARE(m_session->status(), "Reconnect Discord.");
    QVERIFY(!m_session->linked() && !m_session->busy());
    QVERIFY(m_secrets->m_items.isEmpty());
}

void tst_TarnwickSession::takesUpAnOldLinkOnceTheKeyStoreOpens()
{
    m_secrets->m_items[m_key] = CommunitySite::token;
    m_secrets->m_unavailable = true;
    makeSession();
    QVERIFY(!m_session->linked());
    QCOMPARE(m_session->status(), "");

    // Restoring must not bother the player with a prompt; that is left to start(), which the
    // player asked for.
    QCOMPARE(m_secrets->m_prompts, 0);

    // The player starts linking again without unlocking the store, and then cancels.
    m_session->start();
    QVERIFY(m_session->busy());
    // A refused prompt does not stop the player: the session goes on to ask for a new code, which
    // makes the one hit on devicePath counted below.
    QTRY_VERIFY(timer("pollTimer")->isActive());
    QCOMPARE(m_secrets->m_prompts, 1);
    m_session->disconnectAccount();
    // The session never got to read this token, so cancelling the new attempt must not remove the
    // old link.
    QCOMPARE(m_secrets->m_items[m_key], CommunitySite::token);

    m_secrets->m_playerAgrees = true;
    m_session->start();
    QTRY_COMPARE(m_session->status(), connected);
    QCOMPARE(m_secrets->m_prompts, 2);
    // Still the one request from the cancelled attempt: with the store open, start() takes up the
    // old token and asks for no new code.
    QCOMPARE(m_server->hits(devicePath), 1);

    // Something else may have unlocked the store.
    m_secrets->m_unavailable = true;
    makeSession();
    // The session is not called here; it has to notice by itself that the store was opened, and no
    // second start is needed.
    m_secrets->unlock(this, [] {});
    QTRY_COMPARE(m_session->status(), connected);
    QCOMPARE(m_server->hits(devicePath), 1);
}

void tst_TarnwickSession::hasTheKeyStoreOpenedForANewLink()
{
    m_secrets->m_unavailable = true; // locked after the start, when the store contained no link
    m_secrets->m_playerAgrees = true;
    m_session->start();
    QTRY_VERIFY(timer("pollTimer")->isActive());
    // Even with no earlier link known, start() prompts, so that the store is open when there is a
    // token to save. Finding it empty, the session goes on to a new code.
    QCOMPARE(m_secrets->m_prompts, 1);
}

void tst_TarnwickSession::savesANewLinkOnceTheKeyStoreOpens()
{
    m_secrets->m_items[m_key] = QString(64, 'b'); // the token of an earlier link
    m_secrets->m_unavailable = true;
    makeSession();
    m_session->start();
    QTRY_VERIFY(timer("pollTimer")->isActive());
    m_server->on(tokenPath, json({{"access_token", QString(CommunitySite::token)}}));
    poll();
    // A locked store does not hold up the link; only saving the token has to wait.
    QTRY_COMPARE(m_session->status(), connected);

    m_session.reset(); // as when the window is closed while a game runs
    // The unsaved token belongs to the services by now, not to the session. A retry while the
    // store is locked must neither write it nor give it up, as the two checks of the stored value
    // show.
    m_services->unsavedFiles()->retry();
    m_secrets->m_unavailable = false;
    QCOMPARE(m_secrets->m_items[m_key], QString(64, 'b'));
    m_services->unsavedFiles()->retry();
    QCOMPARE(m_secrets->m_items[m_key], CommunitySite::token);

    // Removing a link is also saved once the store is unlocked.
    makeSession();
    // Locked only after makeSession, so that the session has read the token and has a link to
    // remove.
    m_secrets->m_unavailable = true;
    m_session->disconnectAccount();
    m_secrets->m_unavailable = false;
    m_services->unsavedFiles()->retry();
    QVERIFY(m_secrets->m_items.isEmpty());
}

void tst_TarnwickSession::dropsWhatItAskedWhenThePlayerDisconnects_data()
{
    QTest::addColumn<QByteArray>("path");
    for (const QByteArray& path : {devicePath, tokenPath, profilePath})
        QTest::newRow(path) << path;
}

void tst_TarnwickSession::dropsWhatItAskedWhenThePlayerDisconnects()
{
    QFETCH(QByteArray, path);
    // Must come before the request is made, so that the answer is still outstanding when the
    // player disconnects.
    m_server->holdBack(path);
    if (path == profilePath) {
        m_secrets->m_items[m_key] = CommunitySite::token;
        // The session from init found an empty store and asked for no profile, so this new one
        // makes the single hit expected below.
        makeSession();
    } else {
        m_session->start();
    }
    if (path == tokenPath) {
        QTRY_VERIFY(timer("pollTimer")->isActive());
        poll();
    }
    QTRY_COMPARE(m_server->hits(path), 1);

    QSignalSpy changes(m_session.get(), &TarnwickSession::changed);
    m_session->disconnectAccount();
    QCOMPARE(changes.size(), 1);
    QVERIFY(!timer("pollTimer")->isActive());
    // The new attempt begins before the old answer is released, so a late answer meets a busy
    // session and must not be taken for its own.
    m_session->start();
    m_server->release();
    QTRY_COMPARE(m_session->status(), "Confirm in your browser · code 7A12B0E1AA");
    // Only the row for the profile had a token to revoke; in the other two the player disconnected
    // before one was received.
    QCOMPARE(m_server->hits(CommunitySite::service + "revoke"), path == profilePath ? 1 : 0);
}

void tst_TarnwickSession::asksForOthers()
{
    const QString post = "0AB45678-1234-1234-1234-1234567890ab";
    const std::unique_ptr<QNetworkReply> publicFeed(m_session->feed("article", true));
    // Without a link these return null instead of a reply that fails, so callers have to check.
    // The public feed alone is available.
    QVERIFY(!m_session->photo(post) && !m_session->mapTicket() && !m_session->residents());
    link();
    // Both forms could slip through a loose check: QUuid also reads an id in braces, and "$" in a
    // regular expression also matches before a final line break.
    QVERIFY(!m_session->photo('{' + post + '}'));
    QVERIFY(!m_session->photo(post + "\n"));

    // The order must match targets below, as the two lists are compared by index. The replies
    // belong to the caller, hence qDeleteAll at the end.
    const std::vector<QNetworkReply*> sent{m_session->feed("Article", false), m_session->photo(post),
                                           m_session->mapTicket(), m_session->residents()};
    const QByteArrayList targets{"feed?kind=Article&lang=en", "posts/" + post.toLatin1() + "/photo", "map/ticket",
                                 "residents"};
    for (qsizetype i = 0; i < targets.size(); ++i) {
        const QByteArray path = CommunitySite::service + targets[i];
        QTRY_COMPARE(m_server->hits(path), 1);
        QCOMPARE(m_server->lastRequest(path).header("Authorization"), "Bearer " + CommunitySite::token);
        QCOMPARE(m_server->lastRequest(path).method, targets[i] == "map/ticket" ? "POST" : "GET");
    }
    // The public feed is asked for in French, newest first and without the token, although the
    // session is set to English and is linked by now.
    const QByteArray feed = CommunitySite::service + "feed?kind=article&lang=fr&sort=recent";
    QCOMPARE(m_server->lastRequest(feed).header("Authorization"), "");
    QCOMPARE(m_server->hits(feed), 1);
    qDeleteAll(sent);
}

// The session only signals which page to open and shows nothing itself, so an application without
// a GUI is enough.
QTEST_GUILESS_MAIN(tst_TarnwickSession)
#include "tst_TarnwickSession.moc"
