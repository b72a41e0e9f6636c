// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/LauncherLoginStep.h"
#include "accounts/ProfileSteps.h"
#include "accounts/XboxSteps.h"

#include "accounts/AccountData.h"
#include "kit/LogCapture.h"
#include "kit/SignInServer.h"

#include <QNetworkProxy>
#include <QSignalSpy>
#include <QTest>

using State = AccountTaskState;

namespace {

// A body that isn't a JSON object gives an empty one, so a bad request fails the comparison that
// follows.
QJsonObject bodyOf(const HttpRequest& request)
{
    return QJsonDocument::fromJson(request.body).object();
}

} // namespace

/// Tests the steps that follow the sign-in at Microsoft.
class tst_ServiceSteps : public QObject
{
    Q_OBJECT

    struct Report
    {
        State state = State::Created; ///< the state if nothing was reported
        QString message;
    };

    // Both are made anew by init(), so answers, recorded requests and proxies of one test don't
    // reach the next. The server is built on the services and is declared after them, so at the
    // end it is destroyed first.
    std::optional<TestServices> m_app;
    std::optional<SignInServer> m_server;

    // The steps keep a pointer to this account for the life of the test object. It therefore comes
    // before them and is only ever assigned to, never replaced.
    AccountData m_account;
    XboxUserStep m_user{&m_account};
    // The second argument is the token that the step fills in. The last one is the name that
    // appears in its messages.
    XboxAuthorizationStep m_authorization{&m_account, &m_account.xboxSecurityToken, "rp://games/", "Mojang"};
    LauncherLoginStep m_login{&m_account};
    EntitlementsStep m_entitlements{&m_account};
    MinecraftProfileStep m_profile{&m_account};
    GetSkinStep m_skin{&m_account};

    // Performs one step and returns its first report. wait() only notices signals that arrive
    // after it is called, so a step must report from the event loop, even if it has nothing to do.
    // A step that stays silent until the wait times out gives the state Created, which no test
    // expects.
    static Report run(AuthStep& step)
    {
        QSignalSpy reports(&step, &AuthStep::finished);
        step.perform();
        if (!reports.wait())
            return {};
        return {reports[0][0].value<State>(), reports[0][1].toString()};
    }

private slots:
    void initTestCase()
    {
        // Otherwise a job would ask the player whether to retry, and wait for ever.
        NetJob::s_openRetryWindow = [](NetJob&) { return nullptr; };
    }

    void init()
    {
        m_app.emplace();
        m_server.emplace(*m_app);
        // The assignment clears what earlier tests left, while the address that the steps hold
        // stays the same.
        m_account = {};
        // The token contains /, + and =, which would be altered if it were escaped as in a URL.
        m_account.msaToken.token = "EwB/4+x==";
        // The old values show later whether a failed step has kept its hands off the account.
        m_account.xboxUserToken.token = "old user";
        m_account.xboxUserToken.extra = {{"uhs", "hash"}};
        m_account.xboxSecurityToken.token = "old security";
        m_account.gameServicesToken.token = "old game";
        m_account.entitlement.ownsMinecraft = true;
        m_account.profile.name = "Old";
        m_account.profile.skin.data = "old skin";
    }

