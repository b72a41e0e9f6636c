// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/AuthSession.h"
#include "accounts/MinecraftAccount.h"
#include "kit/SignInServer.h"
#include "tasks/RunToEnd.h"

#include <QBuffer>
#include <QPainter>
#include <QSignalSpy>
#include <QTest>

namespace {

// The buffer isn't opened here because QImageWriter, which save() uses, opens a closed device for
// writing. PNG is lossless, so the colours that the tests compare later survive the encoding.
QByteArray toPng(const QImage& image)
{
    QBuffer png;
    image.save(&png, "PNG");
    return png.data();
}

/// A skin with a red face, half of which is covered by a blue hat.
QByteArray pngOfSkin()
{
    // Everything that isn't painted stays transparent. The face lies at (8, 8) and its hat at (40,
    // 8), both 8 by 8, but only the left four columns of the hat are filled, so the right half of
    // the face must show through.
    QImage skin(64, 64, QImage::Format_ARGB32);
    skin.fill(Qt::transparent);
    QPainter painter(&skin);
    painter.fillRect(8, 8, 8, 8, Qt::red);
    painter.fillRect(40, 8, 4, 8, Qt::blue);
    // The painter has to let go of the image before toPng() reads it.
    painter.end();
    return toPng(skin);
}

/// An account that signed in during an earlier run.
std::unique_ptr<MinecraftAccount> signedIn()
{
    // Reads the client id from AppServices::instance(), so callers create their TestServices
    // first. With a refresh token and an Assumed validity, the account is one that refresh() still
    // has to confirm.
    auto account = std::make_unique<MinecraftAccount>();
    account->accountData()->validity = Validity::Assumed;
    account->accountData()->msaClientId = AppServices::instance()->getMSAClientID();
    account->accountData()->msaToken.refreshToken = "old-secret";
    return account;
}

// Lists the first argument of each emission as a bool, in order, so that one comparison checks
// both the number and the sequence of the reports.
QList<bool> values(const QSignalSpy& spy)
{
    QList<bool> values;
    for (const QVariantList& arguments : spy)
        values.append(arguments.value(0).toBool());
    return values;
}

} // namespace

// Each test makes its own accounts, so no state passes between them. Offline accounts run their
// flow without an event loop, while the tests with a SignInServer need one. Those declare the
// services first, then the server, then the account, so that destruction runs the other way and
// the account never outlives what its flow uses.
class tst_MinecraftAccount : public QObject
{
    Q_OBJECT

private slots:
    // The third group starts with 3, the mark of a UUID made by hashing a name. The id therefore
    // depends on the name alone and is the same in each run.
    void givesOfflinePlayersTheIdOfTheGame()
    {
        // The UUID that the game gives to this name.
        QCOMPARE(MinecraftAccount::uuidFromUsername("Notch").toString(QUuid::WithoutBraces),
                 "b50ad385-829d-3141-a216-7e7d7539ba7f");
        // The name is hashed as it is written, so a change of case makes another player.
        QVERIFY(MinecraftAccount::uuidFromUsername("notch") != MinecraftAccount::uuidFromUsername("Notch"));
    }

    void fillsTheSessionOfALaunch()
    {
        const auto session = std::make_shared<AuthSession>();
        const QString id = MinecraftAccount::uuidFromUsername("Steve").toString(QUuid::Id128);
        const auto offline = MinecraftAccount::createOffline("Steve");
        offline->fillSession(session);
        QCOMPARE(session->playerName, "Steve");
        QCOMPARE(session->uuid, id);
        QCOMPARE(session->accessToken, "0");
        QCOMPARE(session->userType, "offline");
        // The form is token:<access token>:<profile id>.
        QCOMPARE(session->session, "token:0:" + id);

        // The same session object is filled again, so nothing of Steve may remain in it. A
        // placeholder name steps in for the missing profile, and the UUID is made from that name.
        const auto withoutProfile = MinecraftAccount::createBlankMSA();
        withoutProfile->fillSession(session);
        QCOMPARE(session->playerName, "No Minecraft profile");
        QCOMPARE(session->uuid, MinecraftAccount::uuidFromUsername("No Minecraft profile").toString(QUuid::Id128));
        QCOMPARE(session->userType, "msa");
        QCOMPARE(session->session, "-");
        withoutProfile->accountData()->gameServicesToken.token = "secret";
        withoutProfile->fillSession(session);
        // The id part is empty although session->uuid holds the id of the placeholder name, so the
        // two don't come from the same value.
        QCOMPARE(session->session, "token:secret:");
    }

