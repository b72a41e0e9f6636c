// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/ManagedPackPage.h"

#include "LogGame.h"
#include "core/FileSystem.h"
#include "instances/InstanceList.h"
#include "instances/InstanceQuestions.h"
#include "instances/NullInstance.h"
#include "kit/HttpServer.h"
#include "kit/MarkingTranslator.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/ModPlatforms.h"
#include "kit/TestArchive.h"
#include "ui/common/TextBrowser.h"

#include <QComboBox>
#include <QDesktopServices>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QStyleOptionComboBox>
#include <QTest>

/// Creates an instance with the version that the pack's file contains.
class PackInstaller : public InstanceTask
{
public:
    PackInstaller(const ExtractedPack& pack, const QString& failure) : m_pack(pack), m_failure(failure) {}

protected:
    // Ends in one of three ways, chosen by m_failure: "Aborted" aborts, any other text fails with
    // that text, and an empty text lets the update go on. The update replaces the unpacked
    // overrides in the staging folder with a complete instance, made of bwr-pack.json and
    // instance.cfg.
    void executeTask() override
    {
        if (m_failure == "Aborted") {
            emitAborted();
            return;
        }
        // A failure text ends the task before confirmsUpdate() is called. If that call is what
        // ends it, the emitted reason is empty.
        if (!m_failure.isEmpty() || confirmsUpdate()) {
            emitFailed(m_failure);
            return;
        }
        // Trimmed because the text goes straight into a JSON string below, where a line break
        // would be invalid. A file with "1.1" gives the component test.pack version 1.1 and the
        // version name "Lantern Trails 1.1".
        const QByteArray version = FS::read(stagingFolder() + "/overrides/config/trails.txt").trimmed();
        FS::deletePath(stagingFolder() + "/overrides");
        FS::write(stagingFolder() + "/bwr-pack.json",
                  R"({"formatVersion": 1, "components": [{"uid": "test.pack", "version": ")" + version + "\"}]}");
        // The result is used without a check, so this installer only suits packs that update an
        // instance in the list.
        const BaseInstance* const existing =
            AppServices::instance()->instances()->getInstanceById(m_pack.existingInstanceId);
        auto settings = std::make_unique<INISettingsObject>(stagingFolder() + "/instance.cfg");
        NullInstance next(globalSettings(), std::move(settings), stagingFolder());
        next.setName(name());
        // The platform type comes from the existing instance, the ids from the pack, and the
        // version name from the archive. That is how a pack without ids, taken from an address or
        // a file, still ends up with a readable version name.
        next.setManagedPack(existing->getManagedPackType(), m_pack.packId, "Lantern Trails", m_pack.versionId,
                            "Lantern Trails " + version);
        // The tests read this text in the "Warnings" message to tell whether the pack arrived as
        // trusted: a version chosen from the platform's list does, one from a typed address does
        // not.
        logWarning(m_pack.isTrusted ? "One file is missing." : "The pack is from elsewhere.");
        setOverridesExisting(true, existing->id());
        emitSucceeded();
    }

private:
    // Both members are copies, so an installer keeps its pack and its outcome even if the test
    // changes its own m_failure later.
    const ExtractedPack m_pack;
    const QString m_failure;
};

/// Refuses to update the pack while its game runs.
class RunningGameQuestion : public InstanceQuestions
{
public:
    // The counter belongs to the test, because InstanceQuestions takes ownership of this object
    // and may destroy it before the test reads the number. The counter must outlive the object.
    explicit RunningGameQuestion(int& timesAsked) : m_timesAsked(timesAsked) {}

    bool askIfShouldUpdateWhileRunning(QWidget*) override
    {
        ++m_timesAsked;
        return false;
    }

private:
    int& m_timesAsked;
};

