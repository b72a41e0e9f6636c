// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "kit/FileListing.h"
#include "kit/TemporaryData.h"
#include "resources/ManagedFiles.h"

#include <QTest>

// Checks, with real files and links in a temporary folder, how ManagedFiles turns a location into
// a path inside the game's folder and how it tells which files packwiz.json lists. A location that
// leads out of the folder gives an empty string, and so does the folder itself.
class tst_ManagedFiles : public QObject
{
    Q_OBJECT

private slots:
    void staysInTheFolderOfTheGame_data()
    {
        QTest::addColumn<QString>("location");
        QTest::addColumn<bool>("isInside");
        QTest::newRow("file") << "mods/a.jar" << true;
        QTest::newRow("nothing there yet") << "new/folder/b.jar" << true;
        QTest::newRow("detour") << "mods/../mods/./a.jar" << true;
        QTest::newRow("link to a folder inside") << "more-mods/new.jar" << true;
        QTest::newRow("none") << "" << false;
        QTest::newRow("the folder itself") << "mods/.." << false;
        QTest::newRow("out") << "mods/../../game2/a.jar" << false;
        // Refused although it ends inside, since the location leaves the folder on its way.
        QTest::newRow("out and in again") << "../game/mods/a.jar" << false;
        QTest::newRow("absolute") << QDir::tempPath() + "/a.jar" << false;
        QTest::newRow("link to a file outside") << "mods/link.jar" << false;
        QTest::newRow("behind a link to a folder outside") << "linked/a.jar" << false;
        QTest::newRow("nothing there yet, behind that link") << "linked/new/b.jar" << false;
    }

    void staysInTheFolderOfTheGame()
    {
        const TemporaryData data;
        // "game2" begins with "game", so a mere comparison of the paths' beginnings would take it
        // for a part of the game's folder.
        makeFiles(data.path(), {"game/mods/a.jar", "game2/a.jar"});
        QFile::link(data.path("game2"), "game/linked");
        QFile::link(data.path("game2/a.jar"), "game/mods/link.jar");
        QFile::link(data.path("game"), "game/more-mods");
        QFile::link(data.path("game"), "shortcut");

        QFETCH(QString, location);
        QFETCH(bool, isInside);
        // The game's folder is also reached through a link. The expected path stays below the root
        // as it was given, with links not replaced by their targets.
        for (const QString& gameRoot : {data.path("game"), data.path("shortcut")}) {
            const QString path = QDir::cleanPath(gameRoot + '/' + location);
            QCOMPARE(ManagedFiles(gameRoot).resolveManagedPath(location), isInside ? path : QString());
        }
    }

    void knowsWhatTheInstallerUpdates()
    {
        const TemporaryData data;
        QVERIFY(!ManagedFiles(data.path()).isManaged(data.path("mods/a.jar")));
        // An optional file counts only with a true "optionValue", so "b.jar" is managed and
        // "c.jar" is not. An entry without a location adds nothing.
        FS::write("packwiz.json", R"({"cachedFiles": {
            "a": {"cachedLocation": "mods/a.jar"},
            "chosen": {"cachedLocation": "mods/b.jar", "isOptional": true, "optionValue": true},
            "not chosen": {"cachedLocation": "mods/c.jar", "isOptional": true},
            "not installed": {}
        }})");
        const ManagedFiles managed(data.path());
        // The suffix ".disabled" does not change whose file it is, and "mods/../mods/a.jar" is
        // recognised as "mods/a.jar".
        for (const char* name : {"a.jar", "a.jar.disabled", "b.jar", "b.jar.disabled", "../mods/a.jar"})
            QVERIFY2(managed.isManaged(data.path("mods/") + name), name);
        // The last two names give the folder "mods/" and its parent, which are not managed files.
        for (const char* name : {"c.jar", "d.jar", "a.jar.old", "", ".."})
            QVERIFY2(!managed.isManaged(data.path("mods/") + name), name);
    }
};

QTEST_GUILESS_MAIN(tst_ManagedFiles)
#include "tst_ManagedFiles.moc"
