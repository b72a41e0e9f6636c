// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/accounts/ProfileSetupDialog.h"

#include "kit/HttpServer.h"
#include "kit/LogCapture.h"
#include "kit/TestServices.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSignalSpy>
#include <QTest>

// Types names into the dialog, answers its requests from a local HttpServer and checks the
// message, the OK button and what is sent. An edit that leaves a name of valid length starts a
// timer, the timer leads to a check, and a free name enables OK, which posts the profile.
// checkNow() takes the place of the timer. init() gives each case its own server, so prepared
// answers and counts of requests start empty.
class tst_ProfileSetupDialog : public QObject
{
    Q_OBJECT

    TestServices m_services;
    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<ProfileSetupDialog> m_dialog;

    QLineEdit* field() const { return m_dialog->findChild<QLineEdit*>("nameEdit"); }
    // The timer is found by type alone. Only direct children count, so timers inside the child
    // widgets are passed over.
    QTimer* timer() const { return m_dialog->findChild<QTimer*>({}, Qt::FindDirectChildrenOnly); }
    QPushButton* button(QDialogButtonBox::StandardButton which) const
    {
        return m_dialog->findChild<QDialogButtonBox*>()->button(which);
    }
    bool isOkEnabled() const { return button(QDialogButtonBox::Ok)->isEnabled(); }
    /// The visible error; empty if there is none.
    QString message() const
    {
        const auto* label = m_dialog->findChild<QLabel*>("errorLabel");
        return label->isVisible() ? label->text() : QString();
    }

    static QByteArray checkPath(const QByteArray& name) { return "/minecraft/profile/name/" + name + "/available"; }
    void answerCheck(const QByteArray& name, const QByteArray& status)
    {
        m_server->on(checkPath(name), Answer("{\"status\":\"" + status + "\"}"));
    }

    /// Checks the name at once instead of a second after the last edit.
    void checkNow() const
    {
        // Stopped first, as it would otherwise start another check later.
        timer()->stop();
        // Called by its name as text, so renaming checkName shows up only when the tests run.
        QMetaObject::invokeMethod(m_dialog.get(), "checkName");
    }

private slots:
    void init()
    {
        m_server = std::make_unique<HttpServer>();
        // The network is given a plain pointer, which must follow each new server.
        m_services.m_network.m_internet = m_server.get();
        const auto account = MinecraftAccount::createBlankMSA();
        account->accountData()->gameServicesToken.token = "secret";
        m_dialog = std::make_unique<ProfileSetupDialog>(account);
        m_dialog->show();
    }

    void cleanup() { m_dialog.reset(); }

    void asksOnceAfterTheLastEdit()
    {
        // The space is dropped. Two characters are too few, so no check is planned; two more make
        // four and start the timer.
        QTest::keyClicks(field(), "a b");
        QCOMPARE(field()->text(), "ab");
        QCOMPARE(message(), "Name is too short - must be between 3 and 16 characters long.");
        QVERIFY(!timer()->isActive());
        QTest::keyClicks(field(), "cd");
        QCOMPARE(message(), "");
        QVERIFY(timer()->isActive() && timer()->isSingleShot());
        QCOMPARE(timer()->interval(), 1000);
        // 4 + 20 characters are cut to 16.
        QTest::keyClicks(field(), QString(20, 'e'));
        QCOMPARE(field()->text().size(), 16);
        QVERIFY(m_server->requests().isEmpty());

        const QByteArray path = checkPath(field()->text().toLatin1());
        checkNow();
        QTRY_COMPARE(m_server->hits(path), 1);
        QCOMPARE(m_server->requests().size(), 1);
        QCOMPARE(m_server->lastRequest(path).header("Authorization"), "Bearer secret");
        QTRY_COMPARE(message(), "Failed to check name availability."); // the server has no such path
        QVERIFY(!isOkEnabled());
    }

    void tellsWhetherTheNameIsFree_data()
    {
        QTest::addColumn<QByteArray>("answer");
        QTest::addColumn<QString>("expected");
        QTest::newRow("taken") << QByteArray("{\"status\":\"DUPLICATE\"}")
                               << "Minecraft profile with name Alex already exists.";
        QTest::newRow("refused") << QByteArray("{\"status\":\"NOT_ALLOWED\"}") << "The name Alex is not allowed.";
        // Status words are compared with case: available is not AVAILABLE.
        QTest::newRow("unknown") << QByteArray("{\"status\":\"available\"}")
                                 << "Unhandled profile name status: available";
        // A status that is a number, not text, is reported as INVALID.
        QTest::newRow("no text") << QByteArray("{\"status\":1}") << "Unhandled profile name status: INVALID";
        QTest::newRow("no JSON") << QByteArray("<html>") << "Failed to check name availability.";
    }

    void tellsWhetherTheNameIsFree()
    {
        QFETCH(QByteArray, answer);
        m_server->on(checkPath("Alex"), Answer(answer));
        QTest::keyClicks(field(), "Alex");
        checkNow();
        QTRY_VERIFY(!message().isEmpty());
        QTEST(message(), "expected");
        QVERIFY(!isOkEnabled());
    }

