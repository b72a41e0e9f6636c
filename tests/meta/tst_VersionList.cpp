// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/Json.h"
#include "meta/JsonFormat.h"
#include "meta/Version.h"
#include "meta/VersionFile.h"
#include "meta/VersionList.h"

#include "kit/LogCapture.h"

#include <QAbstractItemModelTester>
#include <QSignalSpy>
#include <QTest>
#include <QTimeZone>

using Meta::VersionList;
using VersionPtr = Meta::Version::Ptr;

namespace {

// Builds an index in the form that parse() accepts. The "uid" is the one the tests give to their
// lists, so a test has to supply the versions and nothing else.
QJsonObject listDocument(const QJsonArray& versions)
{
    return {{"formatVersion", 1}, {"uid", "loader"}, {"name", "Loader"}, {"versions", versions}};
}

/// A version of January 2020, with further members.
QJsonObject entry(const QString& version, int day, QJsonObject members = {})
{
    // The parameter is a copy, so a caller can pass one object, such as "snapshot", to several
    // entries without changing it.
    members.insert("version", version);
    // Pads the day to two digits, so day 2 becomes "2020-01-02T00:00:00.9+00:00". The fraction is
    // there so that a test can tell whether times are cut to whole seconds.
    members.insert("releaseTime", QString("2020-01-%1T00:00:00.9+00:00").arg(day, 2, 10, QChar('0')));
    if (!members.contains("type"))
        members.insert("type", "release");
    return members;
}

// A value for "requires" with one exact requirement, as opposed to a range of versions.
QJsonArray needing(const QString& uid, const QString& version)
{
    return {QJsonObject{{"uid", uid}, {"equals", version}}};
}

// Keeps the order of the rows, so a comparison with the result checks the sorting as well as the
// content.
QStringList rowsOf(const VersionList& list)
{
    QStringList versions;
    for (int row = 0; row < list.count(); ++row)
        versions << list.at(row)->descriptor();
    return versions;
}

} // namespace

// Feeds hand-made index documents to a VersionList and checks what the list then holds, in which
// order, what it signals to views and which version it picks. Each test makes its own list, so the
// tests share no state and can run in any order.
class tst_VersionList : public QObject
{
    Q_OBJECT

private slots:
    void rejectsBadDocuments_data()
    {
        QTest::addColumn<QString>("member");
        QTest::addColumn<QJsonValue>("value");
        QTest::addColumn<QString>("message");
        // Fixes the type of each value to that of its column. Streaming the number 2 directly
        // would store an int where the column expects a QJsonValue, and the test would stop with a
        // type mismatch.
        const auto row = [](const char* name, const char* member, const QJsonValue& value, const char* message) {
            QTest::newRow(name) << member << value << message;
        };
        const QJsonValue missing = QJsonValue::Undefined;
        row("no format", "formatVersion", missing, "Unknown format version!");
        row("later format", "formatVersion", 2, "Unknown format version!");
        row("no versions", "versions", missing, "'versions's parent does not contain 'versions'");
        // The first entry is valid and the second is not, so the error appears after one version
        // has already been read. The next row does the same with a missing time.
        row("no object", "versions", QJsonArray{entry("1", 1), 1}, "Document is not an object");
        row("no time", "versions", QJsonArray{entry("1", 1), QJsonObject{{"version", "2"}}},
            "'releaseTime's parent does not contain 'releaseTime'");
        row("bad requirement", "versions", QJsonArray{entry("1", 1, {{"requires", QJsonArray{"a"}}})},
            "Value is not an object");
    }

    void rejectsBadDocuments()
    {
        QFETCH(QString, member);
        QFETCH(QJsonValue, value);
        QFETCH(QString, message);
        // Starts from a valid document, so the member that the row replaces is the sole reason for
        // a rejection.
        QJsonObject document = listDocument({});
        document.insert(member, value); // removes the member if the value is undefined
        VersionList list("loader");
        try {
            list.parse(document);
            QFAIL("It was accepted.");
        } catch (const Exception& e) {
            QCOMPARE(QString(e.what()), message);
        }
        // A rejected document must leave the list untouched, even where its first entry was good.
        // Versions may therefore enter the list no earlier than after the whole document has been
        // read.
        QCOMPARE(list.count(), 0);
    }