    void refreshesInTheLastTwelveHours_data()
    {
        QTest::addColumn<Validity>("validity");
        QTest::addColumn<int>("issued"); // in minutes from now
        // Here 0 means that the end is unknown, and the test then leaves expiresAt unset.
        QTest::addColumn<int>("expires");
        QTest::addColumn<bool>("should");
        // Without a valid sign-in there is nothing to refresh, even one minute before the end.
        QTest::newRow("nothing to renew") << Validity::None << 0 << 1 << false;
        QTest::newRow("not yet confirmed") << Validity::Assumed << 0 << 10000 << true;
        // Twelve hours are 720 minutes, so this row and the next lie one minute to either side of
        // the limit. The minute also leaves room for the time that passes between taking now and
        // the check.
        QTest::newRow("just under twelve hours") << Validity::Certain << 0 << 719 << true;
        QTest::newRow("just over twelve hours") << Validity::Certain << 0 << 721 << false;
        QTest::newRow("expired") << Validity::Certain << 0 << -1 << true;
        // When the end is unknown the age of the token decides: after 719 minutes it is still
        // good, after 721 it is due.
        QTest::newRow("unknown end, new") << Validity::Certain << -719 << 0 << false;
        QTest::newRow("unknown end, old") << Validity::Certain << -721 << 0 << true;
    }

    void refreshesInTheLastTwelveHours()
    {
        QFETCH(const Validity, validity);
        QFETCH(const int, issued);
        QFETCH(const int, expires);
        QFETCH(const bool, should);
        const QDateTime now = QDateTime::currentDateTimeUtc();
        const auto account = MinecraftAccount::createBlankMSA();
        account->accountData()->validity = validity;
        account->accountData()->gameServicesToken.issuedAt = now.addSecs(issued * 60);
        if (expires != 0)
            account->accountData()->gameServicesToken.expiresAt = now.addSecs(expires * 60);
        QCOMPARE(account->shouldRefresh(), should);
        // An account in use is never due, whatever the row says, so a running game doesn't have
        // its token renewed under it.
        account->incrementUses();
        QVERIFY(!account->shouldRefresh());
    }

    void marksAccountsThatNeedAttention()
    {
        const auto account = MinecraftAccount::createOffline("Steve");
        QCOMPARE(account->displayName(), "Steve");
        // The state is set directly in the data and no signal is sent, so displayName() has to
        // look at it on each call.
        account->accountData()->accountState = AccountState::Expired;
        QCOMPARE(account->displayName(), "⚠ Steve");
    }

    void drawsTheFaceWithItsHat()
    {
        const auto account = MinecraftAccount::createBlankMSA();
        QVERIFY(account->getFace().isNull());
        account->accountData()->profile.skin.data = pngOfSkin();
        // The face is square and keeps its shape, so a box of 32 by 16 gives 16 by 16, twice the
        // size of the skin's 8 by 8.
        const QImage face = account->getFace(32, 16).toImage();
        QCOMPARE(face.size(), QSize(16, 16));
        // At double size the hat covers columns 0 to 7. Column 7 must be pure blue and column 8
        // pure red, which also rules out smoothing at the edge.
        QCOMPARE(face.pixelColor(7, 15), QColor(Qt::blue));
        QCOMPARE(face.pixelColor(8, 0), QColor(Qt::red));
        QCOMPARE(account->getFace(8, 8).cacheKey(), account->getFace(8, 8).cacheKey()); // cached after the first call

        QImage oldSkin(64, 32, QImage::Format_RGB32); // its opaque right half is no hat
        oldSkin.fill(Qt::black);
        oldSkin.setPixelColor(8, 8, Qt::red);
        // The 8 by 8 face of the first skin is cached by now, with a blue corner. Red shows that
        // new skin data replaces the cached face, and that the black area at (40, 8) wasn't drawn
        // over it.
        account->accountData()->profile.skin.data = toPng(oldSkin);
        QCOMPARE(account->getFace(8, 8).toImage().pixelColor(0, 0), QColor(Qt::red));

        // Data that can't be decoded gives a null pixmap, not the face from before.
        account->accountData()->profile.skin.data = "no picture";
        QVERIFY(account->getFace().isNull());
    }

    // Uses are counted, and changed() is sent only when the count leaves zero or returns to it:
    // once for two increments, and again only after the second decrement.
    void tellsWhenItIsTakenAndLetGo()
    {
        const auto account = MinecraftAccount::createBlankMSA();
        QSignalSpy changed(account.get(), &MinecraftAccount::changed);
        account->incrementUses();
        account->incrementUses();
        QCOMPARE(changed.size(), 1);
        account->decrementUses();
        QVERIFY(account->isInUse());
        QCOMPARE(changed.size(), 1);
        account->decrementUses();
        QVERIFY(!account->isInUse());
        QCOMPARE(changed.size(), 2);
    }

