// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/PlatformResourcesPage.h"

#include "core/FileSystem.h"
#include "kit/HttpServer.h"
#include "kit/MarkingTranslator.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/ModPlatforms.h"
#include "kit/Settle.h"
#include "kit/TestGame.h"
#include "kit/Widgets.h"
#include "modplatform/ResourceRecords.h"
#include "resources/EnsureMetadataTask.h"
#include "resources/ModFolderModel.h"
#include "resources/PackFolderModels.h"
#include "tasks/RunToEnd.h"
#include "ui/common/ModListView.h"
#include "ui/download/ResourceDownloadDialog.h"
#include "ui/download/ResourcePage.h"
#include "ui/instance/ModFolderPage.h"
#include "ui/instance/PackPages.h"

#include <QComboBox>
#include <QSortFilterProxyModel>
#include <QTest>

using ResourceDownload::ResourceDownloadDialog;

// Drives the actions that the pages for mods and packs share: updating, changing versions,
// downloading and forgetting metadata. A local HTTP server plays the mod platforms, so versions
// and downloads come from known files. A test opens a page with open() or openWithKnown(),
// installs files, tells the MessageBoxAnswerer which dialogs to expect and triggers an action.
// Results are read from the folder on the disk, not from the page. Changing a version goes on
// after the click, so it needs a QTRY macro, while an update has ended when trigger() returns.
class tst_PlatformResourcesPage : public QObject
{
    Q_OBJECT

    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<ModPlatforms> m_platforms;
    std::unique_ptr<TestGame> m_game;
    std::unique_ptr<PlatformResourcesPage> m_page;
    // Belongs to the instance, not to this class, so it is valid from open() until the game is
    // reset.
    ResourceFolderModel* m_list = nullptr;

    template <typename Page, typename Folder>
    void open(Folder* list)
    {
        m_list = list;
        m_page = std::make_unique<Page>(&m_game->instance(), list);
        m_page->show();
        m_page->opened();
        settle();
    }
    // The ids are also the tags of the data rows, which lets tests pass on the current tag. An id
    // that matches none of the names opens the data packs.
    void open(const QString& id)
    {
        MinecraftInstance& game = m_game->instance();
        if (id == "mods")
            open<ModFolderPage>(game.loaderModList());
        else if (id == "coremods")
            open<CoreModFolderPage>(game.coreModList());
        else if (id == "resourcepacks")
            open<ResourcePackPage>(game.resourcePackList());
        else if (id == "texturepacks")
            open<TexturePackPage>(game.texturePackList());
        else if (id == "shaderpacks")
            open<ShaderPackPage>(game.shaderPackList());
        else
            open<DataPackPage>(game.dataPackList());
    }
    // The colons are needed: without them the method would find itself instead of the free
    // function.
    void settle() const { ::settle(*m_list); }
    // Writes the very bytes that the platforms offer under a name, so the files can be recognized
    // by their content. A name that is not offered gets other content. The list has taken up the
    // files on return.
    void install(const QStringList& names) const
    {
        for (const QString& name : names)
            FS::write(m_list->dir().filePath(name), m_platforms->files().value(name, "not known"));
        settle();
    }
    // The entries are sorted by name, so the joined text can be compared as a whole.
    QString files() const { return m_list->dir().entryList({"*.jar", "*.zip"}, QDir::Files).join(' '); }

