// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "core/Json.h"
#include "kit/HttpServer.h"
#include "kit/ModPlatforms.h"
#include "kit/Settle.h"
#include "kit/TestServices.h"
#include "kit/WriteRecord.h"
#include "modplatform/ResourceAPI.h"
#include "resources/EnsureMetadataTask.h"
#include "resources/FlameCheckUpdate.h"
#include "resources/ModFolderModel.h"
#include "resources/ModrinthCheckUpdate.h"
#include "tasks/RunToEnd.h"

using enum ModPlatform::ModLoaderType;
using enum ModPlatform::ResourceProvider;
using ModPlatform::ModLoaderType;
using ModPlatform::ResourceProvider;

// Runs the update checks for CurseForge and Modrinth against a test server that answers for both,
// and compares the updates, the up-to-date files and the messages with what is expected. A test
// installs files together with their metadata, may then edit that metadata or replace single
// answers of the server, and calls `check`. That creates a task, runs it to its end and turns the
// result into sorted text. It also refills `m_reports` and `m_updates`, so these describe the last
// check only.
Q_DECLARE_METATYPE(std::optional<Answer>)

namespace {

// Builds one entry for the "files" of a version. The hash decides whether the entry counts as the
// installed file, and `isPrimary` whether it is marked as the main one.
QString jsonFile(const QString& name, const QString& hash, bool isPrimary = false)
{
    const QString file = R"({"filename": "%1", "url": "a", "primary": %3, "hashes": {"sha512": "%2"}})";
    return file.arg(name, hash, isPrimary ? "true" : "false");
}

/// A version on Modrinth. The date is also its id.
QString jsonVersion(const QString& loader, const QString& number, const QString& date, const QString& files)
{
    const QString version = R"({"project_id": "TorchRai", "id": "%3", "date_published": "%3", "name": "",
        "version_number": "%2", "version_type": "release", "game_versions": ["1.20.1"], "loaders": ["%1"],
        "files": [%4]})";
    // One call of arg() fills in all values and does not search the inserted text for more place
    // markers, so `files` can hold any JSON.
    return version.arg(loader, number, date, files);
}

/// Modrinth's answer for one hash.
Answer answerFor(const QString& hash, const QString& version)
{
    // The hash that was asked for is the key of the answer. This is how a version is matched with
    // an installed file.
    return Answer(QString(R"({"%1": %2})").arg(hash, version).toUtf8());
}

} // namespace

// Qt Test uses one object for all tests. `m_app` therefore lives through all of them, and a test
// that changes its settings has to put them back, while `init` replaces the server, the folder and
// the list.
class tst_CheckUpdateTask : public QObject
{
    Q_OBJECT

    TestServices m_app;
    // Members are destroyed in reverse order: the list goes before its folder, and the platforms
    // go before the server that they were given. Keep this order when adding members.
    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<ModPlatforms> m_platforms;
    std::unique_ptr<QTemporaryDir> m_folder;
    std::unique_ptr<ResourceFolderModel> m_mods; ///< or resource packs, shader packs...
    QStringList m_reports;
    // Kept after the task is gone, for tests that look at details which the text from `check`
    // leaves out, such as the changelog or the file name.
    QList<CheckUpdateTask::Update> m_updates;

    /// Installs mods with the metadata that the platform returns for them.
    void install(ResourceProvider provider, const QStringList& names)
    {
        for (const QString& name : names)
            FS::write(m_folder->filePath(name), m_platforms->files()[name]);
        // The list must have found the new files before the next line asks it for its resources.
        settle(*m_mods);
        EnsureMetadataTask task(m_mods->allResources(), m_mods->indexDir(), provider);
        // Hashing is a task of its own, and it has to end before the metadata task is run.
        runToEnd(*task.getHashingTask());
        runToEnd(task);
        for (const QString& name : names)
            QVERIFY(m_mods->find(name)->metadata());
    }