// Drives the page like a player would, against a local server that stands in for both platforms.
// Game, instance list and page are new for each test and each data row, but the server lives as
// long as the test object. Its request counters therefore keep growing, and a test that replaces
// one of the platform's answers has to forget it again.
class tst_ManagedPackPage : public QObject
{
    Q_OBJECT

    HttpServer m_server;
    // Has to be declared after m_server, since members are initialized in the order of their
    // declaration and this one is built from the server.
    const ModPlatforms m_platforms{m_server};
    std::unique_ptr<LogGame> m_game;
    std::unique_ptr<InstanceList> m_instances;
    std::unique_ptr<ManagedPackPage> m_page;
    QString m_failure; ///< reason for which the installer fails
    QList<QUrl> m_openedLinks;

    // Looks the instance up on each call, so that no test holds a reference across an update or a
    // deletion. The list must not be empty, and an instance of another type would throw
    // std::bad_cast.
    MinecraftInstance& instance() const { return dynamic_cast<MinecraftInstance&>(*m_instances->at(0)); }

    // Stores the pack in the instance first, then creates the page and opens it. An empty packId
    // makes it a local pack, for which the page offers an address and a file instead of a list of
    // versions.
    void openPage(const QString& type, const QString& packId, const QString& versionId = {},
                  const QString& versionName = {})
    {
        instance().setManagedPack(type, packId, "Lantern Trails", versionId, versionName);
        // The new page is created before reset() destroys the old one, so a second call in the
        // same test has both alive for a moment.
        m_page.reset(ManagedPackPage::createPage(&instance(), type));
        // Must be shown, because isVisible() is false for the children of a hidden widget, and
        // several tests check it.
        m_page->show();
        m_page->opened();
    }
    // The ids here and below match the oldest version that the platforms list, so entry 2 is the
    // one marked as current, and the preselected entry 0 is an update.
    void openModrinthPage() { openPage("modrinth", "TrailsMP", "Trails10", "Lantern Trails 1.0"); }
    void openFlamePage() { openPage("flame", "900601", "90060101", "1.0"); }

    // Searches by object name through all descendants. A wrong name or a type that does not fit
    // gives a null pointer, which the callers use unchecked.
    template <typename T>
    T* find(const char* name) const
    {
        return m_page->findChild<T*>(name);
    }
    QComboBox* versions() const { return find<QComboBox>("versionsComboBox"); }
    QPushButton* updateButton() const { return find<QPushButton>("updateButton"); }
    /// Starts an update that fails. Closes each message in front, and returns their texts.
    QStringList failToUpdate()
    {
        openModrinthPage();
        // Uses qWaitFor() because the QTRY macros return without a value, which does not compile
        // in a function that returns a list. If the versions don't arrive, nothing is clicked and
        // the list of texts stays empty, which makes the caller's comparison fail.
        if (QTest::qWaitFor([this] { return versions()->count() == 3; }))
            updateButton()->click();
        QStringList texts;
        // Accepting a box hides it at once, so the next turn sees the box behind it. The loop ends
        // when the modal widget in front is no message box, or when there is none.
        while (auto* box = qobject_cast<QMessageBox*>(QApplication::activeModalWidget())) {
            texts.append(box->text());
            box->accept();
        }
        return texts;
    }
    QString changelog() const { return find<TextBrowser>("changelogTextBrowser")->toPlainText(); }
    QString textOf(const char* label) const { return find<QLabel>(label)->text(); }
    QStringList listed() const
    {
        QStringList texts;
        for (int i = 0; i < versions()->count(); ++i)
            texts.append(versions()->itemText(i));
        return texts;
    }

private slots:
    void init()
    {
        // Comes first, since everything below takes its folders, settings or services from this
        // game.
        m_game = std::make_unique<LogGame>();
        for (const char* base : {"general", "ModrinthPacks", "FlamePacks"})
            m_game->services().m_metacache->addBase(base, m_game->path(base));
        // Repeated for each test because the services belong to the new game, while the server
        // stays the same.
        m_platforms.serve(m_game->services());

        const QString folder = m_game->path("packs");
        QDir().mkpath(folder + "/trails");
        // The name contains "Lantern Trails 1.0" on purpose: updatesToTheChosenVersion() checks
        // whether an update puts the new version name in its place.
        FS::write(folder + "/trails/instance.cfg", "[General]\nConfigVersion=1.3\nname=My Lantern Trails 1.0\n");
        FS::write(folder + "/trails/bwr-pack.json", R"({"formatVersion": 1, "components": []})");
        m_instances =
            std::make_unique<InstanceList>(m_game->services().settings(), folder, nullptr, &TestGame::makeInstance);
        m_instances->loadList();
        // Only a plain pointer is handed over, so the fixture keeps the ownership. PackInstaller
        // finds the existing instance through it.
        m_game->services().m_instances = m_instances.get();

        m_failure.clear();
        // The map is static and outlives a test, so it is filled anew here after tests that
        // cleared or replaced an entry. The function reads m_failure when an installer is created,
        // so a test can still set the reason after init().
        for (const PackKind kind : {PackKind::Modrinth, PackKind::Flame})
            InstanceImportTask::s_installers[kind] = [this](const ExtractedPack& pack) {
                return std::make_unique<PackInstaller>(pack, m_failure);
            };
    }
    void cleanup()
    {
        // Goes from the user to the used: the page works on an instance of the list, and the list
        // uses the settings of the game. The installers are cleared in between because they
        // capture this object.
        m_page.reset();
        InstanceImportTask::s_installers.clear();
        m_instances.reset();
        m_game.reset();
    }

