// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickMicrosoftDialog.h"

#include "kit/MessageBoxAnswerer.h"
#include "kit/SignInServer.h"
#include "kit/Widgets.h"

#include <QClipboard>
#include <QDesktopServices>
#include <QLabel>
#include <QTest>

using Player = std::function<void(QDialog&)>;

namespace {

// The label is found by its object name and must exist in the dialog, as the pointer is used
// without a check.
QString textOf(const QDialog& dialog, const char* label)
{
    return dialog.findChild<QLabel*>(label)->text();
}

/// Microsoft's answer with a code, which expires after `seconds`.
QJsonObject offerOf(const QString& code, int seconds)
{
    // The interval of one second keeps the polling for the token short, and `seconds` decides
    // whether a test sees the code expire.
    return {{"device_code", "device-secret"},
            {"user_code", code},
            {"verification_uri", "https://www.microsoft.com/link"},
            {"expires_in", seconds},
            {"interval", 1}};
}

/// Runs the dialog, and closes it if the player has left it open.
TarnwickMicrosoftDialog::Result run(const Player& player, bool french = false)
{
    // The dialog blocks until it is closed, so the answerer has to know what to do with it before
    // it opens. The expected title also checks the language.
    MessageBoxAnswerer answerer;
    answerer.expectDialog(french ? "Tarnwick · Connexion Microsoft" : "Tarnwick · Microsoft sign-in",
                          [&player](QDialog& dialog) {
                              player(dialog);
                              // A failed check returns early from the player's function. Closing
                              // the dialog here lets the test end instead of waiting forever.
                              if (dialog.isVisible())
                                  dialog.reject();
                          });
    return TarnwickMicrosoftDialog::run(nullptr, french);
}

} // namespace

// Each test prepares the server's answers, acts as the player inside `run`, and then checks the
// result that the dialog leaves behind. What the dialog shows can only be checked inside the
// player's function, since `run` returns after the dialog has closed.
class tst_TarnwickMicrosoftDialog : public QObject
{
    Q_OBJECT

private slots:
    // Pages opened through QDesktopServices go to takeUrl instead of a browser. The handler is
    // called by name, so takeUrl must remain a slot.
    void initTestCase() { QDesktopServices::setUrlHandler("https", this, "takeUrl"); }
    void cleanupTestCase() { QDesktopServices::unsetUrlHandler("https"); }

    // New services for each test and row, so answers set on the server and its counted requests do
    // not leak into the next one.
    void init() { m_services.emplace(); }
    void cleanup() { m_services.reset(); }

    // QTest does not run this slot as a test, because it takes a parameter.
    void takeUrl(const QUrl& url) { m_opened = url; }

    void signsInWithACode()
    {
        const auto result = run(
            [this](QDialog& dialog) {
                // No answer has been handled yet at this point, so there is nothing to copy.
                QVERIFY(!findButton(dialog, "Copier le code")->isEnabled());
                QTRY_COMPARE(textOf(dialog, "microsoftCode"), "ABCD1234");
                findButton(dialog, "Copier le code")->click();
                QCOMPARE(QGuiApplication::clipboard()->text(), "ABCD1234");
                findButton(dialog, "Ouvrir Microsoft")->click();
                QCOMPARE(m_opened, QUrl("https://www.microsoft.com/link"));
                // After a successful sign-in the dialog closes by itself, so `run` has nothing
                // left to reject.
                QTRY_VERIFY(!dialog.isVisible());
            },
            true);
        QVERIFY(result.account);
        QCOMPARE(result.account->displayName(), "Steve");
        QCOMPARE(result.message, "Bienvenue ! Connexion Microsoft et profil Minecraft vérifiés.");
    }

    void showsACodeForMicrosoftsPageOnly_data()
    {
        QTest::addColumn<QString>("page");
        QTest::addColumn<bool>("isShown");
        QTest::newRow("without www") << "https://microsoft.com/devicelogin" << true;
        // 443 is the default port of https, so naming it changes nothing, and the query is not
        // compared.
        QTest::newRow("port, query") << "https://www.microsoft.com:443/link?otc=1" << true;
        QTest::newRow("not encrypted") << "http://www.microsoft.com/link" << false;
        QTest::newRow("another port") << "https://www.microsoft.com:8443/link" << false;
        QTest::newRow("a name") << "https://me@www.microsoft.com/link" << false;
        // A slash at the end is enough to make it another path.
        QTest::newRow("another path") << "https://www.microsoft.com/link/" << false;
        QTest::newRow("another host") << "https://login.microsoft.com/link" << false;
    }
    void showsACodeForMicrosoftsPageOnly()
    {
        QFETCH(QString, page);
        QFETCH(bool, isShown);
        m_services->m_server.offerCode(page, 100);
        run([&](QDialog& dialog) {
            const QString status = isShown ? "Open Microsoft's page, enter this code there and sign in."
                                           : "Unexpected Microsoft sign-in address. Cancel and retry.";
            QTRY_COMPARE(textOf(dialog, "microsoftStatus"), status);
            // With an unexpected address the code is withheld too, not just the button that opens
            // the page.
            QCOMPARE(textOf(dialog, "microsoftCode"), isShown ? "ABCD1234" : "");
            QCOMPARE(findButton(dialog, "Open Microsoft")->isEnabled(), isShown);
        });
    }

