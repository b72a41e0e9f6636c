// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/PackModels.h"

#include "appearance/PixmapCache.h"
#include "kit/HttpServer.h"
#include "kit/MetadataTree.h"
#include "kit/ModPlatforms.h"
#include "kit/TestGame.h"
#include "resources/PackFolderModels.h"

#include <QTest>

using namespace ModPlatform;
using namespace ResourceDownload;

// Runs the models for resource, shader, data and texture packs against a local server, which
// provides both the platforms and the list of game versions. Before each test, init() starts a new
// server with a small metadata tree, and playWith() sets up a game that reads from it. The tests
// then build their models on that instance and pass them to find(), which searches, loads the
// versions of each hit and turns everything into sorted strings for comparison. A call to
// playWith() destroys the previous game, so no model built on it may still be in use.
class tst_PackModels : public QObject
{
    Q_OBJECT

    PixmapCache m_pictures;
    // New for each test, so that answers and requests of one test do not reach the next.
    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<TestGame> m_game;
    QUrl m_metadata;

    void playWith(const QString& game)
    {
        // Destroys the old game before a new one is made.
        cleanup();
        m_game = std::make_unique<TestGame>();
        m_game->set("MetaURLOverride", m_metadata.toString());
        ModPlatforms(*m_server).serve(m_game->services());
        m_game->add("net.minecraft", {{"version", game}});
    }

    static bool finishes(ResourceModel& model)
    {
        // With an empty term, the hits depend only on the kind of pack and the game.
        model.searchWithTerm({}, 1, false);
        return QTest::qWaitFor([&] { return !model.isSearching(); });
    }

    /// The names of the hits, each with its versions.
    static QStringList find(ResourceModel& model)
    {
        // A failure becomes an entry of its own, which then shows up in the comparison of the
        // caller.
        if (!finishes(model))
            return {"still searching"};
        QStringList found;
        for (int row = 0; row < model.rowCount(); ++row) {
            const IndexedPack::Ptr pack = model.packAt(model.index(row));
            model.loadEntry(model.index(row));
            if (!QTest::qWaitFor([&] { return pack->versionsLoaded; }))
                return {"no versions"};
            QStringList numbers;
            // Takes what follows the last hyphen, without the four characters of the suffix:
            // "soft-stones-1.0.zip" becomes "1.0".
            for (const IndexedVersion& version : pack->versions)
                numbers += version.fileName.section('-', -1).chopped(4);
            found += pack->slug + ' ' + numbers.join(' ');
        }
        found.sort();
        return found;
    }

private slots:
    void init()
    {
        m_server = std::make_unique<HttpServer>();
        MetadataTree metadata;
        // Both 1.6 and 1.6.1 are listed, so that a test can tell whether the versions asked for
        // end in the right place.
        for (const char* version : {"1.5.2", "1.6", "1.6.1", "1.20.1"})
            metadata.add("net.minecraft", version);
        m_metadata = metadata.serve(*m_server);
        playWith("1.5.2");
    }

    // Leaves the server alone, so the game is gone before init() replaces the server.
    void cleanup() { m_game.reset(); }

    void findsItsKind()
    {
        MinecraftInstance& game = m_game->instance();
        for (const ResourceProvider provider : {ResourceProvider::Modrinth, ResourceProvider::CurseForge}) {
            ResourcePackResourceModel resourcePacks(game, provider);
            // The list is sorted, so this checks only the last name. Other resource packs may come
            // before it.
            QCOMPARE(find(resourcePacks).last(), "soft-stones 1.2 1.1 1.0");
            ShaderPackResourceModel shaderPacks(game, provider);
            QCOMPARE(find(shaderPacks), QStringList({"golden-hour 2.1 2.0 1.8", "morning-mist 0.4"}));
            DataPackResourceModel dataPacks(game, provider);
            QCOMPARE(find(dataPacks), QStringList({"harder-nights 1.2 1.1 1.0", "longer-days 3"}));
        }
    }