    void signIn()
    {
        // The order matters, as each step needs what earlier ones stored: the user token buys the
        // security token, that one buys the game token, and the last steps use the game token and
        // the address of the skin.
        const QList<AuthStep*> steps = {&m_user, &m_authorization, &m_login, &m_entitlements, &m_profile, &m_skin};
        for (AuthStep* step : steps) {
            const Report report = run(*step);
            QVERIFY2(report.state == State::Working, qPrintable(report.message));
        }

        const HttpRequest user = m_server->lastRequest("/user/authenticate");
        QCOMPARE(user.method, "POST");
        QCOMPARE(user.header("Content-Type"), "application/json");
        QCOMPARE(user.header("Accept"), "application/json");
        QCOMPARE(user.header("x-xbl-contract-version"), "1");
        // The body is compared byte by byte, including its line breaks. The token must appear
        // unchanged after the prefix "d=".
        QCOMPARE(user.body, "\n{\n"
                            "    \"Properties\": {\n"
                            "        \"AuthMethod\": \"RPS\",\n"
                            "        \"SiteName\": \"user.auth.xboxlive.com\",\n"
                            "        \"RpsTicket\": \"d=EwB/4+x==\"\n"
                            "    },\n"
                            "    \"RelyingParty\": \"http://auth.xboxlive.com\",\n"
                            "    \"TokenType\": \"JWT\"\n"
                            "}\n");
        const QJsonObject authorization = bodyOf(m_server->lastRequest("/xsts/authorize"));
        QCOMPARE(authorization["Properties"]["SandboxId"], "RETAIL");
        // "user-secret" comes from the answer to the first step. The "old user" of init() here
        // would mean that the token wasn't passed on.
        QCOMPARE(authorization["Properties"]["UserTokens"], QJsonArray{"user-secret"});
        QCOMPARE(authorization["RelyingParty"], "rp://games/");
        const QJsonObject login = bodyOf(m_server->lastRequest("/launcher/login"));
        // Joins the user hash and the security token, separated by a semicolon.
        QCOMPARE(login, QJsonObject({{"xtoken", "XBL3.0 x=hash;xsts-secret"}, {"platform", "PC_LAUNCHER"}}));
        QCOMPARE(m_server->lastRequest("/entitlements/license").header("Authorization"), "Bearer game-secret");
        QCOMPARE(m_server->lastRequest("/minecraft/profile").header("Authorization"), "Bearer game-secret");

        QCOMPARE(m_account.gameServicesToken.token, "game-secret");
        QVERIFY(m_account.entitlement.canPlayMinecraft);
        QCOMPARE(m_account.profile.name, "Steve");
        // The bytes of the skin are stored as they arrive and aren't checked for being a picture.
        QCOMPARE(m_account.profile.skin.data, "no real picture");
    }

    void tokensStayText()
    {
        // The quote, the backslash and the line break would break a JSON text that is put together
        // without escaping. The "%2" would be taken for a placeholder if QString::arg() were
        // applied to text already filled in.
        const QString odd = "a\",\\\n%2é";
        m_account.msaToken.token = m_account.xboxUserToken.token = m_account.xboxSecurityToken.token = odd;
        m_account.xboxSecurityToken.extra = {{"uhs", "%2"}};
        // The steps run backwards, because each success overwrites the token that the step after
        // it reads. In the usual order the odd tokens would be gone before they were sent.
        run(m_login);
        run(m_authorization);
        run(m_user);
        QCOMPARE(bodyOf(m_server->lastRequest("/user/authenticate")).value("Properties")["RpsTicket"], "d=" + odd);
        QCOMPARE(bodyOf(m_server->lastRequest("/xsts/authorize")).value("Properties")["UserTokens"], QJsonArray{odd});
        QCOMPARE(bodyOf(m_server->lastRequest("/launcher/login"))["xtoken"], "XBL3.0 x=%2;" + odd);
    }

    void failedRequests_data()
    {
        QTest::addColumn<AuthStep*>("step");
        QTest::addColumn<QByteArray>("path");
        QTest::addColumn<int>("status");
        QTest::addColumn<State>("state");
        // These are values of QNetworkReply::NetworkError and not HTTP statuses: 403 is
        // ServiceUnavailableError, 401 InternalServerError and 99 UnknownNetworkError.
        QTest::addColumn<int>("networkError");
        QTest::addColumn<QString>("message");
        const auto row = [](const char* name, AuthStep& step, const QByteArray& path, int status, State state,
                            int networkError, const QString& message) {
            QTest::newRow(name) << &step << path << status << state << networkError << message;
        };
        constexpr int none = 0;
        const QString user = "Xbox user authentication failed: ";
        // A 4xx answer is a decision of the service, so it is a soft failure and no network error
        // is recorded. A 5xx answer counts as a service out of reach, and its error is kept in the
        // account.
        row("user refused", m_user, "/user/authenticate", 400, State::SoftFailure, none, user);
        row("user, no service", m_user, "/user/authenticate", 503, State::ServerUnreachable, 403, user);
        row("user, led astray", m_user, "/user/authenticate", 302, State::ServerUnreachable, 99,
            user + "Refused an unsafe redirect");
        row("authorization refused", m_authorization, "/xsts/authorize", 403, State::SoftFailure, none,
            "Unknown STS error for Mojang services: ");
        row("authorization, no service", m_authorization, "/xsts/authorize", 500, State::ServerUnreachable, 401,
            "Failed to get authorization for Mojang services: ");
        const QString login = "Failed to get Minecraft access token: ";
        row("login refused", m_login, "/launcher/login", 401, State::SoftFailure, none, login);
        row("login, no service", m_login, "/launcher/login", 500, State::ServerUnreachable, 401, login);
        const QString profile = "Minecraft Java profile acquisition failed: ";
        row("profile refused", m_profile, "/minecraft/profile", 401, State::SoftFailure, none, profile);
        row("profile, no service", m_profile, "/minecraft/profile", 500, State::ServerUnreachable, 401, profile);
    }

