// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/Json.h"
#include "meta/JavaMetadata.h"

#include <QTest>

#include <algorithm>

class JavaMetadataTest : public QObject
{
    Q_OBJECT

private slots:
    void missingMembers();
    void wrongShape();
    void newestFirst();
};

void JavaMetadataTest::missingMembers()
{
    const auto bare = Java::parseJavaMeta({{"name", "n"}, {"downloadType", "Archive"}});
    QCOMPARE(bare->name(), "n");
    QCOMPARE(bare->downloadType, Java::DownloadType::Unknown);
    QCOMPARE(bare->runtimeOS, "unknown");
    QVERIFY(bare->releaseTime.isNull());
    QVERIFY(!bare->version.isParseable());

    const auto major = Java::parseJavaMeta({{"version", QJsonObject{{"major", 17}}}, {"downloadType", "archive"}});
    QCOMPARE(major->descriptor(), "17");
    QCOMPARE(major->downloadType, Java::DownloadType::Archive);
}

void JavaMetadataTest::wrongShape()
{
    QVERIFY_THROWS_EXCEPTION(Json::JsonException, Java::parseJavaMeta({{"checksum", "abc"}}));
    QVERIFY_THROWS_EXCEPTION(Json::JsonException, Java::parseJavaMeta({{"version", 17}}));
}

void JavaMetadataTest::newestFirst()
{
    const auto build = [](const QString& name, int major, const QString& time) {
        return Java::parseJavaMeta({{"name", name}, {"version", QJsonObject{{"major", major}}}, {"releaseTime", time}});
    };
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

QTEST_GUILESS_MAIN(JavaMetadataTest)
#include "tst_JavaMetadata.moc"