    /// Installs the version that the launcher chooses for an instance. Returns false if there is none.
    bool download(const OfferedProject& project, ResourceProvider provider, const QString& game,
                  const QList<ModLoaderType>& loaders)
    {
        using ModPlatform::IndexedVersion;
        const auto pack = std::make_shared<ModPlatform::IndexedPack>();
        pack->projectId = provider == Modrinth ? QVariant(project.modrinthId) : QVariant(project.curseForgeId);
        pack->provider = provider;
        pack->name = pack->slug = project.slug;
        // toBool() is false for 0 as well as for empty text, so this one condition serves the ids
        // of both platforms.
        if (!pack->projectId.toBool()) // not on this platform
            return false;
        const ResourceAPI& api = ResourceAPI::of(provider);
        const auto flags = modLoaderTypesFromList(loaders);
        // An empty list of loaders gives flags of zero. They are passed as nullopt, so that no
        // loader is wanted rather than an empty set of them.
        const auto wanted = flags ? std::optional(flags) : std::nullopt;
        const bool isMod = project.kind == "mod";
        const auto type = isMod ? ModPlatform::ResourceType::Mod : ModPlatform::ResourceType::ResourcePack;
        // runToEnd() returns after the request is done. Until then `pack` must stay alive for the
        // callback, and only afterwards are its versions there to choose from.
        runToEnd(*api.getProjectVersions(
            {.pack = pack, .loaders = wanted, .resourceType = type, .instanceLoaders = flags},
            {.onSucceed = [&pack](const QList<IndexedVersion>& versions) { pack->versions = versions; }}));
        // Only mods are chosen by loader here. Other kinds pass an empty list, even a data pack
        // whose instance has the DataPack loader.
        const auto chosen =
            chooseVersion(pack->versions, {.games = {game}, .loaders = isMod ? loaders : QList<ModLoaderType>()});
        // Mods can also be downloaded because another mod needs them. That way of choosing a
        // version must end at the same file as chooseVersion() above.
        if (isMod) {
            IndexedVersion needed;
            runToEnd(*api.getDependencyVersion(
                {.dependency = {.projectId = pack->projectId}, .mcVersion = Version(game), .loaders = loaders},
                {.onSucceed = [&needed](const IndexedVersion& version) { needed = version; }}));
            // If neither way finds a version, both sides are the file id of a default
            // IndexedVersion and are equal. QVERIFY cannot be used here, because it returns
            // without a value, so a difference ends the whole program.
            if (needed.fileId != chosen.value_or(IndexedVersion()).fileId)
                qFatal("Mods that need %s get another version", qPrintable(project.slug));
        }
        if (!chosen)
            return false;
        FS::write(m_mods->dir().filePath(chosen->fileName), m_platforms->files()[chosen->fileName]);
        // The record goes into the index folder next to the file itself, as after a real download.
        // The list only learns of both when the caller settles it.
        writeRecord(m_mods->indexDir(), Packwiz::V1::createModFormat(*pack, *chosen));
        return true;
    }

    /// Edits the metadata of an installed file.
    template <typename Change>
    void changeRecord(const QString& name, Change change)
    {
        // Changes a copy and hands it back with setMetadata(). The name must be that of a file
        // which is in the list and has metadata, since neither is checked here.
        Packwiz::V1::Mod record = *m_mods->find(name)->metadata();
        change(record);
        m_mods->find(name)->setMetadata(record);
    }

    // Creates the task without starting it, so that a test can abort it midway or delete the list
    // first. Its messages go to `m_reports`, which the returned task refills when it runs.
    std::unique_ptr<CheckUpdateTask> createTask(ResourceProvider provider, const QString& game,
                                                const QList<ModLoaderType>& loaders)
    {
        QList<CheckUpdateTask::ResourcePtr> resources;
        // allResources() gives plain pointers, but the task takes ResourcePtr, so each resource is
        // looked up again by its id.
        for (const Resource* resource : m_mods->allResources())
            resources.append(m_mods->find(resource->internalId()));
        const QList versions{Version(game)};
        std::unique_ptr<CheckUpdateTask> task;
        if (provider == CurseForge)
            task = std::make_unique<FlameCheckUpdate>(resources, versions, loaders, m_mods.get());
        else
            task = std::make_unique<ModrinthCheckUpdate>(resources, versions, loaders, m_mods.get());
        // Clears the messages of an earlier task, since some tests check several times.
        m_reports.clear();
        const auto note = [this](const QString& what) { m_reports.append(what); };
        connect(task.get(), &CheckUpdateTask::checkFailed, this,
                [note](const Resource* resource, const QString& reason, const QUrl& address) {
                    // Adds only the path of the address. It is empty when there is no address, and
                    // the message then ends with the reason.
                    note(resource->name() + ": " + reason + address.path());
                });
        // The end of the whole task is noted in the same list. A test that expects certain
        // messages, or none, thus also notices when the task failed or was aborted.
        connect(task.get(), &Task::failed, this, [note] { note("failed"); });
        connect(task.get(), &Task::aborted, this, [note] { note("aborted"); });
        return task;
    }

    /// Lists updates as "Copper Lanterns 1.0 -> 2.0" and up-to-date files as " = Torch Rain", sorted.
    QStringList check(ResourceProvider provider, const QString& game, const QList<ModLoaderType>& loaders)
    {
        const auto task = createTask(provider, game, loaders);
        runToEnd(*task);
        // Sorted so that the expected messages do not depend on the order in which mods were
        // answered.
        m_reports.sort();
        m_updates = task->getUpdates();
        QStringList found;
        QStringList names;
        for (const CheckUpdateTask::Update& update : std::as_const(m_updates)) {
            names.append(update.name);
            found.append(update.name + ' ' + update.oldVersion + " -> " + update.newVersion);
        }
        // The entries in getDependencies() cover mods with and without an update. If Copper
        // Lanterns has an update and Torch Rain has none, `names` starts with Copper Lanterns; its
        // entry removes that name, while the entry of Torch Rain finds nothing to remove and
        // becomes "= Torch Rain".
        for (const PackDependency::Ptr& newest : task->getDependencies()) {
            if (!names.removeOne(newest->pack->name))
                found.append("= " + newest->pack->name);
        }
        found.sort();
        return found + names; // `names` now has only updates without an entry in getDependencies()
    }

