// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/BaseVersionList.h"

#include <QTest>

namespace {

// Checks what BaseVersionList offers on top of its virtual methods: finding a version,
// recommending one and serving roles to views. FixedList supplies the rows from a list of texts
// and wraps each in a NamedVersion, which uses the text both as descriptor and as name.
struct NamedVersion : BaseVersion
{
    explicit NamedVersion(const QString& id) : id(id) {}

    QString descriptor() const override { return id; }
    QString name() const override { return id; }
    QString typeString() const override { return "release"; }

    QString id;
};

// at() makes a new version on every call and does not check the row. The texts can be changed from
// outside without any model signal.
struct FixedList : BaseVersionList
{
    explicit FixedList(const QStringList& ids) : ids(ids) {}

    Task::Ptr getLoadTask(bool /*forceReload*/) override { return nullptr; }
    bool isLoaded() override { return true; }
    BaseVersion::Ptr at(int row) const override { return std::make_shared<NamedVersion>(ids[row]); }
    int count() const override { return ids.size(); }
    void sortVersions() override {}
    void updateListData(QList<BaseVersion::Ptr> /*versions*/) override {}

    QStringList ids;
};

} // namespace

class tst_BaseVersionList : public QObject
{
    Q_OBJECT

private slots:
    void empty();
    void findsAndShows();
};

void tst_BaseVersionList::empty()
{
    FixedList list({});
    QCOMPARE(list.rowCount(), 0);
    QVERIFY(!list.getRecommended());
    QVERIFY(!list.findVersion("1"));
}

void tst_BaseVersionList::findsAndShows()
{
    FixedList list({"java17", "Java8", "jdk-17"});
    QCOMPARE(list.getRecommended()->descriptor(), "java17");
    QCOMPARE(list.findVersion("Java8")->descriptor(), "Java8");
    // Descriptors are compared with regard to case.
    QVERIFY(!list.findVersion("java8"));

    const auto major = [&](int row) { return list.data(list.index(row), BaseVersionList::JavaMajorRole).toString(); };
    QCOMPARE(major(0), "Java 17");
    // Only "java" in lower case directly before the number is rewritten. Other texts are shown as
    // they are.
    QCOMPARE(major(1), "Java8");
    QCOMPARE(major(2), "jdk-17");

    const auto last = list.index(2);
    QCOMPARE(last.data(BaseVersionList::VersionPointerRole).value<BaseVersion::Ptr>()->name(), "jdk-17");
    // No signal announces the removal, so `last` still names row 2 of a list that now has two
    // rows. data() has to compare the row with count().
    list.ids.removeLast();
    QVERIFY(!last.data(BaseVersionList::VersionRole).isValid());
    // This index belongs to another model and must be refused although its row exists here too.
    QVERIFY(!list.data(FixedList({"a"}).index(0), BaseVersionList::VersionRole).isValid());
}

QTEST_GUILESS_MAIN(tst_BaseVersionList)
#include "tst_BaseVersionList.moc"
