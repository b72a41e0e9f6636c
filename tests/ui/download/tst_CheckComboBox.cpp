// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/CheckComboBox.h"

#include <QAbstractItemView>
#include <QLineEdit>
#include <QSignalSpy>
#include <QStringListModel>
#include <QTest>
#include <QWheelEvent>

// Operates a CheckComboBox by mouse, keys and calls, and compares the texts it reports as checked,
// which come in the order they were checked. Each test makes its own box. They share m_model,
// which none of them changes: the test that removes and inserts rows has its own model. The click
// helpers need an open popup, because they take the position of a row from the view.
class tst_CheckComboBox : public QObject
{
    Q_OBJECT

    QStringListModel m_model{{"1.0", "1.1", "1.2"}};

    // visualRect() answers in coordinates of the viewport, so the mouse events go to the viewport
    // and not to the view itself.
    static void click(const CheckComboBox& box, int row)
    {
        const QAbstractItemView* view = box.view();
        const QPoint position = view->visualRect(box.model()->index(row, 0)).center();
        QTest::mouseMove(view->viewport(), position);
        QTest::mouseClick(view->viewport(), Qt::LeftButton, {}, position);
    }

    // The second press of a fast pair arrives as a double click event, which has to toggle the
    // entry just like an ordinary press.
    static void clickTwice(const CheckComboBox& box, int row)
    {
        click(box, row);
        const QAbstractItemView* view = box.view();
        const QPoint position = view->visualRect(box.model()->index(row, 0)).center();
        QTest::mouseDClick(view->viewport(), Qt::LeftButton, {}, position);
        QTest::mouseRelease(view->viewport(), Qt::LeftButton, {}, position);
    }

private slots:
    void checksSeveralEntriesInOnePopup()
    {
        CheckComboBox box;
        QCOMPARE(box.checkedItems(), QStringList());
        QStringListModel other({"2.0"});
        // The first model is replaced before anything is checked, so its "2.0" must leave no
        // trace.
        box.setSourceModel(&other);
        box.setSourceModel(&m_model);
        box.show();
        QSignalSpy changes(&box, &CheckComboBox::checkedItemsChanged);

        box.showPopup();
        QTRY_VERIFY(box.view()->isVisible());
        click(box, 1);
        click(box, 0);
        click(box, 2);
        clickTwice(box, 0);
        // After three clicks the order is 1.1, 1.0, 1.2. The double click removes 1.0 and checks
        // it again, which moves it to the end.
        QCOMPARE(box.checkedItems(), QStringList({"1.1", "1.2", "1.0"}));
        // Three single clicks and two from the double click, with one signal for each.
        QCOMPARE(changes.size(), 5);
        QCOMPARE(changes.last().first().toStringList(), box.checkedItems());
        QVERIFY(box.view()->isVisible());
        // Space toggles the current entry, which is 1.0 as the last one clicked, and the popup has
        // stayed open until now.
        QTest::keyClick(box.view(), Qt::Key_Space);
        QCOMPARE(box.checkedItems(), QStringList({"1.1", "1.2"}));
    }

    void closesWithKeys_data()
    {
        QTest::addColumn<Qt::Key>("key");
        QTest::newRow("Escape") << Qt::Key_Escape;
        QTest::newRow("Return") << Qt::Key_Return;
        QTest::newRow("Enter") << Qt::Key_Enter;
    }

    void closesWithKeys()
    {
        QFETCH(Qt::Key, key);
        CheckComboBox box;
        box.setSourceModel(&m_model);
        box.show();
        QTest::keyClick(&box, Qt::Key_Down);
        QTRY_VERIFY(box.view()->isVisible());
        click(box, 1);
        QTest::keyClick(box.view(), key);
        QTRY_VERIFY(!box.view()->isVisible());
        // Closing keeps what was checked, and Return and Enter do not toggle the current entry on
        // their way out.
        QCOMPARE(box.checkedItems(), QStringList({"1.1"}));
    }

    void changesNothingWhileItIsClosed()
    {
        CheckComboBox box;
        box.setSourceModel(&m_model);
        box.show();
        // An ordinary combo box would move to another entry with these keys, and with the wheel
        // below, even while its popup is closed.
        for (const Qt::Key key : {Qt::Key_End, Qt::Key_Home, Qt::Key_1, Qt::Key_PageDown})
            QTest::keyClick(&box, key);
        const QPointF middle = box.rect().center();
        QWheelEvent wheel(middle, box.mapToGlobal(middle), {}, {0, -120}, Qt::NoButton, {}, Qt::NoScrollPhase, false);
        const int current = box.currentIndex();
        QCoreApplication::sendEvent(&box, &wheel);
        QCOMPARE(box.currentIndex(), current);
        QCOMPARE(box.checkedItems(), QStringList());
    }

    void knowsEntriesByTheirTexts()
    {
        QStringListModel model({"a", "b", "c"});
        CheckComboBox box;
        box.setSourceModel(&model);
        QSignalSpy changes(&box, &CheckComboBox::checkedItemsChanged);
        // Texts are matched with their case, so "B" does not check "b". The unknown "x" and the
        // second "c" are dropped, and the rest keeps the given order.
        box.setCheckedItems({"c", "B", "x", "a", "c"});
        QCOMPARE(box.checkedItems(), QStringList({"c", "a"}));
        // A partial check counts as none, so "a" in row 0 loses its check while "c" in row 2 keeps
        // it.
        box.setItemCheckState(0, Qt::PartiallyChecked);
        QCOMPARE(box.itemCheckState(0), Qt::Unchecked);
        QCOMPARE(box.itemCheckState(2), Qt::Checked);

        changes.clear();
        model.removeRow(2);
        QCOMPARE(changes.size(), 1);
        QCOMPARE(box.checkedItems(), QStringList({"c"}));
        model.insertRow(0);
        model.setData(model.index(0), "c");
        // A check belongs to the text and not to the row, so a new row is checked as soon as it
        // gets the text "c".
        QCOMPARE(box.itemCheckState(0), Qt::Checked);
    }

    void showsWhatIsChecked()
    {
        CheckComboBox box;
        box.setSourceModel(&m_model);
        // Both pictures need the same size to be comparable pixel by pixel.
        box.resize(300, 30);
        const QImage nothing = box.grab().toImage();
        box.setDefaultText("1.2; 1.0");
        const QImage expected = box.grab().toImage();
        // Makes sure that the text is painted at all, as two empty boxes would pass the last
        // comparison too.
        QVERIFY(expected != nothing);
        box.setSeparator("; ");
        box.setCheckedItems({"1.2", "1.0"});
        // The default text now differs from the checked entries, so an equal picture shows that
        // the entries are painted in its place.
        box.setDefaultText("All");
        QCOMPARE(box.accessibleDescription(), "1.2; 1.0");
        QCOMPARE(box.grab().toImage(), expected);
    }
};

QTEST_MAIN(tst_CheckComboBox)
#include "tst_CheckComboBox.moc"
