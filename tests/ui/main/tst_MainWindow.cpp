// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/MainWindow.h"

#include "MainWindowServices.h"
#include "accounts/AuthSession.h"
#include "kit/FileListing.h"
#include "kit/HttpServer.h"
#include "kit/MarkingTranslator.h"
#include "kit/MessageBoxAnswerer.h"
#include "kit/Widgets.h"
#include "launch/LaunchTask.h"
#include "launch/LogModel.h"
#include "ui/common/WideBar.h"
#include "ui/instance/InstanceWindow.h"
#include "ui/main/InstanceView.h"
#include "ui/main/KonamiCode.h"

#include <QActionGroup>
#include <QDesktopServices>
#include <QLabel>
#include <QMenu>
#include <QMenuBar>
#include <QShortcut>
#include <QStatusBar>
#include <QTest>
#include <QTextEdit>
#include <QToolButton>

// Runs a real MainWindow against test services and a local HTTP server, with message boxes that
// are answered automatically. A typical test prepares settings, accounts or instances, calls open,
// then triggers actions, keys or clicks and compares what widgets, settings and folders show.
// State that the window reads while it is built has to be set before open. The window uses the
// services and these use the server, so init builds the server first and cleanup destroys the
// window before the services.
class tst_MainWindow : public QObject
{
    Q_OBJECT

    std::optional<HttpServer> m_internet;
    // Holds a pointer to m_internet, which is declared first and so is destroyed last.
    std::optional<MainWindowServices> m_services;
    std::unique_ptr<MainWindow> m_window;
    QList<QUrl> m_openedLinks;

    void open()
    {
        // When a test opens a second window, the new one is built before the assignment destroys
        // the old one.
        m_window = std::make_unique<MainWindow>();
        // The window belongs to m_window; if closing deleted it too, it would be deleted twice.
        m_window->setAttribute(Qt::WA_DeleteOnClose, false);
        m_window->show();
        // Shortcuts are only delivered to an active window.
        QVERIFY(QTest::qWaitForWindowActive(m_window.get()));
    }

    // Without a name the type alone has to identify the object, as for InstanceView or KonamiCode.
    template <typename T = QAction>
    T* find(const QString& name = {}) const
    {
        return findOne<T>(*m_window, name);
    }

    /// The visible texts of a menu. Separators are "|", disabled entries are in brackets.
    static QStringList textsOf(const QMenu* menu)
    {
        QStringList texts;
        for (const QAction* action : menu->actions()) {
            if (!action->isVisible())
                continue;
            const QString text = action->isSeparator() ? "|" : action->text();
            texts += action->isEnabled() ? text : '(' + text + ')';
        }
        return texts;
    }

    void set(const QString& id, const QVariant& value) { m_services->settings()->set(id, value); }
    QVariant get(const QString& id) { return m_services->settings()->get(id); }

public slots:
    // Must be a slot, since QDesktopServices calls the handler by its name.
    void takeUrl(const QUrl& url) { m_openedLinks += url; }

private slots:
    // Collects the links in m_openedLinks instead of opening a browser.
    void initTestCase() { QDesktopServices::setUrlHandler("https", this, "takeUrl"); }
    void cleanupTestCase() { QDesktopServices::unsetUrlHandler("https"); }

    void init()
    {
        m_openedLinks.clear();
        m_internet.emplace();
        m_services.emplace();
        // Leads the requests of the services to the server of this test. It must be set before
        // open, as the window loads the news at once.
        m_services->m_network.m_internet = &*m_internet;
    }
    void cleanup()
    {
        m_window.reset();
        m_services.reset();
    }

    void listsTheAccounts()
    {
        open();
        const auto* menu = find<QMenu>("accountsMenu");
        const QStringList rest = {"|", "No Default Account", "|", "&Manage Accounts..."};
        QCOMPARE(textsOf(menu), QStringList("(No accounts added!)") + rest);
        QVERIFY(find("actionNoDefaultAccount")->isChecked());

        m_services->addAccount("Alice")->incrementUses();
        // Ten accounts with Alice, one more than there are shortcuts: Ctrl+1 to Ctrl+9 choose the
        // first nine, and Ctrl+0 is taken by the entry for no default account.
        for (int i = 2; i <= 10; ++i)
            m_services->addAccount(QString("Player%1").arg(i));
        QCOMPARE(textsOf(menu).mid(0, 2), QStringList({"Alice (in use)", "Player2"}));
        QCOMPARE(textsOf(menu).mid(10), rest);
        QCOMPARE(menu->actions().at(8)->shortcut(), QKeySequence("Ctrl+9"));
        QCOMPARE(menu->actions().at(9)->shortcut(), QKeySequence());
        QCOMPARE(textsOf(find("actionAccountsButton")->menu()), textsOf(menu));
    }

