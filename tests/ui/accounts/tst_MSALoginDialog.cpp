// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/accounts/MSALoginDialog.h"

#include "accounts/AccountList.h"
#include "core/FileSystem.h"
#include "kit/LogCapture.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/SignInServer.h"
#include "kit/TemporaryData.h"
#include "ui/accounts/QRCode.h"

#include <QClipboard>
#include <QDialogButtonBox>
#include <QLabel>
#include <QPainter>
#include <QPushButton>
#include <QTest>

using Player = std::function<void(QDialog&)>;

namespace {

const QString loginPage = "https://www.microsoft.com/link";

QString textOf(const QDialog& dialog, const QString& label)
{
    // Widgets are found by object name. findChild() returns null for a name that the dialog does
    // not have, so the names used in the cases must match those in the dialog.
    return dialog.findChild<QLabel*>(label)->text();
}

void click(const QDialog& dialog, const QString& button)
{
    dialog.findChild<QPushButton*>(button)->click();
}

void cancel(const QDialog& dialog)
{
    dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Cancel)->click();
}

bool isShown(const QDialog& dialog, const QString& part)
{
    // isVisible() is also false for a part of a hidden dialog, so this is true only while the
    // dialog itself is shown.
    return dialog.findChild<QWidget*>(part)->isVisible();
}

} // namespace

// Signs in through the dialog by code and by browser, with a SignInServer in the place of the real
// services. run() opens the dialog and hands it to a player, a function that acts as the user
// while newAccount() is still waiting; once the dialog is closed, run() returns the account or
// null. The services are new for each case, so a changed reply or a count of requests does not
// reach the next one.
class tst_MSALoginDialog : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        // The log is captured before the services exist and released after them, so it also holds
        // what they write as they come and go.
        m_log = std::make_unique<LogCapture>();
        m_services.emplace();
    }

    void cleanup()
    {
        m_services.reset();
        m_log.reset();
    }

    void signsInWithACode()
    {
        const auto account = run([this](QDialog& dialog) {
            QTRY_VERIFY(isShown(dialog, "code"));
            click(dialog, "copyCode");
            QCOMPARE(QGuiApplication::clipboard()->text(), "ABCD1234");
            // The browser also returns, but a moment after the code was accepted.
            const QUrl page = openBrowser(dialog);
            // Once /user/authenticate has been asked, each finished request brings the browser
            // back. The code has been accepted by then, so the token must not be fetched a second
            // time, which the count of hits after run() checks. The connection ends with the
            // dialog.
            connect(&m_services->m_network, &QNetworkAccessManager::finished, &dialog, [&] {
                if (m_services->m_server.hits("/user/authenticate") > 0)
                    returnFromBrowser(page);
            });
            QTRY_VERIFY(!dialog.isVisible());
        });
        verifySignedIn(account);
        QCOMPARE(m_services->m_server.hits(SignInServer::tokenPath), 1);
    }

    void signsInWithTheBrowser()
    {
        m_services->m_server.offerCode(loginPage, 100); // too long for any request meanwhile
        const auto account = run([this](QDialog& dialog) {
            QTRY_VERIFY(isShown(dialog, "code"));
            const QUrl page = openBrowser(dialog);
            QCOMPARE(page.path(), "/consumers/oauth2/v2.0/authorize");
            returnFromBrowser(page);
            QTRY_VERIFY(!dialog.isVisible());
        });
        verifySignedIn(account);
    }

    void showsWhereToEnterTheCode_data()
    {
        QTest::addColumn<QString>("page");
        QTest::addColumn<QString>("picture");
        // Only the picture carries the code, as otc=ABCD1234; the text shows the plain link. For
        // the other page the picture holds the address unchanged.
        QTest::newRow("a page that can be told the code") << loginPage << loginPage + "?otc=ABCD1234";
        QTest::newRow("another page") << loginPage + "/?a&b" << loginPage + "/?a&b";
    }
    void showsWhereToEnterTheCode()
    {
        QFETCH(QString, page);
        QFETCH(QString, picture);
        m_services->m_server.offerCode(page);
        run([&](QDialog& dialog) {
            QTRY_VERIFY(isShown(dialog, "code"));
            QCOMPARE(textOf(dialog, "code"), "ABCD1234");
            const QString link = page.toHtmlEscaped();
            QCOMPARE(textOf(dialog, "qrMessage"), "Open <a href=\"" + link + "\">" + link +
                                                      "</a> or scan the QR and enter the above code if needed.");
            QImage expected(150, 150, QImage::Format_RGB32);
            expected.fill(Qt::white);
            QPainter painter(&expected);
            // Draws the same picture again to compare it pixel by pixel. Both images must be
            // RGB32, as a difference in format alone would make them unequal.
            paintQR(painter, expected.size(), picture, Qt::black);
            const QImage shown = dialog.findChild<QLabel*>("qr")->pixmap().toImage();
            QCOMPARE(shown.convertToFormat(QImage::Format_RGB32), expected);
        });
    }

    void showsWhyTheSignInFailed_data()
    {
        QTest::addColumn<QByteArray>("path");
        QTest::addColumn<QJsonObject>("reply");
        QTest::addColumn<int>("status");
        QTest::addColumn<QString>("title");
        QTest::addColumn<QString>("reason");
        QTest::addColumn<Player>("player");
        const Player waits = [](QDialog&) {};
        const Player usesBrowser = [this](QDialog& dialog) {
            QTRY_VERIFY(isShown(dialog, "code"));
            returnFromBrowser(openBrowser(dialog));
        };
        // The service answers with status 200, yet the error member makes it a failure. Its text
        // is escaped, so a tag or an entity in it is shown as typed, and the blank line splits it
        // into two paragraphs.
        QTest::newRow("text of a service")
            << SignInServer::codePath << QJsonObject{{"error", "e"}, {"error_description", "a <b> &lt;\n\nc"}} << 200
            << "Failed to authenticate. The session has expired."
            << "<font color='red'>Device authorization failed: a &lt;b&gt; &amp;lt;</font><br /><br />"
               "<font color='red'>c</font><br />"
            << waits;
        // The number is above 2147483647, the largest int, so it is given as a double. The address
        // in the message becomes a link.
        QTest::newRow("a link to help")
            << QByteArray("/xsts/authorize") << QJsonObject{{"XErr", 2148916233.0}} << 401
            << "Encountered an error during authentication."
            << "<font color='red'>This Microsoft account does not have an Xbox Live profile. Buy the game on "
               "<a href=\"https://www.minecraft.net/en-us/store/minecraft-java-edition\">www.minecraft.net</a> "
               "first.</font><br />"
            << waits;
        QTest::newRow("after the browser")
            << QByteArray("/user/authenticate") << QJsonObject() << 200 << "Encountered an error during authentication."
            << "<font color='red'>Xbox user authentication response could not be understood.</font><br />"
            << usesBrowser;
    }
    void showsWhyTheSignInFailed()
    {
        QFETCH(QByteArray, path);
        QFETCH(QJsonObject, reply);
        QFETCH(int, status);
        QFETCH(Player, player);
        m_services->m_server.say(path, reply, status);
        const auto account = run([&](QDialog& dialog) {
            player(dialog);
            // The red font marks an error, so this waits until the reason has replaced any earlier
            // status.
            QTRY_VERIFY(isShown(dialog, "status") && textOf(dialog, "status").contains("red"));
            QTEST(textOf(dialog, "status"), "reason");
            QTEST(textOf(dialog, "loadingLabel"), "title");
            QVERIFY(!isShown(dialog, "loginButton"));

            const QNetworkAccessManager& network = m_services->m_network;
            // Requests still under way must end first; otherwise the check below could not tell
            // them from one that the browser's return had started.
            QTRY_VERIFY(network.findChildren<QNetworkReply*>().isEmpty());
            returnFromBrowser(openBrowser(dialog)); // has no effect any more
            QVERIFY(network.findChildren<QNetworkReply*>().isEmpty());
            cancel(dialog);
        });
        QVERIFY(!account);
    }

    void canBeGivenUp_data()
    {
        QTest::addColumn<Player>("player");
        QTest::newRow("with the button") << Player(cancel);
        QTest::newRow("with Escape") << Player([](QDialog& dialog) { QTest::keyClick(&dialog, Qt::Key_Escape); });
        // Deleting the parent while newAccount() is still waiting must end it with no account.
        QTest::newRow("as its window vanishes") << Player([](QDialog& dialog) { delete dialog.parentWidget(); });
    }
    void canBeGivenUp()
    {
        QFETCH(Player, player);
        const auto account = run([&player](QDialog& dialog) {
            QTRY_VERIFY(isShown(dialog, "code"));
            player(dialog);
            QVERIFY(!dialog.isVisible());
        });
        QVERIFY(!account);
    }

