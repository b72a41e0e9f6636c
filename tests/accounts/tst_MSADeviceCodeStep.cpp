// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/AccountData.h"
#include "accounts/MSADeviceCodeStep.h"
#include "kit/LogCapture.h"
#include "kit/SignInServer.h"

#include <QLoggingCategory>
#include <QSignalSpy>
#include <QTest>

namespace {

const QByteArray& codePath = SignInServer::codePath;
const QByteArray& tokenPath = SignInServer::tokenPath;

// A reply without "interval", so the step falls back to polling every 5 seconds. The device code
// contains "secret", which lets the tests search the log for it.
QJsonObject code(int expiresIn)
{
    return {{"device_code", "device/secret"},
            {"user_code", "ABCD"},
            {"verification_uri", "https://example.org/link"},
            {"expires_in", expiresIn}};
}

// OAuth sends its errors with status 400 and a JSON body, even for "authorization_pending", which
// just means that the user has not finished yet.
Answer refusal(const QJsonObject& reply)
{
    return Answer(400, Json::toText(reply));
}

} // namespace

// Checks the sign-in with a device code: the step requests a code, announces it, then polls for
// the token until it gets one, is refused or is aborted. Two timers of the step steer this, one
// for the next poll and one for the expiry of the code. The tests reach into both, so that no case
// has to wait for the real intervals. After init() the step is ready but idle; a test scripts the
// server first and then calls perform().
class tst_MSADeviceCodeStep : public QObject
{
    Q_OBJECT

private slots:
    // Turns on the debug messages of this category, so the searches for "secret" cover them too.
    void initTestCase() { QLoggingCategory::setFilterRules("launcher.auth.credentials.debug=true"); }

    void init()
    {
        m_services = std::make_unique<TestServices>();
        // The space and the plus sign show whether the id is encoded for a form: the plus must be
        // sent as %2B, since a bare one would be read as a space.
        m_services->settings()->set("MSAClientIDOverride", "client id+");
        m_server = std::make_unique<SignInServer>(*m_services);
        m_server->say(codePath, code(900));
        m_account = {};
        m_step = std::make_unique<MSADeviceCodeStep>(&m_account);
        m_codes = std::make_unique<QSignalSpy>(m_step.get(), &MSADeviceCodeStep::authorizeWithBrowser);
        m_ends = std::make_unique<QSignalSpy>(m_step.get(), &MSADeviceCodeStep::finished);
    }

    void cleanup()
    {
        // The step goes first, as it may still have a request running in the network of the
        // services.
        m_step.reset();
        m_server.reset();
        m_services.reset();
    }

