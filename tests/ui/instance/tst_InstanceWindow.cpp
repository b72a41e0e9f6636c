// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/InstanceWindow.h"

#include "LogGame.h"
#include "instances/InstanceList.h"
#include "kit/FileListing.h"
#include "kit/MarkingTranslator.h"
#include "kit/Widgets.h"
#include "resources/ModFolderModel.h"
#include "ui/common/BasePage.h"
#include "ui/common/PageContainer.h"
#include "ui/instance/InstancePageProvider.h"
#include "ui/instance/LogPage.h"
#include "ui/instance/ModFolderPage.h"

#include <QMenu>
#include <QTest>
#include <QTextEdit>
#include <QToolButton>

// Opens the instance window on a game set up by LogGame and checks its title, pages, buttons,
// notes and saved state while the instance behind it changes. init() builds a new game before a
// test function or data row and cleanup() drops it, so m_game is the state that the tests and
// helpers share. The window watches that game's instance, so a test has to get rid of its window
// before it returns: it either deletes it, or closes it and waits until the QPointer is null.
class tst_InstanceWindow : public QObject
{
    Q_OBJECT

    std::unique_ptr<LogGame> m_game;

    // Nothing owns the new window. The QPointer becomes null as soon as the window is deleted, by
    // the test or by the window itself after closing.
    QPointer<InstanceWindow> open() { return new InstanceWindow(&m_game->instance()); }
    QString stored(const char* id) { return m_game->services().settings()->get(id).toString(); }

private slots:
    // Tests close their last window and go on, which would otherwise ask the application to quit.
    void initTestCase() { QApplication::setQuitOnLastWindowClosed(false); }
    void init() { m_game = std::make_unique<LogGame>(); }
    void cleanup() { m_game.reset(); }

    void showsThePagesOfItsInstance()
    {
        m_game->instance().setName("My Game");
        const QPointer<InstanceWindow> window = open();
        QVERIFY(window->isVisible());
        QCOMPARE(window->windowTitle(), "Console window for My Game");
        QCOMPARE(window->instanceId(), "test");
        QCOMPARE(InstancePageProvider(&m_game->instance()).dialogTitle(), "Edit Instance (My Game)");
        // Renamed while the window is open, so a title that was built just once would fail here.
        m_game->instance().setName("Ours");
        QCOMPARE(window->windowTitle(), "Console window for Ours");
        QImage picture(16, 16, QImage::Format_RGB32);
        picture.fill(Qt::red);
        QVERIFY(QDir().mkpath("icons") && picture.save("icons/own.png"));
        // Tells the icon list about the new file before the key that refers to it is set.
        m_game->services().icons()->directoryChanged("icons");
        m_game->instance().setIconKey("own");
        QCOMPARE(window->windowIcon().pixmap(16).toImage().pixelColor(8, 8), QColor(Qt::red));

        QStringList ids;
        for (const BasePage* page : window->findChild<PageContainer*>()->getPages())
            ids.append(page->id());
        // Compares the order as well as the ids, so a page that moves breaks this too.
        QCOMPARE(ids, QStringList({"console", "version", "managed_pack", "mods", "coremods", "nilmods", "resourcepacks",
                                   "datapacks", "texturepacks", "shaderpacks", "notes", "worlds", "servers",
                                   "screenshots", "settings", "logs"}));
        QCOMPARE(window->selectedPage()->id(), "console");
        QVERIFY(!findButton(*window, "Show in Other Logs")->isVisible());
        QVERIFY(window->selectPage("logs"));
        QCOMPARE(window->selectedPage()->id(), "logs");

        // The next window opens with the state that this one had when it was closed.
        window->resize(window->minimumSizeHint() + QSize(50, 70));
        // Read back after resizing, so that the comparison below uses the size that the window
        // really has.
        const QSize size = window->size();
        QVERIFY(window->requestClose());
        // The window is not deleted within requestClose() but later by the event loop, hence the
        // waiting check.
        QTRY_VERIFY(!window);
        QVERIFY(!stored("ConsoleWindowState").isEmpty());
        const QPointer<InstanceWindow> next = open();
        QCOMPARE(next->size(), size);
        delete next;
    }

    void namesItsPagesInAnotherLanguageAtOnce()
    {
        const QPointer<InstanceWindow> window = open();
        // Installed after the window was opened, so a name translated while the page was built
        // would lack the leading '~'.
        const MarkingTranslator translator;
        for (const BasePage* page : window->findChild<PageContainer*>()->getPages())
            QVERIFY2(!page->shouldDisplay() || page->displayName().startsWith('~'), qPrintable(page->id()));
        delete window;
    }

