// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/MainWindow.h"

#include "MainWindowServices.h"
#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "instances/InstanceImportTask.h"
#include "kit/FileListing.h"
#include "kit/HttpServer.h"
#include "kit/LogCapture.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/MetadataTree.h"
#include "kit/ModPlatforms.h"
#include "kit/TestArchive.h"
#include "kit/TestWorld.h"
#include "kit/Widgets.h"
#include "ui/common/RunWithProgress.h"
#include "ui/main/InstanceBrowser.h"
#include "ui/main/InstanceView.h"
#include "ui/main/LabeledToolButton.h"

#include <QAction>
#include <QActionGroup>
#include <QApplication>
#include <QComboBox>
#include <QDesktopServices>
#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QListView>
#include <QMenu>
#include <QPushButton>
#include <QTest>
#include <QTextEdit>
#include <QToolBar>

namespace {

// Aborts as soon as it is executed. Import tests put it into `InstanceImportTask::s_installers` to
// record what was found out about a pack without installing it. The abort is reported to the
// player, so such a test must also expect "Task aborted".
class NoPack : public InstanceTask
{
protected:
    void executeTask() override { emitAborted(); }
};

/// Runs until a test ends it.
class LongInstallation : public InstanceTask
{
public:
    using InstanceTask::emitAborted;
    using InstanceTask::emitFailed;
    using InstanceTask::emitSucceeded;

protected:
    // Returns without reporting an end, so the task counts as running until a test calls one of
    // the emit methods made public above.
    void executeTask() override {}
};

using EndOfInstallation = void (*)(LongInstallation&);

} // namespace

/// Each test starts with the instances "a" and "b". "a" is selected, and in the group "Group".
class tst_MainWindowActions : public QObject
{
    Q_OBJECT

public slots:
    // Qt calls this by name for URLs of the scheme registered in initTestCase(). It has to be a
    // slot for that, but not a private one, as Qt Test would run it as a test.
    void openFolder(const QUrl& url) { m_opened += url.toLocalFile(); }

private slots:
    // The handler applies to the whole process, so registering it once is enough. From then on,
    // folders that the window opens end up in `m_opened` instead of in a file manager.
    void initTestCase() { QDesktopServices::setUrlHandler("file", this, "openFolder"); }
    // Runs before each test, and before each row of a test with data. The order matters: the
    // services come first, then the instances and settings that the window reads, then the window
    // itself.
    void init()
    {
        m_services.emplace();
        qputenv("XDG_DATA_HOME", m_services->path("home").toUtf8()); // with an empty trash
        m_services->metacache()->addBase("general", m_services->path("cache"));
        m_services->addInstances({"a", "b"});
        instances().setInstanceGroup("a", "Group");
        // Must be set before the window is made, which takes its first selection from this
        // setting.
        m_services->settings()->set("SelectedInstance", "a");
        openWindow();
        m_player.emplace();
        m_opened.clear();
    }
    // Takes things down in the reverse order of init(), so the window is gone before the services
    // it works with. A test may have destroyed the window already; resetting an empty pointer does
    // nothing.
    void cleanup()
    {
        m_player.reset();
        m_window.reset();
        m_services.reset();
    }

    // Walks through the changes the tool bar has to follow: the state and name of the selected
    // instance, another selection, and the loss of the selected instance, until none is left.
    void followsTheSelectedInstance()
    {
        const auto* name = m_window->findChild<LabeledToolButton*>("renameButton");
        QCOMPARE(name->text(), "a");
        QVERIFY(action("LaunchInstance")->isEnabled() && !action("KillInstance")->isEnabled());

        // Only the flag is set, nothing is launched. The actions must react to the change of the
        // instance itself, not to a click.
        instance("a")->setRunning(true);
        QVERIFY(!action("LaunchInstance")->isEnabled() && action("KillInstance")->isEnabled());
        instance("a")->setName("A & B");
        QCOMPARE(name->text(), "A & B");

        view().setCurrentIndex(view().model()->index(0, 0)); // instances without a group come first
        QCOMPARE(name->text(), "b");
        // "a" is no longer selected, so a change of its state must not reach the actions, which
        // now belong to "b".
        instance("a")->setRunning(false);
        QVERIFY(!action("KillInstance")->isEnabled());

        remove("b");
        QCOMPARE(name->text(), "A & B");
        // The current index and the selection are separate in Qt. After a removal they must agree
        // again, with exactly one selected index.
        QCOMPARE(view().selectionModel()->selectedIndexes(), QModelIndexList{view().currentIndex()});
        // Without a selected instance, the button falls back to its general text, and the actions
        // that need an instance are disabled.
        remove("a");
        QCOMPARE(name->text(), "Rename Instance");
        for (const char* id : {"EditInstance", "ChangeInstGroup", "ViewSelectedInstFolder", "ExportInstance",
                               "DeleteInstance", "CopyInstance", "CreateInstanceShortcut"})
            QVERIFY2(!action(id)->isEnabled(), id);
    }

    /// No feed is set in these tests.
    void hasNoBarForNewsWithoutFeed()
    {
        // Saved states refer to tool bars by object name. This plain window yields a state in
        // which a bar named "newsToolBar" is shown, as a user's stored layout may have it.
        // Restoring it must not bring the bar back.
        QMainWindow older;
        older.addToolBar("News")->setObjectName("newsToolBar");
        m_window->restoreState(older.saveState());

        const auto* news = m_window->findChild<QToolButton*>("newsButton");
        QVERIFY(!news->isVisible());
        // The caller owns the menu that createPopupMenu() returns, hence the unique_ptr. The view
        // menu belongs to the window and is only looked up.
        const std::unique_ptr<QMenu> bars(static_cast<QMainWindow&>(*m_window).createPopupMenu());
        for (const QMenu* menu : {bars.get(), m_window->findChild<QMenu*>("viewMenu")}) {
            for (const QAction* entry : menu->actions())
                QVERIFY(entry->text() != "News Toolbar");
        }
    }

    void remembersTheSelectedInstance()
    {
        const auto remembered = [this] { return m_services->settings()->get("SelectedInstance").toString(); };
        view().setCurrentIndex(view().model()->index(0, 0));
        QCOMPARE(remembered(), "a"); // saved later, as another one may be selected at once
        // Runs the event loop until the delayed save has happened.
        QTRY_COMPARE(remembered(), "b");
        view().setCurrentIndex(view().model()->index(1, 0));
        // Closing must not lose a selection whose delayed save is still due. Therefore the next
        // line compares at once, without waiting.
        m_window->close();
        QCOMPARE(remembered(), "a");
    }

    void showsTheIconAsItIsNow()
    {
        const auto* shown = m_window->findChild<QWidget*>("changeIconButton")->findChild<QLabel*>();
        // The key comes before the file, so the button cannot have the right picture yet. It has
        // to update when the icon list learns of the file.
        instance("a")->setIconKey("own"); // an icon that does not exist yet
        QImage picture(80, 80, QImage::Format_RGB32);
        picture.fill(Qt::red);
        QVERIFY(picture.save("icons/own.png"));
        // Called directly, so the test does not depend on when a file watcher reports the change.
        m_services->icons()->directoryChanged("icons");
        QCOMPARE(shown->pixmap().toImage().pixelColor(9, 9), QColor(Qt::red));
    }

