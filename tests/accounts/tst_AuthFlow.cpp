// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/AccountData.h"
#include "accounts/AuthFlow.h"
#include "core/BuildConfig.h"
#include "kit/MemorySecretStore.h"
#include "kit/SignInServer.h"
#include "kit/TestServices.h"
#include "tasks/RunToEnd.h"

#include <QSignalSpy>
#include <QTest>

namespace {

// A step that leaves its end to the test: perform() just counts, so the flow stays at this step
// until the test calls report(). Since report() emits finished() directly, the flow reacts before
// the call returns and the tests need no event loop.
class ScriptedStep : public AuthStep
{
public:
    using AuthStep::AuthStep;

    QString describe() const override { return "Step"; }
    void perform() override { ++m_runs; }
    void abort() override
    {
        ++m_aborts;
        // Both kinds of step exist: MSADeviceCodeStep ends with this same state and text when
        // aborted, while MSAStep stays silent. With the flag set, finished() arrives while the
        // flow is still inside its own abort().
        if (m_reportsAbort)
            report(AccountTaskState::SessionExpired, "Task aborted");
    }
    void report(AccountTaskState state, const QString& message = {}) { emit finished(state, message); }

    int m_runs = 0;
    int m_aborts = 0;
    bool m_reportsAbort = false;
};

/// A flow of two steps that the test ends by hand.
class ScriptedFlow : public AuthFlow
{
public:
    explicit ScriptedFlow(AccountData* data) : AuthFlow(data, Action::Refresh) {}

    // Hands out the same two objects that the test holds, so their counters can be read at any
    // time. The members are initialized after the AuthFlow base, which is why they can already use
    // m_data.
    Steps makeSteps() override { return {m_first, m_second}; }

    const shared_qobject_ptr<ScriptedStep> m_first = makeShared<ScriptedStep>(m_data);
    const shared_qobject_ptr<ScriptedStep> m_second = makeShared<ScriptedStep>(m_data);
};

} // namespace

// Checks how AuthFlow runs its steps and turns their reports into the state of the account. Most
// cases drive a ScriptedFlow by hand; others run the real steps against a SignInServer.
// AccountData is shared by flow and steps, and the test reads the result from it. The flow keeps a
// plain pointer to it, so the data has to live as long as the flow may still write.
class tst_AuthFlow : public QObject
{
    Q_OBJECT

private slots:
    void runsOneStepAfterTheOther()
    {
        AccountData data;
        data.errorText = "old";
        ScriptedFlow flow(&data);
        // Both values are checked before start(), so it is the constructor that clears the error
        // of the previous attempt.
        QCOMPARE(flow.getStatus(), "Waiting...");
        QCOMPARE(data.errorText, "");

        // The spy must exist before start(): the preparing text is replaced by that of the first
        // step within the same call, so getStatus() can no longer show it.
        QSignalSpy status(&flow, &Task::status);
        flow.start();
        QCOMPARE(status.value(0).value(0), "Preparing to log in...");
        QCOMPARE(flow.getStatus(), "Step");
        QCOMPARE(data.accountState, AccountState::Working);
        QCOMPARE(flow.m_second->m_runs, 0);

        // Working from a step means that it is done and the next one may run; its message becomes
        // the details. From the last step the same state ends the flow with success.
        flow.m_first->report(AccountTaskState::Working, "first done");
        QCOMPARE(flow.getDetails(), "first done");
        QCOMPARE(flow.m_second->m_runs, 1);
        QVERIFY(flow.isRunning());

        flow.m_second->report(AccountTaskState::Working);
        QVERIFY(flow.wasSuccessful());
        QCOMPARE(flow.getDetails(), "Finished all authentication steps");
        QCOMPARE(data.accountState, AccountState::Ready);
        QCOMPARE(data.validity, Validity::Certain);
    }

    void needsNoStepToPlayOffline()
    {
        AccountData data;
        data.type = AccountType::Offline;
        AuthFlow flow(&data, AuthFlow::Action::Login);
        flow.start();
        QVERIFY(flow.wasSuccessful());
        QCOMPARE(data.accountState, AccountState::Ready);
    }

