// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/Json.h"
#include "instances/InstanceImportTask.h"
#include "kit/MarkingTranslator.h"
#include "kit/OrdinaryUser.h"
#include "kit/TestArchive.h"
#include "modpacks/PackInstallation.h"
#include "modpacks/TechnicSingleZipPackInstallTask.h"
#include "modpacks/TechnicSolderPackInstallTask.h"

#include <QTest>

using Entries = QList<ArchivedEntry>;

namespace {

// Installs Technic packs, from a single zip or from a Solder build, and compares the resulting
// components, files or error text. A test first registers answers on the server of m_launcher,
// mostly through zipTask(), offer() and offerBuild(), and then hands a task to install(), which
// returns an empty text on success and the reason otherwise. The tasks are called "Lamps" by
// named(), and that is the name under which installed() finds the instance afterwards. Each test
// and each data row has its own PackInstallation, so answers and instances do not carry over.
constexpr char buildPath[] = "/api/modpack/lamps%20%26%20co/1.0%232%3F";

/// A pack with these entries in its "modpack.jar".
Entries packWithJar(const Entries& entries)
{
    // The jar is an archive inside the archive, so the installer has to open two levels to reach
    // these entries.
    return {{"bin/modpack.jar", archiveOf(entries)}};
}

Entries packOfLibraries(const QStringList& names, const QJsonArray& gameArguments = {})
{
    // A plain string leads the list, so each pack built here also checks that an entry which is no
    // object is passed over without an error.
    QJsonArray libraries{"no library"};
    for (const QString& name : names)
        libraries += QJsonObject{{"name", name}};
    return {{"bin/version.json", Json::toText({{"inheritsFrom", "1.20.1"},
                                               {"libraries", libraries},
                                               {"arguments", QJsonObject{{"game", gameArguments}}}})}};
}

QString md5(const QByteArray& content)
{
    // toHex() gives lower-case digits; a test that needs the other case converts the result
    // itself.
    return QCryptographicHash::hash(content, QCryptographicHash::Md5).toHex();
}

} // namespace

class tst_TechnicPacks : public QObject
{
    Q_OBJECT

private slots:
    // QTest calls this before each row as well as each plain test, so a second "Lamps" never meets
    // the one of an earlier row.
    void init() { m_launcher = std::make_unique<PackInstallation>(); }
    void cleanup() { m_launcher.reset(); }

