// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/LogUpload.h"

#include "core/SettingsObject.h"
#include "net/PasteUpload.h"

#include "kit/HttpServer.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TestServices.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QNetworkProxy>
#include <QTest>

// Runs LogUpload::run() against a local HttpServer while a MessageBoxAnswerer deals with the boxes
// it opens. A test first sets the server's answer and the boxes it expects, because upload()
// returns only once the upload is over. It then checks the returned link, or nullopt if there is
// none, along with the request that arrived, the box texts and the clipboard. Settings and network
// in m_services are shared by the tests, while init() renews the window, server, answerer and
// clipboard text.
class tst_LogUpload : public QObject
{
    Q_OBJECT

    TestServices m_services;
    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<MessageBoxAnswerer> m_player;
    // Parent for the dialogs. A test may destroy it during an upload, and init() makes a new one
    // for the next test.
    std::unique_ptr<QWidget> m_window;

    // The last line ends in a line break too, so the text has exactly as many breaks as lines.
    static QString lines(int count) { return QString("x\n").repeated(count); }

    std::optional<QString> upload(const QString& text, int type, const QString& base)
    {
        m_services.settings()->set("PastebinType", type);
        m_services.settings()->set("PastebinCustomAPIBase", base);
        // The title contains angle brackets, so uploadsALog() can check that the question shows
        // them unchanged.
        return LogUpload::run(m_window.get(), "Game <log>", text);
    }

    QString ownBase() const { return m_server->url("").toString(); }

private slots:
    // m_window is never shown here, so a box can be the last visible window. Without this line its
    // closing would ask the application to quit while more boxes are still to come.
    void initTestCase() { QApplication::setQuitOnLastWindowClosed(false); }

    void init()
    {
        m_window = std::make_unique<QWidget>();
        m_server = std::make_unique<HttpServer>();
        m_player = std::make_unique<MessageBoxAnswerer>();
        // A known text, by which a failed upload can be seen to leave the clipboard alone.
        QGuiApplication::clipboard()->setText("before");
    }

    void cleanup() { m_player.reset(); }

    void uploadsALog()
    {
        // The key contains an ampersand to tell the link's two forms apart: plain as the return
        // value and on the clipboard, but escaped as &amp; in the last box.
        m_server->on("/documents", Answer("{\"key\": \"a&b\"}"));
        m_player->expect("Confirm Upload", QMessageBox::Yes);
        m_player->expect("Upload finished", QMessageBox::Ok);
        const QString link = ownBase() + "/a&b";
        QCOMPARE(upload("in /home/me/games", PasteUpload::DocumentStore, ownBase()), link);
        // The user name is already replaced in what is sent, not just in what is shown.
        QCOMPARE(m_server->lastRequest("/documents").body, "in /home/********/games");
        QCOMPARE(QGuiApplication::clipboard()->text(), link);
        QCOMPARE(m_player->texts().first(), "You are about to upload \"Game <log>\" to 127.0.0.1.\n"
                                            "You should double-check for personal information.\n\nAre you sure?");
        QVERIFY(m_player->texts().last().contains("/a&amp;b\""));
    }

    void uploadsNothingUnlessConfirmed()
    {
        m_player->expect("Confirm Upload", QMessageBox::No);
        QCOMPARE(upload("x", PasteUpload::DocumentStore, ownBase()), std::nullopt);
        // The empty result alone would not prove that nothing was sent.
        QCOMPARE(m_server->hits("/documents"), 0);
    }

    void tellsWhatWentWrong_data()
    {
        QTest::addColumn<Answer>("answer");
        QTest::addColumn<QString>("reason");
        QTest::newRow("refused") << Answer("{\"success\": false, \"error\": \"<b>Full</b>\"}") << "<b>Full</b>";
        // An answer that claims success but brings no link counts as a failure as well.
        QTest::newRow("no link") << Answer("{\"success\": true}") << "The upload link is empty";
    }

