// SPDX-License-Identifier: GPL-3.0-or-later
#include "java/JavaChecker.h"

#include "core/FileSystem.h"
#include "kit/FakeJava.h"
#include "kit/LogCapture.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"

#include <QSignalSpy>
#include <QTest>

using Result = JavaChecker::Result;
using namespace std::chrono_literals;

namespace {

/// Returns the result of the check; empty unless it is emitted before the task's end.
Result resultOf(JavaChecker& checker)
{
    // Only results heard while the checker still runs are kept. One that came after the end would
    // leave the list empty, and the caller would get a default Result that fails its comparisons.
    QList<Result> results;
    QObject::connect(&checker, &JavaChecker::checkFinished, &checker, [&](const Result& result) {
        if (checker.isRunning())
            results += result;
    });
    // The spy has to exist before start(), since the task may succeed within that call. For the
    // same reason the spy is looked at before wait(), which would only react to a further signal.
    QSignalSpy succeeded(&checker, &Task::succeeded);
    checker.start();
    const bool ended = !succeeded.isEmpty() || succeeded.wait(20'000);
    return ended ? results.value(0) : Result();
}

// The zeros leave out all memory options, as passesOptionsOn() shows. The last argument, 7, is the
// id that has to come back unchanged in the result.
Result probe(const QString& path)
{
    JavaChecker checker(path, {}, 0, 0, 0, 7);
    return resultOf(checker);
}

// Writes to the current folder, so callers create their TemporaryData first and then find the
// program through data.path().
void makeHangingJava()
{
    // With exec, sleep takes the place of the shell. Killing the one process therefore ends
    // everything, and no sleeping child stays behind.
    FS::write("java", "#!/bin/sh\nexec sleep 100\n");
    QFile::setPermissions("java", QFile::ReadOwner | QFile::ExeOwner);
}

} // namespace

// Runs JavaChecker against real, fake and hanging programs and compares the Result it emits. Most
// tests go through probe() or resultOf(), which start the checker and wait for its end.
// TestServices provides the application through which the checker finds its jar, so it has to be
// created before the check starts. Tests that write programs also create a TemporaryData first,
// which keeps the files out of the working folder.
class tst_JavaChecker : public QObject
{
    Q_OBJECT

private slots:
    void probesTheRealJava()
    {
        // Needs a java on the search path, of at least version 8 and with the word size of this
        // test program. The result repeats the path as it was given and does not resolve it.
        const TestServices services;
        const Result result = probe("java");
        QCOMPARE(result.outcome, Result::Valid);
        QCOMPARE(result.path, "java");
        QCOMPARE(result.id, 7);
        QVERIFY(result.runtimeVersion.major() >= 8);
        QVERIFY(!result.runtimeVendor.isEmpty());
        QCOMPARE(result.is64Bit, QSysInfo::WordSize == 64);
    }

    void readsWhatItPrints_data()
    {
        QTest::addColumn<QByteArray>("output");
        QTest::addColumn<int>("exitCode");
        QTest::addColumn<Result::Outcome>("outcome");
        QTest::addColumn<QString>("bitness");

        // Each row completes one of two beginnings: the first lacks only the architecture, the
        // second only the vendor.
        const QByteArray whole = "java.version=17.0.2\njava.vendor=Some Vendor\nos.arch=";
        const QByteArray start = "os.arch=amd64\njava.version=17.0.2\n";
        QTest::newRow("64 bit") << whole + "aarch64\n" << 0 << Result::Valid << "64";
        QTest::newRow("32 bit") << whole + "i386\n" << 0 << Result::Valid << "32";
        // The names of architectures are compared exactly. AMD64 is not recognised as amd64, and
        // what is not recognised counts as 32 bit.
        QTest::newRow("case counts") << whole + "AMD64\n" << 0 << Result::Valid << "32";
        // The replacement covers the beginning too, so all three lines end in a carriage return
        // and a line feed.
        QTest::newRow("line ends of other systems")
            << QByteArray(whole + "arm64\n").replace("\n", "\r\n") << 0 << Result::Valid << "64";
        // Only the output decides here: with all three properties present, exit code 2 does no
        // harm. Exit code 1 in the next row outweighs the same complete output.
        QTest::newRow("another exit code") << whole + "amd64\n" << 2 << Result::Valid << "64";
        QTest::newRow("says that it failed") << whole + "amd64\n" << 1 << Result::Errored << "";
        QTest::newRow("a later line wins") << whole + "i386\nnoise\nos.arch=amd64\n" << 0 << Result::Valid << "64";
        QTest::newRow("one missing") << start << 0 << Result::InvalidOutput << "";
        // The blank before the sign belongs to the key, so the vendor counts as missing.
        QTest::newRow("blanks around the sign") << start + "java.vendor = V\n" << 0 << Result::InvalidOutput << "";
        QTest::newRow("no value") << start + "java.vendor=\n" << 0 << Result::InvalidOutput << "";
        QTest::newRow("two values") << start + "java.vendor=a=b\n" << 0 << Result::InvalidOutput << "";
        // The line has a key and a single value, yet it is passed over, which leaves the vendor
        // missing.
        QTest::newRow("foreign line") << start + "java.vendor=/bedrock/strata\n" << 0 << Result::InvalidOutput << "";
    }

