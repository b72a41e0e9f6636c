// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ModModel.h"

#include "appearance/PixmapCache.h"
#include "core/FileSystem.h"
#include "kit/HttpServer.h"
#include "kit/ModPlatforms.h"
#include "kit/Settle.h"
#include "kit/TestGame.h"
#include "resources/ModFolderModel.h"

#include <QTest>

using namespace ModPlatform;
using namespace ResourceDownload;

Q_DECLARE_METATYPE(SearchFilter)

class tst_ModModel : public QObject
{
    Q_OBJECT

    PixmapCache m_pictures;
    HttpServer m_server;
    const ModPlatforms m_platforms{m_server};
    std::unique_ptr<TestGame> m_game;
    const std::shared_ptr<SearchFilter> m_filter = std::make_shared<SearchFilter>();
    std::unique_ptr<ModModel> m_model;

    void makeModel(const QString& loader)
    {
        cleanup();
        m_game = std::make_unique<TestGame>();
        m_platforms.serve(m_game->services());
        m_game->add("net.minecraft");
        if (!loader.isEmpty())
            m_game->add(loader);
        *m_filter = {};
        m_model = std::make_unique<ModModel>(m_game->instance(), ResourceProvider::Modrinth);
        m_model->attachFilter(m_filter);
    }

    /// The slugs of all that is found, in order.
    QString find(const QString& term)
    {
        m_model->searchWithTerm(term, 1, true);
        if (!QTest::qWaitFor([this] { return !m_model->isSearching(); }))
            return "still searching";
        QStringList slugs;
        for (int row = 0; row < m_model->rowCount(); ++row)
            slugs += m_model->packAt(m_model->index(row))->slug;
        slugs.sort();
        return slugs.join(' ');
    }

    void install(const IndexedPack& pack, const IndexedVersion& version)
    {
        ModFolderModel* mods = m_game->instance().loaderModList();
        FS::write(mods->dir().filePath(version.fileName), m_platforms.files()[version.fileName]);
        QVERIFY(Packwiz::V1::updateModIndex(mods->indexDir(), Packwiz::V1::createModFormat(pack, version)));
        settle(*mods);
    }

private slots:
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
        m_filter->gameVersions = {Version("1.7.10")};
        QCOMPARE(find("lantern"), "");
        *m_filter = {.loaders = Forge};
        QCOMPARE(find("lantern"), "copper-lanterns lantern-lib");
        QCOMPARE(find("torch"), "");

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
        QCOMPARE(row.data(InstalledRole), true);
        QCOMPARE(m_model->getInstalledPackVersion(*pack), pack->versions[1].fileId);
        IndexedPack other = *pack;
        other.provider = ResourceProvider::CurseForge;
        QVERIFY(!m_model->isPackInstalled(other));

        m_filter->hideInstalled = true;
        const QString installed = pack->slug;
        QCOMPARE(find("lantern"), installed == "lantern-lib" ? "copper-lanterns" : "lantern-lib");
    }

    void offersVersionsThatFit_data()
    {
        QTest::addColumn<SearchFilter>("filter");
        QTest::addColumn<bool>("fits");

        QTest::newRow("no filter") << SearchFilter() << true;
        QTest::newRow("loader") << SearchFilter{.loaders = Forge | Fabric} << true;
        QTest::newRow("other loader") << SearchFilter{.loaders = Forge} << false;
        QTest::newRow("release type") << SearchFilter{.releaseTypes = {IndexedVersionType::Beta}} << true;
        QTest::newRow("other type") << SearchFilter{.releaseTypes = {IndexedVersionType::Release}} << false;
        QTest::newRow("game") << SearchFilter{.gameVersions = {Version("1.20.1")}} << true;
        QTest::newRow("other game") << SearchFilter{.gameVersions = {Version("1.20")}} << false;
        QTest::newRow("side") << SearchFilter{.side = Side::Both} << true;
        QTest::newRow("other side") << SearchFilter{.side = Side::Server} << false;
    }
    void offersVersionsThatFit()
    {
        QFETCH(const SearchFilter, filter);
        makeModel("net.fabricmc.fabric-loader");
        *m_filter = filter;
        IndexedVersion version;
        version.loaders = Fabric;
        version.versionType = IndexedVersionType::Beta;
        version.gameVersions = QStringList{"1.20.1", "1.21.4"};
        version.side = Side::Client;
        QTEST(m_model->checkVersionFilters(version), "fits");
    }

    void offersVersionsForTheInstance()
    {
        makeModel("net.fabricmc.fabric-loader");
        IndexedVersion version;
        QVERIFY(m_model->checkVersionFilters(version));
        version.loaders = Forge;
        QVERIFY(!m_model->checkVersionFilters(version));
        makeModel({});
        QVERIFY(m_model->checkVersionFilters(version));
    }
};

QTEST_MAIN(tst_ModModel)
#include "tst_ModModel.moc"
