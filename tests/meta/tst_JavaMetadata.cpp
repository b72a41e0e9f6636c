// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/Json.h"
#include "meta/JavaMetadata.h"

#include "kit/JsonText.h"

#include <QTest>
#include <QTimeZone>

#include <algorithm>

// Checks how the description of a Java build is parsed from JSON and how such builds are ordered.
// Missing members must leave usable defaults, while members of the wrong type make the parser
// throw. The parsed builds are then sorted as versions of a list, with the newest first.
class tst_JavaMetadata : public QObject
{
    Q_OBJECT

private slots:
    void everyMember();
    void missingMembers();
    void wrongShape();
    void newestFirst();
};

void tst_JavaMetadata::everyMember()
{
    const auto build = Java::parseJavaMeta(jsonObject(
        "{'name': 'n', 'vendor': 'v', 'url': 'u', 'releaseTime': '2024-01-16T00:00:00Z', 'downloadType': 'manifest', "
        "'packageType': 'jre', 'runtimeOS': 'linux-x64', 'checksum': {'type': 'sha256', 'hash': 'abc'}, "
        "'version': {'major': 17, 'minor': 0, 'security': 10, 'build': 7, 'name': 'seventeen'}}"));
    // The vendor serves as the type text.
    QCOMPARE(QStringList({build->name(), build->typeString(), build->url, build->packageType, build->runtimeOS}),
             QStringList({"n", "v", "u", "jre", "linux-x64"}));
    QCOMPARE(build->releaseTime, QDateTime({2024, 1, 16}, {0, 0}, QTimeZone::utc()));
    QCOMPARE(build->downloadType, Java::DownloadType::Manifest);
    QCOMPARE(build->checksumType, "sha256");
    QCOMPARE(build->checksumHash, "abc");
    // The descriptor is put together from the four numbers, while the name "seventeen" is kept
    // beside them.
    QCOMPARE(build->descriptor(), "17.0.10.7");
    QCOMPARE(build->version.name(), "seventeen");
}

void tst_JavaMetadata::missingMembers()
{
    const auto bare = Java::parseJavaMeta({{"name", "n"}, {"downloadType", "Archive"}});
    QCOMPARE(bare->name(), "n");
    // The words for the download type are compared with regard to case: "Archive" is unknown,
    // "archive" below is not.
    QCOMPARE(bare->downloadType, Java::DownloadType::Unknown);
    QCOMPARE(bare->runtimeOS, "unknown");
    QVERIFY(bare->releaseTime.isNull());
    // Without a version the build is still returned, so users have to ask isParseable() before
    // they rely on the numbers.
    QVERIFY(!bare->version.isParseable());

    const auto major = Java::parseJavaMeta({{"version", QJsonObject{{"major", 17}}}, {"downloadType", "archive"}});
    // Numbers that are missing count as zero and are not written out.
    QCOMPARE(major->descriptor(), "17");
    QCOMPARE(major->downloadType, Java::DownloadType::Archive);
}

void tst_JavaMetadata::wrongShape()
{
    // A text in the place of the checksum object is an error, unlike a checksum that is missing.
    QVERIFY_THROWS_EXCEPTION(Json::JsonException, Java::parseJavaMeta({{"checksum", "abc"}}));
    QVERIFY_THROWS_EXCEPTION(Json::JsonException, Java::parseJavaMeta({{"version", 17}}));
}

void tst_JavaMetadata::newestFirst()
{
    const auto build = [](const QString& name, int major, const QString& time) {
        return Java::parseJavaMeta({{"name", name}, {"version", QJsonObject{{"major", major}}}, {"releaseTime", time}});
    };
    // The major version decides first, so "newest" leads despite its early date. Then comes the
    // later release time, which puts "old" last. Equal times leave the name: Build10 goes before
    // build9, as 10 is more than 9 and case is ignored. Compared as plain texts, the two would
    // change places.
    QList<BaseVersion::Ptr> builds{build("build9", 17, "2024-01-01T00:00:00Z"),
                                   build("old", 17, "2023-01-01T00:00:00Z"),
                                   build("Build10", 17, "2024-01-01T00:00:00Z"), //
                                   build("newest", 21, "2022-01-01T00:00:00Z")};
    std::sort(builds.begin(), builds.end(), Java::sortJavas);

    QStringList names;
    for (const auto& version : builds)
        names += version->name();
    QCOMPARE(names, QStringList({"newest", "Build10", "build9", "old"}));
}

QTEST_GUILESS_MAIN(tst_JavaMetadata)
#include "tst_JavaMetadata.moc"
