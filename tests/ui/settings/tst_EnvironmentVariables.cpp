// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/settings/EnvironmentVariables.h"

#include "kit/Widgets.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QTest>
#include <QTreeWidget>

// Tests the table of environment variables by way of its buttons, its keyboard handling and
// value(), which turns the rows into a map. init() shows a new widget for each test, since
// visibility and editing depend on it. Most tests fill it with initialize(), then act on list() or
// on the cell editor that is open at that moment. Reading value() also takes over text that is
// still being typed.
class tst_EnvironmentVariables : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_widget = std::make_unique<EnvironmentVariables>();
        m_widget->show();
    }
    void cleanup() { m_widget.reset(); }

    void showsVariables()
    {
        // The number 1 is expected back as text, and neither the blanks around b nor the variable
        // without a name may get lost.
        const QVariantMap variables{{"", "of no name"}, {"B", " b "}, {"a", "1"}};
        auto* box = m_widget->findChild<QCheckBox*>();
        m_widget->initialize(false, true, {{"a", 1}, {"B", " b "}, {"", "of no name"}});
        QVERIFY(box->isHidden());
        QVERIFY(m_widget->override());
        QVERIFY(list().isEnabled());
        QCOMPARE(m_widget->value(), variables);

        m_widget->initialize(true, false, {{"C", "c"}});
        QVERIFY(box->isVisible());
        QVERIFY(!m_widget->override());
        QVERIFY(!list().isEnabled());
        QCOMPARE(m_widget->value(), QVariantMap({{"C", "c"}}));
        box->click();
        QVERIFY(list().isEnabled());
        click("Clear");
        QCOMPARE(m_widget->value(), QVariantMap());
    }

    /// OK must also save the text in an open editor if the button takes no focus, or if the window is inactive.
    void takesWhatIsBeingTyped_data()
    {
        QTest::addColumn<bool>("isActive");
        QTest::newRow("in the active window") << true;
        QTest::newRow("in a window that is closed") << false;
    }
    void takesWhatIsBeingTyped()
    {
        QFETCH(bool, isActive);
        m_widget->initialize(false, true, {{"A", "a"}, {"Z", "z"}});
        // Only this row waits for activation. In the other one the key events go straight to the
        // editor, which needs no active window for that.
        if (isActive)
            QVERIFY(QTest::qWaitForWindowActive(m_widget.get()));
        click("Add");
        // The new row is sorted in between A and Z, selected, and has its name open for editing.
        QCOMPARE(rowsOf(*list().model()), QStringList({"A", "ENV_VAR", "Z"}));
        QCOMPARE(list().selectedItems(), QList{list().topLevelItem(1)});
        QTest::keyClicks(editor(), "ZZ");
        if (!isActive)
            m_widget->close();
        // No key has ended the editing, so value() itself must take over the name ZZ.
        QCOMPARE(m_widget->value(), QVariantMap({{"A", "a"}, {"Z", "z"}, {"ZZ", "value"}}));
        // The renamed row has moved behind Z, from 1 to 2, and must still be the current one.
        QCOMPARE(list().currentItem(), list().topLevelItem(2));

        list().setCurrentItem(list().currentItem(), 1);
        list().editItem(list().currentItem(), 1);
        QTest::keyClicks(editor(), "new");
        QCOMPARE(m_widget->value()["ZZ"], "new");
    }

    void leadsFromNameToValue()
    {
        m_widget->initialize(false, true, {{"Z", "z"}});
        click("Add");
        QTest::keyClicks(editor(), "ZZ");
        // The first Tab opens the value of the same row, the second one finishes it.
        QTest::keyClick(editor(), Qt::Key_Tab);
        QTest::keyClicks(editor(), "typed");
        QTest::keyClick(editor(), Qt::Key_Tab);
        QCOMPARE(m_widget->value(), QVariantMap({{"Z", "z"}, {"ZZ", "typed"}}));
    }

    void keepsTheLaterOfTwo()
    {
        click("Add");
        click("Add");
        // Both rows are called ENV_VAR. They are addressed by position, so "second" surely stands
        // in the lower row, and that one wins in the map.
        list().topLevelItem(0)->setText(1, "first");
        list().topLevelItem(1)->setText(1, "second");
        QCOMPARE(m_widget->value(), QVariantMap({{"ENV_VAR", "second"}}));
    }

    void removesSelectedRows()
    {
        m_widget->initialize(false, true, {{"A", ""}, {"B", ""}, {"C", ""}});
        list().topLevelItem(0)->setSelected(true);
        list().topLevelItem(2)->setSelected(true);
        QTest::keyClick(&list(), Qt::Key_Delete);
        QCOMPARE(rowsOf(*list().model()), QStringList("B"));
        // Deleting may leave B selected. With nothing selected, Remove must not take any row.
        list().clearSelection();
        click("Remove");
        QCOMPARE(rowsOf(*list().model()), QStringList("B"));
    }

private:
    QTreeWidget& list() const { return *m_widget->findChild<QTreeWidget*>(); }
    // An editor must be open, as last() needs a list that is not empty.
    QLineEdit* editor() const { return list().findChildren<QLineEdit*>().last(); } // closed ones are deleted later
    void click(const QString& button) { findButton(*m_widget, button)->click(); }

    std::unique_ptr<EnvironmentVariables> m_widget;
};

QTEST_MAIN(tst_EnvironmentVariables)
#include "tst_EnvironmentVariables.moc"