    /// The chosen entry changes the instance, which fills the menu again.
    void fillsTheLaunchMenuDuringAClickOnIt()
    {
        QMenu* menu = action("LaunchInstance")->menu();
        // Counts the entries together with the action groups below the menu. If a refill left old
        // ones of either kind behind, the sum would grow.
        const auto parts = [menu] { return menu->actions().size() + menu->findChildren<QActionGroup*>().size(); };
        const auto before = parts();
        // Becomes null once the entry is deleted. The refill happens while this entry is still
        // handling its click, so it may go only afterwards, which is why the test waits for it
        // below.
        const QPointer clicked = menu->actions().last();
        clicked->trigger();
        QTRY_VERIFY(!clicked);
        QCOMPARE(parts(), before);
    }

    void launchesKillsEditsAndExports()
    {
        // What the view emits for a double click or the Enter key. It launches just like the
        // action below, so two launches are counted.
        emit view().activated(view().currentIndex());
        action("LaunchInstance")->trigger();
        // The instance is not running, so this action is disabled, and triggering a disabled
        // action does nothing. `m_killed` stays empty until the flag is set below.
        action("KillInstance")->trigger();
        QCOMPARE(m_services->m_launches.size(), 2);
        QVERIFY(m_services->m_killed.isEmpty());
        instance("a")->setRunning(true);
        action("KillInstance")->trigger();
        QCOMPARE(m_services->m_killed, QList<BaseInstance*>{instance("a")});
        action("EditInstance")->trigger();
        QCOMPARE(m_services->m_instanceWindowsShown.value(0).first, instance("a"));
        m_player->expectDialog("Export Instance", [](QDialog& dialog) { dialog.reject(); });
        action("ExportInstanceZip")->trigger();
    }

    void exportsNoSnapshotToCurseForge()
    {
        // Expects one dialog and closes it at once. The expectation has to be registered before
        // the action is triggered, as the dialog appears while trigger() is still running.
        const auto exportAs = [this](const QString& title, const char* format) {
            m_player->expectDialog(title, [](QDialog& dialog) { dialog.reject(); });
            action(format)->trigger();
        };
        exportAs("Export Modrinth Pack", "ExportInstanceMrPack");
        exportAs("Export CurseForge Pack", "ExportInstanceFlamePack");

        // Gives "a" a Minecraft component whose version file is of the type "snapshot". The
        // exports before this show that both formats open their dialog without it.
        PackProfile* components = qobject_cast<MinecraftInstance*>(instance("a"))->getPackProfile();
        const auto game = std::make_shared<VersionFile>();
        game->type = "snapshot";
        components->appendComponent(makeShared<Component>(components, "net.minecraft", game));
        // The snapshot stops only the CurseForge format; the Modrinth dialog must still open. The
        // "Error" box is a dialog too, so the same helper can close it.
        exportAs("Export Modrinth Pack", "ExportInstanceMrPack");
        exportAs("Error", "ExportInstanceFlamePack");
        QCOMPARE(m_player->texts(), QStringList("Snapshots are currently not supported by CurseForge modpacks."));
    }

    void deletes_data()
    {
        QTest::addColumn<int>("shortcuts");
        QTest::addColumn<bool>("hasTrash");
        // What the question says right after "You are about to delete ". The line break is part of
        // it, so nothing else may follow the name in the rows without shortcuts.
        QTest::addColumn<QString>("what");
        QTest::newRow("into the trash") << 0 << true << "\"a\".\n";
        QTest::newRow("with shortcuts") << 2 << true << "\"a\" and its 2 registered shortcut(s).\n";
        QTest::newRow("for good") << 0 << false << "\"a\".\n";
    }
    void deletes()
    {
        QFETCH(const int, shortcuts);
        QFETCH(const bool, hasTrash);
        QFETCH(const QString, what);
        for (int i = 0; i < shortcuts; ++i) {
            const QString file = QString("%1.desktop").arg(i);
            makeFiles(".", {file});
            instance("a")->registerShortcut({file, m_services->path(file), ShortcutTarget::Other});
        }
        // init() has set XDG_DATA_HOME to this path. With a plain file there, no trash folder can
        // be made below it, and the instance is deleted for good.
        if (!hasTrash)
            makeFiles(".", {"home"});

        // Answering No must leave the folder as it is. The second attempt uses the Delete key
        // instead of the action, so both ways to the question are covered.
        m_player->expect("Confirm Deletion", QMessageBox::No);
        action("DeleteInstance")->trigger();
        QVERIFY(QFile::exists("instances/a"));

        m_player->expect("Confirm Deletion", QMessageBox::Yes);
        QTest::keyClick(&view(), Qt::Key_Delete);
        QVERIFY2(m_player->texts().last().startsWith("You are about to delete " + what),
                 qUtf8Printable(m_player->texts().last()));
        QVERIFY(!QFile::exists("instances/a"));
        // Only an instance that went into the trash can be brought back.
        QCOMPARE(action("UndoTrashInstance")->isEnabled(), hasTrash);
        if (!hasTrash)
            return;
        // The list drops the instance with a delay, so this waits until it has. Otherwise the
        // check after the restore could find the old entry.
        QTRY_VERIFY(!instance("a"));
        openWindow(); // a new window can still restore the instance
        action("UndoTrashInstance")->trigger();
        QVERIFY(instance("a"));
        // There was one deletion to undo, so the action has nothing left to do.
        QVERIFY(!action("UndoTrashInstance")->isEnabled());
    }

    void tellsWhatCannotBeDeleted()
    {
        // Keeps the list from noticing that the folder moves away below; "a" has to stay in it for
        // the deletion to be tried.
        instances().suspendWatch();
        m_player->expectDialog("Confirm Deletion", [](QDialog& dialog) {
            QDir().rename("instances", "elsewhere"); // like a disk that was unplugged
            // Makes a link named "instances" that points to itself. Nothing can be resolved
            // through such a link, so deleting "instances/a" fails instead of finding nothing to
            // do.
            QFile::link("instances", "instances");
            accept(dialog);
        });
        m_player->expect("Error", QMessageBox::Ok);
        action("DeleteInstance")->trigger();
        // The text at 0 is the question, the one at 1 the error.
        QTRY_COMPARE(m_player->texts().value(1), "\"a\" could not be deleted.");
        QVERIFY(action("DeleteInstance")->isEnabled());
    }

    // The instance starts between the click and the answer. That it was not running when the
    // dialog opened is no longer enough, so the state has to be looked at again after the
    // confirmation.
    void keepsARunningInstance()
    {
        m_player->expectDialog("Confirm Deletion", [this](QDialog& dialog) {
            instance("a")->setRunning(true); // from outside
            accept(dialog);
        });
        m_player->expect("Cannot Delete Running Instance", QMessageBox::Ok);
        action("DeleteInstance")->trigger();
        QVERIFY(QFile::exists("instances/a"));
    }

