// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ResourceDownloadDialog.h"

#include "core/FileSystem.h"
#include "kit/HttpServer.h"
#include "kit/MarkingTranslator.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/ModPlatforms.h"
#include "kit/Settle.h"
#include "kit/TestGame.h"
#include "kit/Widgets.h"
#include "modplatform/ResourceRecords.h"
#include "resources/ModFolderModel.h"
#include "resources/PackFolderModels.h"
#include "ui/common/PageContainer.h"
#include "ui/download/CheckComboBox.h"
#include "ui/download/ResourcePage.h"

#include <QCheckBox>
#include <QComboBox>
#include <QTest>
#include <QTextBrowser>
#include <QTreeWidget>

using namespace ResourceDownload;
using ModPlatform::ResourceProvider;

// Drives the download dialogs as a player would, against a local HTTP server that plays both
// platforms. A test usually sets up a loader, opens a dialog, puts files into it with choose() and
// clicks the confirm button, while a MessageBoxAnswerer handles the windows that follow. The
// expected windows have to be registered before the click, because the click does not return until
// they are done. The dialog belongs to m_page, so destroying that widget ends the dialog too, and
// init() and cleanup() rebuild and tear down this state around each test.
class tst_ResourceDownloadDialog : public QObject
{
    Q_OBJECT

    std::unique_ptr<HttpServer> m_server;
    // Made from the server by reference, so it is declared after it: members are destroyed in
    // reverse order.
    std::unique_ptr<ModPlatforms> m_platforms;
    std::unique_ptr<TestGame> m_game;
    // Parent of the opened dialogs, which Qt deletes together with it.
    std::unique_ptr<QWidget> m_page;
    // Becomes null when the dialog is destroyed, which is how the tests notice that it is gone. It
    // does not own the dialog.
    QPointer<ResourceDownloadDialog> m_dialog;

    // Sets up Minecraft 1.20.1 and, unless the uid is empty, a loader. The tests call it before
    // opening the dialog, whose pages depend on the loader.
    void useLoader(const QString& uid)
    {
        m_game->add("net.minecraft", {{"version", "1.20.1"}});
        if (!uid.isEmpty())
            m_game->add(uid);
    }

    // Creates a dialog of the given kind as a child of m_page and shows it without blocking, so
    // that the test can go on using it. A record turns it into a dialog for changing the version
    // of that one project, and is handed over before the dialog opens.
    template <typename Dialog, typename Folder>
    void open(Folder* folder, const Packwiz::V1::Mod* record = nullptr)
    {
        // A dialog opened earlier is not deleted here. It remains a child of the page until that
        // is reset.
        m_dialog = new Dialog(m_page.get(), folder, &m_game->instance(), true);
        if (record)
            m_dialog->setResourceMetadata(*record);
        m_dialog->open();
    }

    // Needs a loader set by useLoader() for the dialog to have pages. Without one, a dialog for a
    // record reports an error and goes away.
    void openForMods(const Packwiz::V1::Mod* record = nullptr)
    {
        open<ModDownloadDialog>(m_game->instance().loaderModList(), record);
    }

    /// Selects a file like a page of the dialog.
    void choose(const QString& name, const QString& fileName, const QStringList& neededIds = {},
                ResourceProvider provider = ResourceProvider::Modrinth) const
    {
        const auto pack = std::make_shared<ModPlatform::IndexedPack>();
        // The id equals the name, so tests can refer to a chosen mod in neededIds: "Anvils" needs
        // "copper" by naming it.
        pack->projectId = name;
        pack->name = name;
        pack->provider = provider;
        ModPlatform::IndexedVersion version;
        version.fileId = fileName;
        version.fileName = fileName;
        version.gameVersions = QStringList("1.20.1");
        version.versionType = ModPlatform::IndexedVersionType::Beta;
        for (const QString& id : neededIds)
            version.dependencies.append({.projectId = id});
        // The version is copied into the pack, so it has to be complete by now. The dialog then
        // gets the pack's own copy, not the local one.
        pack->versions = {version};
        m_dialog->addResource(pack, pack->versions.first(), "standalone");
    }

