// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/NetworkJobFailedDialog.h"

#include "core/SettingsObject.h"
#include "net/Download.h"
#include "net/NetJob.h"
#include "net/Sinks.h"

#include "kit/HttpServer.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TestServices.h"

#include <QApplication>
#include <QClipboard>
#include <QDialogButtonBox>
#include <QLabel>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QTest>
#include <QTreeWidget>
#include <QWindow>

class tst_NetworkJobFailedDialog : public QObject
{
    Q_OBJECT

private slots:
    void countsWhatFailed_data()
    {
        QTest::addColumn<int>("requests");
        QTest::addColumn<int>("failed");
        QTest::addColumn<QString>("summary");
        QTest::newRow("all") << 10 << 10 << "All 10 requests have failed after 3 attempts";
        QTest::newRow("few") << 10 << 4 << "Out of 10 requests, 4 have failed after 3 attempts";
        QTest::newRow("half") << 10 << 5 << "Out of 10 requests, only 5 succeeded after 3 attempts";
        QTest::newRow("nearly half") << 9 << 4 << "Out of 9 requests, only 5 succeeded after 3 attempts";
    }

    void countsWhatFailed()
    {
        QFETCH(int, requests);
        QFETCH(int, failed);
        const NetworkJobFailedDialog dialog("Libraries %2", 3, requests, failed);
        QCOMPARE(dialog.findChild<QLabel*>("failLabel")->text(), "A network operation has failed: Libraries %2");
        QTEST(dialog.findChild<QLabel*>("requestCountLabel")->text(), "summary");
    }

    void copiesSelectedAddresses()
    {
        NetworkJobFailedDialog dialog("job", 3, 3, 3);
        QClipboard* clipboard = QGuiApplication::clipboard();
        for (const char* url : {"http://me:secret@a.example/1?b=c%20d", "http://a.example/2", "http://a.example/3"})
            dialog.addFailedRequest(QUrl(url), "Not found");
        dialog.show();
        QVERIFY(QTest::qWaitForWindowActive(&dialog));
        QTest::keySequence(&dialog, QKeySequence::Copy);
        QCOMPARE(clipboard->text(), "http://a.example/1?b=c%20d");

        auto* table = dialog.findChild<QTreeWidget*>();
        table->selectAll();
        QTest::keySequence(&dialog, QKeySequence::Copy);
        QCOMPARE(clipboard->text(), "http://a.example/1?b=c%20d\nhttp://a.example/2\nhttp://a.example/3");

        table->clearSelection();
        QTest::keySequence(&dialog, QKeySequence::Copy);
        QCOMPARE(clipboard->text().count('\n'), 2);
    }

    void answersTheJob()
    {
        TestServices services;
        services.settings()->set("NumberOfManualRetries", 5);
        HttpServer server;
        server.answers("/a", QList<Answer>(3, Answer(500)) + QList{Answer("x")});
        server.on("/b?c=d", Answer::redirect("/gone?signature=x"));
        QUrl address;
        const auto run = [&](const QByteArray& path, const QString& button) {
            address = server.url(path);
            NetJob job("Assets", services.network());
            job.addNetAction(Net::Download::makeByteArray(address).first);
            MessageBoxAnswerer player;
            player.expect("Network error", button);
            job.start();
            return QTest::qWaitFor([&job] { return job.isFinished(); }) && job.wasSuccessful();
        };
        QWidget window;
        window.show();
        const QWidget* inFront = &window;
        const QScopedValueRollback restore(NetJob::s_openRetryWindow);
        NetJob::s_openRetryWindow = [&](NetJob& job) {
            auto* dialog = NetworkJobFailedDialog::openFor(job);
            const auto* row = dialog->findChild<QTreeWidget*>()->topLevelItem(0);
            const Net::NetRequest* request = job.getFailedActions().first();
            [&] { QCOMPARE(row->text(0), address.toString()); }();
            [&] { QCOMPARE(row->text(1), request->failReason()); }();
            const auto* retry = dialog->findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Retry);
            [&] { QCOMPARE(retry->isVisible(), request->replyStatusCode() != 404); }(); // a retry would not help
            [&] { QCOMPARE(dialog->windowHandle()->transientParent(), inFront->windowHandle()); }();
            return dialog;
        };
        QVERIFY(run("/a", "Retry"));
        QDialog progress(&window);
        progress.setModal(true);
        progress.show();
        window.activateWindow(); // as if the window manager had not activated the dialog yet
        inFront = &progress;
        QVERIFY(!run("/b?c=d", "Abort"));
        QTRY_COMPARE(QApplication::topLevelWidgets().size(), 2); // the window and `progress`
    }

    void saysWhatArrivedDamaged()
    {
        const TestServices services;
        HttpServer server;
        server.on("/a", Answer("x"));
        const auto request = Net::Download::makeByteArray(server.url("/a")).first;
        request->addValidator(new Net::ChecksumValidator(QCryptographicHash::Md5, "00"));
        NetJob job("Assets", services.network());
        job.addNetAction(request);
        job.start();
        QTRY_VERIFY(job.isFinished());
        const std::unique_ptr<QDialog> dialog(NetworkJobFailedDialog::openFor(job));
        QCOMPARE(dialog->findChild<QTreeWidget*>()->topLevelItem(0)->text(1), "Arrived damaged");
    }
};

QTEST_MAIN(tst_NetworkJobFailedDialog)
#include "tst_NetworkJobFailedDialog.moc"