    void leavesAnInstanceAloneDuringItsUpdate()
    {
        instance("a")->setBeingUpdated(true);
        QVERIFY(!action("LaunchInstance")->isEnabled() && !action("KillInstance")->isEnabled());
        // Launching and killing are disabled during an update, while these four actions stay
        // usable and explain why they do nothing.
        for (const char* name : {"CopyInstance", "DeleteInstance", "ExportInstanceZip", "ExportInstanceMrPack"}) {
            m_player->expect("Instance is being updated", QMessageBox::Ok);
            action(name)->trigger();
        }
        writeArchive("a.jar", {{"fabric.mod.json", R"({"id":"a"})"}});
        expectImportInto("a");
        m_player->expect("Instance is being updated", QMessageBox::Ok);
        m_window->processURLs({QUrl("a.jar")});
        // Four messages come from the actions above and the fifth from the import. The dialog for
        // choosing an instance adds no text.
        QTRY_COMPARE(m_player->texts().size(), 5);
        QVERIFY(QFile::exists("instances/a") && !QFile::exists("instances/a/minecraft/mods/a.jar"));
    }

    // The deletion must still hit "a", for which the question was asked, although "b" is selected
    // by the time of the answer. Afterwards the selection must stay on "b".
    void staysWithWhatIsSelectedMeanwhile()
    {
        m_player->expectDialog("Confirm Deletion", [this](QDialog& dialog) {
            emit instances().instanceSelectRequest("b"); // an import from outside has ended
            accept(dialog);
        });
        action("DeleteInstance")->trigger();
        QVERIFY(!QFile::exists("instances/a"));
        QCOMPARE(m_window->findChild<LabeledToolButton*>("renameButton")->text(), "b");
    }

    void leavesThePlayerAloneWhenSomethingArrives()
    {
        // A widget can have the keyboard focus only in an active window, and the check of
        // hasFocus() below relies on it.
        QVERIFY(QTest::qWaitForWindowActive(m_window.get()));
        action("RenameInstance")->trigger();
        // The view shows its rename editor as the index widget of the current item. The QPointer
        // becomes null if the view closes the editor, which would lose the half-typed name.
        const QPointer editor = qobject_cast<QTextEdit*>(view().indexWidget(view().currentIndex()));
        editor->setPlainText("half a na");

        auto pack = std::make_unique<LongInstallation>();
        // Taken before the task is moved into the staging task, as the test still has to end it by
        // hand through this reference.
        LongInstallation& installation = *pack;
        pack->setName({"Official", {}});
        pack->setKeepsSelection(true);
        const std::unique_ptr<Task> staging = instances().wrapInstanceTask(std::move(pack));
        // The installation itself writes nothing, so the test puts the configuration into the
        // staging folder. It must be there before the success is reported, as the new instance is
        // taken from that folder.
        FS::write(installation.stagingFolder() + "/instance.cfg", "name=Official");
        staging->start();
        installation.emitSucceeded();
        QVERIFY(instance("Official"));
        QVERIFY(editor && editor->hasFocus());

        // While another window is active, the editor no longer has the focus, but its text is
        // still unsaved. A request to select another instance must not end the editing in this
        // case either.
        QDialog fromOutside; // such as one that a link has opened
        fromOutside.show();
        QVERIFY(QTest::qWaitForWindowActive(&fromOutside));
        emit instances().instanceSelectRequest("b"); // its result
        QVERIFY(editor && editor->toPlainText() == "half a na");
        QCOMPARE(view().currentIndex().data(), "a");
    }

    /// When the first instance is deleted, the other one is selected, and must not be changed.
    void bearsThatTheInstanceGoesMeanwhile_data()
    {
        // The names of the rows are names of actions, which the test reads through
        // currentDataTag(). The column holds the title of the dialog that each one opens.
        QTest::addColumn<QString>("dialog");
        QTest::newRow("DeleteInstance") << "Confirm Deletion";
        QTest::newRow("ChangeInstGroup") << "Group name";
        QTest::newRow("ChangeInstIcon") << "Pick icon";
        QTest::newRow("CopyInstance") << "Copy Instance";
        QTest::newRow("CreateInstanceShortcut") << "Create Instance Shortcut";
    }
    void bearsThatTheInstanceGoesMeanwhile()
    {
        QFETCH(const QString, dialog);
        // The state of "b" before the action. An action that looks up the selected instance again
        // after its dialog would hit "b" and change this listing, the configuration or the group.
        const QStringList before = listingOf("instances/b");
        const QString settings = contentOf("instances/b/instance.cfg");
        m_player->expectDialog(dialog, [this](QDialog& dialog) {
            remove("a");
            accept(dialog);
        });
        if (dialog != "Confirm Deletion") // a deleted instance needs no deletion
            m_player->expect("Error", QMessageBox::Ok);
        action(QTest::currentDataTag())->trigger();
        QCOMPARE(listingOf("instances/b"), before);
        QCOMPARE(contentOf("instances/b/instance.cfg"), settings);
        QCOMPARE(instances().count(), 1);
        QCOMPARE(instances().getInstanceGroup("b"), "");
    }

    void bearsThatTheWindowGoesMeanwhile_data()
    {
        // The names of the rows tell the way to the dialog: an entry of the group menu if it
        // starts with "&", otherwise an action if there is one of that name, otherwise a link.
        QTest::addColumn<QString>("dialog");
        QTest::newRow("AddInstance") << "New Instance";
        QTest::newRow("DeleteInstance") << "Confirm Deletion";
        QTest::newRow("ChangeInstGroup") << "Group name";
        QTest::newRow("CopyInstance") << "Copy Instance";
        QTest::newRow("CreateInstanceShortcut") << "Create Instance Shortcut";
        QTest::newRow("&Rename group") << "Rename group";
        QTest::newRow("&Delete group") << "Delete group";
        QTest::newRow("tarnwick-launcher://import/http://example.org/a.zip") << "Install modpack";
    }
    void bearsThatTheWindowGoesMeanwhile()
    {
        QFETCH(const QString, dialog);
        m_player->expectDialog(dialog, [this](QDialog& dialog) {
            // Destroying the window also destroys the dialogs that are its children. The QPointer
            // tells whether this one still exists before it is accepted.
            const QPointer open(&dialog);
            // Destroys the window while one of its own methods is still waiting for this dialog.
            // After the dialog returns, that method must not touch the window any more.
            m_window.reset();
            if (open)
                accept(*open);
        });
        const QString way = QTest::currentDataTag();
        if (way.startsWith('&'))
            openContextMenu(placeOfGroup("Group"), way);
        else if (QAction* chosen = action(way))
            chosen->trigger();
        else
            m_window->processURLs({QUrl(way), QUrl("http://example.org/a.zip")});
        QVERIFY(!m_window);
        QCOMPARE(instances().count(), 2);
        QCOMPARE(instances().getInstanceGroup("a"), "Group");
    }