    void tellsOfANewCode()
    {
        // The two answers are given in turn. The first code lasts two seconds, the second one long
        // enough for the test to end.
        m_services->m_server.answers(SignInServer::codePath, {Answer(Json::toText(offerOf("FIRST", 2))),
                                                              Answer(Json::toText(offerOf("SECOND", 900)))});
        // Microsoft keeps answering that the player has not confirmed yet, so the first code runs
        // out and the dialog has to ask for another.
        m_services->m_server.say(SignInServer::tokenPath, {{"error", "authorization_pending"}}, 400);
        run([](QDialog& dialog) {
            QTRY_COMPARE(textOf(dialog, "microsoftCode"), "SECOND");
            QCOMPARE(textOf(dialog, "microsoftStatus"), "Code renewed: enter the new code shown here on Microsoft.");
        });
    }

    void staysOpenToTellWhyItFailed()
    {
        // The number is larger than the greatest 32-bit int, 2147483647, so it is written as a
        // double.
        m_services->m_server.say("/xsts/authorize", {{"XErr", 2148916233.0}}, 401);
        const QString reason = "This Microsoft account does not have an Xbox Live profile. Buy the game on "
                               "www.minecraft.net first.";
        const auto result = run([&reason](QDialog& dialog) {
            QTRY_COMPARE(textOf(dialog, "microsoftStatus"), reason);
            QCOMPARE(textOf(dialog, "microsoftCode"), "");
            QVERIFY(!findButton(dialog, "Copy code")->isEnabled());
            findButton(dialog, "Close")->click();
            QVERIFY(!dialog.isVisible());
        });
        QVERIFY(!result.account);
        // The reason is repeated in the result, so that the caller can still show it after the
        // dialog is gone.
        QCOMPARE(result.message, "Microsoft sign-in confirmed, but not the sign-in to Minecraft.\n" + reason);
    }

    void tellsThatACodeIsOver()
    {
        m_services->m_server.say(SignInServer::tokenPath, {{"error", "authorization_declined"}}, 400);
        const QString text =
            "Microsoft sign-in cancelled or code expired.\nDevice Access failed: authorization_declined";
        // The player only reads the status. The dialog stays open after the refusal, and `run`
        // closes it.
        const auto declined = run([&](QDialog& dialog) { QTRY_COMPARE(textOf(dialog, "microsoftStatus"), text); });
        QCOMPARE(declined.message, "Microsoft sign-in not confirmed.\n" + text);

        // The code lasts one second and the request for the token is never answered, so only the
        // dialog's own time limit can end the wait.
        m_services->m_server.say(SignInServer::codePath, offerOf("ABCD1234", 1));
        m_services->m_server.on(SignInServer::tokenPath, Answer::never());
        const QString french = "Connexion Microsoft annulée ou code expiré.";
        const auto expired =
            run([&](QDialog& dialog) { QTRY_COMPARE(textOf(dialog, "microsoftStatus"), french); }, true);
        QCOMPARE(expired.message, "Connexion Microsoft non confirmée.\n" + french);
    }

    void canBeCancelled()
    {
        m_services->m_server.holdBack(SignInServer::codePath);
        const auto result = run([this](QDialog& dialog) {
            // Waiting for the request makes sure that the cancellation meets one that is still
            // unanswered.
            QTRY_COMPARE(m_services->m_server.hits(SignInServer::codePath), 1);
            findButton(dialog, "Cancel")->click();
        });
        QVERIFY(!result.account);
        QCOMPARE(result.message, "Microsoft sign-in cancelled.");
        // Replies are children of the network manager, so an empty list shows that the cancelled
        // request has not been left behind.
        QTRY_VERIFY(m_services->m_network.findChildren<QNetworkReply*>().isEmpty());
    }

private:
    std::optional<SignInServices> m_services;
    QUrl m_opened;
};

QTEST_MAIN(tst_TarnwickMicrosoftDialog)
#include "tst_TarnwickMicrosoftDialog.moc"
