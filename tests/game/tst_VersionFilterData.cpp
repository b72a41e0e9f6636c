// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/VersionFilterData.h"

#include <QTest>
#include <QTimeZone>

// Checks two parts of the fixed table g_VersionFilterData: the library files listed per game
// version, and one cutoff date.
class tst_VersionFilterData : public QObject
{
    Q_OBJECT

private slots:
    void knowsTheFilesOfOldForges()
    {
        const auto& libraries = g_VersionFilterData.fmlLibraries;
        QCOMPARE(libraries.size(), 12);
        QCOMPARE(libraries["1.4.7"],
                 QStringList({"argo-2.25.jar", "guava-12.0.1.jar", "asm-all-4.0.jar", "bcprov-jdk15on-147.jar"}));
        QVERIFY(!libraries.contains("1.4.0"));
        // This is a copy, so the table stays unchanged. The two versions need the same six files
        // except the fifth, index 4, whose name carries the version.
        QStringList files = libraries["1.5"];
        QCOMPARE(files.size(), 6);
        files[4] = "deobfuscation_data_1.5.1.zip";
        QCOMPARE(libraries["1.5.1"], files);
    }

    void knowsWhenCoreModsEnded()
    {
        QCOMPARE(g_VersionFilterData.legacyReleaseCutoff, QDateTime({2013, 6, 25}, {13, 8, 56}, QTimeZone::utc()));
    }
};

QTEST_GUILESS_MAIN(tst_VersionFilterData)
#include "tst_VersionFilterData.moc"
