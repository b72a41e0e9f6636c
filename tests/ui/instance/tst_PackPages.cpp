// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/PackPages.h"

#include "core/FileSystem.h"
#include "kit/FileListing.h"
#include "kit/TestGame.h"
#include "kit/TestPack.h"
#include "resources/PackFolderModels.h"
#include "ui/common/ModListView.h"
#include "ui/common/PageContainer.h"
#include "ui/settings/GenericPageProvider.h"

#include <QJsonArray>
#include <QLabel>
#include <QTest>

// Puts the pages for shader packs, resource packs, shared data packs and texture packs into one
// container and checks which of them are offered for a game, and what they show. Whether a page is
// offered depends on the traits of the game's components and on its settings, and is asked anew
// each time, so tests change the game while the container is open. The details of a pack are
// checked on single pages without a container. Lists of packs load in the background, so the tests
// wait for rows and titles.
class tst_PackPages : public QObject
{
    Q_OBJECT

    std::unique_ptr<TestGame> m_game;
    std::unique_ptr<PageContainer> m_window;

    MinecraftInstance& game() const { return m_game->instance(); }

    // The provider lives only until the end of this method; the container takes its pages from it
    // while it is constructed. The order of the creators is the order of the ids in listed().
    void open()
    {
        GenericPageProvider pages("");
        pages.addPageCreator([this] { return new ShaderPackPage(&game(), game().shaderPackList()); });
        pages.addPageCreator([this] { return new ResourcePackPage(&game(), game().resourcePackList()); });
        pages.addPageCreator([this] { return new GlobalDataPackPage(&game()); });
        pages.addPageCreator([this] { return new TexturePackPage(&game(), game().texturePackList()); });
        m_window = std::make_unique<PageContainer>(&pages, "");
        m_window->show();
    }

    QString listed() const
    {
        QStringList ids;
        // The container also holds the pages that are not displayed at the moment. Asking each one
        // here makes listed() follow a change of the game without a refresh.
        for (const BasePage* page : m_window->getPages()) {
            if (page->shouldDisplay())
                ids.append(page->id());
        }
        return ids.join(' ');
    }

    /// Opens a page with one pack, and returns the details that the page shows.
    static QStringList detailsOn(ExternalResourcesPage&& page)
    {
        page.show();
        page.opened();
        auto* list = page.findChild<ModListView*>();
        // This helper returns a value, so it cannot use the checks of QTest, which leave a method
        // without one. A missing pack is returned as text and fails the caller's comparison.
        if (!QTest::qWaitFor([&] { return list->model()->rowCount() == 1; }))
            return {"not listed"};
        list->setCurrentIndex(list->model()->index(0, 1));
        // Collects the visible labels without their markup, so a pack without a description gives
        // only its name. The wait below may run out; the caller's comparison then shows what was
        // missing.
        const auto lines = [&page] {
            QStringList lines;
            for (const char* name : {"nameLabel", "descriptionLabel"}) {
                if (const auto* label = page.findChild<QLabel*>(name); label->isVisible())
                    lines.append(label->text().remove(QRegularExpression("<[^>]*>")));
            }
            return lines;
        };
        (void)QTest::qWaitFor([&] { return !lines().isEmpty() && !lines().last().isEmpty(); });
        page.closed();
        return lines();
    }

private slots:
    void init() { m_game = std::make_unique<TestGame>(); }
    void cleanup()
    {
        // The pages use the game and its lists, so they go before it.
        m_window.reset();
        m_game.reset();
    }

    void fitTheVersionOfTheGame_data()
    {
        QTest::addColumn<QString>("trait");
        QTest::addColumn<QString>("pages");
        // The trait "other" stands for a game that needs nothing special. "texturepacks" swaps the
        // resource packs for texture packs, and "no-texturepacks" takes away both.
        QTest::newRow("new") << "other"
                             << "shaderpacks resourcepacks";
        QTest::newRow("old") << "texturepacks"
                             << "shaderpacks texturepacks";
        QTest::newRow("oldest") << "no-texturepacks"
                                << "shaderpacks";
    }
    void fitTheVersionOfTheGame()
    {
        QFETCH(const QString, trait);
        // Opened before the component is added, so the rows also prove that an open container
        // adapts itself.
        open();
        QCOMPARE(listed(), "shaderpacks resourcepacks");
        m_game->add("net.minecraft", {{"+traits", QJsonArray{trait}}});
        QTEST(listed(), "pages");
    }

