// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickWorkspace.h"

#include "ui/common/TestPage.h"
#include "ui/community/TarnwickSession.h"
#include "ui/community/TarnwickSitePage.h"

#include <QLabel>
#include <QNetworkAccessManager>
#include <QPushButton>
#include <QSignalSpy>
#include <QTest>
#include <QVariantAnimation>

// Drives a TarnwickWorkspace filled with TestPage objects and checks which page is selected, which
// buttons show and in what order pages are asked to apply, close and open. The pages log these
// calls in m_events, a list they share with the test, so one comparison covers both the calls and
// their order. A test has to begin with open() or openWithGame(), because the lookup helpers use
// m_workspace without a null check. Both clear the log when they finish, so a test sees just the
// events it caused itself.
class tst_TarnwickWorkspace : public QObject
{
    Q_OBJECT

    QStringList m_events;
    // Declared after m_events and so destroyed before it: a page that is closed by the workspace's
    // destructor still writes to that list.
    std::unique_ptr<TarnwickWorkspace> m_workspace;

    // The caller gets plain pointers. Pages the workspace accepts belong to it from then on, while
    // a rejected one has to be deleted by the caller.
    QList<BasePage*> makePages(const QStringList& ids)
    {
        QList<BasePage*> pages;
        for (const QString& id : ids)
            pages.append(new TestPage(id, m_events));
        return pages;
    }

    // Replaces the workspace of an earlier call. Clearing the log last drops what building and
    // showing the window caused, such as opening the first page.
    void open(const QStringList& ids, bool settingsMode = false)
    {
        m_workspace = std::make_unique<TarnwickWorkspace>(nullptr, false);
        m_workspace->setPages(makePages(ids), settingsMode);
        m_workspace->resize(800, 600);
        m_workspace->show();
        m_events.clear();
    }

    // Adds the pages of an instance in a second step, since pages from appendPages() land in
    // another group than those from setPages().
    void openWithGame()
    {
        open({"home", "news", "map", "wiki"});
        m_workspace->appendPages(makePages({"console", "mods", "notes"}));
        m_events.clear();
    }

    // The cast is unchecked, so the id must belong to a page made by makePages(). An id that is
    // not there gives a null pointer, which is dereferenced here.
    TestPage& page(const QString& id) const { return *static_cast<TestPage*>(m_workspace->getPage(id)); }
    // Navigation buttons are found by their object name, "nav-" and the id of the page, so
    // "nav-mods" opens the page "mods".
    QPushButton& button(const QString& id) const { return *m_workspace->findChild<QPushButton*>("nav-" + id); }
    QWidget& widget(const QString& name) const { return *m_workspace->findChild<QWidget*>(name); }
    // Gives an empty text while the label is hidden, so a comparison with "" accepts a message
    // that is hidden but not erased.
    QString feedback() const
    {
        const auto& label = static_cast<const QLabel&>(widget("workspaceFeedback"));
        return label.isVisible() ? label.text() : QString();
    }

    /// The ids of the pages whose buttons have this property.
    QString buttons(bool (QPushButton::*isMarked)() const) const
    {
        // The ids come in the order findChildren() visits the buttons, and the expected texts rely
        // on it. Passing a pointer to a member function lets one loop serve isVisible, isChecked
        // and isEnabled: those inherited from a base class convert to QPushButton implicitly.
        // mid(4) cuts off "nav-".
        QStringList ids;
        for (const auto* button : m_workspace->findChildren<QPushButton*>()) {
            if (button->objectName().startsWith("nav-") && (button->*isMarked)())
                ids.append(button->objectName().mid(4));
        }
        return ids.join(' ');
    }

private slots:
    // Qt Test calls this after each test and each data row, even when a check failed, so no
    // workspace is carried over to the next one.
    void cleanup() { m_workspace.reset(); }