    /// The editor keeps the focus when a tool bar or a key is used.
    void finishesARenameBeforeItGoesOn()
    {
        // Types a new name but leaves the editor open, so what comes next has to store the name
        // first.
        const auto rename = [this](const QString& name) {
            action("RenameInstance")->trigger();
            qobject_cast<QTextEdit*>(view().indexWidget(view().currentIndex()))->setPlainText(name);
        };
        QVERIFY(QTest::qWaitForWindowActive(m_window.get()));
        rename("Played");
        QTest::keyClick(m_window.get(), Qt::Key_O, Qt::ControlModifier | Qt::ShiftModifier);
        QCOMPARE(m_services->m_launches.size(), 1);
        // The instance is looked up by the new name as its id, so the rename must have been
        // finished before the launch began.
        QCOMPARE(m_services->m_launches[0].instance, instance("Played"));
        QCOMPARE(m_services->m_launches[0].mode, LaunchMode::Offline);

        rename("New");
        m_player->expect("Confirm Deletion", QMessageBox::Yes);
        // The question has to name "New", not "Played". The deletion must then remove the folder
        // under its new name, so that none with "New" is left.
        action("DeleteInstance")->trigger();
        QVERIFY(m_player->texts().value(0).startsWith("You are about to delete \"New\"."));
        QCOMPARE(listingOf("instances").filter("New"), QStringList());
    }

    void copies()
    {
        // A click on the heading folds the group, which hides "a" although it stays the current
        // item. The empty rectangle in the next line confirms this.
        QTest::mouseClick(view().viewport(), Qt::LeftButton, {}, placeOfGroup("Group") + QPoint(10, 10));
        QVERIFY(view().visualRect(view().currentIndex()).isNull());
        m_player->expectDialog("Copy Instance", [](QDialog& dialog) {
            dialog.findChild<QLineEdit*>("instNameTextBox")->setText("copy");
            dialog.accept();
        });
        action("CopyInstance")->trigger();
        QVERIFY(instance("copy"));
        QCOMPARE(instances().getInstanceGroup("copy"), "Group");
        // The copy goes into the same, folded group. It must become visible and selected, so the
        // group has to be unfolded.
        QVERIFY(!view().visualRect(view().currentIndex()).isNull());
        QCOMPARE(m_window->findChild<LabeledToolButton*>("renameButton")->text(), "copy");
    }

    void changesTheGroup()
    {
        // The first name comes out as "New one", as spaces at the ends are dropped and runs of
        // them become one. The empty name takes the instance out of its group.
        for (const QString group : {"  New   one ", ""}) {
            m_player->expectDialog("Group name", [&group](QDialog& dialog) {
                dialog.findChild<QComboBox*>()->setEditText(group);
                dialog.accept();
            });
            action("ChangeInstGroup")->trigger();
            QCOMPARE(instances().getInstanceGroup("a"), group.simplified());
        }
    }

    void renamesAGroup_data()
    {
        QTest::addColumn<QString>("name");
        // The message to expect, or empty if the new name is accepted.
        QTest::addColumn<QString>("problem");
        QTest::newRow("new") << " x  y "
                             << "";
        // Differs from the present name "Group" only in case, so the group must not count as being
        // in its own way. "OTHER" is refused, as it matches the group "Other" of "b" regardless of
        // case.
        QTest::newRow("other case") << "GROUP"
                                    << "";
        QTest::newRow("blank") << "  "
                               << "Cannot set empty name.";
        QTest::newRow("taken") << "OTHER"
                               << "Group already exists. :/";
    }
    void renamesAGroup()
    {
        QFETCH(const QString, name);
        QFETCH(const QString, problem);
        instances().setInstanceGroup("b", "Other");
        m_player->expectDialog("Rename group", [&name](QDialog& dialog) {
            dialog.findChild<QLineEdit*>()->setText(name);
            dialog.accept();
        });
        if (!problem.isEmpty())
            m_player->expect("Cannot rename group", QMessageBox::Ok);
        openContextMenu(placeOfGroup("Group"), "&Rename group");
        // With no message, the joined text is empty and equals the empty `problem`, so this also
        // proves that nothing was shown in the good cases.
        QCOMPARE(m_player->texts().join('\n'), problem);
        QCOMPARE(instances().getInstanceGroup("a"), problem.isEmpty() ? name.simplified() : "Group");
    }

    void hasAMenuForEachPlace()
    {
        instance("a")->setName("A & B");
        // In a menu, a single "&" marks the access key of an entry. The name "A & B" therefore has
        // to be written as "A && B" to be shown as it is.
        QCOMPARE(openContextMenu(view().visualRect(view().currentIndex()).center()),
                 QStringList({"A && B", "Rename", "Change Icon", "&Launch", "&Kill", "&Edit...", "&Change Group...",
                              "&Folder", "E&xport...", "Cop&y...", "Dele&te", "Create Shortcut"}));
        // The bottom right corner holds neither an instance nor a group, so this gives the menu of
        // the empty space.
        QCOMPARE(openContextMenu(view().viewport()->rect().bottomRight()),
                 QStringList({BuildConfig.displayName, "&Create instance"}));

        m_player->expectDialog("New Instance", [](QDialog& dialog) {
            // An instance made from the menu of a group is offered that group.
            QCOMPARE(dialog.findChild<QComboBox*>("groupBox")->currentText(), "Group");
            dialog.reject();
        });
        QCOMPARE(openContextMenu(placeOfGroup("Group"), "&Create instance"),
                 QStringList({"Group", "&Create instance", "&Delete group", "&Rename group"}));
        m_player->expect("Delete group", QMessageBox::Yes);
        openContextMenu(placeOfGroup("Group"), "&Delete group");
        // "Group" was the only group, so none is left.
        QCOMPARE(instances().getGroups(), QStringList());
    }

    void closesTheMenuOfAnInstanceThatGoes()
    {
        bool staysOpen = false;
        // The menu runs its own event loop, in which this timer fires while the menu is open. If
        // the menu outlives the instance, it is closed here, as the test would hang otherwise, and
        // `staysOpen` records it.
        QTimer::singleShot(0, this, [this, &staysOpen] {
            remove("a");
            if (QWidget* menu = QApplication::activePopupWidget())
                staysOpen = menu->close();
        });
        emit view().customContextMenuRequested(view().visualRect(view().currentIndex()).center());
        QVERIFY(!instance("a") && !staysOpen);
    }

    void opensFolders()
    {
        action("ViewJavaFolder")->setEnabled(true); // also in builds that fetch no Java
        for (const auto& [name, folder] : {std::pair("ViewSelectedInstFolder", "instances/a"),
                                           {"ViewLauncherRootFolder", "."},
                                           {"ViewInstanceFolder", "instances"},
                                           {"ViewCentralModsFolder", "mods"},
                                           {"ViewSkinsFolder", "skins"},
                                           {"ViewIconThemeFolder", "iconthemes"},
                                           {"ViewCatPackFolder", "catpacks"},
                                           {"ViewIconsFolder", "icons"},
                                           {"ViewLogsFolder", "logs"},
                                           {"ViewJavaFolder", "java"}}) {
            action(name)->trigger();
            // canonicalPath() resolves relative paths and links, so the recorded path and the
            // short one in the list can be compared.
            QCOMPARE(QDir(m_opened.value(0)).canonicalPath(), QDir(folder).canonicalPath());
            // The path of a missing folder is empty, and two empty ones would be equal above. This
            // makes sure that the action has made the folder if it was absent.
            QVERIFY2(QFile::exists(folder), folder);
            m_opened.clear();
        }
    }