    void failedRequests()
    {
        QFETCH(AuthStep*, step);
        QFETCH(QByteArray, path);
        QFETCH(int, status);
        QFETCH(QString, message);
        // The target has another scheme, ftp, which must not be followed.
        if (status == 302)
            m_server->on(path, Answer::redirect("ftp://example.org/"));
        else
            m_server->say(path, {{"access_token", "new-secret"}}, status);

        const LogCapture log;
        const Report report = run(*step);
        QTEST(report.state, "state");
        // The message must go on after the fixed beginning, so that the player also learns the
        // reason.
        QVERIFY2(report.message.startsWith(message) && report.message != message, qPrintable(report.message));
        QTEST(m_account.lastNetworkError, "networkError");
        // A refused request keeps the known profile. Only a 404 or an answer that can't be read
        // empties it, as later tests show.
        QCOMPARE(m_account.profile.name, "Old");
        QVERIFY(!log.contains("new-secret"));
    }

    void waitsWhenAskedTo()
    {
        const Answer tooSoon = Answer(429).with("Retry-After", "0");
        const Answer welcome("{\"username\": \"u\", \"access_token\": \"new game\", \"expires_in\": 5}");
        // The welcome is the fourth answer. It is reached only if a 429 doesn't count as one of
        // the three tries. Retry-After is 0 to keep the test quick.
        m_server->answers("/launcher/login", {tooSoon, tooSoon, tooSoon, welcome}); // others get three tries
        QCOMPARE(run(m_login).state, State::Working);
        QCOMPARE(m_account.gameServicesToken.token, "new game");
    }

    void noConnection()
    {
        const QUrl nobody = HttpServer::refusingUrl();
        // With a proxy at an address that refuses connections, each request fails before it
        // reaches a server, whatever its host.
        m_app->network()->setProxy({QNetworkProxy::HttpProxy, nobody.host(), quint16(nobody.port())});
        QCOMPARE(run(m_user).state, State::ServerUnreachable);
        const auto error = m_account.lastNetworkError; // depends on the version of Qt
        QVERIFY(error == QNetworkReply::ConnectionRefusedError || error == QNetworkReply::ProxyConnectionRefusedError);
    }

    void xboxRefusals_data()
    {
        QTest::addColumn<QByteArray>("answer");
        QTest::addColumn<QString>("message");
        // The text is put into the JSON as it stands, so a row can also pass a value in quotes.
        const auto number = [](const char* xErr, const QString& message) {
            QTest::newRow(xErr) << QByteArray("{\"XErr\": ") + xErr + '}' << message;
        };
        const auto link = [](const QString& host, const QString& path) {
            // arg() with two strings fills in both in one pass, and %1 is used twice, as the host
            // and as the visible text of the link.
            return QString("<a href=\"https://%1%2\">%1</a>").arg(host, path);
        };
        number("2148916227", "banned by Xbox");
        number("2148916229", "Login to " + link("account.microsoft.com", "/family/") + " and have your guardian");
        number("2148916233", "This Microsoft account does not have an Xbox Live profile. Buy the game on " +
                                 link("www.minecraft.net", "/en-us/store/minecraft-java-edition") + " first.");
        number("2148916234", "Terms of Service");
        number("2148916235", "not available in your country");
        number("2148916236", "Please login to " + link("login.live.com", "/login.srf") + " to provide");
        number("2148916237", "limit for playtime");
        number("2148916238", "according to " + link("help.minecraft.net", "/hc/en-us/articles/4408968616077") + '.');
        // 2148916233 + 4294967296 = 6443883529, so a code cut to 32 bits would wrongly show the
        // message about the missing Xbox profile.
        number("6443883529", "unrecognized error(s):\n\n6443883529"); // its lower 32 bits are 2148916233
        // A code in quotes isn't accepted as a number and is treated as missing.
        number("\"2148916233\"", "XErr element is missing from Mojang authorization error response.");
        QTest::newRow("no JSON") << QByteArray("no JSON")
                                 << "Cannot parse Mojang authorization error response as JSON: illegal value";
    }

