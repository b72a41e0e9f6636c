// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/GradleSpecifier.h"

#include <QTest>

// Checks that GradleSpecifier turns a coordinate of group, artifact, version, optional classifier
// and optional extension into a path, and that it keeps other texts unchanged but invalid. The tag
// of each row in the table is itself the coordinate under test, so a new case needs only the tag
// and its path.
class tst_GradleSpecifier : public QObject
{
    Q_OBJECT

private slots:
    void namesFiles_data()
    {
        QTest::addColumn<QString>("path");
        QTest::newRow("a:b:c") << "a/b/c/b-c.jar";
        QTest::newRow("org.lwjgl:lwjgl:3.3.1") << "org/lwjgl/lwjgl/3.3.1/lwjgl-3.3.1.jar";
        QTest::newRow("com.example:service:1.0:jdk15@zip") << "com/example/service/1.0/service-1.0-jdk15.zip";
        QTest::newRow("a.b:c:1@jar") << "a/b/c/1/c-1.jar";
    }
    void namesFiles()
    {
        QFETCH(QString, path);
        const GradleSpecifier name(QTest::currentDataTag());
        QVERIFY(name.isValid());
        QCOMPARE(name.toString(), QTest::currentDataTag());
        QCOMPARE(name.toPath(), path);
        QCOMPARE(name.fileName(), path.section('/', -1));
        // A given file name replaces only the last part: "a:b:c" with "x" becomes a/b/c/x.
        QCOMPARE(name.toPath("x"), path.section('/', 0, -2) + "/x");
    }

    void keepsWhatIsNoCoordinate()
    {
        // Too few, too many or empty parts, a line break and a blank all make a text invalid.
        for (const QString text : {"", "a:b", "a:b:c:d:e", "a::c", "a:b:c\n@", "x a:b:c@"}) {
            const GradleSpecifier name(text);
            QVERIFY2(!name.isValid(), qPrintable(text));
            QCOMPARE(name.toString(), text);
            QVERIFY(name.fileName().isNull());
            QVERIFY(name.toPath("x").isNull());
        }
    }

    void knowsTheSameArtifact()
    {
        const GradleSpecifier name("a:b:1:c");
        // Version and extension may differ. Group, artifact and classifier must agree, including
        // their case.
        QVERIFY(name.sameArtifact(GradleSpecifier("a:b:2:c@zip")));
        for (const QString other : {"x:b:1:c", "a:x:1:c", "a:b:1:x", "a:b:1", "A:b:1:c"})
            QVERIFY2(!name.sameArtifact(GradleSpecifier(other)), qPrintable(other));
    }
};

QTEST_GUILESS_MAIN(tst_GradleSpecifier)
#include "tst_GradleSpecifier.moc"