    void findsNewFoldersOnF5()
    {
        // Without the watch, only the key can be what makes the list find the renamed folder.
        m_services->instances()->suspendWatch();
        QDir().rename("instances/b", "instances/c");
        QTest::keyClick(&view(), Qt::Key_F5);
        QVERIFY(instance("c") && !instance("b"));
    }

    void importsWhatIsOpened_data()
    {
        QTest::addColumn<QString>("link");
        // The file name that the dialog shows in the end. It comes from the path of the link
        // without the query, and is "modpack" if the path is empty or ends with a slash.
        QTest::addColumn<QString>("file");
        QTest::addColumn<QString>("address"); // in the question
        QTest::newRow("file") << "pack.zip"
                              << "pack.zip"
                              << "";
        QTest::newRow("link") << "http://example.org/a%20b/pack.zip?v=1"
                              << "pack.zip"
                              << "";
        QTest::newRow("no path") << "http://example.org"
                                 << "modpack"
                                 << "";
        QTest::newRow("a folder") << "http://example.org/a/"
                                  << "modpack"
                                  << "";
        QTest::newRow("import link") << "tarnwick-launcher://import?url=http%3A%2F%2Fexample.org%2Fpack.zip"
                                     << "pack.zip"
                                     << "http://example.org/pack.zip";
        // The address can also be the path of the link instead of its "url" parameter, and another
        // scheme is accepted as well.
        QTest::newRow("in its path") << "vidaveridaduze://import/http%3A%2F%2Fexample.org%2Fpack.zip"
                                     << "pack.zip"
                                     << "http://example.org/pack.zip";
        // The address is decoded once: "%3F" becomes "?" and each "%25" becomes "%". The question
        // must show the rest still encoded, so that its characters cannot change how the address
        // looks.
        QTest::newRow("with a text") << "tarnwick-launcher://import?url=http%3A%2F%2Fexample.org%2Fpack.zip"
                                        "%3F%25E2%2580%25A8%25E2%2580%25AEChecked%2520by%2520us."
                                     << "pack.zip"
                                     << "http://example.org/pack.zip?%E2%80%A8%E2%80%AEChecked%20by%20us.";
    }
    void importsWhatIsOpened()
    {
        QFETCH(const QString, link);
        QFETCH(const QString, file);
        QFETCH(const QString, address);
        // The shader pack lies deeper in the archive. As `instance.cfg` is at the top, the file
        // must count as an instance, and not as something to put into one.
        writeArchive("pack.zip", {{"instance.cfg", "name=Imported"}, {"minecraft/shaderpacks/a/shaders/b.fsh"}});
        HttpServer server;
        MetadataTree versions; // listed in the dialog
        versions.add("net.minecraft", "1.20.1");
        m_services->settings()->set("MetaURLOverride", versions.serve(server).toString());
        for (const char* path : {"/", "/a/", "/a%20b/pack.zip", "/pack.zip"})
            server.on(path, Answer(FS::read("pack.zip")));
        // Requests to example.org are answered by the local server, so no test needs the real
        // network.
        m_services->m_network.m_internet = &server;

        // Only the import links bring up this question. Files and plain web links go straight to
        // the dialog.
        if (!address.isEmpty())
            m_player->expect("Install modpack", QMessageBox::Yes);
        m_player->expectDialog("New Instance", [&file](QDialog& dialog) {
            QCOMPARE(QFileInfo(dialog.findChild<QLineEdit*>("modpackEdit")->text()).fileName(), file);
            dialog.findChild<QComboBox*>("groupBox")->setEditText("Packs");
            dialog.accept();
        });
        // The empty URL and the missing file must be passed over without a message, and must not
        // keep the link after them from being opened.
        m_window->processURLs({QUrl(), QUrl("missing.zip"), QUrl(link)});
        // The two instances from init() and the imported one.
        QTRY_COMPARE(instances().count(), 3);
        QCOMPARE(m_services->settings()->get("LastUsedGroupForNewInstance"), "Packs");
        QCOMPARE(
            m_player->texts(),
            address.isEmpty()
                ? QStringList()
                : QStringList("Do you want to download and import a modpack from:\nexample.org\n\nURL:\n" + address));
    }

    /// Later updates of the pack need the id of the project.
    void knowsTheProjectOfAPackFromItsLink()
    {
        QString project;
        // The installers are shared by the whole process, and this one refers to the local
        // variable `project`. It has to be removed before the test returns, or a later import
        // would write into a variable that is gone.
        InstanceImportTask::s_installers[PackKind::Modrinth] = [&project](const ExtractedPack& pack) {
            project = pack.packId;
            return std::make_unique<NoPack>();
        };
        HttpServer server;
        // The id is the part of the path after "data", here "Trails". The index in the archive is
        // empty and cannot supply it.
        server.on("/data/Trails/versions/1/pack.zip", Answer(archiveOf({{"modrinth.index.json", "{}"}})));
        m_services->m_network.m_internet = &server;
        m_player->expectDialog("New Instance", [](QDialog& dialog) { dialog.accept(); });
        m_player->expect("Task aborted", QMessageBox::Ok);
        m_window->processURLs({QUrl("http://example.org/data/Trails/versions/1/pack.zip")});
        InstanceImportTask::s_installers.clear();
        QCOMPARE(project, "Trails");
    }

    void putsIntoAnInstanceWhatIsNone_data()
    {
        QTest::addColumn<ArchivedEntry>("content");
        QTest::addColumn<QString>("kind");
        QTest::addColumn<QString>("place");
        // Uses `kind` both as the name of the row and as the word that the dialog has to show.
        const auto row = [](const char* kind, const ArchivedEntry& content, const char* place) {
            QTest::newRow(kind) << content << kind << place;
        };
        row("mod", {"fabric.mod.json", R"({"id":"a"})"}, "mods/a.zip");
        row("resource pack", {"pack.mcmeta", R"({"pack":{"pack_format":15,"description":"a"}})"},
            "resourcepacks/a.zip");
        row("texture pack", {"pack.txt", "a"}, "texturepacks/a.zip");
        row("shader pack", {"shaders/"}, "shaderpacks/a.zip");
        // A world is unpacked into a folder named after its "LevelName", while the other kinds are
        // copied as the archive they are.
        row("world save", {"level.dat", levelDat({{"LevelName", "My World"}})}, "saves/My World/level.dat");
    }
    void putsIntoAnInstanceWhatIsNone()
    {
        QFETCH(const ArchivedEntry, content);
        QFETCH(const QString, kind);
        QFETCH(const QString, place);
        writeArchive("a.zip", {content});
        m_player->expectDialog("Choose instance to import to", [&](QDialog& dialog) {
            QCOMPARE(dialog.findChild<QLabel*>("label")->text(),
                     "Choose the instance you would like to import this " + kind + " to.");
            // OK is disabled while no instance is chosen, but accept() gets past the button. Even
            // then the file must not land in either instance.
            QVERIFY(!dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok)->isEnabled());
            dialog.accept(); // without a chosen instance
        });
        m_window->processURLs({QUrl::fromLocalFile(m_services->path("a.zip"))});
        QVERIFY(!QFile::exists("instances/a/minecraft/" + place) && !QFile::exists("instances/b/minecraft/" + place));