    void trigger(const char* action) const { findOne<QAction>(*m_page, action)->trigger(); }
    void select(const QString& file) const
    {
        // The view sorts and filters through a proxy, so a row of the list has to be mapped first.
        // The list must already know the file, hence settle() after changes on the disk.
        const QModelIndex row = m_list->indexOf(file);
        auto* const view = findOne<ModListView>(*m_page);
        view->setCurrentIndex(static_cast<QSortFilterProxyModel*>(view->model())->mapFromSource(row));
    }
    /// Selects the version after the suggested one, and confirms after `change`.
    void changeVersion(const std::function<void()>& change = [] {}) const
    {
        trigger("actionChangeVersion");
        // The action returns while its dialog is still open, which is why the dialog can be found
        // and used from here.
        const auto* dialog = findOne<ResourceDownloadDialog>(*m_page);
        auto* const reinstall = findButton(*dialog, "Reinstall");
        // The versions arrive from the server, and the button stays disabled until one can be
        // chosen.
        QTRY_VERIFY(reinstall->isEnabled());
        auto* const versions = findOne<QComboBox>(*dialog->selectedPage(), "versionSelectionBox");
        versions->setCurrentIndex(versions->currentIndex() + 1);
        // Runs with the dialog open, so a test can alter the game after the page has allowed the
        // change but before it is confirmed.
        change();
        reinstall->click();
    }
    /// Installs mods with their metadata, and opens the page.
    void openWithKnown(const QStringList& mods)
    {
        m_game->add("net.minecraft", {{"version", "1.20.1"}});
        m_game->add("net.fabricmc.fabric-loader");
        open("mods");
        install(mods);
        // Hashing the files is a task of its own and has to end before the lookup can use its
        // results. Afterwards the mods have metadata, so updates need not ask for a provider.
        EnsureMetadataTask task(m_list->allResources(), m_list->indexDir(), ModPlatform::ResourceProvider::Modrinth);
        runToEnd(*task.getHashingTask());
        runToEnd(task);
    }

private slots:
    void init()
    {
        m_server = std::make_unique<HttpServer>();
        m_platforms = std::make_unique<ModPlatforms>(*m_server);
        m_game = std::make_unique<TestGame>();
        m_platforms->serve(m_game->services());
        // Needed for the row of the data packs, whose shared folder is off otherwise.
        m_game->instance().settings()->set("GlobalDataPacksEnabled", true);
    }
    void cleanup()
    {
        // The page goes before the game that owns its instance and list.
        m_page.reset();
        m_game.reset();
    }

    /// The page is used like this in the community's workspace, while the game runs.
    void checksNoEmptyFolderAfterAPause()
    {
        open("shaderpacks");
        const auto* update = findOne<QAction>(*m_page, "actionUpdateItem");
        QVERIFY(!update->isEnabled());
        // Enabling the page again must not enable its update action as well, since there is still
        // nothing to update.
        m_page->setEnabled(false);
        m_page->setEnabled(true);
        QVERIFY(!update->isEnabled());
    }

    void changesVersionsAndUpdates_data()
    {
        QTest::addColumn<QString>("game");
        QTest::addColumn<QString>("newest");
        QTest::addColumn<QString>("older");
        // The rows give a version of the game that fits the files, then the newest file and the
        // one before it. changeVersion() leads from the newest to the older one, and the update
        // leads back.
        QTest::newRow("mods") << "1.20.1"
                              << "lantern-lib-fabric-2.1.0.jar"
                              << "lantern-lib-fabric-2.0.0.jar";
        QTest::newRow("resourcepacks") << "1.21.4"
                                       << "soft-stones-1.2.zip"
                                       << "soft-stones-1.1.zip";
        QTest::newRow("texturepacks") << "1.5.2"
                                      << "chalk-board-1.1.zip"
                                      << "chalk-board-1.0.zip";
        QTest::newRow("shaderpacks") << "1.21.4"
                                     << "golden-hour-2.1.zip"
                                     << "golden-hour-2.0.zip";
        QTest::newRow("datapacks") << "1.21.4"
                                   << "harder-nights-1.2.zip"
                                   << "harder-nights-1.1.zip";
    }
    void changesVersionsAndUpdates()
    {
        QFETCH(const QString, game);
        QFETCH(const QString, newest);
        QFETCH(const QString, older);
        m_game->add("net.minecraft", {{"version", game}});
        m_game->add("net.fabricmc.fabric-loader");
        open(QTest::currentDataTag());
        install({newest});

        select(newest);
        MessageBoxAnswerer player;
        // The files have just been written and have no metadata yet, so the first check asks which
        // provider to use.
        player.expect("Choose a mod provider", "Confirm");
        player.expect("Update checker", QMessageBox::Ok);
        trigger("actionUpdateItem");
        QVERIFY2(player.texts().last().endsWith("' is up-to-date! :)"), qPrintable(player.texts().last()));

        // Changing a version needs the metadata that the check above has fetched.
        QTRY_VERIFY(findOne<QAction>(*m_page, "actionChangeVersion")->isEnabled());
        changeVersion();
        QTRY_COMPARE(files(), older);
        // The list has to notice the older file, or the update would work on the one that was
        // replaced.
        settle();

        // No question about the provider comes this time, because the metadata is known by now.
        player.expect("Confirm resources to update", "OK");
        trigger("actionUpdateItem");
        QCOMPARE(files(), newest);
    }

