// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/InstallLoaderDialog.h"

#include "core/FileSystem.h"
#include "kit/HttpServer.h"
#include "kit/MarkingTranslator.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/MetadataTree.h"
#include "kit/TestGame.h"
#include "kit/Widgets.h"
#include "ui/common/BasePage.h"
#include "ui/common/PageContainer.h"
#include "ui/common/VersionSelectWidget.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QTest>

namespace {

// The tests run the dialog for installing mod loaders against a local HTTP server and check what
// it offers and what it changes in the components of a game. A test first adds components to
// m_game and then calls open(), which serves a small tree of versions, directs the game to it and
// shows the dialog. Versions are loaded in the background, so tests wait for canInstall() before
// they accept. Message boxes are answered by m_player, which has to be told beforehand what to
// expect.
const QString forge = "net.minecraftforge";
const QString fabric = "net.fabricmc.fabric-loader";

} // namespace

class tst_InstallLoaderDialog : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_game = std::make_unique<TestGame>();
        m_server = std::make_unique<HttpServer>();
        m_player = std::make_unique<MessageBoxAnswerer>();
    }
    void cleanup()
    {
        // The dialog works on the components that m_game owns, so it must go first. The server is
        // replaced only by the next init() and thus outlives the game that uses it.
        m_dialog.reset();
        m_player.reset();
        m_game.reset();
    }

    void offersWhatGoesWithTheGame_data()
    {
        QTest::addColumn<QString>("game");
        QTest::addColumn<QString>("loader");
        QTest::addColumn<QStringList>("versions");
        // Version 3 requires 1.12.2 and version 1 requires nothing, while version 2 requires 1.14
        // and is left out. Higher versions come first.
        QTest::newRow("Forge for this game or any") << "1.12.2" << forge << QStringList{"3", "1"};
        QTest::newRow("Fabric") << "1.14" << fabric << QStringList{"0.2", "0.1"};
        // The server offers the same two versions as in the row above, and they require only
        // "intermediary". It is the version of the game that rules them out.
        QTest::newRow("Fabric for an old game") << "1.12.2" << fabric << QStringList();
    }
    void offersWhatGoesWithTheGame()
    {
        QFETCH(QString, game);
        QFETCH(QString, loader);
        QFETCH(QStringList, versions);
        m_game->add("net.minecraft", {{"version", game}});
        open(loader);
        // Until loading ends the list is empty, so the row that expects no versions would pass too
        // early.
        QTRY_VERIFY(!shown().isLoading());
        QCOMPARE(rowsOf(*shown().view()->model()), versions);
        QCOMPARE(canInstall(), !versions.isEmpty());
        if (versions.isEmpty())
            QCOMPARE(shown().view()->currentEmptyString(), "No versions are currently available for Minecraft " + game);
    }

    void loadsWhatIsLookedAt()
    {
        m_game->add("net.minecraft", {{"version", "1.14"}});
        m_game->add(fabric, {{"version", "0.1"}});
        open();
        const MarkingTranslator language("InstallLoaderDialog");
        QStringList loaders;
        for (const BasePage* page : m_dialog->findChild<PageContainer*>()->getPages())
            loaders += page->displayName();
        // The marks show that the names went through the translator, although it was installed
        // after the dialog was built: names are translated when they are requested.
        QCOMPARE(loaders, QStringList({"~NeoForge", "~Forge", "~Fabric", "~Quilt", "~LiteLoader"}));
        QCOMPARE(page()->id(), "net.neoforged");
        // The answer must be ready before the next line runs the event loop, where the failed
        // download brings up the message.
        m_player->expect("Error", QMessageBox::Ok); // the service has no versions of this loader
        QTRY_COMPARE(m_player->texts().size(), 1);
        QVERIFY(!canInstall());
        // Only the page in view loads its versions; the one for Fabric waits until it is selected.
        QCOMPARE(m_server->hits("/meta/net.fabricmc.fabric-loader/index.json"), 0);

        m_dialog->findChild<PageContainer*>()->selectPage(fabric);
        QTRY_VERIFY(canInstall());
        QCOMPARE(shown().selectedVersion()->descriptor(), "0.1"); // the installed version
        findButton(*m_dialog, "Refresh")->click();
        // One request came from selecting the page, the other from the button.
        QTRY_COMPARE(m_server->hits("/meta/net.fabricmc.fabric-loader/index.json"), 2);
    }

    void installs()
    {
        m_game->add("net.minecraft", {{"version", "1.14"}});
        open(fabric);
        QTRY_VERIFY(canInstall());
        m_dialog->reject();
        QVERIFY(!components().getComponent(fabric));

        open(fabric);
        QTRY_VERIFY(canInstall());
        // The index is invalid, so the dialog must install the version that is selected. Without
        // an installed loader that is the highest, 0.2.
        emit shown().view()->doubleClicked({});
        QVERIFY(!m_dialog->isVisible());
        QCOMPARE(components().getComponentVersion(fabric), "0.2");
        QCOMPARE(m_game->waitForComponents(), "");
        QVERIFY(components().getComponent(fabric)->isLoaded());
        QVERIFY(components().getComponent("intermediary")); // required by the loader

        components().getComponent(fabric)->setEnabled(false);
        open(fabric);
        QTRY_VERIFY(canInstall());
        m_dialog->accept();
        // Installing a loader that is present but disabled must switch it on again.
        QVERIFY(components().getComponent(fabric)->isEnabled());
    }

    void asksBeforeItDropsChanges()
    {
        m_game->add("net.minecraft", {{"version", "1.14"}});
        m_game->add(fabric, {{"version", "0.1"}});
        open(fabric);
        QTRY_VERIFY(canInstall());
        // Row 0 is 0.2, as higher versions come first. Otherwise the installed 0.1 would be
        // selected.
        shown().view()->setCurrentIndex(shown().view()->model()->index(0, 0));
        m_player->expect("Confirm Reversion", QMessageBox::No);
        m_dialog->accept();
        QVERIFY(m_dialog->isVisible());
        QVERIFY(components().getComponent(fabric)->isCustom());

        // The loader is removed during the question, and must not come back.
        m_player->expectDialog("Confirm Reversion", [this](QDialog& dialog) {
            // The question runs its own event loop, so components can change before it is
            // answered. The dialog must look the loader up again after a "Yes".
            QVERIFY(components().remove(fabric));
            findButton(dialog, "Yes")->click();
        });
        m_dialog->accept();
        QVERIFY(!components().getComponent(fabric));

        // The dialog is used a third time with row 0 still selected. Now the custom 0.1 is there
        // when the answer comes, so it is replaced by 0.2.
        m_game->add(fabric, {{"version", "0.1"}});
        m_player->expect("Confirm Reversion", QMessageBox::Yes);
        m_dialog->accept();
        QVERIFY(!m_dialog->isVisible());
        QVERIFY(!components().getComponent(fabric)->isCustom());
        QCOMPARE(components().getComponentVersion(fabric), "0.2");
    }

