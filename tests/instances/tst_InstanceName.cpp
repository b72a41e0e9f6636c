// SPDX-License-Identifier: GPL-3.0-or-later
#include "instances/InstanceName.h"

#include <QTest>

// Checks how a version inside an instance name is found and replaced. Each row goes through both
// containsVersion() and withNextVersion(), which must agree: a name without the version is
// returned unchanged.
class tst_InstanceName : public QObject
{
    Q_OBJECT

private slots:
    void replacesTheVersionWhereItStandsAlone_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("version");
        QTest::addColumn<QString>("next");
        QTest::addColumn<QString>("updated"); ///< empty if the name does not contain the version
        const auto row = [](const QString& name, const QString& version, const QString& next, const QString& updated) {
            QTest::newRow(qPrintable(version + " in " + name)) << name << version << next << updated;
        };
        // The 1 inside 1.20.1 is part of another version and stays.
        row("Trails 1 for 1.20.1", "1", "2", "Trails 2 for 1.20.1");
        row("Trails 1.20.1 1", "1", "2", "Trails 1.20.1 2");
        row("1", "1", "2", "2");
        row("Trails v1 (1), V1", "1", "2", "Trails v2 (2), V2");
        row("Trails v1", "v1", "v2", "Trails v2");
        // A hyphen may separate the version from what precedes it.
        row("Trails 9-0.2.60", "0.2.60", "0.3", "Trails 9-0.3");
        row("Trails-1.0-1.20.1-Fabric.zip", "1.0", "1.1", "Trails-1.1-1.20.1-Fabric.zip");
        row("My Trails 1.0", "Trails 1.0", "Trails 1.1", "My Trails 1.1");
        // Both versions are taken literally: neither + and brackets nor \1 and %1 have a special
        // meaning.
        row("Trails 1.0+(a)", "1.0+(a)", "\\1 %1", "Trails \\1 %1");

        row("Trails 1.0.1", "1.0", "2.0", "");
        row("Trails 1.20.1", "1", "2", "");
        // A suffix such as -beta makes it a different version.
        row("Trails 1-beta", "1", "2", "");
        row("21 Trails of the 1st", "1", "2", "");
        // The dot matches only a dot.
        row("Trails 1x0", "1.0", "2.0", "");
        row("Trails", "", "2", "");
    }
    void replacesTheVersionWhereItStandsAlone()
    {
        QFETCH(QString, name);
        QFETCH(QString, version);
        QFETCH(QString, next);
        QFETCH(QString, updated);
        QCOMPARE(InstanceName::containsVersion(name, version), !updated.isEmpty());
        QCOMPARE(InstanceName::withNextVersion(name, version, next), updated.isEmpty() ? name : updated);
        // Without a next version the name is kept, rather than losing its version.
        QCOMPARE(InstanceName::withNextVersion(name, version, ""), name);
    }
};

QTEST_GUILESS_MAIN(tst_InstanceName)
#include "tst_InstanceName.moc"
