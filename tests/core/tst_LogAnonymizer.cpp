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
        row("HOME=/home/steve\nPATH=/usr/bin", "HOME=/home/********\nPATH=/usr/bin");
        row("Home: /home/steve, games: /opt/games", "Home: /home/********, games: /opt/games");
        row("[\"/Users/steve\", (C:\\Users\\steve)]", "[\"/Users/********\", (C:\\Users\\********)]");
        row(R"(C:\Users\Steve Miller\AppData, C:/Users/Steve Miller/x)",
            R"(C:\Users\********\AppData, C:/Users/********/x)");
        row("/home/steve is on the disk /dev/sda", "/home/******** is on the disk /dev/sda");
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
