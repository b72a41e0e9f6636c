// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/SearchFilter.h"

#include <QTest>

using ModPlatform::Side;

// Checks how search results are matched against the wanted side and game versions. The sides come
// from a table in which a row holds the wanted side, the offered side and the expected answer; the
// versions are set on a SearchFilter directly.
class tst_SearchFilter : public QObject
{
    Q_OBJECT

private slots:
    void sides_data()
    {
        QTest::addColumn<Side>("wanted");
        QTest::addColumn<Side>("offered");
        QTest::addColumn<bool>("fits");

        QTest::newRow("the same one") << Side::Client << Side::Client << true;
        QTest::newRow("the other one") << Side::Client << Side::Server << false;
        QTest::newRow("the other way around") << Side::Server << Side::Client << false;
        QTest::newRow("offered for both") << Side::Server << Side::Both << true;
        QTest::newRow("wanted for both") << Side::Both << Side::Client << true;
        // Without a wish, any side fits.
        QTest::newRow("nothing wanted") << Side::NoSide << Side::Server << true;
    }

    void sides()
    {
        QFETCH(Side, wanted);
        QFETCH(Side, offered);
        QTEST(ResourceDownload::checkSide(wanted, offered), "fits");
    }

    /// "1.20" and "1.20.0" are equal versions, but platforms compare the texts.
    void gameVersionsAreComparedAsTexts()
    {
        SearchFilter filter;
        // No versions are set yet, and an empty filter accepts everything.
        QVERIFY(filter.matchesGameVersions({"1.20"}));
        filter.gameVersions = {Version("1.20"), Version("1.20.1")};
        // One common version is enough: 1.20.1 is in both lists, while 1.19.4 is ignored.
        QVERIFY(filter.matchesGameVersions({"1.19.4", "1.20.1"}));
        QVERIFY(!filter.matchesGameVersions({"1.20.0"}));
    }
};

QTEST_MAIN(tst_SearchFilter)
#include "tst_SearchFilter.moc"