    /// Installs a file of the project. Without a file name, only adds metadata.
    void install(const QString& fileName, const QString& project = {},
                 ResourceProvider provider = ResourceProvider::Modrinth) const
    {
        ModFolderModel& mods = *m_game->instance().loaderModList();
        // The file holds nothing but its own name, so it is no real archive that mod details could
        // be read from.
        if (!fileName.isEmpty())
            FS::write(mods.dir().filePath(fileName), fileName.toUtf8());
        if (!project.isEmpty()) {
            ModPlatform::IndexedPack pack;
            pack.name = pack.slug = project;
            pack.provider = provider;
            ModPlatform::IndexedVersion version;
            // The record names the enabled file even if the installed one is disabled:
            // "lanterns-1.jar.disabled" is recorded as "lanterns-1.jar". remove() changes a string
            // in place, hence the copy. "gone.jar" is never written, so that record has no file.
            version.fileName = fileName.isEmpty() ? "gone.jar" : QString(fileName).remove(".disabled");
            // A CurseForge id is a number, a Modrinth id is text. Using the project name for
            // Modrinth gives the same id as choose() does, so an installed "Lanterns" and a chosen
            // "Lanterns" are one project. The id 1 matches none of the chosen names.
            if (provider == ResourceProvider::CurseForge)
                pack.projectId = version.fileId = 1;
            else
                pack.projectId = version.fileId = project;
            auto record = Packwiz::V1::createModFormat(pack, version);
            QCOMPARE(ResourceRecords(mods.indexDir()).write(record), QString());
        }
        settle(mods);
    }

    // Joins the names in the order of the dialog's tasks, so comparisons with it also check that
    // order.
    QString chosenFiles() const
    {
        QStringList files;
        for (const auto& download : m_dialog->getTasks())
            files.append(download->version().fileName);
        return files.join(' ');
    }

    // Lists the page ids in the order of the container. The list is empty if the dialog has no
    // pages.
    QStringList pages() const
    {
        QStringList ids;
        for (const BasePage* page : findOne<PageContainer>(*m_dialog)->getPages())
            ids.append(page->id());
        return ids;
    }

    // Finds the button by its English text, so it cannot be used while a translator is installed.
    QAbstractButton& ok() const { return *findButton(*m_dialog, "Review and confirm"); }

private slots:
    // Gives every test and every data row a new server, game and parent widget. The game has to
    // exist before serve(), which gets its services.
    void init()
    {
        m_server = std::make_unique<HttpServer>();
        m_platforms = std::make_unique<ModPlatforms>(*m_server);
        m_game = std::make_unique<TestGame>();
        m_platforms->serve(m_game->services());
        m_page = std::make_unique<QWidget>();
        m_page->resize(1500, 800);
    }
    // Destroys the page first, as the dialog in it still uses the game's instance and folders. The
    // game goes only after the dialog has. A test may have reset the page already, which makes the
    // first step do nothing.
    void cleanup()
    {
        m_page.reset();
        QTRY_VERIFY(!m_dialog);
        m_game.reset();
    }

