// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ResourcePage.h"

#include "appearance/PixmapCache.h"
#include "core/FileSystem.h"
#include "kit/HttpServer.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/ModPlatforms.h"
#include "kit/Settle.h"
#include "kit/TestGame.h"
#include "kit/Widgets.h"
#include "kit/WriteRecord.h"
#include "modplatform/Packwiz.h"
#include "resources/ModFolderModel.h"
#include "ui/common/TextBrowser.h"
#include "ui/download/ModFilterWidget.h"
#include "ui/download/ResourceDownloadDialog.h"
#include "ui/download/ResourceModel.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDesktopServices>
#include <QLineEdit>
#include <QListView>
#include <QPushButton>
#include <QTest>

using namespace ResourceDownload;

/// Tests the pages of the dialog that downloads mods for a game with Fabric.
class tst_ResourcePage : public QObject
{
    Q_OBJECT

    std::unique_ptr<HttpServer> m_server;
    // Is built on *m_server and declared after it, so it is destroyed first.
    std::unique_ptr<ModPlatforms> m_platforms;
    std::unique_ptr<TestGame> m_game;
    PixmapCache m_pictures;
    // Passed to the dialogs as their parent. It is declared before m_dialog so that the dialog is
    // gone when the window is destroyed, which would otherwise delete its children a second time.
    QWidget m_window;
    std::unique_ptr<ModDownloadDialog> m_dialog;
    // Filled by openLink() in place of a browser. One object runs all test functions, so init()
    // has to empty it.
    QStringList m_openedLinks;

    // Opens the dialog and waits for its first search. With a record the dialog is built for
    // reinstalling that mod, and the record is handed over before the dialog is shown.
    void open(const Packwiz::V1::Mod* record = nullptr)
    {
        m_dialog = std::make_unique<ModDownloadDialog>(&m_window, m_game->instance().loaderModList(),
                                                       &m_game->instance(), record != nullptr);
        if (record)
            m_dialog->setResourceMetadata(*record);
        m_dialog->show();
        settle();
    }

    // Spins the event loop until the page is not searching, and passes at once if no search has
    // begun. A timeout ends just this helper, not the calling test. The name hides the free
    // function that waits for a mod folder, which is why that one is called as ::settle.
    void settle() const { QTRY_VERIFY(!page().model()->isSearching()); }

    ResourcePage& page() const { return *m_dialog->selectedPage(); }
    QListView& list() const { return *findOne<QListView>(page(), "packView"); }
    QComboBox& versions() const { return *findOne<QComboBox>(page(), "versionSelectionBox"); }
    QPushButton& selectButton() const { return *findOne<QPushButton>(page(), "resourceSelectionButton"); }
    TextBrowser& description() const { return *findOne<TextBrowser>(page(), "packDescription"); }

    // Finds the first title that starts with the given text, ignoring case, as match() does by
    // default. Without a match, value(0) yields an invalid index instead of failing.
    QModelIndex rowOf(const QString& title) const
    {
        return list().model()->match(list().model()->index(0, 0), TitleRole, title).value(0);
    }

    // Makes the row current and waits until the version box has an entry. A project without a
    // fitting version passes too, because the box then holds an entry that says so.
    void show(const QString& title) const
    {
        list().setCurrentIndex(rowOf(title));
        QTRY_VERIFY(versions().count() > 0);
    }

    // Toggles a row by a middle click and returns without waiting for its versions, so that a test
    // can act while they are still on their way.
    void chooseWithMouse(const QString& title) const
    {
        QTest::mouseClick(list().viewport(), Qt::MiddleButton, {}, list().visualRect(rowOf(title)).center());
    }

    // Empty if no row is current, since an invalid index has no data.
    QString current() const { return list().currentIndex().data(TitleRole).toString(); }

    // Joins the file names in the order of the tasks, so a comparison also checks the order of
    // choosing. Without downloads the result is an empty string.
    QString chosenFiles() const
    {
        QStringList files;
        for (const auto& download : m_dialog->getTasks())
            files.append(download->version().fileName);
        return files.join(' ');
    }

private slots:
    // Has to be a slot, because QDesktopServices calls its handler by name. Qt Test does not run
    // it as a test, since it takes an argument.
    void openLink(const QUrl& link) { m_openedLinks.append(link.toString()); }

