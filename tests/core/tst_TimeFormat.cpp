// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/TimeFormat.h"

#include <QTest>

#include <limits>

// Checks two duration formatters against exact texts, one for play times and one for remaining
// times. QTest runs the remaining-time test once per row of its data slot, each row giving
// seconds, a precision and the expected text.
class tst_TimeFormat : public QObject
{
    Q_OBJECT

private slots:
    void showsPlayTimes()
    {
        QCOMPARE(Time::prettifyDuration(59, false), "0min 59s");
        QCOMPARE(Time::prettifyDuration(3600, false), "1h 0min");
        QCOMPARE(Time::prettifyDuration(90000, false), "1d 1h 0min");
        // 90000 s are 86400 + 3600, so the line above shows one day and one hour, while the flag
        // folds the day into 24 + 1 = 25 hours.
        QCOMPARE(Time::prettifyDuration(90000, true), "25h 0min");
    }

    void showsRemainingTimes_data()
    {
        QTest::addColumn<double>("seconds");
        QTest::addColumn<int>("precision");
        QTest::addColumn<QString>("text");

        QTest::newRow("minutes") << 125.0 << 0 << " 2 m   5 s";
        QTest::newRow("hour") << 3600.0 << 0 << " 1 h   0 s";
        // The fraction is cut off, not rounded up to 60 seconds.
        QTest::newRow("seconds") << 59.9 << 0 << "59 s";
        QTest::newRow("day") << 86400.0 << 0 << "1days  0 s";
        QTest::newRow("everything") << 90061.0 << 0 << "1days  1 h   1 m   1 s";
        QTest::newRow("milliseconds wanted") << 3725.5 << 3 << " 1 h   2 m   5 s  500ms";
        // Below one second, milliseconds appear even with precision 0.
        QTest::newRow("milliseconds only") << 0.25 << 0 << "250ms";
        QTest::newRow("nothing") << 0.0 << 0 << "0ms";
        QTest::newRow("negative") << -5.0 << 0 << "- 5 s";
        QTest::newRow("no end") << std::numeric_limits<double>::infinity() << 0 << "unknown";
        QTest::newRow("not a number") << std::numeric_limits<double>::quiet_NaN() << 0 << "unknown";
    }
    void showsRemainingTimes()
    {
        QFETCH(double, seconds);
        QFETCH(int, precision);
        QFETCH(QString, text);
        QCOMPARE(Time::humanReadableDuration(seconds, precision), text);
    }
};

QTEST_GUILESS_MAIN(tst_TimeFormat)
#include "tst_TimeFormat.moc"