    void findsTheComponents_data()
    {
        // QTest runs a data function before init(), so m_launcher is still null here and the rows
        // must be built without it.
        const TemporaryData data;
        const ArchivedEntry forge{"forgeversion.properties", "#Forge\nforge.major.number=10\nforge.minor.number=13\n"
                                                             "forge.revision.number=4\nforge.build.number=1614\n"};
        const ArchivedEntry noBuild{"forgeversion.properties", "forge.major.number=10\n"};
        const ArchivedEntry fml{"fmlversion.properties", "fmlbuild.mcversion=1.7.10\n"};
        const ArchivedEntry inherits{"version.json", R"({"inheritsFrom": "1.12.2"})"};
        const QString notUnderstood = "Could not understand \"version.json\":\n";

        QTest::addColumn<Entries>("pack");
        QTest::addColumn<QString>("result");
        // A braced list cannot stand to the right of <<, so the parameters give the lists below
        // their types.
        const auto add = [](const char* name, const Entries& pack, const QString& result) {
            QTest::newRow(name) << pack << result;
        };
        // Nothing in this pack names a game version, so the 1.6.4 that zipTask() passes by default
        // is used.
        add("none named", {{"config/a.txt"}}, "net.minecraft 1.6.4 important");
        // The jar names two versions: inheritsFrom says 1.12.2 and fmlbuild.mcversion says 1.7.10.
        // The first one wins, and the next row shows the second one filling in when inheritsFrom
        // is absent.
        add("jar", packWithJar({inherits, fml}), "net.minecraft 1.12.2 important");
        add("game of FML", packWithJar({{"version.json", "{}"}, fml}), "net.minecraft 1.7.10 important");
        // A jar without "version.json" is itself added as a jar mod. The blank after custom.jarmod
        // stands before an empty version.
        add("old jar", packWithJar({{"a.class"}}), "net.minecraft 1.6.4 important, custom.jarmod ");
        add("old jar with Forge", packWithJar({forge}),
            "net.minecraft 1.6.4 important, custom.jarmod , net.minecraftforge 10.13.4.1614");
        // Once "version.json" is there but neither it nor FML names the game, installing fails;
        // the 1.6.4 given to the task does not step in.
        add("no game", packWithJar({{"version.json", "{}"}}), notUnderstood + "inheritsFrom is missing");
        add("no object", {{"bin/version.json", "[]"}}, notUnderstood + "version.json is not an object");
        add("no jar", {{"bin/modpack.jar", "text"}}, "Unable to open \"bin/modpack.jar\" file!");
        // The entry is not treated like the old jar above, which would give a jar mod: a name that
        // differs only in case ends in an error.
        add("other case", packWithJar({{"Version.json", "{}"}}), "Unable to open \"version.json\"!");
        add("no build of Forge", packWithJar({noBuild}), "Invalid \"forgeversion.properties\"!");

        const auto addLoader = [](const QStringList& libraries, const QString& loaders,
                                  const QJsonArray& arguments = {}) {
            // The last argument is part of the row's name to tell rows with the same libraries
            // apart. For an empty array last() is undefined and toString() gives an empty text.
            QTest::newRow(qPrintable(libraries.join(' ') + arguments.last().toString()))
                << packOfLibraries(libraries, arguments) << "net.minecraft 1.20.1 important" + loaders;
        };
        // The game version is cut off on both sides of the Forge version:
        // 1.7.10-10.13.4.1614-1.7.10 becomes 10.13.4.1614. The next row does the same with an
        // ending, 1.10.0, that differs from the beginning, 1.10.
        addLoader({"net.minecraftforge:forge:1.7.10-10.13.4.1614-1.7.10"}, ", net.minecraftforge 10.13.4.1614");
        addLoader({"net.minecraftforge:forge:1.10-12.18.0.2000-1.10.0"}, ", net.minecraftforge 12.18.0.2000");
        // The classifier after the last colon is dropped for Forge, while the Quilt row below
        // keeps its ":b" in the version.
        addLoader({"net.minecraftforge:fmlloader:1.17.1-37.1.1:universal"}, ", net.minecraftforge 37.1.1");
        addLoader({"net.minecraftforge:forge:14.23", "net.minecraftforge:minecraftforge:9.11"},
                  ", net.minecraftforge 9.11");
        // Fabric is named twice and the later version, 2, replaces 0.1, so there is one component
        // for it. Two different loaders may both be added, as Fabric and Quilt are here.
        addLoader({"net.fabricmc:fabric-loader:0.1", "org.quiltmc:quilt-loader:0.19:b", "net.fabricmc:fabric-loader:2"},
                  ", net.fabricmc.fabric-loader 2, org.quiltmc.quilt-loader 0.19:b");
        // With Forge present, Fabric is left out.
        addLoader({"net.minecraftforge:forge:1-2", "net.fabricmc:fabric-loader:0.1"}, ", net.minecraftforge 2");
        // The version of this library, 1, never shows up in the results: the NeoForge version is
        // the game argument that follows one of the two flags.
        const QString neoForge = "net.neoforged.fancymodloader:loader:1";
        addLoader({neoForge}, ", net.neoforged 20.4.80", {"--a", "--fml.neoForgeVersion", "20.4.80"});
        addLoader({neoForge}, ", net.neoforged 47.1.79", {"--fml.forgeVersion", "47.1.79", "--b"});
        // The flag is the last argument and has no value after it. Then no loader is added at all,
        // not even the Fabric that is listed too.
        addLoader({neoForge, "net.fabricmc:fabric-loader:0.1"}, "", {"--fml.neoForgeVersion"});
    }
    void findsTheComponents()
    {
        QFETCH(const Entries, pack);
        auto* const task = zipTask(pack);
        // Some of these versions are missing on the server, so their downloads are skipped.
        connect(task, &Task::abortButtonTextChanged, task, &Task::abort, Qt::QueuedConnection);
        const QString reason = m_launcher->install(task);
        // The instance is looked up only when there is no reason, because a failed installation
        // leaves nothing to dereference. One column can thus hold either components or an error.
        QTEST(reason.isEmpty() ? componentsOf(*m_launcher->installed("Lamps")) : reason, "result");
    }

    void tellsWhyNotInThePlayersLanguage_data()
    {
        // The tags are more than labels: the test passes them to MarkingTranslator, so renaming a
        // row changes what it checks.
        QTest::addColumn<Entries>("pack");
        QTest::newRow("Technic::TechnicPackProcessor") << packWithJar({{"Version.json", "{}"}});
        QTest::newRow("Technic::SingleZipPackInstallTask") << Entries{{"../a"}};
    }
    void tellsWhyNotInThePlayersLanguage()
    {
        QFETCH(const Entries, pack);
        const MarkingTranslator language(QTest::currentDataTag());
        const QString reason = m_launcher->install(zipTask(pack));
        // The mark must be the very first character, so a message that only contains a translated
        // part further on does not pass.
        QVERIFY2(reason.startsWith('~'), qPrintable(reason));
    }