    // Pages from setPages() go to the community group and pages appended later to the game group,
    // which stays hidden until it has something to list.
    void groupsItsPages()
    {
        open({"home", "news", "map", "wiki"});
        QCOMPARE(m_workspace->selectedPage()->id(), "home");
        QVERIFY(widget("communityGroup").isVisible() && widget("gameGroup").isHidden());

        auto* connection = new QPushButton;
        m_workspace->setConnectionButton(connection);
        const QList<BasePage*> pages = makePages({"mods", "news", "coremods"});
        m_workspace->appendPages(pages);
        QVERIFY(!dynamic_cast<QWidget*>(pages[1])->parent()); // rejected, as a page with this id exists
        // The workspace gave the rejected page no parent, so nothing else would free it.
        delete pages[1];
        QVERIFY(widget("gameGroup").isVisible());
        QCOMPARE(button("mods").parentWidget(), &widget("gameGroup"));
        QCOMPARE(button("coremods").text(), "Page coremods");
        // Layouts place a new widget when posted events are handled, so its position is right a
        // little later and the check has to be repeated.
        QTRY_VERIFY(connection->mapTo(m_workspace.get(), QPoint()).y() < widget("communityGroup").y());

        m_workspace->selectPage("mods");
        // One of the two game pages is still listed, so the group has to stay.
        page("coremods").m_listed = false;
        m_workspace->refreshContainer();
        QVERIFY(widget("gameGroup").isVisible());
        // This was the selected page and the last one listed in its group. The group has to
        // disappear with it, and the selection has to fall back to "home".
        page("mods").m_listed = false;
        m_workspace->refreshContainer();
        QCOMPARE(buttons(&QPushButton::isVisible), "home news map wiki");
        QVERIFY(widget("gameGroup").isHidden());
        // A page that is no longer listed is refused just like an id that never existed, and the
        // selection stays where it is.
        QVERIFY(!m_workspace->selectPage("mods") && !m_workspace->selectPage("none"));
        QCOMPARE(m_workspace->selectedPage()->id(), "home");
    }

    void staysOnAPageThatRefuses()
    {
        openWithGame();
        button("mods").click();
        // The page being left is applied first and closed after that, and the new page opens last.
        // A refusal in the first step can therefore still stop the change.
        QCOMPARE(m_events, QStringList({"apply home", "close home", "open mods"}));
        page("mods").m_agrees = false;
        button("notes").click();
        QCOMPARE(m_workspace->selectedPage()->id(), "mods");
        // A click checks a checkable button by itself, so after a refusal the check has to be back
        // on the page that stayed.
        QCOMPARE(buttons(&QPushButton::isChecked), "mods");
        QCOMPARE(m_workspace->currentTitle(), "Mods");
        QVERIFY(m_workspace->selectPage("mods"));
        // The first three events are from the successful change. The refused click adds a single
        // "apply mods" with no close, and selecting the page that is already open succeeds without
        // asking it again, although it still disagrees.
        QCOMPARE(m_events.mid(3), QStringList({"apply mods"}));
    }

    void savesWhatThePlayerHasSeen()
    {
        openWithGame();
        // The pages are visited in another order than they are listed in, so the events below can
        // tell which order saving follows.
        for (const QString id : {"notes", "mods", "console"})
            m_workspace->selectPage(id);
        page("mods").m_agrees = false;
        m_events.clear();
        const QSignalSpy homeRequested(m_workspace.get(), &TarnwickWorkspace::homeRequested);
        const QSignalSpy applied(m_workspace.get(), &TarnwickWorkspace::settingsApplied);
        QVERIFY(!m_workspace->requestClose());
        // Saving asks the visited pages in their listed order: home, console, mods. News, map and
        // wiki were never opened and are left out, and notes is not reached because mods refuses
        // first. The workspace then moves to mods, which applies and closes console, the page
        // shown until now, before mods opens.
        QCOMPARE(m_events, QStringList({"apply home", "apply console", "apply mods", "apply console", "close console",
                                        "open mods"}));
        QCOMPARE(feedback(), "Vérifiez les réglages de cette page.");
        QCOMPARE(homeRequested.size(), 0);

        // Once the page agrees, the same request succeeds, removes the message and asks for the
        // home view exactly once.
        page("mods").m_agrees = true;
        QVERIFY(m_workspace->requestClose());
        QCOMPARE(feedback(), "");
        QCOMPARE(homeRequested.size(), 1);
        QCOMPARE(applied.size(), 0); // only the launcher's settings emit this

        page("mods").m_agrees = false;
        QVERIFY(!m_workspace->saveAll());
        page("mods").m_agrees = true;
        // A message about one page must not remain when another page is shown.
        m_workspace->selectPage("notes");
        QCOMPARE(feedback(), "");
    }