    void asksThePlatformsThatHaveMods_data()
    {
        QTest::addColumn<QString>("loader");
        QTest::addColumn<bool>("supportsFlame");
        QTest::addColumn<QStringList>("ids");
        // The ids are in the order of the pages, so Modrinth comes first.
        QTest::newRow("both") << "net.fabricmc.fabric-loader" << true << QStringList{"modrinth", "curseforge"};
        QTest::newRow("no key") << "net.fabricmc.fabric-loader" << false << QStringList("modrinth");
        QTest::newRow("unknown to CurseForge") << "com.mumfrey.liteloader" << true << QStringList("modrinth");
        // Without a loader there is no page at all, even with both platforms available.
        QTest::newRow("no loader") << QString() << true << QStringList();
    }
    void asksThePlatformsThatHaveMods()
    {
        QFETCH(QString, loader);
        QFETCH(bool, supportsFlame);
        useLoader(loader);
        // Has to happen before the dialog is opened, as its pages are checked right afterwards.
        if (!supportsFlame)
            m_game->services().m_capabilities = AppServices::None;
        openForMods();
        QTEST(pages(), "ids");
        QCOMPARE(m_dialog->size(), QSize(750, 600));
        // Nothing is chosen yet, so there is nothing to confirm.
        QVERIFY(!ok().isEnabled());
    }

    // Opens the kinds other than mods one after another. No loader is set, and still both
    // platforms are offered, unlike for mods.
    void knowsItsKind()
    {
        MinecraftInstance& game = m_game->instance();
        const auto check = [this](const QString& title) {
            QCOMPARE(m_dialog->windowTitle(), title);
            QCOMPARE(pages(), QStringList({"modrinth", "curseforge"}));
        };
        open<ResourcePackDownloadDialog>(game.resourcePackList());
        check("Download resource packs");
        open<TexturePackDownloadDialog>(game.texturePackList());
        check("Download texture packs");
        open<ShaderPackDownloadDialog>(game.shaderPackList());
        check("Download shader packs");
        DataPackFolderModel dataPacks(m_game->path("datapacks"), &game, true, true);
        open<DataPackDownloadDialog>(&dataPacks);
        check("Download data packs");
        // The last dialog was given a pointer to dataPacks, a local variable. Leaving this to
        // cleanup() would let the folder model die before the dialog that uses it.
        m_page.reset();
    }

    /// Only one version of a project is selected, whatever page it was selected on.
    void keepsOneVersionOfEach()
    {
        useLoader("net.fabricmc.fabric-loader");
        openForMods();
        choose("Lanterns", "lanterns-1.jar");
        choose("Maps", "maps.jar");
        m_dialog->selectPage("curseforge");
        choose("Lanterns", "lanterns-2.jar", {}, ResourceProvider::CurseForge);
        // The second "Lanterns" replaces the first although it comes from another platform, and it
        // goes to the end of the list, behind "maps.jar".
        QCOMPARE(chosenFiles(), "maps.jar lanterns-2.jar");
        QVERIFY(ok().isEnabled());

        MessageBoxAnswerer player;
        // Answering No must keep the dialog open, which the next lines check.
        player.expect("Confirmation Needed", QMessageBox::No);
        m_dialog->close();
        QVERIFY(m_dialog->isVisible());
        QCOMPARE(player.texts(),
                 QStringList("You have 2 selected resources.\nAre you sure you want to close this dialog?"));

        // With the last choice removed, the confirm button is disabled again, and Cancel closes
        // the dialog without a question: no further answer is registered.
        m_dialog->removeResource("Maps");
        m_dialog->removeResource("Lanterns");
        QVERIFY(!ok().isEnabled());
        findButton(*m_dialog, "Cancel")->click();
        QVERIFY(!m_dialog->isVisible());
    }

    void takesTheSearchAlong()
    {
        useLoader("net.fabricmc.fabric-loader");
        openForMods();
        // The term is typed on the page that is selected at first, and must turn up on the other
        // one after switching.
        m_dialog->selectedPage()->setSearchTerm("lantern");
        m_dialog->selectPage("curseforge");
        QCOMPARE(m_dialog->selectedPage()->id(), "curseforge");
        QCOMPARE(m_dialog->selectedPage()->getSearchTerm(), "lantern");
    }

