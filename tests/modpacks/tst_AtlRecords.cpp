// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/Json.h"
#include "kit/JsonText.h"
#include "modpacks/AtlLibraries.h"
#include "modpacks/AtlPackList.h"
#include "modpacks/AtlPackVersion.h"

#include <QTest>

using namespace ATLauncher;

namespace {

/// Loads a document with these members and the required ones.
PackVersion loadWith(const QByteArray& members)
{
    // The fixed text ends in a comma, so `members` must hold at least one member and must not end
    // in a comma itself. The closing brace is added here.
    return loadVersion(jsonObject(R"({"version": "1", "minecraft": "1.7.10", )" + members + "}"));
}

VersionMod loadMod(const QByteArray& members)
{
    // `members` may repeat one of the fixed members, as the name "Minecraft Forge" does further
    // down: it stands later in the text, and the check there relies on the later value winning.
    // value(0) gives a default record if the list is empty, so a dropped entry shows up as a
    // failed comparison and not as a crash.
    return loadWith(R"("mods": [{"name": "A", "version": "1", "url": "a", "file": "a.jar", "download": "direct", )" +
                    members + "}]")
        .mods.value(0);
}

} // namespace

// Feeds small JSON texts to the loaders of pack versions, listed packs and share codes, and
// compares the records they return or the message of the exception they throw. The slots share no
// state, so they can run alone and in a different order. A slot that ends in _data fills the table
// for the slot of the same name, which then runs once per row.
class tst_AtlRecords : public QObject
{
    Q_OBJECT

private slots:
    void readsVersions()
    {
        // Neither "deletes" nor "warnings" is compared below. They are here because a plain number
        // and an empty list in these places must not make the load throw.
        const PackVersion version = loadWith(
            R"("noConfigs": true, "mainClass": {"mainClass": "a.Main", "depends": "A"},
            "extraArguments": {"arguments": "--tweakClass b.Tweak"},
            "libraries": [{"url": "a", "file": "a-1.jar", "md5": "m", "download": "server", "server": "g/a/1/a-1.jar"}],
            "configs": {"filesize": 10, "sha1": "s"}, "colours": {"red": "ff0000"}, "warnings": [],
            "messages": {"install": "Hello"},
            "keeps": {"files": [{"base": "root", "target": "options.txt"}]}, "deletes": 7)");
        QVERIFY(version.noConfigs);
        QCOMPARE(version.mainClass.depends, "A");
        QCOMPARE(version.extraArguments.arguments, "--tweakClass b.Tweak");
        QCOMPARE(version.libraries.value(0).server, "g/a/1/a-1.jar");
        QCOMPARE(version.libraries.value(0).download, DownloadKind::Server);
        QCOMPARE(version.configs.sha1, "s");
        QCOMPARE(version.colours.value("red"), "ff0000");
        QCOMPARE(version.messages.install, "Hello");
        QCOMPARE(version.keeps.files.value(0).target, "options.txt");
    }