    void letsTheSettingsGoOnlyWhenSaved()
    {
        open({"launcher-settings", "proxy-settings"}, true);
        const QSignalSpy applied(m_workspace.get(), &TarnwickWorkspace::settingsApplied);
        const QSignalSpy homeRequested(m_workspace.get(), &TarnwickWorkspace::homeRequested);
        // In settings mode the Save button reports the settings as applied but stays in the
        // window. Home saves too, which makes the second signal, and then asks to leave.
        widget("workspaceSave").setFocus();
        QTest::keyClick(&widget("workspaceSave"), Qt::Key_Space);
        QCOMPARE(applied.size(), 1);
        QCOMPARE(homeRequested.size(), 0);
        static_cast<QPushButton&>(widget("workspaceHome")).click();
        QCOMPARE(applied.size(), 2);
        QCOMPARE(homeRequested.size(), 1);
        m_events.clear();
        m_workspace.reset();
        // Destroying the workspace closes the open page without applying it. The second page was
        // never opened, so it gets no close.
        QCOMPARE(m_events, QStringList({"close launcher-settings"}));
    }

    void showsOnlyTheButtonsThatHelp_data()
    {
        QTest::addColumn<QStringList>("pages");
        QTest::addColumn<bool>("settingsMode");
        QTest::addColumn<QString>("selected");
        // The endings of the object names workspaceHome and workspaceSave, for the buttons that
        // are visible, Home before Save.
        QTest::addColumn<QString>("shown");
        const QStringList main = {"home", "news", "map", "wiki", "mods"};
        QTest::newRow("home") << main << false << "home"
                              << "";
        // This list has no "home" page either, yet the setup page gets neither button.
        QTest::newRow("setup") << QStringList{"setup"} << false << "setup"
                               << "";
        QTest::newRow("news") << main << false << "news"
                              << "";
        QTest::newRow("game") << main << false << "mods"
                              << "Save";
        // With no "home" page in the list, the Home button appears as the way out. In the row
        // above, the same page shows Save alone.
        QTest::newRow("without a home") << QStringList{"mods"} << false << "mods"
                                        << "Home Save";
        QTest::newRow("settings") << QStringList{"apis"} << true << "apis"
                                  << "Home Save";
    }

    void showsOnlyTheButtonsThatHelp()
    {
        QFETCH(QStringList, pages);
        QFETCH(bool, settingsMode);
        QFETCH(QString, selected);
        QFETCH(QString, shown);
        open(pages, settingsMode);
        m_workspace->selectPage(selected);
        QStringList visible;
        for (const QString name : {"Home", "Save"}) {
            if (widget("workspace" + name).isVisible())
                visible.append(name);
        }
        QCOMPARE(visible.join(' '), shown);
    }

    void keepsPagesFromBeingUsedMeanwhile()
    {
        openWithGame();
        m_workspace->setGameBusy(false, true);
        // With just the second flag set, the game logs on the console page stay usable. With just
        // the first flag set, further down, they are locked as well. Home and news stay open in
        // both cases.
        QCOMPARE(buttons(&QPushButton::isEnabled), "home news console");
        // The pages themselves are disabled along with their buttons, so one that is already open
        // cannot be used either.
        QVERIFY(page("console").isEnabled() && !page("mods").isEnabled() && !widget("workspaceSave").isEnabled());
        m_workspace->setGameBusy(true, false);
        QCOMPARE(buttons(&QPushButton::isEnabled), "home news");
        m_workspace->setGameBusy(false, false);
        QCOMPARE(buttons(&QPushButton::isEnabled), "home news map wiki console mods notes");
        QVERIFY(page("mods").isEnabled() && widget("workspaceSave").isEnabled());
    }