    void holdsOneFlowUntilItEnds()
    {
        const auto account = MinecraftAccount::createOffline("Steve");
        QSignalSpy activity(account.get(), &MinecraftAccount::activityChanged);
        QSignalSpy changed(account.get(), &MinecraftAccount::changed);
        // The account counts as active from the creation of the flow, before start(). Until the
        // flow ends, another refresh() hands out the same one.
        const auto flow = account->refresh();
        QCOMPARE(account->refresh(), flow);
        QCOMPARE(account->currentTask(), flow);
        QCOMPARE(values(activity), {true});

        // An offline flow finishes inside start(), so the results can be checked without waiting.
        flow->start();
        QVERIFY(!account->isActive());
        QCOMPARE(values(activity), (QList{true, false}));
        QCOMPARE(changed.size(), 1);
        QCOMPARE(account->accountState(), AccountState::Ready);
    }

    void hearsNothingFromAFlowThatWasReplaced()
    {
        const auto account = MinecraftAccount::createOffline("Steve");
        QSignalSpy activity(account.get(), &MinecraftAccount::activityChanged);
        // Unlike refresh(), a second login() aborts the flow in progress and takes its place. The
        // activity goes true, false, true.
        const auto replaced = account->login();
        const auto flow = account->login();
        QVERIFY(replaced->wasAborted());
        QCOMPARE(account->currentTask(), flow);
        QCOMPARE(values(activity), (QList{true, false, true}));

        // Starting the aborted flow must not disturb its successor. Only the abort of the current
        // flow adds the fourth report.
        replaced->start();
        QCOMPARE(account->currentTask(), flow);
        flow->abort();
        QVERIFY(!account->isActive());
        QCOMPARE(activity.size(), 4);
    }

    void forgetsOnlyASignInThatHasExpired_data()
    {
        QTest::addColumn<int>("answer");
        QTest::addColumn<AccountState>("state");
        QTest::addColumn<Validity>("validity");
        QTest::addColumn<QString>("refreshToken");
        QTest::newRow("expired") << 400 << AccountState::Expired << Validity::None << "";
        QTest::newRow("out of reach") << 503 << AccountState::Offline << Validity::Assumed << "old-secret";
        // 0 is no HTTP status but tells the test to abort the flow itself. Only the refusal with
        // 400 may cost the player the refresh token.
        QTest::newRow("aborted") << 0 << AccountState::Unchecked << Validity::Assumed << "old-secret";
    }

    void forgetsOnlyASignInThatHasExpired()
    {
        QFETCH(const int, answer);
        TestServices services;
        SignInServer server(services);
        server.say(SignInServer::tokenPath, {{"error", "invalid_grant"}}, answer);
        const auto account = signedIn();
        const auto flow = account->refresh();
        // The queued connection lets the emission of status return first, so the abort comes from
        // the event loop while the flow is under way.
        if (answer == 0)
            connect(flow.get(), &Task::status, flow.get(), &AuthFlow::abort, Qt::QueuedConnection);
        runToEnd(*flow);

        QVERIFY(!account->isActive());
        QTEST(account->accountState(), "state");
        QTEST(account->accountData()->validity, "validity");
        QTEST(account->accountData()->msaToken.refreshToken, "refreshToken");
    }

    void stopsItsFlowWhenItGoes()
    {
        TestServices services;
        const SignInServer server(services);
        // Each round destroys the account at a later point of the sign-in, so each step is
        // interrupted once.
        for (int step = 1; step <= 7; ++step) {
            auto account = signedIn();
            // This shared pointer keeps the flow alive after the account is gone, so that
            // wasAborted() can still be asked.
            const auto flow = account->refresh();
            QSignalSpy status(flow.get(), &Task::status);
            flow->start();
            while (status.size() <= step) // the first status comes before any step
                QVERIFY(status.wait());
            account.reset();
            QVERIFY(flow->wasAborted());
        }
        // Meanwhile the answers to the aborted sign-ins arrive. The address sanitizer reports any write.
        const auto other = signedIn();
        // A complete sign-in keeps the event loop running long enough for late answers to be
        // delivered.
        runToEnd(*other->refresh());
        QCOMPARE(other->accountState(), AccountState::Ready);
    }
};

// getFace() returns a pixmap, which needs a GUI application and not just a core one.
QTEST_MAIN(tst_MinecraftAccount)
#include "tst_MinecraftAccount.moc"