    void marksAnAccountWhoseSignInIsRefused()
    {
        open();
        const MinecraftAccount::Ptr account = MinecraftAccount::createBlankMSA();
        account->accountData()->profile.name = "Steve";
        m_services->accounts()->addAccount(account);
        m_services->accounts()->setDefaultAccount(account);
        QCOMPARE(find("actionAccountsButton")->text(), "Steve");
        account->refresh()->start(); // fails, as the launcher now has another client id
        QCOMPARE(find("actionAccountsButton")->text(), "⚠ Steve");
        QCOMPARE(textsOf(find<QMenu>("accountsMenu")).value(0), "⚠ Steve");
    }

    void choosesTheDefaultAccount_data()
    {
        QTest::addColumn<bool>("menuBar");
        QTest::newRow("with the tool bar") << false;
        QTest::newRow("with the menu bar") << true;
    }
    void choosesTheDefaultAccount()
    {
        QFETCH(bool, menuBar);
        set("MenuBarInsteadOfToolBar", menuBar);
        open();
        QCOMPARE(find<QMenuBar>("menuBar")->isVisible(), menuBar);
        QCOMPARE(find<QToolBar>("mainToolBar")->isVisible(), !menuBar);

        const MinecraftAccount::Ptr alice = m_services->addAccount("Alice");
        m_services->addAccount("Bob");
        const QAction* button = find("actionAccountsButton");
        for (int i = 0; i < 3; ++i) { // each selection creates a new menu
            QTest::keyClick(m_window.get(), Qt::Key_1, Qt::ControlModifier);
            QCOMPARE(m_services->accounts()->defaultAccount(), alice);
            QCOMPARE(button->text(), "Alice");
            QVERIFY(find<QMenu>("accountsMenu")->actions().first()->isChecked());
            QTest::keyClick(m_window.get(), Qt::Key_0, Qt::ControlModifier);
            QVERIFY(!m_services->accounts()->defaultAccount());
            QCOMPARE(button->text(), "Accounts");
        }
        const QPointer entry = find<QMenu>("accountsMenu")->actions().at(1);
        // Triggering the entry rebuilds the menu while the entry is still emitting its signal. The
        // old entries may therefore go only by a deferred deletion, which is carried out by hand
        // below; afterwards just one action group may be left.
        entry->trigger();
        QCOMPARE(button->text(), "Bob");
        QVERIFY(entry); // Qt still uses the action
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        QCOMPARE(m_window->findChildren<QActionGroup*>().size(), 1);
    }

    void hearsTheKeysOfAHiddenMenuBar()
    {
        open();
        QVERIFY(!find<QMenuBar>("menuBar")->isVisible());
        // Nothing was moved to the trash, so the action is enabled by hand; a disabled one would
        // ignore its shortcut.
        find("actionUndoTrashInstance")->setEnabled(true);
        for (const char* name : {"actionUndoTrashInstance", "actionCloseWindow"}) {
            QSignalSpy triggered(find(name), &QAction::triggered);
            QTest::keySequence(m_window.get(), find(name)->shortcut());
            QCOMPARE(triggered.size(), 1);
        }
    }

