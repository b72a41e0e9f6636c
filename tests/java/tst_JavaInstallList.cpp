// SPDX-License-Identifier: GPL-3.0-or-later
#include "java/JavaInstallList.h"

#include "java/JavaInstall.h"
#include "kit/FakeJava.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"

#include <QAbstractItemModelTester>
#include <QSignalSpy>
#include <QTest>

namespace {

// Prints the three properties that JavaChecker needs for a valid result.
QByteArray properties(const char* version, const char* architecture)
{
    return QByteArray("java.vendor=V\njava.version=") + version + "\nos.arch=" + architecture + "\n";
}

// Reads through the model's data(), row by row, so the order is tested as well. Numbers become
// text, such as "-1" for the sort role.
QStringList listed(const JavaInstallList& list, int role)
{
    QStringList values;
    for (int row = 0; row < list.count(); ++row)
        values += list.index(row).data(role).toString();
    return values;
}

} // namespace

// Lets JavaInstallList detect fake and real runtimes and reads the rows back through its model
// roles. A detection is a task that getLoadTask() or load() starts and that fills the list when it
// ends. Tests therefore wait for the task or for isLoaded() before they compare rows.
class tst_JavaInstallList : public QObject
{
    Q_OBJECT

private slots:
    void listsWhatWorks()
    {
        const TemporaryData data;
        TestServices services;
        // Taken literally, a limit of 0 would let no check start, and the detection would hang
        // until the wait below runs out.
        services.settings()->set("NumberOfConcurrentTasks", 0); // a settings file may contain this value
        // The folders differ in layout: bin/java, jre/bin/java and java directly. The broken one
        // exits with 1 and must not be listed.
        const FakeJava newer("java/a/bin/java", properties("17.0.2", "x86_64"));
        const FakeJava older("java/b/jre/bin/java", properties("1.8.0_292", "x86_64"));
        const FakeJava other("java/c/java", properties("21", "aarch64"));
        const FakeJava broken("java/d/java", "Segmentation fault\n", 1);

        JavaInstallList list(nullptr, true);
        // Watches the model during all changes below and fails the test when its signals and rows
        // do not agree.
        QAbstractItemModelTester tester(&list, QAbstractItemModelTester::FailureReportingMode::QtTest);
        QVERIFY(!list.isLoaded());
        QVERIFY(!list.getCurrentTask());

        const Task::Ptr task = list.getLoadTask();
        QVERIFY(task->isRunning());
        QCOMPARE(list.getLoadTask(), task); // one detection at a time
        QSignalSpy succeeded(task.get(), &Task::succeeded);
        QVERIFY(succeeded.wait(60'000));
        QVERIFY(list.isLoaded());
        QVERIFY(!list.getCurrentTask());

        // The rows ascend: aarch64 before x86_64, and within x86_64 version 1.8.0_292, which
        // counts as 8, before 17.0.2. The sort role falls by one with each row.
        QCOMPARE(listed(list, BaseVersionList::PathRole), QStringList({other.path(), older.path(), newer.path()}));
        QCOMPARE(listed(list, BaseVersionList::VersionRole), QStringList({"21", "1.8.0_292", "17.0.2"}));
        QCOMPARE(listed(list, BaseVersionList::ArchitectureRole), QStringList({"aarch64", "x86_64", "x86_64"}));
        QCOMPARE(listed(list, BaseVersionList::SortRole), QStringList({"0", "-1", "-2"}));
        QCOMPARE(list.index(0).data(BaseVersionList::RecommendedRole), false);
        // The first row is the recommended one, although its RecommendedRole says false.
        QCOMPARE(list.getRecommended(), list.at(0));
        QVERIFY(std::static_pointer_cast<JavaInstall>(list.findVersion("17.0.2"))->is64Bit);

        QVERIFY(QDir("java").removeRecursively());
        QVERIFY(list.getLoadTask() != task); // a new request starts a new detection
        // The old rows stay until the new detection has ended. Only then does the list become
        // empty.
        QCOMPARE(list.count(), 3);
        QTRY_VERIFY(list.isLoaded());
        QCOMPARE(list.count(), 0);
    }

    void findsTheRuntimesOfThisMachine()
    {
        const TemporaryData data;
        TestServices services;

        JavaInstallList list;
        list.load();
        QTRY_VERIFY_WITH_TIMEOUT(list.isLoaded(), 60'000);
        // Needs a java on the search path of the machine that runs the tests.
        QVERIFY(listed(list, BaseVersionList::PathRole).contains("java"));
    }

    void keepsTheOrderOfPathsThatDifferInCase()
    {
        JavaInstallList list;
        QList<BaseVersion::Ptr> javas;
        // Version and architecture are the same, so only the path decides. /jvm/B and /jvm/b rank
        // level and must keep the order in which they are given, which takes a stable sort.
        for (const char* path : {"/jvm/B", "/jvm/b", "/jvm/A", "/jvm/a"})
            javas += std::make_shared<JavaInstall>(JavaVersion(17, 0, 2), "amd64", path);
        list.updateListData(javas);
        QCOMPARE(listed(list, BaseVersionList::PathRole), QStringList({"/jvm/A", "/jvm/a", "/jvm/B", "/jvm/b"}));
    }

    void mayGoWhileItLoads()
    {
        const TemporaryData data;
        TestServices services;
        services.settings()->set("NumberOfConcurrentTasks", 2);
        const FakeJava java("java/a/java", properties("17", "amd64"));

        auto list = std::make_unique<JavaInstallList>(nullptr, true);
        const Task::Ptr task = list->getLoadTask();
        // The detection outlives its list, because the test holds the task. When it ends, it must
        // not reach for the list that has gone.
        list.reset();
        QTRY_VERIFY_WITH_TIMEOUT(task->wasSuccessful(), 60'000);
    }
};

QTEST_GUILESS_MAIN(tst_JavaInstallList)
#include "tst_JavaInstallList.moc"
