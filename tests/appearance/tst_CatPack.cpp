// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/CatPack.h"

#include "core/FileSystem.h"
#include "core/Json.h"
#include "kit/TemporaryData.h"

#include <QTest>

namespace {

// Puts braces around the members and turns single quotes into double ones, so "'month': 5" becomes
// {"month": 5}. The result is inserted into a manifest that load() converts in the same way.
QString dayObject(const char* members)
{
    return '{' + QString(members).replace('\'', '"') + '}';
}

} // namespace

// Asks cat packs for the picture of a given day and compares the path. The built-in pack only
// needs a name, while the JSON packs are read from a manifest that load() writes into the folder
// "winter".
class tst_CatPack : public QObject
{
    Q_OBJECT

private slots:
    void dressesForTheSeason_data()
    {
        QTest::addColumn<QString>("season");
        // The dates lie on both sides of each change, so a season that starts or ends a day off
        // fails. For example, "-spooky" has to hold from October 27 up to and including November
        // 4.
        const std::pair<const char*, const char*> days[] = {
            {"2026-01-01", ""},        {"2026-10-19", ""},        {"2026-10-20", "-bday"}, {"2026-10-26", "-bday"},
            {"2026-10-27", "-spooky"}, {"2026-11-04", "-spooky"}, {"2026-11-05", "-bday"}, {"2026-11-13", "-bday"},
            {"2026-11-14", ""},        {"2026-12-20", ""},        {"2026-12-21", "-xmas"}, {"2026-12-29", "-xmas"},
            {"2026-12-30", ""},
        };
        for (const auto& [day, season] : days)
            QTest::newRow(day) << season;
    }
    void dressesForTheSeason()
    {
        QFETCH(QString, season);
        // The row is named after its date, so the name serves as input too.
        const QDate date = QDate::fromString(QTest::currentDataTag(), Qt::ISODate);
        QCOMPARE(BasicCatPack("wuffet").path(date), ":/backgrounds/wuffet" + season);
    }

    void changesWithTheYear_data()
    {
        QTest::addColumn<QString>("start");
        QTest::addColumn<QString>("end");
        QTest::addColumn<QDate>("first");
        QTest::addColumn<QDate>("last");
        const auto row = [](const char* name, const char* start, const char* end, QDate first, QDate last) {
            QTest::newRow(name) << dayObject(start) << dayObject(end) << first << last;
        };
        row("one day", "'month': 5, 'day': 4", "'month': 5, 'day': 4", {2026, 5, 4}, {2026, 5, 4});
        // The start is later in the year than the end, so the range runs on into January of the
        // next year.
        row("over the new year", "'month': 12, 'day': 20", "'month': 1, 'day': 5", {2026, 12, 20}, {2027, 1, 5});
        // February 30 becomes the last day of that month: the 29th in 2028, and the 28th in the
        // next row for 2027.
        row("in a leap year", "'month': 2, 'day': 30", "'month': 3, 'day': 1", {2028, 2, 29}, {2028, 3, 1});
        row("in another year", "'month': 2, 'day': 30", "'month': 3, 'day': 1", {2027, 2, 28}, {2027, 3, 1});
        // Values out of range move to the nearest valid one: month 13 and day 40 give December 31,
        // month 0 and day 0 give January 1.
        row("beyond the calendar", "'month': 13, 'day': 40", "'month': 0, 'day': 0", {2026, 12, 31}, {2027, 1, 1});
        // A string, a fraction or a missing member counts as 1, whereas 3.0 is a whole number. The
        // range is thus January 1 to March 1.
        row("no whole numbers", "'month': '3'", "'month': 3.0, 'day': 3.5", {2026, 1, 1}, {2026, 3, 1});
    }
    void changesWithTheYear()
    {
        QFETCH(QString, start);
        QFETCH(QString, end);
        QFETCH(QDate, first);
        QFETCH(QDate, last);
        // Both variants get the same range, so the paths below also show that the first match
        // wins.
        const JsonCatPack pack = load(QString("{'name': 'Winter Cat', 'default': 'cat.png', 'variants': ["
                                              "{'path': 'first.png', 'startTime': %1, 'endTime': %2},"
                                              "{'path': 'second.png', 'startTime': %1, 'endTime': %2}]}")
                                          .arg(start, end));
        QCOMPARE(pack.id(), "winter");
        QCOMPARE(pack.name(), "Winter Cat");
        for (const QDate& day : {first, last})
            QCOMPARE(pack.path(day), m_data.path("winter/first.png"));
        // Both ends belong to the range; the days right next to it get the default picture.
        for (const QDate& day : {first.addDays(-1), last.addDays(1)})
            QCOMPARE(pack.path(day), m_data.path("winter/cat.png"));
    }

