// SPDX-License-Identifier: GPL-3.0-or-later
#include "modplatform/FlameMod.h"

#include "core/Json.h"
#include "kit/JsonText.h"

#include <QTest>

using namespace ModPlatform;

namespace {

/// A file as CurseForge describes it, with some members changed.
QJsonObject flameFile(const QByteArray& changes = "{}")
{
    const QJsonObject file = Json::requireObject(Json::requireDocument(QByteArray(
        R"({
            "id": 7, "modId": 42, "fileDate": "2024-01-01T00:00:00Z", "displayName": "Cubes 2", "fileName": "cubes.jar",
            "releaseType": 2, "downloadUrl": "files/cubes.jar", "gameVersions": ["1.20.1"]})")));
    // The changes are parsed as well, so they have to be a complete JSON object, and "{}" leaves
    // the file as it is.
    return with(file, Json::requireObject(Json::requireDocument(changes)));
}

} // namespace

// Feeds JSON in the form that CurseForge sends to FlameMod and checks the packs, versions and
// matches read from it. Single objects that lack a required member must throw, while lists skip
// such an entry and go on. Most tests start from the sound file of flameFile() and change only the
// members they are about.
class tst_FlameMod : public QObject
{
    Q_OBJECT

private slots:
    void readsProjects()
    {
        const QJsonObject project = Json::requireObject(Json::requireDocument(QByteArray(
            R"({
            "id": 42, "name": "Cubes", "slug": "cubes", "summary": "More cubes",
            "links": {"websiteUrl": "site/cubes/", "issuesUrl": "issues/", "wikiUrl": null},
            "logo": {"title": "c.png", "thumbnailUrl": "", "url": "img/c.png"},
            "authors": [{"name": "Ada", "url": "site/ada"}]})")));
        // The same pack is loaded several times below, to show which values a later answer
        // replaces and which it leaves alone.
        IndexedPack pack;
        FlameMod::loadIndexedPack(pack, project);
        QCOMPARE(pack.projectId, QVariant(42));
        QCOMPARE(pack.provider, ResourceProvider::CurseForge);
        QCOMPARE(pack.websiteUrl, "site/cubes/");
        QCOMPARE(pack.description, "More cubes");
        QCOMPARE(pack.logoName, "c.png");
        // The thumbnail's address is empty, so the full image is used instead.
        QCOMPARE(pack.logoUrl, "img/c.png");
        // The slash at the end is removed here but kept in websiteUrl, and a null link becomes an
        // empty text.
        QCOMPARE(pack.extraData.issuesUrl, "issues");
        QCOMPARE(pack.extraData.wikiUrl, "");
        QVERIFY(!pack.extraDataLoaded);

        // The empty braces make the logo a JSON null, which clears logoUrl. The empty list of
        // authors, in contrast, leaves Ada in place.
        QJsonObject bare{{"id", 42}, {"name", "Cubes"}, {"slug", "cubes"}, {"authors", QJsonArray()}, {"logo", {}}};
        // The extra data counts as loaded only once there is a body: the first load left the flag
        // false, this one sets it.
        pack.extraData.body = "<p>Cubes!</p>";
        FlameMod::loadIndexedPack(pack, bare);
        QCOMPARE(pack.authors.value(0).name, "Ada");
        QCOMPARE(pack.logoUrl, "");
        QVERIFY(pack.extraDataLoaded);

        // An author needs an address as well as a name.
        bare["authors"] = QJsonArray{QJsonObject{{"name", "Ada"}}};
        QVERIFY_THROWS_EXCEPTION(Json::JsonException, FlameMod::loadIndexedPack(pack, bare));
    }

    void readsFiles()
    {
        // In "../a:b?.jar" the slash, colon and question mark each become "-", giving
        // "..-a-b-.jar", so the name can no longer lead to another folder.
        const IndexedVersion version = FlameMod::loadIndexedPackVersion(flameFile(
            R"({
            "fileName": "../a:b?.jar", "hashes": [{"algo": 2, "value": "m"}, {"algo": 1, "value": "s"}],
            "dependencies": [{"modId": 1, "relationType": 1}, {"modId": 2, "relationType": 2},
                {"modId": 3, "relationType": 3}, {"modId": 4, "relationType": 4}, {"modId": 5, "relationType": 5},
                {"modId": 6, "relationType": 6}, {"modId": 7, "relationType": 7}, {"modId": 8}]})"));
        QCOMPARE(version.projectId, QVariant(42));
        QCOMPARE(version.fileId, QVariant(7));
        QCOMPARE(version.versionName, "Cubes 2");
        QCOMPARE(version.versionType, IndexedVersionType::Beta);
        QCOMPARE(version.downloadUrl, "files/cubes.jar");
        QCOMPARE(version.fileName, "..-a-b-.jar");
        QCOMPARE(version.hashType, "md5");
        QCOMPARE(version.hash, "m");
        QStringList dependencies;
        // Each modId up to 7 equals its relationType, so "3 REQUIRED" reads as type 3. Type 7 and
        // a missing type both end as UNKNOWN.
        for (const Dependency& dependency : version.dependencies)
            dependencies += dependency.projectId.toString() + ' ' + DependencyTypeUtils::toString(dependency.type);
        QCOMPARE(dependencies, QStringList({"1 EMBEDDED", "2 OPTIONAL", "3 REQUIRED", "4 TOOL", "5 INCOMPATIBLE",
                                            "6 INCLUDE", "7 UNKNOWN", "8 UNKNOWN"}));

        // A hash without "algo" is taken for sha1, but a hash without "value" throws below.
        // Release type 4 is unknown, where 2 is a beta.
        const IndexedVersion other = FlameMod::loadIndexedPackVersion(
            flameFile(R"({"downloadUrl": null, "releaseType": 4, "hashes": [{"value": "s"}]})"));
        QCOMPARE(other.downloadUrl, "");
        QCOMPARE(other.versionType, IndexedVersionType::Unknown);
        QCOMPARE(other.hashType, "sha1");
        QVERIFY_THROWS_EXCEPTION(Json::JsonException,
                                 FlameMod::loadIndexedPackVersion(flameFile(R"({"hashes": [{"algo": 1}]})")));
    }

    void tellsGameVersionsFromLoadersAndSides_data()
    {
        QTest::addColumn<QByteArray>("names");
        QTest::addColumn<QStringList>("gameVersions");
        QTest::addColumn<ModLoaderTypes>("loaders");
        QTest::addColumn<Side>("side");
        // The names serve as tag and as data; they are the inside of a JSON array, which the test
        // closes with its own brackets.
        const auto row = [](const QByteArray& names, const QStringList& gameVersions, ModLoaderTypes loaders,
                            Side side) { QTest::newRow(names) << names << gameVersions << loaders << side; };
        row(R"("1.20.1", "Forge", "NeoForge", "Client", "Server")", {"1.20.1"}, Forge | NeoForge, Side::Both);
        // "Java 17" and the number 3 are neither versions, loaders nor sides, and both are dropped
        // without an error.
        row(R"("1.19.2", "Fabric", "Quilt", "Java 17", 3)", {"1.19.2"}, Fabric | Quilt, Side::NoSide);
        // Case counts: "client" is no side, and like "Rift" it must not slip in among the game
        // versions.
        row(R"("client", "Client", "Rift")", {}, {}, Side::Client);
        row(R"("Server", "1.18")", {"1.18"}, {}, Side::Server);
    }

    void tellsGameVersionsFromLoadersAndSides()
    {
        QFETCH(QByteArray, names);
        const auto version = FlameMod::loadIndexedPackVersion(flameFile(R"({"gameVersions": [)" + names + "]}"));
        QTEST(version.gameVersions, "gameVersions");
        QTEST(version.loaders, "loaders");
        QTEST(version.side, "side");
    }

    void readsFilesBesideAnUnreadableOne()
    {
        IndexedPack pack;
        // The 1 in the middle is no object and is skipped. The older file comes first here but
        // second in the result, so the list is sorted with the newest first.
        FlameMod::loadIndexedPackVersions(pack, {flameFile(R"({"fileDate": "2023-05-01T10:00:00Z"})"), 1, flameFile()});
        QVERIFY(pack.versionsLoaded);
        QCOMPARE(pack.versions.size(), 2);
        QVERIFY(pack.versions[0].date.startsWith("2024"));
    }

    void readsMatchesBesideAnUnreadableOne()
    {
        // The first match has no "id", so the callback itself throws, and the second has no file.
        // Neither may keep the third from being read, whose fingerprint needs all 32 bits
        // unsigned.
        const QJsonDocument answer = jsonDocument(R"({'data': {'exactMatches': [{'file': {'fileFingerprint': 1}}, {},
            {'file': {'fileFingerprint': 4294967295, 'id': 7}}]}})");
        QStringList taken;
        FlameMod::readMatches(answer, [&taken](const QString& fingerprint, const QJsonObject& file) {
            taken.append(fingerprint + ' ' + QString::number(Json::requireIsType<int>(file, "id")));
            return true;
        });
        QCOMPARE(taken, QStringList("4294967295 7"));
        // The callback is empty, so an answer of the wrong shape must end without calling it.
        FlameMod::readMatches(QJsonDocument(QJsonArray()), {});
    }
};

QTEST_GUILESS_MAIN(tst_FlameMod)
#include "tst_FlameMod.moc"