    static QString unavailable(const QString& name)
    {
        return name + ": No valid version found for this resource. It's probably unavailable for the current game "
                      "version / mod loader.";
    }

private slots:
    // Qt Test calls this before each row of each test, so replaced answers and installed files do
    // not reach the next one. The server must exist before the platforms, and the folder before
    // the list.
    void init()
    {
        m_server = std::make_unique<HttpServer>();
        m_platforms = std::make_unique<ModPlatforms>(*m_server);
        m_platforms->serve(m_app);
        m_folder = std::make_unique<QTemporaryDir>();
        m_mods = std::make_unique<ModFolderModel>(m_folder->path(), nullptr, true, true);
    }

    void findsUpdates_data()
    {
        QTest::addColumn<ResourceProvider>("provider");
        QTest::addColumn<QString>("update");
        QTest::addColumn<QString>("changelog");
        // On CurseForge the version text itself begins with the name of the mod, so the name
        // appears twice before the arrow. On Modrinth it is only the number.
        QTest::newRow("CurseForge")
            << CurseForge << "Copper Lanterns Copper Lanterns 1.4.0+fabric -> Copper Lanterns 2.1.0-beta.1+fabric"
            << "<ul><li>Works with 1.21.4</li></ul>";
        QTest::newRow("Modrinth") << Modrinth << "Copper Lanterns 1.4.0+fabric -> 2.1.0-beta.1+fabric"
                                  << "- Works with **1.21.4**";
    }
    // The three mods stand for the three results: Copper Lanterns has an update, Torch Rain is up
    // to date, and Ancient Maps has no version for this game.
    void findsUpdates()
    {
        QFETCH(const ResourceProvider, provider);
        QFETCH(const QString, changelog);
        install(provider, {"copper-lanterns-1.4.0+fabric.jar", "torch-rain-0.3.jar", "ancient-maps-1.9.jar"});
        // A disabled mod must be checked too, and its update must still say that it was disabled,
        // which is compared below.
        QVERIFY(m_mods->enableResources({"copper-lanterns-1.4.0+fabric.jar"}, EnableAction::DISABLE));
        // The hash in the metadata may be in a format that Modrinth is not asked with. The mod
        // must still be recognised as up to date.
        changeRecord("torch-rain-0.3.jar", [](Packwiz::V1::Mod& record) {
            record.hashFormat = "murmur2"; // written by other programs
            record.hash = "3141592653";
        });
        QFETCH(const QString, update);
        QCOMPARE(check(provider, "1.21.4", {Fabric}), QStringList({"= Torch Rain", update}));
        QCOMPARE(m_reports, QStringList(unavailable("Ancient Maps")));

        // The comparison above has already returned from the test if there was no update, so
        // first() has an element to refer to.
        const CheckUpdateTask::Update& lanterns = m_updates.first();
        // Only the beginning is compared, as the changelog may go on after it.
        QVERIFY(lanterns.changelog.startsWith(changelog));
        QCOMPARE(lanterns.newVersionType, ModPlatform::IndexedVersionType::Beta);
        QCOMPARE(lanterns.provider, provider);
        QVERIFY(!lanterns.enabled);
        QCOMPARE(lanterns.download->version().fileName, "copper-lanterns-2.1.0-beta.1+fabric.jar");
        QCOMPARE(lanterns.download->pack()->slug, "copper-lanterns");
    }

    void bringsMissingFilesBack_data()
    {
        QTest::addColumn<ResourceProvider>("provider");
        QTest::addColumn<QString>("update");
        QTest::newRow("CurseForge") << CurseForge << "Torch Rain Not installed -> Torch Rain 0.3";
        QTest::newRow("Modrinth") << Modrinth << "Torch Rain Not installed -> 0.3";
    }
    void bringsMissingFilesBack()
    {
        QFETCH(const ResourceProvider, provider);
        install(provider, {"torch-rain-0.3.jar"});
        changeRecord("torch-rain-0.3.jar", [](Packwiz::V1::Mod& record) { record.versionNumber.clear(); });
        // The newest version is the one that the metadata already describes. It must be offered
        // all the same when its file is not installed, with "Not installed" in place of the old
        // version.
        m_mods->at(0).setStatus(ResourceStatus::NOT_INSTALLED);
        QTEST(check(provider, "1.21.4", {Fabric}).join(", "), "update");
    }