    void forgetsAnInstanceThatHasGone()
    {
        openWithGame();
        m_workspace->selectPage("mods");
        m_events.clear();
        m_workspace->removeInstancePages();
        // The page being removed is neither applied nor closed, as its instance no longer exists.
        // The sole event is the opening of the page that takes its place.
        QCOMPARE(m_events, QStringList({"open home"}));
        QCOMPARE(m_workspace->currentTitle(), "Jouer");
        QVERIFY(!m_workspace->getPage("mods") && widget("gameGroup").isHidden());
        // No event loop runs here, so objects given to deleteLater() would still exist. Deleting
        // them now keeps an old "nav-mods" button from being found in place of the new one.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);

        m_workspace->appendPages(makePages({"mods"}));
        button("mods").click();
        QCOMPARE(m_workspace->selectedPage()->id(), "mods");
    }

    /// The files of the instance may be deleted while a page shows a question.
    void outlivesPagesThatGoWhileOneIsAsked()
    {
        // A page whose apply() runs a callback before it answers, as happens when a question on
        // the screen lets other events through.
        struct Asking : TestPage
        {
            using TestPage::TestPage;
            bool apply() override
            {
                // Both members are copied to the stack before the call. Afterwards this object is
                // gone, so m_agrees could not be read, and m_whileAsking would be destroyed while
                // it is still running.
                const bool agrees = m_agrees;
                const auto remove = m_whileAsking;
                remove(); // also deletes this page
                return agrees;
            }
            std::function<void()> m_whileAsking;
        };
        open({"home"});
        // Covers leaving the page and saving it, each with a page that agrees and one that
        // refuses. The first element names std::pair so that the type of the list can be deduced.
        for (const auto& [isLeft, agrees] : {std::pair(true, true), {true, false}, {false, true}, {false, false}}) {
            auto* asking = new Asking("notes", m_events);
            m_workspace->appendPages({asking, new TestPage("mods", m_events)});
            m_workspace->selectPage("notes");
            asking->m_agrees = agrees;
            asking->m_whileAsking = [this] { m_workspace->removeInstancePages(); };
            // Leaving fails whatever the page answers, because its target "mods" was removed too.
            // Saving succeeds whatever it answers, because the page that might have refused no
            // longer exists.
            QVERIFY(isLeft ? !m_workspace->selectPage("mods") : m_workspace->saveAll());
            QCOMPARE(m_workspace->selectedPage()->id(), "home");
        }
    }

    void speaksTwoLanguages()
    {
        open({"home", "console", "mods"});
        // The session and its network manager are children of the workspace and are freed with it.
        auto* session = new TarnwickSession(new QNetworkAccessManager(m_workspace.get()), m_workspace.get());
        // This is not a TestPage, so page("map") must not be used here, and it writes nothing to
        // m_events.
        m_workspace->appendPages({new TarnwickSitePage(TarnwickSitePage::Map, session)});
        m_workspace->selectPage("console");
        const QSignalSpy titleChanged(m_workspace.get(), &TarnwickWorkspace::titleChanged);
        page("console").headerInfoHandler("console", " (2)");
        page("mods").headerInfoHandler("mods", " (3)");
        m_workspace->setFrench(true);
        m_workspace->appendPages({});
        QCOMPARE(m_workspace->currentTitle(), "Journaux du jeu (2)");
        // The one signal comes from the console page, which is selected. The count on mods is not
        // part of the title, French is already the language, and appending an empty list changes
        // nothing.
        QCOMPARE(titleChanged.size(), 1);

        m_workspace->setFrench(false);
        // Changing the language sets the title anew, without the " (2)" the page had added.
        QCOMPARE(m_workspace->currentTitle(), "Game logs");
        QCOMPARE(button("home").text(), "Play");
        QCOMPARE(button("map").text(), "Map"); // its page also has texts in both languages
        QCOMPARE(static_cast<QPushButton&>(widget("workspaceSave")).text(), "Save");

        m_events.clear();
        QEvent change(QEvent::LanguageChange);
        QCoreApplication::sendEvent(m_workspace.get(), &change);
        // The event reaches the pages in their listed order, whether or not they have been opened.
        QCOMPARE(m_events, QStringList({"retranslate home", "retranslate console", "retranslate mods"}));
    }