    void costsNothingForPagesThatWereNeverOpened()
    {
        const QPointer<InstanceWindow> window = open();
        for (ResourceFolderModel* list : m_game->instance().resourceLists()) {
            // Before a page is opened, stopWatching() has to return false and update() true. An
            // earlier start of the watching or loading of a list would change these results.
            if (list)
                QVERIFY2(!list->stopWatching() && list->update(), qPrintable(list->id()));
        }
        delete window;
    }

    void leadsToTheLogOfAnEarlierGame()
    {
        LaunchTask& launch = m_game->prepareLaunch();
        launch.onLogLine("old");
        const QString folder = m_game->instance().gameRoot();
        makeFiles(folder, {"crash-reports/crash.txt", "logs/ours.log", "logs/latest.log"});
        // Replaces the line "old" in the log model by a reference to a saved file, which is what
        // makes the button to the other logs appear.
        launch.getLogModel()->clearAndSetSavedFile("logs/ours.log");

        const QPointer<InstanceWindow> window = open();
        // Looks up the selected page at each call, so the same lambda reads the console and the
        // other logs. The cast is needed because BasePage itself offers no findChild().
        const auto shown = [&] {
            return dynamic_cast<QWidget*>(window->selectedPage())->findChild<LogView*>()->toPlainText();
        };
        QVERIFY2(shown().contains("logs/ours.log"), qPrintable(shown()));
        findButton(*window, "Show in Other Logs")->click();
        QCOMPARE(window->selectedPage()->id(), "logs");
        // The text is the file's own name, which proves that the file of this launch was opened
        // and not logs/latest.log.
        QCOMPARE(shown(), "logs/ours.log\n");

        window->selectPage("console");
        // A second launch while the window is open has to replace the reference to the saved file.
        // Its line may arrive with a delay.
        m_game->prepareLaunch().onLogLine("new");
        QTRY_COMPARE(shown(), "new\n");
        QVERIFY(!findButton(*window, "Show in Other Logs")->isVisible());
        delete window;
    }

    void followsTheGame()
    {
        const QPointer<InstanceWindow> window = open();
        // Takes the first tool button that findChild() meets, so another one placed before it
        // would break the tests that do this.
        auto* launch = window->findChild<QToolButton*>();
        QAbstractButton* kill = findButton(*window, "Kill");
        QVERIFY(launch->isEnabled() && !kill->isEnabled());
        launch->click();
        QCOMPARE(m_game->services().m_launches.size(), 1);
        QCOMPARE(m_game->services().m_launches[0].instance, &m_game->instance());

        // Leaves the console first, so that the jump back to it when the game starts can be seen.
        window->selectPage("notes");
        m_game->instance().setRunning(true);
        QVERIFY(!launch->isEnabled() && kill->isEnabled());
        QCOMPARE(window->selectedPage()->id(), "console");
        kill->click();
        QCOMPARE(m_game->services().m_killed, QList<BaseInstance*>{&m_game->instance()});

        window->selectPage("notes");
        // An update that begins and ends during the game must not be taken for a new start: the
        // notes stay selected.
        for (const bool isBeingUpdated : {true, false})
            m_game->instance().setBeingUpdated(isBeingUpdated);
        QCOMPARE(window->selectedPage()->id(), "notes");
        m_game->instance().setRunning(false);
        QVERIFY(launch->isEnabled() && !kill->isEnabled());
        QCOMPARE(window->selectedPage()->id(), "notes");

        // Without a running game, an update blocks both buttons and the mods, while the log stays
        // usable.
        m_game->instance().setBeingUpdated(true);
        QVERIFY(!launch->isEnabled() && !kill->isEnabled());
        const auto* mods = window->findChild<ModFolderPage*>();
        const auto* log = window->findChild<LogPage*>();
        QVERIFY(!mods->isEnabled() && log->isEnabled());
        m_game->instance().setBeingUpdated(false);
        QVERIFY(launch->isEnabled() && mods->isEnabled());

        m_game->instance().setBroken(true);
        // Makes the window refresh after the instance broke. A refresh that forgot the broken
        // state would enable the button again.
        emit m_game->services().globalSettingsApplied();
        QVERIFY(!launch->isEnabled());
        delete window;
    }