    void fillsVersionsInPlace()
    {
        VersionList list("loader");
        // Watches the model through the whole test and reports a failure if its signals and its
        // rows contradict each other.
        const QAbstractItemModelTester tester(&list);
        // Asking for an unknown version creates an empty one at row 0, with time 0. The pointer is
        // kept to show below that parsing fills this object instead of replacing it, so that
        // earlier holders see the new data.
        const VersionPtr early = list.getVersion("2");
        QCOMPARE(early->rawTime(), 0);
        QCOMPARE(early->localFilename(), "loader/2.json");

        list.parse(listDocument({entry("1", 1), entry("2", 2, {{"type", "beta"}, {"sha256", "abc"}}), entry("3", 3)}));
        QCOMPARE(rowsOf(list), QStringList({"2", "3", "1"})); // the newest first, but after the existing rows
        QCOMPARE(list.getVersion("2"), early);
        QCOMPARE(early->typeString(), "beta");
        QCOMPARE(early->expectedSha256(), "abc");
        QCOMPARE(early->time(), QDateTime({2020, 1, 2}, {0, 0}, QTimeZone::utc())); // whole seconds
        QCOMPARE(list.humanReadable(), "Loader");

        // The spies start after the first parse, so they count what the second one emits.
        QSignalSpy reset(&list, &QAbstractItemModel::modelReset);
        QSignalSpy changed(&list, &QAbstractItemModel::dataChanged);
        // Versions 1 and 3 are absent from this document but stay in the list. Version 4 is the
        // newest and still goes to the end, because existing rows keep their places.
        list.parse(listDocument({entry("4", 4), entry("2", 2)}));
        QCOMPARE(rowsOf(list), QStringList({"2", "3", "1", "4"}));
        QCOMPARE(early->typeString(), "release");
        QCOMPARE(reset.size(), 1);
        QCOMPARE(changed.size(), 0); // a reset makes views read all rows anyway

        // Outside of parse() there is no reset, so a changed version has to announce itself.
        // Version 1 is at row 2 of 2, 3, 1, 4, and the sort role is reported with the time because
        // it is derived from it.
        list.getVersion("1")->setTime(7);
        QCOMPARE(changed.size(), 1);
        QCOMPARE(changed[0][0].toModelIndex().row(), 2);
        QCOMPARE(changed[0][2].value<QList<int>>(), QList<int>({VersionList::TimeRole, VersionList::SortRole}));

        // Must exist before the call whose message it is to catch. An empty document is logged and
        // leaves the four rows alone.
        const LogCapture log;
        list.parse(listDocument({}));
        QCOMPARE(list.count(), 4);
        QVERIFY(log.contains("Empty list loaded ..."));
    }

    void recommendsTheNewestRelease()
    {
        const QJsonObject snapshot{{"type", "snapshot"}};
        VersionList list("loader");
        QVERIFY(!list.getRecommended());
        list.parse(listDocument({entry("s1", 2, snapshot), entry("s2", 4, snapshot)}));
        // Without a release among the versions, the newest of any type is taken: day 4 wins over
        // day 2.
        QCOMPARE(list.getRecommended()->descriptor(), "s2");
        list.parse(listDocument({entry("r1", 1), entry("r2", 3), entry("s3", 5, snapshot)}));
        // Snapshot s3 of day 5 is newer, but releases go first, and r2 of day 3 is the newest of
        // these.
        QCOMPARE(list.getRecommended()->descriptor(), "r2");
    }

