// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/HardwareInfo.h"
#include "core/SysInfo.h"

#include <QTemporaryDir>
#include <QTest>

// Checks what is derived from the machine: default Java heap, Java architecture names, memory
// pressure and graphics adapters. Pure functions are tested with fixed numbers and lines. Real
// values are only checked for plausible ranges. For lspci a script is put in front by changing
// PATH, so success, failure, crash and absence can each be played through.
class tst_SysInfo : public QObject
{
    Q_OBJECT

private slots:
    void defaultHeap()
    {
        QCOMPARE(SysInfo::defaultMaxJvmMem(0), 0);
        // The heap is two thirds of the memory, rounded down and capped at 4096: 4096 * 2 / 3 =
        // 2730 and 6143 * 2 / 3 = 4095. From 6144 on the cap applies, so 16384 gives no more.
        QCOMPARE(SysInfo::defaultMaxJvmMem(4096), 2730);
        QCOMPARE(SysInfo::defaultMaxJvmMem(6143), 4095);
        QCOMPARE(SysInfo::defaultMaxJvmMem(6144), 4096);
        QCOMPARE(SysInfo::defaultMaxJvmMem(16384), 4096);
    }

    void javaArchitecture_data()
    {
        QTest::addColumn<QString>("system");
        QTest::addColumn<QString>("architecture");

        // The name of each row is also the expected result, so renaming a row changes the test.
        QTest::newRow("mac-os-arm64") << "osx"
                                      << "arm64";
        QTest::newRow("mac-os-x64") << "osx"
                                    << "x86_64";
        QTest::newRow("mac-os-x86") << "osx"
                                    << "i386";
        QTest::newRow("mac-os-power") << "osx"
                                      << "power";
        QTest::newRow("linux-x64") << "linux"
                                   << "x86_64";
        QTest::newRow("linux-x86") << "linux"
                                   << "i386";
        QTest::newRow("linux-arm64") << "linux"
                                     << "arm64";
        QTest::newRow("windows-x64") << "windows"
                                     << "x86_64";
    }
    void javaArchitecture()
    {
        QFETCH(QString, system);
        QFETCH(QString, architecture);
        QCOMPARE(SysInfo::getSupportedJavaArchitecture(system, architecture), QTest::currentDataTag());
        // A system that is not known gives an empty text, whatever the architecture.
        QCOMPARE(SysInfo::getSupportedJavaArchitecture("other", architecture), "");
    }

    void readsThisMachine()
    {
        const quint64 total = HardwareInfo::totalRamMiB();
        const quint64 available = HardwareInfo::availableRamMiB();
        QVERIFY(total > 256);
        QVERIFY(available > 0 && available <= total);
        // Processors are counted from 0 and the first match is returned.
        QCOMPARE(HardwareInfo::procInfoValue("processor"), "0");
        // "Mem" is just the start of keys such as "MemTotal". A key must match as a whole.
        QVERIFY(!HardwareInfo::procInfoValue("Mem"));
    }

    void memoryPressure()
    {
        // The level follows the share of the first number in the second: 1 from 10 percent, 2 from
        // 5 percent and 4 below that. 99 of 1000 is already level 2.
        QCOMPARE(MacOSHardwareInfo::memoryPressureLevel(100, 1000), 1);
        QCOMPARE(MacOSHardwareInfo::memoryPressureLevel(99, 1000), 2);
        QCOMPARE(MacOSHardwareInfo::memoryPressureLevel(50, 1000), 2);
        QCOMPARE(MacOSHardwareInfo::memoryPressureLevel(49, 1000), 4);
        QCOMPARE(MacOSHardwareInfo::memoryPressureLevelName(4), "Red");
        // There is no level 3, so it has no name.
        QCOMPARE(MacOSHardwareInfo::memoryPressureLevelName(3), "");
    }

    void findsGraphicsAdapters()
    {
        const QStringList lines{
            "00:00.0 Host bridge: Maker VGA compatible controller: not one (rev 02)",
            "00:02.0 VGA compatible controller: Maker One [Series: 5] (rev 02)",
            "0000:01:00.0 3D controller: Maker Two",
            "02:00.0 Display controller: Maker Three",
            "03:00.0 Audio device: Maker Four",
        };
        // Both address forms, with and without the leading domain, are cut off together with the
        // class. The order is kept and the audio device is left out.
        QCOMPARE(HardwareInfo::parseGpus(lines),
                 QStringList({"GPU: Maker One [Series: 5] (rev 02)", "GPU: Maker Two", "GPU: Maker Three"}));
    }

    void graphicsNeedAWorkingLspci_data()
    {
        QTest::addColumn<QByteArray>("lspci");
        QTest::addColumn<QString>("warning");
        QTest::addColumn<QString>("gpu");

        // The adapter is printed before the script fails or crashes, so those rows also show that
        // output of a failed command is not used.
        const QByteArray script = "#!/bin/sh\necho '00:02.0 VGA compatible controller: Maker One'\n";
        const QString failure = "GPU discovery failed: could not read from lspci";
        QTest::newRow("works") << script << ""
                               << "GPU: Maker One";
        QTest::newRow("fails") << script + "exit 3" << "^Command 'lspci' exited with code 3$" << failure;
        // The shell kills itself with a signal. It then has no exit code of its own and is
        // reported as -1.
        QTest::newRow("crashes") << script + "kill -SEGV $$" << "^Command 'lspci' exited with code -1$" << failure;
        // Empty bytes mean that no script is written at all. The pattern stops before the reason,
        // whose wording depends on the system.
        QTest::newRow("missing") << QByteArray() << "^Could not execute command 'lspci': " << failure;
    }
    void graphicsNeedAWorkingLspci()
    {
        QFETCH(QByteArray, lspci);
        QFETCH(QString, warning);
        QTemporaryDir folder;
        if (!lspci.isEmpty()) {
            QFile file(folder.filePath("lspci"));
            QVERIFY(file.open(QIODevice::WriteOnly) && file.write(lspci) == lspci.size());
            // The owner needs to read the file as well as run it, because the shell named in the
            // first line opens it.
            QVERIFY(file.setPermissions(QFile::ReadOwner | QFile::ExeOwner));
        }
        if (!warning.isEmpty())
            QTest::ignoreMessage(QtWarningMsg, QRegularExpression(warning));

        const QByteArray path = qgetenv("PATH");
        // With only this folder in PATH, an lspci installed on the machine cannot be found. The
        // script itself gets by with commands built into the shell.
        qputenv("PATH", folder.path().toLocal8Bit());
        const QStringList gpus = HardwareInfo::gpuInfo();
        // Restored before the comparison, which leaves the function on failure.
        qputenv("PATH", path);
        QTEST(gpus.join('|'), "gpu");
    }

    void waitsForNoProgramForEver()
    {
        QTest::ignoreMessage(QtWarningMsg, "Command 'sleep 100' did not end in time");
        // Starts at 0, the value for success, so the -1 must come from the call that gave up after
        // 10 milliseconds.
        int status = 0;
        HardwareInfo::readCommandOutput("sleep 100", status, std::chrono::milliseconds(10));
        QCOMPARE(status, -1);
    }
};

QTEST_GUILESS_MAIN(tst_SysInfo)
#include "tst_SysInfo.moc"