    void asksTheServicesInTheirOrder()
    {
        TestServices services;
        SignInServer server(services);
        AccountData data;
        // The client must match the one of the services, otherwise the first step would end with
        // ClientIdChanged before it sends a request.
        data.msaClientId = services.getMSAClientID();
        data.msaToken.refreshToken = "old-secret";
        AuthFlow flow(&data, AuthFlow::Action::Refresh);
        runToEnd(flow);

        // Compared first, so that a failed sign-in prints its reason rather than a list of paths
        // that is too short.
        QCOMPARE(flow.failReason(), "");
        QByteArrayList paths;
        for (const HttpRequest& request : server.requests())
            paths.append(request.target.split('?').first());
        QCOMPARE(paths,
                 (QByteArrayList{SignInServer::tokenPath, "/user/authenticate", "/xsts/authorize", "/launcher/login",
                                 "/entitlements/license", "/minecraft/profile", "/texture/1"}));
        const QByteArray party = BuildConfig.gameServicesRelyingParty.toUtf8();
        QVERIFY(server.lastRequest("/xsts/authorize").body.contains('"' + party + '"'));
        QCOMPARE(data.xboxSecurityToken.token, "xsts-secret");
        QCOMPARE(data.accessToken(), "game-secret");
        QCOMPARE(data.profileName(), "Steve");
        QCOMPARE(data.accountState, AccountState::Ready);
    }

    void tellsWhereToSignIn()
    {
        TestServices services;
        const SignInServer server(services);
        AccountData data;

        AuthFlow inBrowser(&data, AuthFlow::Action::Login);
        QSignalSpy addresses(&inBrowser, &AuthFlow::authorizeWithBrowser);
        inBrowser.start();
        // The address may already be emitted within start(), and QSignalSpy::wait() would miss it,
        // as it waits for a further signal. The device code below needs an answer from the server
        // first, so there wait() is right.
        QTRY_COMPARE(addresses.size(), 1);
        inBrowser.abort();
        QVERIFY(inBrowser.wasAborted());

        AuthFlow withCode(&data, AuthFlow::Action::DeviceCode);
        QSignalSpy codes(&withCode, &AuthFlow::authorizeWithBrowserWithExtra);
        withCode.start();
        QVERIFY(codes.wait());
        QCOMPARE(codes[0], QVariantList({"https://www.microsoft.com/link", "ABCD1234", 900}));
        withCode.abort();
        QCOMPARE(withCode.failReason(), "Task aborted");
        QCOMPARE(data.accountState, AccountState::Expired);
    }

    void endsWithWhatAStepReports_data()
    {
        QTest::addColumn<AccountTaskState>("report");
        QTest::addColumn<AccountState>("state");
        QTest::addColumn<QString>("reason");
        QTest::newRow("client") << AccountTaskState::ClientIdChanged << AccountState::Disabled << "why";
        QTest::newRow("soft") << AccountTaskState::SoftFailure << AccountState::Errored << "why";
        QTest::newRow("expired") << AccountTaskState::SessionExpired << AccountState::Expired << "why";
        QTest::newRow("gone") << AccountTaskState::AccountGone << AccountState::Gone << "why";
        QTest::newRow("unreachable") << AccountTaskState::ServerUnreachable << AccountState::Offline << "why";
        // A number without an enumerator still has to end the flow. The flow words the reason
        // itself here, so errorText stays empty, unlike in the rows where the step says why.
        QTest::newRow("unknown") << AccountTaskState(9) << AccountState::Errored << "Unknown account task state: 9";
        // Succeeded ends the flow at once, without the second step. The account becomes Ready, but
        // its validity stays None; it turns Certain when the flow has gone through its last step.
        QTest::newRow("succeeded") << AccountTaskState::Succeeded << AccountState::Ready << "";
    }

    void endsWithWhatAStepReports()
    {
        QFETCH(const AccountTaskState, report);
        QFETCH(const AccountState, state);
        QFETCH(const QString, reason);
        AccountData data;
        ScriptedFlow flow(&data);
        flow.start();
        flow.m_first->report(report, "why");

        QVERIFY(flow.isFinished());
        QCOMPARE(flow.taskState(), report);
        QCOMPARE(flow.failReason(), reason);
        QCOMPARE(data.errorText, reason == "why" ? "why" : "");
        QCOMPARE(data.accountState, state);
        QCOMPARE(data.validity, Validity::None);
        QCOMPARE(flow.m_second->m_runs, 0);
        flow.start(); // the data of the account may be deleted
        QCOMPARE(flow.m_first->m_runs, 1);
    }