    void leadsByKeyboard()
    {
        openWithGame();
        // Widgets get the keyboard focus only in an active window, so the keys have to wait for
        // that.
        QVERIFY(QTest::qWaitForWindowActive(m_workspace.get()));
        button("home").setFocus();
        // Down moves the focus and the selection together: from home to news, then to map.
        QTest::keyClick(m_workspace->focusWidget(), Qt::Key_Down);
        QTest::keyClick(m_workspace->focusWidget(), Qt::Key_Down);
        QCOMPARE(m_workspace->selectedPage()->id(), "map");
        QCOMPARE(m_workspace->focusWidget(), &button("map"));

        m_workspace->selectPage("mods");
        // Selecting a page from code takes the focus along when it was on a navigation button.
        QCOMPARE(m_workspace->focusWidget(), &button("mods"));
        // Tab leaves the navigation at once instead of stopping at notes, the next button. Going
        // back lands on the selected page's button.
        QTest::keyClick(m_workspace->focusWidget(), Qt::Key_Tab);
        QCOMPARE(m_workspace->focusWidget(), &widget("workspaceSave"));
        QTest::keyClick(m_workspace->focusWidget(), Qt::Key_Backtab);
        QCOMPARE(m_workspace->focusWidget(), &button("mods"));
    }

    void paintsColorsOnlyWhenReadyToPlay()
    {
        open({"home"});
        QPushButton& home = button("home");
        // Compares a pixel near each end of the button. Adding 360 before the remainder keeps the
        // difference of the hues positive: from 350 on the left to 60 on the right it is 70, which
        // lies inside the accepted range. The saturation check rules out grey, which has no hue.
        const auto isColored = [&home] {
            const QImage picture = home.grab().toImage();
            const QColor left = picture.pixelColor(3, home.height() / 2);
            const QColor right = picture.pixelColor(home.width() - 4, home.height() / 2);
            const int turn = (right.hslHue() - left.hslHue() + 360) % 360;
            return left.hslSaturation() > 150 && turn > 60 && turn < 80;
        };
        QTest::mouseMove(&home); // moves the mouse into the window
        QTest::mouseMove(&home, {9, 9});
        QVERIFY(!isColored());
        m_workspace->setPlayReady(false);
        QCOMPARE(home.property("playReady"), QVariant(false)); // used by its style sheet
        QVERIFY(!isColored());
        // The mouse has been over the button all along, so becoming ready has to show the colors
        // without another movement.
        m_workspace->setPlayReady(true);
        QVERIFY(isColored());

        QTest::mouseMove(m_workspace.get(), {700, 500});
        QTRY_VERIFY(!isColored());
        QTest::mouseMove(&home);
        QTRY_VERIFY(isColored());
        auto* const animation = home.findChild<QVariantAnimation*>();
        // Jumps ahead in the animation instead of waiting for it. The colors have to end with it,
        // even though the mouse is still over the button.
        animation->setCurrentTime(2 * animation->duration());
        QVERIFY(!isColored());
        m_workspace->setPlayReady(true);

        home.setEnabled(false);
        QVERIFY(!isColored());
        home.setEnabled(true);
        QVERIFY(isColored());
        // A button nobody can see must not keep its animation running.
        home.hide();
        QCOMPARE(animation->state(), QAbstractAnimation::Stopped);
    }
};

// Creates the application object and runs the private slots as tests. The .moc file has to be
// included below because a class with Q_OBJECT is defined in this source file.
QTEST_MAIN(tst_TarnwickWorkspace)
#include "tst_TarnwickWorkspace.moc"