    void signsIn()
    {
        const QJsonObject tokens{{"access_token", "secret"},
                                 {"refresh_token", "secret too"},
                                 {"id_token", "secret"},
                                 {"expires_in", 3600},
                                 {"scope", "s"},
                                 {"clientToken", "kept"}};
        const auto reply = Json::toText(tokens);
        // The parser keeps all fields in extra. The step later stores them without the access,
        // refresh and id tokens, as the comparison of token.extra below shows; "clientToken" stays
        // in spite of its name.
        QCOMPARE(parseAuthenticationResponse(reply).extra, tokens.toVariantMap());
        // Four answers that must not end the sign-in: still pending, a web page in place of JSON,
        // too many requests and a server fault. The fifth brings the tokens.
        m_server->answers(tokenPath,
                          {refusal({{"error", "authorization_pending"}, {"error_description", "Wait"}}),
                           Answer("<html>Welcome to our hotel</html>"), Answer(429), Answer(503), Answer(reply)});

        LogCapture log;
        m_step->perform();
        QVERIFY(m_codes->wait());
        QCOMPARE(m_codes->first(), QVariantList({"https://example.org/link", "ABCD", 900}));
        QCOMPARE(expiryTimer()->interval(), 900'000);
        // One round for each of the four answers. The log is cumulative, so the flags say that
        // nothing critical is logged until the 503 in the last round. The interval stays at 5000
        // ms throughout.
        for (const bool logsError : {false, false, false, true}) {
            pollNow();
            QTRY_VERIFY(pollTimer()->isActive());
            QCOMPARE(pollTimer()->interval(), 5000);
            QCOMPARE(!log.texts(QtCriticalMsg).isEmpty(), logsError);
        }
        QCOMPARE(m_server->hits(tokenPath), 4);
        pollNow();
        QVERIFY(m_ends->wait());
        compareEnd(AccountTaskState::Working, "Got MSA token");
        QVERIFY(!log.contains("secret"));

        const auto& token = m_account.msaToken;
        QCOMPARE(m_account.msaClientId, "client id+");
        QCOMPARE(token.token, "secret");
        QCOMPARE(token.refreshToken, "secret too");
        QCOMPARE(token.validity, Validity::Certain);
        QCOMPARE(token.issuedAt.secsTo(token.expiresAt), 3600);
        QCOMPARE(token.extra, QVariantMap({{"expires_in", 3600}, {"scope", "s"}, {"clientToken", "kept"}}));

        const auto codeRequest = m_server->lastRequest(codePath);
        QCOMPARE(codeRequest.method, "POST");
        QCOMPARE(codeRequest.header("Content-Type"), "application/x-www-form-urlencoded");
        QCOMPARE(codeRequest.header("Accept"), "application/json");
        QCOMPARE(codeRequest.body, "client_id=client%20id%2B&scope=XboxLive.SignIn%20XboxLive.offline_access");
        const auto poll = m_server->lastRequest(tokenPath);
        QCOMPARE(poll.header("Content-Type"), "application/x-www-form-urlencoded");
        QCOMPARE(poll.body, "client_id=client%20id%2B"
                            "&grant_type=urn%3Aietf%3Aparams%3Aoauth%3Agrant-type%3Adevice_code"
                            "&device_code=device%2Fsecret");
    }

    void slowsDown()
    {
        // One second, so that the request without an answer soon times out.
        m_services->settings()->set("RequestTimeout", 1);
        m_server->answers(tokenPath, {refusal({{"error", "slow_down"}}), Answer::never()});
        auto reply = code(900);
        reply["interval"] = 7;
        m_server->say(codePath, reply);

        m_step->perform();
        QVERIFY(m_codes->wait());
        QCOMPARE(pollTimer()->interval(), 7000);
        // The interval starts at 7 s. "slow_down" adds 5 s, which makes 12 s, and the poll that
        // times out doubles this to 24 s.
        for (const int interval : {12'000, 24'000}) {
            pollNow();
            QTRY_VERIFY(pollTimer()->isActive());
            QCOMPARE(pollTimer()->interval(), interval);
        }
    }

    void asksForAnotherCodeInTime()
    {
        m_server->on(tokenPath, refusal({{"error", "authorization_pending"}}));
        m_step->perform();
        QVERIFY(m_codes->wait());
        // The next poll would be sent before the code expires, but its answer could arrive too late.
        expiryTimer()->setTimerType(Qt::PreciseTimer);
        expiryTimer()->start(5900);
        m_server->say(codePath, code(3)); // expires before the next poll
        pollNow();
        QVERIFY(m_codes->wait());
        // One poll and then a new code, without a second poll for the old one. The new code lives
        // for 3 s, less than the 5 s to the next poll, yet the step goes on with it.
        QCOMPARE(m_server->hits(tokenPath), 1);
        QVERIFY(pollTimer()->isActive());
        QCOMPARE(expiryTimer()->interval(), 3000);

        m_server->on(codePath, Answer::never());
        pollNow();
        // The third request for a code, after those of perform() and of the first renewal. It
        // stays open, so the step can be observed while it has no valid code.
        QTRY_COMPARE(m_server->hits(codePath), 3);
        QVERIFY(!expiryTimer()->isActive()); // the expiry of the old code no longer ends the sign-in
    }

    void reportsFailures_data()
    {
        QTest::addColumn<QByteArray>("path");
        QTest::addColumn<Answer>("answer");
        QTest::addColumn<AccountTaskState>("state");
        QTest::addColumn<QString>("message");

        using enum AccountTaskState;
        auto incomplete = code(900);
        incomplete.remove("verification_uri");
        const auto accept = [](const QJsonObject& reply) { return Answer(Json::toText(reply)); };
        // The address of the server is filled in by the test, because this function runs before
        // init() has created a server.
        const QString refused = "Device authorization failed: Error transferring %1 - server replied: Scripted";
        const QString missing = "Device authorization failed: required fields missing";
        QTest::newRow("code refused") << codePath << Answer(404) << SessionExpired << refused;
        QTest::newRow("out of order") << codePath << Answer(503) << ServerUnreachable << refused;
        // Announces 999 bytes but closes after the shorter body, so even a complete JSON text
        // counts as a lost connection.
        QTest::newRow("cut off") << codePath << accept(code(900)).announcing(999).thenClose() << ServerUnreachable
                                 << "Device authorization failed: Connection closed";
        // An error that comes with status 200 must still be noticed. The description, if there is
        // one, is preferred to the bare error code.
        QTest::newRow("error") << codePath << accept({{"error", "e"}}) << SessionExpired
                               << "Device authorization failed: e";
        QTest::newRow("description") << codePath << accept({{"error", "e"}, {"error_description", "d"}})
                                     << SessionExpired << "Device authorization failed: d";
        QTest::newRow("no address") << codePath << accept(incomplete) << SessionExpired << missing;
        QTest::newRow("no life") << codePath << accept(code(-1)) << SessionExpired << missing;
        QTest::newRow("declined") << tokenPath << refusal({{"error", "authorization_declined"}}) << SessionExpired
                                  << "Device Access failed: authorization_declined";
    }

    void reportsFailures()
    {
        QFETCH(QByteArray, path);
        QFETCH(Answer, answer);
        QFETCH(AccountTaskState, state);
        QFETCH(QString, message);

        const LogCapture log;
        m_server->on(path, answer);
        // Polls as soon as a code is announced, so the row that fails at the token path does not
        // wait 5 s. In the other rows no code is announced and the slot stays unused.
        connect(m_step.get(), &MSADeviceCodeStep::authorizeWithBrowser, this, [this] { pollNow(); });
        m_step->perform();
        QVERIFY(m_ends->wait());
        // replace() leaves texts without %1 as they are, whereas arg() would print a warning for
        // them.
        compareEnd(state, message.replace("%1", m_server->url(path).toString()));
        // An abort after the end must not emit finished() again.
        m_step->abort();
        QCOMPARE(m_ends->size(), 1);
        QVERIFY(!log.contains("secret"));
    }

    void aborts_data()
    {
        QTest::addColumn<QByteArray>("during");

        QTest::newRow("request for a code") << codePath;
        QTest::newRow("poll") << tokenPath;
        QTest::newRow("pause, when the code runs out") << QByteArray();
    }

    void aborts()
    {
        QFETCH(QByteArray, during);

        m_server->on(during, Answer::never());
        m_step->perform();
        if (during != codePath)
            QVERIFY(m_codes->wait());
        if (during == tokenPath) {
            pollNow();
            // With 5 s left, a poll that merely failed would lead to a request for a new code; the
            // aborted one must not.
            expiryTimer()->start(5000); // the next poll would be too late, so a new code is requested
        }
        if (during.isEmpty()) {
            // Fires on the next turn of the event loop. Running out of time ends the step with the
            // same state and text as abort().
            expiryTimer()->start(0);
            QVERIFY(m_ends->wait());
        } else {
            QTRY_COMPARE(m_server->hits(during), 1);
            m_step->abort();
            // Replies are children of the network manager and may be deleted with a delay, hence
            // the repeated check.
            QTRY_VERIFY(m_services->m_network.findChildren<QNetworkReply*>().isEmpty());
        }
        compareEnd(AccountTaskState::SessionExpired, "Task aborted");
        QCOMPARE(m_account.msaToken.token, "");
    }

private:
    QTimer* pollTimer() const { return m_step->findChild<QTimer*>("pollTimer"); }
    QTimer* expiryTimer() const { return m_step->findChild<QTimer*>("expiryTimer"); }

    // Emits timeout() by name, because the signal is private to QTimer. The timer is stopped
    // first, so that a test which then finds it active knows that the step has started it again.
    void pollNow()
    {
        pollTimer()->stop();
        QMetaObject::invokeMethod(pollTimer(), "timeout");
    }

    // Besides the single report, both timers must be at rest: a running one could poll or end the
    // step once more.
    void compareEnd(AccountTaskState state, const QString& message)
    {
        QCOMPARE(m_ends->size(), 1);
        QCOMPARE(m_ends->first()[0].value<AccountTaskState>(), state);
        QCOMPARE(m_ends->first()[1].toString(), message);
        QVERIFY(!pollTimer()->isActive());
        QVERIFY(!expiryTimer()->isActive());
    }

    std::unique_ptr<TestServices> m_services;
    std::unique_ptr<SignInServer> m_server;
    AccountData m_account;
    std::unique_ptr<MSADeviceCodeStep> m_step;
    std::unique_ptr<QSignalSpy> m_codes;
    std::unique_ptr<QSignalSpy> m_ends;
};

QTEST_GUILESS_MAIN(tst_MSADeviceCodeStep)
#include "tst_MSADeviceCodeStep.moc"