    /// Shared texts are translated in the context of each page.
    void speaksThePlayersLanguage_data()
    {
        QTest::addColumn<QByteArray>("context");
        QTest::addColumn<QString>("file");
        const auto add = [](const char* page, const QByteArray& context, const QString& file) {
            QTest::newRow(page) << context << file;
        };
        add("mods", "ModFolderPage", "guide-book-3.0.jar");
        // Core mods have the same context as mods.
        add("coremods", "ModFolderPage", "guide-book-3.0.jar");
        add("resourcepacks", "ResourcePackPage", "soft-stones-1.2.zip");
        add("texturepacks", "TexturePackPage", "chalk-board-1.1.zip");
        add("shaderpacks", "ShaderPackPage", "golden-hour-2.1.zip");
        add("datapacks", "DataPackPage", "harder-nights-1.2.zip");
    }
    void speaksThePlayersLanguage()
    {
        QFETCH(const QByteArray, context);
        QFETCH(const QString, file);
        m_game->add("net.fabricmc.fabric-loader");
        open(QTest::currentDataTag());
        install({file});
        // Without metadata an update ends at once in an error, which is a shared text that any of
        // the pages can show.
        m_game->set("ModMetadataDisabled", true);
        // Marks the texts of this context alone, so a text that is looked up in another context
        // lacks the '~', and the expected title does not match.
        const MarkingTranslator language(context);
        MessageBoxAnswerer player;
        player.expect("~Error", QMessageBox::Ok);
        trigger("actionUpdateItem");
        // value(0) is empty if no box was shown, so the check fails instead of reading past the
        // end.
        QVERIFY(player.texts().value(0).startsWith('~'));
    }

    void tellsThatAllIsNew()
    {
        openWithKnown({"lantern-lib-fabric-2.1.0.jar", "guide-book-3.1.jar"});
        MessageBoxAnswerer player;
        // Nothing is selected in the first pass, so all mods are checked. The selection made at
        // its end leads to the other text in the second pass.
        for (const char* text : {"All mods are up-to-date! :)", "All selected mods are up-to-date! :)"}) {
            player.expect("Update checker", QMessageBox::Ok);
            trigger("actionUpdateItem");
            QCOMPARE(player.texts().last(), text);
            findOne<ModListView>(*m_page)->selectAll();
        }
    }

    void asksForALoader_data()
    {
        QTest::addColumn<QStringList>("answers"); // each as "title: button"
        QTest::addColumn<bool>("isInstalled");
        QTest::addColumn<bool>("goesOn");
        const QString question = "Missing Mod Loader: ";
        QTest::newRow("no") << QStringList(question + "No") << false << false;
        QTest::newRow("no after all") << QStringList{question + "Yes", "Install Loader: Cancel"} << false << false;
        // The player confirms the dialog, but no loader gets installed, which the page has to
        // notice and report. Only in the row "yes" is one added.
        QTest::newRow("without effect") << QStringList{question + "Yes", "Install Loader: OK", "Error: OK"} << false
                                        << false;
        QTest::newRow("yes") << QStringList{question + "Yes", "Install Loader: OK"} << true << true;
    }
    void asksForALoader()
    {
        QFETCH(const QStringList, answers);
        QFETCH(const bool, isInstalled);
        m_game->add("net.minecraft", {{"version", "1.20.1"}});
        open("mods");
        MessageBoxAnswerer player;
        // "Install Loader: OK" is split at the colon: the first part is the title to wait for, the
        // second the button.
        for (const QString& answer : answers)
            player.expectDialog(answer.section(": ", 0, 0), [=, this](QDialog& dialog) {
                // Adds the loader while its dialog is open, in place of a real installation.
                if (isInstalled && answer.startsWith("Install"))
                    m_game->add("net.fabricmc.fabric-loader");
                answer.endsWith("OK") ? dialog.accept() : findButton(dialog, answer.section(": ", 1))->click();
            });
        trigger("actionDownloadItem");
        QTEST(m_page->findChild<ResourceDownloadDialog*>() != nullptr, "goesOn");
    }

