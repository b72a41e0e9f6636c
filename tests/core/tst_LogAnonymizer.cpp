// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/LogAnonymizer.h"

#include <QTest>

class tst_LogAnonymizer : public QObject
{
    Q_OBJECT

private slots:
    void masks_data()
    {
        QTest::addColumn<QString>("log");
        QTest::addColumn<QString>("masked");
        const auto row = [](const char* log, const char* masked) { QTest::newRow(log) << log << masked; };
        row(R"(c:\users\Steve\AppData)", R"(C:\Users\********\AppData)");
        row("C:/Users/Steve/x", "C:/Users/********/x");
        row("in /home/steve/.local and /home/alex/x", "in /home/********/.local and /home/********/x");
        row("/Users/steve/Library", "/Users/********/Library");
        row("(Session ID is abc)", "(Session ID is <SESSION_TOKEN>)");
        row(R"(new refresh token: "M.C5")", R"(new refresh token: "<TOKEN>")");
        row(R"("device_code" :  "GA")", R"("device_code" :  "<DEVICE_CODE>")");
        row("Setting user: Steve", "Setting user: Steve");
    }

    void masks()
    {
        QFETCH(QString, log);
        QFETCH(QString, masked);
        anonymizeLog(log);
        QCOMPARE(log, masked);
    }

    void masksBesideHalfACharacter()
    {
        QString log = QString(QChar(0xd83d)) + "/home/steve/";
        anonymizeLog(log);
        QVERIFY(log.endsWith("/home/********/"));
    }
};

QTEST_GUILESS_MAIN(tst_LogAnonymizer)
#include "tst_LogAnonymizer.moc"