    void findsOldPacksAndVersions()
    {
        const QStringList old{"chalk-board 1.1 1.0", "charcoal 1.0"};
        FlameTexturePackModel flame(m_game->instance(), ResourceProvider::CurseForge);
        QCOMPARE(find(flame), old);
        TexturePackResourceModel modrinth(m_game->instance(), ResourceProvider::Modrinth);
        QCOMPARE(find(modrinth), old);
        const QByteArray asked = m_server->lastRequest("/v2/search").target;
        // The %22 is an encoded quotation mark that ends the version. It tells 1.6 itself from the
        // beginning of 1.6.1, which must not be asked for.
        QVERIFY(asked.contains("versions:1.6%22") && !asked.contains("versions:1.6.1"));
    }

    /// The best version is selected, but all are offered.
    void proposesWhatFitsTheGame()
    {
        // Returns the line that find() makes for the named pack, followed by the file name of the
        // proposed version. An index out of range gives an empty name through value(), not a
        // crash.
        const auto propose = [](ResourceModel& model, ResourceFolderModel* folder, const QString& name) {
            model.setFolder(folder);
            QStringList proposed = find(model).filter(name);
            for (int row = 0; row < model.rowCount(); ++row) {
                const IndexedPack::Ptr pack = model.packAt(model.index(row));
                if (pack->slug == name)
                    proposed += pack->versions.value(model.indexOfProposedVersion(*pack)).fileName;
            }
            return proposed;
        };
        for (const ResourceProvider provider : {ResourceProvider::Modrinth, ResourceProvider::CurseForge}) {
            playWith("1.20.1");
            MinecraftInstance& game = m_game->instance();
            ResourcePackResourceModel resourcePacks(game, provider);
            // All three versions are listed, yet the proposal for 1.20.1 is the oldest.
            QCOMPARE(propose(resourcePacks, game.resourcePackList(), "soft-stones"),
                     QStringList({"soft-stones 1.2 1.1 1.0", "soft-stones-1.0.zip"}));
            ShaderPackResourceModel shaderPacks(game, provider);
            QCOMPARE(propose(shaderPacks, game.shaderPackList(), "golden-hour"),
                     QStringList({"golden-hour 2.1 2.0 1.8", "golden-hour-2.1.zip"}));
            DataPackResourceModel dataPacks(game, provider);
            DataPackFolderModel folder(m_game->path("datapacks"), &game, true, true);
            QCOMPARE(propose(dataPacks, &folder, "harder-nights"),
                     QStringList({"harder-nights 1.2 1.1 1.0", "harder-nights-1.0.zip"}));
        }
        // This game version is not in the metadata tree from init().
        playWith("1.4.7");
        MinecraftInstance& game = m_game->instance();
        TexturePackResourceModel modrinth(game, ResourceProvider::Modrinth);
        FlameTexturePackModel flame(game, ResourceProvider::CurseForge);
        // The two models are of different classes, so the list needs the common base class spelled
        // out.
        for (ResourceModel* texturePacks : std::initializer_list<ResourceModel*>{&modrinth, &flame})
            QCOMPARE(propose(*texturePacks, game.texturePackList(), "chalk-board"),
                     QStringList({"chalk-board 1.1 1.0", "chalk-board-1.1.zip"}));
    }

    /// Without the list of versions, all packs are found. The model may be destroyed while it waits for the list.
    void waitsForTheVersions()
    {
        const QByteArray list = "/meta/net.minecraft/index.json";
        m_server->on(list, Answer(500));
        auto model = std::make_unique<TexturePackResourceModel>(m_game->instance(), ResourceProvider::Modrinth);
        // The list of versions fails with a 500. The search then ends with a pack that is not
        // among the old ones, which shows that it was not limited.
        QCOMPARE(find(*model).last(), "soft-stones 1.2 1.1 1.0");

        m_server->forget(list);
        // When the request for the list arrives, the model is destroyed while it still waits, and
        // only then is the answer let go.
        m_server->holdBack(list, [&] {
            model.reset();
            m_server->release();
        });
        model->searchWithTerm("old", 1, false);
        // The pointer becomes null only if the list was in fact requested, so this also proves
        // that the callback ran.
        QTRY_VERIFY(!model);
    }
};

QTEST_MAIN(tst_PackModels)
#include "tst_PackModels.moc"
