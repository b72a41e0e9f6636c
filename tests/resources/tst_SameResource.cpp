// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/SameResource.h"

#include "core/FileSystem.h"
#include "kit/FileListing.h"
#include "kit/TestArchive.h"

#include <QTemporaryDir>
#include <QTest>

// Checks when two files count as the same resource and which name a new file gets beside existing
// ones. Sameness holds for equal content, or for mods with the same id whatever their versions.
// The naming tests first try the numbering with a plain predicate in place of a folder, then the
// full rule for disabled files on a real folder.
class tst_SameResource : public QObject
{
    Q_OBJECT

private slots:
    void knowsWhatTheGameNeedsOnce_data()
    {
        QTest::addColumn<QByteArray>("one");
        QTest::addColumn<QString>("otherName");
        QTest::addColumn<QByteArray>("other");
        QTest::addColumn<bool>("areSame");
        const auto modWith = [](const QString& id, const QString& version) {
            const QString text = R"({"id": "%1", "version": "%2"})";
            return archiveOf({{"fabric.mod.json", text.arg(id, version).toUtf8()}});
        };
        const auto packWith = [](const QByteArray& text) { return archiveOf({{"pack.mcmeta", text}}); };
        // The content is long so that a comparison of the beginning alone would be noticed: in the
        // second row both files have 300,001 bytes and differ in the last one.
        const QByteArray large(300'000, 'a');
        const auto row = [](const char* name, const QByteArray& one, const QString& otherName, const QByteArray& other,
                            bool areSame) { QTest::newRow(name) << one << otherName << other << areSame; };
        row("content", large, "other.zip", large, true);
        row("content but for its end", large + 'a', "other.zip", large + 'b', false);
        // Packs carry no id to match, so different content makes them different.
        row("packs", packWith("1"), "other.zip", packWith("2"), false);
        row("versions of a mod", modWith("lantern", "1"), "other.jar", modWith("lantern", "2"), true);
        row("disabled", modWith("lantern", "1"), "other.jar.disabled", modWith("lantern", "2"), true);
        row("mods", modWith("lantern", "1"), "other.jar", modWith("anvil", "1"), false);
        row("a folder", "", "folder/in.zip", "", false);
    }
    void knowsWhatTheGameNeedsOnce()
    {
        QFETCH(const QByteArray, one);
        QFETCH(const QString, otherName);
        QFETCH(const QByteArray, other);
        const QTemporaryDir folder;
        const QString path = folder.filePath("one.jar");
        const QString otherPath = folder.filePath(otherName);
        FS::write(path, one);
        FS::write(otherPath, other);
        // The first part of the name is taken, so "folder/in.zip" gives "folder" and the last row
        // compares a file with a folder. Other names have no slash and stay whole.
        const QString inFolder = folder.filePath(otherName.section('/', 0, 0));
        QTEST(hasSameContentOrMods(path, inFolder), "areSame");
        // The answer must not depend on the order of the arguments.
        QTEST(hasSameContentOrMods(inFolder, path), "areSame");
    }

    void findsAFreeName_data()
    {
        QTest::addColumn<QStringList>("taken");
        QTest::addColumn<QString>("name");
        QTest::newRow("free") << QStringList() << "1.20.zip";
        QTest::newRow("taken") << QStringList("1.20.zip") << "1.20 (2).zip";
        // The number goes before the last ending only, so the dot in 1.20 is left alone. Counting
        // starts at 2 and goes on to the first free name, here 3.
        QTest::newRow("taken twice") << QStringList{"1.20.zip", "1.20 (2).zip"} << "1.20 (3).zip";
        QTest::newRow("no ending") << QStringList("pack") << "pack (2)";
    }
    void findsAFreeName()
    {
        QFETCH(const QStringList, taken);
        // The wanted name is the first one taken, or 1.20.zip when nothing is taken.
        const QString wanted = taken.value(0, "1.20.zip");
        QTEST(freeFileName(wanted, [&taken](const QString& name) { return !taken.contains(name); }), "name");
    }

    void findsAFreeNameForADisabledFile()
    {
        const QTemporaryDir folder;
        const auto nameFor = [&folder](const QString& name) {
            return QDir(folder.path()).relativeFilePath(getUniqueResourceName(folder.filePath(name)));
        };
        QCOMPARE(nameFor("x.jar"), "x.jar");
        QCOMPARE(nameFor("x.jar.disabled"), "x.jar.disabled");
        QCOMPARE(nameFor("x.jar.duplicate2"), "x.jar.disabled");
        makeFiles(folder.path(), {"x.jar", "x (2).jar.disabled"});
        // An enabled name is returned as it is, even though the file exists.
        QCOMPARE(nameFor("x.jar"), "x.jar");
        // A name counts as taken in either state: x.jar is there enabled and x (2).jar disabled,
        // so 3 is the first free number.
        QCOMPARE(nameFor("x.jar.disabled"), "x (3).jar.disabled");
        QCOMPARE(nameFor("x.jar.duplicate"), "x (3).jar.disabled");
    }
};

QTEST_GUILESS_MAIN(tst_SameResource)
#include "tst_SameResource.moc"