    // An empty title stands for a page that is not displayed. The type is compared exactly, so
    // "Modrinth" with a capital letter counts as unknown.
    void isListedForPacksOfAPlatform_data()
    {
        QTest::addColumn<QString>("type");
        QTest::addColumn<QString>("title");
        QTest::newRow("modrinth") << "modrinth"
                                  << "Modrinth";
        QTest::newRow("flame") << "flame"
                               << "CurseForge";
        QTest::newRow("other case") << "Modrinth"
                                    << "";
        QTest::newRow("none") << ""
                              << "";
    }
    void isListedForPacksOfAPlatform()
    {
        QFETCH(QString, type);
        QFETCH(QString, title);
        const auto createPage = [&] { m_page.reset(ManagedPackPage::createPage(&instance(), type)); };
        createPage();
        // The instance has no managed pack yet. The same page object answers differently after
        // setManagedPack(), so the answer is worked out on each call.
        QVERIFY(!m_page->shouldDisplay());
        instance().setManagedPack(type, "1", "name", "2", "version");
        QCOMPARE(m_page->shouldDisplay() ? m_page->displayName() : QString(), title);
        // Without capabilities the CurseForge page disappears, while the Modrinth page stays. The
        // page is created again so that a decision made on creation is covered too.
        m_game->services().m_capabilities = AppServices::None;
        createPage();
        QCOMPARE(m_page->shouldDisplay(), type == "modrinth");
    }

