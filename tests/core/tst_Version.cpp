// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/Version.h"

#include <QTest>

#include <algorithm>
#include <vector>

// Checks that versions compare in a usable order. Listed pairs must be strictly lower and higher,
// some different texts must count as equal, and finally a large set of short generated strings is
// compared pair by pair.
class tst_Version : public QObject
{
    Q_OBJECT

private slots:
    void orders_data()
    {
        QTest::addColumn<QString>("lower");
        QTest::addColumn<QString>("higher");

        // Parts compare as numbers, so 9 is below 10 in "1.9" and "1.10". A suffix such as "-rc1"
        // ranks below the bare version, but an additional ".0" ranks above it.
        for (const auto& [lower, higher] : std::initializer_list<std::pair<const char*, const char*>>{
                 {"1.9", "1.10"},
                 {"1.2.9", "1.2.10"},
                 {"1.0-rc1", "1.0"},
                 {"1.0 beta", "1.0"},
                 {"1.0--pre", "1.0"},
                 {"1.0", "1.0.1"},
                 {"1.0", "1.0.0"},
                 {"1.0-rc", "1.0.1"},
                 {"1.0-rc.1", "1.0-rc.2"},
                 {"1.20-rc1", "1.20-5"},
                 {"1.1", "1.a"},
                 {"1.0", "1.0-"},
                 {"", "0.1"},
                 {"1.7.10-pre4", "1.7.10"},
                 {"1.7.10", "1.7.10-10.13.4.1614"},
             })
            QTest::addRow("%s < %s", lower, higher) << lower << higher;
    }
    void orders()
    {
        QFETCH(QString, lower);
        QFETCH(QString, higher);
        QVERIFY(Version(lower) < Version(higher));
        QVERIFY(Version(higher) > Version(lower));
        QVERIFY(Version(lower) != Version(higher));
    }

    void ignoresZerosAndBuildMetadata()
    {
        QCOMPARE(Version("007"), Version("7"));
        QCOMPARE(Version("1.0"), Version("1.00"));
        QCOMPARE(Version("2.0+build7"), Version("2.0"));
        // What follows a plus is ignored in comparisons, so nothing is left here and the version
        // equals an empty one, though its text is kept.
        QCOMPARE(Version("+1.0"), Version());
        QCOMPARE(Version("+1.0").toString(), "+1.0");
    }

    /// Sorting is undefined unless the order is transitive. Sorted versions fall into groups of equal ones; when every
    /// group is below every later one, the order is total and transitive.
    void orderHasNoCircle()
    {
        std::vector<Version> versions{Version()};
        // Each round appends each of nine characters to the strings of the round before, giving 1
        // + 9 + 81 + 729 = 820 versions. The end is fixed before the inner loop because the vector
        // grows inside it.
        for (std::size_t length = 0, from = 0; length < 3; ++length)
            for (const std::size_t to = versions.size(); from < to; ++from)
                for (const char16_t c : {u'0', u'1', u'2', u'.', u'-', u' ', u'a', u'+', u'٣'})
                    versions.emplace_back(versions[from].toString() + c);

        std::sort(versions.begin(), versions.end());
        std::vector<int> group{0};
        // The group number rises only where sorted neighbours differ: "1", "01", "2" would get 0,
        // 0, 1.
        for (std::size_t i = 1; i < versions.size(); ++i)
            group.push_back(group.back() + (versions[i - 1] == versions[i] ? 0 : 1));
        for (std::size_t i = 0; i < versions.size(); ++i)
            for (std::size_t j = 0; j < versions.size(); ++j)
                if ((versions[i] <=> versions[j]) != (group[i] <=> group[j]))
                    QFAIL(qPrintable(versions[i].toString() + " against " + versions[j].toString()));
    }
};

QTEST_GUILESS_MAIN(tst_Version)
#include "tst_Version.moc"