    void followsTheLanguage()
    {
        useLoader("net.fabricmc.fabric-loader");
        openForMods();
        // Puts "~" before translated texts for as long as it exists, so an unmarked text shows a
        // widget that missed the change.
        const MarkingTranslator other;
        // Qt posts the language change to windows, so the first check has to wait for the event
        // loop, and the later ones need not. The title has two marks because the sentence and the
        // word "mods" are translated separately.
        QTRY_COMPARE(m_dialog->windowTitle(), "~Download ~mods");
        QVERIFY(findButton(*m_dialog, "~Review and confirm"));
        QCOMPARE(findOne<QComboBox>(*m_dialog->selectedPage(), "sortByBox")->currentText(), "~Sort by Relevance");
        QCOMPARE(findOne<QCheckBox>(*m_dialog->selectedPage(), "openSource")->text(), "~Open source only");
        QCOMPARE(findOne<CheckComboBox>(*m_dialog->selectedPage())->defaultText(), "~All Versions");
        m_dialog->selectPage("curseforge");
        // The page of the other platform was in the background during the change, and must have
        // followed as well.
        QCOMPARE(findOne<QComboBox>(*m_dialog->selectedPage(), "version")->itemText(0), "~All Versions");
    }

    void reviewsWhatIsChosenAndNeeded()
    {
        useLoader("net.fabricmc.fabric-loader");
        openForMods();
        // Builds a chain: "Anvils" needs "copper", which needs the library with the id "LanternL"
        // on the server. Only the library is not chosen by the player.
        choose("copper", "copper.jar", {"LanternL"});
        choose("Anvils", "anvils.jar", {"copper"});
        const QString chosen = chosenFiles();

        MessageBoxAnswerer player;
        QStringList names;
        QStringList details;
        QStringList states;
        // Looks at the review and then rejects it. The rows are sorted without regard to case, as
        // "copper" comes before "Lantern Library", where plain character order would put it last.
        player.expectDialog("Confirm mods selection", [&](QDialog& review) {
            const QAbstractItemModel& rows = *findOne<QTreeWidget>(review)->model();
            names = rowsOf(rows);
            // Row 2 is the library, and its child rows hold the details.
            details = rowsOf(rows, Qt::DisplayRole, rows.index(2, 0));
            // Unchecks what is there merely as a dependency. In the states, "2" is Qt::Checked and
            // "0" is Qt::Unchecked.
            findButton(review, "Toggle Dependencies")->click();
            states = rowsOf(rows, Qt::CheckStateRole);
            review.reject();
        });
        ok().click();
        QCOMPARE(names, QStringList({"Anvils", "copper", "Lantern Library"}));
        QCOMPARE(details, QStringList({"Filename: lantern-lib-fabric-2.1.0.jar", "Provider: modrinth",
                                       "Required by: copper", "Version Type: release"}));
        QCOMPARE(states, QStringList({"2", "2", "0"})); // "Anvils" needs "copper", but the player chose that
        // Rejecting the review leaves the choice as it was: the library that it found has not been
        // added.
        QCOMPARE(chosenFiles(), chosen);
        QVERIFY(m_dialog->isVisible());

        // Accepts a second review after unchecking "Anvils" in row 0. The library ends up among
        // the files, so the toggle in the rejected review was not remembered.
        player.expectDialog("Confirm mods selection", [&](QDialog& review) {
            findOne<QTreeWidget>(review)->topLevelItem(0)->setCheckState(0, Qt::Unchecked);
            review.accept();
        });
        ok().click();
        QCOMPARE(m_dialog->result(), int(QDialog::Accepted));
        QCOMPARE(chosenFiles(), "copper.jar lantern-lib-fabric-2.1.0.jar");
    }