    void choosesForAParent()
    {
        const QJsonArray game = needing("net.minecraft", "1.20");
        VersionList list("loader");
        list.parse(listDocument({
            entry("1", 1, {{"requires", game}, {"recommended", true}}),
            entry("2", 2, {{"requires", game}, {"recommended", true}}),
            entry("3", 3, {{"requires", game}}),
            entry("4", 4, {{"requires", game}, {"type", "beta"}}),
            entry("5", 5, {{"requires", needing("net.minecraft", "1.21")}}),
            entry("6", 6, {{"requires", needing("other", "1.20")}}),
        }));
        // Versions 1 and 2 both fit and are marked as recommended, so the newer one wins. Version
        // 3 is newer still but has no mark.
        QCOMPARE(list.getRecommendedForParent("net.minecraft", "1.20")->descriptor(), "2");
        // Version 4 is a beta, 5 needs another game version and 6 needs "1.20" of a different
        // package, which leaves 3.
        QCOMPARE(list.getLatestForParent("net.minecraft", "1.20")->descriptor(), "3");
        // Version 5 fits but is not marked, and the answer is null instead of the latest fitting
        // version.
        QVERIFY(!list.getRecommendedForParent("net.minecraft", "1.21"));
        // Versions are compared as a whole, so "1.2" does not match "1.20" although it is its
        // beginning.
        QVERIFY(!list.getLatestForParent("net.minecraft", "1.2"));
    }

    void showsItsVersions()
    {
        VersionList list("loader");
        list.parse(listDocument({entry("java17", 2, {{"requires", needing("net.minecraft", "1.20")}}), entry("b", 1)}));
        // These indexes stay usable to the end of the test because the list is not parsed again; a
        // reset would invalidate them.
        const QModelIndex java = list.index(0);
        const QModelIndex other = list.index(1);
        QCOMPARE(java.data(VersionList::VersionRole), "java17");
        // The number comes from the version's name, "java17".
        QCOMPARE(java.data(VersionList::JavaMajorRole), "Java 17");
        QCOMPARE(java.data(VersionList::ParentGameVersionRole), "1.20");
        QVERIFY(!other.data(VersionList::ParentGameVersionRole).isValid());
        QVERIFY(!other.data(VersionList::LatestRole).isValid());
        // The start of 2 January 2020 in UTC, in seconds since 1970. It is a 64-bit value so that
        // the variants have the same type.
        QCOMPARE(java.data(VersionList::SortRole), QVariant(qint64(1577923200)));
        QCOMPARE(java.data(VersionList::VersionPtrRole).value<VersionPtr>(), list.getVersion("java17"));
        QCOMPARE(java.data(VersionList::VersionPointerRole).value<BaseVersion::Ptr>(), list.at(0));

        QCOMPARE(other.data(VersionList::RecommendedRole), false);
        list.addExternalRecommends({"b"});
        QCOMPARE(other.data(VersionList::RecommendedRole), true);
        list.clearExternalRecommends();
        QCOMPARE(other.data(VersionList::RecommendedRole), false);
    }

    void readsAVersionDocument()
    {
        VersionList list("loader");
        list.parse(listDocument({entry("1", 1, {{"requires", needing("net.minecraft", "1.20")}})}));
        const VersionPtr version = list.getVersion("1");
        // The list entry has no name for the version, so the uid stands in until the version's own
        // document is read.
        QCOMPARE(version->name(), "loader");

        // This document goes to the version itself and not through the list. Several values differ
        // from the list entry on purpose, such as 1.21 against 1.20, to show which source wins.
        version->parse(entry("1", 1,
                             {{"formatVersion", 1},
                              {"uid", "loader"},
                              {"name", "The Loader"},
                              {"order", 7},
                              {"volatile", true},
                              {"recommended", true},
                              {"sha256", "abc"},
                              {"requires", needing("net.minecraft", "1.21")}}));
        QCOMPARE(version->name(), "The Loader");
        QCOMPARE(version->data()->order, 7);
        QVERIFY(version->isVolatile());
        QVERIFY(!version->isRecommended()); // only a list can recommend a version
        QCOMPARE(version->expectedSha256(), "");
        QCOMPARE(version->requirements().begin()->equals, "1.20"); // the list's value is kept for the same packages
    }
};

// Needs no display, as the model works with a QCoreApplication. The include below is required
// because the class with Q_OBJECT is defined in a source file.
QTEST_GUILESS_MAIN(tst_VersionList)
#include "tst_VersionList.moc"
