// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/JavaVersion.h"

#include <QTest>

// Checks how JavaVersion reads the version texts of Java runtimes, writes versions made from
// numbers, orders them and derives features from them. The table gives major, minor and security
// number and the prerelease for each text. The order matters to the feature tests too, which probe
// both sides of the versions where a feature begins or ends.
class tst_JavaVersion : public QObject
{
    Q_OBJECT

private slots:
    void parse_data();
    void parse();
    void fromNumbers();
    void order();
    void features();
};

void tst_JavaVersion::parse_data()
{
    QTest::addColumn<QString>("text");
    QTest::addColumn<QList<int>>("numbers");
    QTest::addColumn<QString>("prerelease");

    // The leading "1." of old versions is dropped, so 8 becomes the major number, and the number
    // behind the underscore is the security number.
    QTest::newRow("Java 8") << "1.8.0_292-b10" << QList{8, 0, 292} << "b10";
    QTest::newRow("Java 8, short") << "1.8" << QList{8, 0, 0} << "";
    QTest::newRow("three numbers") << "17.0.2" << QList{17, 0, 2} << "";
    // What follows the plus sign goes neither into the numbers nor into the prerelease.
    QTest::newRow("with a build") << "17.0.2+8" << QList{17, 0, 2} << "";
    QTest::newRow("early access") << "21-ea" << QList{21, 0, 0} << "ea";
    QTest::newRow("behind a word") << "openjdk 21" << QList{21, 0, 0} << "";
    // Only a 1 followed by a dot is dropped, so 10 stays whole.
    QTest::newRow("ten is not one") << "10.0.1" << QList{10, 0, 1} << "";
    // The number exceeds the range of int and becomes 0, yet the version still counts as
    // parseable.
    QTest::newRow("too large a number") << "99999999999" << QList{0, 0, 0} << "";
}

void tst_JavaVersion::parse()
{
    QFETCH(QString, text);
    QFETCH(QList<int>, numbers);
    QFETCH(QString, prerelease);

    const JavaVersion version(text);
    QVERIFY(version.isParseable());
    QCOMPARE(QList<int>({version.major(), version.minor(), version.security()}), numbers);
    QCOMPARE(version.prerelease(), prerelease);
    // A parsed version returns its text as it was given, not rebuilt from the numbers.
    QCOMPARE(version.toString(), text);
}

void tst_JavaVersion::fromNumbers()
{
    QCOMPARE(JavaVersion(17, 0, 10, 7).toString(), "17.0.10.7");
    QCOMPARE(JavaVersion(21, 0, 0).toString(), "21");
    // Zeros at the end are left out, as in "21", unless a build number follows them.
    QCOMPARE(JavaVersion(8, 0, 0, 392).toString(), "8.0.0.392");
    QCOMPARE(JavaVersion(17, 1, 0).toString(), "17.1");
    // With a build number a version ranks below the same one without it, as a prerelease does.
    QVERIFY(JavaVersion(17, 0, 2, 8) < JavaVersion(17, 0, 2));
}

void tst_JavaVersion::order()
{
    // Neighbours are compared as numbers, so 11.0.2 comes before 11.0.10, and prereleases come
    // before the release: 17-ea, 17-rc, 17.
    const QStringList ascending{"1.8.0_292", "11.0.2", "11.0.10", "17-ea", "17-rc", "17", "17.0.1"};
    for (int i = 1; i < ascending.size(); ++i) {
        const JavaVersion before(ascending[i - 1]);
        const JavaVersion after(ascending[i]);
        QVERIFY2(before < after && after > before && !(after < before), qPrintable(ascending[i]));
    }
    QVERIFY(JavaVersion("1.8") == JavaVersion("8"));
    QVERIFY(JavaVersion("17") < JavaVersion("java")); // compared as texts
}

void tst_JavaVersion::features()
{
    // A text without a version is treated like an old Java.
    QVERIFY(JavaVersion("java").requiresPermGen());
    QVERIFY(JavaVersion("1.7.0_80").requiresPermGen());
    QVERIFY(!JavaVersion("1.8").requiresPermGen());
    QVERIFY(!JavaVersion("1.8").isModular());
    QVERIFY(JavaVersion("9").isModular());
    QVERIFY(!JavaVersion("17").defaultsToUtf8());
    QVERIFY(JavaVersion("18").defaultsToUtf8());
}

QTEST_GUILESS_MAIN(tst_JavaVersion)
#include "tst_JavaVersion.moc"
