// SPDX-License-Identifier: GPL-3.0-or-later
#include "launch/ServerPingTask.h"

#include "kit/StatusServer.h"
#include "launch/McClient.h"

#include <QSignalSpy>
#include <QTest>

using namespace std::chrono_literals;

// Runs ServerPingTask, and once the McClient below it, against a StatusServer on the local machine
// that sends prepared bytes or stays silent. The table covers valid answers, cut or malformed
// packets and lost connections, and each row names the expected player count and failure text. The
// remaining tests look at the timeout, a failed name lookup and the exact bytes that the client
// sends.
class tst_ServerPingTask : public QObject
{
    Q_OBJECT

    static void runPing(ServerPingTask& ping)
    {
        // wait() notices only signals that arrive while it runs, so a ping that finished inside
        // start() would fail here. The result has to come through the event loop.
        QSignalSpy finished(&ping, &Task::finished);
        ping.start();
        QVERIFY(finished.wait());
    }

private slots:
    void understandsAnswer_data()
    {
        QTest::addColumn<QList<QByteArray>>("pieces");
        QTest::addColumn<int>("players");
        QTest::addColumn<QString>("reason");

        const QByteArray good = StatusServer::withPlayers(7);
        const auto say = [](const QByteArray& json, int id = 0) { return StatusServer::packet(json, id); };
        // A row without a reason expects success. Failures go with -1 players, which keeps them
        // apart from a server with 0 players.
        const auto row = [](const char* name, const QList<QByteArray>& pieces, int players,
                            const QString& reason = {}) { QTest::newRow(name) << pieces << players << reason; };
        row("whole", {good}, 7);
        // Cuts the packet after byte 1 and after byte 6, so the client has to keep an incomplete
        // packet until the rest arrives.
        row("in pieces", {good.first(1), good.sliced(1, 5), good.sliced(6)}, 7);
        row("more than announced", {StatusServer::packet(R"({"players":{"online":7}} and more)", 0, 5)}, 7);
        // Valid JSON without a whole number of players is no failure and counts as 0. That
        // includes the text "7" and the fraction 3.5.
        row("no players", {say("{}")}, 0);
        row("no number", {say(R"({"players":{"online":"7"}})")}, 0);
        row("part of a player", {say(R"({"players":{"online":3.5}})")}, 0);
        row("a list", {say(R"([1, 2])")}, 0);

        row("other packet", {say("{}", 0x1f)}, -1, "Packet ID doesn't match expected value (0x00 vs 0x1f)");
        row("no JSON", {say("no JSON")}, -1, "illegal value");
        row("deep JSON", {say(QByteArray(100'000, '['))}, -1, "too deeply nested document");
        row("hangs up", {}, -1, "Socket disconnected: The remote host closed the connection");
        row("hangs up within the answer", {good.chopped(1)}, -1,
            "Socket disconnected: The remote host closed the connection");
        // The packet announces 4 bytes, and each of them has the top bit set, which promises
        // another byte of the number. The packet is over before the number is.
        row("ends within a number", {"\x04\x80\x80\x80\x80"}, -1, "No more bytes to read");
        const QString tooBig = "VarInt is too big";
        row("endless number", {QByteArray(5, '\xff')}, -1, tooBig);
        // These five bytes encode -1 in 32 bits.
        row("negative length", {"\xff\xff\xff\xff\x0f"}, -1, tooBig);
        // The lower three groups of 7 bits are zero and the fourth is 1, which makes 2,097,152,
        // one more than three bytes can express. The size is given because the literal contains a
        // zero byte.
        row("more than the game takes", {QByteArray("\x80\x80\x80\x01\x00", 5)}, -1, tooBig);
    }

    void understandsAnswer()
    {
        QFETCH(QList<QByteArray>, pieces);
        const StatusServer server(pieces);
        ServerPingTask ping("127.0.0.1", server.port());
        runPing(ping);
        QTEST(ping.failReason(), "reason");
        QTEST(ping.onlinePlayers(), "players");
    }

    void givesSilentServerUp()
    {
        const StatusServer server({}, StatusServer::Hold);
        ServerPingTask ping("127.0.0.1", server.port(), 100ms);
        runPing(ping);
        QCOMPARE(ping.failReason(), "The server did not answer in time");
        // Giving up must not lead to a second attempt.
        QCOMPARE(server.connections(), 1);
        QTRY_VERIFY(ping.findChildren<McClient*>().isEmpty()); // the connection is closed too
    }

    void failsWithoutAddress()
    {
        ServerPingTask ping(QString(64, 'a'), 25565); // too long for the DNS, so no query is sent
        runPing(ping);
        QCOMPARE(ping.failReason(), "A record lookup failed");
    }

    /// A service record may name another host, but the server expects the name that the player entered.
    void asksInPacketsOfTheGame()
    {
        const StatusServer server({StatusServer::withPlayers(0)});
        // Each character takes two bytes in UTF-8, so a length counted in characters would show up
        // as 70. As 140 is above 127, the length itself needs two bytes.
        const QString name(70, QChar(0xfc)); // 140 bytes
        McClient client(nullptr, name, "127.0.0.1", server.port());
        QSignalSpy finished(&client, &McClient::finished);
        client.getStatusData();
        QVERIFY(finished.wait());
        QVERIFY(!finished.wait(50)); // the server then hangs up, which must not emit a second result

        // 9401 is the packet length 20 + 128 = 148: 1 byte for the ID, 2 for 8005, 2 for the name
        // length, 140 for the name, 2 for the port and 1 at the end. 8c01 is 12 + 128 = 140.
        QByteArray expected = QByteArray::fromHex("9401 00 8005 8c01") + name.toUtf8();
        // The port goes out with its high byte first.
        expected.append(char(server.port() >> 8)).append(char(server.port()));
        // The first 01 ends the long packet. 0100 is a second packet, of length 1 with ID 0.
        expected += QByteArray::fromHex("01 0100");
        QCOMPARE(server.received(), expected);
    }
};

QTEST_GUILESS_MAIN(tst_ServerPingTask)
#include "tst_ServerPingTask.moc"