private:
    PackProfile& components() const { return m_game->components(); }

    void open(const QString& loader = {})
    {
        MetadataTree tree;
        tree.add("intermediary", "1");
        tree.add(forge, "1");
        tree.add(forge, "2", {{"requires", MetadataTree::needs({"net.minecraft == 1.14"})}});
        tree.add(forge, "3", {{"requires", MetadataTree::needs({"net.minecraft == 1.12.2"})}});
        for (const char* version : {"0.1", "0.2"})
            tree.add(fabric, version, {{"requires", MetadataTree::needs({"intermediary ~ 1"})}});
        // The address must be set before the dialog is shown, because its first page starts to
        // load then.
        m_game->set("MetaURLOverride", tree.serve(*m_server).toString());
        // An empty loader leaves the dialog on its first page. A dialog from an earlier call is
        // destroyed once the new one has been constructed.
        m_dialog = std::make_unique<InstallLoaderDialog>(&components(), loader);
        m_dialog->show();
    }

    BasePage* page() const { return m_dialog->findChild<PageContainer*>()->selectedPage(); }
    // The cast is to a reference, so a page of another type throws std::bad_cast instead of giving
    // a null pointer.
    VersionSelectWidget& shown() const { return dynamic_cast<VersionSelectWidget&>(*page()); }
    bool canInstall() const
    {
        return m_dialog->findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok)->isEnabled();
    }

    std::unique_ptr<TestGame> m_game;
    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<MessageBoxAnswerer> m_player;
    std::unique_ptr<InstallLoaderDialog> m_dialog;
};

QTEST_MAIN(tst_InstallLoaderDialog)
#include "tst_InstallLoaderDialog.moc"
