// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "core/Json.h"
#include "formats/ArchiveOperations.h"
#include "formats/ArchiveReader.h"
#include "kit/FileListing.h"
#include "kit/HttpServer.h"
#include "kit/ModPlatforms.h"
#include "kit/TestGame.h"
#include "kit/WriteRecord.h"
#include "modpacks/FlameManifest.h"
#include "modpacks/FlamePackExportTask.h"
#include "modpacks/ModrinthIndex.h"
#include "modpacks/ModrinthPackExportTask.h"
#include "modplatform/Hashing.h"
#include "modplatform/Packwiz.h"
#include "tasks/RunToEnd.h"

#include <QCryptographicHash>
#include <QTest>

using ModPlatform::ResourceProvider;

// Exports a small test instance as a CurseForge or Modrinth pack, unpacks the result and checks
// which files are listed by reference and which are packed as overrides. Tests place files with
// put() or putDownloaded(), build a task with exportTo() and pass it to run(), which leaves the
// unpacked pack in the folder "pack" for index() to read. The simulated platforms recognise the
// contents that offered() returns. init() builds a new server, game and older output file before
// each test function and data row.
class tst_PackExportTasks : public QObject
{
    Q_OBJECT

    std::unique_ptr<HttpServer> m_server;
    // Uses the server above, so it is declared after it and destroyed before it.
    std::unique_ptr<ModPlatforms> m_platforms;
    std::unique_ptr<TestGame> m_game;
    QString m_output;

    // Gives the content of a file that the simulated platforms know, so that an export can
    // recognise it under whatever name it is stored.
    QByteArray offered(const QString& name) const { return m_platforms->files()[name]; }

    void put(const QString& path, const QByteArray& content) const
    {
        FS::write(FS::PathCombine(m_game->instance().gameRoot(), path), content);
    }

    /// Adds a mod with the metadata of its download, which contains the digest of `recorded`.
    void putDownloaded(const QString& name, const QByteArray& content, const QUrl& url,
                       const QByteArray& recorded) const
    {
        put("mods/" + name, content);
        Packwiz::V1::Mod record;
        record.slug = name;
        // The angle brackets show whether the name is escaped in the HTML list of mods.
        record.name = '<' + name + '>';
        // The record keeps the enabled name: "maps.jar.disabled" is recorded as "maps.jar".
        record.filename = QString(name).remove(".disabled");
        record.side = ModPlatform::Side::Client;
        record.url = url;
        // An empty address makes this a CurseForge record, which refers to the file by its ids.
        // Otherwise it is a Modrinth record with a direct address.
        record.mode = url.isEmpty() ? "metadata:curseforge" : "url";
        record.hashFormat = "sha1";
        // The digest can differ from the content that was just written, which imitates a file
        // replaced after its download.
        record.hash = sha1(recorded);
        record.provider = url.isEmpty() ? ResourceProvider::CurseForge : ResourceProvider::Modrinth;
        record.projectId = 900105; // the project has another id on CurseForge
        record.fileId = 7;
        writeRecord(FS::PathCombine(m_game->instance().modsRoot(), ".index"), record);
    }

    static QString sha1(const QByteArray& content)
    {
        return QCryptographicHash::hash(content, QCryptographicHash::Sha1).toHex();
    }

    FlamePackExportOptions flameOptions()
    {
        return {
            .name = "Lanterns", .version = "1", .author = "Kim", .instance = &m_game->instance(), .output = m_output};
    }
    std::unique_ptr<PackExportTask> exportTo(ResourceProvider provider, bool optionalFiles = true)
    {
        if (provider == ResourceProvider::Modrinth)
            return std::make_unique<ModrinthPackExportTask>("Lanterns", "1", "", optionalFiles, &m_game->instance(),
                                                            m_output, nullptr);
        FlamePackExportOptions options = flameOptions();
        options.optionalFiles = optionalFiles;
        return std::make_unique<FlamePackExportTask>(std::move(options));
    }