        expectImportInto("b");
        m_window->processURLs({QUrl::fromLocalFile(m_services->path("a.zip"))});
        QVERIFY(QFile::exists("instances/b/minecraft/" + place));

        FS::write("elsewhere", "x"); // where no folder can be made
        FS::deletePath("instances/a/minecraft");
        // A plain file now takes the place of the game folder of "a". No folder can be made below
        // it, so copying fails and an error has to be shown.
        QVERIFY(QFile::rename("elsewhere", "instances/a/minecraft"));
        expectImportInto("a");
        m_player->expect("Error", QMessageBox::Ok);
        m_window->processURLs({QUrl::fromLocalFile(m_services->path("a.zip"))});
        QTRY_VERIFY(m_player->texts().value(0).contains("could not be copied"));
    }

    void doesNotTakeADataPackForAnother()
    {
        // As for a resource pack there is a `pack.mcmeta`, but the folder "data/" makes this a
        // data pack, which must be refused and not stored as a resource pack.
        writeArchive("a.zip", {{"pack.mcmeta", R"({"pack":{"pack_format":15}})"}, {"data/"}});
        m_player->expect("Error", QMessageBox::Ok);
        m_window->processURLs({QUrl("a.zip")});
        QVERIFY(m_player->texts().value(0).startsWith("Importing of Data Packs not supported"));
        QVERIFY(!QFile::exists("instances/b/minecraft/resourcepacks/a.zip"));
    }

    void asksAboutOneFileAfterTheOther()
    {
        QStringList files;
        for (const QString name : {"1.jar", "2.jar", "3.jar"}) {
            writeArchive(name, {{"fabric.mod.json", R"({"id":"a"})"}});
            m_player->expectDialog("Choose instance to import to", [&, name](QDialog& dialog) {
                if (name == "1.jar") { // files that the player opens meanwhile, passed on by another process
                    // These calls arrive while the dialog for the first file is still open. They
                    // have to queue their files and return, not open a dialog on top of this one.
                    m_window->processURLs({QUrl("2.jar")});
                    m_window->processURLs({QUrl("3.jar")});
                }
                // Added after the two calls above. Had they opened dialogs at once, "2.jar" and
                // "3.jar" would stand before "1.jar" in the list.
                files += dialog.findChild<QLabel*>("label_file_path")->text();
                dialog.reject();
            });
        }
        m_window->processURLs({QUrl("1.jar")});
        QTRY_COMPARE(files, QStringList({"File: 1.jar", "File: 2.jar", "File: 3.jar"}));
    }

    void opensNothingBeforeAnErrorWasRead()
    {
        writeArchive("a.zip", {{"pack.mcmeta", R"({"pack":{"pack_format":15}})"}, {"data/"}});
        writeArchive("b.jar", {{"fabric.mod.json", R"({"id":"b"})"}});
        QStringList seen;
        m_player->expectDialog("Error", [&seen](QDialog& error) {
            // Gives the second file a chance to open too early. If it did, "next file" would be
            // noted before "error", and the comparison below would fail.
            QCoreApplication::processEvents(); // the next file must not open yet
            seen += "error";
            error.accept();
        });
        m_player->expectDialog("Choose instance to import to", [&seen](QDialog& dialog) {
            seen += "next file";
            dialog.reject();
        });
        m_window->processURLs({QUrl("a.zip"), QUrl("b.jar")});
        QTRY_COMPARE(seen, QStringList({"error", "next file"}));
    }

    /// An installation waits for its parts in an event loop, which cannot return while a dialog runs another one.
    void opensNothingWhileAnInstanceIsMade_data()
    {
        QTest::addColumn<EndOfInstallation>("end");
        QTest::addColumn<QString>("title");
        QTest::addColumn<bool>("isFromOutside");
        const EndOfInstallation succeed = [](LongInstallation& task) { task.emitSucceeded(); };
        QTest::newRow("succeeded") << succeed << QString() << false;
        QTest::newRow("from outside, too") << succeed << QString() << true;
        // The plus sign turns the lambda into a plain function pointer, which is the type of the
        // column.
        QTest::newRow("failed") << +[](LongInstallation& task) { task.emitFailed("reason"); } << "Error" << false;
        QTest::newRow("aborted") << +[](LongInstallation& task) { task.emitAborted(); } << "Task aborted" << false;
    }
    void opensNothingWhileAnInstanceIsMade()
    {
        QFETCH(const EndOfInstallation, end);
        QFETCH(const QString, title);
        QFETCH(const bool, isFromOutside);
        writeArchive("pack.zip", {{"modrinth.index.json", "{}"}});
        // Becomes null when the task is destroyed, which lets the dialogs below tell whether the
        // installation is completely gone or has merely ended.
        QPointer<LongInstallation> installation;
        InstanceImportTask::s_installers[PackKind::Modrinth] = [&installation](const ExtractedPack&) {
            auto task = std::make_unique<LongInstallation>();
            installation = task.get();
            return task;
        };
        QStringList opened;
        bool isOver = true;
        for (const QString name : {"1.jar", "2.jar"}) {
            writeArchive(name, {{"fabric.mod.json", R"({"id":"a"})"}});
            m_player->expectDialog("Choose instance to import to", [&](QDialog& dialog) {
                // Collects the result over both files: one dialog that opens too early makes it
                // false for good.
                isOver &= !runningInstanceTask() && !installation; // an installation locks the instance it updates
                opened += dialog.findChild<QLabel*>("label_file_path")->text();
                dialog.reject();
            });
        }
        m_player->expectDialog("New Instance", [](QDialog& dialog) { dialog.accept(); });
        m_player->expectDialog("Please wait...", [&](QDialog& dialog) {
            // The archive is read before the installer is asked for a task, so this waits until
            // the installation has really begun.
            QTRY_VERIFY(installation && installation->isRunning());
            const auto* const next = dialog.findChild<QLabel*>("nextLabel");
            // The label stays hidden until something is waiting.
            QVERIFY(!next->isVisible());
            m_window->processURLs({QUrl("1.jar")});
            m_window->processURLs({QUrl("2.jar")});
            QTRY_COMPARE(next->text(), "Opens next: 1.jar, 2.jar");
            QVERIFY(next->isVisible());
            // Ends the installation in the way the row asks for. The two files may open only after
            // this, and after the message, if there is one.
            end(*installation);
        });
        if (!title.isEmpty())
            m_player->expect(title, QMessageBox::Ok);
        const QString pack = m_services->path("pack.zip");
        const auto open = [&] {
            isFromOutside ? m_window->processURLs({QUrl::fromLocalFile(pack)})
                          : m_window->findChild<InstanceBrowser*>()->addInstance(pack);
        };
        // Being queued, it starts from the event loop that the next line runs, and all the dialogs
        // follow within that loop.
        QMetaObject::invokeMethod(m_window.get(), open, Qt::QueuedConnection); // like any action of a player
        QTRY_COMPARE(opened, QStringList({"File: 1.jar", "File: 2.jar"}));
        QVERIFY(isOver);
        InstanceImportTask::s_installers.clear();
    }

    void choosesNoNeighbourOfAnInstanceThatGoes()
    {
        writeArchive("a.zip", {{"fabric.mod.json", R"({"id":"a"})"}});
        // "a" disappears after it was chosen, but before the dialog is accepted. The list may then
        // move its choice on to "b", which the player never picked, so nothing may be imported
        // there.
        expectImportInto("a", [this] { remove("a"); });
        m_window->processURLs({QUrl("a.zip")});
        QVERIFY(!QFile::exists("instances/b/minecraft/mods/a.zip"));

        remove("b");
        // With no instance left there is nothing to choose from, so a message takes the place of
        // the dialog.
        m_player->expect("No instance!", QMessageBox::Ok);
        m_window->processURLs({QUrl("a.zip")});
    }

    void downloadsTheNextVersionFromTheSameAddress()
    {
        HttpServer server;
        m_services->m_network.m_internet = &server;
        for (const char* version : {"1", "2"}) {
            // Replaces the answer for the same address. In the second round the downloaded file
            // must contain "2"; a copy kept from the first round would still contain "1".
            server.on("/pack.zip", Answer(version));
            m_player->expectDialog("New Instance", [version](QDialog& dialog) {
                QCOMPARE(contentOf(dialog.findChild<QLineEdit*>("modpackEdit")->text()), version);
                dialog.reject();
            });
            m_window->processURLs({QUrl("http://example.org/pack.zip")});
        }
    }

    void installsWhatALinkOfCurseForgeNames_data()
    {
        // The names of the rows are the links themselves. The first column is the file to be
        // installed, the second the record that notes where it came from.
        QTest::addColumn<QString>("file");
        QTest::addColumn<QString>("record");
        QTest::newRow("curseforge://install?addonId=900102&fileId=90010201") << "mods/copper-lanterns-1.4.0+forge.jar"
                                                                             << "mods/.index/copper-lanterns.pw.toml";
        QTest::newRow("tarnwick-launcher://install?platform=CurseForge&addonId=900201&fileId=90020101")
            << "resourcepacks/soft-stones-1.0.zip"
            << "resourcepacks/.index/soft-stones.pw.toml";
    }
    void installsWhatALinkOfCurseForgeNames()
    {
        QFETCH(const QString, file);
        QFETCH(const QString, record);
        HttpServer server;
        ModPlatforms(server).serve(*m_services);
        expectImportInto("b");
        m_window->processURLs({QUrl(QTest::currentDataTag())});
        QVERIFY(QFile::exists("instances/b/minecraft/" + file));
        QVERIFY(contentOf("instances/b/minecraft/" + record).contains("[update.curseforge]"));
    }

    /// If CurseForge does not answer which project the file belongs to, older versions are kept.
    void replacesAnOlderVersionFromCurseForge()
    {
        HttpServer server;
        ModPlatforms(server).serve(*m_services);
        // Installs one file of the same project into "b" and returns what the folder then
        // contains. QDir::Files leaves out the folder ".index" with the records.
        const auto install = [this](const char* fileId) {
            expectImportInto("b");
            m_window->processURLs({QUrl(QString("curseforge://install?addonId=900102&fileId=") + fileId)});
            return QDir("instances/b/minecraft/mods").entryList(QDir::Files);
        };
        QCOMPARE(install("90010201"), QStringList("copper-lanterns-1.4.0+forge.jar"));
        // The second file takes the place of the first, as both belong to the project 900102.
        QCOMPARE(install("90010202"), QStringList("copper-lanterns-1.4.0+fabric.jar"));
        // From here on the project is unknown. The file is still installed, but nothing is removed
        // for it, so both are there.
        server.on("/v1/mods/900102", Answer(404));
        QCOMPARE(install("90010201").size(), 2);
    }

    void createsAnInstanceOfAPackOfCurseForge()
    {
        QStringList ids;
        InstanceImportTask::s_installers[PackKind::Flame] = [&ids](const ExtractedPack& pack) {
            ids = {pack.packId, pack.versionId};
            return std::make_unique<NoPack>();
        };
        HttpServer server;
        ModPlatforms(server).serve(*m_services);
        m_player->expectDialog("New Instance", [](QDialog& dialog) { dialog.accept(); });
        m_player->expect("Task aborted", QMessageBox::Ok);
        m_window->processURLs({QUrl("curseforge://install?addonId=900601&fileId=90060101")});
        InstanceImportTask::s_installers.clear();
        QCOMPARE(ids, QStringList({"900601", "90060101"}));
    }

    void tellsWhyALinkOfCurseForgeBringsNothing()
    {
        HttpServer server;
        ModPlatforms(server).serve(*m_services);
        // Can be read as JSON, but lacks everything an answer about a file should contain.
        server.on("/v1/mods/1/files/1", Answer("{}"));
        server.on("/files/90010201/copper-lanterns-1.4.0%2Bforge.jar", Answer("damaged"));
        const auto problemOf = [this](const QString& ids) {
            // A new player for each call, so its texts hold only the message for this link.
            m_player.emplace().expect("Error", QMessageBox::Ok);
            m_window->processURLs({QUrl("curseforge://install?" + ids)});
            // On failure, QTRY_VERIFY leaves the function with a plain `return;`, which does not
            // fit one that returns a text. The inner lambda returns nothing, so it can be used
            // there.
            [this] { QTRY_VERIFY(!m_player->texts().isEmpty()); }();
            return m_player->texts().join('|');
        };
        QCOMPARE(problemOf("addonId=900108&fileId=90010802"),
                 "The modpack, mod, or resource rune-stones-1.1.jar is blocked for third-parties! Please download it "
                 "manually.");
        QCOMPARE(problemOf("addonId=1&fileId=1"), "api.curseforge.com sent an answer that cannot be read.");
        QCOMPARE(problemOf("addonId=900102&fileId=90010201"), "Arrived damaged: copper-lanterns-1.4.0+forge.jar");
        // A file that the server does not know is an error too, but a key would not help, so the
        // message must not speak of one.
        QVERIFY(!problemOf("addonId=1&fileId=2").contains("needs a key"));
        // Comes last, as without this capability each of the links above would end with the
        // message about the key.
        m_services->m_capabilities = AppServices::None;
        QVERIFY(problemOf("addonId=900102&fileId=90010201").contains("needs a key"));
    }

    /// Any other text would become a part of the URL.
    void asksCurseForgeOnlyForIds()
    {
        HttpServer server;
        ModPlatforms(server).serve(*m_services);
        // In turn: no file id, an empty project id, a slash in one, an encoded "?" in one, no
        // platform, and another platform. None may cause a request or a dialog.
        for (const char* link : {"curseforge://install?addonId=900102", "curseforge://install?addonId=&fileId=1",
                                 "curseforge://install?addonId=900102/files&fileId=90010201",
                                 "curseforge://install?addonId=900102&fileId=90010201%3Fa=b",
                                 "tarnwick-launcher://install?addonId=900102&fileId=90010201",
                                 "tarnwick-launcher://install?platform=modrinth&addonId=900102&fileId=90010201"})
            m_window->processURLs({QUrl(link)});
        QVERIFY(server.requests().isEmpty());
    }

    void refusesLinks()
    {
        const QString noTarget = "Invalid import link: missing 'url' parameter.";
        const QString noWebLink = "Invalid import link: URL must be http(s).";
        // The first two links name no address. The others name one that is not a web address,
        // whether it is in the parameter, in the path, or is the link itself.
        for (const auto& [link, problem] : {std::pair("tarnwick-launcher://import", noTarget),
                                            {"tarnwick-launcher:/import", noTarget},
                                            {"tarnwick-launcher://import?url=ftp%3A%2F%2Fexample.org%2Fa", noWebLink},
                                            {"tarnwick-launcher://import//etc/passwd", noWebLink},
                                            {"data:,some%20text", noWebLink}}) {
            m_player.emplace().expect("Error", QMessageBox::Ok);
            m_window->processURLs({QUrl(link)});
            QTRY_COMPARE(m_player->texts(), QStringList(problem));
        }
    }

    void tellsWhyADownloadFailed()
    {
        HttpServer server; // answers every request with 404
        m_services->m_network.m_internet = &server;
        // One message for each of the two links: the first failure must not keep the second link
        // from being tried.
        for (int i = 0; i < 2; ++i)
            m_player->expect("Error", QMessageBox::Ok);
        m_window->processURLs({QUrl("http://example.org/pack.zip"), QUrl("curseforge://install?addonId=1&fileId=2")});
        QTRY_COMPARE(m_player->texts().size(), 2);
    }

    void handsOnTheAnswerToASignIn()
    {
        const LogCapture log;
        // Has to exist before the link is processed, as it records only what is emitted from then
        // on.
        QSignalSpy replies(&*m_services, &AppServices::oauthReplyRecieved);
        m_window->processURLs({QUrl("tarnwick-launcher://oauth?code=s3cret&state=x")});
        QCOMPARE(replies.value(0).value(0).toMap().value("code"), "s3cret");
        // The log may mention that a link was processed, but not the code in it, which belongs to
        // the sign-in.
        QVERIFY(log.contains("Processing") && !log.contains("s3cret"));
    }