    void leavesTheOfficialPackAlone()
    {
        openWithKnown({"lantern-lib-fabric-2.0.0.jar", "guide-book-3.0.jar"});
        const QString all = files();
        FS::write(m_game->instance().gameRoot() + "/packwiz.json",
                  R"({"cachedFiles": {"a": {"cachedLocation": "mods/lantern-lib-fabric-2.0.0.jar"}}})");
        MessageBoxAnswerer player;
        select("lantern-lib-fabric-2.0.0.jar");
        player.expect("Update checker", QMessageBox::Ok);
        // Only now does the game become the official pack. The dialog was opened before that, so
        // the refusal has to come from a second check on confirming.
        changeVersion([this] { m_game->set("TarnwickInstanceId", m_game->instance().id()); });
        QTRY_COMPARE(player.texts().size(), 1);
        // With the setting in place, both actions refuse the managed mod before they open any
        // dialog.
        for (const char* action : {"actionUpdateItem", "actionChangeVersion"}) {
            player.expect("Update checker", QMessageBox::Ok);
            trigger(action);
            QCOMPARE(player.texts().last(), "The official pack keeps its files up to date.");
        }
        QCOMPARE(files(), all);

        // Without a selection the update covers all mods, but has to leave out the managed one:
        // the guide book moves to 3.1, the library stays at 2.0.0.
        findOne<ModListView>(*m_page)->clearSelection();
        player.expect("Confirm resources to update", "OK");
        trigger("actionUpdateItem");
        QCOMPARE(files(), "guide-book-3.1.jar lantern-lib-fabric-2.0.0.jar");

        const ResourceRecords records(m_game->instance().loaderModList()->indexDir());
        // Makes a second record out of the guide book's, with another provider, other ids and
        // another file.
        ResourceRecords::Record record = records.find("guide-book-3.1.jar");
        record.provider = ModPlatform::ResourceProvider::CurseForge;
        record.projectId = record.fileId = 7;
        record.filename = "theirs.jar";
        QCOMPARE(records.write(record), "");
        FS::write(m_game->instance().modsRoot() + "/theirs.jar", "theirs");
        // The selected guide-book-3.1.jar is managed in neither pass, yet the change is refused.
        // First the pack manages the file whose record was copied from the mod's, then the one
        // with the name of the mod's older version.
        for (const QString managed : {"theirs.jar", "guide-book-3.0.jar"}) {
            FS::write(m_game->instance().gameRoot() + "/packwiz.json",
                      R"({"cachedFiles": {"a": {"cachedLocation": "mods/)" + managed.toUtf8() + R"("}}})");
            settle();
            select("guide-book-3.1.jar");
            // Texts add up over the passes, so the new box is recognized by one text more than
            // before.
            const qsizetype shown = player.texts().size();
            player.expect("Update checker", QMessageBox::Ok);
            changeVersion();
            QTRY_COMPARE(player.texts().size(), shown + 1);
        }
    }

    void touchesNothingThatIsInUse()
    {
        openWithKnown({"lantern-lib-fabric-2.1.0.jar"});
        const QString all = files();
        MessageBoxAnswerer player;
        m_game->instance().setRunning(true);
        // While the game runs, an update has to be confirmed, and No ends it without touching a
        // file.
        player.expect("Confirm Update", QMessageBox::No);
        trigger("actionUpdateItem");
        m_game->instance().setRunning(false);

        // Only one mod is installed, so the joined text is just its file name.
        select(all);
        player.expect("Instance is being updated", QMessageBox::Ok);
        // The other update begins while the dialog is open, so the page has to check again on
        // confirming.
        changeVersion([this] { m_game->instance().setBeingUpdated(true); });
        QTRY_COMPARE(player.texts().size(), 2);
        m_game->instance().setBeingUpdated(false);

        m_game->set("ModMetadataDisabled", true);
        for (const char* action : {"actionUpdateItem", "actionChangeVersion"}) {
            player.expect("Error", QMessageBox::Ok);
            trigger(action);
            QCOMPARE(player.texts().last(), "Mod updates are unavailable when metadata is disabled!");
        }
        QCOMPARE(files(), all);
    }