    /// Creating a profile is final, so the checked name must be the one that the player sees.
    void overlooksAnswersForAnOlderName_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<bool>("isDue");
        QTest::addColumn<QString>("expected");
        // isDue says whether a check of the new name is asked for while that of Alex still runs.
        // If so, Alexa is asked about after the old answer and found taken; if not, the message
        // stays empty. Al is too short to be asked about.
        QTest::newRow("edited") << "Alexa" << false << "";
        QTest::newRow("edited a second ago") << "Alexa" << true << "Minecraft profile with name Alexa already exists.";
        QTest::newRow("too short") << "Al" << true << "Name is too short - must be between 3 and 16 characters long.";
    }

    void overlooksAnswersForAnOlderName()
    {
        QFETCH(QString, name);
        QFETCH(bool, isDue);
        QFETCH(QString, expected);
        // Were this answer for Alex used for the new name, OK would be enabled.
        answerCheck("Alex", "AVAILABLE");
        answerCheck("Alexa", "DUPLICATE");
        QSignalSpy answered(&m_services.m_network, &QNetworkAccessManager::finished);
        QTest::keyClicks(field(), "Alex");
        checkNow();
        // Typing replaces the selection, so the field then holds only the new name.
        field()->selectAll();
        QTest::keyClicks(field(), name);
        if (isDue)
            checkNow(); // does nothing while the first check runs
        QVERIFY(answered.wait());
        QVERIFY(!isOkEnabled());
        QTRY_COMPARE(message(), expected);
    }

    /// A name can be taken between the check and OK, and some are refused only at the end.
    void tellsWhyTheServiceRefuses_data()
    {
        QTest::addColumn<QByteArray>("reason");
        QTest::addColumn<QString>("expected");
        QTest::newRow("taken") << QByteArray("DUPLICATE") << "Minecraft profile with name Alex already exists.";
        QTest::newRow("refused") << QByteArray("NOT_ALLOWED") << "The name Alex is not allowed.";
        QTest::newRow("created before")
            << QByteArray("ALREADY_REGISTERED")
            << "This account already has a Minecraft profile. Cancel, and launch the game again to play with it.";
    }

    void tellsWhyTheServiceRefuses()
    {
        QFETCH(QByteArray, reason);
        answerCheck("Alex", "AVAILABLE");
        // The reason lies in details.status; the error member is the same in each row.
        m_server->on("/minecraft/profile",
                     Answer(400, "{\"path\":\"/minecraft/profile\",\"error\":\"CONSTRAINT_VIOLATION\","
                                 "\"errorMessage\":null,\"details\":{\"status\":\"" +
                                     reason + "\"}}"));
        QTest::keyClicks(field(), "Alex");
        checkNow();
        QTRY_VERIFY(isOkEnabled());
        button(QDialogButtonBox::Ok)->click();
        QTRY_VERIFY(!message().isEmpty());
        QTEST(message(), "expected");
        // A name refused for such a reason cannot be sent again as it stands, but the player can
        // leave.
        QVERIFY(!isOkEnabled() && button(QDialogButtonBox::Cancel)->isEnabled());
    }

    void createsTheProfile()
    {
        answerCheck("Alex", "AVAILABLE");
        QTest::keyClicks(field(), "Alex");
        checkNow();
        QTRY_VERIFY(isOkEnabled());
        // Markup in the message must be shown as typed, and the value of access_token must not get
        // into the log.
        const Answer refusal(400, "{\"path\":\"/p\",\"error\":\"BAD\",\"errorMessage\":\"<b>No</b>\","
                                  "\"access_token\":\"hidden\"}");
        const Answer badGateway(502, "<h1>Bad gateway</h1>");
        // Given out in turn, one for each click on OK below.
        m_server->answers("/minecraft/profile", {refusal, badGateway, Answer(204)});

        LogCapture log;
        // Takes the focus away from the field, so the later check shows that the failure brings it
        // back.
        button(QDialogButtonBox::Ok)->setFocus();
        button(QDialogButtonBox::Ok)->click();
        // Creating cannot be undone, so while the request runs Cancel, Escape and edits have no
        // effect.
        QVERIFY(!button(QDialogButtonBox::Cancel)->isEnabled());
        QTest::keyClick(field(), Qt::Key_Escape);
        QTest::keyClick(field(), Qt::Key_Backspace);
        QCOMPARE(field()->text(), "Alex");
        QTRY_VERIFY(message().endsWith("HTTP Status: 400Path: /p\nError: BAD\nMessage: <b>No</b>\n"));
        QCOMPARE(m_dialog->findChild<QLabel*>("errorLabel")->textFormat(), Qt::PlainText);
        QVERIFY(m_dialog->isVisible() && button(QDialogButtonBox::Cancel)->isEnabled());
        QCOMPARE(m_dialog->focusWidget(), field());
        QVERIFY(log.contains("BAD") && !log.contains("hidden"));

        // After this kind of failure OK stays usable with the same name; click() would do nothing
        // on a disabled button.
        button(QDialogButtonBox::Ok)->click();
        QTRY_VERIFY(message().endsWith(
            "\n\nNetwork Error: api.minecraftservices.com reported an error (HTTP 502).\nHTTP Status: 502"));

        button(QDialogButtonBox::Ok)->click();
        // Status 204 comes without a body and counts as success.
        QTRY_COMPARE(m_dialog->result(), QDialog::Accepted);
        const HttpRequest request = m_server->lastRequest("/minecraft/profile");
        QCOMPARE(request.method, "POST");
        QCOMPARE(request.body, "{\"profileName\":\"Alex\"}");
        QCOMPARE(request.header("Content-Type"), "application/json");
        QCOMPARE(request.header("Authorization"), "Bearer secret");
    }
};

QTEST_MAIN(tst_ProfileSetupDialog)
#include "tst_ProfileSetupDialog.moc"
