// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ModModel.h"

#include "appearance/PixmapCache.h"
#include "core/FileSystem.h"
#include "kit/HttpServer.h"
#include "kit/ModPlatforms.h"
#include "kit/Settle.h"
#include "kit/TestGame.h"
#include "kit/WriteRecord.h"
#include "resources/ModFolderModel.h"

#include <QJsonArray>
#include <QTest>

using namespace ModPlatform;
using namespace ResourceDownload;

// Runs a ModModel on a temporary game instance, with a local server answering in place of the mod
// platforms. A test first calls makeModel(), which builds the game, the model and an empty filter.
// Then find() or load() sends a search through the model and waits until the answer has arrived,
// while install() puts a file and its record into the mod folder. The tests keep hold of the
// filter that the model uses, so a change to it counts from the next search or check on. Declaring
// the metatype lets the data functions pass filters as columns.
Q_DECLARE_METATYPE(SearchFilter)

class tst_ModModel : public QObject
{
    Q_OBJECT

    PixmapCache m_pictures;
    HttpServer m_server;
    // Must stay below m_server, because members are initialised in the order of their declaration
    // and this one is built from the server.
    const ModPlatforms m_platforms{m_server};
    std::unique_ptr<TestGame> m_game;
    // One object for all models. The tests assign to its contents instead of replacing it, so an
    // attached model sees each change.
    const std::shared_ptr<SearchFilter> m_filter = std::make_shared<SearchFilter>();
    // Declared after m_game, so that it is destroyed before the instance it was built on.
    std::unique_ptr<ModModel> m_model;

    // Replaces the game and the model and sets the filter back to its defaults. An empty loader
    // name gives an instance with the game alone.
    void makeModel(const QString& loader, const QString& game = "1.20.1",
                   ResourceProvider provider = ResourceProvider::Modrinth)
    {
        // The old model has to go before the assignment below destroys the game it was built on.
        cleanup();
        m_game = std::make_unique<TestGame>();
        m_platforms.serve(m_game->services());
        m_game->add("net.minecraft", {{"version", game}});
        if (!loader.isEmpty())
            m_game->add(loader);
        *m_filter = {};
        m_model = std::make_unique<ModModel>(m_game->instance(), provider);
        m_model->setFolder(m_game->instance().loaderModList());
        m_model->attachFilter(m_filter);
    }

    /// The slugs of all hits, in order.
    QString find(const QString& term)
    {
        m_model->searchWithTerm(term, 1, true);
        // If the search does not end in time, the text returned here matches no expected result
        // and shows up in the failed comparison.
        if (!QTest::qWaitFor([this] { return !m_model->isSearching(); }))
            return "still searching";
        QStringList slugs;
        for (int row = 0; row < m_model->rowCount(); ++row)
            slugs += m_model->packAt(m_model->index(row))->slug;
        // Sorting makes the expected strings independent of the order in which the hits arrive.
        slugs.sort();
        return slugs.join(' ');
    }

    /// The first hit, with its versions loaded.
    IndexedPack::Ptr load(const QString& term)
    {
        // The result is not needed here, only the wait: before the search has ended there is no
        // row to load.
        find(term);
        const IndexedPack::Ptr pack = m_model->packAt(m_model->index(0));
        m_model->loadEntry(m_model->index(0));
        // Gives null without a hit as well as when the versions do not arrive in time, so callers
        // can check for both at once.
        return pack && QTest::qWaitFor([&pack] { return pack->versionsLoaded; }) ? pack : nullptr;
    }

    // Writes the file first and its record second, then lets the folder model settle, so that
    // callers can ask about the installed pack right away.
    void install(const IndexedPack& pack, const IndexedVersion& version)
    {
        ModFolderModel* mods = m_game->instance().loaderModList();
        FS::write(mods->dir().filePath(version.fileName), m_platforms.files()[version.fileName]);
        writeRecord(mods->indexDir(), Packwiz::V1::createModFormat(pack, version));
        settle(*mods);
    }

private slots:
    // Qt Test calls this slot after each test and each data row, and makeModel() calls it too. The
    // model is reset before the game that it refers to.
    void cleanup()
    {
        m_model.reset();
        m_game.reset();
    }

    void findsWhatTheFilterAsksFor()
    {
        makeModel("net.fabricmc.fabric-loader");
        QCOMPARE(find("mining"), "");
        QCOMPARE(find("lantern"), "copper-lanterns lantern-lib");
        m_filter->categoryIds = {"library"};
        QCOMPARE(find("lantern"), "lantern-lib");
        // The category from above still applies. The library has it but is not for 1.7.10, so the
        // two conditions together leave no hit.
        m_filter->gameVersions = {Version("1.7.10")};
        QCOMPARE(find("lantern"), "");
        *m_filter = {.loaders = Forge};
        // Assigning a whole filter has dropped the category and the game version. Forge is now
        // asked for although the instance has Fabric.
        QCOMPARE(find("lantern"), "copper-lanterns lantern-lib");
        QCOMPARE(find("torch"), "");

        // Without a loader in the instance and with the filter reset, the search that found
        // nothing for Forge has a hit.
        makeModel({});
        QCOMPARE(find("torch"), "torch-rain");
    }