    void showsWhatThePlatformOffers_data()
    {
        QTest::addColumn<QString>("type");
        QTest::newRow("Modrinth") << "modrinth";
        QTest::newRow("CurseForge") << "flame";
    }
    void showsWhatThePlatformOffers()
    {
        QFETCH(QString, type);
        const bool isModrinth = type == "modrinth";
        isModrinth ? openModrinthPage() : openFlamePage();
        // Checked right after opening, before the event loop could deliver an answer: as long as
        // the list is missing, there is nothing to update to.
        QVERIFY(!updateButton()->isEnabled());
        QTRY_COMPARE(listed(), QStringList({"Lantern Trails 2.0-beta for 1.21.4 [beta]",
                                            "Lantern Trails 1.1 for 1.20.1 [release]",
                                            "Lantern Trails 1.0 for 1.19.4 [release] (Current)"}));
        QVERIFY(updateButton()->isEnabled());
        // Entry 0 is selected without any action, and its changelog is loaded along with it.
        QTRY_VERIFY(changelog().startsWith("Works with 1.21.4"));
        QTRY_VERIFY(m_server.hits("/pictures/lantern-trails.png") > 0);
        versions()->setCurrentIndex(1);
        QTRY_VERIFY(changelog().startsWith("Works with 1.20.1"));

        // A loaded list is kept, together with the selection.
        m_page->retranslate();
        QCOMPARE(textOf("packName"), "Lantern Trails");
        QCOMPARE(updateButton()->text(), "Update Pack");
        // The changelog has arrived by now, so no request is pending that could raise the number.
        // An equal number after closing and opening proves that the list was not loaded again.
        const auto requests = m_server.requests().size();
        m_page->closed();
        m_page->opened();
        QCOMPARE(versions()->currentIndex(), 1);
        QCOMPARE(m_server.requests().size(), requests);

        // The name is the translation context, which differs by platform. The "~" in front of an
        // entry shows that retranslate() builds the loaded entries again instead of changing the
        // fixed labels only.
        const MarkingTranslator language(isModrinth ? "ModrinthManagedPackPage" : "FlameManagedPackPage");
        m_page->retranslate();
        QCOMPARE(listed().last(), "~Lantern Trails 1.0 for 1.19.4 [release] (Current)");
    }

    /// The archive of the pack does not contain the platform's name of the version.
    void findsTheImportedVersion()
    {
        // Only the id Trails10 is known here. The name in the label has to come from the loaded
        // list.
        openPage("modrinth", "TrailsMP", "Trails10");
        QTRY_COMPARE(textOf("packVersion"), "Lantern Trails 1.0");
        QVERIFY(listed().last().endsWith("(Current)"));
    }

    void offersNoUpdateWithoutAnInstaller()
    {
        InstanceImportTask::s_installers.clear();
        // The macro returns from this lambda only: a visible widget marks the test as failed, but
        // the test itself goes on.
        const auto expectNoUpdate = [this] {
            for (const char* name : {"updateToVersionLabel", "urlLine", "updateButton", "updateFromFileButton"})
                QVERIFY2(!find<QWidget>(name)->isVisible(), name);
        };
        openModrinthPage();
        QTRY_COMPARE(versions()->count(), 3);
        QVERIFY(versions()->isVisible());
        expectNoUpdate();
        openPage("modrinth", "");
        QCOMPARE(changelog(), "This is a local modpack.");
        expectNoUpdate();
    }

    void outlivesItsInstance()
    {
        const QByteArray path = "/v2/project/TrailsMP/version";
        // Keeps the request unanswered, so that the instance is deleted while the page still
        // waits. Waiting for the additional hit makes sure that the request is really under way
        // before that.
        m_server.holdBack(path);
        const int hits = m_server.hits(path);
        openModrinthPage();
        QTRY_COMPARE(m_server.hits(path), hits + 1);
        m_instances->deleteInstance(instance().id());
        QTRY_COMPARE(m_instances->count(), 0);
        // The answer now reaches a page without an instance. The text on the button shows that the
        // page noticed the loss and survived the answer.
        m_server.release();
        QTRY_COMPARE(updateButton()->text(), "Cannot update!");
    }

    void leavesOtherListsAsTheyAre()
    {
        openModrinthPage();
        const QStyleOptionComboBox option;
        // The hint 0 is limited to the page's own list. The application's style still answers 1
        // for the same option, so other lists keep their popup.
        QCOMPARE(versions()->style()->styleHint(QStyle::SH_ComboBox_Popup, &option), 0);
        QCOMPARE(QApplication::style()->styleHint(QStyle::SH_ComboBox_Popup, &option), 1);
        QApplication::setStyle("windows"); // deletes the previous style
        // Drawing the page makes it use its style after the application's previous one is gone,
        // which would fail if the page still relied on that one.
        QVERIFY(!m_page->grab().isNull());
    }