    void readsLoaders_data()
    {
        QTest::addColumn<QString>("type");
        QTest::addColumn<QString>("version");
        // The document offers "V" as the version and "L" as the loader, so the expected letter
        // tells which member was taken: "version" for forge and neoforge, "loader" for fabric. For
        // the unknown type quilt neither is taken, and the load still succeeds.
        QTest::newRow("forge") << "forge"
                               << "V";
        QTest::newRow("neoforge") << "neoforge"
                                  << "V";
        QTest::newRow("fabric") << "fabric"
                                << "L";
        QTest::newRow("unknown") << "quilt"
                                 << "";
    }
    void readsLoaders()
    {
        QFETCH(QString, type);
        const PackVersion version = loadWith(
            R"("loader": {"type": ")" + type.toUtf8() +
            R"(", "choose": true, "metadata": {"version": "V", "loader": "L", "recommended": true, "latest": "true"}})");
        QTEST(version.loader.version, "version");
        // "latest" is the text "true" and not a boolean. It has to read as false, since texts are
        // not converted.
        QVERIFY(version.loader.choose && version.loader.recommended && !version.loader.latest);
    }

    void readsMods()
    {
        // "depandency" is the spelling that has to be understood, and "%s%" stands for a slash, so
        // "a%s%b" becomes "a/b". Types are compared with their case: "Mods" ends up as Unknown,
        // while "mods" is known. The text "true" does not make the mod optional.
        const VersionMod mod = loadMod(
            R"("type": "extract", "extractTo": "depandency", "extractFolder": "a%s%b", "depends": ["B"],
            "library": true, "optional": "true", "decompType": "Mods", "decompFile": "c")");
        QCOMPARE(mod.extractTo, ModType::Dependency);
        QCOMPARE(mod.extractFolder, "a/b");
        QCOMPARE(mod.decompType, ModType::Unknown);
        QCOMPARE(mod.depends, QStringList("B"));
        QVERIFY(mod.isHiddenOrLibrary() && !mod.optional && !mod.client);
        // Without "extractTo" the folder is not taken over, although the document names one.
        QCOMPARE(loadMod(R"("type": "extract", "extractFolder": "a")").extractFolder, "");

        // The service lists the loader itself as a mod for the game's jar.
        QCOMPARE(loadMod(R"("type": "jar")").type, ModType::Jar);
        // The type and the name must both fit: a jar with another name stays a plain Jar, and a
        // mod of the type "mods" keeps its type in spite of the name.
        QCOMPARE(loadMod(R"("type": "jar", "name": "Minecraft Forge")").typeText, "forge");
        QCOMPARE(loadMod(R"("type": "mods", "name": "Minecraft Forge")").type, ModType::Mods);
    }

    void refusesOtherVersions_data()
    {
        QTest::addColumn<QByteArray>("members");
        QTest::addColumn<QString>("message");
        const auto row = [](const char* name, const char* members, const char* message) {
            // QTest compares the type of a streamed value with that of its column, so the text has
            // to become a QByteArray first.
            QTest::newRow(name) << QByteArray(members) << message;
        };
        row("loader without metadata", R"("loader": {"type": "forge"})",
            "'metadata's parent does not contain 'metadata'");
        row("mod that is none", R"("mods": [1])", "Value is not an object");
        row("colour that is none", R"("colours": {"red": 1})", "colour is not a string");
        row("files that are no list", R"("keeps": {"files": {}})", "'files' is not an array");
        // 10.5 must be refused and not cut to 10. The digest is present, though empty, so that the
        // size is what the loader complains about.
        row("half a byte", R"("configs": {"filesize": 10.5, "sha1": ""})", "'filesize' is not an integer");
        row("library without digest", R"("libraries": [{"url": "a", "file": "a"}])",
            "'md5's parent does not contain 'md5'");
    }
    void refusesOtherVersions()
    {
        QFETCH(QByteArray, members);
        // QFAIL leaves the function if nothing is thrown. Other exceptions than JsonException are
        // not caught, so they cannot pass for the expected refusal.
        try {
            loadWith(members);
            QFAIL("accepted");
        } catch (const Json::JsonException& exception) {
            QTEST(QString(exception.what()), "message");
        }
    }

    void namesLibraries_data()
    {
        QTest::addColumn<QString>("server");
        QTest::addColumn<QString>("file");
        QTest::addColumn<QString>("name");
        // The path is read from its end: e.jar is the file, d the version, c the artifact, and the
        // folders before them form the group a.b. In the short path, c is the file, b the version
        // and a the artifact. No folder is left for the group, and "a" is expected there as well.
        QTest::newRow("path") << "a/b/c/d/e.jar"
                              << "x-1.jar"
                              << "a.b:c:d";
        QTest::newRow("short path") << "a/b/c"
                                    << "x-1.jar"
                                    << "a:a:b";
        QTest::newRow("guava") << ""
                               << "guava-17.0.jar"
                               << "com.google.guava:guava:17.0";
        // Two parts are too few for a version and an artifact, so the file name decides, as it
        // does for an empty path.
        QTest::newRow("commons") << "a/b"
                                 << "commons-lang3-3.1.jar"
                                 << "org.apache.commons:commons-lang3:3.1";
        // Neither the path nor the file name helps here. The "m" in the expected name is the
        // digest that namesLibraries() sets.
        QTest::newRow("unknown") << ""
                                 << "nodash.jar"
                                 << "org.bellweir.atlauncher:m:1";
    }
    void namesLibraries()
    {
        QFETCH(QString, server);
        QFETCH(QString, file);
        VersionLibrary library;
        library.server = server;
        library.file = file;
        library.md5 = "m";
        QTEST(detectLibrary(library), "name");
    }

    void readsListedPacks()
    {
        QJsonObject entry = jsonObject(
            R"({"id": 3, "position": 1, "name": "Téch & Magic 2", "type": "Private",
            "versions": [{"version": "1.0", "minecraft": "1.7.10"}], "description": "a<br>b"})");
        const IndexedPack pack = loadIndexedPack(entry);
        // The name is put in lower case and loses its spaces, the "&" and the "é": "Téch & Magic
        // 2" gives "tchmagic2".
        QCOMPARE(pack.logoFile, "tchmagic2.png");
        // "Private" with a capital letter is not recognised and counts as public. The same entry
        // with "private" is checked below.
        QCOMPARE(pack.type, PackVisibility::Public);
        QCOMPARE(pack.versions.value(0).minecraft, "1.7.10");
        entry["type"] = "private";
        QCOMPARE(loadIndexedPack(entry).type, PackVisibility::Private);
        entry.remove("versions");
        QVERIFY_THROWS_EXCEPTION(Json::JsonException, loadIndexedPack(entry));
    }

    void readsShareCodes()
    {
        const ShareCodeResponse refused =
            loadShareCodeResponse(jsonObject(R"({"error": true, "code": 404, "message": "No such code"})"));
        QVERIFY(refused.error);
        QCOMPARE(refused.message, "No such code");

        QJsonObject answer = jsonObject(
            R"({"error": false, "code": 200, "message": null,
            "data": {"pack": "P", "version": "1", "mods": {"optional": [{"selected": true, "name": "A"}]}}})");
        const ShareCodeResponse response = loadShareCodeResponse(answer);
        QCOMPARE(response.optionalMods.value(0).name, "A");
        QVERIFY(response.optionalMods.value(0).selected);
        // An answer without an error needs its data, while the refusal above loads without them.
        answer.remove("data");
        QVERIFY_THROWS_EXCEPTION(Json::JsonException, loadShareCodeResponse(answer));
    }
};

QTEST_GUILESS_MAIN(tst_AtlRecords)
#include "tst_AtlRecords.moc"