    /// Runs the export. Returns the files of the pack without metadata, and leaves them in the folder "pack".
    QStringList run(PackExportTask& task)
    {
        // Some tests export twice, and files left from the first pack would falsify the second
        // listing.
        QDir("pack").removeRecursively();
        runToEnd(task);
        // The failure reason takes the place of the file list, so data rows can expect either with
        // the same type.
        if (!task.wasSuccessful())
            return {task.failReason()};
        if (!BWRZip::extractDir(m_output, "pack"))
            return {"cannot be read"};
        QStringList files = filesOf("pack");
        // Metadata records are packed too, but they are left out here to keep the expected lists
        // short.
        files.removeIf([](const QString& name) { return name.endsWith(".pw.toml"); });
        return files;
    }

    // Returns a value whose lookups can be chained. A missing key or position gives an undefined
    // value, which reads as an empty text or false instead of stopping the test.
    static const QJsonValue index(const QString& name)
    {
        return Json::requireObject(Json::requireDocument("pack/" + name));
    }

private slots:
    void init()
    {
        m_server = std::make_unique<HttpServer>();
        m_platforms = std::make_unique<ModPlatforms>(*m_server);
        m_game.reset(); // only one may exist at a time
        m_game = std::make_unique<TestGame>();
        m_platforms->serve(m_game->services());
        m_game->components().setComponentVersion("net.minecraft", "1.20.1");
        // The output lies inside the exported game folder on purpose. The expected lists lack
        // export.zip, so the export must not pack its own target.
        m_output = FS::PathCombine(m_game->instance().gameRoot(), "export.zip");
        // With an older file in place, a test can see whether an export has replaced it.
        // canBeAborted() relies on this content.
        put("export.zip", "an older one");
        put("config/a.cfg", "");
        put(".hidden", "");
    }

    void listsWhatCurseForgeHas()
    {
        // The name tells nothing about the mod, so it has to be recognised by its content.
        put("mods/a & b.jar", offered("lantern-lib-fabric-2.0.0.jar"));
        // Has a CurseForge record and is disabled. It is listed as optional, with the project id
        // and the name from the record.
        putDownloaded("maps.jar.disabled", offered("copper-lanterns-1.4.0+fabric.jar"), {}, "");
        put("mods/mine.jar", "nobody has it");
        // The platforms know this content, yet the file is packed: a suffix in capitals does not
        // count as a mod.
        put("mods/UPPER.JAR", offered("fabric-api-0.92.2.jar"));
        // Resource packs are looked up as well, even in a subfolder and when disabled.
        put("resourcepacks/sub/soft.zip.disabled", offered("soft-stones-1.1.zip"));
        // The CurseForge export packs shaders itself, whereas the Modrinth export below lists the
        // same file.
        put("shaderpacks/golden.zip", offered("golden-hour-2.1.zip"));
        m_game->components().setComponentVersion("net.fabricmc.fabric-loader", "0.16.9");

        FlamePackExportOptions options = flameOptions();
        // Returning true leaves a file out, so options.txt must be missing from the result.
        options.filter = [](const QFileInfo& file) { return file.fileName() == "options.txt"; };
        options.optionalFiles = true;
        options.recommendedRam = 4096;
        put("options.txt", "");
        FlamePackExportTask task(std::move(options));
        QCOMPARE(run(task),
                 QStringList({"manifest.json", "modlist.html", "overrides/config/a.cfg", "overrides/mods/UPPER.JAR",
                              "overrides/mods/mine.jar", "overrides/shaderpacks/golden.zip"}));
        // This list names the two mods but not the resource pack, which appears just in the
        // manifest. The site address is removed first so that the links compare as short paths.
        QCOMPARE(contentOf("pack/modlist.html").remove(BuildConfig.flameSiteBaseURL),
                 "<ul><li><a href=\"/projects/900101\">Lantern Library (by Robin)</a></li>\n"
                 "<li><a href=\"/projects/900105\">&lt;maps.jar.disabled&gt; (by Robin, Kim)</a></li>\n</ul>");

        const Flame::Manifest manifest = Flame::loadManifest("pack/manifest.json");
        QCOMPARE(manifest.name, "Lanterns");
        QCOMPARE(manifest.version, "1");
        QCOMPARE(manifest.author, "Kim");
        QCOMPARE(manifest.gameVersion, "1.20.1");
        QCOMPARE(manifest.loaders.value(0).id, "fabric-0.16.9");
        QVERIFY(manifest.loaders.value(0).isPrimary);
        QCOMPARE(manifest.recommendedRam, 4096);
        QStringList files;
        // Joins project id and need into one text and sorts the result, so the test does not
        // depend on the order in the manifest.
        for (const Flame::ManifestFile& file : manifest.files)
            files += QString("%1 %2").arg(file.projectId).arg(file.isRequired ? "required" : "optional");
        files.sort();
        QCOMPARE(files, QStringList({"900101 required", "900105 optional", "900201 optional"}));
    }

