// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/InstanceViewAccessibility.h"

#include "instances/InstanceList.h"
#include "kit/TestServices.h"
#include "ui/main/InstanceView.h"

#include <QAccessible>
#include <QStandardItemModel>
#include <QTest>

// Checks how an InstanceView presents itself to assistive technologies: as a list with one column
// whose children are the tiles. The factory is installed once, before any view exists, and each
// test then gets a fresh view of the tiles b, a and c. The tests ask through QAccessible, act
// through the action and table interfaces, and pass on changes of the model with report. Children
// are often compared as pointers, because a tile has to keep its interface while other rows come
// and go.
class tst_InstanceViewAccessibility : public QObject
{
    Q_OBJECT

    std::unique_ptr<TestServices> m_services;
    std::unique_ptr<QStandardItemModel> m_model;
    std::unique_ptr<InstanceView> m_view;

    QAccessibleInterface* list() const { return QAccessible::queryAccessibleInterface(m_view.get()); }
    QAccessibleTableInterface* table() const { return list()->tableInterface(); }
    QString nameOf(int child) const { return list()->child(child)->text(QAccessible::Name); }

    /// Reports a change like Qt does for assistive technologies.
    void report(QAccessibleTableModelChangeEvent::ModelChangeType change)
    {
        // Only the kind of change is given and the rows stay at -1, so the interface has to find
        // out by itself which tiles have moved.
        QAccessibleTableModelChangeEvent event(m_view.get(), change);
        table()->modelChange(&event);
    }

    static void toggle(QAccessibleInterface* item)
    {
        item->actionInterface()->doAction(QAccessibleActionInterface::toggleAction());
    }

private slots:
    void initTestCase() { QAccessible::installFactory(groupViewAccessibleFactory); }

    void init()
    {
        m_services = std::make_unique<TestServices>();
        m_model = std::make_unique<QStandardItemModel>();
        for (const char* name : {"b", "a", "c"})
            m_model->appendRow(new QStandardItem(name));
        m_view = std::make_unique<InstanceView>();
        m_view->setSelectionMode(QAbstractItemView::SingleSelection);
        m_view->setModel(m_model.get());
        m_view->resize(325, 300);
        m_view->show();
    }

    void cleanup()
    {
        m_view.reset();
        m_model.reset();
        m_services.reset();
    }

    void listsTheTiles()
    {
        QCOMPARE(list()->role(), QAccessible::List);
        QCOMPARE(list()->childCount(), 3);
        QCOMPARE(table()->columnCount(), 1);
        QAccessibleInterface* item = list()->child(1);
        QCOMPARE(item->role(), QAccessible::ListItem);
        QCOMPARE(item->text(QAccessible::Name), "a");
        QCOMPARE(item->parent(), list());
        QCOMPARE(list()->indexOfChild(item), 1);
        QCOMPARE(list()->child(1), item);
        QVERIFY(!item->state().invisible);
        // rect and childAt both use coordinates of the screen, so the middle can be passed on as
        // it is.
        const QPoint middle = item->rect().center();
        QCOMPARE(list()->childAt(middle.x(), middle.y()), item);
        QCOMPARE(table()->cellAt(1, 0), item);
        QVERIFY(!table()->cellAt(0, 1));
    }

    void followsTheModel()
    {
        QAccessibleInterface* last = list()->child(2);
        // c keeps this interface while its row goes from 2 to 1 and back to 2. After the sorting
        // only names are compared, as a reset need not keep it.
        m_model->removeRow(0);
        report(QAccessibleTableModelChangeEvent::RowsRemoved);
        QCOMPARE(list()->indexOfChild(last), 1);
        QCOMPARE(list()->child(1), last);
        m_model->insertRow(0, new QStandardItem("d"));
        report(QAccessibleTableModelChangeEvent::RowsInserted);
        QCOMPARE(nameOf(0), "d");
        QCOMPARE(list()->child(2), last);
        m_model->sort(0);
        report(QAccessibleTableModelChangeEvent::ModelReset);
        QCOMPARE(nameOf(0), "a");
        QCOMPARE(nameOf(1), "c");
        m_model->clear();
        QCOMPARE(list()->childCount(), 0);
    }

    void selectsOneTile()
    {
        QAccessibleInterface* a = list()->child(1);
        QAccessibleInterface* c = list()->child(2);
        toggle(a);
        QVERIFY(a->state().selected && a->state().focused); // required by the action "Launch"
        toggle(a);                                          // one tile stays selected
        QVERIFY(a->state().selected);
        // With single selection a second tile replaces the first, so only row 2 is left.
        toggle(c);
        QCOMPARE(table()->selectedRows(), QList<int>({2}));
        QCOMPARE(table()->selectedCells(), QList<QAccessibleInterface*>({c}));
        QVERIFY(table()->selectRow(0));
        QCOMPARE(table()->selectedRows(), QList<int>({0}));
        QVERIFY(list()->child(0)->state().focused);
        QVERIFY(!table()->unselectRow(0));
        QVERIFY(!table()->selectRow(3));
    }

    void showsWhatItSelects()
    {
        // Set before the last tile gets its group, since the view asks when a group first appears.
        // The tile is then hidden until it is selected.
        m_view->groupCollapseQuery = [](const QString& group) { return !group.isEmpty(); };
        m_model->setData(m_model->index(2, 0), "Group", InstanceList::InstanceGroupRole);
        QVERIFY(list()->child(2)->state().invisible);
        toggle(list()->child(2));
        QVERIFY(!list()->child(2)->state().invisible);
    }

    void keepsAContiguousSelectionTogether()
    {
        m_view->setSelectionMode(QAbstractItemView::ContiguousSelection);
        for (int row : {0, 1, 2})
            QVERIFY(table()->selectRow(row));
        QCOMPARE(table()->selectedRowCount(), 3);
        // Rows 1 and 2 would still be contiguous, but the whole selection is dropped.
        QVERIFY(table()->unselectRow(0));
        QCOMPARE(table()->selectedRowCount(), 0);
    }

    void itemsOutliveTheView()
    {
        QAccessibleInterface* item = list()->child(0);
        QVERIFY(item->isValid());
        m_model.reset(); // the view still has this item
        // The tile is gone with the model while its interface still exists, so the interface has
        // to report itself as invalid and answer with empty values.
        QVERIFY(!item->isValid());
        QCOMPARE(item->rect(), QRect());
        QCOMPARE(item->text(QAccessible::Name), "");
    }
};

QTEST_MAIN(tst_InstanceViewAccessibility)
#include "tst_InstanceViewAccessibility.moc"