    void opensTheMenusOfItsButtons()
    {
        m_services->addInstances({"Pack"});
        open();
        emit m_services->instances()->instanceSelectRequest("Pack");
        for (const auto& [name, entry] : {std::pair("actionFoldersButton", "Launcher &Root"),
                                          {"actionHelpButton", "&Clear Metadata Cache"},
                                          {"actionExportInstance", "Tarnwick Launcher (zip)"}}) {
            // An action can be associated with menus and tool bars as well; the object to click is
            // the QToolButton.
            const QObjectList places = find(name)->associatedObjects();
            const auto button = std::find_if(places.begin(), places.end(),
                                             [](const QObject* place) { return place->inherits("QToolButton"); });
            QVERIFY(button != places.end());
            QString first;
            // The click returns only after the menu is closed, since the menu runs its own event
            // loop. The timer fires in that loop, notes the first entry and closes the menu;
            // without a menu, first stays empty.
            QTimer::singleShot(0, this, [&first] {
                if (auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget())) {
                    first = textsOf(menu).value(0);
                    menu->close();
                }
            });
            QTest::mouseClick(static_cast<QWidget*>(*button), Qt::LeftButton);
            QCOMPARE(first, entry);
        }
    }

    void showsTheNews_data()
    {
        QTest::addColumn<Answer>("feed");
        QTest::addColumn<QString>("headline");
        QTest::addColumn<bool>("hasNews");
        const QByteArray entry = "<entry><title>Bread &amp; butter</title></entry>";
        // The escaped ampersand of the feed is read as a single one, which is then doubled because
        // a single one in the text of a button marks a shortcut. The second entry has no title and
        // is not the headline.
        QTest::newRow("some") << Answer("<feed>" + entry + "<entry/></feed>") << "Bread && butter" << true;
        QTest::newRow("none") << Answer("<feed/>") << "No news available." << false;
        QTest::newRow("unreachable") << Answer(404) << "No news available." << false;
    }
    void showsTheNews()
    {
        QFETCH(Answer, feed);
        m_internet->on("/feed.xml", feed);
        open();
        const auto* button = find<QToolButton>("newsButton");
        QCOMPARE(button->text(), "Loading news...");
        QVERIFY(!button->isEnabled() && !find("actionMoreNews")->isVisible());
        QTRY_VERIFY(button->text() != "Loading news...");
        QTEST(button->text(), "headline");
        QTEST(button->isEnabled(), "hasNews");
        QTEST(find("actionMoreNews")->isVisible(), "hasNews");
    }

    void renamesTheFolderOfTheInstanceThatWasEdited_data()
    {
        QTest::addColumn<QString>("group");
        QTest::addColumn<bool>("vanishes");
        QTest::addColumn<QStringList>("folders");
        QTest::newRow("in a group") << "Group" << false << QStringList({"Other", "Pack"});
        QTest::newRow("in none") << "" << false << QStringList({"Other", "Pack"});
        QTest::newRow("gone meanwhile") << "Group" << true << QStringList("Other");
    }
    void renamesTheFolderOfTheInstanceThatWasEdited()
    {
        QFETCH(QString, group);
        QFETCH(bool, vanishes);
        m_services->addInstances({"Old", "Other", "Pack"});
        InstanceList* instances = m_services->instances();
        for (const char* id : {"Old", "Other"})
            instances->setInstanceGroup(id, group);
        // Leaves a group behind for the id Pack, although its folder is gone. Old takes over this
        // id later and must bring its own group, not inherit the leftover one.
        instances->setInstanceGroup("Pack", "Group of a folder that was removed by hand");
        QDir(m_services->path("instances/Pack")).removeRecursively();
        instances->loadList();
        auto* game = static_cast<MinecraftInstance*>(instances->getInstanceById("Old"));
        // Gives the instance a launch with one line of log, which has to follow it into the new
        // folder.
        game->createLaunchTask(std::make_shared<AuthSession>(), nullptr)->onLogLine("played");
        game->setRunning(false);
        open();
        auto* view = find<InstanceView>();
        emit instances->instanceSelectRequest("Old");
        view->edit(view->currentIndex());
        // The name is only typed here; the click on the other tile below ends the editing and
        // applies it.
        view->findChild<QTextEdit*>()->setPlainText("Pack");
        (new InstanceWindow(instances->getInstanceById("Old")))->selectPage("notes");
        const QPoint other = view->visualRect(view->model()->index(1, 0)).center(); // the place of the renamed instance
        QTest::mouseClick(view->viewport(), Qt::LeftButton, {}, other);
        QCOMPARE(instances->getInstanceById("Old")->name(), "Pack");
        if (vanishes) {
            // The new name is set at once, but the folder is renamed only in processEvents below.
            // Here the instance disappears between the two, and only Other may remain.
            QDir(m_services->path("instances/Old")).removeRecursively();
            instances->loadList();
        }

        QCoreApplication::processEvents();
        const QDir folder(m_services->path("instances"));
        QTEST(folder.entryList(QDir::Dirs | QDir::NoDotAndDotDot), "folders");
        if (!vanishes) {
            QCOMPARE(view->currentIndex().data(InstanceList::InstanceIdRole), "Other");
            QCOMPARE(instances->getInstanceGroup("Pack"), group);
            const auto log = instances->getInstanceById("Pack")->getLaunchTask()->getLogModel();
            QCOMPARE(rowsOf(*log), QStringList("played"));
            QCOMPARE(log->gameFolder(), instances->getInstanceById("Pack")->gameRoot());
            // The window that was open for Old is shown again for Pack, on the same page.
            QCOMPARE(m_services->m_instanceWindowsShown,
                     (QList{std::pair(instances->getInstanceById("Pack"), QString("notes"))}));
        }
    }

    void addsUpThePlayTime()
    {
        m_services->addInstances({"A", "B"});
        // 90000 + 61 seconds are 1 day, 1 hour, 1 minute and 1 second; the last second is not
        // shown. Counted without days, the same time is 25 hours and 1 minute.
        for (const auto& [id, seconds] : {std::pair("A", 90000), {"B", 61}})
            m_services->instances()->getInstanceById(id)->settings()->set("totalTimePlayed", seconds);
        open();
        // Searches anew on each call and gives an empty text if no such label is visible.
        const auto label = [this] {
            QString shown;
            for (const auto* part : find<QStatusBar>("statusBar")->findChildren<QLabel*>()) {
                if (part->isVisible() && part->text().startsWith("Total playtime"))
                    shown = part->text();
            }
            return shown;
        };
        emit m_services->globalSettingsApplied();
        QCOMPARE(label(), "Total playtime: 1d 1h 1min");
        set("ShowGameTimeWithoutDays", true);
        emit m_services->globalSettingsApplied();
        QCOMPARE(label(), "Total playtime: 25h 1min");
        // The new folder has no instances, so the sum falls to zero without the signal for applied
        // settings.
        m_services->instances()->on_InstFolderChanged(*m_services->settings()->getSetting("InstanceDir"),
                                                      m_services->path("other"));
        QCOMPARE(label(), "Total playtime: 0s");
        set("ShowGlobalGameTime", false);
        emit m_services->globalSettingsApplied();
        QCOMPARE(label(), "");
    }

    void remembersHowItWasLeft()
    {
        open();
        for (const char* name : {"actionCAT", "actionToggleStatusBar", "actionLockToolbars"})
            find(name)->trigger();
        auto* bar = find<WideBar>("instanceToolBar");
        // Overwrites the first character, so that a state set by hand is what the second window
        // has to restore.
        const QByteArray state = bar->getVisibilityState().replace(0, 1, "0");
        bar->setVisibilityState(state);
        QSignalSpy closed(m_window.get(), &MainWindow::isClosing);
        m_window->close();
        QCOMPARE(closed.size(), 1);

        open();
        // Both values were saved as base64 on closing; restoring returns false if the data is not
        // valid.
        QVERIFY(m_window->restoreState(QByteArray::fromBase64(get("MainWindowState").toByteArray())));
        QVERIFY(m_window->restoreGeometry(QByteArray::fromBase64(get("MainWindowGeometry").toByteArray())));
        QVERIFY(find("actionCAT")->isChecked());
        QVERIFY(!find<QStatusBar>("statusBar")->isVisible());
        for (const auto* each : m_window->findChildren<QToolBar*>())
            QVERIFY2(!each->isMovable(), qPrintable(each->objectName()));
        QCOMPARE(find<WideBar>("instanceToolBar")->getVisibilityState(), state);
    }

    void quitsThroughItsWindows()
    {
        open();
        QSignalSpy closed(m_window.get(), &MainWindow::isClosing);
        // The signal is emitted once exec runs, and has to close the window.
        QTimer::singleShot(0, find<QShortcut>(), &QShortcut::activated); // its key differs by platform
        // Ends the loop with 1 after ten seconds if the window does not quit, so the test fails
        // instead of hanging. The window as context prevents the call once the window is
        // destroyed.
        QTimer::singleShot(10000, m_window.get(), [] { QCoreApplication::exit(1); });
        QCOMPARE(QCoreApplication::exec(), 0);
        QCOMPARE(closed.size(), 1);
    }

    void namesTheLauncherInEveryLanguage()
    {
        open();
        const MarkingTranslator translator("MainWindow");
        // A new translator only posts the events for the change of language to the windows, so
        // they have to be delivered before texts are compared.
        QCoreApplication::sendPostedEvents();
        QCOMPARE(find("actionAbout")->text(), "~&About Tarnwick Launcher");
        QCOMPARE(find("actionLaunchInstance")->text(), "~&Launch");
        QCOMPARE(find<QWidget>("renameButton")->toolTip(), "~Rename the selected instance.");
        for (const QAction* menu : m_window->menuBar()->actions())
            QVERIFY2(menu->text().startsWith('~'), qPrintable(menu->text()));
        // A %1 left over would mean that a text was translated again without filling in its
        // placeholder, such as the name of the launcher.
        for (const auto* action : m_window->findChildren<QAction*>())
            QVERIFY2(!(action->text() + action->toolTip()).contains("%1"), qPrintable(action->objectName()));
    }

    void opensItsLinks()
    {
        open();
        const QStringList help = textsOf(find<QMenu>("helpMenu"));
        QVERIFY(!help.contains("&Matrix Space") && !help.contains("Sub&reddit") && !help.contains("&Update..."));
        for (const char* name : {"actionReportBug", "actionDISCORD", "actionOpenWiki"}) {
            QVERIFY(find(name)->isVisible());
            find(name)->trigger();
        }
        QCOMPARE(m_openedLinks, QList<QUrl>({QUrl("https://example.org/issues"), QUrl("https://example.org/guild"),
                                             QUrl("https://example.org/wiki")}));
    }

    void clearsTheMetadata()
    {
        HttpMetaCache* const cache = m_services->metacache();
        cache->addBase("meta", m_services->path("meta"));
        makeFiles(m_services->path("meta"), {"index.json"});
        const MetaEntryPtr entry = cache->staleEntry("meta", "index.json");
        // Gives the entry the time of the file on disk, so that the two agree and the entry counts
        // as current.
        entry->localChangedTimestamp = QFileInfo(entry->getFullPath()).lastModified().toMSecsSinceEpoch();
        entry->stale = false;
        QVERIFY(cache->updateEntry(entry));
        m_services->addInstances({"a"});
        open();

        MessageBoxAnswerer player;
        // The answer is registered before the action opens its message box. Returns whether the
        // cached file is gone.
        const auto clear = [&](QMessageBox::StandardButton answer) {
            player.expect("Clear Metadata Cache", answer);
            find("actionClearMetadata")->trigger();
            return !QFileInfo::exists(entry->getFullPath());
        };
        // While an instance runs there is only a message to confirm, and the files stay.
        m_services->instances()->at(0)->setRunning(true);
        QVERIFY(!clear(QMessageBox::Ok));
        QTRY_COMPARE(player.texts().size(), 1);
        m_services->instances()->at(0)->setRunning(false);
        QVERIFY(!clear(QMessageBox::No));
        QVERIFY(clear(QMessageBox::Yes));
        QVERIFY(QFileInfo::exists(m_services->path("metacache")));
    }

    void warnsOfBadFolders_data()
    {
        QTest::addColumn<QString>("folder");
        QTest::addColumn<QStringList>("warnings");
        const QString forJava = "contains '!'";
        const QString inArchive = "contains 'Rar$'";
        const QString temporary = "in a temporary folder: '";
        QTest::newRow("good") << "instances" << QStringList();
        QTest::newRow("for Java") << "games!/instances" << QStringList(forJava);
        QTest::newRow("temporary") << "tmp/instances" << QStringList(temporary);
        QTest::newRow("the temporary one") << "tmp" << QStringList(temporary);
        // Begins like tmp but is another folder, so comparing just the start of the paths would
        // give a wrong warning.
        QTest::newRow("beside the temporary one") << "tmpdata/instances" << QStringList();
        QTest::newRow("of an application") << "TempState/instances" << QStringList(temporary);
        // The name is found whatever its case, rar$ for Rar$. The warning about the archive comes
        // before that for Java, and there is no third one for the temporary folder around them.
        QTest::newRow("in an archive") << "tmp/rar$EX0!/instances" << QStringList({inArchive, forJava});
    }
    void warnsOfBadFolders()
    {
        QFETCH(QString, folder);
        QFETCH(QStringList, warnings);
        open();
        QDir().mkpath("tmp");
        QDir().mkpath(folder);
        // QDir::tempPath reads TMPDIR on Unix, which makes the tmp folder of this test the
        // temporary one. The guard below removes the variable again even if a check ends the test
        // early.
        qputenv("TMPDIR", QFile::encodeName(m_services->path("tmp")));
        const auto restore = qScopeGuard([] { qunsetenv("TMPDIR"); });
        set("InstanceDir", m_services->path(folder));

        MessageBoxAnswerer player;
        for (int i = 0; i < warnings.size(); ++i)
            player.expect({}, QMessageBox::Ok);
        m_window->checkInstancePathForProblems();
        QTRY_COMPARE(player.texts().size(), warnings.size());
        for (int i = 0; i < warnings.size(); ++i)
            QVERIFY2(player.texts().at(i).contains(warnings.at(i)), qPrintable(player.texts().at(i)));
    }

    void tellsWhenAllInstancesAreMissing()
    {
        open();
        QVERIFY(QDir(m_services->instances()->folder()).removeRecursively());
        MessageBoxAnswerer player;
        player.expect({}, QMessageBox::Ok); // a warning, as the data folder is a temporary one
        player.expect({}, QMessageBox::Ok);
        m_window->checkInstancePathForProblems();
        QTRY_COMPARE(player.texts().size(), 2);
        QVERIFY(player.texts().at(1).startsWith("The folder of your instances is missing"));
    }

    void keepsTheInstanceToolBarVertical()
    {
        open();
        auto* bar = find<WideBar>("instanceToolBar");
        // A tool bar in the top area normally becomes horizontal; this one has to stay as it is.
        m_window->addToolBar(Qt::TopToolBarArea, bar);
        QCOMPARE(bar->orientation(), Qt::Vertical);
    }

    void noticesARowOfKeys_data()
    {
        QTest::addColumn<QString>("keys");
        QTest::addColumn<int>("times");
        QTest::newRow("twice") << "UUDDLRLRBAUUDDLRLRBA" << 2;
        // The last ten keys are right, but the third U breaks the row and does not count as the
        // start of a new one. The same holds for the U after UUDDLR below.
        QTest::newRow("one too many") << "UUUDDLRLRBA" << 0;
        QTest::newRow("in parts") << "UUDDLRUUDDLRLRBA" << 0;
    }
    void noticesARowOfKeys()
    {
        QFETCH(QString, keys);
        const QHash<QChar, int> codes = {{'U', Qt::Key_Up},    {'D', Qt::Key_Down}, {'L', Qt::Key_Left},
                                         {'R', Qt::Key_Right}, {'B', Qt::Key_B},    {'A', Qt::Key_A}};
        KonamiCode detector;
        QSignalSpy triggered(&detector, &KonamiCode::triggered);
        for (const QChar key : keys) {
            // Releases are passed on too, as in a window, and must not interrupt the row.
            for (const QEvent::Type type : {QEvent::KeyPress, QEvent::KeyRelease}) {
                QKeyEvent event(type, codes[key], Qt::NoModifier);
                detector.input(&event);
            }
        }
        // size has the type qsizetype, but QTEST needs the type of the column.
        QTEST(int(triggered.size()), "times");
    }

    void turnsColourfulAndBack()
    {
        open();
        const auto* bar = find<QToolBar>("mainToolBar");
        emit find<KonamiCode>()->triggered();
        QVERIFY(bar->styleSheet().startsWith("background-color: qlineargradient(spread:pad, x1:0, y1:0, x2:1, y2:0, "
                                             "stop:0 rgba(125, 0, 0, 255),"));
        // The second time takes the colours back, so no style sheet may be left on these widgets.
        emit find<KonamiCode>()->triggered();
        for (const char* name : {"mainToolBar", "instanceToolBar", "newsToolBar", "centralWidget", "statusBar"})
            QCOMPARE(find<QWidget>(name)->styleSheet(), "");
    }
};

QTEST_MAIN(tst_MainWindow)
#include "tst_MainWindow.moc"