private:
    static MinecraftAccount::Ptr run(const Player& player)
    {
        MessageBoxAnswerer answerer;
        answerer.expectDialog("Add Microsoft Account", [&player](QDialog& dialog) {
            player(dialog);
            // A failed check leaves the player early with the dialog still open. Closing it here
            // lets newAccount() return, so the case fails instead of hanging.
            if (dialog.isVisible())
                dialog.reject();
        });
        // The player may delete the window itself. The QPointer is null then, and the delete below
        // does nothing.
        const QPointer<QWidget> window = new QWidget;
        const auto account = MSALoginDialog::newAccount(window);
        delete window;
        return account;
    }

    /// Returns the sign-in page. Its address is copied, as there is no browser.
    static QUrl openBrowser(const QDialog& dialog)
    {
        // click() does not need the button to be visible, so this can also be called after a
        // failure has hidden it.
        click(dialog, "loginButton");
        return QUrl(QGuiApplication::clipboard()->text());
    }

    void returnFromBrowser(const QUrl& page) { m_services->handleOAuthReply(m_services->m_server.signInAt(page)); }

    void verifySignedIn(const MinecraftAccount::Ptr& account)
    {
        QVERIFY(account);
        QCOMPARE(account->displayName(), "Steve");
        QCOMPARE(account->accountData()->accessToken(), "game-secret");
        QCOMPARE(account->accountState(), AccountState::Ready);
        QCOMPARE(account->accountData()->errorText, "");
        QVERIFY(!account->isActive()); // the other sign-in has ended

        AccountList list;
        list.setListFilePath(m_data.path("accounts.json"), true);
        list.addAccount(account);
        // addAccount() alone must have written the file. The access token game-secret contains the
        // word secret, so the searches below would find it in the file or the log.
        const QByteArray file = FS::read(m_data.path("accounts.json"));
        QVERIFY(file.contains("Steve"));
        QVERIFY(!file.contains("secret"));
        QVERIFY(!m_log->contains("secret"));
    }

    TemporaryData m_data;
    std::unique_ptr<LogCapture> m_log;
    std::optional<SignInServices> m_services;
};

QTEST_MAIN(tst_MSALoginDialog)
#include "tst_MSALoginDialog.moc"
