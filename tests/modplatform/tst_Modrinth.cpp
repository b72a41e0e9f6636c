// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/Modrinth.h"

#include "core/Json.h"

#include <QTest>

using namespace ModPlatform;

namespace {

QJsonObject parsed(const QByteArray& text)
{
    return Json::requireObject(Json::requireDocument(text));
}

/// A version as Modrinth describes it, with these files.
QJsonObject modrinthVersion(const QJsonArray& files)
{
    // The pre-release, the release candidate and "babric" are here to show how names that need
    // translation or have no flag are read.
    QJsonObject version = parsed(R"({"project_id": "P", "id": "V", "date_published": "2024-01-01T00:00:00Z",
            "name": "Cubes 2", "version_number": "2.0", "version_type": "alpha",
            "game_versions": ["1.20-pre1", "1.20-rc1", "1.16"], "loaders": ["fabric", "quilt", "babric"]})");
    version["files"] = files;
    return version;
}

// Builds a file entry with just a sha1 hash. Tests that need other hashes replace the "hashes"
// object afterwards.
QJsonObject file(const QString& name, bool isPrimary = false)
{
    const QJsonObject hashes{{"sha1", "s"}};
    return {{"filename", name}, {"url", "https://cdn/" + name}, {"primary", isPrimary}, {"hashes", hashes}};
}

} // namespace

// Feeds JSON shaped like Modrinth's answers to the readers of projects and versions and checks the
// resulting fields. The helpers above build a version around a list of files, and much of the
// testing is about which of these files is picked: by main flag, by loader, or by likeness to the
// file already installed. Both choices are driven by tables of rows, where the file names alone
// carry the loader, colour or game.
class tst_Modrinth : public QObject
{
    Q_OBJECT

private slots:
    void readsProjects()
    {
        IndexedPack pack;
        const QJsonObject hit = parsed(R"({"project_id": "P", "id": "other", "title": "Cubes", "slug": "cubes",
            "description": "More", "icon_url": "cdn/a.b/icon.webp?x=.png", "author": "ada",
            "client_side": "optional", "server_side": "unsupported"})");
        Modrinth::loadIndexedPack(pack, hit);
        // Loading the same hit twice must replace the authors, not append to them, so one author
        // is expected below.
        Modrinth::loadIndexedPack(pack, hit);
        // When both are present, "project_id" wins over "id".
        QCOMPARE(pack.projectId, QVariant("P"));
        QVERIFY(pack.websiteUrl.endsWith("/mod/cubes"));
        // The logo name is the slug plus the suffix of the address's path. The query "?x=.png" and
        // the dot in the folder "a.b" must not be taken for the suffix.
        QCOMPARE(pack.logoName, "cubes.webp");
        QCOMPARE(pack.authors.size(), 1);
        QVERIFY(pack.authors[0].url.endsWith("/user/ada"));
        QCOMPARE(pack.side, Side::Client);
        QVERIFY(!pack.extraDataLoaded);

        // This object has its id under "id" and lacks most other fields. The null slug empties the
        // website and leaves "." as the logo name, while authors and side keep the values of the
        // earlier load.
        Modrinth::loadIndexedPack(pack, parsed(R"({"id": "Q", "title": "Cubes", "slug": null})"));
        QCOMPARE(pack.projectId, QVariant("Q"));
        QCOMPARE(pack.websiteUrl, "");
        QCOMPARE(pack.logoName, ".");
        QCOMPARE(pack.authors.size(), 1);
        QCOMPARE(pack.side, Side::Client);