    void initTestCase()
    {
        // The handlers hold for the whole process. They record web links that would otherwise open
        // in the browser of whoever runs the tests.
        for (const char* scheme : {"http", "https"})
            QDesktopServices::setUrlHandler(scheme, this, "openLink");
        m_window.resize(1600, 900);
    }
    void cleanupTestCase()
    {
        // QDesktopServices must not keep a handler that points to this object once the tests are
        // over.
        for (const char* scheme : {"http", "https"})
            QDesktopServices::unsetUrlHandler(scheme);
    }
    void init()
    {
        // Runs before each test function and each data row, so answers, held requests and
        // installed files of one test do not reach the next.
        m_server = std::make_unique<HttpServer>();
        m_platforms = std::make_unique<ModPlatforms>(*m_server);
        m_game = std::make_unique<TestGame>();
        for (const char* base : {"ModrinthPacks", "FlameMods"})
            m_game->services().m_metacache->addBase(base, m_game->path(base));
        m_platforms->serve(m_game->services());
        // Minecraft 1.20.1 and the Fabric loader decide which versions count as fitting in the
        // tests below.
        m_game->add("net.minecraft", {{"version", "1.20.1"}});
        m_game->add("net.fabricmc.fabric-loader");
        m_openedLinks.clear();
    }
    void cleanup()
    {
        // The dialog was given pointers to the instance and its mod list, so it has to go before
        // the game that owns them.
        m_dialog.reset();
        m_game.reset();
    }

    void offersTheVersionsThatFit()
    {
        open();
        // No project has been picked yet, so there is nothing to select for download.
        QVERIFY(!selectButton().isEnabled());
        show("Lantern Library");
        // The project also has version 1.0.0 for 1.18.2, which reinstallsAnotherVersion() gets to
        // see. It is missing here because the game runs 1.20.1.
        QCOMPARE(rowsOf(*versions().model()),
                 QStringList({"Lantern Library 2.1.0 [release]", "Lantern Library 2.0.0 [release]"}));
        // The opened list has to be at least as wide as its widest entry, or long version names
        // would be cut off.
        QVERIFY(versions().view()->minimumWidth() >= versions().view()->sizeHintForColumn(0));
        QVERIFY(description().toPlainText().startsWith("Lantern Library\nby Robin"));

        versions().setCurrentIndex(1);
        QCOMPARE(selectButton().text(), "Select mod for download");
        selectButton().click();
        QCOMPARE(selectButton().text(), "Deselect mod for download");
        QCOMPARE(chosenFiles(), "lantern-lib-fabric-2.0.0.jar");
        // Clicking with another version replaces the choice: 2.0.0 gives way to 2.1.0 and is not
        // kept beside it. Clicking once more with the same version removes it, which leaves no
        // files.
        versions().setCurrentIndex(0);
        selectButton().click();
        QCOMPARE(chosenFiles(), "lantern-lib-fabric-2.1.0.jar");
        selectButton().click();
        QCOMPARE(chosenFiles(), "");
    }

    /// Rows can be toggled before versions have been loaded, for this row or for others.
    void togglesRows()
    {
        open();
        // Keeps the answer back until release(), so the row is toggled while its versions are
        // unknown.
        m_server->holdBack("/v2/project/LanternL/version");
        chooseWithMouse("Lantern Library");
        show("Torch Rain");
        QTest::keyClick(&list(), Qt::Key_Return);
        QCOMPARE(chosenFiles(), "torch-rain-0.3.jar");
        m_server->release();
        // Lantern Library comes second although it was clicked first, because it becomes a
        // download when its versions arrive.
        QTRY_COMPARE(chosenFiles(), "torch-rain-0.3.jar lantern-lib-fabric-2.1.0.jar");
        QCOMPARE(rowOf("Lantern Library").data(Qt::CheckStateRole), Qt::Checked);

        // Torch Rain is still the current row, so Return takes back that choice and leaves the
        // other one alone.
        QTest::keyClick(&list(), Qt::Key_Return);
        QCOMPARE(chosenFiles(), "lantern-lib-fabric-2.1.0.jar");
        // Doubling the corner gives a point beyond the viewport, where there is no row. Such a
        // click must not toggle anything.
        QTest::mouseClick(list().viewport(), Qt::MiddleButton, {}, list().viewport()->rect().bottomRight() * 2);
        QCOMPARE(chosenFiles(), "lantern-lib-fabric-2.1.0.jar");
    }