    void takesWhatAnImportHasExtracted()
    {
        // The table of installers is static and outlives m_launcher, which is why it is emptied
        // again below.
        InstanceImportTask::s_installers[PackKind::Technic] = [](const ExtractedPack&) {
            return std::make_unique<Technic::PackTask>();
        };
        const auto import = [this](const Entries& pack) {
            writeArchive("pack.zip", pack);
            const QUrl url = QUrl::fromLocalFile(QFileInfo("pack.zip").absoluteFilePath());
            return m_launcher->install(named(new InstanceImportTask(url, false, nullptr, {})));
        };
        // The same jar installs in the row "old jar", where the task is given 1.6.4. PackTask gets
        // no version here, so a pack that names none must fail.
        QCOMPARE(import(packWithJar({{"a.class"}})),
                 "Could not find \"version.json\" inside \"bin/modpack.jar\", but Minecraft version is unknown");
        QCOMPARE(import(packOfLibraries({"net.fabricmc:fabric-loader:1"})), "");
        InstanceImportTask::s_installers.clear();
        QVERIFY(QFile::exists("libraries/x/game/1/game-1.jar")); // so the game starts offline
    }

    void unpacksAnArchive()
    {
        // The modes leave the owner no rights: 0050 lets only the group read and enter the folder,
        // 0040 lets only the group read the file. The installer must add the owner's rights, or
        // the game could not use its own files.
        const Entries locked = {{.name = "config/", .mode = AE_IFDIR | 0050},
                                {.name = "config/.a", .data = "1", .mode = AE_IFREG | 0040}};
        QCOMPARE(m_launcher->install(zipTask(locked, "1.20.1")), "");
        const MinecraftInstance* const instance = m_launcher->installed("Lamps");
        QVERIFY(QFileInfo(instance->gameRoot() + "/config/.a").permission(QFile::ReadOwner | QFile::WriteOwner));
        QCOMPARE(instance->iconKey(), "default");
        // The entry would land above the target folder, so extraction has to refuse it.
        QVERIFY(m_launcher->install(zipTask({{"../a"}})).startsWith("Failed to extract modpack\n"));
    }

    void unpacksTheModsOfABuild()
    {
        // config/ comes without rights for its owner, yet the second archive must still be able to
        // replace x.cfg in it.
        const QByteArray first =
            archiveOf({{.name = "config/", .mode = AE_IFDIR | 0050}, {"config/x.cfg", "1"}, {"mods/a.jar"}});
        // The upper-case digest must match all the same, and the empty digests of the other two
        // are not compared. The order matters: "/second" is unpacked after "/first", so x.cfg ends
        // up as "2". An archive without entries is no error.
        offerBuild({offer("/first", first, md5(first).toUpper()), offer("/second", archiveOf({{"config/x.cfg", "2"}})),
                    offer("/empty", archiveOf({}))},
                   "1.20.1");
        // The build names 1.20.1 and this beats the 1.7.10 passed here. In
        // installsABuildWithoutMods() the build's version is empty and the passed one is used.
        QCOMPARE(m_launcher->install(solderTask("1.7.10")), "");
        const MinecraftInstance* const instance = m_launcher->installed("Lamps");
        QCOMPARE(componentsOf(*instance), "net.minecraft 1.20.1 important");
        QCOMPARE(contentOf(instance->gameRoot() + "/config/x.cfg"), "2");
        QVERIFY(QFile::exists(instance->gameRoot() + "/mods/a.jar"));
    }

    void installsABuildWithoutMods()
    {
        offerBuild({});
        QCOMPARE(m_launcher->install(solderTask("1.20.1")), "");
        const MinecraftInstance* const instance = m_launcher->installed("Lamps");
        QCOMPARE(componentsOf(*instance), "net.minecraft 1.20.1 important");
        // No archive creates this folder, so the task has to do it itself.
        QVERIFY(QFile::exists(instance->instanceRoot() + "/minecraft"));
    }