        QVERIFY_THROWS_EXCEPTION(Json::JsonException, Modrinth::loadIndexedPack(pack, parsed(R"({"title": "Cubes"})")));
    }

    void readsWhatOnlyTheProjectTells()
    {
        IndexedPack pack;
        const QJsonObject donation{{"id", "k"}, {"platform", "K"}, {"url", "https://k"}};
        Modrinth::loadExtraPackData(pack, {{"issues_url", "https://issues/"},
                                           {"wiki_url", "https://wiki//"},
                                           {"source_url", {}},
                                           {"status", "approved"},
                                           {"body", "a<br>b<BR>"},
                                           {"donation_urls", QJsonArray{donation}}});
        QCOMPARE(pack.extraData.issuesUrl, "https://issues");
        QCOMPARE(pack.extraData.wikiUrl, "https://wiki/");
        QCOMPARE(pack.extraData.sourceUrl, "");
        QCOMPARE(pack.extraData.status, "approved");
        // Just the lower-case tag is removed, since the match is case-sensitive.
        QCOMPARE(pack.extraData.body, "ab<BR>");
        QCOMPARE(pack.extraData.donationLinks.value(0).url, "https://k");
        QVERIFY(pack.extraDataLoaded);
    }

    void readsVersions()
    {
        QJsonObject object = modrinthVersion({file("../cubes.jar")});
        object["dependencies"] = QJsonArray{
            QJsonObject{{"project_id", "A"}, {"version_id", {}}, {"dependency_type", "incompatible"}},
            QJsonObject{{"project_id", {}}, {"version_id", "B1"}, {"dependency_type", "Required"}},
        };
        const IndexedVersion version = Modrinth::loadIndexedPackVersion(object);
        QCOMPARE(version.projectId, QVariant("P"));
        QCOMPARE(version.fileId, QVariant("V"));
        QCOMPARE(version.versionName, "Cubes 2");
        QCOMPARE(version.versionNumber, "2.0");
        QCOMPARE(version.versionType, IndexedVersionType::Alpha);
        // Each game version is listed twice, first in its readable form and then as Modrinth
        // spells it. For 1.16 both are alike, so it appears as a pair.
        QCOMPARE(version.gameVersions,
                 QStringList({"1.20 Pre-Release 1", "1.20-pre1", "1.20 rc1", "1.20-rc1", "1.16", "1.16"}));
        QCOMPARE(version.loaders, Fabric | Quilt);
        // The slash of "../cubes.jar" becomes a dash, so the name can no longer point to a parent
        // folder.
        QCOMPARE(version.fileName, "..-cubes.jar");
        QCOMPARE(version.hashType, "sha1");
        QCOMPARE(version.dependencies.size(), 2);
        QCOMPARE(version.dependencies[0].type, DependencyType::INCOMPATIBLE);
        QCOMPARE(version.dependencies[0].version, "");
        // "Required" with a capital letter is not recognised, because dependency types are matched
        // exactly.
        QCOMPARE(version.dependencies[1].type, DependencyType::UNKNOWN);
        QCOMPARE(version.dependencies[1].version, "B1");

        object["changelog"] = QJsonValue();
        QCOMPARE(Modrinth::loadIndexedPackVersion(object).changelog, "");
        object["version_type"] = QJsonValue();
        QVERIFY_THROWS_EXCEPTION(Json::JsonException, Modrinth::loadIndexedPackVersion(object));
        // The version type is still null here, yet nothing is thrown: a version without game
        // versions is given up before its type is read, and comes back with a null file id.
        object["game_versions"] = QJsonArray();
        QVERIFY(Modrinth::loadIndexedPackVersion(object).fileId.isNull());
    }

    void choosesTheFile_data()
    {
        QTest::addColumn<QJsonArray>("files");
        QTest::addColumn<QList<ModLoaderType>>("loaders");
        QTest::addColumn<QString>("chosen");
        // The typed parameters let the rows use braced lists, which cannot be passed to operator<<
        // directly.
        const auto row = [](const char* name, const QJsonArray& files, const QList<ModLoaderType>& loaders,
                            const QString& chosen) { QTest::newRow(name) << files << loaders << chosen; };
        row("the only one", {file("a-forge")}, {Fabric}, "a-forge");
        row("the first, without a main one", {file("a"), file("a-sources")}, {Fabric}, "a");
        row("the main one", {file("a", true), file("b")}, {Fabric}, "a");
        const QJsonArray forAll{file("x-fabric", true), file("x-NeoForge"), file("x-Forge")};
        // "x-NeoForge" also contains "Forge" and comes earlier, so a plain search for the loader's
        // name would pick the wrong file.
        row("for the loader", forAll, {Forge}, "x-Forge");
        // The loaders are in order of preference. No file names Quilt, so NeoForge is next and
        // beats Forge.
        row("for the best loader", forAll, {Quilt, NeoForge, Forge}, "x-NeoForge");
        row("for any loader", forAll, {}, "x-fabric");
        // The sources file comes first and names the loader too, but must still lose.
        row("no source code", {file("x-fabric-sources"), file("x-fabric", true)}, {Fabric}, "x-fabric");
        row("none", {}, {Fabric}, "");
        row("no address", {QJsonObject{{"filename", "a"}, {"primary", true}}}, {}, "");
    }

    void choosesTheFile()
    {
        QFETCH(QJsonArray, files);
        QFETCH(QList<ModLoaderType>, loaders);
        const auto version = Modrinth::loadIndexedPackVersion(modrinthVersion(files), "sha512", loaders);
        QTEST(version.fileName, "chosen");
        // A version without a usable file must be recognisable by its null id, and one with a file
        // must have an id.
        QCOMPARE(version.fileId.isNull(), version.fileName.isEmpty());
    }

    void keepsToTheInstalledVariant_data()
    {
        QTest::addColumn<QStringList>("files");
        QTest::addColumn<QString>("installed"); ///< name of the installed file, which is also its hash
        QTest::addColumn<QList<ModLoaderType>>("loaders");
        QTest::addColumn<QString>("chosen");
        const auto row = [](const char* name, const QStringList& files, const QString& installed,
                            const QList<ModLoaderType>& loaders,
                            const QString& chosen) { QTest::newRow(name) << files << installed << loaders << chosen; };
        row("the installed file", {"red-2.0", "blue-2.0"}, "blue-2.0", {}, "blue-2.0");
        // The installed version is always 1.9 and the new one 2.0. Apart from these numbers
        // "blue-1.9" equals "blue-2.0", which beats the main file "red-2.0".
        row("the next one in its colour", {"red-2.0", "blue-2.0"}, "blue-1.9", {}, "blue-2.0");
        row("the colour is gone", {"red-2.0", "blue-2.0"}, "green-1.9", {}, "red-2.0");
        // Here the file names count from 7.0 to 7.1 while the versions go from 1.9 to 2.0, so
        // replacing the version number alone would not find the match.
        row("numbered otherwise than its version", {"64x v7.1", "32x v7.1"}, "32x v7.0", {}, "32x v7.1");
        row("with a note", {"Pack 2.0 16x hotfix", "Pack 2.0 32x hotfix"}, "Pack 1.9 32x", {}, "Pack 2.0 32x hotfix");
        row("for its game", {"a-1.21-2.0", "a-1.20-2.0"}, "a-1.20-1.9", {}, "a-1.20-2.0");
        // No file is for 1.19, so the main file is taken.
        row("for one of several other games", {"a-1.21-2.0", "a-1.20-2.0"}, "a-1.19-1.9", {}, "a-1.21-2.0");
        const QStringList all{"a-fabric-2.0", "a-forge-2.0", "a-neoforge-2.0"};
        row("for a relative", all, "a-forge-2.0", {NeoForge, Forge}, "a-forge-2.0");
        // The installed forge file is not among the new ones, so the loader preferred most
        // decides, although "a-forge-2.0" is closer by name. In the row above the very same file
        // is still offered and stays.
        row("for a relative, the next one", all, "a-forge-1.9", {NeoForge, Forge}, "a-neoforge-2.0");
        // Even the installed file itself is passed over when it is for a loader that is no longer
        // wanted.
        row("after a change of the loader", all, "a-forge-2.0", {Fabric}, "a-fabric-2.0");
        row("for data packs", {"a-2.0", "a-datapack-2.0"}, "a-datapack-1.9", {DataPack}, "a-datapack-2.0");
    }
    void keepsToTheInstalledVariant()
    {
        QFETCH(const QStringList, files);
        QFETCH(const QString, installed);
        QFETCH(const QList<ModLoaderType>, loaders);
        QJsonArray objects;
        for (const QString& name : files) {
            // The list is still empty for the first name, which makes the first file the main one
            // and thus the fallback.
            QJsonObject object = file(name, objects.isEmpty());
            // Using the name as the hash gives every file a distinct hash that a row can refer to.
            object["hashes"] = QJsonObject{{"sha1", name}};
            objects.append(object);
        }
        IndexedVersion old;
        old.fileName = old.hash = installed;
        old.hashType = "sha1";
        old.versionNumber = "1.9";
        // The variant is settled in the JSON first, and loading that result then makes the final
        // choice. Both steps get the same loaders.
        const QJsonObject version = Modrinth::withInstalledVariant(modrinthVersion(objects), old, loaders);
        QTEST(Modrinth::loadIndexedPackVersion(version, "sha1", loaders).fileName, "chosen");
    }

    void takesTheBestHashThatThereIs()
    {
        const auto hashOf = [](const QJsonObject& hashes, const QString& type) {
            QJsonObject hashed = file("a");
            hashed["hashes"] = hashes;
            const IndexedVersion version = Modrinth::loadIndexedPackVersion(modrinthVersion({hashed}), type);
            return version.hashType + ' ' + version.hash;
        };
        const QJsonObject both{{"sha1", "s"}, {"sha512", "S"}};
        QCOMPARE(hashOf(both, "sha512"), "sha512 S");
        QCOMPARE(hashOf(both, "sha1"), "sha1 s");
        // An unknown type falls back to sha512 when it is there.
        QCOMPARE(hashOf(both, "md5"), "sha512 S");
        // With no supported hash both parts stay empty and just the separating space is left.
        QCOMPARE(hashOf({{"sha256", "x"}}, "sha512"), " ");
    }
};

QTEST_GUILESS_MAIN(tst_Modrinth)
#include "tst_Modrinth.moc"
