// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/JavaCommon.h"

#include "core/FileSystem.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/TemporaryData.h"
#include "kit/TestServices.h"

#include <QSignalSpy>
#include <QTest>

namespace {

/// Writes a stand-in for Java that records its arguments.
void writeJava(const QByteArray& script)
{
    FS::write("java", "#!/bin/sh\necho \"$@\" >options\n" + script);
    // The script is started as a program, so its owner needs the right to execute it, and the
    // shell named in its first line needs to read it.
    QFile::setPermissions("java", QFile::ReadOwner | QFile::ExeOwner);
}

} // namespace

// Covers the three parts of JavaCommon that the settings pages share: the pure judgement of memory
// limits, the check of typed JVM arguments, and TestCheck, which starts Java and reports in a
// message box. The tests of TestCheck run a shell script in place of Java, so a row decides by its
// script what Java prints, where it prints it and how it exits.
class tst_JavaCommon : public QObject
{
    Q_OBJECT

private slots:
    void judgesMemory_data()
    {
        QTest::addColumn<int>("minMem");
        QTest::addColumn<int>("maxMem");
        QTest::addColumn<quint64>("installed");
        QTest::addColumn<JavaCommon::MemoryFit>("fit");
        using enum JavaCommon::MemoryFit;
        // A maximum equal to the installed memory already counts as exceeding it.
        QTest::newRow("all") << 512 << 16384 << quint64(16384) << ExceedsMachine;
        QTest::newRow("all but one") << 512 << 16383 << quint64(16384) << NearMachine;
        // Nine tenths of 16384 are 14745.6, so 14746 is the first whole value above the limit and
        // 14745 in the next row the last one below it.
        QTest::newRow("just over nine tenths") << 512 << 14746 << quint64(16384) << NearMachine;
        QTest::newRow("just under nine tenths") << 512 << 14745 << quint64(16384) << Good;
        // 9000 is exactly nine tenths of 10000 and still good: the limit itself does not warn.
        QTest::newRow("nine tenths") << 512 << 9000 << quint64(10000) << Good;
        // The limit moves with the machine: nine tenths of 8192 are 7372.8, so 7373 is near it,
        // though it would be harmless with 16384.
        QTest::newRow("of a smaller machine") << 512 << 7373 << quint64(8192) << NearMachine;
        QTest::newRow("one value for both") << 1024 << 1024 << quint64(16384) << Good;
        // The values are not swapped before they are judged; a maximum under the minimum has a
        // result of its own.
        QTest::newRow("in the wrong order") << 2048 << 1024 << quint64(16384) << BelowMinimum;
        // Both conditions hold here, as 15000 is less than 16000 but more than 14745.6. Nearness
        // to the machine's memory is reported before the wrong order.
        QTest::newRow("too much, in the wrong order") << 16000 << 15000 << quint64(16384) << NearMachine;
    }
    void judgesMemory()
    {
        QFETCH(int, minMem);
        QFETCH(int, maxMem);
        QFETCH(quint64, installed);
        QTEST(JavaCommon::checkMemory(minMem, maxMem, installed), "fit");
    }

    void refusesWhatHasItsOwnSettings_data()
    {
        QTest::addColumn<QString>("args");
        QTest::addColumn<QString>("refusal"); // beginning of the message; empty if the arguments are valid
        const QString memory = "You tried to manually set a JVM memory option";
        const QString version = "You tried to pass required Java version argument";
        QTest::newRow("none") << ""
                              << "";
        QTest::newRow("others") << "-XX:+UseG1GC -showversion"
                                << "";
        QTest::newRow("least heap") << "-ea -Xms512m" << memory;
        // The option is found anywhere in the text, even inside the value of another argument.
        QTest::newRow("most heap, within a word") << "-Dx=-Xmx2G" << memory;
        QTest::newRow("first heap") << "-XX:InitialHeapSize=1g" << memory;
        QTest::newRow("PermGen") << "-XX:PermSize=64m" << memory;
        QTest::newRow("with a colon") << "-XX:MaxHeapSize=2g"
                                      << "";
        QTest::newRow("with a hyphen") << "-XX-MaxHeapSize=2g" << memory;
        QTest::newRow("version") << "-version:1.8" << version;
        // The memory message wins although the version argument comes first in the text, so the
        // order of the checks decides and not that of the arguments.
        QTest::newRow("both") << "-version:1.8 -Xmx2G" << memory;
    }
    void refusesWhatHasItsOwnSettings()
    {
        QFETCH(QString, args);
        QFETCH(QString, refusal);
        MessageBoxAnswerer player;
        if (!refusal.isEmpty())
            player.expect("JVM arguments warning", QMessageBox::Ok);
        // The result is true exactly when the row names no refusal; the box is announced
        // beforehand because the check opens it during this call.
        QCOMPARE(JavaCommon::checkJVMArgs(args, nullptr), refusal.isEmpty());
        // Only as many characters as the row gives are compared, so the rest of a message may
        // change. For valid arguments that is none.
        QCOMPARE(player.texts().join(QString()).left(refusal.size()), refusal);
    }