    /// The other platform has a project with the same name, possibly in another version.
    void leavesTheLibraryThatThePlayerChose()
    {
        useLoader("net.fabricmc.fabric-loader");
        openForMods();
        choose("copper", "copper.jar", {"LanternL"});
        // This is also the name that the server gives the project "LanternL", which "copper"
        // needs. The names are what the two have in common, as platform and id differ.
        choose("Lantern Library", "library.jar", {}, ResourceProvider::CurseForge);
        MessageBoxAnswerer player;
        player.expectDialog("Confirm mods selection", [](QDialog& review) {
            // A third row would mean that the library had been added a second time, from Modrinth.
            QCOMPARE(rowsOf(*findOne<QTreeWidget>(review)->model()), QStringList({"copper", "Lantern Library"}));
            review.reject();
        });
        ok().click();
        QCOMPARE(chosenFiles(), "copper.jar library.jar");
    }

    // Pairs what is installed with the line that the review shows when lanterns-2.jar of the
    // Modrinth project "Lanterns" is chosen. "Replaces" needs a record of the same project on the
    // same platform. "May replace" is the weaker claim when just a name agrees.
    void saysWhatIsReplaced_data()
    {
        QTest::addColumn<QString>("installed");
        QTest::addColumn<ResourceProvider>("provider");
        QTest::addColumn<QString>("project");
        QTest::addColumn<QString>("detail");
        const auto modrinth = ResourceProvider::Modrinth;
        const auto curseForge = ResourceProvider::CurseForge;
        QTest::newRow("an older version") << "lanterns-1.jar" << modrinth << "Lanterns"
                                          << "Replaces: lanterns-1.jar";
        // The disabled file is shown by its plain name with a remark, not with its suffix.
        QTest::newRow("a disabled one") << "lanterns-1.jar.disabled" << modrinth << "Lanterns"
                                        << "Replaces: lanterns-1.jar (disabled)";
        // The record has another platform and id, so the name is the one thing that points to the
        // same mod.
        QTest::newRow("from the other platform") << "lanterns-1.jar" << curseForge << "Lanterns"
                                                 << "May replace: lanterns-1.jar";
        // An empty project means that install() writes no record, so the file name has to do.
        QTest::newRow("added by hand") << "lanterns.jar" << modrinth << ""
                                       << "May replace: lanterns.jar";
        // Another project, but its file has exactly the name of the one to be downloaded.
        QTest::newRow("another file of that name") << "lanterns-2.jar" << curseForge << "Lamps"
                                                   << "May replace: lanterns-2.jar";
        QTest::newRow("nothing") << "lamps.jar" << modrinth << "Lamps"
                                 << "";
        // There is a record of the same project but no file for it, so there is nothing to
        // replace.
        QTest::newRow("a file that is gone") << "" << modrinth << "Lanterns"
                                             << "";
    }
    void saysWhatIsReplaced()
    {
        QFETCH(const QString, installed);
        QFETCH(const ResourceProvider, provider);
        QFETCH(const QString, project);
        QFETCH(const QString, detail);
        useLoader("net.fabricmc.fabric-loader");
        install(installed, project, provider);
        openForMods();
        choose("Lanterns", "lanterns-2.jar");

        MessageBoxAnswerer player;
        QStringList details;
        QList<bool> states;
        player.expectDialog("Confirm mods selection", [&](QDialog& review) {
            const auto* tree = findOne<QTreeWidget>(review);
            // Takes the child rows of the first row, which hold the details of the only chosen
            // mod.
            details = rowsOf(*tree->model(), Qt::DisplayRole, tree->model()->index(0, 0));
            QTreeWidgetItem* row = tree->topLevelItem(0);
            // Records whether the row starts checked and expanded. The third value, added below,
            // tells if OK is enabled while nothing is checked.
            states = {row->checkState(0) == Qt::Checked, row->isExpanded()};
            row->setCheckState(0, Qt::Unchecked);
            states.append(findButton(review, "OK")->isEnabled());
            // Checks the row again, since OK has to be enabled for the click to accept the review.
            row->setCheckState(0, Qt::Checked);
            findButton(review, "OK")->click();
        });
        ok().click();
        QCOMPARE(chosenFiles(), "lanterns-2.jar");
        // Drops the first line and the last two. Of four lines, mid(1, 1) leaves the second, and
        // of three, mid(1, 0) leaves nothing, which is what the rows without a replacement expect.
        QCOMPARE(details.mid(1, details.size() - 3).join(' '), detail);
        // The row is expanded only if there is a replacement to point out, and OK must be disabled
        // with nothing checked.
        QCOMPARE(states, QList({true, !detail.isEmpty(), false}));
    }