    void reportsWhatCannotBeChecked_data()
    {
        QTest::addColumn<ResourceProvider>("provider");
        QTest::addColumn<QByteArray>("path");
        QTest::addColumn<Answer>("answer");
        QTest::addColumn<QStringList>("reports");
        const Answer error(502, "Bad gateway");
        const QByteArray files = "/v1/mods/900102/files";
        const QByteArray versions = "/v2/version_files/update";
        // CurseForge is asked for the files of each mod separately, so an error at this path only
        // concerns Copper Lanterns. Modrinth gets one request for all mods, and an error there is
        // reported for both.
        QTest::newRow("CurseForge fails")
            << CurseForge << files << error
            << QStringList("Copper Lanterns: api.curseforge.com reported an error (HTTP 502).");
        QTest::newRow("CurseForge answers strangely")
            << CurseForge << files << Answer("[]") << QStringList(unavailable("Copper Lanterns"));
        QTest::newRow("Modrinth fails") << Modrinth << versions << error
                                        << QStringList(
                                               {"Copper Lanterns: api.modrinth.com reported an error (HTTP 502).",
                                                "Torch Rain: api.modrinth.com reported an error (HTTP 502)."});
        // An array where an object is expected does not make the task fail. Each mod is reported
        // as if no version had been found for it.
        QTest::newRow("Modrinth answers strangely")
            << Modrinth << versions << Answer("[]")
            << QStringList({unavailable("Copper Lanterns"), unavailable("Torch Rain")});
    }
    void reportsWhatCannotBeChecked()
    {
        QFETCH(const ResourceProvider, provider);
        QFETCH(const QByteArray, path);
        QFETCH(const Answer, answer);
        install(provider, {"copper-lanterns-1.4.0+fabric.jar", "torch-rain-0.3.jar"});
        // Replaced only after the installation, which needs the usual answers of the platform.
        m_server->on(path, answer);
        // With CurseForge the second mod is still checked and found up to date. With Modrinth
        // nothing is left to list.
        QCOMPARE(check(provider, "1.21.4", {Fabric}).join(", "), provider == CurseForge ? "= Torch Rain" : "");
        QTEST(m_reports, "reports");
    }

    void doesNotWaitForEachModWhenNothingAnswers_data()
    {
        QTest::addColumn<ResourceProvider>("provider");
        QTest::addColumn<QList<QByteArray>>("paths");
        // The row names are in lower case because the test puts them into the expected host, as in
        // "api.curseforge.com".
        QTest::newRow("curseforge") << CurseForge
                                    << QList<QByteArray>{"/v1/mods/900102/files", "/v1/mods/900103/files"};
        QTest::newRow("modrinth") << Modrinth
                                  << QList<QByteArray>{"/v2/project/CoppLant/version", "/v2/project/TorchRai/version"};
    }
    void doesNotWaitForEachModWhenNothingAnswers()
    {
        QFETCH(const ResourceProvider, provider);
        QFETCH(const QList<QByteArray>, paths);
        install(provider, {"copper-lanterns-1.4.0+fabric.jar", "torch-rain-0.3.jar"});
        // With one request at a time, the second mod is not asked about before the first request
        // has timed out. With more, both paths could be asked at once and the last line of the
        // test would fail. The short timeout also keeps the test quick.
        const QStringList settings{"NumberOfConcurrentDownloads", "RequestTimeout"};
        for (const QString& id : settings)
            m_app.settings()->set(id, 1);
        // The settings belong to `m_app`, which later tests use as well. The guard resets them
        // even when a failed comparison leaves the test early.
        const auto restore = qScopeGuard([&] {
            for (const QString& id : settings)
                m_app.settings()->reset(id);
        });
        QStringList others; // Modrinth only needs one request for all mods, unless they may have variants
        // The offered file is called 32x.jar, which resembles neither installed file. It may be
        // another variant, so the task goes on to ask for all versions of the project, and those
        // are the paths that do not answer.
        for (const Resource* mod : m_mods->allResources())
            others << '"' + mod->metadata()->hash +
                          "\": " + jsonVersion("fabric", "1", "2031", jsonFile("32x.jar", "1"));
        m_server->on("/v2/version_files/update", Answer(('{' + others.join(',') + '}').toUtf8()));
        for (const QByteArray& path : paths)
            m_server->on(path, Answer::never());
        QCOMPARE(check(provider, "1.20.1", {Fabric}), QStringList());
        const QString reason = QString(": api.%1.com did not answer in time.").arg(QTest::currentDataTag());
        m_reports.sort();
        QCOMPARE(m_reports, QStringList({"Copper Lanterns" + reason, "Torch Rain" + reason}));
        // After one path timed out, the other must not be tried, although both mods are reported.
        QVERIFY(m_server->hits(paths[0]) == 0 || m_server->hits(paths[1]) == 0);
    }

