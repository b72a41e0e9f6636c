// SPDX-License-Identifier: GPL-3.0-or-later
#include "java/JavaVersionList.h"

#include "core/Json.h"
#include "core/SysInfo.h"
#include "kit/HttpServer.h"
#include "kit/LogCapture.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"
#include "meta/JavaMetadata.h"
#include "meta/Version.h"
#include "meta/VersionFile.h"
#include "net/HttpMetaCache.h"
#include "tasks/RunToEnd.h"

#include <QTest>

// Checks how a list of Java runtimes is filled from a metadata version, first over HTTP and then
// from data set by hand. The loading test runs a local server in place of the metadata service and
// lets the list's task fetch from it. The others put a VersionFile into a Meta::Version and call
// sortVersions(), which takes the runtimes from there, drops those for other systems and puts the
// newest first. The version is shared between test and list, so a change to its file shows after
// the next sort.
class tst_JavaVersionList : public QObject
{
    Q_OBJECT

private slots:
    void loads();
    void onlyForThisMachine();
    void noRuntimes();

private:
    // Not a slot, so Qt Test does not run it as a test.
    static std::shared_ptr<Java::Metadata> runtime(const JavaVersion& version, const QString& system);
};

std::shared_ptr<Java::Metadata> tst_JavaVersionList::runtime(const JavaVersion& version, const QString& system)
{
    auto runtime = std::make_shared<Java::Metadata>();
    // The name follows from the version: 17.0.1 gives "jdk-17.0.1".
    runtime->m_name = "jdk-" + version.toString();
    runtime->packageType = "jre";
    runtime->version = version;
    runtime->runtimeOS = system;
    return runtime;
}

void tst_JavaVersionList::loads()
{
    const TemporaryData data;
    TestServices app;
    HttpMetaCache cache;
    cache.addBase("meta", data.path("meta"));
    app.m_metacache = &cache;
    HttpServer server;
    // Sends the metadata requests to the local server. The address it answers is made of this
    // base, the uid and the version.
    app.settings()->set("MetaURLOverride", server.url("/v1/").toString());
    // The runtime has to be for the machine that runs the test, or the list would drop it and stay
    // empty.
    const QJsonObject runtime{{"name", "jdk-17"}, {"runtimeOS", SysInfo::getSupportedJavaArchitecture()}};
    server.on("/v1/net.adoptium.java/java17.json", Answer(Json::toText({{"formatVersion", 1},
                                                                        {"uid", "net.adoptium.java"},
                                                                        {"version", "java17"},
                                                                        {"releaseTime", "2021-09-14T00:00:00+00:00"},
                                                                        {"runtimes", QJsonArray{runtime}}})));

    Java::VersionList list(std::make_shared<Meta::Version>("net.adoptium.java", "java17"));
    QVERIFY(!list.isLoaded());
    const Task::Ptr task = list.getLoadTask(false);
    runToEnd(*task);
    QVERIFY(list.isLoaded());
    QCOMPARE(list.count(), 1);

    // If the list is the only owner of its version, it may be destroyed while the version is loading.
    auto owner = std::make_unique<Java::VersionList>(std::make_shared<Meta::Version>("net.adoptium.java", "java17"));
    // The test holds the task itself, so the task outlives the list that made it.
    const Task::Ptr load = owner->getLoadTask(true);
    load->start();
    // This happens before the event loop runs again, so the answer cannot have been handled yet.
    // The load must then end as aborted, which the next line waits for.
    owner.reset();
    QTRY_VERIFY(load->wasAborted());
}

void tst_JavaVersionList::onlyForThisMachine()
{
    const QString here = SysInfo::getSupportedJavaArchitecture();
    const auto version = std::make_shared<Meta::Version>("net.adoptium.java", "java17");
    Java::VersionList list(version);
    QCOMPARE(list.count(), 0);

    const auto file = std::make_shared<VersionFile>();
    // The runtime for the other system has the highest version. If it slipped through, it would
    // become the recommended one instead of 17.0.2.
    file->runtimes = {runtime({17, 0, 1}, here), runtime({17, 0, 3}, "elsewhere"), runtime({17, 0, 2}, here)};
    version->setData(file);
    list.sortVersions();

    QCOMPARE(list.count(), 2);
    QCOMPARE(list.getRecommended()->descriptor(), "17.0.2");
    const auto second = list.index(1);
    QCOMPARE(second.data(BaseVersionList::VersionRole), "17.0.1");
    QCOMPARE(second.data(BaseVersionList::JavaNameRole), "jdk-17.0.1");
    QCOMPARE(second.data(BaseVersionList::TypeRole), "jre");
    QCOMPARE(second.data(BaseVersionList::SortRole), -1);

    // Created after the first sort, so it holds only what the second one logs.
    const LogCapture log;
    // The version still shares this file, so no further setData() is needed before sorting.
    file->runtimes = {runtime({17, 0, 3}, "elsewhere")};
    list.sortVersions();
    QCOMPARE(list.count(), 0);
    QVERIFY(log.lines().isEmpty()); // there are runtimes, but none for this system
}

void tst_JavaVersionList::noRuntimes()
{
    const auto version = std::make_shared<Meta::Version>("net.adoptium.java", "java17");
    // The file has no runtimes for any system. That is the case that is logged, unlike a list in
    // which all are for other systems.
    version->setData(std::make_shared<VersionFile>());
    Java::VersionList list(version);

    const LogCapture log;
    list.sortVersions();
    QCOMPARE(list.count(), 0);
    QVERIFY(log.contains("No Java versions found for your operating system:"));
}

QTEST_GUILESS_MAIN(tst_JavaVersionList)
#include "tst_JavaVersionList.moc"