    void showsAnotherPictureEachDay()
    {
        // Variants that are no array are ignored rather than refused.
        const JsonCatPack pack = load("{'name': 'Winter', 'default': 'days', 'variants': 'none'}");
        // A folder named like a picture must not be taken for one. It is the only entry at first,
        // so the path is empty.
        QVERIFY(QDir().mkpath("winter/days/folder.png"));
        QCOMPARE(pack.path(QDate(2026, 1, 1)), "");
        for (const char* name : {"b.png", "a.GIF", "c.jpg", "notes.txt"})
            FS::write(QString("winter/days/") + name, {});

        QStringList names;
        for (int day = 1; day <= 4; ++day)
            names << QDir("winter/days").relativeFilePath(pack.path(QDate(2026, 1, day)));
        // Three pictures serve four days, so the fourth day starts again with the first. The
        // suffix may have capitals, and notes.txt is left out.
        QCOMPARE(names, QStringList({"a.GIF", "b.png", "c.jpg", "a.GIF"}));
        QVERIFY(QFileInfo(pack.path()).isAbsolute());

        FS::write("winter/cat.png", {});
        // The default "." stands for the folder of the pack itself, where cat.png is the only
        // picture.
        QCOMPARE(load("{'name': 'Winter', 'default': '.'}").path(), m_data.path("winter/cat.png"));
    }

    void picksAtRandom()
    {
        const JsonCatPack pack = load("{'name': 'Winter', 'default': 'Random'}");
        FS::write("winter/Random/a.png", {});
        FS::write("winter/Random/b.png", {});
        QSet<QString> seen;
        // Each try asks for another path and adds it to the set, until both pictures have turned
        // up.
        QTRY_COMPARE((seen << pack.path()).size(), 2);
    }

    void refusesBrokenManifests_data()
    {
        QTest::addColumn<QString>("message");
        // Each row holds a manifest, which is also the name of the row, and the start of the
        // message it must cause. Where startTime is an object, even an empty one, the complaint
        // moves on to the missing endTime.
        const std::pair<const char*, const char*> manifests[] = {
            {"{", "CatPack JSON file"},
            {"{'default': 'cat.png'}", "Catpack name"},
            {"{'name': 'Winter', 'default': 1}", "Default Cat"},
            {"{'name': 'Winter', 'default': '../cat.png'}", "Default Cat"},
            {"{'name': 'Winter', 'default': 'cat.png', 'variants': [1]}", "Variant path"},
            {"{'name': 'Winter', 'default': 'cat.png', 'variants': [{'path': 'x/../..'}]}", "Variant path"},
            {"{'name': 'Winter', 'default': 'cat.png', 'variants': [{'path': 'x', 'startTime': 3}]}",
             "Variant startTime"},
            {"{'name': 'Winter', 'default': 'cat.png', 'variants': [{'path': 'x', 'startTime': {}}]}",
             "Variant endTime"},
        };
        for (const auto& [manifest, message] : manifests)
            QTest::newRow(manifest) << message;
    }
    void refusesBrokenManifests()
    {
        QFETCH(QString, message);
        try {
            load(QTest::currentDataTag());
            QFAIL("accepted");
        } catch (const Json::JsonException& error) {
            QVERIFY2(QString(error.what()).startsWith(message), error.what());
        }
    }

private:
    JsonCatPack load(QString manifest)
    {
        // The manifest always has the same path, so each call replaces the one before.
        FS::write("winter/catpack.json", manifest.replace('\'', '"').toUtf8());
        return JsonCatPack(QFileInfo("winter/catpack.json"));
    }

    // Shared by all tests of the class, so files of one test are still there in the next.
    TemporaryData m_data;
};

QTEST_MAIN(tst_CatPack)
#include "tst_CatPack.moc"