    void saysWhyABuildCannotBeHad()
    {
        const auto install = [this] { return m_launcher->install(solderTask()); };
        const QString notUnderstood = "Could not understand pack manifest:\n";
        QCOMPARE(install(), "solder.test reported an error (HTTP 404).");
        server().on(buildPath, Answer("text"));
        QCOMPARE(install(), notUnderstood + "solder.test sent an answer that cannot be read.");
        // A missing "md5" makes the whole answer unreadable, unlike an empty one, which offer()
        // sends by default.
        offerBuild({QJsonObject{{"name", "a"}, {"url", "b"}}});
        QCOMPARE(install(), notUnderstood + "'md5's parent does not contain 'md5'");

        const QByteArray archive = archiveOf({{"a"}});
        offerBuild({offer("/a", archive, md5("other"))});
        QCOMPARE(install(), "Arrived damaged: a");
        // Without a digest the damage to "/b" shows only when it is unpacked, and the message
        // names the mod, not the file.
        offerBuild({offer("/a", archive), offer("/b", "damaged")});
        QCOMPARE(
            install(),
            "Failed to extract modpack\nMod /b\nFailed to enumerate files in archive\nUnrecognized archive format");

        qputenv("TMPDIR", "/missing");
        // The reason is stored first so that TMPDIR is unset again before the check, which leaves
        // the function if it fails.
        const QString reason = install();
        qunsetenv("TMPDIR");
        QVERIFY2(reason.startsWith("Could not create a temporary folder.\n"), qPrintable(reason));
    }

    void canBeAborted_data()
    {
        // The path is both the request that is held back and the one whose hits are counted, so
        // each row aborts at a different stage.
        QTest::addColumn<QByteArray>("path");
        QTest::newRow("asks for the build") << QByteArray(buildPath);
        QTest::newRow("downloads") << QByteArray("/mod");
    }
    void canBeAborted()
    {
        QFETCH(const QByteArray, path);
        offerBuild({offer("/mod", {})});
        const auto staging = m_launcher->wrap(solderTask());
        server().holdBack(path, [&] { QVERIFY(staging->abort()); });
        runToEnd(*staging);
        QVERIFY(staging->wasAborted());
        // One hit means that the aborted request was not sent again.
        QCOMPARE(server().hits(path), 1);
    }

    void readsTheBuildsOfAPack()
    {
        const TechnicSolder::Pack pack = TechnicSolder::loadPack(
            {{"recommended", "1"}, {"latest", "2"}, {"builds", QJsonArray{"2", "1"}}, {"name", "a"}});
        // The expected list reads as recommended "1", latest "2", then the builds "2", "1" in the
        // order they were given, not sorted.
        QCOMPARE(QStringList({pack.recommended, pack.latest}) + pack.builds, QStringList({"1", "2", "2", "1"}));
        QVERIFY_THROWS_EXCEPTION(Json::JsonException, TechnicSolder::loadPack({{"builds", QJsonArray{1}}}));
    }

private:
    HttpServer& server() { return m_launcher->server(); }

    static InstanceTask* named(InstanceTask* task)
    {
        task->setName(InstanceName("Lamps", {}));
        task->setIconKey("default");
        return task;
    }
    InstanceTask* zipTask(const Entries& entries, const QString& minecraftVersion = "1.6.4")
    {
        server().on("/pack.zip", Answer(archiveOf(entries)));
        return named(new Technic::SingleZipPackInstallTask(QUrl("http://technic.test/pack.zip"), minecraftVersion));
    }
    static InstanceTask* solderTask(const QString& minecraftVersion = {})
    {
        const QUrl address("http://solder.test/api");
        // The blanks, "&", "#" and "?" must be escaped to stay inside their path segments:
        // "1.0#2?" becomes 1.0%232%3F, as in buildPath. Unescaped, "#" would start a fragment and
        // cut the address short.
        return named(new Technic::SolderPackInstallTask(address, "lamps & co", "1.0#2?", minecraftVersion));
    }

    /// Offers an archive, and returns its entry in the answer of Solder.
    QJsonObject offer(const QString& path, const QByteArray& archive, const QString& digest = {})
    {
        server().on(path.toLatin1(), Answer(archive));
        return {{"name", "Mod " + path}, {"url", "http://solder.test" + path}, {"md5", digest}};
    }
    void offerBuild(const QJsonArray& mods, const QString& game = {})
    {
        // A later call replaces the answer for the same path, which saysWhyABuildCannotBeHad()
        // relies on.
        server().on(buildPath, Answer(Json::toText({{"minecraft", game}, {"mods", mods}})));
    }

    const OrdinaryUser m_user; // archives can contain files that even their owner may not read
    std::unique_ptr<PackInstallation> m_launcher;
};

QTEST_MAIN(tst_TechnicPacks)
#include "tst_TechnicPacks.moc"