    void doesNotTakeALockedKeyStoreForALostSignIn()
    {
        // Declared before the services, which keep a pointer to it, so it is destroyed after them.
        MemorySecretStore store;
        TestServices services;
        services.m_secrets = &store;
        AccountData signedIn;
        signedIn.msaToken.refreshToken = "secret";
        const QJsonObject saved = signedIn.saveState();

        AccountData data;
        QVERIFY(data.resumeStateFromV3(saved));
        // The store is locked after the state was resumed, so the failure comes from the start of
        // the flow. Errored instead of Expired matters: the saved sign-in is still good, as the
        // second attempt shows.
        store.m_unavailable = true;
        ScriptedFlow locked(&data);
        locked.start();
        QVERIFY(locked.failReason().contains("key store"));
        QCOMPARE(data.accountState, AccountState::Errored);
        QCOMPARE(locked.m_first->m_runs, 0);

        store.m_unavailable = false;
        // A new flow is needed, because one that has finished does not run its steps again.
        ScriptedFlow unlocked(&data);
        unlocked.start();
        QCOMPARE(unlocked.m_first->m_runs, 1);
        QCOMPARE(data.msaToken.refreshToken, "secret");
    }

    void leavesTheAccountAloneAfterAnAbort()
    {
        AccountData data;
        ScriptedFlow flow(&data);
        flow.start();
        QVERIFY(flow.abort());
        QVERIFY(flow.wasAborted());
        QCOMPARE(flow.m_first->m_aborts, 1);

        // Unchecked serves as a marker: any write by the flow after its abort would replace it.
        data.accountState = AccountState::Unchecked;
        flow.m_first->report(AccountTaskState::Working);
        QCOMPARE(data.accountState, AccountState::Unchecked);
        QCOMPARE(flow.m_second->m_runs, 0);
    }

    void endsOnceWhenAStepReportsTheAbort()
    {
        AccountData data;
        ScriptedFlow flow(&data);
        flow.m_first->m_reportsAbort = true;
        QSignalSpy finished(&flow, &Task::finished);
        flow.start();
        // The step reports from within this call, so the flow fails with the text of the step. The
        // abort that is still under way must not end it a second time.
        flow.abort();
        QCOMPARE(finished.size(), 1);
        QCOMPARE(flow.failReason(), "Task aborted");
        QCOMPARE(data.accountState, AccountState::Expired);
    }

    void canBeAbortedByWhoeverReadsItsTexts()
    {
        AccountData data;
        ScriptedFlow flow(&data);
        // The slot runs inside report(), while the flow is between two steps. When the slot
        // returns, the flow has to notice that it is no longer running, or it would start the
        // second step and overwrite the marker set on aborted().
        connect(&flow, &Task::details, &flow, [&flow](const QString& text) {
            if (text == "first done")
                flow.abort();
        });
        connect(&flow, &Task::aborted, &flow, [&data] { data.accountState = AccountState::Unchecked; });
        flow.start();
        flow.m_first->report(AccountTaskState::Working, "first done");
        QVERIFY(flow.wasAborted());
        QCOMPARE(data.accountState, AccountState::Unchecked);
        QCOMPARE(flow.m_second->m_runs, 0);
    }

    void doesNothingWhenItWasAbortedBeforeItsStart()
    {
        // On the heap, so that the data can be deleted while the flow still holds its address.
        auto data = std::make_unique<AccountData>();
        ScriptedFlow flow(data.get());
        QSignalSpy aborted(&flow, &Task::aborted);
        flow.abort();
        QCOMPARE(aborted.size(), 1);

        data.reset(); // the address sanitizer would report a write to it
        flow.start();
        QVERIFY(flow.wasAborted());
        QCOMPARE(flow.m_first->m_runs, 0);
    }
};

QTEST_GUILESS_MAIN(tst_AuthFlow)
#include "tst_AuthFlow.moc"
