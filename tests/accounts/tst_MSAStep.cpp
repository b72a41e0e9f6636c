// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/MSAStep.h"

#include "accounts/AccountData.h"
#include "kit/LogCapture.h"
#include "kit/SignInServer.h"

#include <QSignalSpy>
#include <QTcpSocket>
#include <QTest>
#include <QUrlQuery>

namespace {

const QByteArray& tokenPath = SignInServer::tokenPath;
const QString mountedProgram = "/tmp/.mount_abc/usr/bin/launcher";

// The content type matters: the step takes an answer marked text/html for the log-in page of a
// network.
Answer jsonAnswer(const QByteArray& body, int status = 200)
{
    return Answer(status, body).with("Content-Type", "application/json; charset=utf-8");
}

} // namespace

// Checks MSAStep in its two modes: silent renewal with a refresh token, and sign-in through the
// browser. In the second the step announces a page, which start() keeps in m_page; redirect()
// builds the browser's answer from its "redirect_uri" and "state", and the step then exchanges the
// code for tokens at the server. The answer arrives through handleOAuthReply() or through a local
// port. A step that has ended is gone from m_step, so a test must call start() again before it
// uses another.
class tst_MSAStep : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_services = std::make_unique<TestServices>();
        m_server = std::make_unique<SignInServer>(*m_services);
        m_account = {};
        m_account.internalId = "internal";
        // Equal to the id that the services offer, since a silent renewal with a different one is
        // refused.
        m_account.msaClientId = "client-id";
        m_account.msaToken.refreshToken = "old-secret";
        m_account.profile.name = "Steve";
    }

    void cleanup()
    {
        m_step.reset();
        m_server.reset();
        m_services.reset();
    }

    void signsInThroughALink()
    {
        const LogCapture log;
        m_server->on(tokenPath, jsonAnswer("{\"access_token\":\"new-secret\",\"refresh_token\":\"refresh-secret\","
                                           "\"id_token\":\"id-secret\",\"expires_in\":3600,\"foci\":\"1\"}"));
        // Signing in anew drops the old profile and refresh token as soon as the page is
        // announced, but keeps the internal id.
        startInBrowser();
        QCOMPARE(m_account.internalId, "internal");
        QCOMPARE(m_account.profile.name, "");
        QCOMPARE(m_account.msaToken.refreshToken, "");
        QCOMPARE(m_page.path(), "/consumers/oauth2/v2.0/authorize");
        QCOMPARE(pageItem("prompt"), "select_account");
        QCOMPARE(pageItem("client_id"), "client-id");
        QCOMPARE(pageItem("redirect_uri"), "tarnwick-launcher://oauth/microsoft");
        QCOMPARE(pageItem("scope"), "XboxLive.SignIn XboxLive.offline_access");
        QCOMPARE(pageItem("code_challenge_method"), "S256");

        // Full of characters that have a meaning in addresses and forms. The "%2B" in it must
        // arrive as these three characters: it travels as "%252B", and decoding it twice would
        // make it a plus sign.
        const QByteArray code = "M.C5!*$-a/b+c%d&e=f g%2B-secret";
        m_services->handleOAuthReply(redirect("code=1", "old")); // from a page of an earlier sign-in
        const auto answer = redirect("code=" + code.toPercentEncoding());
        QVERIFY(m_services->handleOAuthReply(answer));
        // An unrelated request in the same network manager. It has to outlive the sign-in, so the
        // step may not abort requests that are not its own.
        m_server->on("/other", Answer::never());
        const auto* const other = m_services->m_network.get(QNetworkRequest(m_server->url("/other")));
        QVERIFY(m_services->handleOAuthReply(answer)); // the browser has reloaded the page
        QVERIFY(m_ends->wait());
        QVERIFY(other->isRunning());
        compareEnd(AccountTaskState::Working, "Got MSA token");
        QCOMPARE(sentItem("code"), code);
        QCOMPARE(sentItem("prompt"), "select_account");
        QCOMPARE(sentItem("redirect_uri"), "tarnwick-launcher://oauth/microsoft");

        const auto& token = m_account.msaToken;
        QCOMPARE(m_account.msaClientId, "client-id");
        QCOMPARE(token.token, "new-secret");
        QCOMPARE(token.refreshToken, "refresh-secret");
        QCOMPARE(token.validity, Validity::Certain);
        // secsTo() counts whole seconds, so a difference of 3599 or 3601 is accepted as well.
        QVERIFY(qAbs(token.issuedAt.secsTo(token.expiresAt) - 3600) <= 1);
        QCOMPARE(token.extra.value("foci"), "1");
        QVERIFY(!log.contains("secret"));
    }

    void signsInThroughAPortOfThisMachine()
    {
        startInBrowser(mountedProgram);
        const QUrl address(pageItem("redirect_uri"));
        QCOMPARE(address.host(), "127.0.0.1");
        QTcpSocket stranger; // a connection to another address of this machine
        stranger.connectToHost("127.0.0.2", address.port());
        QVERIFY(!stranger.waitForConnected());

        QVERIFY(browse(redirect("code=1")).contains("Login Successful, redirecting..."));
        // browse() runs the event loop, so the step may have ended in the meantime. wait() alone
        // would then wait in vain for a second signal.
        QVERIFY(!m_ends->isEmpty() || m_ends->wait());
        compareEnd(AccountTaskState::Working, "Got MSA token");
        QCOMPARE(sentItem("redirect_uri"), address.toString().toUtf8());
    }

    void tellsWhyTheBrowserSignInWasRefused_data()
    {
        QTest::addColumn<QString>("program");
        QTest::newRow("link") << "/usr/bin/launcher";
        QTest::newRow("port") << mountedProgram;
    }
    void tellsWhyTheBrowserSignInWasRefused()
    {
        QFETCH(QString, program);
        startInBrowser(program);
        // Spaces come both as "+" and as "%20", quotes as "%22" and the percent sign as "%25"; the
        // message must show them all decoded.
        const QByteArray query = "error=access_denied&error_description=You+said%20%22no%22,+100%25";
        const auto bring = [&](const QUrl& answer) {
            if (program == mountedProgram)
                QVERIFY(browse(answer).contains("The sign-in has failed."));
            else
                m_services->handleOAuthReply(answer);
        };

        // With a wrong state the page in the browser tells of a failure, but the step goes on
        // waiting. Otherwise any page that knows the address could end the sign-in.
        bring(redirect(query, "guessed"));
        QVERIFY(m_ends->isEmpty());

        bring(redirect(query));
        compareEnd(AccountTaskState::SessionExpired, "You said \"no\", 100%");
        QCOMPARE(m_server->hits(tokenPath), 0);
    }

    void renewsSilently()
    {
        // Has to come back unchanged from the form, like the code of the browser sign-in.
        m_account.msaToken.refreshToken = "M.C5!*$-a/b+c%d&e=f g%2B";
        start(true);
        QVERIFY(m_ends->wait());
        compareEnd(AccountTaskState::Working, "Got MSA token");
        QCOMPARE(sentItem("refresh_token"), "M.C5!*$-a/b+c%d&e=f g%2B");
        QVERIFY(!m_server->lastRequest(tokenPath).body.contains("prompt"));
        QVERIFY(!m_server->lastRequest(tokenPath).body.contains("client_secret"));
        // The server was given no answer here, so these are the tokens it hands out by itself.
        QCOMPARE(m_account.msaToken.token, "msa-secret");
        QCOMPARE(m_account.msaToken.refreshToken, "refresh-secret");
        QCOMPARE(m_account.profile.name, "Steve");
    }

    void endsOnceWithoutAToken_data()
    {
        QTest::addColumn<Answer>("answer");
        QTest::addColumn<AccountTaskState>("silentState");
        QTest::addColumn<QString>("description"); // added to the general message if it begins with a line break

        using State = AccountTaskState;
        // Used with status 400 and with 503. With 400 its description becomes the whole message;
        // with 503 the body is ignored and the network error is shown. The extra field checks that
        // the reply does not reach the log.
        const QByteArray refusal =
            "{\"error\":\"invalid_grant\",\"error_description\":\"Ask again\",\"x_token\":\"secret\"}";
        QTest::newRow("refused") << jsonAnswer(refusal, 400) << State::SessionExpired << "Ask again";
        QTest::newRow("too many") << jsonAnswer("{}", 429) << State::SoftFailure << "";
        QTest::newRow("server fault") << jsonAnswer(refusal, 503) << State::ServerUnreachable
                                      << "\nError transferring %1 - server replied: Scripted";
        QTest::newRow("no answer") << Answer::never() << State::ServerUnreachable
                                   << "\n127.0.0.1 did not answer in time.";
        QTest::newRow("cut off") << Answer(200, "{").announcing(9).thenClose() << State::ServerUnreachable
                                 << "\nConnection closed";
        QTest::newRow("empty") << jsonAnswer("") << State::SoftFailure << "";
        QTest::newRow("half") << jsonAnswer("{\"access_token\":\"secret") << State::SoftFailure << "";
        QTest::newRow("no token") << jsonAnswer("{\"refresh_token\":\"secret\"}") << State::SoftFailure << "";
    }
    void endsOnceWithoutAToken()
    {
        QFETCH(Answer, answer);
        QFETCH(AccountTaskState, silentState);
        QFETCH(QString, description);
        description.replace("%1", m_server->url(tokenPath).toString());
        // "Ask again" replaces the general message, while "\nConnection closed" is added to it,
        // giving "Failed to refresh token.\nConnection closed". An empty description leaves the
        // general message alone.
        const auto message = [&](const QString& general) {
            return description.isEmpty() || description.startsWith('\n') ? general + description : description;
        };
        const LogCapture log;
        m_services->settings()->set("RequestTimeout", 1);
        m_server->on(tokenPath, answer);

        start(true);
        QVERIFY(m_ends->wait());
        compareEnd(silentState, message("Failed to refresh token."));
        // The account keeps a network error exactly in the rows where the server counts as
        // unreachable. The old refresh token survives in every row, so the renewal can be tried
        // again.
        QCOMPARE(m_account.lastNetworkError != 0, silentState == AccountTaskState::ServerUnreachable);
        QCOMPARE(m_account.msaToken.refreshToken, "old-secret");

        startInBrowser();
        m_services->handleOAuthReply(redirect("code=1"));
        QVERIFY(m_ends->wait());
        // In the browser mode the same answers all lead to SessionExpired, whatever the silent
        // state was, because there is no earlier sign-in to fall back on.
        compareEnd(AccountTaskState::SessionExpired, message("Microsoft user authentication failed."));
        QVERIFY(!log.contains("secret"));
    }

    void takesNoAnswerFromALoginPage_data()
    {
        QTest::addColumn<Answer>("answer");
        QTest::addColumn<QString>("reason");
        // An address without a scheme keeps that of the request but changes the host. The step
        // must not follow it: status 307 would repeat the form, with its refresh token or code, at
        // the other host.
        QTest::newRow("redirect") << Answer::redirect("//localhost/login", 307) << "\n127.0.0.1 leads on to localhost.";
        QTest::newRow("page") << Answer("<html>").with("Content-Type", "text/html; charset=utf-8")
                              << "\n127.0.0.1 answers with a web page. This network may need a log-in.";
    }
    void takesNoAnswerFromALoginPage()
    {
        QFETCH(Answer, answer);
        QFETCH(QString, reason);
        m_server->on(tokenPath, answer);
        start(true);
        QVERIFY(m_ends->wait());
        compareEnd(AccountTaskState::ServerUnreachable, "Failed to refresh token." + reason);
        QVERIFY(m_account.lastNetworkError != 0);

        startInBrowser();
        m_services->handleOAuthReply(redirect("code=1"));
        QVERIFY(m_ends->wait());
        // Unlike in endsOnceWithoutAToken(), the browser mode reports ServerUnreachable here too:
        // the answer did not come from the sign-in service.
        compareEnd(AccountTaskState::ServerUnreachable, "Microsoft user authentication failed." + reason);
    }

    void asksForANewSignIn()
    {
        m_account.msaToken.refreshToken.clear();
        start(true);
        // No wait is needed, as the step ends within perform() without asking the server.
        compareEnd(AccountTaskState::ClientIdChanged, "Microsoft user authentication failed - refresh token is empty.");
        // Differs in case alone, which is enough to count as changed. The refresh token is still
        // empty, so the message also shows that the client is compared first.
        m_account.msaClientId = "Client-ID";
        start(true);
        compareEnd(AccountTaskState::ClientIdChanged,
                   "Microsoft user authentication failed - client identification has changed.");
        QVERIFY(m_server->requests().isEmpty());
    }

    void staysSilentOnceAborted()
    {
        m_server->on(tokenPath, Answer::never());
        startInBrowser();
        m_services->handleOAuthReply(redirect("code=1"));
        QTRY_COMPARE(m_server->hits(tokenPath), 1);
        m_step->abort();
        // The abort must also take away the request for the token, which the server would leave
        // open.
        QTRY_VERIFY(m_services->m_network.findChildren<QNetworkReply*>().isEmpty());

        // Now the abort comes while the step still waits for the browser. Neither a code nor an
        // error that arrives later may start a request or end the step.
        startInBrowser();
        m_step->abort();
        m_services->handleOAuthReply(redirect("code=1"));
        m_services->handleOAuthReply(redirect("error=late"));
        QVERIFY(m_services->m_network.findChildren<QNetworkReply*>().isEmpty());
        QVERIFY(m_ends->isEmpty());
    }

