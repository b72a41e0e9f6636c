// SPDX-License-Identifier: GPL-3.0-or-later
#include "launch/MessageLevel.h"

#include <QTest>

// Checks how MessageLevel is split off the front of a log line, once for lines marked `!![LEVEL]!`
// and once for launcher lines made of a time, a level word and a colon. Each data function fills a
// table of line, expected level and expected rest, and the test of the same name runs once for
// every row. The last test covers levels that are compared inside a QVariant.
class tst_MessageLevel : public QObject
{
    Q_OBJECT

private slots:
    void takesLevelOffLine_data()
    {
        QTest::addColumn<QString>("line");
        QTest::addColumn<MessageLevel>("level");
        QTest::addColumn<QString>("rest");

        QTest::newRow("any case") << "!![error]!boom" << MessageLevel(MessageLevel::Error) << "boom";
        QTest::newRow("short word") << "!![WARN]!Low memory" << MessageLevel(MessageLevel::Warning) << "Low memory";
        // An empty or unknown word still makes a complete marker: it is cut off the line, while
        // the level stays the default one.
        QTest::newRow("no word") << "!![]!x" << MessageLevel() << "x";
        QTest::newRow("blank in word") << "!![INFO ]!x" << MessageLevel() << "x";
        // Without a marker at the very start, or without its closing `]!`, the line must come back
        // unchanged.
        QTest::newRow("not at the start") << "x !![INFO]!" << MessageLevel() << "x !![INFO]!";
        QTest::newRow("not closed") << "!![INFO] x" << MessageLevel() << "!![INFO] x";
    }

    void takesLevelOffLine()
    {
        QFETCH(QString, line);
        QFETCH(MessageLevel, level);
        // This call shortens `line` itself, so the rest can be compared only afterwards.
        QCOMPARE(MessageLevel::takeFromLine(line), level);
        QTEST(line, "rest");
    }

    void takesLevelOffLauncherLine_data()
    {
        QTest::addColumn<QString>("line");
        QTest::addColumn<MessageLevel>("level");
        QTest::addColumn<QString>("rest");

        QTest::newRow("debug") << "  0.512 Debug: [launcher.task] Started: 1" << MessageLevel(MessageLevel::Debug)
                               << "[launcher.task] Started: 1";
        QTest::newRow("critical") << "12.000 Critical: x" << MessageLevel(MessageLevel::Error) << "x";
        QTest::newRow("ends with the colon") << "1.0 Fatal:" << MessageLevel(MessageLevel::Fatal) << "";
        // The time and the blanks go only together with a level, so here even the outer blanks
        // must survive.
        QTest::newRow("only a time") << " 12.5 " << MessageLevel() << " 12.5 ";
        QTest::newRow("no colon") << "1.0 Debug x" << MessageLevel() << "1.0 Debug x";
    }

    void takesLevelOffLauncherLine()
    {
        QFETCH(QString, line);
        QFETCH(MessageLevel, level);
        QCOMPARE(MessageLevel::takeFromLauncherLine(line), level);
        QTEST(line, "rest");
    }

    void comparesInsideVariants()
    {
        const auto warning = QVariant::fromValue(MessageLevel(MessageLevel::Warning));
        QVERIFY(warning == QVariant::fromValue(MessageLevel(MessageLevel::Warning)));
        QVERIFY(QVariant::compare(warning, QVariant::fromValue(MessageLevel(MessageLevel::Error))) < 0);
    }
};

QTEST_GUILESS_MAIN(tst_MessageLevel)
#include "tst_MessageLevel.moc"
