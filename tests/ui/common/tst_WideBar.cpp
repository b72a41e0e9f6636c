// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/WideBar.h"

#include <QLabel>
#include <QMainWindow>
#include <QMenu>
#include <QSignalSpy>
#include <QTest>
#include <QToolButton>

// Puts a WideBar into a real main window and checks it from outside: the order of its items in the
// context menu and on screen, the way its buttons mirror their actions, and the text in which it
// stores what the player hides. Qt Test calls init() before each test and each data row, so no
// test sees the bar of another. Two static helpers turn menus and buttons into lists of texts,
// which the tests compare as a whole. Layout and visibility count only once the window is shown,
// so tests of buttons call show() first.
class tst_WideBar : public QObject
{
    Q_OBJECT

    static QStringList texts(const QMenu& menu)
    {
        // A separator becomes "|", so that one list comparison also checks where the separators
        // are.
        QStringList texts;
        for (const QAction* action : menu.actions())
            texts.append(action->isSeparator() ? "|" : action->text());
        return texts;
    }

    static QStringList visibleButtons(const WideBar& bar)
    {
        QStringList texts;
        // Follows the order of the bar's child objects, not their places on screen;
        // keepsTheOrder() therefore sorts by height instead.
        for (const auto* button : bar.findChildren<QToolButton*>()) {
            // isVisible() is false as long as the window is not shown. Buttons without text are
            // left out, such as the extension button that QToolBar makes for itself.
            if (button->isVisible() && !button->text().isEmpty())
                texts.append(button->text());
        }
        return texts;
    }

private slots:
    void init()
    {
        // Replacing the window also deletes the bar of the last test, which is its child. The
        // actions of that test were locals, so they are gone before their bar is.
        m_window = std::make_unique<QMainWindow>();
        m_bar = new WideBar("Actions");
        // At the right edge the bar is vertical, which lets keepsTheOrder() read the order of the
        // items from their y positions.
        m_window->addToolBar(Qt::RightToolBarArea, m_bar);
        m_window->resize(600, 600);
    }

    void keepsTheOrder()
    {
        QAction add("Add"), remove("Remove"), view("View"), update("Update"), join("Join"), other("Other");
        m_bar->addAction(&add);
        m_bar->addSeparator();
        m_bar->addAction(&view);
        // The anchor comes first and the new action second. With the calls below, the bar grows
        // from Add | View to | Add Update | Name Remove, a spacer, then View Join.
        m_bar->insertActionBefore(&view, &remove);
        m_bar->insertActionAfter(&add, &update);
        m_bar->insertActionAfter(&view, &join);
        m_bar->insertSpacer(&view);
        m_bar->insertSeparator(&add);
        auto* name = new QLabel("Name");
        m_bar->insertWidgetBefore(&remove, name);

        // The action "Other" is not in the bar, so it is no valid anchor. These calls must change
        // nothing, and the menu compared below must not contain "Other".
        m_bar->insertActionBefore(&other, &other);
        m_bar->insertActionAfter(&other, &other);
        m_bar->insertSpacer(&other);
        m_bar->insertSpacer(nullptr);
        m_bar->removeAction(&other);

        const std::unique_ptr<QMenu> menu(m_bar->createContextMenu(nullptr, "Context menu"));
        QCOMPARE(menu->title(), "Context menu");
        // The spacer appears as a separator before "View", while the label "Name" has no entry, as
        // it is no action.
        QCOMPARE(texts(*menu), QStringList({"|", "Add", "Update", "|", "Remove", "|", "View", "Join"}));

        m_window->show();
        // The map sorts by y, so its values run from top to bottom. Positions are read after
        // show(), when the layout has placed the items.
        QMap<int, QString> byHeight{{name->y(), name->text()}};
        for (const auto* button : m_bar->findChildren<QToolButton*>()) {
            if (button->isVisible())
                byHeight.insert(button->y(), button->text());
        }
        QCOMPARE(byHeight.values(), QStringList({"Add", "Update", "Name", "Remove", "View", "Join"}));
        QVERIFY(byHeight.lastKey() > 500); // the spacer moves the last buttons down

        m_bar->removeAction(&view);
        const std::unique_ptr<QMenu> shorter(m_bar->createContextMenu());
        // Only "View" goes; the spacer inserted before it stays and now stands before "Join".
        QCOMPARE(texts(*shorter), QStringList({"|", "Add", "Update", "|", "Remove", "|", "Join"}));
        QCOMPARE(visibleButtons(*m_bar).count("View"), 0);
    }

    void mirrorsActions_data()
    {
        QTest::addColumn<bool>("useDefaultAction");
        QTest::newRow("by hand") << false;
        QTest::newRow("default action") << true;
    }