    void readsWhatItPrints()
    {
        QFETCH(QByteArray, output);
        QFETCH(int, exitCode);
        QFETCH(Result::Outcome, outcome);
        QFETCH(QString, bitness);

        const TestServices services;
        const TemporaryData data;
        // The temporary FakeJava lives until the end of this statement, and thus through the whole
        // check.
        const Result result = probe(FakeJava("java", output, exitCode).path());
        QCOMPARE(result.outcome, outcome);
        QCOMPARE(result.bitness, bitness);
        QCOMPARE(result.is64Bit, bitness == "64");
        QCOMPARE(result.runtimeVersion.toString(), outcome == Result::Valid ? "17.0.2" : "");
        // The text is kept for failed checks as well, with the lines that were passed over but
        // without carriage returns.
        QCOMPARE(result.outputText, QString(output).remove('\r'));
    }

    void passesOptionsOn()
    {
        const TestServices services;
        const TemporaryData data;
        const LogCapture log;
        const FakeJava java("java");
        // Runs one check to its end and returns the arguments that the fake program received.
        const auto options = [&java](const QString& args, int minMem, int maxMem, int permGen) {
            JavaChecker checker(java.path(), args, minMem, maxMem, permGen, 0);
            resultOf(checker);
            return java.arguments();
        };
        const QStringList jar = {"-jar", services.getJarPath("JavaCheck.jar")};
        QCOMPARE(options({}, 0, 0, 0), jar);
        // The quotes hold "hush hush" together as one argument and are then dropped. The user's
        // options come first, then the memory options, and -jar with its file last.
        QCOMPARE(options("-Dpassword=\"hush hush\" -ea", 512, 2048, 128),
                 QStringList({"-Dpassword=hush hush", "-ea", "-Xms512m", "-Xmx2048m", "-XX:PermSize=128m"}) + jar);
        // A PermSize of 64 adds no option, whereas 128 does above.
        QCOMPARE(options({}, 0, 0, 64), jar);
        QVERIFY(log.contains("-Dpassword=*** -ea -Xms512m"));
        QVERIFY(!log.contains("hush"));
    }

    void tellsWhyItDidNotStart()
    {
        // The log should name the variable but hide its value. It has to be set before the check,
        // and it stays set for the tests that follow in this process.
        qputenv("SOME_TOKEN", "hush-hush");
        const TestServices services;
        const LogCapture log;
        for (const QString path : {"/nowhere/java", ""}) {
            const Result result = probe(path);
            QCOMPARE(result.path, path);
            QCOMPARE(result.outcome, Result::Errored);
            QVERIFY(!result.errorText.isEmpty());
        }
        QVERIFY(log.contains("SOME_TOKEN"));
        QVERIFY(log.contains("PATH=" + qEnvironmentVariable("PATH")));
        QVERIFY(!log.contains("hush-hush"));
    }

    void needsItsProgram()
    {
        // The TestServices of earlier tests ended with their functions. Made a member of the
        // class, one would still exist here and the jar would be found.
        const Result result = probe("java"); // without an application, the jar cannot be found
        QCOMPARE(result.outcome, Result::Errored);
        QCOMPARE(result.errorText, "Java checker library could not be found. Please check your installation.");
    }

    void killsWhatHangs()
    {
        const TestServices services;
        const TemporaryData data;
        makeHangingJava();
        JavaChecker checker(data.path("java"), {}, 0, 0, 0, 0);
        // Has to be far below the 20 seconds that resultOf() waits and the 100 seconds of the
        // program, so that only the checker's own limit can end this run.
        checker.setTimeLimit(500ms);
        const Result result = resultOf(checker);
        QCOMPARE(result.path, data.path("java"));
        QCOMPARE(result.outcome, Result::Errored);
    }

    void leavesNothingBehindAtTheEnd()
    {
        const TestServices services;
        const TemporaryData data;
        makeHangingJava();
        JavaChecker checker(data.path("java"), {}, 0, 0, 0, 0);
        checker.start();
        // The timer fires once exec() runs its loop. Calling quit() before exec() would have no
        // effect, and the loop would not end.
        QTimer::singleShot(0, &QCoreApplication::quit);
        QCoreApplication::exec();
        QSignalSpy finished(&checker, &Task::finished);
        QVERIFY(finished.wait(10'000)); // the checker's own time limit is longer
    }

    void mayBeLetGoByWhoHearsTheResult()
    {
        const TestServices services;
        auto checker = makeShared<JavaChecker>("/bin/true", QString(), 0, 0, 0, 0);
        const QPointer<JavaChecker> alive = checker.get();
        // Drops the last strong reference in the middle of the signal and then carries out pending
        // deletions. Code of the checker that runs after the signal cannot count on the object
        // still being there.
        connect(checker.get(), &JavaChecker::checkFinished, this, [&checker] {
            checker.reset();
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); // as in a message box
        });
        checker->start();
        // The weak pointer turns null only when the checker is destroyed, so this also shows that
        // nothing else holds on to it.
        QTRY_VERIFY(!alive);
    }
};

QTEST_GUILESS_MAIN(tst_JavaChecker)
#include "tst_JavaChecker.moc"