    void testsInTwoStages_data()
    {
        QTest::addColumn<QByteArray>("script");
        QTest::addColumn<QString>("args");
        QTest::addColumn<QString>("title");
        QTest::addColumn<QString>("text");    // part of the text
        QTest::addColumn<QString>("options"); ///< of the last run
        // Builds the output of a healthy Java. The vendor contains angle brackets to show that
        // output is escaped before it goes into the rich text of the box.
        const auto java = [](const QByteArray& version) {
            return "echo 'os.arch=amd64\njava.version=" + version + "\njava.vendor=A<B>'\n";
        };
        // Goes to stderr, which TestCheck reports apart from the properties on stdout.
        const QByteArray log = "echo 'at Thread.<init>\nat main' >&2\n";
        const QString shownLog = "at Thread.&lt;init&gt;<br />at main<br />";
        // The last run gets the player's arguments first and the memory options after them.
        QTest::newRow("good") << java("17.0.2") << "-ea"
                              << "Java test success"
                              << "Platform reported: amd64<br />Java version reported: 17.0.2<br />"
                                 "Java vendor reported: A&lt;B&gt;<br />"
                              << "-ea -Xms512m -Xmx1024m";
        // The PermGen size of 128 is passed to this old version only; the rows with version 17
        // expect no such option.
        QTest::newRow("old") << java("1.7.0_80") << ""
                             << "Java test success"
                             << "1.7.0_80"
                             << "-Xms512m -Xmx1024m -XX:PermSize=128m";
        // Output on stderr does not make the test fail as long as the properties arrive and Java
        // exits with 0; it is shown as warnings.
        QTest::newRow("warns") << java("17") + log << ""
                               << "Java test success"
                               << "<br />Warnings:<br /><font color=\"orange\">" + shownLog << "-Xms512m -Xmx1024m";
        // The first run passes just -jar and the jar, two arguments, and succeeds. The second adds
        // -bad, -Xms512m and -Xmx1024m, which makes five, so the script fails there. The message
        // then blames the arguments and not Java itself, and shows stdout before stderr.
        QTest::newRow("refuses the options")
            << "if [ $# -gt 2 ]; then\necho 'The heap is too large'\n" + log + "exit 1\nfi\n" + java("17") << "-bad"
            << "Java test failure"
            << "with the arguments you provided:<br /><font color=\"red\">The heap is too large<br />" + shownLog
            << "-bad -Xms512m -Xmx1024m";
        // Fails in the first run, which carries no options yet. That -ea is missing from the
        // record proves that no second run followed.
        QTest::newRow("no Java") << QByteArray("exit 1\n") << "-ea"
                                 << "Java test failure"
                                 << "press 'Detect'"
                                 << "";
        // These arguments are refused before Java is started, so no options file appears.
        QTest::newRow("refused options") << java("17") << "-Xmx2G"
                                         << "JVM arguments warning"
                                         << ""
                                         << "";
    }
    void testsInTwoStages()
    {
        QFETCH(QByteArray, script);
        QFETCH(QString, args);
        QFETCH(QString, title);
        QFETCH(QString, text);
        QFETCH(QString, options);
        const TestServices services;
        const TemporaryData data;
        writeJava(script);
        MessageBoxAnswerer player;
        player.expect(title, QMessageBox::Ok);

        JavaCommon::TestCheck test(nullptr, data.path("java"), args, 512, 1024, 128);
        // The spy must be connected before run(), which may emit finished() before it returns, as
        // testNeedsItsProgram shows.
        QSignalSpy finished(&test, &JavaCommon::TestCheck::finished);
        test.run();
        QTRY_COMPARE(finished.size(), 1);
        // The box may be answered later than finished() is emitted, so both are awaited.
        QTRY_COMPARE(player.texts().size(), 1);
        QVERIFY2(player.texts().constFirst().contains(text), qPrintable(player.texts().constFirst()));
        // The file exists only if the script ran. Everything from -jar on is cut off, because the
        // jar's path depends on the installation. Without the file, the row must be the one whose
        // arguments were refused.
        if (QFile::exists("options"))
            QCOMPARE(QString(FS::read("options")).section("-jar", 0, 0).trimmed(), options);
        else
            QCOMPARE(title, "JVM arguments warning");
    }

    // Without a jar there is nothing to run: finished() is emitted within run() itself, while the
    // message box follows through the event loop and has to be awaited.
    void testNeedsItsProgram()
    {
        MessageBoxAnswerer player; // without an application, the jar cannot be found
        player.expect("Java test failure", QMessageBox::Ok);
        JavaCommon::TestCheck test(nullptr, "java", {}, 0, 0, 0);
        QSignalSpy finished(&test, &JavaCommon::TestCheck::finished);
        test.run();
        QCOMPARE(finished.size(), 1);
        QTRY_COMPARE(player.texts(),
                     QStringList("Java checker library could not be found. Please check your installation."));
    }
};

QTEST_MAIN(tst_JavaCommon)
#include "tst_JavaCommon.moc"