    void packsWhatCurseForgeHasWithdrawn()
    {
        put("mods/a.jar", "withdrawn");
        // The fingerprint matches the file, so the platform does recognise it, but the file is
        // marked as unavailable. Listing it would give players a pack with a mod they cannot
        // download.
        const QJsonObject file{
            {"fileFingerprint", Hashing::hash(QByteArray("withdrawn"), Hashing::Algorithm::Murmur2).toLongLong()},
            {"isAvailable", false},
            {"modId", 900101},
            {"id", 7}};
        const QJsonObject matches{{"exactMatches", QJsonArray{QJsonObject{{"file", file}}}}};
        // Replaces the answer that init() set up for this path.
        m_server->on("/v1/fingerprints", Answer(QJsonDocument(QJsonObject{{"data", matches}}).toJson()));
        QVERIFY(run(*exportTo(ResourceProvider::CurseForge)).contains("overrides/mods/a.jar"));
    }

    void listsWhatModrinthHas()
    {
        const QByteArray own = "only its record knows it";
        // The platforms do not know this content. The record is enough because its digest matches
        // the file and its address is on an accepted host.
        putDownloaded("known.jar", own, QUrl("https://github.com/a b.jar"), own);
        // The record describes another content than the file has now, so its address would deliver
        // the wrong file. This one is packed.
        putDownloaded("replaced.jar", own, QUrl("https://github.com/a b.jar"), "as it was");
        // The digest matches, but the host is not one that a Modrinth pack may refer to, so the
        // file is packed too.
        putDownloaded("untrusted.jar", own, QUrl("https://example.org/a b.jar"), own);
        const QByteArray library = offered("lantern-lib-fabric-2.0.0.jar");
        put("mods/old/lib.jar.disabled", library);
        put("shaderpacks/golden.zip", offered("golden-hour-2.1.zip"));
        // The same content is listed in the shader folder but packed here: files in config are not
        // looked up.
        put("config/golden.zip", offered("golden-hour-2.1.zip"));

        const auto task = exportTo(ResourceProvider::Modrinth);
        QCOMPARE(run(*task),
                 QStringList({"modrinth.index.json", "overrides/config/a.cfg", "overrides/config/golden.zip",
                              "overrides/mods/replaced.jar", "overrides/mods/untrusted.jar"}));
        QStringList files;
        // Joins path, client side, server side and the last part of the first address. For
        // known.jar that part is "a%20b.jar", since the space has to be encoded.
        for (const QJsonValue file : index("modrinth.index.json")["files"].toArray())
            files += QStringList({file["path"].toString(), file["env"]["client"].toString(),
                                  file["env"]["server"].toString(), file["downloads"][0].toString().section('/', -1)})
                         .join(' ');
        // The record of known.jar is for the client, so the server side is "unsupported". lib.jar
        // was disabled: it loses its suffix and becomes optional on both sides.
        QCOMPARE(files, QStringList({"mods/known.jar required unsupported a%20b.jar",
                                     "mods/old/lib.jar optional optional lantern-lib-fabric-2.0.0.jar",
                                     "shaderpacks/golden.zip required required golden-hour-2.1.zip"}));
        const QJsonValue lib = index("modrinth.index.json")["files"][1];
        QCOMPARE(lib["fileSize"].toInt(), library.size());
        QCOMPARE(lib["hashes"]["sha1"].toString(), sha1(library));

        // Reads the exported index with the class that imports use, so both sides must agree on
        // the format.
        const ModrinthIndex pack = ModrinthIndex::load("pack/modrinth.index.json");
        QCOMPARE(pack.name + ' ' + pack.versionId + ' ' + pack.gameVersion, "Lanterns 1 1.20.1");
        QCOMPARE(pack.files.size(), 3);
        // The export puts lib.jar second, but reading moves optional files to the end, so it is
        // the last one here.
        QVERIFY(pack.files.last().isOptional);
        QCOMPARE(pack.files.last().hash, QCryptographicHash::hash(library, QCryptographicHash::Sha512));
    }