    void knowsWhatIsInstalled()
    {
        makeModel("net.fabricmc.fabric-loader");
        QCOMPARE(find("lantern"), "copper-lanterns lantern-lib");
        const QModelIndex row = m_model->index(0);
        const IndexedPack::Ptr pack = m_model->packAt(row);
        m_model->loadEntry(row);
        QTRY_VERIFY(pack->versionsLoaded);
        QVERIFY(!m_model->isPackInstalled(*pack) && m_model->getInstalledPackVersion(*pack).isNull());

        install(*pack, pack->versions[1]);
        // This index is from before the installation. The role has to be answered from the current
        // state of the folder, without another search.
        QCOMPARE(row.data(InstalledRole), true);
        QCOMPARE(m_model->getInstalledPackVersion(*pack), pack->versions[1].fileId);
        // Only the provider differs in this copy, which shows that an equal project on the other
        // platform does not count as installed.
        IndexedPack other = *pack;
        other.provider = ResourceProvider::CurseForge;
        QVERIFY(!m_model->isPackInstalled(other));

        m_filter->hideInstalled = true;
        const QString installed = pack->slug;
        // Either of the two packs may have been in the first row. If it was lantern-lib that got
        // installed, only copper-lanterns may remain, and the other way round.
        QCOMPARE(find("lantern"), installed == "lantern-lib" ? "copper-lanterns" : "lantern-lib");

        // As after a failed download, the metadata is there without its file.
        ModFolderModel* mods = m_game->instance().loaderModList();
        QVERIFY(QFile::remove(mods->dir().filePath(pack->versions[1].fileName)));
        settle(*mods);
        // The record alone still makes an entry in the folder, but that entry neither counts as an
        // installed pack nor appears among the loaded mods.
        QCOMPARE(mods->size(), 1);
        QVERIFY(!m_model->isPackInstalled(*pack));
        QVERIFY(mods->loadedMods().isEmpty());
    }

    // Each row is one filter, held against the version that the test builds: a beta for Fabric,
    // for 1.20.1 and 1.21.4, on the client side. Apart from the empty filter, the rows come in
    // pairs of a value that fits and one that does not.
    void offersVersionsThatFit_data()
    {
        QTest::addColumn<SearchFilter>("filter");
        QTest::addColumn<bool>("fits");

        QTest::newRow("no filter") << SearchFilter() << true;
        // One loader in common is enough.
        QTest::newRow("loader") << SearchFilter{.loaders = Forge | Fabric} << true;
        QTest::newRow("other loader") << SearchFilter{.loaders = Forge} << false;
        QTest::newRow("release type") << SearchFilter{.releaseTypes = {IndexedVersionType::Beta}} << true;
        QTest::newRow("other type") << SearchFilter{.releaseTypes = {IndexedVersionType::Release}} << false;
        QTest::newRow("game") << SearchFilter{.gameVersions = {Version("1.20.1")}} << true;
        // Game versions are compared as a whole, so 1.20 must not match 1.20.1.
        QTest::newRow("other game") << SearchFilter{.gameVersions = {Version("1.20")}} << false;
        QTest::newRow("side") << SearchFilter{.side = Side::Both} << true;
        QTest::newRow("other side") << SearchFilter{.side = Side::Server} << false;
    }
    void offersVersionsThatFit()
    {
        QFETCH(const SearchFilter, filter);
        // Has to come before the filter is assigned, because makeModel() resets it.
        makeModel("net.fabricmc.fabric-loader");
        *m_filter = filter;
        IndexedVersion version;
        version.loaders = Fabric;
        version.versionType = IndexedVersionType::Beta;
        version.gameVersions = QStringList{"1.20.1", "1.21.4"};
        version.side = Side::Client;
        QTEST(m_model->checkVersionFilters(version), "fits");
    }

