// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/FlameManifest.h"

#include "core/FileSystem.h"
#include "core/Json.h"
#include "kit/TemporaryData.h"

#include <QTest>

// Checks how the text of a modpack manifest becomes a Flame::Manifest: which values are taken
// over, which defaults stand in and which faults throw. The tests pass their text to load(), which
// writes it to a file and reads that back with loadManifest(). Readable text is compared field by
// field, refused text by the message of the exception.
class tst_FlameManifest : public QObject
{
    Q_OBJECT

    const TemporaryData m_data;

    static Flame::Manifest load(const QByteArray& text)
    {
        // The same relative name is used for each text. Exceptions from reading it pass through to
        // the caller, which refuses() relies on.
        FS::write("manifest.json", text);
        return Flame::loadManifest("manifest.json");
    }

private slots:
    void reads()
    {
        const Flame::Manifest manifest = load(R"({
            "manifestType": "minecraftModpack", "manifestVersion": 1,
            "minecraft": {
                "version": "1.20.1", "recommendedRam": 6144,
                "modLoaders": [{"id": "fabric-0.15.0"}, {"id": "forge-47.2.0", "primary": true}]
            },
            "name": "Lantern Trails", "version": "1.1", "author": "Robin", "overrides": "",
            "files": [{"projectID": 7, "fileID": 72, "required": false}, {"projectID": 8, "fileID": 71},
                      {"projectID": 9, "fileID": 72, "required": "false"}]
        })");
        QCOMPARE(manifest.gameVersion, "1.20.1");
        QCOMPARE(manifest.recommendedRam, 6144);
        QCOMPARE(manifest.loaders.size(), 2);
        QCOMPARE(manifest.loaders[0].id, "fabric-0.15.0");
        QVERIFY(!manifest.loaders[0].isPrimary && manifest.loaders[1].isPrimary);
        // An empty "overrides" that is present stays empty; the default "overrides" is only for a
        // missing one, as in doesWithLittle().
        QCOMPARE(QStringList({manifest.name, manifest.version, manifest.author, manifest.overrides}),
                 QStringList({"Lantern Trails", "1.1", "Robin", ""}));
        QCOMPARE(manifest.files.keys(), QList({71, 72}));
        QCOMPARE(manifest.files[72].projectId, 9); // the last file with this id is used
        // The replaced entry said false. The last one has the text "false", which is not a
        // boolean, so the file counts as required.
        QVERIFY(manifest.files[72].isRequired);
        QVERIFY(manifest.isLoaded);
    }

    void doesWithLittle()
    {
        // Values of the wrong kind do not throw here: the number 5 as name gives "Unnamed", and
        // 0.5 is no whole number and gives 0.
        const Flame::Manifest manifest = load(R"({
            "manifestType": "minecraftModpack", "manifestVersion": 1, "name": 5,
            "minecraft": {"version": "1.20.1", "recommendedRam": 0.5}
        })");
        QCOMPARE(QStringList({manifest.name, manifest.version, manifest.author, manifest.overrides}),
                 QStringList({"Unnamed", "", "Anonymous", "overrides"}));
        QCOMPARE(manifest.recommendedRam, 0);
        QVERIFY(manifest.loaders.isEmpty() && manifest.files.isEmpty());
    }

    void refuses_data()
    {
        QTest::addColumn<QByteArray>("text");
        QTest::addColumn<QString>("reason");
        // The argument starts with the version and may add further keys; the closing brace is
        // added here.
        const auto pack = [](const QByteArray& rest) {
            return R"({"manifestType": "minecraftModpack", "manifestVersion": )" + rest + '}';
        };
        QTest::newRow("other text") << QByteArray("no JSON") << "Document: Error parsing JSON: illegal value";
        // Only the capital M differs, so case matters. The type is checked before the version,
        // which is missing here without being reported.
        QTest::newRow("other type") << QByteArray(R"({"manifestType": "MinecraftModpack"})")
                                    << "Not a modpack manifest!";
        // "minecraft" is missing too, but the version is checked first.
        QTest::newRow("newer") << pack("2") << "Unknown manifest version (2)";
        QTest::newRow("version as text") << pack(R"("1")") << "'manifestVersion' is not a double";
        QTest::newRow("no game") << pack("1") << "'minecraft's parent does not contain 'minecraft'";
        QTest::newRow("file without id") << pack(R"(1, "minecraft": {"version": "1"}, "files": [{"projectID": 7}])")
                                         << "'fileID's parent does not contain 'fileID'";
    }
    void refuses()
    {
        QFETCH(QByteArray, text);
        try {
            load(text);
            // QFAIL records the failure and returns, so it does not end up in the catch below.
            QFAIL("It was read.");
        } catch (const Exception& e) {
            QTEST(QString(e.what()), "reason");
        }
    }
};

QTEST_GUILESS_MAIN(tst_FlameManifest)
#include "tst_FlameManifest.moc"