    void disabledFilesNeedNotBeOptional()
    {
        put("mods/a.jar.disabled", offered("lantern-lib-fabric-2.0.0.jar"));
        // Without optional files a disabled mod is listed as required. The Modrinth index keeps
        // ".disabled" in the path, so the mod arrives disabled there.
        run(*exportTo(ResourceProvider::CurseForge, false));
        QVERIFY(index("manifest.json")["files"][0]["required"].toBool());
        run(*exportTo(ResourceProvider::Modrinth, false));
        const QJsonValue file = index("modrinth.index.json")["files"][0];
        QCOMPARE(file["path"].toString(), "mods/a.jar.disabled");
        QCOMPARE(file["env"]["client"].toString(), "required");
    }

    void namesGameAndLoader_data()
    {
        QTest::addColumn<QString>("game");
        QTest::addColumn<QStringList>("components");
        QTest::addColumn<QString>("flameLoader");
        QTest::addColumn<QJsonObject>("dependencies");
        // Without a loader the expected id is empty, which is also what the lookup of a missing
        // first loader gives.
        QTest::newRow("none") << "1.20.1" << QStringList() << "" << QJsonObject{{"minecraft", "1.20.1"}};
        QTest::newRow("NeoForge") << "1.21" << QStringList{"net.neoforged"} << "neoforge-7"
                                  << QJsonObject{{"minecraft", "1.21"}, {"neoforge", "7"}};
        // For game version 1.20.1 the CurseForge id of NeoForge includes the game version,
        // "neoforge-1.20.1-7", while for 1.21 it is "neoforge-7".
        QTest::newRow("its first game") << "1.20.1" << QStringList{"net.neoforged"} << "neoforge-1.20.1-7"
                                        << QJsonObject{{"minecraft", "1.20.1"}, {"neoforge", "7"}};
        // The first loader in the CurseForge manifest is Quilt when Fabric is there too. The
        // Modrinth index names both.
        QTest::newRow("two") << "1.20.1" << QStringList{"net.fabricmc.fabric-loader", "org.quiltmc.quilt-loader"}
                             << "quilt-7"
                             << QJsonObject{{"minecraft", "1.20.1"}, {"fabric-loader", "7"}, {"quilt-loader", "7"}};
        // The suffix " off" is a mark of this test for a component that is added and then
        // disabled. Such a loader must not be named.
        QTest::newRow("one is off") << "1.20.1" << QStringList{"net.minecraftforge", "org.quiltmc.quilt-loader off"}
                                    << "forge-7" << QJsonObject{{"minecraft", "1.20.1"}, {"forge", "7"}};
    }
    void namesGameAndLoader()
    {
        QFETCH(QString, game);
        QFETCH(QStringList, components);
        m_game->components().setComponentVersion("net.minecraft", game);
        for (const QString& component : components) {
            // Cuts off the mark: "org.quiltmc.quilt-loader off" gives the id
            // "org.quiltmc.quilt-loader".
            const QString uid = component.section(' ', 0, 0);
            m_game->components().setComponentVersion(uid, "7");
            m_game->components().getComponent(uid)->setEnabled(!component.endsWith(" off"));
        }
        // Written to disk at once, since reopening the game would otherwise lose the components.
        m_game->components().saveNow();
        m_game->reopen(); // the instance has not been loaded yet

        run(*exportTo(ResourceProvider::CurseForge));
        QCOMPARE(index("manifest.json")["minecraft"]["version"].toString(), game);
        QTEST(index("manifest.json")["minecraft"]["modLoaders"][0]["id"].toString(), "flameLoader");
        run(*exportTo(ResourceProvider::Modrinth));
        QTEST(index("modrinth.index.json")["dependencies"].toObject(), "dependencies");
        // The instance has no mod, resource pack or shader, so neither export has a reason to ask
        // a platform.
        QVERIFY(m_server->requests().isEmpty());
    }