    void stopsDownloads_data()
    {
        QTest::addColumn<bool>("withThePage");
        QTest::newRow("for the player") << false;
        QTest::newRow("when the page goes") << true;
    }
    void stopsDownloads()
    {
        QFETCH(const bool, withThePage);
        openWithKnown({"lantern-lib-fabric-2.1.0.jar"});
        const QString all = files();
        select(all);
        MessageBoxAnswerer player;
        // The download is stopped from within its progress dialog, either by its button or by
        // destroying the page that started it.
        player.expectDialog("Please wait...", [=, this](QDialog& dialog) {
            if (withThePage)
                m_page.reset();
            else
                findButton(dialog, "Abort")->click();
        });
        // Only a page that still exists can report the end.
        if (!withThePage)
            player.expect("Aborted", QMessageBox::Ok);
        changeVersion();
        QTRY_VERIFY(withThePage ? !m_page : !player.texts().isEmpty());
        // The list belongs to the game, so the folder can still be read when the page is gone.
        QCOMPARE(files(), all);
    }

    void asksOnceForAllThatFailed()
    {
        openWithKnown({"guide-book-3.0.jar", "lantern-lib-fabric-2.0.0.jar", "torch-rain-0.3.jar"});
        for (const char* file : {"/data/GuideBoo/versions/GuideB11/guide-book-3.1.jar",
                                 "/data/LanternL/versions/Lanter12/lantern-lib-fabric-2.1.0.jar"}) {
            const QByteArray content = m_platforms->files()[QFileInfo(file).fileName()];
            // The first request for each file fails and the second succeeds, so one Retry has to
            // fetch both.
            m_server->answers(file, {Answer(404), Answer(content)});
        }
        MessageBoxAnswerer player;
        player.expect("Confirm resources to update", "OK");
        player.expect("Error", QMessageBox::Retry);
        trigger("actionUpdateItem");
        const QString text = player.texts().last();
        // One line break means two lines: both failures share one box, and a single answer covers
        // them.
        QVERIFY2(text.contains("Lantern Library: ") && text.count('\n') == 1, qPrintable(text));
        QCOMPARE(files(), "guide-book-3.1.jar lantern-lib-fabric-2.1.0.jar torch-rain-0.3.jar");
    }

    void forgetsWhereFilesCameFrom()
    {
        openWithKnown({"lantern-lib-fabric-2.1.0.jar", "guide-book-3.0.jar", "cave-echoes-0.9.jar"});
        // Counts the mods that still have metadata; all three have it at first.
        const auto countKnown = [this] {
            return std::ranges::count_if(m_list->allResources(),
                                         [](const Resource* mod) { return mod->metadata() != nullptr; });
        };
        select("guide-book-3.0.jar");
        // A single mod loses its metadata without a question.
        trigger("actionResetItemMetadata");
        QCOMPARE(countKnown(), 2);
        QTRY_VERIFY(!findOne<QAction>(*m_page, "actionChangeVersion")->isEnabled());
        findOne<ModListView>(*m_page)->selectAll();
        MessageBoxAnswerer player;
        player.expect("Confirm Removal", QMessageBox::Yes);
        trigger("actionResetItemMetadata");
        // The question counts the selected mods, including the guide book, whose metadata is
        // already gone.
        QVERIFY(player.texts().last().contains("for 3 mods"));
        QCOMPARE(countKnown(), 0);
    }
};

QTEST_MAIN(tst_PlatformResourcesPage)
#include "tst_PlatformResourcesPage.moc"