private:
    void start(bool silent, const QString& program = "/usr/bin/launcher")
    {
        m_step = std::make_unique<MSAStep>(&m_account, silent, program);
        // Connected before perform(), which may already end the step, and before the slot below,
        // which gives the step away.
        m_ends = std::make_unique<QSignalSpy>(m_step.get(), &MSAStep::finished);
        // finished() is emitted by the step itself, so deleting it here directly would pull it
        // away under its own code. release() keeps m_step from deleting it a second time.
        connect(m_step.get(), &MSAStep::finished, this, [this] { m_step.release()->deleteLater(); }); // like AuthFlow
        connect(m_step.get(), &MSAStep::authorizeWithBrowser, this, [this](const QUrl& url) { m_page = url; });
        m_step->perform();
    }
    void startInBrowser(const QString& program = "/usr/bin/launcher")
    {
        // Cleared, because a test may sign in twice and the page of the first step would hide that
        // the second announced none.
        m_page.clear();
        start(false, program);
        QVERIFY(!m_page.isEmpty());
        m_server->signInAt(m_page);
    }

    // Needs FullyDecoded, as the default may leave some characters percent-encoded, such as a
    // "%25".
    QString pageItem(const QString& name) const { return QUrlQuery(m_page).queryItemValue(name, QUrl::FullyDecoded); }
    /// The address to which the service finally redirects the browser.
    QUrl redirect(const QByteArray& query) const { return redirect(query, pageItem("state")); }
    QUrl redirect(const QByteArray& query, const QString& state) const
    {
        QUrl url(pageItem("redirect_uri"));
        url.setQuery(query + "&state=" + state);
        return url;
    }
    static QByteArray browse(const QUrl& url)
    {
        // Apart from the network of the services, so that it plays the browser. The event loop in
        // wait() also serves the step, which listens in the same thread. The reply belongs to this
        // manager and ends with it, hence the bytes are returned.
        QNetworkAccessManager browser;
        auto* const reply = browser.get(QNetworkRequest(url));
        QSignalSpy(reply, &QNetworkReply::finished).wait();
        return reply->readAll();
    }

    /// A decoded field of the form that the service received.
    QByteArray sentItem(const QByteArray& name) const
    {
        // The body is split before it is decoded, so an encoded "&" stays within its field. The
        // "=" in the comparison keeps "code" from matching a longer name that begins with it.
        for (const auto& item : m_server->lastRequest(tokenPath).body.split('&')) {
            if (item.startsWith(name + '='))
                return QByteArray::fromPercentEncoding(item.mid(name.size() + 1).replace('+', ' '));
        }
        return {};
    }
    void compareEnd(AccountTaskState state, const QString& message)
    {
        // The spy still holds what it recorded after the step has been deleted, so this works for
        // steps that have ended.
        QCOMPARE(m_ends->size(), 1);
        QCOMPARE(m_ends->first().at(0).value<AccountTaskState>(), state);
        QCOMPARE(m_ends->first().at(1), message);
    }

    std::unique_ptr<TestServices> m_services;
    std::unique_ptr<SignInServer> m_server;
    AccountData m_account;
    std::unique_ptr<MSAStep> m_step;
    std::unique_ptr<QSignalSpy> m_ends;
    QUrl m_page;
};

QTEST_GUILESS_MAIN(tst_MSAStep)
#include "tst_MSAStep.moc"
