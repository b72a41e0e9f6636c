// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "kit/TestArchive.h"
#include "resources/LocalModParseTask.h"
#include "resources/Mod.h"
#include "resources/ModUtils.h"

#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>

using Entries = QList<ArchivedEntry>;
// Lets a row carry the entries of a whole archive in a QVariant.
Q_DECLARE_METATYPE(Entries)

class tst_ModUtils : public QObject
{
    Q_OBJECT

private:
    // Shared by all tests and rows and removed with the test object. Files stay between rows, so
    // example.jar is written anew for each one.
    QTemporaryDir m_folder;

    QString pathOf(const QString& name) const { return m_folder.filePath(name); }

private slots:
    void findsTheMetadataThatCounts_data()
    {
        QTest::addColumn<Entries>("entries");
        // "none" means that process() failed. A text with a blank in front means that it succeeded
        // without finding an id.
        QTest::addColumn<QString>("expected"); // id and version
        const ArchivedEntry fabric{"fabric.mod.json", R"({"id":"fabric"})"};
        const ArchivedEntry oldForge{"mcmod.info", R"([{"modid":"old"}])"};
        const ArchivedEntry toml{"META-INF/mods.toml", "[[mods]]\nmodId='new'\nversion='${file.jarVersion}'"};
        // The header is in lower case and ends in CRLF, so rows that expect 1.2.3 also show that
        // neither matters.
        const ArchivedEntry manifest{"META-INF/MANIFEST.MF", "A: b\r\nimplementation-version: 1.2.3\r\nC: d\r\n"};
        const ArchivedEntry mappings{"META-INF/nil/mappings.json", "{}"};
        const ArchivedEntry sheet{"example.nilmod.css", "@nilmod { version: 5 }"};
        const auto row = [](const char* name, const Entries& entries, const QString& expected) {
            QTest::newRow(name) << entries << expected;
        };

        // Metadata counts only at its exact path: the copy of fabric.mod.json inside a folder is
        // ignored.
        row("nothing", {{"pack.mcmeta", "{}"}, manifest, {"folder/fabric.mod.json", fabric.data}}, "none");
        // The order in the archive decides, not a ranking of loaders. The blank at the end stands
        // before an empty version.
        row("the first one counts", {oldForge, fabric}, "old ");
        row("in whatever order", {fabric, oldForge}, "fabric ");
        row("real version", {{toml.name, "[[mods]]\nmodId='new'\nversion='1'"}, manifest, oldForge}, "new 1");
        // A manifest met before the TOML file is remembered. In the next row the search goes on
        // behind the TOML file until it meets the manifest.
        row("manifest in front", {manifest, toml, oldForge}, "new 1.2.3");
        row("manifest behind", {toml, manifest, oldForge}, "new 1.2.3");
        row("manifest without version", {toml, {manifest.name, "A: b\n"}}, "new NONE");
        // An unresolved build property in the manifest counts as no version, so it gives NONE like
        // a missing header.
        row("manifest of a broken build",
            {toml, {manifest.name, "Implementation-Version: task ':jar' property 'archiveVersion'\n"}}, "new NONE");
        row("no manifest", {toml, {"a", "b"}}, "new ${file.jarVersion}");
        // While the version is still open, other metadata met before the manifest replaces the
        // TOML result.
        row("another loader before the manifest", {toml, oldForge, manifest}, "old ");
        row("NeoForge", {{"META-INF/neoforge.mods.toml", toml.data}, manifest}, "new 1.2.3");

        row("Nil", {mappings, sheet, fabric}, "example 5");
        // The later of the two sheets counts, and its folder stays in the id. Only
        // nilloader.nilmod.css at the top, as in the next row, gives no id.
        row("Nil with its sheet in front", {sheet, {"a/nilloader.nilmod.css", ""}, mappings}, "a/nilloader ?");
        row("Nil itself", {mappings, {"nilloader.nilmod.css", sheet.data}}, " ?");
        // The mappings alone settle the loader, even without a sheet, so fabric.mod.json behind
        // them is not used.
        row("Nil mappings in front of another loader", {mappings, fabric}, " ?");
        row("Nil mappings behind another loader", {fabric, mappings}, "fabric ");

        // Blanks behind JSON are valid, so only the size of over 2,000,000 bytes can be why no id
        // is found.
        row("far too large", {{fabric.name, fabric.data + QByteArray(2'000'000, ' ')}}, " ");
    }
    void findsTheMetadataThatCounts()
    {
        QFETCH(const Entries, entries);
        QFETCH(const QString, expected);
        const QString path = pathOf("example.jar");
        writeArchive(path, entries);
        Mod mod{QFileInfo(path)};
        const bool isFound = ModUtils::process(mod);
        QCOMPARE(isFound ? mod.details().mod_id + ' ' + mod.version() : "none", expected);
        // validate() is stricter than process(): it also refuses a file whose id is empty.
        QCOMPARE(ModUtils::validate(QFileInfo(path)), expected != "none" && !expected.startsWith(' '));
    }

    void readsOtherKindsOfFiles()
    {
        FS::write(pathOf("folder/mcmod.info"), "");
        QVERIFY(!ModUtils::validate(QFileInfo(pathOf("folder"))));
        // The same folder becomes valid once its file holds an id; the presence of mcmod.info
        // alone was not enough.
        FS::write(pathOf("folder/mcmod.info"), R"([{"modid":"a"}])");
        QVERIFY(ModUtils::validate(QFileInfo(pathOf("folder"))));

        writeArchive(pathOf("a.zip"), {{"litemod.json", R"({"name":"a"})"}});
        QVERIFY(!ModUtils::validate(QFileInfo(pathOf("a.zip"))));
        // Only the suffix changes: litemod.json is looked for in .litemod files, not in .zip
        // files.
        QFile::rename(pathOf("a.zip"), pathOf("a.litemod"));
        QVERIFY(ModUtils::validate(QFileInfo(pathOf("a.litemod"))));

        for (const QString name : {"a.txt", "broken.jar", "broken.litemod"}) {
            FS::write(pathOf(name), "text");
            QVERIFY(!ModUtils::validate(QFileInfo(pathOf(name))));
        }
    }

    void readsOnAnotherThread()
    {
        writeArchive(pathOf("a.jar"), {{"fabric.mod.json", R"({"id":"a"})"}});
        FS::write(pathOf("a.txt"), "text");
        for (const QString name : {"a.jar", "a.txt"}) {
            Mod shown{QFileInfo(pathOf(name))};
            LocalModParseTask task(shown);
            // The spy must exist before start(). wait() sees only signals that arrive while it
            // runs the event loop.
            QSignalSpy succeeded(&task, &Task::succeeded);
            task.start();
            QVERIFY(succeeded.wait());
            // The result stays in the task until applyTo() is called, so the shown mod is
            // unchanged so far.
            QVERIFY(!shown.valid());
            task.applyTo(shown);
            // The task succeeds for a.txt too. Only valid() tells the two apart, while both count
            // as resolved.
            QCOMPARE(shown.valid(), name == "a.jar");
            QVERIFY(shown.isResolved());
        }
    }
};

QTEST_GUILESS_MAIN(tst_ModUtils)
#include "tst_ModUtils.moc"