    void showsNoChangelogOfAVersionChosenBefore()
    {
        openFlamePage();
        QTRY_VERIFY(changelog().startsWith("Works with 1.21.4"));
        // This is the changelog of entry 1. It is held back while entry 2 is chosen and answered,
        // so the answers arrive in the reverse order of the choices.
        const QByteArray held = "/v1/mods/900601/files/90060102/changelog";
        const int hits = m_server.hits(held);
        m_server.holdBack(held);
        versions()->setCurrentIndex(1);
        // Without this wait the request might not have been sent before the next choice, and the
        // test would pass without a late answer.
        QTRY_COMPARE(m_server.hits(held), hits + 1);
        versions()->setCurrentIndex(2);
        QTRY_VERIFY(changelog().startsWith("Works with 1.19.4"));
        m_server.release();
        QTest::qWait(100); // long enough for a late answer to arrive
        QVERIFY(changelog().startsWith("Works with 1.19.4"));
    }

    void triesAgainWhenAsked_data()
    {
        QTest::addColumn<int>("status");
        QTest::newRow("failed") << 404;
        QTest::newRow("none") << 200;
    }
    void triesAgainWhenAsked()
    {
        QFETCH(int, status);
        const QByteArray path = "/v2/project/TrailsMP/version";
        // The first request is told to wait one second, which the placeholder repeats. The next
        // one gets the row's status with an empty list. Both rows lead to the same message, and
        // only opening the page again tells them apart.
        m_server.answers(path, {Answer(429).with("Retry-After", "1"), Answer(status, "[]")});
        openModrinthPage();
        QTRY_COMPARE(versions()->placeholderText(), "Rate Limited: Waiting 1 second(s)");
        QTRY_COMPARE(listed(), QStringList("Failed to search for available versions."));
        QCOMPARE(updateButton()->text(), "Cannot update!");
        QVERIFY(!updateButton()->isEnabled());
        QVERIFY(find<QPushButton>("reloadButton")->isVisible());

        // An empty list is a valid answer too.
        const int asked = m_server.hits(path);
        m_page->opened();
        QTRY_COMPARE(updateButton()->text(), "Cannot update!");
        // After a 404 the page asks again when it opens. After a 200 it does not, since the empty
        // list counts as loaded, and only the reload button asks again.
        QCOMPARE(m_server.hits(path) > asked, status == 404);

        // Brings back the platform's usual answer, and has to happen before the click that asks
        // for it.
        m_server.forget(path);
        find<QPushButton>("reloadButton")->click();
        QTRY_COMPARE(versions()->count(), 3);
        QVERIFY(!find<QPushButton>("reloadButton")->isVisible());
    }