    void keepsTheUpdateWithoutItsChangelog()
    {
        install(CurseForge, {"copper-lanterns-1.4.0+fabric.jar"});
        // Only the changelog is missing here. The update must stay, with an empty changelog and
        // without a message.
        m_server->on("/v1/mods/900102/files/90010205/changelog", Answer(404));
        QCOMPARE(check(CurseForge, "1.21.4", {Fabric}).size(), 1);
        QCOMPARE(m_updates.first().changelog, "");
        QVERIFY(m_reports.isEmpty());
    }

    void namesThePageOfFilesThatOnlyPlayersMayFetch_data()
    {
        QTest::addColumn<QStringList>("mods");
        QTest::addColumn<std::optional<Answer>>("answer");
        QTest::addColumn<QStringList>("reports");
        const QString text = ": Resource has a new update available, but is not downloadable using CurseForge.";
        const QString mining = "Deep Mining" + text + "/minecraft/mc-mods/deep-mining/download/90010602";
        const QString rain = "Torch Rain" + text + "/minecraft/mc-mods/torch-rain/download/90010399";
        const QStringList one{"deep-mining-5.0.jar"};
        // The parameter types let rows write {} for "no special answer" and {mining} for a list.
        // The stream operator could not work out these types from braces alone.
        const auto row = [](const char* name, const QStringList& mods, const std::optional<Answer>& answer,
                            const QStringList& reports) { QTest::newRow(name) << mods << answer << reports; };
        row("one", one, {}, {mining});
        row("two", one + QStringList("torch-rain-0.3.jar"), {}, {mining, rain});
        // This project has no address of a page, so the message ends after its text.
        row("without a page", one, Answer(R"({"data": {"id": 900106}})"), {"Deep Mining" + text});
        // If the project cannot be fetched, the error takes the place of the message about the
        // download.
        row("no answer", one, Answer(500), {"Deep Mining: api.curseforge.com reported an error (HTTP 500)."});
    }
    void namesThePageOfFilesThatOnlyPlayersMayFetch()
    {
        QFETCH(const QStringList, mods);
        QFETCH(const std::optional<Answer>, answer);
        install(CurseForge, mods);
        // This newer file has no "downloadUrl", so it cannot be downloaded by the launcher and
        // only its page can be named. It lists no loader and still counts as a version for Forge.
        m_server->on("/v1/mods/900103/files", Answer(R"({"data": [{"id": 90010399, "modId": 900103, "displayName": "",
            "fileName": "a.jar", "fileDate": "2024", "releaseType": 1, "gameVersions": ["1.20.1"]}]})"));
        // Without an answer in the row, the platform keeps its own answer for Deep Mining.
        if (answer)
            m_server->on("/v1/mods/900106", *answer);
        // Such a mod is listed neither as an update nor as up to date.
        QCOMPARE(check(CurseForge, "1.20.1", {Forge}), QStringList());
        QTEST(m_reports, "reports");
    }

    void asksForOtherLoadersOnlyWhereFilesAreMadeForThem()
    {
        install(Modrinth, {"ancient-maps-1.9.jar", "copper-lanterns-1.4.0+fabric.jar", "guide-book-3.0.jar"});
        changeRecord("guide-book-3.0.jar", [](Packwiz::V1::Mod& record) { record.loaders |= Cauldron; });
        // Describes each request so far as its first loader and its number of hashes, such as
        // "forge 2". A request without loaders gives "any". The server keeps earlier requests, so
        // the later comparisons skip the first 5 and then 6 entries.
        const auto questions = [this] {
            QStringList questions;
            for (const HttpRequest& request : m_server->requests("/v2/version_files/update")) {
                const QJsonObject body = QJsonDocument::fromJson(request.body).object();
                questions.append(body["loaders"][0].toString("any") + ' ' +
                                 QString::number(body["hashes"].toArray().size()));
            }
            return questions;
        };
        check(Modrinth, "1.16.5", {LiteLoader, NeoForge});
        // No mod has a version for this game, so every question is asked. The loaders of the
        // instance come first, for all 3 mods. Forge, Quilt and Fabric follow, each only for the
        // mods whose metadata names them. Cauldron, added to the guide book above, is not asked
        // for.
        QCOMPARE(questions(), QStringList({"liteloader 3", "neoforge 3", "forge 2", "quilt 1", "fabric 2"}));
        QCOMPARE(m_reports.size(), 3);

        check(Modrinth, "1.16.5", {});
        // Without loaders there is a single question for all mods, and none for the loaders in
        // their metadata.
        QCOMPARE(questions().mid(5), QStringList("any 3"));
        QCOMPARE(m_reports.size(), 3);

        check(Modrinth, "1.16.5", {DataPack}); // some data packs are also mods
        // No question follows for the loaders that the mods were made for, unlike in the first
        // check.
        QCOMPARE(questions().mid(6), QStringList("datapack 3"));
    }

    void offersTheFileForTheLoader_data()
    {
        QTest::addColumn<QList<ModLoaderType>>("loaders");
        QTest::addColumn<QString>("name");
        QTest::newRow("Forge") << QList{Forge} << "lantern-lib-forge-%1.jar";
        // An instance with Quilt also lists Fabric, after Quilt, and gets the Fabric file here.
        QTest::newRow("Quilt") << QList{Quilt, Fabric} << "lantern-lib-fabric-%1.jar";
    }
    void offersTheFileForTheLoader()
    {
        QFETCH(const QList<ModLoaderType>, loaders);
        QFETCH(const QString, name);
        install(Modrinth, {name.arg("2.0.0")});
        QCOMPARE(check(Modrinth, "1.20.1", loaders), QStringList("Lantern Library 2.0.0 -> 2.1.0"));
        // The text of an update names no loader, so only the file name shows that the right one
        // was chosen.
        QCOMPARE(m_updates.first().download->version().fileName, name.arg("2.1.0"));
    }

    void findsNothingRightAfterADownload_data()
    {
        QTest::addColumn<ResourceProvider>("provider");
        QTest::newRow("CurseForge") << CurseForge;
        QTest::newRow("Modrinth") << Modrinth;
    }
    /// Downloads and dependencies must choose versions by the same rules as updates.
    void findsNothingRightAfterADownload()
    {
        QFETCH(const ResourceProvider, provider);
        struct Instance
        {
            QString kind; ///< of the project
            QString game;
            QList<ModLoaderType> loaders = {};
        };
        // These three are added to six for each of the two games below, which makes 15 instances.
        QList<Instance> instances{
            {"mod", "1.20.1", {NeoForge, Forge}}, {"mod", "1.21.4", {NeoForge}}, {"resourcepack", "1.5.2"}};
        for (const QString game : {"1.20.1", "1.21.4"}) {
            for (const auto& loaders : {QList{Fabric}, QList{Quilt, Fabric}, QList{Forge}})
                instances.append({"mod", game, loaders});
            instances += {{"resourcepack", game}, {"shader", game}, {"datapack", game, {DataPack}}};
        }
        for (const Instance& instance : std::as_const(instances)) {
            const QTemporaryDir folder;
            // Replaces the mod list from `init` with one for files of any kind. Each instance gets
            // its own folder, so it does not see the files of the one before.
            m_mods = std::make_unique<ResourceFolderModel>(
                ResourceKind{"files", ResourceFolderModel::commonColumns, &makeResource<Resource>}, folder.path(),
                nullptr, true, true);
            int count = 0;
            for (const OfferedProject& project : offeredProjects()) {
                // Leaves out projects with versions that only players may download.
                const bool isShared = std::ranges::all_of(project.versions, &OfferedVersion::isShared);
                const bool isOneOfMany = project.summary == "Only to sit and look at.";
                // download() returns whether it installed a version, so `count` is the number of
                // files that the check must find.
                if (project.kind == instance.kind && isShared && !isOneOfMany)
                    count += download(project, provider, instance.game, instance.loaders);
            }
            settle(*m_mods);
            const QStringList found = check(provider, instance.game, instance.loaders) + m_reports;
            const QString text = instance.kind + ' ' + instance.game + ": " + found.join(", ");
            // Each downloaded file must give exactly one line, and that line must begin with "= ".
            // An update or a message does not begin like that and fails the comparison. A count of
            // 0 fails too, as nothing would have been tested.
            QVERIFY2(count > 0 && found.size() == count && found.filter(QRegularExpression("^= ")) == found,
                     qPrintable(text));
        }
    }

    void staysWithTheLoaderAndTheDate_data()
    {
        QTest::addColumn<ResourceProvider>("provider");
        QTest::addColumn<QString>("file");
        QTest::addColumn<ModPlatform::ModLoaderTypes>("madeFor");
        QTest::addColumn<QList<ModLoaderType>>("loaders");
        QTest::addColumn<QString>("found"); ///< the file found, or the message
        const QString old = "copper-lanterns-1.4.0+fabric.jar";
        const QString beta = "copper-lanterns-2.1.0-beta.1+fabric.jar";
        for (const ResourceProvider provider : {CurseForge, Modrinth}) {
            // Starts a row with its name and provider, and returns it so that the other four
            // columns can be added.
            const auto add = [provider](const char* what) -> QTestData& {
                return QTest::addRow("%s, %s", ModPlatform::ProviderCapabilities::name(provider), what) << provider;
            };
            const QString update = provider == CurseForge ? "Copper Lanterns Copper Lanterns %1 -> Copper Lanterns %2"
                                                          : "Copper Lanterns %1 -> %2";
            // The file already fits the loader of the instance. It must not move to a version that
            // is only for Fabric, even though that one is newer.
            add("for two loaders, and the next version only for the other")
                << old << (Fabric | Forge) << QList{Forge} << unavailable("Copper Lanterns");
            // The file does not fit the instance to begin with, so its updates follow the loader
            // it was made for.
            add("for another loader than the instance's") << old << ModPlatform::ModLoaderTypes(Fabric) << QList{Forge}
                                                          << update.arg("1.4.0+fabric", "2.1.0-beta.1+fabric");
            // Quilt comes first, but its last version, 2.0.0, is older than the installed beta.
            // Going back to it would not be an update.
            add("newer than the last version for Quilt")
                << beta << ModPlatform::ModLoaderTypes(Fabric) << QList{Quilt, Fabric} << "= Copper Lanterns";
            // 2.0.0 is newer than the installed file and made for Quilt, so it is preferred to the
            // later beta, which is only for Fabric.
            add("older than that") << old << (Fabric | Quilt) << QList{Quilt, Fabric}
                                   << update.arg("1.4.0+fabric", "2.0.0+fabric");
        }
    }
    void staysWithTheLoaderAndTheDate()
    {
        QFETCH(const ResourceProvider, provider);
        QFETCH(const QString, file);
        QFETCH(const ModPlatform::ModLoaderTypes, madeFor);
        QFETCH(const QList<ModLoaderType>, loaders);
        install(provider, {file});
        changeRecord(file, [madeFor](Packwiz::V1::Mod& record) { record.loaders = madeFor; });
        // Kept in a variable so that `check` has filled `m_reports` before the two are joined.
        const QStringList found = check(provider, "1.21.4", loaders);
        QTEST((found + m_reports).join(", "), "found");
    }

    void asksModrinthForTheDateWhereThatDecides_data()
    {
        QTest::addColumn<QString>("date"); ///< of the installed version's release
        QTest::addColumn<QString>("found");
        // The dates to compare with are 2022 for Quilt and 2024 for Fabric. For a file from 2021
        // both are newer, and Quilt wins as the first loader. For 2023 only Fabric is newer, and
        // for 2025 neither is.
        QTest::newRow("older than both") << "2021"
                                         << "Torch Rain 0.3 -> for quilt";
        QTest::newRow("between them") << "2023"
                                      << "Torch Rain 0.3 -> for fabric";
        QTest::newRow("newer than both") << "2025"
                                         << "= Torch Rain";
    }
    void asksModrinthForTheDateWhereThatDecides()
    {
        QFETCH(const QString, date);
        install(Modrinth, {"torch-rain-0.3.jar"});
        const QString hash = m_mods->find("torch-rain-0.3.jar")->metadata()->hash;
        const auto versionFor = [&hash](const QString& loader, const QString& date, const QString& itsHash) {
            return answerFor(hash, jsonVersion(loader, "for " + loader, date, jsonFile("a.jar", itsHash)));
        };
        // These answers are given one after the other, so they must be in the order of the loaders
        // in the check below.
        m_server->answers("/v2/version_files/update",
                          {versionFor("quilt", "2022", "1"), versionFor("fabric", "2024", "2")});
        // This other path returns the version to which the installed file belongs. Its date is the
        // one that the row sets.
        m_server->on("/v2/version_files", versionFor("fabric", date, hash));
        QTEST(check(Modrinth, "1.20.1", {Quilt, Fabric}).join(", "), "found");
    }

    void keepsToTheVariantOfTheFile()
    {
        install(Modrinth, {"torch-rain-0.3.jar"});
        const QString hash = m_mods->find("torch-rain-0.3.jar")->metadata()->hash;
        // Lets Modrinth offer a version with the given files and returns the name of the chosen
        // one, or empty text if there is no update.
        const auto offered = [&](const QStringList& files) {
            m_server->on("/v2/version_files/update",
                         answerFor(hash, jsonVersion("fabric", "1", "2030", files.join(','))));
            check(Modrinth, "1.20.1", {Fabric});
            return m_updates.isEmpty() ? "" : m_updates.first().download->version().fileName;
        };
        const QString red = jsonFile("red.jar", "1", true);
        // One of the files has the installed hash, so this version is already installed, whichever
        // file is marked as main.
        QCOMPARE(offered({red, jsonFile("blue.jar", hash)}), "");
        // A name like that of the installed file counts for more than the mark on red.jar.
        QCOMPARE(offered({red, jsonFile("torch-rain-1.jar", "2")}), "torch-rain-1.jar");
        // Neither name resembles the installed one, so the main file is taken.
        QCOMPARE(offered({red, jsonFile("blue.jar", "2")}), "red.jar");
        QCOMPARE(offered({jsonFile("a.jar", "1"), jsonFile("b.jar", "2")}), "a.jar"); // no file is marked as main
    }

    void keepsToTheVariantThatHasItsOwnVersions()
    {
        install(Modrinth, {"torch-rain-0.3.jar"});
        // The 32x variant is a year newer, so Modrinth returns it as the latest version. The task
        // has to look through all versions to find the older one, whose file is named like the
        // installed one.
        const QString large = jsonVersion("fabric", "1", "2031", jsonFile("torch-rain-32x-1.jar", "1"));
        const QString same = jsonVersion("fabric", "1", "2030", jsonFile("torch-rain-1.jar", "2"));
        m_server->on("/v2/version_files/update",
                     answerFor(m_mods->find("torch-rain-0.3.jar")->metadata()->hash, large));
        const QByteArray all = "/v2/project/TorchRai/version";
        m_server->on(all, Answer(('[' + large + ',' + same + ']').toUtf8()));
        QCOMPARE(check(Modrinth, "1.20.1", {Fabric}), QStringList("Torch Rain 0.3 -> 1"));
        QCOMPARE(m_updates.first().download->version().fileName, "torch-rain-1.jar");

        // Without the list of versions it is unknown whether the 32x file is the right variant. It
        // must not be offered then, and the error is reported.
        m_server->on(all, Answer(500));
        QCOMPARE(check(Modrinth, "1.20.1", {Fabric}), QStringList());
        QCOMPARE(m_reports, QStringList("Torch Rain: api.modrinth.com reported an error (HTTP 500)."));
    }

    void offersNoFileOfWhichTheHashIsUnknown()
    {
        install(CurseForge, {"torch-rain-0.3.jar"});
        // Unlike the file that only players may fetch, this one has a download address, but it has
        // no hashes. It is passed over and the installed file counts as up to date.
        m_server->on("/v1/mods/900103/files", Answer(R"({"data": [{"id": 90010399, "modId": 900103, "displayName": "",
            "fileName": "a.jar", "downloadUrl": "a", "fileDate": "2024", "releaseType": 1,
            "gameVersions": ["1.20.1"]}]})"));
        QCOMPARE(check(CurseForge, "1.20.1", {Fabric}), QStringList("= Torch Rain"));
    }

    void hashesFilesWithoutAFittingHash()
    {
        install(Modrinth, {"copper-lanterns-1.4.0+fabric.jar", "torch-rain-0.3.jar"});
        // Only the name of the format changes. That is enough for the stored hash not to be used,
        // so the task has to hash the files themselves.
        for (const Resource* mod : m_mods->allResources())
            changeRecord(mod->internalId(), [](Packwiz::V1::Mod& record) { record.hashFormat = "sha1"; });
        QFile::remove(m_folder->filePath("torch-rain-0.3.jar"));
        // One file is gone and cannot be hashed. That must not keep the other from getting its
        // update.
        QCOMPARE(check(Modrinth, "1.21.4", {Fabric}).size(), 1);
        QCOMPARE(m_reports, QStringList("Torch Rain: Failed to generate hash"));
    }

    void endsWhenItIsAborted_data()
    {
        // The rows stop the task at different steps: while it asks for files, for a changelog
        // after the files arrived, or for versions.
        QTest::addColumn<ResourceProvider>("provider");
        QTest::addColumn<QByteArray>("path");
        QTest::newRow("files") << CurseForge << QByteArray("/v1/mods/900102/files");
        QTest::newRow("changelogs") << CurseForge << QByteArray("/v1/mods/900102/files/90010205/changelog");
        QTest::newRow("versions") << Modrinth << QByteArray("/v2/version_files/update");
    }
    void endsWhenItIsAborted()
    {
        QFETCH(const ResourceProvider, provider);
        QFETCH(const QByteArray, path);
        install(provider, {"copper-lanterns-1.4.0+fabric.jar"});
        m_server->on(path, Answer::never());
        const auto task = createTask(provider, "1.21.4", {Fabric, Quilt});
        task->start();
        // Handles events until the request has reached the server, so that abort() comes while the
        // task waits for an answer.
        QTRY_COMPARE(m_server->hits(path), 1);
        const auto asked = m_server->requests().size();
        QVERIFY(task->canAbort() && task->abort());
        // Gives signals and requests that are still pending a chance to show up before the
        // comparisons.
        QCoreApplication::processEvents();
        QCOMPARE(m_reports, QStringList("aborted"));
        // No further question may follow, for example for Quilt after the one for Fabric.
        QCOMPARE(m_server->requests().size(), asked);
    }

    void outlivesTheList()
    {
        install(Modrinth, {"copper-lanterns-1.4.0+fabric.jar"});
        const auto task = createTask(Modrinth, "1.21.4", {Fabric});
        // The task was created with a pointer to this list, but holds its own pointers to the
        // resources. It must notice that the list is gone and succeed without offering the update
        // that this mod would otherwise get.
        m_mods.reset();
        runToEnd(*task);
        QVERIFY(task->wasSuccessful());
        QVERIFY(task->getUpdates().isEmpty());
    }
};

// Creates a QCoreApplication, which is enough for the event loop. Tests with pixmaps would need
// QTEST_MAIN.
QTEST_GUILESS_MAIN(tst_CheckUpdateTask)
#include "tst_CheckUpdateTask.moc"