    /// Tests with Copper Lanterns, whose last version is a beta for Fabric only.
    void proposesWhatFits_data()
    {
        // The last two columns hold the part of a file name that numberOf() cuts out. If
        // "installed" is empty, the test installs nothing.
        QTest::addColumn<QString>("loader");
        QTest::addColumn<QString>("game");
        QTest::addColumn<SearchFilter>("filter");
        QTest::addColumn<QString>("installed");
        QTest::addColumn<QString>("proposed");
        const QString fabric = "net.fabricmc.fabric-loader";
        const QString quilt = "org.quiltmc.quilt-loader";
        const QList all{Version("1.20.1"), Version("1.21.4")};
        QTest::newRow("newest") << fabric << "1.21.4" << SearchFilter() << ""
                                << "2.1.0-beta.1+fabric";
        QTest::newRow("for its game") << fabric << "1.20.1" << SearchFilter() << ""
                                      << "1.4.0+fabric";
        // The beta is for Fabric only, so Quilt gets the version before it.
        QTest::newRow("for its own loader") << quilt << "1.21.4" << SearchFilter() << ""
                                            << "2.0.0+fabric";
        // Unlike in the row above, the beta is installed already and is kept, instead of going
        // back to 2.0.0.
        QTest::newRow("no step back") << quilt << "1.21.4" << SearchFilter() << "2.1.0-beta.1+fabric"
                                      << "2.1.0-beta.1+fabric";
        // Here a step back is right, since the installed 2.0.0 does not fit 1.20.1.
        QTest::newRow("after a change of the game") << fabric << "1.20.1" << SearchFilter() << "2.0.0+fabric"
                                                    << "1.4.0+fabric";
        // A game version in the filter takes precedence over that of the instance, and the next
        // row shows the same for the loader.
        QTest::newRow("for another game")
            << fabric << "1.20.1" << SearchFilter{.gameVersions = {Version("1.21.4")}} << ""
            << "2.1.0-beta.1+fabric";
        QTest::newRow("for another loader") << fabric << "1.20.1" << SearchFilter{.loaders = Forge} << ""
                                            << "1.4.0+forge";
        // If the filter allows several loaders or games, the instance's own decides among them.
        QTest::newRow("its own of several loaders")
            << fabric << "1.20.1" << SearchFilter{.loaders = Forge | Fabric} << ""
            << "1.4.0+fabric";
        QTest::newRow("its own of several games") << fabric << "1.20.1" << SearchFilter{.gameVersions = all} << ""
                                                  << "1.4.0+fabric";
        QTest::newRow("of a type") << fabric << "1.21.4" << SearchFilter{.releaseTypes = {IndexedVersionType::Release}}
                                   << ""
                                   << "2.0.0+fabric";
        // If no version is for the game, the newest is proposed, unless one is installed, which
        // then stays.
        QTest::newRow("none for the game") << fabric << "25w02a" << SearchFilter() << ""
                                           << "2.1.0-beta.1+fabric";
        QTest::newRow("none for the game, installed") << fabric << "25w02a" << SearchFilter() << "1.4.0+fabric"
                                                      << "1.4.0+fabric";
    }
    void proposesWhatFits()
    {
        QFETCH(QString, loader);
        QFETCH(QString, game);
        QFETCH(SearchFilter, filter);
        QFETCH(QString, installed);
        for (const ResourceProvider provider : {ResourceProvider::Modrinth, ResourceProvider::CurseForge}) {
            makeModel(loader, game, provider);
            // Cuts off the name in front and the four characters of the suffix:
            // "copper-lanterns-1.4.0+fabric.jar" becomes "1.4.0+fabric".
            const auto numberOf = [](const IndexedVersion& version) {
                return version.fileName.mid(QString("copper-lanterns-").size()).chopped(4);
            };
            if (!installed.isEmpty()) {
                const IndexedPack::Ptr pack = load("copper");
                QVERIFY(pack);
                for (const IndexedVersion& version : std::as_const(pack->versions)) {
                    if (numberOf(version) == installed)
                        install(*pack, version);
                }
            }
            *m_filter = filter;
            // Searches again, because the filter and perhaps the installed file have changed since
            // the first load.
            const IndexedPack::Ptr pack = load("copper");
            QVERIFY(pack);
            const int index = m_model->indexOfProposedVersion(*pack);
            QVERIFY(index >= 0);
            QTEST(numberOf(pack->versions[index]), "proposed");
        }
    }

    /// The installed file is newer than all files that the platform still has.
    void proposesWhatCanBeHad()
    {
        makeModel("net.fabricmc.fabric-loader", "1.21.4", ResourceProvider::CurseForge);
        const IndexedPack::Ptr pack = load("copper");
        // A copy of the first version with another file ID and hash, so that it is none of the
        // files on offer.
        IndexedVersion gone = pack->versions.first();
        gone.fileId = 90010299;
        gone.hash = "gone";
        install(*pack, gone);
        QCOMPARE(m_model->indexOfProposedVersion(*pack), 0);
    }

