// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/VersionPage.h"

#include "LogGame.h"
#include "core/FileSystem.h"
#include "core/Json.h"
#include "kit/HttpServer.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/MetadataTree.h"
#include "kit/Widgets.h"
#include "ui/common/BasePageContainer.h"
#include "ui/common/VersionSelectWidget.h"

#include <QAction>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QScreen>
#include <QTest>
#include <QTreeView>

namespace {

const QString game = "net.minecraft";
const QString fabric = "net.fabricmc.fabric-loader";

/// Counts how often the window was asked to update the visibility of its pages.
class Container : public BasePageContainer
{
public:
    // The pages under test get a container that refuses navigation and closing. refreshContainer()
    // is the one call that leaves a trace here.
    bool selectPage(const QString&) override { return false; }
    BasePage* selectedPage() const override { return nullptr; }
    BasePage* getPage(const QString&) override { return nullptr; }
    void refreshContainer() override { ++m_refreshed; }
    bool requestClose() override { return false; }

    // Tests read this before they trigger something and then wait for that value plus one, because
    // opening a page may already have raised it. open() sets it back to 0.
    int m_refreshed = 0;
};

} // namespace

// Every test starts from a new game, web server, dialog answerer and metadata tree. Most tests
// first fill the component list with install() or installEmpty(), then call open() to create the
// page, and drive it through its named actions. Answers to dialogs are registered before the
// action is triggered, since trigger() runs the connected code at once and a modal dialog would
// otherwise wait for a user. The helpers below look up rows and widgets afresh on each call, so
// they keep working after the list was reloaded.
class tst_VersionPage : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_game = std::make_unique<LogGame>();
        m_server = std::make_unique<HttpServer>();
        m_player = std::make_unique<MessageBoxAnswerer>();
        // Tests add versions and dependencies of their own, which must not reach the next test.
        m_tree = {};
        m_tree.add("org.lwjgl3", "3.3.1");
        m_tree.add("org.lwjgl3", "3.3.2");
        m_tree.add("org.lwjgl3", "3.3.3");
        // The tests that expect org.lwjgl3 in the list do not install it. Resolving the game adds
        // it through this requirement, and in 3.3.2, although 3.3.3 exists.
        m_tree.add(game, "1.20", {{"requires", MetadataTree::needs({"org.lwjgl3 ~ 3.3.2"})}});
        m_tree.add(game, "1.21", {{"requires", MetadataTree::needs({"org.lwjgl3 ~ 3.3.2"})}});
        m_tree.add(fabric, "0.1");
        m_tree.add(fabric, "0.2");
        m_tree.add("org.quiltmc.quilt-loader", "0.1");
        // Must happen before a test resolves components, so that metadata comes from the local
        // server.
        m_game->set("MetaURLOverride", m_tree.serve(*m_server).toString());
    }
    void cleanup()
    {
        // The page was built from a pointer to the instance that m_game owns, so it goes first.
        // The server stays until init() replaces it.
        m_page.reset();
        m_player.reset();
        m_game.reset();
    }

    void offersWhatCanBeDone()
    {
        // Two installed components give three rows, as the requirement of the game brings
        // org.lwjgl3 and puts it in front.
        install({{game, "1.20"}, {fabric, "0.1"}});
        components().installEmpty("own", "Own");
        m_page = std::make_unique<VersionPage>(&m_game->instance());
        // Rows show names, not uids. Components from the metadata tree show their uid as the name,
        // while the component "own" shows "Own".
        QCOMPARE(rowsOf(*view()->model()), QStringList({"org.lwjgl3", game, fabric, "Own"}));
        const QString forFirst = "Change_version Move_up Move_down Customize"; // without a selection
        QCOMPARE(enabled(), forFirst);
        action("Reload")->trigger();
        QCOMPARE(m_game->waitForComponents(), "");
        QCOMPARE(enabled(), forFirst);
        open();
        select("org.lwjgl3");
        QCOMPARE(enabled(), "Change_version Move_up Move_down Remove Customize");
        select(game);
        QCOMPARE(enabled(), "Change_version Move_up Move_down Customize");
        select("own");
        QCOMPARE(enabled(), "Move_up Move_down Remove Edit");
        select(fabric);
        action("Customize")->trigger();
        QCOMPARE(enabled(), "Change_version Move_up Move_down Remove Edit Revert");
        m_player->expect("Confirm Reversion", QMessageBox::Yes);
        // Taken right before the reversion, so that refreshes from opening the page and from
        // customizing do not count.
        const int refreshed = m_container.m_refreshed;
        action("Revert")->trigger();
        QTRY_COMPARE(m_container.m_refreshed, refreshed + 1); // other pages may depend on the components
        QCOMPARE(enabled(), "Change_version Move_up Move_down Remove Customize");
        // clearSelection() leaves the current index on fabric. That distinguishes actions that
        // follow the selection from actions that would follow the current row.
        view()->clearSelection();
        QCOMPARE(enabled(), "");
        action("Remove")->trigger(); // has no effect, as the current component is not selected
        QCOMPARE(components().rowCount(), 4);

        // Activating a row switches the component off, and it must work from another column than
        // the first. The game is activated too but has to stay enabled. Emitting the signal
        // directly avoids depending on whether the platform activates with one click or two.
        emit view()->activated(indexOf(fabric).siblingAtColumn(1));
        QVERIFY(!components().getComponent(fabric)->isEnabled());
        emit view()->activated(indexOf(game));
        QVERIFY(components().getComponent(game)->isEnabled());
    }

    void tellsWhatIsWrong()
    {
        // Two loaders at once are the conflict that this test needs. The game itself has no
        // problem, so it shows the good icon and no labels.
        install({{game, "1.20"}, {fabric, "0.1"}, {"org.quiltmc.quilt-loader", "0.1"}});
        open();
        const auto label = [this](const char* name) { return m_page->findChild<QLabel*>(name); };
        QVERIFY(label("nameLabel")->isHidden());
        // Compares the name of the theme icon, which does not depend on how a theme draws it.
        const auto icon = [this](const QString& uid) {
            return indexOf(uid).data(Qt::DecorationRole).value<QIcon>().name();
        };
        QCOMPARE(icon(game), "status-good");
        QCOMPARE(icon(fabric), "status-yellow");
        select(fabric);
        QVERIFY(label("nameLabel")->text().contains(fabric + " possibly has issues."));
        QVERIFY2(label("descriptionLabel")->text().contains("Warning: " + fabric + " and org.quiltmc.quilt-loader are"),
                 qPrintable(label("descriptionLabel")->text()));
        select(game);
        QVERIFY(label("nameLabel")->isHidden());

        // Names can come from untrusted files.
        components().installEmpty("own", "Own");
        // Selected before its file changes, so the labels must follow a reload without a new
        // selection.
        select("own");
        // The labels stay hidden for a component without problems, so the file also creates one:
        // it suggests org.lwjgl3 "9" while the list has 3.3.2. The name must then arrive in the
        // label as escaped text, with &lt; and &gt;, or the label would treat it as markup.
        FS::write(
            components().patchFilePathForUid("own"),
            R"({"formatVersion":1,"uid":"own","name":"<img src=x>","requires":[{"uid":"org.lwjgl3","suggests":"9"}]})");
        const int refreshed = m_container.m_refreshed;
        action("Reload")->trigger();
        QCOMPARE(m_game->waitForComponents(), "");
        QVERIFY2(label("nameLabel")->text().contains("&lt;img src=x&gt; possibly has issues."),
                 qPrintable(label("nameLabel")->text()));
        QTRY_COMPARE(m_container.m_refreshed, refreshed + 1);
    }

    /// The running game was launched with these component objects, so they must not change.
    void leavesTheComponentsOfARunningGameAlone()
    {
        install({{game, "1.20"}});
        m_game->instance().setRunning(true);
        // The test compares identity, not content. Reading the components again would give other
        // objects with equal data.
        const ComponentPtr read = components().getComponent(game);
        open();
        QCOMPARE(components().getComponent(game), read);
        QVERIFY(!action("Reload")->isEnabled() && !action("Download_All")->isEnabled());
        // No action is triggered here. The page itself has to notice the end of the game and read
        // the components again, which may take a few turns of the event loop.
        m_game->instance().setRunning(false);
        QTRY_VERIFY(components().getComponent(game) != read);
        QVERIFY(action("Reload")->isEnabled() && action("Download_All")->isEnabled());
    }

    void resolvesAgainAfterAnAbortedLaunch()
    {
        const QByteArray document = "/meta/net.minecraft/1.20.json";
        m_server->on(document, Answer(404));
        // Set without resolving, so that the first attempt to load the metadata happens while the
        // page opens, and meets the 404.
        components().setComponentVersion(game, "1.20", true);
        open();
        QVERIFY(!components().getComponent(game)->isLoaded());
        // Gives a retry the chance to start. Without this, the next check would pass even if one
        // were already queued.
        QCoreApplication::processEvents();
        QVERIFY(!components().getCurrentTask()); // the page does not retry forever
        select(game);
        const QString problems = m_page->findChild<QLabel*>("descriptionLabel")->text();
        QVERIFY2(problems.contains("Could not download metadata for net.minecraft 1.20."), qPrintable(problems));
        QCOMPARE(indexOf(game).data(Qt::DecorationRole).value<QIcon>().name(), "status-bad");

        // The request now stays unanswered, which holds the launch in the middle of its resolution
        // until it is aborted.
        m_server->on(document, Answer::never());
        // The failed attempt of the page has already been counted, so the test waits for a number
        // above this one.
        const int hits = m_server->hits(document);
        LaunchTask& launch = m_game->prepareLaunch();
        // Lets the launch go on by itself wherever it would wait for someone to confirm its
        // progress.
        connect(&launch, &LaunchTask::requestProgress, &launch, &LaunchTask::proceed);
        launch.start();
        QTRY_VERIFY(m_server->hits(document) > hits);
        // Puts the working answers back before the abort, so that the attempt which follows it can
        // succeed.
        m_tree.serve(*m_server);
        QVERIFY(launch.abort());
        // The launch is over and the test starts nothing else, so the component can become loaded
        // only if the page resolves again.
        QTRY_VERIFY(components().getComponent(game)->isLoaded());
    }

    void resolvesAgainWithAnotherServer()
    {
        // Keeps the address of the test server, to be restored while the page is open. Changing
        // the setting is the only trigger for the second attempt.
        const QVariant server = m_game->services().settings()->get("MetaURLOverride");
        m_game->set("MetaURLOverride", "");
        components().setComponentVersion(game, "1.20", true);
        open();
        QVERIFY(!components().getComponent(game)->isLoaded());
        m_game->set("MetaURLOverride", server);
        QTRY_VERIFY(components().getComponent(game)->isLoaded());
    }

    void removesWhatItAskedAbout()
    {
        // The uid doubles as the name, so rowsOf(), uids() and selected() can be compared with the
        // same letters.
        for (const char* uid : {"a", "b", "x", "d"})
            components().installEmpty(uid, uid);
        open();
        // The filter ignores case. It also makes row numbers differ: "x" is row 0 in the view but
        // row 2 in the component list.
        m_page->findChild<QLineEdit*>("filterEdit")->setText("X");
        QCOMPARE(rowsOf(*view()->model()), QStringList("x"));
        select("x");
        // The list goes from a b x d to b x d and then to x b d while the question is open. Only
        // "x" may go, which leaves b d. Code that kept the row number 2 would remove "d" instead.
        m_player->expectDialog("Confirm Removal", [this](QDialog& dialog) { // as when a resolution changes the list
            components().remove("a");
            components().move(0, PackProfile::MoveDown);
            findButton(dialog, "Yes")->click();
        });
        action("Remove")->trigger();
        QCOMPARE(uids(), QStringList({"b", "d"}));

        // indexOf() searches the rows of the view, so the filter must be cleared before "b" can be
        // selected.
        m_page->findChild<QLineEdit*>("filterEdit")->clear();
        select("b");
        // The component in question is already gone when the answer is Yes. Nothing else may be
        // removed in its place.
        m_player->expectDialog("Confirm Removal", [this](QDialog& dialog) {
            components().remove("b");
            findButton(dialog, "Yes")->click();
        });
        action("Remove")->trigger();
        QCOMPARE(uids(), QStringList("d"));
        // The page is destroyed while its own question is open. The code that asked must then
        // return without removing "d" or using the page. Afterwards m_page is empty, so the
        // helpers that look into the page can no longer be called.
        m_player->expectDialog("Confirm Removal", [this](QDialog&) { m_page.reset(); });
        select("d");
        action("Remove")->trigger();
        QCOMPARE(uids(), QStringList("d"));
    }

    void keepsTheSelection()
    {
        for (const char* uid : {"a", "b", "c"})
            components().installEmpty(uid, uid);
        open();
        select("b");
        action("Move_up")->trigger();
        QCOMPARE(uids(), QStringList({"b", "a", "c"}));
        QCOMPARE(selected(), "b");

        // The move is not on disk yet, since changes are written with a delay. So this still reads
        // the order a b c.
        QByteArray file = FS::read(components().componentsFilePath());
        // Writes the pending change now. Otherwise it could be written later, over the file that
        // the next line restores.
        components().saveNow();
        FS::write(components().componentsFilePath(), file); // this file has "b" in second place
        action("Reload")->trigger();
        QCOMPARE(uids(), QStringList({"a", "b", "c"}));
        // "b" was in row 0 before the reload and is in row 1 after it. The selection has to follow
        // the component and not the row.
        QCOMPARE(selected(), "b");
        QCOMPARE(enabled(), "Move_up Move_down Remove Edit");
    }

    void showsWhatALoaderBrings()
    {
        m_tree.add("mappings", "1");
        m_tree.add(fabric, "0.3", {{"requires", MetadataTree::needs({"mappings ~ 1"})}});
        m_game->set("MetaURLOverride", m_tree.serve(*m_server).toString());
        install({{game, "1.20"}, {"mappings", "1"}});
        // "mappings" leaves the list before the page opens, so its row can come back only through
        // the requirement of fabric 0.3, while the page is showing.
        components().remove("mappings");
        open();
        install({{fabric, "0.3"}});
        QCOMPARE(uids(), QStringList({"org.lwjgl3", game, "mappings", fabric}));
        QCoreApplication::processEvents();
        // The area of the list in coordinates of the page, used to cut the same part out of both
        // pictures.
        const QRect list(view()->viewport()->mapTo(m_page.get(), QPoint()), view()->viewport()->size());
        // Takes the pixels that are really on the screen. In contrast, grab() paints the page
        // anew, so it would hide a row that was inserted without a repaint.
        const auto seen = [&] { return m_page->screen()->grabWindow(m_page->winId()).copy(list).toImage(); };
        // Both pictures need the same pixel format to be compared. The screen may lag behind,
        // hence the repeated attempts.
        QTRY_COMPARE(seen(), m_page->grab(list).toImage().convertToFormat(seen().format()));
    }

    void changesTheGame_data()
    {
        // The columns are whether the launcher picks Java for this instance, and the path that is
        // left after the game version has changed.
        QTest::addColumn<bool>("isSwitched");
        QTest::addColumn<QString>("java");
        QTest::newRow("chosen by the launcher") << true << "";
        QTest::newRow("chosen by the player") << false << "/java";
    }
    void changesTheGame()
    {
        QFETCH(bool, isSwitched);
        QFETCH(QString, java);
        m_game->set("AutomaticJavaSwitch", true);
        SettingsObject* settings = m_game->instance().settings();
        // Both rows start with the same override and path. This setting alone decides whether they
        // are dropped or kept.
        settings->set("AutomaticJava", isSwitched);
        settings->set("OverrideJavaLocation", true);
        settings->set("JavaPath", "/java");
        install({{game, "1.20"}});
        open();
        select(game);
        choose("Change net.minecraft version", "1.21");
        action("Change_version")->trigger();
        QCOMPARE(m_game->waitForComponents(), "");
        QCOMPARE(components().getComponentVersion(game), "1.21");
        // install() sets this flag for the game. Changing the version through the page must not
        // lose it.
        QVERIFY(components().getComponent(game)->data().important);
        QCOMPARE(settings->get("OverrideJavaLocation").toBool(), !isSwitched);
        QCOMPARE(settings->get("JavaPath").toString(), java);
    }

    void changesVersions()
    {
        install({{game, "1.20"}, {fabric, "0.1"}});
        open();
        select("org.lwjgl3");
        m_player->expectDialog("Change org.lwjgl3 version", [](QDialog& dialog) {
            auto* versions = dialog.findChild<VersionSelectWidget*>();
            // The list of versions loads asynchronously, so nothing can be selected before it has
            // finished.
            QTRY_VERIFY(!versions->isLoading());
            versions->selectRecommended();
            QCOMPARE(versions->selectedVersion()->descriptor(), "3.3.2"); // suggested by the game
            // Moves to another choice and then rejects the dialog, to show that a selection has no
            // effect until it is accepted.
            versions->view()->setCurrentIndex(versions->view()->model()->index(0, 0));
            dialog.reject();
        });
        action("Change_version")->trigger();
        QCOMPARE(components().getComponentVersion("org.lwjgl3"), "3.3.2");

        // A question appears before changes are lost. The component may disappear during the question.
        select(fabric);
        action("Customize")->trigger();
        // The version is chosen first and the question follows, so the two answers are registered
        // in this order. With No, the component keeps its customization.
        choose("Change net.fabricmc.fabric-loader version", "0.2");
        m_player->expect("Confirm Reversion", QMessageBox::No);
        action("Change_version")->trigger();
        QVERIFY(components().getComponent(fabric)->isCustom());
        choose("Change net.fabricmc.fabric-loader version", "0.2");
        // Yes arrives after the component was removed. The change must then be dropped, and the
        // component must not return with version 0.2.
        m_player->expectDialog("Confirm Reversion", [this](QDialog& dialog) {
            components().remove(fabric);
            findButton(dialog, "Yes")->click();
        });
        action("Change_version")->trigger();
        QVERIFY(!components().getComponent(fabric));
    }

    void addsFiles_data()
    {
        // Each row names the action without its prefix, the title of the file dialog, the file
        // ending and the resulting component name. There %1 stands for the name of the file, so
        // the file "first.zip" becomes "first (jar mod)".
        QTest::addColumn<QString>("button");
        QTest::addColumn<QString>("dialog");
        QTest::addColumn<QString>("ending");
        QTest::addColumn<QString>("added");
        QTest::newRow("jar mod") << "Add_to_Minecraft_jar"
                                 << "Select jar mods"
                                 << ".zip"
                                 << "%1 (jar mod)";
        QTest::newRow("jar") << "Replace_Minecraft_jar"
                             << "Select jar"
                             << ".jar"
                             << "%1 (custom jar)";
        QTest::newRow("agent") << "Add_Agents"
                               << "Select agents"
                               << ".jar"
                               << "%1 (agent)";
        QTest::newRow("component") << "Import_Components"
                                   << "Select components"
                                   << ".json"
                                   << "%1";
    }
    void addsFiles()
    {
        QFETCH(QString, button);
        QFETCH(QString, dialog);
        QFETCH(QString, ending);
        QFETCH(QString, added);
        install({{game, "1.20"}});
        open();
        const auto add = [&](const QString& name) {
            const QString file = m_game->path("mods/" + name + ending);
            // All rows write the same JSON, whatever the ending. It matters only for the import,
            // which reads the uid, the name and the requirement from it.
            FS::write(file, Json::toText({{"formatVersion", 1},
                                          {"uid", name},
                                          {"name", name},
                                          {"requires", MetadataTree::needs({"org.quiltmc.quilt-loader ~ 0.1"})}}));
            m_player->expectFileDialog(dialog, file);
            action(button)->trigger();
        };
        for (const char* name : {"first", "second"}) { // the second one may replace the first
            add(name);
            QCOMPARE(m_game->waitForComponents(), "");
            // Looks at the last component instead of the count, which stays the same when a file
            // replaces the one before it.
            QCOMPARE(components().components().last()->getName(), added.arg(name));
        }

        const bool isImport = button == "Import_Components";
        QCOMPARE(components().getComponent("org.quiltmc.quilt-loader") != nullptr, isImport); // a dependency
        const QString folder = m_game->instance().instanceRoot() + "/patches";
        QVERIFY(QDir(folder).removeRecursively());
        // A plain file takes the place of the folder, so creating anything below that path fails.
        // The folder has to be removed first to free the name.
        FS::write(folder, ""); // prevents any file in this folder
        m_player->expect(isImport ? "Failed to import components" : "Error", QMessageBox::Ok);
        add("third");
        QTRY_COMPARE(m_player->texts().size(), 1);
    }

    void addsEmptyComponents()
    {
        components().installEmpty("a", "A");
        open();
        const auto add = [this](
                             const QString& uid, const std::function<void()>& meanwhile = [] {}) {
            // Copies the uid and the callback into the answer, so it does not depend on the
            // arguments of this call still existing when the dialog appears.
            m_player->expectDialog("Add Empty Component", [=](QDialog& dialog) {
                dialog.findChild<QLineEdit*>("nameTextBox")->setText("B");
                dialog.findChild<QLineEdit*>("uidTextBox")->setText(uid);
                meanwhile();
                findButton(dialog, "OK")->click();
                // A refused uid leaves the dialog open after the click. It has to be closed here,
                // or trigger() would not return.
                if (dialog.isVisible())
                    dialog.reject();
            });
            action("Add_Empty")->trigger();
        };
        add("a"); // this uid already exists
        add("b");
        QCOMPARE(uids(), QStringList({"a", "b"}));
        m_player->expect("Error", QMessageBox::Ok);
        // The dialog accepts this uid, but as part of a file name it would lead out of the folder.
        // So the refusal comes as an error message after the dialog.
        add("../c");
        m_player->expect("Error", QMessageBox::Ok);
        // The uid is still free when it is typed and gets taken just before the click on OK. The
        // existing component must survive with the name "D" rather than become "B".
        add("d", [this] { components().installEmpty("d", "D"); });
        QCOMPARE(components().getComponent("d")->getName(), "D");
        // One message for "../c" and one for "d". The duplicate "a" is refused within the dialog
        // and shows none.
        QTRY_COMPARE(m_player->texts().size(), 2);
    }

    void downloadsWhatALaunchNeeds()
    {
        // The test registers no answer for this path, so the metadata resolves but the download of
        // the main jar fails.
        const QJsonObject jar{{"name", "a:b:1"}, {"BWR-absoluteUrl", m_server->url("/b.jar").toString()}};
        m_tree.add(game, "1.20", {{"mainJar", jar}});
        m_tree.serve(*m_server);
        install({{game, "1.20"}});
        open();
        m_player->expect("Error updating instance", QMessageBox::Ok);
        action("Download_All")->trigger();
        QTRY_COMPARE(m_player->texts().size(), 1);
        QVERIFY2(m_player->texts()[0].contains("required libraries"), qPrintable(m_player->texts()[0]));

        // Holds back one document, waits until the request for it has arrived, and then leaves
        // while the progress dialog is open. Capturing by reference works because trigger() does
        // not return before that dialog has ended.
        const auto leaveWhile = [&](const QByteArray& held, const std::function<void(QDialog&)>& leave) {
            m_server->on(held, Answer::never());
            const int hits = m_server->hits(held);
            m_player->expectDialog("Please wait...", [&](QDialog& progress) {
                QTRY_VERIFY(m_server->hits(held) > hits);
                leave(progress);
            });
            action("Download_All")->trigger();
        };
        // Not resolved here, so the metadata of this component is still to be loaded when the
        // download starts.
        components().setComponentVersion(fabric, "0.1");
        leaveWhile("/meta/net.fabricmc.fabric-loader/0.1.json", [this](QDialog& progress) {
            // The server must answer again before the abort, because the component is expected to
            // load afterwards without another action.
            m_tree.serve(*m_server);
            findButton(progress, "Abort")->click();
        });
        QTRY_VERIFY(components().getComponent(fabric)->isLoaded());
        components().setComponentVersion("org.quiltmc.quilt-loader", "0.1");
        // Destroys the page from within a dialog that it opened itself. Getting past this call is
        // the real check, as the interrupted code must not touch the page any more.
        leaveWhile("/meta/org.quiltmc.quilt-loader/0.1.json", [this](QDialog&) { m_page.reset(); });
        QVERIFY(!m_page);
    }

