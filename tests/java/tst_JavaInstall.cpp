// SPDX-License-Identifier: GPL-3.0-or-later
#include "java/JavaInstall.h"

#include "meta/JavaMetadata.h"

#include <QJsonObject>
#include <QTest>

// Checks how JavaInstall values compare: by architecture, then version, then path.
class tst_JavaInstall : public QObject
{
    Q_OBJECT

private slots:
    void order();
};

void tst_JavaInstall::order()
{
    const JavaInstall arm{QString("17.0.2"), "arm64", "/a/java"};
    const JavaInstall upper{QString("17.0.2"), "ARM64", "/A/java"};
    const JavaInstall newer{QString("21"), "arm64", "/a/java"};
    const JavaInstall intel{QString("8"), "x86_64", "/a/java"};

    QVERIFY(arm < newer && newer > arm);
    QVERIFY(newer < intel); // the architecture is compared first
    // Paths that differ only in case rank level in a sort, yet the installs are not equal.
    QVERIFY(!(arm < upper) && !(upper < arm) && !(arm == upper));
    QVERIFY((arm < JavaInstall{QString("17.0.2"), "arm64", "/b/java"}));

    const auto otherKind = Java::parseJavaMeta({{"name", "9"}});
    // As numbers 21 would follow 9, but as text "21" comes first.
    QVERIFY(newer < *otherKind); // compared as texts
}

QTEST_GUILESS_MAIN(tst_JavaInstall)
#include "tst_JavaInstall.moc"