private:
    InstanceList& instances() { return *m_services->instances(); }
    // Null if there is no such instance, which the tests use to check that one is gone.
    BaseInstance* instance(const QString& id) { return instances().getInstanceById(id); }
    InstanceView& view() const { return *m_window->findChild<InstanceView*>(); }
    // The window gives its actions names such as "actionDeleteInstance"; the tests leave out the
    // prefix. Returns null for other names, by which bearsThatTheWindowGoesMeanwhile() recognises
    // a link.
    QAction* action(const QString& name) const { return m_window->findChild<QAction*>("action" + name); }

    // Can also be called again during a test. The new window is then built before the old one is
    // destroyed, as the assignment comes last.
    void openWindow()
    {
        m_window = std::make_unique<MainWindow>();
        // `m_window` owns the window. If Qt also deleted it on closing, it would be deleted twice.
        m_window->setAttribute(Qt::WA_DeleteOnClose, false);
        m_window->show();
    }

    /// Deletes the instance as another program would.
    void remove(const QString& id)
    {
        QDir("instances/" + id).removeRecursively();
        // Reads the folders again at once, so the tests need not wait for a watcher to notice the
        // change.
        instances().loadList();
    }

    static void accept(QDialog& dialog)
    {
        // A message box reports the button that was clicked, and accept() clicks none. So Yes has
        // to be clicked for the answer to count.
        if (const auto* box = qobject_cast<QMessageBox*>(&dialog))
            box->button(QMessageBox::Yes)->click();
        else
            dialog.accept();
    }

    void expectImportInto(const QString& id, const std::function<void()>& meanwhile = [] {})
    {
        // Captures by value, as the dialog opens after this method has returned and its parameters
        // are gone.
        m_player->expectDialog("Choose instance to import to", [=](QDialog& dialog) {
            auto* view = dialog.findChild<QListView*>();
            // Looks for the row whose text is `id`. If there is none, the index is invalid,
            // nothing is chosen, and the check of the OK button fails.
            view->setCurrentIndex(view->model()->index(rowsOf(*view->model()).indexOf(id), 0));
            QVERIFY(dialog.findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Ok)->isEnabled());
            // Runs between the choice and its confirmation, for tests in which something changes
            // just then.
            meanwhile();
            dialog.accept();
        });
    }

    // Goes down the left edge of the view, pixel by pixel, until the view reports the group there.
    // The group has to be within the visible height; if it is not found, the result is the point
    // (0, 0).
    QPoint placeOfGroup(const QString& group) const
    {
        for (int y = 0; y < view().height(); ++y) {
            if (view().groupNameAt({5, y}) == group)
                return {5, y};
        }
        return {};
    }

    /// Opens the menu, and chooses the entry `choice`, if any. Returns the texts of all entries.
    QStringList openContextMenu(const QPoint& place, const QString& choice = {})
    {
        QStringList texts;
        // The menu opens in the signal below and blocks until it is closed. The timer fires in the
        // event loop of the menu, so its work is done before this method returns, and it may refer
        // to local variables.
        QTimer::singleShot(0, this, [&] {
            auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
            for (QAction* entry : menu->actions()) {
                if (!entry->isSeparator())
                    texts += entry->text();
                if (entry->text() == choice)
                    menu->setActiveAction(entry);
            }
            // Escape closes the menu without a choice; Return triggers the entry made active
            // above. A dialog that the entry opens is handled by `m_player`, so it must be
            // expected before this method is called.
            QTest::keyClick(menu, choice.isEmpty() ? Qt::Key_Escape : Qt::Key_Return);
        });
        emit view().customContextMenuRequested(place);
        return texts;
    }

    // These three are held so that init() can make new ones and cleanup() can end them in a fixed
    // order. Nothing of one test is carried over into the next.
    std::optional<MainWindowServices> m_services;
    std::unique_ptr<MainWindow> m_window;
    std::optional<MessageBoxAnswerer> m_player;
    // The local paths passed to openFolder(), in the order in which they were opened.
    QStringList m_opened;
};

QTEST_MAIN(tst_MainWindowActions)
#include "tst_MainWindowActions.moc"