    void endsWithItsRequest_data()
    {
        QTest::addColumn<ResourceProvider>("provider");
        QTest::addColumn<int>("status");
        QTest::addColumn<QStringList>("result");
        // When CurseForge reports an error, the export still succeeds and packs the mod itself. An
        // answer that cannot be read makes it fail, and for Modrinth both cases are failures.
        const QStringList allInside{"manifest.json", "modlist.html", "overrides/config/a.cfg", "overrides/mods/a.jar"};
        QTest::newRow("CurseForge is down") << ResourceProvider::CurseForge << 500 << allInside;
        QTest::newRow("no JSON from it") << ResourceProvider::CurseForge << 200
                                         << QStringList{"api.curseforge.com sent an answer that cannot be read."};
        QTest::newRow("Modrinth is down")
            << ResourceProvider::Modrinth << 500 << QStringList{"api.modrinth.com reported an error (HTTP 500)."};
        QTest::newRow("no JSON from it, either")
            << ResourceProvider::Modrinth << 200
            << QStringList{"Failed to parse versions response: api.modrinth.com sent an answer that cannot be read."};
    }
    void endsWithItsRequest()
    {
        QFETCH(ResourceProvider, provider);
        QFETCH(int, status);
        put("mods/a.jar", offered("lantern-lib-fabric-2.0.0.jar"));
        // Both paths get the bad answer, so the test need not tell which provider it runs. Status
        // 200 with this text stands for a page that is not JSON.
        m_server->on("/v1/fingerprints", Answer(status, "<html>"));
        m_server->on("/v2/version_files", Answer(status, "<html>"));
        QTEST(run(*exportTo(provider)), "result");
    }

    void failsWithoutItsInstance()
    {
        const auto task = exportTo(ResourceProvider::Modrinth);
        task->start();
        // Replaces the instance while the export has just started. The task must notice this and
        // fail instead of using the deleted instance.
        m_game->reopen();
        QTRY_COMPARE(task->failReason(), "The instance has been deleted.");
    }

    void canBeAborted()
    {
        put("mods/a.jar", offered("lantern-lib-fabric-2.0.0.jar"));
        for (const auto& [provider, path] : {std::pair(ResourceProvider::CurseForge, "/v1/fingerprints"),
                                             std::pair(ResourceProvider::Modrinth, "/v2/version_files")}) {
            // The answer is held back, so the export stays at its request until the test aborts
            // it.
            m_server->holdBack(path);
            const auto task = exportTo(provider);
            task->start();
            // Right after the start there is no request to cancel yet, so abort() refuses. Once
            // the server has seen the request, the same call succeeds.
            QVERIFY(!task->abort());
            QTRY_COMPARE(m_server->hits(path), 1);
            QVERIFY(task->abort());
            QVERIFY(task->wasAborted());
            // An aborted export leaves the older file at the target as it was.
            QCOMPARE(contentOf(m_output), "an older one");
        }
    }
};

QTEST_GUILESS_MAIN(tst_PackExportTasks)
#include "tst_PackExportTasks.moc"
