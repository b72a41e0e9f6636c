// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/VersionProxyModel.h"

#include "TestVersionList.h"
#include "kit/Widgets.h"
#include "meta/VersionList.h"

#include <QAbstractItemModelTester>
#include <QDateTime>
#include <QTest>
#include <QTimeZone>

using List = BaseVersionList;

// Checks how VersionProxyModel presents a version list: its columns and titles, the order and
// filtering of rows, the marks on a version, the lookups, and its reaction to changes in the list.
// Each test sets up its own TestVersionList, puts the proxy over it with setSourceModel() and then
// reads the proxy. Slots ending in _data supply the rows for the slot of the same name. Where a
// QAbstractItemModelTester is used, it is attached before the list, so that it also watches the
// switch from no source to the list.
class tst_VersionProxyModel : public QObject
{
    Q_OBJECT

private slots:
    void initTestCase()
    {
        // marksVersions() compares icons by their theme name, so the theme has to be in place
        // before the first test runs.
        QIcon::setThemeSearchPaths({":/icons"});
        QIcon::setThemeName("bellweir");
    }

    void hasAColumnForWhatTheListKnows_data()
    {
        QTest::addColumn<QList<int>>("moreRoles");
        QTest::addColumn<QStringList>("titles");
        QTest::newRow("plain") << QList<int>() << QStringList{"Version", "Type"};
        // Three roles add just one column, Released; the game version and the recommendation get
        // no column of their own.
        QTest::newRow("games") << QList<int>{List::ParentGameVersionRole, Meta::VersionList::TimeRole,
                                             List::RecommendedRole}
                               << QStringList{"Version", "Released", "Type"};
        QTest::newRow("installed Java") << QList<int>{List::PathRole, List::ArchitectureRole}
                                        << QStringList{"Version", "Architecture", "Path", "Type"};
        // The roles come as branch, major version, name, but the titles as name, major version,
        // branch: the proxy has its own column order, with Type last.
        QTest::newRow("offered Java") << QList<int>{List::BranchRole, List::JavaMajorRole, List::JavaNameRole}
                                      << QStringList{"Version", "Java Name", "Major Version", "Branch", "Type"};
    }

    void hasAColumnForWhatTheListKnows()
    {
        QFETCH(QList<int>, moreRoles);
        TestVersionList list({{{List::VersionRole, "1"}}}, moreRoles);
        VersionProxyModel proxy;
        QAbstractItemModelTester tester(&proxy);
        proxy.setSourceModel(&list);
        QStringList titles;
        for (int column = 0; column < proxy.columnCount(); ++column)
            titles.append(proxy.headerData(column, Qt::Horizontal).toString());
        QTEST(titles, "titles");

        // Without a source the proxy has to be empty again instead of keeping the columns of the
        // former list.
        proxy.setSourceModel(nullptr);
        QCOMPARE(proxy.columnCount(), 0);
        QCOMPARE(proxy.rowCount(), 0);
    }

    void listsTheNewestFirstAndOnlyWhatPasses()
    {
        // Sort values count as numbers. Compared as text, "5" would rank above "20" and "100", and
        // the rows would come out in just the opposite order.
        TestVersionList list({
            {{List::VersionRole, "1.0"}, {List::SortRole, 5}, {List::TypeRole, "release"}},
            {{List::VersionRole, "1.1-PRE"}, {List::SortRole, 20}, {List::TypeRole, "snapshot"}},
            {{List::VersionRole, "1.1"}, {List::SortRole, 100}, {List::TypeRole, "release"}},
        });
        VersionProxyModel proxy;
        QAbstractItemModelTester tester(&proxy);
        proxy.setSourceModel(&list);
        QCOMPARE(rowsOf(proxy), QStringList({"1.1", "1.1-PRE", "1.0"}));

        // A search matches any part of the name and ignores case: "1-pre" is found inside
        // "1.1-PRE".
        proxy.setSearch("1-pre");
        QCOMPARE(rowsOf(proxy), QStringList({"1.1-PRE"}));
        // A row must pass both search and filter. The one row that the search leaves is a
        // snapshot, so nothing remains.
        proxy.setFilter(List::TypeRole, Filters::equals("release"));
        QCOMPARE(rowsOf(proxy), QStringList());
        proxy.setSearch("");
        QCOMPARE(rowsOf(proxy), QStringList({"1.1", "1.0"}));
        // A second filter on the same role replaces the first; if both applied, no row could pass.
        proxy.setFilter(List::TypeRole, Filters::equals("snapshot"));
        QCOMPARE(rowsOf(proxy), QStringList({"1.1-PRE"}));

        // This search alone would hide "1.0", so three rows show that clearFilters() drops the
        // search along with the filter.
        proxy.setSearch("1.1");
        proxy.clearFilters();
        QCOMPARE(proxy.rowCount(), 3);
    }

