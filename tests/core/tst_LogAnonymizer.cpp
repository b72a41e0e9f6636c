// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/LogAnonymizer.h"

#include <QTest>

// Runs anonymizeLog() over short log texts and compares the whole result, so that a row checks
// both what has to be hidden and what has to stay as it is. Qt Test calls masks() once for each
// row that masks_data() adds. Text that is no valid Unicode can't be written as a literal in that
// table, so it has a test of its own.
class tst_LogAnonymizer : public QObject
{
    Q_OBJECT

private slots:
    void masks_data()
    {
        QTest::addColumn<QString>("log");
        QTest::addColumn<QString>("masked");
        // The input is also the name of the row, so a failure shows which text went wrong.
        const auto row = [](const char* log, const char* masked) { QTest::newRow(log) << log << masked; };
        row(R"(c:\users\Steve\AppData)", R"(C:\Users\********\AppData)");
        row("C:/Users/Steve/x", "C:/Users/********/x");
        row("in /home/steve/.local and /home/alex/x", "in /home/********/.local and /home/********/x");
        row("/Users/steve/Library", "/Users/********/Library");
        row("HOME=/home/steve\nPATH=/usr/bin", "HOME=/home/********\nPATH=/usr/bin");
        row("Home: /home/steve, games: /opt/games", "Home: /home/********, games: /opt/games");
        row("[\"/Users/steve\", (C:\\Users\\steve)]", "[\"/Users/********\", (C:\\Users\\********)]");
        // A name may contain a space: "Steve Miller" goes as a whole, because a separator follows
        // it. In the row with "/home/steve is on the disk /dev/sda", the name ends at the first
        // space, or the rest of the sentence would be lost.
        row(R"(C:\Users\Steve Miller\AppData, C:/Users/Steve Miller/x)",
            R"(C:\Users\********\AppData, C:/Users/********/x)");
        row("/home/steve is on the disk /dev/sda", "/home/******** is on the disk /dev/sda");
        row("/run/media/steve/disk, /media/steve/disk", "/run/media/********/disk, /media/********/disk");
        // A folder called media inside a longer path or a URL has no user's name after it.
        row("https://cdn.example/media/a.png, /opt/game/media/b.ogg",
            "https://cdn.example/media/a.png, /opt/game/media/b.ogg");
        // The letter before /media is not ASCII here, and still has to count as part of a longer
        // path.
        row("/home/steve/Media/Games, /opt/Café/media/b.ogg", "/home/********/Media/Games, /opt/Café/media/b.ogg");
        row("SHELL=/bin/sh\nUSERNAME=Steve Miller\nLANG=C", "SHELL=/bin/sh\nUSERNAME=********\nLANG=C");
        row("rw-s /tmp/hsperfdata_steve/2593", "rw-s /tmp/hsperfdata_********/2593");
        row("java.io.IOException: http://x/join?user=Steve&sessionId=token%3Aab%3A12&serverId=1",
            "java.io.IOException: http://x/join?user=Steve&sessionId=<SESSION_TOKEN>&serverId=1");
        row("http://x/join?sessionId=token:ab:12", "http://x/join?sessionId=<SESSION_TOKEN>");
        row("--accessToken eyJhbGciOiJSUzI1NiJ9.eyJzdWIiOiIx_In0.a-b --version 1", "--accessToken <TOKEN> --version 1");
        row("token%3AeyJhbGciOiJSUzI1NiJ9.eyJzdWIiOiIxIn0.ab%3A12", "token%3A<TOKEN>%3A12");
        row(R"({"a":"\u003deyJhbGciOiJSUzI1NiJ9.eyJzdWIiOiIxIn0.ab"})", R"({"a":"\u003d<TOKEN>"})");
        // "KeyJump" contains the "eyJ" with which the tokens above begin, but in the middle of a
        // word.
        row("net.example.KeyJumpHandlerRegistry.java", "net.example.KeyJumpHandlerRegistry.java");
        row("(Session ID is abc)", "(Session ID is <SESSION_TOKEN>)");
        row(R"(new refresh token: "M.C5")", R"(new refresh token: "<TOKEN>")");
        row(R"("device_code" :  "GA")", R"("device_code" :  "<DEVICE_CODE>")");
        row("Setting user: Steve", "Setting user: Steve");
    }

    void masks()
    {
        QFETCH(QString, log);
        QFETCH(QString, masked);
        // Changes the fetched copy in place.
        anonymizeLog(log);
        QCOMPARE(log, masked);
    }

    void masksBesideHalfACharacter()
    {
        // 0xd83d is the first half of a surrogate pair without its second half, so the text is not
        // valid UTF-16. The path after it must be masked all the same.
        QString log = QString(QChar(0xd83d)) + "/home/steve/";
        anonymizeLog(log);
        QVERIFY(log.endsWith("/home/********/"));
    }
};

QTEST_GUILESS_MAIN(tst_LogAnonymizer)
#include "tst_LogAnonymizer.moc"
