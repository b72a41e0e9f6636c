// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/AtlPackInstallTask.h"

#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "core/Json.h"
#include "game/MinecraftLoadAndCheck.h"
#include "kit/JsonText.h"
#include "kit/TestArchive.h"
#include "meta/VersionList.h"
#include "modpacks/AtlUserInteractionSupport.h"
#include "modpacks/PackInstallation.h"

#include <QCryptographicHash>
#include <QTest>

using namespace ATLauncher;

namespace {

// Where the service keeps version "1#1" of "My Pack!". The "#" must be written as %23, since it
// would otherwise start the fragment of the address and cut off the rest.
const QByteArray packPath = "/containers/atl/packs/MyPack/versions/1%231/";

/// Records the questions.
class Player : public UserInteractionSupport
{
public:
    // Records what is offered and returns the prepared choice, so a test can check that mods which
    // are not optional are left out of the question.
    std::optional<QStringList> chooseOptionalMods(const PackVersion&, QList<VersionMod> mods) override
    {
        for (const VersionMod& mod : mods)
            m_offered += mod.name;
        return m_choice;
    }
    QString chooseVersion(std::shared_ptr<Meta::VersionList> versions, QString gameVersion) override
    {
        m_offered += {versions->uid(), gameVersion};
        return m_loaderVersion;
    }
    void displayMessage(QString message) override { m_offered += message; }

    // Unset by default, which means that the player cancels the choice and the installation ends
    // as "Aborted".
    std::optional<QStringList> m_choice;
    QString m_loaderVersion;
    QStringList m_offered;
};

/// A mod with the required members, and others.
QJsonObject mod(const QString& file, const QString& type, const QByteArray& members = "{}")
{
    // The defaults describe a file that installs without further help. Given members replace them,
    // so "{'url': 'files/1'}" changes the source and keeps the file's name.
    const QJsonObject mod{{"name", file}, {"version", "1"},       {"url", "files/" + file}, {"file", file},
                          {"type", type}, {"download", "server"}, {"client", true}};
    return with(mod, jsonObject(members));
}

// The parameter "server" is a path in the layout of a Maven repository, from which the library's
// name is derived. The file name and the source are the same for all, unless a test replaces them.
QJsonObject library(const QString& server, const QString& md5 = {})
{
    return {{"server", server}, {"url", "files/l"}, {"file", "a-1.jar"}, {"md5", md5}, {"download", "server"}};
}

} // namespace

