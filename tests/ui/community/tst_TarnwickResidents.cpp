// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickResidents.h"

#include "LinkedPlayer.h"
#include "kit/TestPicture.h"

#include <QElapsedTimer>
#include <QLabel>
#include <QScopedValueRollback>
#include <QTest>

using namespace std::chrono_literals;

namespace {

// Drives the strip of residents against canned web answers and checks the texts, tiles and faces
// it shows. Each test registers the answers first, builds the strip on the player's session and
// network, then signs in. Answers arrive through the event loop, so what depends on them is
// awaited with the QTRY macros, while a plain QCOMPARE or QVERIFY after a call demands that the
// strip has already changed.
const QByteArray residentsPath = LinkedPlayer::path("residents");

QByteArray list(const QByteArray& residents)
{
    return "{\"version\": 1, \"residents\": [" + residents + "]}";
}

} // namespace

class tst_TarnwickResidents : public QObject
{
    Q_OBJECT

private slots:
    void tellsWhoIsOnline_data()
    {
        QTest::addColumn<QByteArray>("answer");
        QTest::addColumn<QString>("summary");
        QTest::addColumn<QStringList>("tiles");
        const QString unavailable = "Présence des habitants indisponible.";
        const QByteArray steve = R"({"name": "Steve", "online": true})";
        // Names are shown in small letters, and neither presence nor the order of the answer
        // decides the order of the tiles: ALEX_1 is offline and sent second, yet comes first. One
        // player online takes the singular.
        QTest::newRow("one") << list(steve + R"(, {"name": "ALEX_1", "online": false})") << "Habitant en ligne · 1/2"
                             << QStringList{"alex_1 · Déconnecté", "steve · En ligne"};
        QTest::newRow("two") << list(steve + R"(, {"name": "alex", "online": true})") << "Habitants en ligne · 2/2"
                             << QStringList{"alex · En ligne", "steve · En ligne"};
        QTest::newRow("none") << list("") << "Habitants en ligne · 0/0" << QStringList();
        // Names that differ only in capitals are the same resident, and one bad entry makes the
        // whole answer unavailable, so the sound entry gives no tile either.
        QTest::newRow("twice") << list(steve + R"(, {"name": "STEVE", "online": true})") << unavailable
                               << QStringList();
        QTest::newRow("no player") << list(steve + R"(, {"name": "a-b", "online": true})") << unavailable
                                   << QStringList();
        QTest::newRow("number") << list(R"({"name": "Steve", "online": 1})") << unavailable << QStringList();
        QTest::newRow("other version") << QByteArray(R"({"version": 2, "residents": []})") << unavailable
                                       << QStringList();
        // JSON allows trailing spaces, so the list stays sound and only its length, one byte over
        // 2 MiB, can be the reason for the refusal.
        QTest::newRow("too long") << list(steve).leftJustified(2 * 1024 * 1024 + 1) << unavailable << QStringList();
        QTest::newRow("no list") << QByteArray(R"({"version": 1})") << unavailable << QStringList();
    }

    void tellsWhoIsOnline()
    {
        QFETCH(QByteArray, answer);
        QFETCH(QString, summary);
        LinkedPlayer player;
        player.m_site.on(residentsPath, Answer(answer));
        const TarnwickResidents strip(&player.m_session, &player.m_services.m_network);
        QCOMPARE(summaryOf(strip), "Connectez Discord pour voir les habitants.");
        player.signIn();
        QCOMPARE(summaryOf(strip), "Chargement des habitants…");
        QTRY_COMPARE(summaryOf(strip), summary);
        QStringList tiles;
        for (const QLabel* tile : tilesOf(strip))
            tiles += tile->accessibleName();
        QTEST(tiles, "tiles");
    }

