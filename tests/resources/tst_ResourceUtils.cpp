// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "kit/TemporaryData.h"
#include "kit/TestArchive.h"
#include "resources/ResourceUtils.h"

#include <QTest>

// Checks how an archive is classified by the names and contents of its entries and by its own file
// name. Each data row describes an archive, which the test writes to a temporary folder and passes
// to both identify() and identifyImport(). The two agree unless the row is marked as a modpack:
// then only identifyImport() says so, and identify() still names the kind that the other entries
// suggest.
class tst_ResourceUtils : public QObject
{
    Q_OBJECT

private slots:
    void knowsWhatAFileIs_data()
    {
        QTest::addColumn<QString>("name");
        QTest::addColumn<QList<ArchivedEntry>>("entries");
        QTest::addColumn<ModPlatform::ResourceType>("expected");
        QTest::addColumn<bool>("isModpack");
        const auto row = [](const QString& name, const QList<ArchivedEntry>& entries, ModPlatform::ResourceType type,
                            bool isModpack = false) {
            QByteArrayList names;
            for (const ArchivedEntry& entry : entries)
                names << entry.name;
            QTest::addRow("%s with %s", qUtf8Printable(name), names.join(' ').constData())
                << name << entries << type << isModpack;
        };
        using enum ModPlatform::ResourceType;
        const ArchivedEntry mod{"fabric.mod.json", R"({"id":"a"})"};
        const ArchivedEntry pack{"pack.mcmeta", R"({"pack":{"pack_format":15,"description":"a"}})"};
        // The metadata of a mod outranks that of a pack, and the empty manifest before them
        // changes nothing.
        row("a.jar", {{"manifest.json"}, mod, pack}, Mod);
        row("a.litemod", {{"litemod.json", R"({"name":"a"})"}}, Mod);
        row("a.zip", {pack}, ResourcePack);
        row("a.zip", {{"data/a/b.json"}, pack, {"manifest.json"}}, DataPack); // the manifest is for another edition
        row("a.zip", {pack, {"data/"}, {"assets/"}}, ResourcePack);           // both kinds of pack
        row("a.zip", {{"pack.txt", "a"}, {"shaders/"}}, TexturePack);
        row("a.zip", {{"world/level.dat"}, {"shaders/"}}, WorldSave);
        // A data folder with pack.mcmeta would make a data pack, but level.dat decides first.
        row("a.zip", {{"data/raids.dat"}, {"level.dat"}, pack}, WorldSave);
        row("a.zip", {{"shaders/"}, {"manifest.json"}}, ShaderPack);
        // An empty object gives the mod no id, so this file does not count as metadata and the
        // shaders folder decides.
        row("a.jar", {{"fabric.mod.json", "{}"}, {"shaders/"}}, ShaderPack);
        row("a.zip", {{"backups/1/world/level.dat"}}, WorldSave);
        for (const char* name : {"a.jar", "a.JAR", "a.jar.disabled"})
            row(name, {{"a/B.class"}, {"shaders/"}, pack}, Mod); // some old mods have no metadata
        // Class files make a mod only under a jar name. In a zip they are passed over.
        row("a.zip", {{"a/B.class"}, {"shaders/"}}, ShaderPack);
        row("a.zip", {{"readme"}}, Unknown);
        row("a.txt", {pack}, Unknown);

        row("a.zip", {{"a/minecraft/shaderpacks/b/shaders/c.fsh"}, {"a/instance.cfg"}}, ShaderPack, true);
        row("a.zip", {{"saves/World/level.dat"}, {"bin/modpack.jar"}}, WorldSave, true);
        row("a.jar", {{"a/B.class"}, {"modrinth.index.json"}}, Mod, true);
        // A manifest.json counts for a modpack by its manifestType. The empty ones above do not
        // make their archives modpacks.
        row("a.zip", {{"level.dat"}, {"manifest.json", R"({"manifestType": "minecraftModpack"})"}}, WorldSave, true);
    }
    void knowsWhatAFileIs()
    {
        QFETCH(const QString, name);
        QFETCH(const QList<ArchivedEntry>, entries);
        QFETCH(const ModPlatform::ResourceType, expected);
        QFETCH(const bool, isModpack);
        // The archive is written under a relative name, so the temporary folder has to exist
        // first.
        const TemporaryData data;
        FS::write(name, archiveOf(entries));
        const QFileInfo file(name);
        QCOMPARE(ResourceUtils::identify(file), expected);
        QCOMPARE(ResourceUtils::identifyImport(file), isModpack ? ModPlatform::ResourceType::Modpack : expected);
        // A missing file and a folder are both answered with Unknown.
        for (const QString none : {"missing.zip", "."})
            QCOMPARE(ResourceUtils::identify(QFileInfo(none)), ModPlatform::ResourceType::Unknown);
    }
};

QTEST_GUILESS_MAIN(tst_ResourceUtils)
#include "tst_ResourceUtils.moc"