// Installs packs from a scripted service through the whole chain of launcher, wrapper task and
// PackInstallTask, then looks at the files and components of the resulting instance. init()
// prepares a minimal version in m_version, a test adds to it, and install() publishes it as
// "Configs.json" before running the task. Tests that script this answer themselves use run() or
// makeTask() instead, because install() would overwrite it.
class tst_AtlPackInstallTask : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_launcher = std::make_unique<PackInstallation>();
        m_player = std::make_unique<Player>();
        // The "#" makes the tests cover the encoding of the version in addresses. Without
        // configurations, a test need not provide "Configs.zip".
        m_version = {{"version", "1#1"}, {"minecraft", "1.20.1"}, {"noConfigs", true}};
        // The content of a file is its own path, so a test can read from an installed file where
        // it came from. Single paths can still be given other answers.
        server().answerBelow("/containers/atl/files/",
                             [](const HttpRequest& request) { return Answer(request.target); });
    }
    // Also runs after a failed test. The launcher goes while the player still exists, as tasks
    // hold a plain pointer to the player.
    void cleanup() { m_launcher.reset(); }

    void installsAPack()
    {
        m_version["noConfigs"] = false;
        m_version["messages"] = QJsonObject{{"install", "Have fun!"}};
        m_version["loader"] = jsonObject("{'type': 'fabric', 'metadata': {'loader': '1'}}");
        m_version["mods"] =
            QJsonArray{mod("a.jar", "mods"), mod("b.jar", "mods", "{'optional': true}"),
                       mod("c.jar", "mods", "{'optional': true}"), mod("server.jar", "mods", "{'client': false}")};
        // The folder is stored as readable but not writable for its owner. Applied as it stands,
        // this would hinder writing "a.cfg" into it and later changes, hence the check for the
        // write permission below.
        const QByteArray configs = archiveOf({{.name = "config/", .mode = 0040555}, {"config/a.cfg", "a=1"}});
        // The digest is that of the archive, but the size of 1 is not, and the installation
        // succeeds all the same: the stated size is not enforced.
        m_version["configs"] = QJsonObject{
            {"filesize", 1},
            {"sha1", QString::fromLatin1(QCryptographicHash::hash(configs, QCryptographicHash::Sha1).toHex())}};
        server().on(packPath + "Configs.zip", Answer(configs));
        // Of the two optional mods one is chosen, so "b.jar" must be missing below. "server.jar"
        // is missing because it is not for clients.
        m_player->m_choice = QStringList("c.jar");

        QCOMPARE(install(), "");
        // The message comes before the question about mods.
        QCOMPARE(m_player->m_offered, QStringList({"Have fun!", "b.jar", "c.jar"}));
        MinecraftInstance* const instance = m_launcher->installed("New");
        QVERIFY(instance);
        // Lists everything in the game folder, so a stray file would fail the test too.
        QCOMPARE(listingOf(instance->gameRoot()),
                 QStringList({"config/", "config/a.cfg", "mods/", "mods/a.jar", "mods/c.jar"}));
        QVERIFY(QFileInfo(instance->gameRoot() + "/config").permission(QFile::WriteOwner));
        QCOMPARE(componentsOf(*instance), "net.minecraft 1.20.1 important, net.fabricmc.fabric-loader 1");
        QCOMPARE(packOf(*instance), "atlauncher, MyPack, My Pack!, 1#1, 1#1");
    }

    void putsEachFileInItsPlace()
    {
        // "inner" begins with "in" to show that a folder is matched by its whole name. A mere
        // comparison of the beginning would extract "inner/y" along with "in/x".
        server().on("/containers/atl/files/a.zip", Answer(archiveOf({{"in/x", "x"}, {"inner/y", "y"}, {"z", "z"}})));
        // One mod for each kind of target. The folder "in" of the first archive is unpacked into
        // the game folder without its own name, giving "x", while the "decomp" entry keeps the
        // path and gives "plugins/in/x". The mod of type "root" is neither downloaded nor
        // installed, and the one named "Minecraft Forge" becomes a component instead of a file.
        m_version["mods"] = QJsonArray{
            mod("a.jar", "dependency"),
            mod("a.jar", "coremods"),
            mod("b.jar", "jar"),
            mod("left out", "root"),
            mod("a.zip", "extract", "{'extractTo': 'root', 'extractFolder': '%s%in'}"),
            mod("a.zip", "texturepackextract"),
            mod("a.zip", "decomp", "{'decompType': 'plugins', 'decompFile': 'in/x'}"),
            mod("Forge.jar", "jar", "{'name': 'Minecraft Forge'}"),
        };
        // Version "other" is not offered by the server. The Forge component gets version 1, as in
        // the mod's entry, so that entry takes precedence over the loader.
        m_version["loader"] = jsonObject("{'type': 'forge', 'metadata': {'version': 'other'}}");

        QCOMPARE(install(), "");
        const MinecraftInstance* const instance = m_launcher->installed("New");
        QVERIFY(instance);
        QCOMPARE(filesOf(instance->gameRoot()),
                 QStringList({"coremods/a.jar", "jarmods/b.jar", "mods/1.20.1/a.jar", "plugins/in/x",
                              "texturepacks/extracted/in/x", "texturepacks/extracted/inner/y",
                              "texturepacks/extracted/z", "x"}));
        // The order matters: the game, the loader, then the jar mod. Its generated id is not
        // compared.
        QVERIFY(componentsOf(*instance).startsWith("net.minecraft 1.20.1 important, net.minecraftforge 1, custom."));
        QVERIFY(server().hits("/containers/atl/files/left out") == 0);
    }

    void goesOnWithoutAConfigurationThatIsDamaged()
    {
        m_version["noConfigs"] = false;
        // Published by hand because install() returns just the reason of a failure, and this test
        // needs the task for its warnings.
        server().on(packPath + "Configs.json", Answer(Json::toText(m_version)));
        // The first two bytes of a ZIP file and nothing more, so the download succeeds and the
        // unpacking does not. This costs a warning but not the installation.
        server().on(packPath + "Configs.zip", Answer("PK"));
        const auto task = m_launcher->wrap(makeTask());
        runToEnd(*task);
        QCOMPARE(task->failReason(), "");
        QCOMPARE(task->warnings().size(), 1);
    }

    /// Both files have the same name and the same date on the server, and no digest.
    void keepsFilesOfOneNameApart()
    {
        // The equal dates matter: a cache that tells files by name alone would take the second
        // file for an unchanged copy of the first.
        server().answerBelow("/containers/atl/files/", [](const HttpRequest& request) {
            return Answer(request.target).with("Last-Modified", "Mon, 01 Jan 2024 00:00:00 GMT");
        });
        m_version["mods"] =
            QJsonArray{mod("a.jar", "mods", "{'url': 'files/1'}"), mod("a.jar", "coremods", "{'url': 'files/2'}")};
        QCOMPARE(install(), "");
        const QString game = m_launcher->installed("New")->gameRoot();
        QVERIFY(contentOf(game + "/mods/a.jar").endsWith("/1"));
        QVERIFY(contentOf(game + "/coremods/a.jar").endsWith("/2"));

        // A second instance from the same launcher repeats the name with a third address. It must
        // not receive what the first installation left in the cache.
        m_version["mods"] = QJsonArray{mod("a.jar", "mods", "{'url': 'files/3'}")};
        QCOMPARE(install("Another"), "");
        QVERIFY(contentOf(m_launcher->installed("Another")->gameRoot() + "/mods/a.jar").endsWith("/3"));
    }

    /// The service has no digests for these files, and the player downloads one by hand.
    void keepsTheOrderOfThePack()
    {
        // All archives hold one file "x", so each overwrites the one before, and the remaining
        // content tells which was unpacked last.
        const auto archive = [](const QByteArray& content) { return archiveOf({{"x", content}}); };
        FS::write("downloads/z.zip", archive("1"));
        server().on("/containers/atl/files/2", Answer(archive("2")));
        server().on("/containers/atl/files/3", Answer(archive("3")));
        const QByteArray toGame = "'extractTo': 'root'";
        // The archive supplied by hand stands first in the pack. Unpacking it after the downloads
        // would leave "1", and mixing up the two that are named "extra.zip" could leave "2".
        m_version["mods"] = QJsonArray{mod("z.zip", "extract", "{'download': 'browser', " + toGame + '}'),
                                       mod("extra.zip", "extract", "{'url': 'files/2', " + toGame + '}'),
                                       mod("extra.zip", "extract", "{'url': 'files/3', " + toGame + '}')};
        QCOMPARE(install(), "");
        QCOMPARE(contentOf(m_launcher->installed("New")->gameRoot() + "/x"), "3");
    }

    /// All libraries of an instance are in one folder.
    void hasAFileForEachLibrary()
    {
        QJsonArray libraries;
        // All three jars are called "json-1.jar". The groups "b" and "B" differ in case alone,
        // which is not enough to separate files on some file systems.
        for (const char* group : {"a", "b", "B"})
            libraries += with(library(QString(group) + "/json/1/json-1.jar"), {{"url", QString("files/") + group}});
        m_version["libraries"] = libraries;
        QCOMPARE(install(), "");

        MinecraftInstance* const instance = m_launcher->installed("New");
        // The class path is known once the components are loaded. Offline mode shows that the
        // installation has already stored all that is needed for this.
        MinecraftLoadAndCheck components(instance, Net::Mode::Offline);
        runToEnd(components);
        QStringList jars = instance->getClassPath();
        // The game's own jar comes last and is taken off, which leaves the libraries of the pack.
        QVERIFY(jars.takeLast().endsWith("/game-1.jar"));
        QStringList contents;
        for (const QString& jar : std::as_const(jars))
            contents += contentOf(jar).section('/', -1);
        // Each content ends with the group it was downloaded for, so this shows that no jar has
        // replaced another and that the pack's order is kept.
        QCOMPARE(contents, QStringList({"a", "b", "B"}));
    }

    void findsTheLoader_data()
    {
        QTest::addColumn<QByteArray>("loader");
        QTest::addColumn<QString>("version");
        // Both wishes are set, and the recommended version goes before the latest.
        QTest::newRow("recommended") << QByteArray("'forge', 'metadata': {'recommended': true, 'latest': true}") << "2";
        QTest::newRow("latest") << QByteArray("'forge', 'metadata': {'latest': true}") << "3";
        // Version 5 names no game version that it needs. For Fabric this is no obstacle.
        QTest::newRow("for any game") << QByteArray("'fabric', 'metadata': {'latest': true}") << "5";
        // The player's answer wins over the version in the metadata.
        QTest::newRow("chosen") << QByteArray("'forge', 'choose': true, 'metadata': {'version': '4'}") << "1";
        // The server has version 1 of NeoForge, but it does not say which game it needs, so none
        // is found for 1.20.1.
        QTest::newRow("none") << QByteArray("'neoforge', 'metadata': {'latest': true}") << "";
    }
    void findsTheLoader()
    {
        QFETCH(QByteArray, loader);
        QFETCH(QString, version);
        const auto forGame = [](const QString& game, bool isRecommended = false) {
            return QJsonObject{{"requires", MetadataTree::needs({"net.minecraft == " + game})},
                               {"recommended", isRecommended}};
        };
        m_launcher->offer("net.minecraftforge", "2", forGame("1.20.1", true));
        m_launcher->offer("net.minecraftforge", "3", forGame("1.20.1"));
        // Recommended, but for another game version, so it must not be picked in the rows for
        // Forge.
        m_launcher->offer("net.minecraftforge", "4", forGame("1.19", true));
        m_launcher->offer("net.fabricmc.fabric-loader", "5", {});
        m_version["loader"] = jsonObject("{'type': " + loader + '}');
        // Set for all rows. Where the pack does not ask for a choice, the expected versions differ
        // from "1", so an answer used by mistake would be noticed.
        m_player->m_loaderVersion = "1";

        QCOMPARE(install(), version.isEmpty() ? "Failed to find version for neoforge loader" : "");
        // The space makes the whole version count: without it, "1" would also match the end of
        // "1.20.1".
        if (!version.isEmpty())
            QVERIFY(componentsOf(*m_launcher->installed("New")).endsWith(' ' + version));
        if (loader.contains("choose"))
            QCOMPARE(m_player->m_offered, QStringList({"net.minecraftforge", "1.20.1"}));
    }

    void addsWhatTheGameLacks()
    {
        // A component that already brings a main class, a tweaker and two libraries, against which
        // the pack's own additions are compared. "URL" is a placeholder for the server's address,
        // which is known at run time.
        const QByteArray liteLoader =
            "{'mainClass': 'lite.Main', '+tweakers': ['lite.Tweak'],"
            " 'libraries': [{'name': 'a.b:c:2', 'url': 'URL'}, {'name': 'a.b:d:2', 'url': 'URL'}]}";
        m_launcher->offer("com.mumfrey.liteloader", "1.8",
                          jsonObject(QByteArray(liteLoader).replace("URL", server().url("").toEncoded())));
        // The place of "a.b:c:2" in a Maven repository: the dots of the group become folders.
        server().on("/a/b/c/2/c-2.jar", Answer("c"));
        server().on("/containers/atl/files/l", Answer("library"));
        const QString md5 = QCryptographicHash::hash("library", QCryptographicHash::Md5).toHex();
        // "c" is already there in version 2 and is left out. "d" is kept because 10 is higher than
        // 2 when compared as a number, though not as text. The third has no path and is named
        // after its digest. The last does not end up among the libraries but brings in the
        // component com.mumfrey.liteloader.
        m_version["libraries"] = QJsonArray{library("a/b/c/2/c.jar"), library("a/b/d/10/d.jar"), library("", md5),
                                            library("x/y/1/y.jar", "6e9028816027f53957bd8fcdfabae064")};
        // This main class depends on a mod that the pack does not have, so the patch must not
        // contain it.
        m_version["mainClass"] = jsonObject("{'mainClass': 'pack.Main', 'depends': 'Not in the pack'}");
        // Both ways of writing the option, with "=" and with several spaces, are understood.
        // "lite.Tweak" is already given by the component, so "a.B" remains, and "--width" is not
        // taken for a tweaker.
        m_version["extraArguments"] =
            jsonObject("{'arguments': '--tweakClass=lite.Tweak --tweakClass  a.B --width 8'}");

        QCOMPARE(install(), "");
        const MinecraftInstance* const instance = m_launcher->installed("New");
        // Sorted by name, so first() is the patch of the pack and last() the one with its
        // libraries.
        QMap<QString, QJsonObject> patches;
        for (const QFileInfo& file : QDir(instance->instanceRoot() + "/patches").entryInfoList(QDir::Files)) {
            const QJsonObject patch = Json::requireObject(Json::requireDocument(file.filePath()));
            patches[patch["name"].toString()] = patch;
        }
        QCOMPARE(patches.keys(), QStringList({"My Pack! 1#1", "My Pack! 1#1 (libraries)"}));
        QStringList libraries;
        for (const QJsonValue entry : patches.last()["libraries"].toArray())
            libraries += entry["name"].toString();
        QCOMPARE(libraries, QStringList({"a.b:d:10", "org.bellweir.atlauncher:" + md5 + ":1"}));
        // The file is stored under the library's name and version and not as "a-1.jar", the name
        // that the pack gives.
        QCOMPARE(contentOf(instance->getLocalLibraryPath() + "/d-10.jar"), "library");
        QCOMPARE(patches.first()["+tweakers"].toArray(), QJsonArray{"a.B"});
        QVERIFY(!patches.first().contains("mainClass"));
        QVERIFY(componentsOf(*instance).contains("net.minecraft 1.20.1 important, com.mumfrey.liteloader 1.8, "));
    }

    void takesWhatThePlayerSupplies()
    {
        // "a.jar" is missing on purpose, to see what happens to a file that the player does not
        // supply.
        makeFiles("downloads", {"b.jar", "c.jar"});
        const QByteArray byHand = "{'download': 'browser', 'md5': 'm', 'url': 'site'}";
        m_version["mods"] =
            QJsonArray{mod("a.jar", "mods", byHand), mod("b.jar", "mods", byHand), mod("c.jar", "coremods", byHand)};
        // A refusal does not count as an abort: the mod falls back to its download type, which
        // cannot be fetched.
        m_launcher->player().suppliesFiles = false;
        QCOMPARE(install(), "Unknown download type: browser");
        // Restores the default answers and clears the recorded questions, so the list below covers
        // the second attempt alone.
        m_launcher->player() = {};
        QCOMPARE(install(), "");
        QCOMPARE(m_launcher->player().asked,
                 QStringList({"Blocked mods found", "a.jar site md5 m", "b.jar site md5 m", "c.jar site md5 m"}));
        const QString game = m_launcher->installed("New")->gameRoot();
        // The installation succeeds without "a.jar", and the other files go where their types say.
        QCOMPARE(filesOf(game), QStringList({"coremods/c.jar", "mods/b.jar"}));
        QCOMPARE(contentOf(game + "/mods/b.jar"), "b.jar");
    }

    void fails_data()
    {
        QTest::addColumn<QByteArray>("members");
        QTest::addColumn<QString>("reason");
        const auto row = [](const char* name, const QByteArray& members, const char* reason) {
            QTest::newRow(name) << members << reason;
        };
        // Gives a version with this one mod as text, so that rows about mods and rows about other
        // members share a column.
        const auto withMod = [](const char* file, const char* type, const QByteArray& members = "{}") {
            return Json::toText({{"mods", QJsonArray{mod(file, type, members)}}});
        };
        row("no game version", "{'minecraft': 1}", "Could not understand pack manifest:\n'minecraft' is not a string");
        row("unknown loader", "{'loader': {'type': 'quilt', 'metadata': {}}}", "Unknown loader type: quilt");
        row("loader without version", "{'loader': {'type': 'forge', 'metadata': {}}}",
            "No loader version set for modpack!");
        // The player's choice is unset, which counts as cancelling.
        row("no mods chosen", withMod("a", "mods", "{'optional': true}"), "Aborted");
        row("unknown download", withMod("a", "mods", "{'download': 'x'}"), "Unknown download type: x");
        row("unknown type", withMod("a", "x"), "Unknown mod type: x");
        row("unknown target", withMod("a", "extract", "{'extractTo': 'x'}"), "Unknown mod type: x");
        // The address is given separately, as it would otherwise follow the file name out of the
        // folder. The download then succeeds, and the target path is what gets rejected.
        row("outside", withMod("../../x.jar", "mods", "{'url': 'files/x'}"), "Failed to extract mods...");
        row("outside of the folder", withMod("a.zip", "decomp", "{'decompType': 'mods', 'decompFile': '../a'}"),
            "Failed to extract mods...");
        row("archive part outside", withMod("a.zip", "extract", "{'extractTo': 'mods', 'extractFolder': '../a'}"),
            "Failed to extract mods...");
        // The server answers with the path as plain text, which cannot be unpacked.
        row("no archive", withMod("a.txt", "extract", "{'extractTo': 'mods'}"), "Failed to extract mods...");
        row("no name", withMod("", "mods"), "Failed to extract mods...");
        // Unlike a mod, a library cannot be supplied by the player.
        row("library by hand", "{'libraries': [{'url': '', 'file': 'a-1.jar', 'md5': '', 'download': 'browser'}]}",
            "Unknown or unsupported download type: browser");
    }
    void fails()
    {
        QFETCH(QByteArray, members);
        server().on("/containers/atl/files/a.zip", Answer(archiveOf({{"a", "a"}})));
        // The row's members are laid over the minimal version, so each row describes just its own
        // deviation.
        m_version = with(m_version, jsonObject(members));
        QTEST(install(), "reason");
        // A failed installation leaves no folder behind except that of the launcher's test game.
        // The check waits, since the removal may come after the end of the task.
        QTRY_COMPARE(QDir("instances").entryList(QDir::Dirs | QDir::NoDotAndDotDot), QStringList("other"));
    }

    void canBeAbortedWhileTheServiceHangs()
    {
        const auto task = m_launcher->wrap(makeTask());
        // Aborts at the moment the request has arrived and its answer is held back, so the task is
        // certain to be waiting.
        server().holdBack(packPath + "Configs.json", [&] { QVERIFY(task->abort()); });
        runToEnd(*task);
        QVERIFY(task->wasAborted());
        // One request means that the abort is not mistaken for a failure that deserves another
        // attempt.
        QCOMPARE(server().hits(packPath + "Configs.json"), 1);
    }

    /// The task may be destroyed at any time, as when the launcher ends.
    void canVanishWhileItWaits_data()
    {
        QTest::addColumn<QByteArray>("path");
        // One path for each stage at which the task may be waiting: configurations, mods, and the
        // metadata of the game and the components.
        for (const QByteArray& path :
             {packPath + "Configs.zip", QByteArray("/containers/atl/files/a.jar"),
              QByteArray("/meta/net.minecraft/1.20.1.json"), QByteArray("/meta/net.minecraftforge/1.json"),
              QByteArray("/meta/com.mumfrey.liteloader/1.8.json"),
              QByteArray("/meta/net.fabricmc.fabric-loader/index.json")})
            QTest::newRow(path) << path;
    }
    void canVanishWhileItWaits()
    {
        QFETCH(QByteArray, path);
        m_launcher->offer("com.mumfrey.liteloader", "1.8", {});
        // Replaces the whole version, so "noConfigs" is gone and "Configs.zip" is requested as
        // well. Together with the mods below, this one document causes requests for all the paths
        // in the table.
        m_version = jsonObject(
            "{'version': '1', 'minecraft': '1.20.1', 'loader': {'type': 'fabric', 'metadata': {'latest': true}},"
            " 'libraries': [{'url': '', 'file': '', 'md5': '6e9028816027f53957bd8fcdfabae064', 'download': ''}]}");
        m_version["mods"] = QJsonArray{mod("a.jar", "mods"), mod("Forge.jar", "jar", "{'name': 'Minecraft Forge'}")};
        server().on(packPath + "Configs.json", Answer(Json::toText(m_version)));
        server().on(packPath + "Configs.zip", Answer("PK"));
        std::unique_ptr<Task> task = m_launcher->wrap(makeTask());
        // Destroys the task from within its own request, so whatever the request still does must
        // not touch the task.
        server().holdBack(path, [&] { task.reset(); });
        // Started without runToEnd(), which would hold a reference to the task after its
        // destruction.
        task->start();
        // Runs the event loop until the path is requested. If that does not happen, the test fails
        // after a time limit, so a row cannot pass without reaching its stage.
        QTRY_VERIFY(!task);
    }

    void tellsWhenTheServiceFails()
    {
        // Uses run() because install() would replace this answer with a proper document.
        server().on(packPath + "Configs.json", Answer("<html>"));
        QVERIFY(run().startsWith("Could not understand pack manifest:\n"));
        server().on(packPath + "Configs.json", Answer(404));
        // The message names the real host, although the scripted server has answered in its place.
        QCOMPARE(run(), QUrl(BuildConfig.atlDownloadBaseURL).host() + " reported an error (HTTP 404).");

        // Here the index cannot be loaded, so a second line with the cause follows. When the index
        // merely has no fitting version, the message ends after the first line.
        server().on("/meta/net.fabricmc.fabric-loader/index.json", Answer(404));
        m_version["loader"] = jsonObject("{'type': 'fabric', 'metadata': {'latest': true}}");
        QVERIFY(install().startsWith("Failed to find version for fabric loader\n"));
        // Otherwise the installations below would fail for the same reason before reaching their
        // files.
        m_version.remove("loader");

        const QString otherDigest = "00112233445566778899aabbccddeeff";
        // The message names the file after the last part of its address, "files/l", and not after
        // the library's file name.
        m_version["libraries"] = QJsonArray{library("", otherDigest)};
        QCOMPARE(install(), "Arrived damaged: l");
        // The damaged library is still in the version, so this also shows that a damaged mod is
        // reported before it.
        m_version["mods"] = QJsonArray{mod("a.jar", "mods", "{'md5': '" + otherDigest.toLatin1() + "'}")};
        QCOMPARE(install(), "Arrived damaged: a.jar");
        QVERIFY(!m_launcher->installed("New"));
    }

private:
    HttpServer& server() { return m_launcher->server(); }

    // Publishes m_version as it is at this moment, so changes must be made before the call.
    QString install(const QString& name = "New")
    {
        server().on(packPath + "Configs.json", Answer(Json::toText(m_version)));
        return run(name);
    }
    QString run(const QString& name = "New") { return m_launcher->install(makeTask(name)); }

    // Returns a task without an owner: the caller must pass it to wrap() or install(), which take
    // it over. The player is not owned by the task and must outlive it.
    PackInstallTask* makeTask(const QString& name = "New")
    {
        auto* const task = new PackInstallTask(m_player.get(), "My Pack!", "1#1");
        task->setName(InstanceName(name, {}));
        return task;
    }

    std::unique_ptr<PackInstallation> m_launcher;
    std::unique_ptr<Player> m_player;
    QJsonObject m_version; ///< content of "Configs.json"
};

QTEST_GUILESS_MAIN(tst_AtlPackInstallTask)
#include "tst_AtlPackInstallTask.moc"