    void keepsFacesAndAsksAgainForMissingOnes()
    {
        // The delay is static and so shared by the tests; the rollback restores it even when a
        // failed check returns early.
        const QScopedValueRollback<std::chrono::milliseconds> delay(TarnwickResidents::s_faceRetryDelay, 0ms);
        LinkedPlayer player;
        player.m_site.on(residentsPath,
                         Answer(list(R"({"name": "alex", "online": false}, {"name": "steve", "online": true})")));
        player.m_site.on("/render/FACE/alex/JAVA", Answer(testPicture(64, 64)));
        player.m_site.answers("/render/FACE/steve/JAVA", {Answer(404), Answer(testPicture(64, 64))});
        TarnwickResidents strip(&player.m_session, &player.m_services.m_network);
        player.signIn();
        QTRY_COMPARE(tilesOf(strip).size(), 2);
        const QList<QLabel*> tiles = tilesOf(strip);
        // The same picture is red at this point on the online tile below; Qt's qGray turns pure
        // red into 255 * 11 / 32 = 87.
        QTRY_COMPARE(tiles[0]->pixmap().toImage().pixelColor(9, 9), QColor(87, 87, 87)); // offline players are grey
        QTRY_COMPARE(player.m_site.hits("/render/FACE/steve/JAVA"), 1);
        QCOMPARE(tiles[1]->text(), "S");

        // Each try reloads before it looks, because a reload made before the 404 is handled may
        // not ask again. The inner parentheses keep the comma from splitting the macro's argument.
        // The labels taken above must survive these reloads.
        QTRY_VERIFY((strip.reload(), tiles[1]->pixmap().toImage().pixelColor(9, 9) == Qt::red));
        strip.setFrench(false);
        QCOMPARE(summaryOf(strip), "Residents online · 1/2");
        QVERIFY(!tilesOf(strip)[1]->pixmap().isNull());
        QCOMPARE(player.m_site.hits("/render/FACE/alex/JAVA"), 1);
        QCOMPARE(player.m_site.hits("/render/FACE/steve/JAVA"), 2);
    }

    void asksLessAndLessOftenWhileRefused()
    {
        const QScopedValueRollback<std::chrono::milliseconds> delay(TarnwickResidents::s_faceRetryDelay, 10ms);
        LinkedPlayer player;
        player.m_site.on(residentsPath, Answer(list(R"({"name": "steve", "online": true})")));
        player.m_site.on("/render/FACE/steve/JAVA", Answer(503));
        TarnwickResidents strip(&player.m_session, &player.m_services.m_network);
        QElapsedTimer time;
        time.start();
        player.signIn();
        while (player.m_site.hits("/render/FACE/steve/JAVA") < 5) {
            strip.reload();
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
        }
        // Five requests have four pauses between them, each twice the one before, so at least 150
        // ms must pass however often the loop reloads. Only this lower bound is checked, so a slow
        // machine does not fail the test.
        QVERIFY(time.elapsed() >= 10 + 20 + 40 + 80);
    }

    void showsTheNewSkinOfThePlayer()
    {
        LinkedPlayer player;
        player.m_site.on(residentsPath, Answer(list(R"({"name": "steve", "online": true})")));
        player.m_site.on("/render/FACE/steve/JAVA", Answer(testPicture(64, 64)));
        const TarnwickResidents strip(&player.m_session, &player.m_services.m_network);
        player.signIn();
        QTRY_COMPARE(tilesOf(strip).size(), 1);
        const auto face = [&strip] { return tilesOf(strip)[0]->pixmap().toImage(); };
        QTRY_VERIFY(!face().isNull());
        const QImage old = face();
        player.wear(patternPicture("new", {64, 64}));
        QVERIFY(face() != old);
    }

    void forgetsThemWithTheLink()
    {
        LinkedPlayer player;
        // The second list never arrives, so the reload is still under way when the account is
        // disconnected.
        player.m_site.answers(residentsPath, {Answer(list(R"({"name": "steve", "online": true})")), Answer::never()});
        TarnwickResidents strip(&player.m_session, &player.m_services.m_network);
        player.signIn();
        QTRY_COMPARE(tilesOf(strip).size(), 1);
        strip.reload();
        QTRY_COMPARE(player.m_site.hits(residentsPath), 2);
        player.m_session.disconnectAccount();
        QCOMPARE(summaryOf(strip), "Connectez Discord pour voir les habitants.");
        QVERIFY(tilesOf(strip).isEmpty());
    }

private:
    static QString summaryOf(const TarnwickResidents& strip)
    {
        return strip.findChild<QLabel*>("residentSummary")->text();
    }

    static QList<QLabel*> tilesOf(const TarnwickResidents& strip)
    {
        // The order of findChildren decides what tiles[0] and tiles[1] mean in the tests. A label
        // without the property yields an invalid QVariant, which toBool turns into false, so it is
        // dropped.
        QList<QLabel*> tiles = strip.findChildren<QLabel*>();
        tiles.removeIf([](const QLabel* label) { return !label->property("residentFace").toBool(); });
        return tiles;
    }
};

QTEST_MAIN(tst_TarnwickResidents)
#include "tst_TarnwickResidents.moc"