    // The instance is renamed only where its name contains the installed version's name: "My
    // Lantern Trails 1.0" with "Lantern Trails 1.0" becomes "My Lantern Trails 1.1". With an empty
    // name, or with the bare "1.0" of CurseForge, it stays as it is.
    void updatesToTheChosenVersion_data()
    {
        QTest::addColumn<bool>("isModrinth");
        QTest::addColumn<QString>("installed");
        QTest::addColumn<QString>("name");
        QTest::newRow("Modrinth") << true << "Lantern Trails 1.0"
                                  << "My Lantern Trails 1.1";
        QTest::newRow("Modrinth, from an unknown version") << true << ""
                                                           << "My Lantern Trails 1.0";
        QTest::newRow("CurseForge") << false << "1.0"
                                    << "My Lantern Trails 1.0";
    }
    void updatesToTheChosenVersion()
    {
        QFETCH(bool, isModrinth);
        QFETCH(QString, installed);
        FS::write(instance().instanceRoot() + "/bwr-pack.json", "{"); // the update also repairs this file
        // Makes sure that the file is unusable beforehand. Otherwise the component version read at
        // the end would not prove that the update replaced it.
        QVERIFY(!instance().getPackProfile()->reload(Net::Mode::Offline).success);
        isModrinth ? openPage("modrinth", "TrailsMP", "", installed) : openPage("flame", "900601", "", installed);
        QTRY_COMPARE(versions()->count(), 3);
        versions()->setCurrentIndex(1);

        // The expected messages are registered before the click, because they can appear while
        // click() is still running.
        MessageBoxAnswerer player;
        player.expect("Warnings", QMessageBox::Ok);
        player.expect("Update Successful", QMessageBox::Ok);
        updateButton()->click();
        QTRY_COMPARE(player.texts(), QStringList({"One file is missing.", "The instance updated to pack version "
                                                                          "Lantern Trails 1.1 successfully."}));
        QTEST(instance().name(), "name");
        QCOMPARE(instance().getManagedPackVersionID(), isModrinth ? "Trails11" : "90060102");
        // This value went from the archive through PackInstaller into bwr-pack.json, so it proves
        // that the archive of entry 1 was installed and not the preselected one.
        QCOMPARE(instance().getPackProfile()->getComponentVersion("test.pack"), "1.1");
        QCOMPARE(textOf("packVersion"), "Lantern Trails 1.1");
        // The page updates itself after the update: the mark is at entry 1 and not at entry 2, and
        // the selection has not moved.
        QVERIFY(listed()[1].endsWith("(Current)"));
        QVERIFY(!listed()[2].endsWith("(Current)"));
        QCOMPARE(versions()->currentIndex(), 1);
    }

    void tellsWhyAnUpdateFailed()
    {
        m_failure = "The pack is <b>broken</b>.";
        const QStringList texts = failToUpdate();
        // The first message repeats the installer's reason unchanged, the second names the chosen
        // version. value() gives an empty text for a missing message, where operator[] would be
        // out of range.
        QCOMPARE(texts.value(0), m_failure);
        QVERIFY(texts.value(1).contains("update to pack version Lantern Trails 2.0-beta."));
    }

    void refusesADamagedArchive()
    {
        const QByteArray path = "/data/TrailsMP/versions/Trails12/lantern-trails-2.0-beta.mrpack";
        // The address of 2.0-beta now delivers the archive of 1.1, which is readable in itself but
        // not the file that the platform lists there.
        m_server.on(path, Answer(m_platforms.files()["lantern-trails-1.1.mrpack"]));
        QCOMPARE(failToUpdate().size(), 2);
        QCOMPARE(instance().getManagedPackVersionID(), "Trails10");
        // The server is shared with the tests that follow, which need the real archive at this
        // address.
        m_server.forget(path);
    }

    /// The window disables its pages once the installer runs.
    void canBeAbortedMeanwhile()
    {
        openModrinthPage();
        QTRY_COMPARE(versions()->count(), 3);
        QWidget window;
        // A page with a parent would be deleted by it, although m_page owns the page. It therefore
        // has to leave the window again before the window goes out of scope.
        m_page->setParent(&window);
        window.show();
        bool canAbort = false;
        InstanceImportTask::s_installers[PackKind::Modrinth] = [&](const ExtractedPack& pack) {
            // Does what the window would do at this point. Qt disables the children of a disabled
            // widget too, so a progress dialog that belongs to the page could no longer be
            // clicked.
            m_page->setEnabled(false);
            canAbort = QApplication::activeModalWidget()->isEnabled();
            return std::make_unique<PackInstaller>(pack, "Aborted");
        };
        MessageBoxAnswerer player;
        player.expect("Task aborted", QMessageBox::Ok);
        updateButton()->click();
        QTRY_COMPARE(player.texts().size(), 1);
        // Comes before the last check, because a failing QVERIFY returns at once and would skip
        // it.
        m_page->setParent(nullptr);
        QVERIFY(canAbort);
    }