    void tellsWhatWentWrong()
    {
        QFETCH(Answer, answer);
        QFETCH(QString, reason);
        m_server->on("/1/log", answer);
        // No "Confirm Truncation" is expected although the text is one line over 25'000, since it
        // goes to the test's own address.
        m_player->expect("Confirm Upload", QMessageBox::Yes);
        m_player->expect("Failed to upload logs!", QMessageBox::Ok);
        // An unknown type of service is treated as the default one, whose limit does not apply to other addresses.
        QCOMPARE(upload(lines(25'001), 99, ownBase()), std::nullopt);
        QTRY_COMPARE(m_player->texts().size(), 2);
        QVERIFY(m_player->texts().last().contains(reason));
        QCOMPARE(QGuiApplication::clipboard()->text(), "before");
    }

    void abortsWhenItsDialogGoes_data()
    {
        QTest::addColumn<bool>("withTheWindow");
        QTest::newRow("by Escape") << false;
        QTest::newRow("with the window") << true;
    }

    void abortsWhenItsDialogGoes()
    {
        QFETCH(bool, withTheWindow);
        // The request stays unanswered, so the waiting dialog remains open until the handler below
        // ends it.
        m_server->on("/documents", Answer::never());
        m_player->expect("Confirm Upload", QMessageBox::Yes);
        // Resetting the window takes the dialog with it while run() is still waiting in it. The
        // reference is dead from then on, so the handler must not touch the dialog afterwards. The
        // message about the abort is expected in both cases.
        m_player->expectDialog("Please wait...", [&](QDialog& dialog) {
            if (withTheWindow)
                m_window.reset();
            else
                QTest::keyClick(&dialog, Qt::Key_Escape);
        });
        m_player->expect("Logs upload aborted", QMessageBox::Ok);
        QCOMPARE(upload("x", PasteUpload::DocumentStore, ownBase()), std::nullopt);
        QTRY_COMPARE(m_player->texts().size(), 2);
    }

    void shortensLongLogs_data()
    {
        QTest::addColumn<int>("count");
        QTest::addColumn<QMessageBox::StandardButton>("answer");
        QTest::addColumn<int>("sent");
        QTest::newRow("just fits") << 25'000 << QMessageBox::NoButton << 25'000;
        // 10'000 breaks from the start, 24 from the notice in between and 14'900 from the end make
        // 24'924, which is within the limit.
        QTest::newRow("shortened") << 25'001 << QMessageBox::Yes << 10'000 + 24 + 14'900;
        QTest::newRow("whole") << 25'001 << QMessageBox::No << 25'001;
        // Nothing is sent after Cancel, so there is no body in which to count breaks.
        QTest::newRow("given up") << 25'001 << QMessageBox::Cancel << 0;
    }

    /// Only one service has this limit. The test's server plays it as a proxy.
    void shortensLongLogs()
    {
        QFETCH(int, count);
        QFETCH(QMessageBox::StandardButton, answer);
        const QString base = PasteUpload::PasteTypes[PasteUpload::LogShare].defaultBase;
        // A request through an HTTP proxy names the whole address and not just the path, so the
        // answer is registered under that.
        const QByteArray address = base.toLatin1() + "/1/log";
        const QUrl proxy = m_server->url("");
        m_services.network()->setProxy(
            QNetworkProxy(QNetworkProxy::HttpProxy, proxy.host(), static_cast<quint16>(proxy.port())));
        m_server->on(address, Answer("{\"success\": true, \"url\": \"https://logs.example/1\"}"));

        m_player->expect("Confirm Upload", QMessageBox::Yes);
        if (answer != QMessageBox::NoButton)
            m_player->expect("Confirm Truncation", answer);
        if (answer != QMessageBox::Cancel)
            m_player->expect("Upload finished", QMessageBox::Ok);
        upload(lines(count), PasteUpload::LogShare, "");
        // Comes before the check because QTEST leaves the function when it fails, and the proxy
        // would then stay set for the tests that follow.
        m_services.network()->setProxy(QNetworkProxy::NoProxy);
        // The body is form-encoded, where a line break is written as %0A.
        QTEST(int(m_server->lastRequest(address).body.count("%0A")), "sent");
    }

    void keepsBothEndsOfALongLog()
    {
        QStringList log;
        for (int i = 0; i < 25'000; ++i)
            log += QString::number(i);
        // 25'000 lines are returned unchanged; the line added next is the first one too many.
        QCOMPARE(LogUpload::shortened(log.join('\n')), log.join('\n'));
        log += "last";
        const QStringList shortened = LogUpload::shortened(log.join('\n')).split('\n');
        QCOMPARE(shortened.indexOf("9999"), 9999);
        // The notice takes up the places from 10'000 on, directly after line "9999", and this is
        // its eleventh line.
        QCOMPARE(shortened[10'010], "----------------------- Log truncated ----------------------");
        // The end kept consists of "10100" to "24999", which are 14'900 lines, and "last". Of the
        // 25'001 lines only the 100 from "10000" to "10099" are dropped.
        QCOMPARE(shortened.lastIndexOf("10100"), shortened.size() - 14'901);
        QCOMPARE(shortened.last(), "last");
    }
};

QTEST_MAIN(tst_LogUpload)
#include "tst_LogUpload.moc"