    void xboxRefusals()
    {
        QFETCH(QByteArray, answer);
        QFETCH(QString, message);
        // The reason is in the body of the 401 answer, so the step has to read the body although
        // the request failed.
        m_server->on("/xsts/authorize", Answer(401, answer));
        const Report report = run(m_authorization);
        QCOMPARE(report.state, State::SoftFailure);
        QVERIFY2(report.message.contains(message), qPrintable(report.message));
        QCOMPARE(m_account.lastNetworkError, 0);
    }

    void unusableAnswers()
    {
        for (const char* path : {"/user/authenticate", "/xsts/authorize", "/launcher/login", "/minecraft/profile"})
            m_server->on(path, Answer("{\"expires_in\": 5, \"Token\": \"new\", \"IssueInstant\": \"2020-01-01\","
                                      "\"NotAfter\": \"2100-01-01\"}"));
        QCOMPARE(run(m_user).message, "Xbox user authentication response could not be understood.");
        QCOMPARE(run(m_authorization).message, "Could not parse authorization response for access to Mojang services.");
        QCOMPARE(run(m_login).message, "Failed to parse the Minecraft access token response.");
        const Report profile = run(m_profile);
        QCOMPARE(profile.state, State::SoftFailure);
        QCOMPARE(profile.message, "Minecraft Java profile response could not be parsed");

        QCOMPARE(m_account.xboxUserToken.token, "old user");
        QCOMPARE(m_account.xboxSecurityToken.token, "old security");
        QCOMPARE(m_account.gameServicesToken.token, "old game");
        // The lifetime of 5 seconds was readable, so an end of validity here would show that a
        // half-read token had reached the account.
        QVERIFY(m_account.gameServicesToken.expiresAt.isNull());
        // Unlike the tokens, the profile doesn't survive an answer that can't be read.
        QVERIFY(m_account.profile.name.isEmpty());
    }

    void tokensOfDifferentUsers()
    {
        // The hash in the reply must equal the one that came with the user token. Having no hash
        // to compare with counts as a mismatch too, which the empty map checks.
        for (const QVariantMap& claims : {QVariantMap{{"uhs", "other"}}, QVariantMap{}}) {
            m_account.xboxUserToken.extra = claims;
            const Report report = run(m_authorization);
            QCOMPARE(report.state, State::SoftFailure);
            QCOMPARE(report.message,
                     "Server has changed Mojang authorization user hash in the reply. Something is wrong.");
            QCOMPARE(m_account.xboxSecurityToken.token, "old security");
        }
    }

    /// A player may have no profile and no skin yet.
    void optionalParts()
    {
        // Even a failed request for the entitlements lets the sign-in go on, and the rights known
        // before are kept.
        m_server->say("/entitlements/license", {{"items", QJsonArray()}}, 500);
        QCOMPARE(run(m_entitlements).state, State::Working);
        QVERIFY(m_account.entitlement.ownsMinecraft);
        const QByteArray firstTarget = m_server->requests().first().target;
        run(m_entitlements);
        // A UUID with its hyphens has 36 characters. The second request must carry a different
        // one.
        QCOMPARE(firstTarget.size(), int(strlen("/entitlements/license?requestId=")) + 36);
        QVERIFY(m_server->requests().last().target != firstTarget);

        QCOMPARE(run(m_skin).state, State::Working); // the profile has no address of a skin
        QCOMPARE(m_account.profile.skin.data, "old skin");

        // 404 means that the player has no profile, so the sign-in continues and the old name is
        // cleared, whereas a 401 is a failure that leaves it in place.
        m_server->on("/minecraft/profile", Answer(404));
        const Report report = run(m_profile);
        QCOMPARE(report.state, State::Working);
        QCOMPARE(report.message, "Account has no Minecraft profile.");
        QVERIFY(m_account.profile.name.isEmpty());
    }

    void abortIsFinal()
    {
        const QSignalSpy reports(&m_login, &AuthStep::finished);
        m_login.perform();
        // The abort comes before the event loop has run, so the request can't have been answered
        // yet.
        m_login.abort();
        run(m_entitlements); // the answer to the aborted request would arrive during these two
        run(m_profile);
        // An aborted step reports nothing at all, not even a failure, and its late answer must not
        // change the token.
        QVERIFY(reports.isEmpty());
        QCOMPARE(m_account.gameServicesToken.token, "old game");
    }
};

QTEST_GUILESS_MAIN(tst_ServiceSteps)
#include "tst_ServiceSteps.moc"