    /// The versions may arrive after the player has switched to the other platform.
    void marksWhatWasChosenOnLeaving()
    {
        open();
        m_server->holdBack("/v2/project/LanternL/version");
        chooseWithMouse("Lantern Library");
        // Leaves the page while the request is pending. The choice still has to take effect once
        // the answer is released.
        m_dialog->selectPage("curseforge");
        m_server->release();
        QTRY_COMPARE(chosenFiles(), "lantern-lib-fabric-2.1.0.jar");
        m_dialog->selectPage("modrinth");
        // Searches again after the return, so the check mark has to appear on a row of a later
        // search and not just on the one that was clicked.
        page().setSearchTerm("library");
        page().triggerSearch();
        settle();
        QCOMPARE(rowOf("Lantern Library").data(Qt::CheckStateRole), int(Qt::Checked));
    }

    /// The versions may arrive when the row shows another project.
    void choosesNothingOfANewSearch()
    {
        open();
        QCOMPARE(rowOf("Fabric API").row(), 0);
        m_server->holdBack("/v2/project/P7dR8mSH/version");
        chooseWithMouse("Fabric API");
        page().setSearchTerm("torch");
        page().triggerSearch();
        settle();
        // Torch Rain now stands in row 0, where Fabric API was clicked. If the pending choice were
        // remembered by row number, Torch Rain would be chosen as soon as show() has its versions.
        QCOMPARE(rowOf("Torch Rain").row(), 0);
        show("Torch Rain");
        QCOMPARE(chosenFiles(), "");
    }

    /// The versions may arrive while the player reviews the downloads.
    void addsNothingAfterTheReview()
    {
        m_game->set("ModDependenciesDisabled", true);
        open();
        show("Torch Rain");
        selectButton().click();
        m_server->holdBack("/v2/project/LanternL/version");
        chooseWithMouse("Lantern Library");
        MessageBoxAnswerer player;
        // The handler runs while the review is open, so the late answer arrives between opening
        // and accepting it.
        player.expectDialog("Confirm mods selection", [this](QDialog& review) {
            m_server->release();
            const auto library = rowOf("Lantern Library").data(PackRole).value<ModPlatform::IndexedPack::Ptr>();
            // Accepting before the versions are in would let the test pass without trying the
            // case. The test therefore waits for the project's own flag, as no visible change is
            // expected.
            QTRY_VERIFY(library->versionsLoaded);
            review.accept();
        });
        findButton(*m_dialog, "Review and confirm")->click();
        QCOMPARE(chosenFiles(), "torch-rain-0.3.jar");
    }

    /// The versions of the selected mod were loaded before the filter was changed.
    void offersAllVersionsOfWhatIsChosen()
    {
        open();
        show("Copper Lanterns");
        selectButton().click();
        // Changes the loaders in the filter and so starts a new search. The versions loaded under
        // the old filter must not be reused as they are.
        findOne<QCheckBox>(page(), "forge")->click();
        settle();
        show("Copper Lanterns");
        QCOMPARE(versions().count(), 2);
        QCOMPARE(selectButton().text(), "Deselect mod for download");

        findOne<QCheckBox>(page(), "forge")->click();
        settle();
        // The filter is back to its first state and the rows come from another search. The middle
        // click must still recognise the project as chosen and take it back, instead of choosing
        // it anew.
        chooseWithMouse("Copper Lanterns");
        QCOMPARE(chosenFiles(), "");
        QCOMPARE(rowOf("Copper Lanterns").data(Qt::CheckStateRole), Qt::Unchecked);
    }