    /// Selecting a profiler replaces the menu while the old one still emits its signal.
    void offersTheLaunchMenu()
    {
        const QPointer<InstanceWindow> window = open();
        // Counts direct children only, so submenus do not matter. A replaced menu that was not
        // deleted would make this 2.
        const auto menus = [&] { return window->findChildren<QMenu*>(Qt::FindDirectChildrenOnly).size(); };
        const auto* launch = window->findChild<QToolButton*>();
        const QPointer<QMenu> menu = launch->menu();
        // The last entry selects a profiler. Its menu is still emitting at that moment, so the old
        // menu can go only later.
        menu->actions().last()->trigger();
        QTRY_VERIFY(!menu);
        QCOMPARE(menus(), 1);
        QCOMPARE(launch->menu()->actions().first()->text(), "&Launch");
        delete window;
    }

    /// The folder of the instances may change at any time, even while a launch shows a question. All its instances are
    /// then removed at once, but keep what the player has written.
    void closesWithItsInstance()
    {
        // Loads the same folder a second time. Its instance and m_game's are two objects over the
        // same files, so the second can tell later what the first one saved.
        InstanceList list(m_game->services().settings(), "instances", nullptr, &TestGame::makeInstance);
        list.loadList();
        QCOMPARE(list.count(), 1);
        const QPointer<BaseInstance> instance = list.at(0);
        const QPointer window = new InstanceWindow(instance);
        const QPointer container = window->findChild<PageContainer*>();
        window->findChild<QTextEdit*>("noteEditor")->insertPlainText("kept");
        QSignalSpy closing(window, &InstanceWindow::isClosing);
        // The pages use the instance and have to be gone by the time it is destroyed.
        connect(instance, &QObject::destroyed, this, [&] { QVERIFY(!container); });

        auto* launch = window->findChild<QToolButton*>();
        // Removes the instance from within the click on its own launch button, so the window is in
        // the middle of an event when it loses it.
        connect(launch, &QToolButton::clicked, &list,
                [&list] { list.on_InstFolderChanged(Setting({"InstanceDir"}, {}), "elsewhere"); });
        QTest::mouseClick(launch, Qt::LeftButton);
        QVERIFY(!instance && !container);
        QCOMPARE(closing.size(), 1);
        // Reads the settings again, as the notes were written through the other object.
        QVERIFY(m_game->instance().reloadSettings());
        QCOMPARE(m_game->instance().notes(), "kept");
        // The window outlives its pages until the event loop deletes it. Calls in between have to
        // cope: saving succeeds with nothing to save, and no page can be selected.
        QVERIFY(window->saveAll() && !window->selectPage("notes") && !window->selectedPage());
        emit m_game->services().globalSettingsApplied();
        QTRY_VERIFY(!window);
    }

    void keepsNotes_data()
    {
        QTest::addColumn<QString>("notes");
        QTest::addColumn<bool>("edited");
        QTest::addColumn<QString>("stored");
        QTest::newRow("markup that nobody touched") << "<b>bold</b>\n<br>" << false << "<b>bold</b>\n<br>";
        // The editor reads the markup as formatted text. A "!" typed in front turns "<b>bold</b>"
        // into "!bold", so an edit stores plain text without the tags.
        QTest::newRow("edited markup") << "<b>bold</b>" << true << "!bold";
        // Sixty nested tables that must come back as the identical string when nobody edits them.
        const QString deep = QString("<table><tr><td>").repeated(60) + "deep";
        QTest::newRow("deep markup that nobody touched") << deep << false << deep;
        QTest::newRow("edited") << "a\nb" << true << "!a\nb";
        QTest::newRow("none") << "" << false << "";
    }

    void keepsNotes()
    {
        QFETCH(QString, notes);
        QFETCH(bool, edited);
        m_game->instance().setNotes(notes);
        const QPointer<InstanceWindow> window = open();
        window->selectPage("notes");
        auto* editor = window->findChild<QTextEdit*>("noteEditor");
        // The cursor is at the start, so the typed character lands in front of the notes.
        if (edited)
            QTest::keyClicks(editor, "!");
        QVERIFY(window->saveAll());
        QTEST(m_game->instance().notes(), "stored");
        window->close();
        // Closing may save once more, which must not alter what saveAll() stored.
        QTEST(m_game->instance().notes(), "stored");
        QTRY_VERIFY(!window);
    }
};

QTEST_MAIN(tst_InstanceWindow)
#include "tst_InstanceWindow.moc"