    void marksVersions_data()
    {
        QTest::addColumn<QList<int>>("moreRoles");
        QTest::addColumn<bool>("recommended");
        QTest::addColumn<bool>("latest");
        QTest::addColumn<QString>("toolTip");
        QTest::addColumn<QString>("icon"); // "-": an empty icon; "": none
        const QList<int> both{List::RecommendedRole, List::LatestRole};
        // With both marks set, the recommendation wins for tooltip and icon.
        QTest::newRow("both") << both << true << true << "Recommended"
                              << "star";
        QTest::newRow("latest") << both << false << true << "Latest"
                                << "bug";
        QTest::newRow("neither") << both << false << false << "1.0"
                                 << "-";
        // The version carries the mark, but the list does not report LatestRole, so the mark has
        // no effect.
        QTest::newRow("latest, which the list does not tell")
            << QList<int>{List::RecommendedRole} << false << true << "1.0"
            << "-";
        // A list that does not report RecommendedRole gets no decoration at all, not even an empty
        // one, whatever its versions carry.
        QTest::newRow("list without recommendations") << QList<int>{List::LatestRole} << true << true << "1.0"
                                                      << "";
    }

    void marksVersions()
    {
        QFETCH(QList<int>, moreRoles);
        QFETCH(bool, recommended);
        QFETCH(bool, latest);
        TestVersionList list(
            {{{List::VersionRole, "1.0"}, {List::RecommendedRole, recommended}, {List::LatestRole, latest}}},
            moreRoles);
        VersionProxyModel proxy;
        proxy.setSourceModel(&list);

        const QModelIndex name = proxy.index(0, 0);
        QTEST(name.data(Qt::ToolTipRole).toString(), "toolTip");
        const QVariant decoration = name.data(Qt::DecorationRole);
        const bool isPixmap = decoration.userType() == QMetaType::QPixmap;
        // An invalid variant converts to a null QIcon with an empty name, so "" means no
        // decoration, while a pixmap becomes "-".
        QTEST(isPixmap ? "-" : decoration.value<QIcon>().name(), "icon");

        const QModelIndex type = proxy.index(0, 1);
        QCOMPARE(type.data(Qt::ToolTipRole), "1.0");
        QVERIFY(!type.data(Qt::DecorationRole).isValid());
    }

    void findsVersions()
    {
        TestVersionList list(
            {
                {{List::VersionRole, "a"}, {List::RecommendedRole, true}},
                {{List::VersionRole, "b"}},
                {{List::VersionRole, "c"}, {List::RecommendedRole, true}},
                {{List::VersionRole, "b"}},
            },
            {List::RecommendedRole, Meta::VersionList::TimeRole});
        // At UTC+2 and further east this moment already falls on the 19th. In such zones the 18th
        // expected below holds only if the date is taken in UTC.
        list.change(1, Meta::VersionList::TimeRole, QDateTime({2011, 11, 18}, {22, 0}, QTimeZone::utc()));
        VersionProxyModel proxy;
        QVERIFY(!proxy.getRecommended().isValid());
        QVERIFY(!proxy.getVersion("a").isValid());

        proxy.setSourceModel(&list);
        // Rows 0 and 2 are recommended, and "b" is in rows 1 and 3: both lookups return the last
        // match.
        QCOMPARE(proxy.getRecommended().row(), 2);
        QCOMPARE(proxy.getVersion("b").row(), 3);
        // Unlike the search, this lookup respects case.
        QVERIFY(!proxy.getVersion("B").isValid());
        // No "b" is recommended, so getRecommended() falls back to the first row that passes the
        // filter.
        proxy.setFilter(List::VersionRole, Filters::equals("b"));
        QCOMPARE(proxy.getRecommended().row(), 0);

        proxy.setCurrentVersion("b");
        // Only the displayed text gets the suffix; VersionRole still yields the bare name.
        QCOMPARE(proxy.index(0, 0).data(), "b (installed)");
        QCOMPARE(proxy.index(0, 0).data(List::VersionRole), "b");
        QCOMPARE(proxy.index(0, 0).data(List::PathRole), QVariant());
        QCOMPARE(proxy.index(0, 1).data(), QDate(2011, 11, 18));
    }

    void followsTheList()
    {
        TestVersionList list;
        VersionProxyModel proxy;
        QAbstractItemModelTester tester(&proxy);
        proxy.setSourceModel(&list);
        for (const int time : {1, 2, 3})
            list.append({{List::VersionRole, QString::number(time)}, {List::SortRole, time}});
        QCOMPARE(rowsOf(proxy), QStringList({"3", "2", "1"}));

        // Persistent indexes, such as those of a selection, follow their rows when the order changes.
        const QPersistentModelIndex one = proxy.getVersion("1");
        // An index outside column 0 shows that the column survives the reordering too.
        const QPersistentModelIndex typeOfThree = proxy.getVersion("3").siblingAtColumn(1);
        // The argument is a row of the list, not of the proxy: row 0 is "1", whose sort value
        // rises from 1 to 4 and so passes that of "3".
        list.change(0, List::SortRole, 4);
        QCOMPARE(rowsOf(proxy), QStringList({"1", "3", "2"}));
        QCOMPARE(one.data(), "1");
        QCOMPARE(typeOfThree.row(), 1);
        QCOMPARE(typeOfThree.column(), 1);

        list.remove(0);
        QVERIFY(!one.isValid());
        QCOMPARE(rowsOf(proxy), QStringList({"3", "2"}));
        list.setVersions({{{List::VersionRole, "4"}}});
        QCOMPARE(rowsOf(proxy), QStringList({"4"}));
    }
};

QTEST_MAIN(tst_VersionProxyModel)
#include "tst_VersionProxyModel.moc"
