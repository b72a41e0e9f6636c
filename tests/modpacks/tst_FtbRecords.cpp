// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/FtbRecords.h"

#include "core/Json.h"
#include "kit/JsonText.h"

#include <QTest>

namespace {

// Tests how the JSON of FTB packs and versions becomes records. Two sample texts hold the members
// that matter, among them some odd values; readsPacks() and readsVersions() load them as they are.
// tellsWhatIsWrong() damages one spot of a sample per row and expects a JsonException with the
// matching reason.
QByteArray packText()
{
    return R"({"id": 7, "name": "Test Pack: Ünïcode 2!", "synopsis": "S", "description": "D", "type": "T",
        "featured": true, "installs": 1, "plays": 2, "updated": 1700000000.0,
        "art": [{"id": 1, "url": "u", "type": "square", "width": 3, "height": 4, "compressed": false, "sha1": "",
                 "size": 3000000000, "updated": 5}],
        "authors": [{"id": 1, "name": "A", "type": "T", "website": "W", "updated": 1}],
        "versions": [{"id": 2, "name": "2.0", "type": "release", "updated": 1,
                      "specs": {"id": 1, "minimum": 4096, "recommended": 6144}},
                     {"id": 1, "name": "1.0", "type": "release", "updated": 1,
                      "specs": {"id": 1, "minimum": 4096, "recommended": 6144}}],
        "tags": [{"id": 1, "name": "Magic"}]})";
}

QByteArray versionText()
{
    // The url is null and the CurseForge entry has no file number; both must be accepted. The
    // other tests rely on these exact words, as they search this text for the part to replace.
    return R"({"id": 72, "parent": 7, "name": "2.0", "type": "release", "installs": 1, "plays": 2, "updated": 3,
        "refreshed": 4, "specs": {"id": 1, "minimum": 4096, "recommended": 6144},
        "targets": [{"id": 1, "type": "game", "name": "minecraft", "version": "1.20.1", "updated": 1}],
        "files": [{"id": 1, "type": "mod", "path": "./mods", "name": "a.jar", "version": "", "url": null, "sha1": "s",
                   "clientonly": false, "serveronly": false, "optional": true, "updated": 1,
                   "curseforge": {"project": 123}}]})";
}

} // namespace

class tst_FtbRecords : public QObject
{
    Q_OBJECT

private slots:
    void readsPacks()
    {
        const FTB::Modpack pack = FTB::loadModpack(jsonObject(packText()));
        // Lower-case ASCII letters and digits are what remains of the name: "Test Pack: Ünïcode
        // 2!" loses its spaces, its punctuation, Ü and ï, which leaves testpackncode2.
        QCOMPARE(pack.logoName, "testpackncode2.png");
        QCOMPARE(pack.updated, 1'700'000'000);
        // The pack has no such member, which is no error and gives 0.
        QCOMPARE(pack.refreshed, 0);
        QCOMPARE(pack.art.value(0).type, "square");
        // 3,000,000,000 is more than a 32-bit int can hold (2,147,483,647), and the result is 0
        // rather than a wrapped, negative size.
        QCOMPARE(pack.art.value(0).size, 0);
        QCOMPARE(pack.authors.value(0).website, "W");
        // The versions keep the order of the JSON, here with the newer number first.
        QCOMPARE(pack.versions.value(0).name, "2.0");
        QCOMPARE(pack.versions.value(1).specs.recommended, 6144);
        QCOMPARE(pack.tags.value(0).name, "Magic");
    }

    void readsVersions()
    {
        const FTB::Version version = FTB::loadVersion(jsonObject(versionText()));
        QCOMPARE(version.refreshed, 4);
        QCOMPARE(version.targets.value(0).version, "1.20.1");
        const FTB::PackFile file = version.files.value(0);
        QCOMPARE(file.name, "a.jar");
        QVERIFY(file.url.isEmpty() && file.optional);
        QCOMPARE(file.curseforge.project, 123);
        QCOMPARE(file.curseforge.file, 0);
    }

    void tellsWhatIsWrong_data()
    {
        QTest::addColumn<QByteArray>("text");
        QTest::addColumn<QByteArray>("with");
        QTest::addColumn<QString>("reason");
        // The reason also serves as the row's name, so each one should occur only once.
        const auto row = [](const char* text, const char* with, const char* reason) {
            QTest::newRow(reason) << QByteArray(text) << QByteArray(with) << QString(reason);
        };
        row("\"tags\"", "\"x\"", "'tags's parent does not contain 'tags'");
        // A fraction of zero is fine, as 1700000000.0 is read in readsPacks(), but 1.5 would lose
        // something.
        row("1700000000.0", "1.5", "'updated' is not an integer");
        row("1700000000.0", "\"1\"", "'updated' is not a double");
        row("[{\"id\": 1, \"name\": \"Magic\"}]", "[1]", "Value is not an object");
        row("\"clientonly\"", "\"x\"", "'clientonly's parent does not contain 'clientonly'");
        // Takes the type along because "name" alone occurs in several places, and in the pack's
        // text too.
        row("\"type\": \"game\", \"name\"", "\"x\"", "'name's parent does not contain 'name'");
    }
    void tellsWhatIsWrong()
    {
        QFETCH(const QByteArray, text);
        QFETCH(const QByteArray, with);
        QFETCH(const QString, reason);
        // The row does not say which sample it means: a text found in the pack's sample selects
        // that one, any other the version's. replace() changes every occurrence, so the text
        // should be unique.
        const bool isOfPack = packText().contains(text);
        const QJsonObject json = jsonObject((isOfPack ? packText() : versionText()).replace(text, with));
        try {
            if (isOfPack)
                FTB::loadModpack(json);
            else
                FTB::loadVersion(json);
            // Reached only if the damaged JSON was read without an exception, for instance because
            // the text was not found and nothing was replaced.
            QFAIL("This should not be read.");
        } catch (const Json::JsonException& error) {
            QCOMPARE(error.what(), reason);
        }
    }
};

QTEST_GUILESS_MAIN(tst_FtbRecords)
#include "tst_FtbRecords.moc"