    void showDetails()
    {
        const QByteArray metadata = R"({"pack":{"pack_format":1,"description":"About it"}})";
        // Folders and a zip are both packs, and the name appears without ".zip". Texture packs
        // keep their description in pack.txt.
        makePack(game().resourcePacksDir() + "/red", {{"pack.mcmeta", metadata}});
        makePack(game().gameRoot() + "/datapacks/blue", {{"pack.mcmeta", metadata}, {"data/", {}}});
        makePack(game().texturePackList()->dir().filePath("old.zip"), {{"pack.txt", "Once"}});
        makePack(game().shaderPacksDir() + "/light", {{"shaders/", {}}});
        // Has to be set before the list of data packs is requested below.
        game().settings()->set("GlobalDataPacksEnabled", true);
        QCOMPARE(detailsOn(ResourcePackPage(&game(), game().resourcePackList())), QStringList({"red", "About it"}));
        QCOMPARE(detailsOn(DataPackPage(&game(), game().dataPackList())), QStringList({"blue", "About it"}));
        QCOMPARE(detailsOn(TexturePackPage(&game(), game().texturePackList())), QStringList({"old", "Once"}));
        QCOMPARE(detailsOn(ShaderPackPage(&game(), game().shaderPackList())), QStringList({"light"}));
    }

    /// For each folder, the instance creates a new list and deletes the old one.
    void showTheSharedDataPacks()
    {
        // Two packs in the first folder and one in the other, so the number in the title tells
        // which folder is shown.
        for (const char* pack : {"datapacks/a", "datapacks/b", "other/c"})
            makePack(game().gameRoot() + '/' + pack, {{"pack.mcmeta", R"({"pack":{"pack_format":1}})"}});
        open();
        const auto title = [this] { return m_window->findChild<QLabel*>()->text(); };
        // Found although the page is not offered yet. The pointer goes to the outer page, which
        // stays while the page inside it comes and goes with the list.
        const QPointer page = dynamic_cast<QWidget*>(m_window->getPage("datapacks"));
        QCOMPARE(listed(), "shaderpacks resourcepacks");
        game().settings()->set("GlobalDataPacksEnabled", true);
        QCOMPARE(listed(), "shaderpacks resourcepacks datapacks");
        QVERIFY(m_window->selectPage("datapacks"));
        QTRY_COMPARE(title(), "Data Packs (2 installed)");
        game().settings()->set("GlobalDataPacksPath", "other");
        QTRY_COMPARE(title(), "Data Packs (1 installed)");
        // The page of the former folder must be gone, because its list has been deleted.
        QCOMPARE(page->findChildren<DataPackPage*>().size(), 1);
        game().settings()->set("GlobalDataPacksEnabled", false);
        // The selected page is no longer offered, so the container falls back to the first one.
        QCOMPARE(m_window->selectedPage()->id(), "shaderpacks");
        QCOMPARE(page->findChildren<DataPackPage*>().size(), 0);

        // Each launch reads this file again, without emitting a signal.
        FS::write("instances/test/instance.cfg", "[General]\nGlobalDataPacksEnabled=true\n");
        QVERIFY(game().reloadSettings());
        // Nothing has told the container about the new setting, so it has to be refreshed before
        // the page can be selected.
        m_window->refreshContainer();
        QVERIFY(m_window->selectPage("datapacks"));
        QTRY_COMPARE(title(), "Data Packs (1 installed)");
    }
};

QTEST_MAIN(tst_PackPages)
#include "tst_PackPages.moc"