    void asksBeforeItUpdatesARunningGame()
    {
        openModrinthPage();
        QTRY_COMPARE(versions()->count(), 3);
        instance().setRunning(true);
        int timesAsked = 0;
        InstanceQuestions::setCurrent(std::make_unique<RunningGameQuestion>(timesAsked));
        updateButton()->click();
        // Removes the question while timesAsked still exists, and before a failing comparison can
        // leave the function.
        InstanceQuestions::setCurrent(nullptr);
        QCOMPARE(timesAsked, 1);
        QCOMPARE(instance().getManagedPackVersionID(), "Trails10");
        instance().setRunning(false);
    }

    void updatesALocalPackFromAnAddressOrAFile()
    {
        // A pack without an id has nothing to look up, so opening its page must not send a
        // request.
        const auto requests = m_server.requests().size();
        openPage("modrinth", "");
        QVERIFY(changelog().contains("in Modrinth format"));
        QVERIFY(!versions()->isVisible());
        QCOMPARE(m_server.requests().size(), requests);

        updateButton()->click();
        QVERIFY(!updateButton()->isEnabled());
        auto* address = find<QLineEdit>("urlLine");
        const QString link = m_server.url("/data/TrailsMP/versions/Trails11/lantern-trails-1.1.mrpack").toString();
        // The spaces around the address test that it is trimmed: the setting compared below holds
        // the bare link.
        QTest::keyClicks(address, "  " + link + ' ');
        QCOMPARE(instance().settings()->get("ManagedPackURL"), ""); // not saved while the player types
        MessageBoxAnswerer player;
        // Covers both updates of this test, first from the address and then from the file, with
        // two messages each. The texts add up, hence 2 and later 4.
        for (int i = 0; i < 2; ++i) {
            player.expect("Warnings", QMessageBox::Ok);
            player.expect("Update Successful", QMessageBox::Ok);
        }
        updateButton()->click();
        QTRY_COMPARE(player.texts().size(), 2);
        // The same server delivers this archive as in the other tests, but a typed address does
        // not make it trusted.
        QCOMPARE(player.texts()[0], "The pack is from elsewhere.");
        QCOMPARE(instance().settings()->get("ManagedPackURL"), link);
        QCOMPARE(instance().name(), "My Lantern Trails 1.0");

        const QString file = m_game->path("pack.zip");
        FS::write(file, m_platforms.files()["lantern-trails-2.0-beta.mrpack"]);
        player.expectFileDialog("Choose update file", file);
        find<QPushButton>("updateFromFileButton")->click();
        QTRY_COMPARE(player.texts().size(), 4);
        // The file is called pack.zip, so the version can only come from its content.
        QCOMPARE(instance().getManagedPackVersionName(), "Lantern Trails 2.0-beta");
    }

    void refusesAnInstanceAsAnUpdate()
    {
        // Holds a plain instance instead of a modpack. The variable hides the method instance() in
        // this test.
        const QByteArray instance = archiveOf({{"instance.cfg", "[General]\nConfigVersion=1.3\nname=Other\n"}});
        m_server.on("/instance.zip", Answer(instance));
        const QString file = m_game->path("instance.zip");
        FS::write(file, instance);
        openPage("modrinth", "");
        QTest::keyClicks(find<QLineEdit>("urlLine"), m_server.url("/instance.zip").toString());

        MessageBoxAnswerer player;
        player.expectFileDialog("Choose update file", file);
        for (const char* button : {"updateButton", "updateFromFileButton"}) {
            player.expect("Error", QMessageBox::Ok);
            player.expect("Update Failed", QMessageBox::Ok);
            // Marks where the messages of this round begin: at 0 for the address and at 2 for the
            // file.
            const auto shown = player.texts().size();
            find<QPushButton>(button)->click();
            QTRY_COMPARE(player.texts().size(), shown + 2);
            QCOMPARE(player.texts()[shown],
                     "An instance can only be updated from a modpack of CurseForge or Modrinth.");
        }
        // Reads the folder again, so that an instance created by mistake next to the existing one
        // would be counted.
        m_instances->loadList();
        QCOMPARE(m_instances->count(), 1);
    }

