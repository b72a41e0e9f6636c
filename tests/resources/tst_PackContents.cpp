// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/TemporaryData.h"
#include "kit/TestPack.h"
#include "resources/PackParseTasks.h"
#include "resources/ShaderPackUtils.h"
#include "resources/WorldSave.h"
#include "resources/WorldSaveUtils.h"
#include "tasks/RunToEnd.h"

#include <QTest>

/// Shader packs and world saves are recognised by the folders that they contain.
class tst_PackContents : public QObject
{
    Q_OBJECT

    std::optional<TemporaryData> m_data;

    // Paths are separated by blanks and so cannot contain any. A slash at the end makes a folder,
    // otherwise the entry is a file without contents.
    static QFileInfo makeFrom(const QString& name, const QString& paths)
    {
        QList<ArchivedEntry> entries;
        for (const QString& path : paths.split(' ', Qt::SkipEmptyParts))
            entries.append({path.toUtf8()});
        return makePack(name, entries);
    }

private slots:
    // Qt Test calls this before each row, too. The fresh data keeps packs of the same name from
    // mixing their contents.
    void init() { m_data.emplace(); }

    void findsShaders_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("paths");
        QTest::addColumn<bool>("isShaderPack");
        const auto row = [](const char* name, const char* paths, bool isShaderPack) {
            // The paths are part of the row name because names such as "pack" occur several times.
            QTest::addRow("%s: %s", name, paths) << QString(name) << QString(paths) << isShaderPack;
        };
        row("pack", "shaders/", true);
        row("pack", "shaders", false);
        // In a folder, shaders must lie directly at the top. In a zip it may lie one folder
        // deeper, and its case does not matter.
        row("pack", "pack/shaders/", false);
        row("pack.zip", "Shaders/final.fsh", true);
        row("pack.zip", "readme pack/Shaders/final.fsh", true);
        row("pack.zip", "shaders.txt", false);
        row("pack.tar", "shaders/final.fsh", false);
    }

    void findsShaders()
    {
        QFETCH(QString, name);
        QFETCH(QString, paths);
        QFETCH(bool, isShaderPack);
        const QFileInfo file = makeFrom(name, paths);
        QCOMPARE(ShaderPackUtils::validate(file), isShaderPack);

        ShaderPack shown(file);
        LocalShaderPackParseTask task(shown);
        runToEnd(task);
        // Unlike the task for mods, this one fails when nothing is recognised, so there is a
        // result to apply only after success.
        QCOMPARE(task.wasSuccessful(), isShaderPack);
        if (isShaderPack)
            task.applyTo(shown);
        QCOMPARE(shown.valid(), isShaderPack);
    }

    void findsWorlds_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QString>("paths");
        QTest::addColumn<QString>("world"); // empty: there is no world
        QTest::addColumn<WorldSaveFormat>("format");
        const auto row = [](const char* name, const char* paths, const char* world,
                            WorldSaveFormat format = WorldSaveFormat::Single) {
            // An empty world stands for a failed search, so the format is then Invalid whatever
            // the default says.
            QTest::addRow("%s: %s", name, paths)
                << QString(name) << QString(paths) << QString(world) << (*world ? format : WorldSaveFormat::Invalid);
        };
        row("pack", "MyWorld/level.dat", "MyWorld");
        row("pack", "level.dat", ".");
        row("pack", "level.dat/", "");
        row("pack", "saves/MyWorld/level.dat", "MyWorld", WorldSaveFormat::Multi);
        // Folders are tried in an order that ignores case: b comes before C, although C has the
        // lower byte value.
        row("pack", "b/level.dat C/level.dat saves/a/level.dat", "b");
        // A saves folder ends the search even when it holds no world, and world sorts behind it.
        // In the next row, a comes first and is found.
        row("pack", "saves/readme world/level.dat", "");
        row("pack", "saves/readme a/level.dat", "a");
        row("world/datapacks", "../level.dat x/", ""); // a folder inside a world is no world
        // A folder called level.dat does not count. The world is named after the folder directly
        // around the file, at whatever depth.
        row("pack.zip", "level.dat/ a/b/LEVEL.DAT", "b");
        // The level.dat nearest to the top wins, even though the one in backup is listed first.
        row("pack.zip", "backup/level.dat level.dat DIM2/level.dat", ".");
        row("pack.zip", "x MyWorld/level.dat", "MyWorld");
        row("pack.zip", "Saves/MyWorld/level.dat", "MyWorld", WorldSaveFormat::Multi);
        row("pack.zip", "MyWorld/level.dat saves/readme", "MyWorld");
        row("pack.tar", "MyWorld/level.dat", "");
    }

    void findsWorlds()
    {
        QFETCH(QString, name);
        QFETCH(QString, paths);
        QFETCH(QString, world);
        WorldSave save(makeFrom(name, paths));
        // process() fills in the name and format that are compared next, so it has to run first.
        QCOMPARE(WorldSaveUtils::process(save), !world.isEmpty());
        QCOMPARE(save.saveDirName(), world);
        QTEST(save.saveFormat(), "format");
        // validate() gets only the file and must come to the same answer without the save filled
        // above.
        QCOMPARE(WorldSaveUtils::validate(save.fileInfo()), !world.isEmpty());
    }
};

QTEST_GUILESS_MAIN(tst_PackContents)
#include "tst_PackContents.moc"