    /// If other files are marked for several loaders, a file without a loader could be for any of them.
    void proposesNoFileWithoutALoaderBeforeOneForIt()
    {
        makeModel("net.fabricmc.fabric-loader", "1.20.1", ResourceProvider::CurseForge);
        QJsonArray files;
        // The size grows with each round, so the files get the IDs 3, 2, 1 and the years 2023,
        // 2022, 2021. "Client" is thus the newest file, but its tag names no loader, and "Fabric"
        // has to win although it is older.
        for (const QString loader : {"Client", "Fabric", "Forge"}) {
            files.append(QJsonObject{{"id", 3 - files.size()},
                                     {"modId", 900103},
                                     {"fileDate", QString::number(2023 - files.size())},
                                     {"displayName", ""},
                                     {"fileName", loader},
                                     {"downloadUrl", "a"},
                                     {"releaseType", 1},
                                     {"gameVersions", QJsonArray{"1.20.1", loader}}});
        }
        m_server.on("/v1/mods/900103/files", Answer(QJsonDocument(QJsonObject{{"data", files}}).toJson()));
        const IndexedPack::Ptr pack = load("torch");
        // Comes before the comparison, because a failing QCOMPARE leaves the test at once and the
        // server is shared with the other tests.
        m_server.forget("/v1/mods/900103/files");
        QCOMPARE(pack->versions[m_model->indexOfProposedVersion(*pack)].fileName, "Fabric");
    }

    /// A version on Modrinth may have several files, for example in two colours.
    void keepsToTheInstalledVariant()
    {
        makeModel("net.fabricmc.fabric-loader");
        const IndexedPack::Ptr pack = load("torch");
        install(*pack, pack->versions.first());
        // The new version lists red.jar first and as its primary file. Only the file installed
        // above can tip the choice towards the other one.
        m_server.on("/v2/project/TorchRai/version", Answer(R"([{"project_id": "TorchRai", "id": "next",
            "date_published": "2030", "game_versions": ["1.20.1"], "loaders": ["fabric"], "name": "Next",
            "version_number": "0.4", "version_type": "release", "files": [
                {"filename": "red.jar", "url": "red", "primary": true, "hashes": {}},
                {"filename": "torch-rain-0.4.jar", "url": "blue", "primary": false, "hashes": {}}]}])"));
        QCOMPARE(load("torch")->versions.first().fileName, "torch-rain-0.4.jar");
        m_server.forget("/v2/project/TorchRai/version");
    }

    /// The dialog for a single file has no filters, so on a snapshot it would offer nothing.
    void offersAllVersionsOfOneFile()
    {
        makeModel("net.minecraftforge", "25w02a");
        m_filter->gameVersions = {Version("25w02a")};
        // Lists the version numbers on offer, with "no " in front of those that the filter
        // refuses. One comparison thus checks both what is loaded and what passes. Without a pack
        // the list is empty.
        const auto offered = [this] {
            const IndexedPack::Ptr pack = load("#CoppLant");
            QStringList numbers;
            for (const IndexedVersion& version : pack ? pack->versions : QList<IndexedVersion>())
                numbers += (m_model->checkVersionFilters(version) ? "" : "no ") + version.versionNumber;
            return numbers;
        };
        QCOMPARE(offered(), QStringList());
        Packwiz::V1::Mod record;
        record.fileId = "CoppLa10";
        // From here on all versions are offered and pass the filter, although the filter itself is
        // unchanged.
        m_model->setVersionToChange(record);
        QCOMPARE(offered(),
                 QStringList({"2.1.0-beta.1+fabric", "2.0.0+fabric", "2.0.0+neoforge", "1.4.0+fabric", "1.4.0+forge"}));
        const IndexedPack::Ptr pack = m_model->packAt(m_model->index(0));
        // Nothing is in the mod folder, so this ID can only come from the record set above.
        QCOMPARE(m_model->getInstalledPackVersion(*pack), "CoppLa10");
        // Index 4 is 1.4.0+forge in the list above, the only one named for the loader of this
        // instance.
        QCOMPARE(m_model->indexOfProposedVersion(*pack), 4);
        QCOMPARE(load("#LanternL")->versions.first().fileName, "lantern-lib-forge-2.1.0.jar");
    }

    void offersVersionsForTheInstance()
    {
        makeModel("net.fabricmc.fabric-loader");
        IndexedVersion version;
        // A version that names no loader is not refused.
        QVERIFY(m_model->checkVersionFilters(version));
        version.loaders = Forge;
        QVERIFY(!m_model->checkVersionFilters(version));
        // The Forge version that was refused with Fabric passes once the instance has no loader.
        makeModel({});
        QVERIFY(m_model->checkVersionFilters(version));
    }
};

// The class is declared in a source file, so the moc output has to be included after it.
QTEST_MAIN(tst_ModModel)
#include "tst_ModModel.moc"