private:
    PackProfile& components() const { return m_game->components(); }

    // Sets the versions and resolves them online. The third argument marks the game as important.
    // A failed comparison here ends only this helper, while the calling test goes on.
    void install(const QList<std::pair<QString, QString>>& versions)
    {
        for (const auto& [uid, version] : versions)
            components().setComponentVersion(uid, version, uid == game);
        QCOMPARE(m_game->resolve(Net::Mode::Online), "");
    }

    void open()
    {
        // Resets the counter before the new page can report to it.
        m_container = {};
        m_page = std::make_unique<VersionPage>(&m_game->instance());
        m_page->setParentContainer(&m_container);
        m_page->show();
        // The result is ignored on purpose, since some tests open the page with metadata that
        // cannot be loaded.
        m_game->waitForComponents();
        QCoreApplication::processEvents();
    }

    /// Selects a version in the dialog with this title.
    void choose(const QString& title, const QString& version)
    {
        // Captures the version by value, because the dialog appears after this helper has
        // returned. The caller still has to trigger the action that opens it.
        m_player->expectDialog(title, [version](QDialog& dialog) {
            auto* versions = dialog.findChild<VersionSelectWidget*>();
            QTRY_VERIFY(!versions->isLoading());
            // An unknown version gives row -1 and thus an invalid index, so nothing would be
            // selected.
            const int row = int(rowsOf(*versions->view()->model()).indexOf(version));
            versions->view()->setCurrentIndex(versions->view()->model()->index(row, 0));
            dialog.accept();
        });
    }

    QTreeView* view() const { return m_page->findChild<QTreeView*>("packageView"); }
    // Goes from the uid to the name and from there to the row. The component must exist. With
    // equal names the first row wins, and a row hidden by the filter gives an invalid index.
    QModelIndex indexOf(const QString& uid) const
    {
        const ComponentPtr component = components().getComponent(uid);
        return view()->model()->index(int(rowsOf(*view()->model()).indexOf(component->getName())), 0);
    }
    void select(const QString& uid) const { view()->setCurrentIndex(indexOf(uid)); }
    // Gives the name in the first selected row, or an empty string without a selection.
    QString selected() const { return view()->selectionModel()->selectedRows().value(0).data().toString(); }

    // Takes the object name without its prefix: "Remove" finds "actionRemove". An unknown name
    // gives null.
    QAction* action(const QString& name) const { return m_page->findChild<QAction*>("action" + name); }
    /// The enabled actions, among those that depend on the selection.
    QString enabled() const
    {
        QStringList names;
        // The expected strings in the tests list the names in this order. Reload and Download_All
        // are checked separately.
        for (const char* name : {"Change_version", "Move_up", "Move_down", "Remove", "Customize", "Edit", "Revert"}) {
            if (action(name)->isEnabled())
                names.append(name);
        }
        return names.join(' ');
    }

    QStringList uids() const
    {
        QStringList uids;
        for (const ComponentPtr& component : components().components())
            uids.append(component->getID());
        return uids;
    }

    std::unique_ptr<LogGame> m_game;
    std::unique_ptr<HttpServer> m_server;
    std::unique_ptr<MessageBoxAnswerer> m_player;
    std::unique_ptr<VersionPage> m_page;
    // Declared after m_page and so destroyed before it. This works because cleanup() has already
    // destroyed the page that points here.
    Container m_container;
    MetadataTree m_tree;
};

QTEST_MAIN(tst_VersionPage)
#include "tst_VersionPage.moc"