    /// Files without metadata are only recognised by their names.
    void advisesAgainstWhatMayBeInstalled()
    {
        useLoader("net.fabricmc.fabric-loader");
        install("lantern-lib-fabric-2.0.0.jar");
        openForMods();
        choose("copper", "copper.jar", {"LanternL"});
        // Opens the review, returns the names of the checked rows and rejects it, so that it can
        // be called again with the choice unchanged.
        const auto review = [this] {
            QStringList checked;
            MessageBoxAnswerer player;
            player.expectDialog("Confirm mods selection", [&checked](QDialog& box) {
                const QAbstractItemModel& rows = *findOne<QTreeWidget>(box)->model();
                for (int row = 0; row < rows.rowCount(); ++row) {
                    if (rows.index(row, 0).data(Qt::CheckStateRole) == Qt::Checked)
                        checked.append(rows.index(row, 0).data().toString());
                }
                box.reject();
            });
            ok().click();
            return checked;
        };
        // The dependency is not checked, because the file in the folder looks like an older
        // version of it.
        QCOMPARE(review(), QStringList("copper"));
        choose("Lantern Library", "lantern-lib-fabric-2.1.0.jar");
        // Once the player chooses the library, the similar file no longer keeps it from being
        // checked.
        QCOMPARE(review(), QStringList({"copper", "Lantern Library"}));
    }

    void goesOnWithoutWhatIsGone()
    {
        useLoader("net.fabricmc.fabric-loader");
        // A 404 says that the project does not exist, so the dialog warns and goes on. The next
        // test answers 500, which leaves open what is needed and is treated as an error.
        m_server->on("/v2/project/LanternL", Answer(404));
        openForMods();
        choose("Lanterns", "lanterns.jar", {"LanternL"});
        MessageBoxAnswerer player;
        player.expect("Warnings", QMessageBox::Ok);
        // Comes after the warning, and shows that the missing dependency does not stop the
        // download.
        player.expect("Confirm mods selection", "OK");
        ok().click();
        QCOMPARE(player.texts().first(), "Modrinth has no project \"LanternL\" any more. Required by: Lanterns");
        QCOMPARE(chosenFiles(), "lanterns.jar");
    }

    /// The player may still download the mods without their dependencies, for example after changing the settings.
    void tellsThatItCannotFindOutWhatIsNeeded()
    {
        useLoader("net.fabricmc.fabric-loader");
        m_server->on("/v2/project/LanternL", Answer(500));
        openForMods();
        choose("Lanterns", "lanterns.jar", {"LanternL"});

        MessageBoxAnswerer player;
        player.expect("Error", QMessageBox::Ok);
        // The error is followed by the question whether to go on. No leads back to the dialog,
        // with the choice kept.
        player.expect("Confirmation Needed", QMessageBox::No);
        ok().click();
        QVERIFY(m_dialog->isVisible());
        QCOMPARE(chosenFiles(), "lanterns.jar");

        // The server still answers 500, yet no error is expected now: with this setting the
        // dependencies are not looked up.
        m_game->set("ModDependenciesDisabled", true);
        player.expectDialog("Confirm mods selection", [](QDialog& review) { review.accept(); });
        ok().click();
        QCOMPARE(m_dialog->result(), int(QDialog::Accepted));
    }