    void keepsATypedAddress()
    {
        openPage("flame", "");
        QTest::keyClicks(find<QLineEdit>("urlLine"), "http://a");
        // The address is saved a moment after typing, so this has to wait. The next letter is
        // followed by the end of the page at once, which must save it without that delay.
        QTRY_COMPARE(instance().settings()->get("ManagedPackURL"), "http://a");
        QTest::keyClicks(find<QLineEdit>("urlLine"), "b");
        m_page.reset();
        QCOMPARE(instance().settings()->get("ManagedPackURL"), "http://ab");
    }

    void takesNoMarkupFromOutside()
    {
        openPage("modrinth", "a><img src=b>", "<b>", "<i>1</i>");
        const QString origin = textOf("packOrigin");
        QVERIFY2(!origin.contains("<img") && !origin.contains("<b>"), qPrintable(origin));
        // The id is percent-encoded, with "<" as %3C, ">" as %3E, a space as %20 and "=" as %3D.
        // The last ">" in the expected text follows the id directly and closes the tag, so an
        // unencoded one in the id would end the link early.
        QVERIFY2(origin.contains("/mod/a%3E%3Cimg%20src%3Db%3E>"), qPrintable(origin));
    }

    // The target in a redirect is encoded twice: "%253a" becomes "%3a" and then ":", and "%252f"
    // becomes "/". An empty second column means that nothing may be opened, as for a scheme other
    // than lower-case https or a missing target.
    void followsRedirects_data()
    {
        QTest::addColumn<QString>("link");
        QTest::addColumn<QString>("opened");
        QTest::newRow("link") << "https://a.example/b"
                              << "https://a.example/b";
        QTest::newRow("redirect") << "/linkout?remoteUrl=https%253a%252f%252fa.example%252fb"
                                  << "https://a.example/b";
        QTest::newRow("upper case") << "/linkout?remoteUrl=HTTPS%253a%252f%252fa.example"
                                    << "";
        QTest::newRow("file") << "/linkout?remoteUrl=file%253a%252f%252f%252fbin%252fsh"
                              << "";
        QTest::newRow("elsewhere") << "/linkout"
                                   << "";
    }
    void followsRedirects()
    {
        QFETCH(QString, link);
        m_openedLinks.clear();
        // Sends links of both schemes to takeUrl() instead of the desktop, so a file link that
        // gets through is noticed as well.
        for (const char* scheme : {"https", "file"})
            QDesktopServices::setUrlHandler(scheme, this, "takeUrl");
        openPage("modrinth", "");
        emit find<TextBrowser>("changelogTextBrowser")->anchorClicked(QUrl(link));
        // Serves as an end mark. Once this link has arrived, the one before it was either opened
        // already or ignored, so the test needs no fixed waiting time.
        emit find<TextBrowser>("changelogTextBrowser")->anchorClicked(QUrl("https://last.example"));
        QTRY_VERIFY(m_openedLinks.contains(QUrl("https://last.example")));
        // Done before the comparison, which returns when it fails and would leave the handlers in
        // place.
        for (const char* scheme : {"https", "file"})
            QDesktopServices::unsetUrlHandler(scheme);
        QTEST(m_openedLinks.size() > 1 ? m_openedLinks[0].toString() : QString(), "opened");
    }

public slots:
    // Called by its name through QDesktopServices, so it has to be a slot. It is public because Qt
    // Test runs private slots as tests.
    void takeUrl(const QUrl& url) { m_openedLinks.append(url); }
};

// The class is declared in a source file, so the code that moc generates for it has to be included
// below.
QTEST_MAIN(tst_ManagedPackPage)
#include "tst_ManagedPackPage.moc"