    void mirrorsActions()
    {
        QFETCH(bool, useDefaultAction);
        // Set before the action is added, so that the button is made in the mode under test. Both
        // modes must pass the same checks.
        m_bar->setProperty("useDefaultAction", useDefaultAction);
        QAction action("Enable");
        action.setCheckable(true);
        m_bar->addAction(&action);
        m_window->show();
        // The last child is the button just made; the bar may have older tool buttons of its own.
        auto* button = m_bar->findChildren<QToolButton*>().last();

        QSignalSpy triggered(&action, &QAction::triggered);
        button->click();
        // One click must trigger the action exactly once. A second trigger would also switch the
        // checkable action off again.
        QCOMPARE(triggered.size(), 1);
        QVERIFY(action.isChecked());
        QVERIFY(button->isChecked());

        action.setText("Disable");
        action.setToolTip("Disables it");
        action.setEnabled(false);
        QCOMPARE(button->text(), "Disable");
        QCOMPARE(button->toolTip(), "Disables it");
        QVERIFY(!button->isEnabled());
        QMenu menu;
        action.setMenu(&menu);
        QCOMPARE(button->popupMode(), QToolButton::MenuButtonPopup);

        action.setVisible(false);
        m_window->resize(500, 500); // updates the layout
        QCoreApplication::processEvents();
        QVERIFY(!button->isVisible());
        action.setVisible(true);
        QTRY_VERIFY(button->isVisible());
        QVERIFY(!button->isEnabled()); // because its action is still disabled
    }

    void remembersWhatThePlayerHides()
    {
        // The state consists of one flag per button, a comma and a hash. Without buttons nothing
        // stands before the comma.
        QCOMPARE(m_bar->getVisibilityState(), ",2jmj7l5rSw0yVb/vlWAYkK/YBwk=");
        QAction add("Add"), remove("&Remove"), view("Vi\u00e9w"), log("Log");
        for (QAction* action : {&add, &remove, &view})
            m_bar->addAction(action);
        m_bar->insertSpacer(&view);
        // This action gets no button and no flag; it is listed above the separator in the menu.
        m_bar->addContextMenuAction(&log);
        m_window->show();

        m_bar->showVisibilityMenu({});
        auto* menu = m_bar->findChild<QMenu*>();
        QVERIFY(menu->isVisible());
        QCOMPARE(texts(*menu), QStringList({"Log", "|", "Add", "&Remove", "Vi\u00e9w"}));
        // Index 3 is "&Remove": 0 is Log, 1 the separator, 2 Add. Changing the actions above
        // shifts these numbers.
        menu->actions().at(3)->trigger();
        menu->close();
        QTRY_COMPARE(visibleButtons(*m_bar), QStringList({"Add", "Vi\u00e9w"}));
        const QByteArray state = m_bar->getVisibilityState();
        // The flags follow the order of the buttons: Add is shown (1), Remove hidden (0), Viéw
        // shown (1). The hash depends on the texts of the actions, so renaming one here changes
        // the expected value.
        QCOMPARE(state, "101,UnPeypG4ff4h04pShs8C3vmcnDw=");

        // Actions hidden by the caller stay hidden, and are not stored as the player's choice.
        view.setVisible(false);
        QCOMPARE(m_bar->getVisibilityState(), state);
        // mid(3) keeps the comma and the hash, so only the flags change. The "x" hides Add just as
        // "0" would, and Viéw stays hidden in spite of its 1, because its action is invisible.
        m_bar->setVisibilityState("x11" + state.mid(3));
        QTRY_COMPARE(visibleButtons(*m_bar), QStringList({"&Remove"}));
        view.setVisible(true);
        m_bar->showVisibilityMenu({});
        QVERIFY(!menu->actions().at(2)->isChecked());
        QVERIFY(menu->actions().at(3)->isChecked());
        menu->close();

        // Stored states with fewer and with more flags than there are buttons.
        m_bar->setVisibilityState("1" + state.mid(3));
        // One flag for three buttons: those without a flag are shown, so "1" reads back as "111".
        QCOMPARE(m_bar->getVisibilityState().left(4), "111,");
        m_bar->setVisibilityState("00011" + state.mid(3));
        // Five flags for three buttons: the first three count and the last two are dropped.
        QCOMPARE(m_bar->getVisibilityState().left(4), "000,");
    }

    void forgetsTheChoiceAmongOtherActions()
    {
        QAction add("Add"), remove("Remove");
        m_bar->addAction(&add);
        m_bar->addAction(&remove);
        // Taken before the rename below, so it belongs to a set of actions that no longer exists.
        const QByteArray hash = m_bar->getHash();
        remove.setText("Delete");
        // No state, flags without a comma, an empty hash and the hash of other actions: each must
        // leave both buttons shown, although the flags say "00".
        for (const QByteArray& state : {QByteArray(), QByteArray("00"), QByteArray("00,"), "00," + hash}) {
            m_bar->setVisibilityState(state);
            QCOMPARE(m_bar->getVisibilityState().left(3), "11,");
        }
    }

private:
    std::unique_ptr<QMainWindow> m_window;
    // Owned by m_window since addToolBar(); valid until init() replaces the window.
    WideBar* m_bar = nullptr;
};

QTEST_MAIN(tst_WideBar)
#include "tst_WideBar.moc"