    /// The dialog may be closed while it shows a question.
    void goesWithItsPage_data()
    {
        QTest::addColumn<QStringList>("windows");
        // The last title in a list is the window during which the page is destroyed. Those before
        // it are answered with OK to get there.
        QTest::newRow("progress") << QStringList("Checking for dependencies...");
        QTest::newRow("review") << QStringList("Confirm mods selection");
        QTest::newRow("error") << QStringList("Error");
        QTest::newRow("question") << QStringList({"Error", "Confirmation Needed"});
    }
    void goesWithItsPage()
    {
        QFETCH(QStringList, windows);
        useLoader("net.fabricmc.fabric-loader");
        openForMods();
        choose("Lanterns", "lanterns.jar", {"LanternL"});
        // Has to come before takeLast(), which would remove "Error" from the list in the row where
        // it is the only window.
        if (windows.contains("Error"))
            m_server->on("/v2/project/LanternL", Answer(500));

        MessageBoxAnswerer player;
        const QString last = windows.takeLast();
        for (const QString& title : windows)
            player.expect(title, QMessageBox::Ok);
        // Destroys the dialog while a window that it opened is still running, so control returns
        // into code whose dialog no longer exists.
        player.expectDialog(last, [this](QDialog&) { m_page.reset(); });
        ok().click();
        // Checked without waiting, as the dialog has to be gone by the time the click returns.
        QVERIFY(!m_dialog);
    }

    void offersOtherVersions_data()
    {
        QTest::addColumn<QString>("loader");
        QTest::addColumn<ResourceProvider>("provider");
        // A variant, because Modrinth ids are text and CurseForge ids are numbers.
        QTest::addColumn<QVariant>("project");
        QTest::addColumn<QString>("shown");
        const QString fabric = "net.fabricmc.fabric-loader";
        const QString notFound = "The resource was not found";
        QTest::newRow("Modrinth") << fabric << ResourceProvider::Modrinth << QVariant("TorchRai") << "Torch Rain";
        QTest::newRow("CurseForge") << fabric << ResourceProvider::CurseForge << QVariant(900103) << "Torch Rain";
        // This loader has a page for Modrinth alone, so the CurseForge project cannot be shown
        // although the server knows it.
        QTest::newRow("no page of its platform")
            << "com.mumfrey.liteloader" << ResourceProvider::CurseForge << QVariant(900103) << notFound;
    }
    void offersOtherVersions()
    {
        QFETCH(QString, loader);
        QFETCH(ResourceProvider, provider);
        QFETCH(QVariant, project);
        QFETCH(QString, shown);
        useLoader(loader);
        Packwiz::V1::Mod record;
        record.name = "Torches";
        record.provider = provider;
        record.projectId = project;
        openForMods(&record);
        QCOMPARE(m_dialog->windowTitle(), "Change Torches version");
        // A dialog for one known project has no list of choices to review, so the button is
        // hidden.
        QVERIFY(!ok().isVisible());
        auto* description = findOne<QTextBrowser>(*dynamic_cast<QWidget*>(m_dialog->selectedPage()));
        QTRY_VERIFY(description->toPlainText().contains(shown));
        // True on both sides or false on both: when the text says that nothing was found, no
        // request may have been sent, and otherwise there must have been some.
        QCOMPARE(m_server->requests().isEmpty(), shown.startsWith("The resource"));
    }

    void tellsThatNoPlatformHasOtherVersions()
    {
        // With no loader the dialog gets no pages, so the content of the record does not matter
        // and an empty one will do.
        useLoader({});
        const Packwiz::V1::Mod record;
        MessageBoxAnswerer player;
        player.expect("Error", QMessageBox::Ok);
        openForMods(&record);
        // The dialog must go away by itself after the message. That may take a turn of the event
        // loop, so the check waits.
        QTRY_VERIFY(!m_dialog);
        QCOMPARE(player.texts(), QStringList("The resource was not found"));
    }
};

QTEST_MAIN(tst_ResourceDownloadDialog)
#include "tst_ResourceDownloadDialog.moc"