    void tellsThatNoVersionFits_data()
    {
        QTest::addColumn<QString>("page");
        QTest::addColumn<QByteArray>("answer");
        QTest::addColumn<QString>("reason");
        const QString misfit = "No version of 'Torch Rain' fits the instance and the filter.";
        QTest::newRow("Modrinth") << "modrinth" << QByteArray("[]") << misfit;
        // The file exists but is for 1.21.4 while the game runs 1.20.1, so the reason is a misfit.
        // The next row answers with no files at all, which on CurseForge is reported as a block by
        // the author.
        QTest::newRow("CurseForge, for another game")
            << "curseforge"
            << QByteArray(R"({"data": [{"id": 1, "modId": 900103, "displayName": "", "fileName": "a.jar",
                   "fileDate": "2024", "releaseType": 1, "downloadUrl": "a", "gameVersions": ["1.21.4"]}]})")
            << misfit;
        QTest::newRow("CurseForge, blocked")
            << "curseforge" << QByteArray(R"({"data": []})")
            << "No versions for 'Torch Rain' are available.\nThe author likely blocked third-party launchers.";
    }
    void tellsThatNoVersionFits()
    {
        QFETCH(const QString, page);
        QFETCH(const QByteArray, answer);
        // Sets the same answer for both platforms. The page picked below decides which of the two
        // paths is asked for Torch Rain.
        for (const char* path : {"/v2/project/TorchRai/version", "/v1/mods/900103/files"})
            m_server->on(path, Answer(answer));
        open();
        m_dialog->selectPage(page);
        settle();
        show("Torch Rain");
        // The message is an entry of the box, so show() has not timed out. The button stays
        // disabled because the entry is not a version.
        QCOMPARE(versions().currentText(), "No valid version found.");
        QCOMPARE(selectButton().text(), "Cannot select invalid version :(");
        QVERIFY(!selectButton().isEnabled());

        MessageBoxAnswerer player;
        player.expect("No versions available", QMessageBox::Ok);
        // Return on the row tries to choose the project in spite of the disabled button, and the
        // reason is then told in a message box.
        QTest::keyClick(&list(), Qt::Key_Return);
        QTRY_COMPARE(player.texts().size(), 1);
        QTEST(player.texts().first(), "reason");
    }

    void searchesForWhatIsSet()
    {
        open();
        show("Torch Rain");
        auto& field = *findOne<QLineEdit>(page(), "searchEdit");
        field.setText("lantern"); // typing would start another search after a pause
        QTest::keyClick(&field, Qt::Key_Return);
        settle();
        QCOMPARE(rowsOf(*list().model(), TitleRole), QStringList({"Lantern Library", "Copper Lanterns"}));
        QCOMPARE(versions().count(), 0);
        QVERIFY(selectButton().isEnabled());
        QCOMPARE(description().toPlainText(), "");

        findOne<QPushButton>(page(), "resourceFilterButton")->click();
        // Counted after the filter has been opened, so that the comparison below covers just the
        // change of the filter.
        const int searches = m_server->hits("/v2/search");
        findOne<QCheckBox>(page(), "forge")->click();
        settle();
        QCOMPARE(m_server->hits("/v2/search"), searches + 1);
        show("Lantern Library");
        // Nothing has changed since the last search, so no request may be sent. The selection is
        // cleared nevertheless.
        page().triggerSearch();
        settle();
        QCOMPARE(m_server->hits("/v2/search"), searches + 1);
        QVERIFY(!list().selectionModel()->hasSelection());

        // Tab has to lead from the search field into the filter, which is open by now.
        QTest::keyClick(&field, Qt::Key_Tab);
        QVERIFY(findOne<ModFilterWidget>(page())->isAncestorOf(m_dialog->focusWidget()));
    }

    void followsLinksToProjects_data()
    {
        QTest::addColumn<QString>("from");
        QTest::addColumn<QString>("link");
        QTest::addColumn<QString>("shown");
        QTest::addColumn<QString>("page");
        QTest::addColumn<bool>("isOpened");
        const QString modrinth = "https://modrinth.com/mod/";
        const QString flame = "https://www.curseforge.com/minecraft/mc-mods/";
        // The target is percent-encoded twice: %253a becomes %3a and then a colon, %252f becomes
        // %2f and then a slash. The link itself is relative, so it has no host by which to
        // recognise a platform.
        const QString warning = "/linkout?remoteUrl=https%253a%252f%252fmodrinth.com%252fmod%252flantern-lib";
        QTest::newRow("here") << "modrinth" << modrinth + "lantern-lib" << "Lantern Library"
                              << "modrinth" << false;
        QTest::newRow("there") << "modrinth" << flame + "lantern-lib" << "Lantern Library"
                               << "curseforge" << false;
        QTest::newRow("wrapped") << "curseforge" << warning << "Lantern Library"
                                 << "modrinth" << false;
        // The project is already shown, so following the link inside the dialog would do nothing
        // visible. It goes to the browser instead.
        QTest::newRow("itself") << "modrinth" << modrinth + "torch-rain" << "Torch Rain"
                                << "modrinth" << true;
        // Titles similar to "lantern" exist, but no project has exactly this name in its link. The
        // search leaves no row current, and the link is opened outside.
        QTest::newRow("not found") << "modrinth" << modrinth + "lantern" << ""
                                   << "modrinth" << true;
        QTest::newRow("elsewhere") << "modrinth"
                                   << "https://example.org/"
                                   << "Torch Rain"
                                   << "modrinth" << true;
        // A link to a local file is neither searched for nor recorded as opened, and the current
        // row stays.
        QTest::newRow("no page") << "modrinth"
                                 << "file:///etc/passwd"
                                 << "Torch Rain"
                                 << "modrinth" << false;
    }
    void followsLinksToProjects()
    {
        QFETCH(QString, from);
        QFETCH(QString, link);
        QFETCH(bool, isOpened);
        open();
        m_dialog->selectPage(from);
        settle();
        show("Torch Rain");
        emit description().anchorClicked(QUrl(link));
        // Gives the event loop a turn, so that work queued by the click can start. Otherwise
        // settle() might look too early and pass because no search is running yet.
        QTest::qWait(0);
        settle();
        QTEST(current(), "shown");
        QTEST(page().id(), "page");
        QCOMPARE(m_openedLinks, isOpened ? QStringList(link) : QStringList());
    }

    void readsTheDescriptionsOfCurseForgeAsHtml()
    {
        // Decoded from JSON, the text contains a backslash before an underscore and a paragraph
        // indented by four spaces. Markdown would swallow the backslash as an escape and turn the
        // indented line into a code block.
        m_server->on("/v1/mods/900103/description",
                     Answer(R"({"data": "<p>Lies in C:\\_mods</p>\n\n    <p>Second</p>"})"));
        open();
        m_dialog->selectPage("curseforge");
        settle();
        show("Torch Rain");
        QTRY_VERIFY(description().toPlainText().simplified().endsWith("Lies in C:\\_mods Second"));
    }

    /// Text that the player types after clicking a link takes precedence over the link.
    void forgetsTheLinkForANewSearch()
    {
        open();
        show("Torch Rain");
        // Keeps the search for the linked project unfinished while the player types something
        // else.
        m_server->holdBack("/v2/search");
        emit description().anchorClicked(QUrl("https://modrinth.com/mod/lantern-lib"));
        QTRY_COMPARE(page().getSearchTerm(), "lantern-lib");
        page().setSearchTerm("maps");
        page().triggerSearch();
        m_server->release();
        settle();
        // The results for "maps" do not contain the linked project. If the link were still
        // remembered, it would count as not found and be opened in the browser.
        QCOMPARE(m_openedLinks, QStringList());
    }

    /// A mod may be installed in two versions. Only the selected file is replaced.
    void reinstallsAnotherVersion()
    {
        ModFolderModel& mods = *m_game->instance().loaderModList();
        Packwiz::V1::Mod record;
        record.name = "Lantern Library";
        record.projectId = "LanternL";
        // The id of version 2.0.0, which the version box therefore marks as installed.
        record.fileId = "Lanter11";
        // Both files get the same project and version, so nothing but the file name tells them
        // apart. The order matters: the record keeps the values of the last round, so the dialog
        // is opened for library.jar.
        for (const char* name : {"other", "library"}) {
            record.slug = name;
            record.filename = record.slug + ".jar";
            FS::write(mods.dir().filePath(record.filename), "");
            writeRecord(mods.indexDir(), record);
        }
        ::settle(mods);
        open(&record);
        QAbstractButton& reinstall = *findButton(page(), "Reinstall");
        QVERIFY(!list().isVisible());
        QTRY_VERIFY(reinstall.isEnabled());
        // The page is bound to one mod here, so even a link to a known project goes to the
        // browser.
        emit description().anchorClicked(QUrl("https://modrinth.com/mod/torch-rain"));
        QTRY_COMPARE(m_openedLinks, QStringList("https://modrinth.com/mod/torch-rain"));
        // Version 1.0.0 for 1.18.2 is offered as well, unlike when a new mod is chosen.
        QCOMPARE(rowsOf(*versions().model()),
                 QStringList({"Lantern Library 2.1.0 [release]", "Lantern Library 2.0.0 [release] [installed]",
                              "Lantern Library 1.0.0 for 1.18.2 [release]"}));
        QCOMPARE(versions().currentIndex(), 0);
        versions().setCurrentIndex(1);
        reinstall.click();
        QCOMPARE(m_dialog->result(), int(QDialog::Accepted));
        QCOMPARE(chosenFiles(), "lantern-lib-fabric-2.0.0.jar");
        const auto download = m_dialog->getTasks().first();
        download->start();
        QTRY_VERIFY2(download->wasSuccessful(), qPrintable(download->failReason()));
        // library.jar has been replaced by the downloaded file, while other.jar is kept although
        // it has the same project id.
        QCOMPARE(mods.dir().entryList(QDir::Files), QStringList({"lantern-lib-fabric-2.0.0.jar", "other.jar"}));
    }

    /// Modrinth lists server plugins among the versions of a mod.
    void preselectsOnlyMods()
    {
        // The first argument serves as id and date, the second as loader. The version made with
        // 2030 is thus newer than the one made with 2020.
        const QString version = R"({"project_id": "LanternL", "id": "%1", "date_published": "%1", "loaders": ["%2"],
            "game_versions": ["1.20", "1.20.1"], "name": "Library", "version_number": "", "version_type": "release",
            "files": [{"filename": "a.jar", "url": "a", "hashes": {}}]})";
        const QString plugin = version.arg("2030", "paper");
        Packwiz::V1::Mod record;
        record.projectId = "LanternL";
        // Answers with the given versions, opens the dialog anew and returns the preselected
        // entry. "none" is appended if Reinstall is disabled, so an empty selection gives just
        // "none".
        const auto preselected = [&](const QStringList& offered) {
            m_server->on("/v2/project/LanternL/version", Answer(('[' + offered.join(',') + ']').toUtf8()));
            open(&record);
            // The QTRY macros return without a value on failure, which a lambda that returns a
            // string does not allow.
            if (!QTest::qWaitFor([this] { return versions().count() > 0; }))
                return QString("none loaded");
            return versions().currentText() + (findButton(page(), "Reinstall")->isEnabled() ? "" : "none");
        };
        // The plugin is newer and comes first in the box, yet the older version for Fabric is
        // preselected.
        QCOMPARE(preselected({plugin, version.arg("2020", "fabric")}), "Library [release]");
        QCOMPARE(versions().itemText(0), "Library for paper [release]");
        QCOMPARE(preselected({plugin}), "none");
    }

    void asksAgainForTheCurrentRow()
    {
        open();
        m_server->on("/v2/project/LanternL/version", Answer(500));
        MessageBoxAnswerer player;
        player.expect("Error", QMessageBox::Ok);
        // Returns the text of the button right after the click, before an answer can have changed
        // it. "Loading versions..." thus proves that a request was begun.
        const auto click = [this] {
            QTest::mouseClick(list().viewport(), Qt::LeftButton, {},
                              list().visualRect(rowOf("Lantern Library")).center());
            return selectButton().text();
        };
        QCOMPARE(click(), "Loading versions...");
        QTRY_COMPARE(selectButton().text(), "Select mod for download");
        QVERIFY(!selectButton().isEnabled());

        // Clicking the check box of another row does not request the versions of this row again.
        const QRect other = list().visualRect(rowOf("Torch Rain"));
        // Twelve pixels from the left edge, at half the height of the row, lies its check box.
        QTest::mouseClick(list().viewport(), Qt::LeftButton, {}, other.topLeft() + QPoint(12, other.height() / 2));
        QCOMPARE(selectButton().text(), "Select mod for download");
        QTRY_COMPARE(chosenFiles(), "torch-rain-0.3.jar");

        // Drops the error, so that the usual answer is served again. Clicking the row that is
        // already current has to repeat the failed request.
        m_server->forget("/v2/project/LanternL/version");
        QCOMPARE(click(), "Loading versions...");
        QTRY_VERIFY(selectButton().isEnabled());
    }

    /// If the project no longer exists, the search for its id may find others with similar names.
    void reinstallsNoOtherMod()
    {
        // The hit has the id "LanternL", of which the wanted "Lantern" is just the beginning. Ids
        // therefore have to match in full.
        m_server->on("/v2/search", Answer(R"({"hits": [{"project_id": "LanternL", "title": "Lantern Library"}]})"));
        Packwiz::V1::Mod record;
        record.projectId = "Lantern";
        open(&record);
        QTRY_COMPARE(description().toPlainText(), "The resource was not found");
        QVERIFY(!findButton(page(), "Reinstall")->isEnabled());
    }

    void asksWhereThePlayerStops()
    {
        open();
        const auto countAsked = [this] {
            return std::ranges::count_if(m_server->requests(),
                                         [](const auto& request) { return request.target.contains("/version?"); });
        };
        // Moves on faster than versions are loaded. After each key the box must be empty and the
        // button disabled, so that no versions of a row passed by can be chosen.
        for (int row = 0; row < 20; ++row) {
            QTest::keyClick(&list(), Qt::Key_Down);
            QVERIFY(!selectButton().isEnabled() && versions().count() == 0);
        }
        QTRY_VERIFY(selectButton().isEnabled());
        QVERIFY(versions().currentText().startsWith(current()));
        QVERIFY(countAsked() < 10); // mostly for the first and the last project
    }

    void tellsOfPauses()
    {
        const Answer pause = Answer(429).with("X-Ratelimit-Reset", "42");
        const QString notice = "Rate Limited: Waiting 42 second(s)";
        open();
        m_server->on("/v2/project/LanternL/version", pause);
        // show() would wait in vain here, as the paused request brings no versions.
        list().setCurrentIndex(rowOf("Lantern Library"));
        QTRY_COMPARE(versions().placeholderText(), notice);
        // The notice belongs to the request for the row that was left, so it must vanish with the
        // change of row.
        show("Torch Rain");
        QCOMPARE(versions().placeholderText(), "");
        m_server->on("/v2/search", pause);
        page().setSearchTerm("maps");
        page().triggerSearch();
        QTRY_COMPARE(versions().placeholderText(), notice);
    }

    void goesWhileAnswersAreLate()
    {
        open();
        m_server->holdBack("/v2/project/LanternL/version");
        list().setCurrentIndex(rowOf("Lantern Library"));
        // Waits until the request has reached the server, so that it is truly under way when the
        // dialog is destroyed. The second search is awaited likewise, the first being that of
        // open().
        QTRY_COMPARE(m_server->hits("/v2/project/LanternL/version"), 1);
        m_server->holdBack("/v2/search");
        page().setSearchTerm("maps");
        page().triggerSearch();
        QTRY_COMPARE(m_server->hits("/v2/search"), 2);
        m_dialog.reset();
        // The answers are released after the dialog has gone, and the event loop gets a turn to
        // deliver them. The test passes if nothing touches the destroyed pages.
        m_server->release();
        QTest::qWait(0);
    }
};

QTEST_MAIN(tst_ResourcePage)
#include "tst_ResourcePage.moc"
