// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/InstanceView.h"

#include "instances/InstanceList.h"
#include "ui/common/InstanceServices.h"

#include <QApplication>
#include <QDrag>
#include <QDropEvent>
#include <QLineEdit>
#include <QMimeData>
#include <QScrollBar>
#include <QSignalSpy>
#include <QStandardItemModel>
#include <QStyledItemDelegate>
#include <QTest>

namespace {

/// Makes all tiles 100 × 80.
class TileDelegate : public QStyledItemDelegate
{
public:
    // The widths, column counts and offsets expected below all rest on this fixed size, whatever
    // the style or font of the platform.
    QSize sizeHint(const QStyleOptionViewItem&, const QModelIndex&) const override { return {100, 80}; }
};

} // namespace

/// The group "" contains the tiles 0 to 3, "b" contains b0 and b1, "c" contains c0 to c3.
class tst_InstanceView : public QObject
{
    Q_OBJECT

    std::unique_ptr<InstanceServices> m_services;
    std::unique_ptr<QStandardItemModel> m_model;
    std::unique_ptr<InstanceView> m_view;
    TileDelegate m_delegate;

    // Appends a tile to the model, which then owns the item. The group is set before the row is
    // appended, so the view already finds it when it hears of the new row.
    void add(const QString& group, const QString& name)
    {
        auto* item = new QStandardItem(name);
        item->setData(group, InstanceList::InstanceGroupRole);
        m_model->appendRow(item);
    }

    // Searches by name on each call, so the result stays right after rows were inserted or
    // removed. Gives an invalid index if no tile has the name, which findsTheNamesThatAreTyped
    // uses to start without a current tile.
    QModelIndex tile(const QString& name) const
    {
        return m_model->match(m_model->index(0, 0), Qt::DisplayRole, name, 1, Qt::MatchExactly).value(0);
    }

    // In coordinates of the viewport. A tile in a collapsed group has an empty rectangle, so take
    // such a point, or that of a header, before the group is collapsed.
    QPoint middleOf(const QString& name) const { return m_view->visualRect(tile(name)).center(); }
    /// The header of a group, which is above its first tile.
    QPoint headerOf(const QString& firstTile) const { return middleOf(firstTile) - QPoint(0, 55); }
    QString currentName() const { return m_view->currentIndex().data().toString(); }

    void press(const QPoint& point) { QTest::mousePress(m_view->viewport(), Qt::LeftButton, {}, point); }
    void release(const QPoint& point) { QTest::mouseRelease(m_view->viewport(), Qt::LeftButton, {}, point); }
    /// Drags a tile, and calls `meanwhile` in the event loop of the drag.
    void drag(const QPoint& from, const std::function<void()>& meanwhile)
    {
        // The drag has an event loop of its own, and the mouse move that starts it does not return
        // before the drag ends. The timer gets its turn inside that loop, so it has to be started
        // before the first mouse event.
        QTimer timer;
        connect(&timer, &QTimer::timeout, this, [&] {
            if (!m_view->findChild<QDrag*>())
                return;
            // Must come first: meanwhile handles events and may destroy the view, so another tick
            // would run it twice or look for the QDrag in a null m_view.
            timer.stop();
            meanwhile();
        });
        timer.start(0);
        QWindow* window = m_view->windowHandle();
        // The events go to the window, so that the drag sees them as well. Points of the viewport
        // fit here because the view is a window of its own without a frame.
        QTest::mousePress(window, Qt::LeftButton, {}, from);
        // Two moves, 10 and then 50 pixels from the press when x and y are added, the second far
        // beyond the usual distance at which Qt starts a drag.
        QTest::mouseMove(window, from + QPoint(5, 5));
        QTest::mouseMove(window, from + QPoint(40, 10));
    }
    void click(const QPoint& point) { QTest::mouseClick(m_view->viewport(), Qt::LeftButton, {}, point); }

private slots:
    void init()
    {
        m_services = std::make_unique<InstanceServices>();
        m_model = std::make_unique<QStandardItemModel>();
        // The groups are added out of order, so the rows of the model differ from the places in
        // the view: c0 is row 0 but comes after b1, and tile 0 is row 4. A mix-up of the two would
        // show in the tests.
        for (const char* name : {"c0", "c1", "c2", "c3"})
            add("c", name);
        for (const char* name : {"0", "1", "2", "3"})
            add("", name);
        for (const char* name : {"b0", "b1"})
            add("b", name);
        m_view = std::make_unique<InstanceView>();
        m_view->setFrameShape(QFrame::NoFrame);
        m_view->setSelectionMode(QAbstractItemView::SingleSelection);
        m_view->setItemDelegate(&m_delegate);
        m_view->setModel(m_model.get());
        // The smallest width with three tiles per row, so the tiles lie as 0 1 2, then 3, then b0
        // b1, then c0 c1 c2, then c3.
        m_view->resize(325, 600);
        m_view->show();
    }

    // The view owns neither the model nor the delegate, so it is destroyed before the model it
    // shows.
    void cleanup()
    {
        m_view.reset();
        m_model.reset();
        m_services.reset();
    }

    void fillsTheWidthWithTiles_data()
    {
        QTest::addColumn<int>("width");
        QTest::addColumn<int>("tilesPerRow");
        QTest::newRow("less than the margins") << 9 << 4; // all in one row
        QTest::newRow("less than a tile") << 100 << 1;
        QTest::newRow("two") << 324 << 2;
        // A row of n tiles needs n × 105 + 10 pixels: 325 for three and 430 for four. Both limits
        // are tried exactly and with one pixel less.
        QTest::newRow("three") << 325 << 3;
        QTest::newRow("almost four") << 429 << 3;
        QTest::newRow("four") << 430 << 4;
    }

    void fillsTheWidthWithTiles()
    {
        QFETCH(int, width);
        m_view->resize(width, 200);
        QTRY_VERIFY(m_view->verticalScrollBar()->isVisible()); // must not change the layout
        int tilesPerRow = 0;
        for (const char* name : {"0", "1", "2", "3"})
            tilesPerRow += m_view->visualRect(tile(name)).top() == m_view->visualRect(tile("0")).top();
        QTEST(tilesPerRow, "tilesPerRow");
    }

    void findsEachTileAndItsGroup()
    {
        m_view->resize(325, 200);
        // The five rows of tiles are 400 pixels high in a viewport of 200, so at either position
        // some tiles are outside of it. visualRect and indexAt must agree on these as well.
        for (int scroll : {0, 150}) {
            m_view->verticalScrollBar()->setValue(scroll);
            for (int row = 0; row < m_model->rowCount(); ++row) {
                const QModelIndex index = m_model->index(row, 0);
                const QRect rect = m_view->visualRect(index);
                QCOMPARE(rect.size(), QSize(100, 80));
                QCOMPARE(m_view->indexAt(rect.topLeft()), index);
                QCOMPARE(m_view->indexAt(rect.bottomRight()), index);
                QCOMPARE(m_view->groupNameAt(rect.center()), index.data(InstanceList::InstanceGroupRole).toString());
            }
        }
        QVERIFY(!m_view->indexAt(headerOf("b0")).isValid());
        QCOMPARE(m_view->groupNameAt(headerOf("b0")), "b");
        QCOMPARE(m_view->groupNameAt({10, 5000}), "");
    }

    void followsTheModelAtOnce()
    {
        m_view->setCurrentIndex(tile("0")); // the view needs this tile's place while the tile is removed
        // No event loop runs between a change and its check, so the layout may not wait for one.
        // Afterwards tile 1 has the first place, at 5 pixels.
        m_model->removeRow(tile("0").row());
        QCOMPARE(m_view->indexAt(middleOf("1")), tile("1"));
        QCOMPARE(m_view->visualRect(tile("1")).left(), 5);
        QCOMPARE(m_view->groupNameAt(middleOf("b0")), "b");
        // The row of b has place for a third tile. The first group then holds only 2 and 3, so
        // tile 4, added below, fits beside them.
        m_model->setData(tile("1"), "b", InstanceList::InstanceGroupRole);
        QCOMPARE(m_view->visualRect(tile("1")).top(), m_view->visualRect(tile("b0")).top());
        add("", "4");
        QCOMPARE(m_view->visualRect(tile("4")).top(), m_view->visualRect(tile("2")).top());
        m_model->clear();
        QVERIFY(!m_view->indexAt({20, 60}).isValid());
        QVERIFY(!m_view->grab().isNull()); // shows the welcome text
    }

    void asksOnlyForNewGroupsWhetherTheyAreCollapsed()
    {
        QStringList asked;
        // Set after the three groups of init are known, so asked would also reveal questions about
        // those.
        m_view->groupCollapseQuery = [&asked](const QString& group) {
            asked += group;
            return group == "new";
        };
        add("new", "hidden");
        QCOMPARE(m_view->visualRect(tile("hidden")), QRect());
        add("new", "hidden too");
        QCOMPARE(m_view->visualRect(tile("hidden too")), QRect());
        QCOMPARE(asked, QStringList("new"));
    }

    void collapsesAGroupByItsHeader()
    {
        QSignalSpy changes(m_view.get(), &InstanceView::groupStateChanged);
        const QPoint header = headerOf("b0");
        const int topOfNext = m_view->visualRect(tile("c0")).top();
        click(header);
        QCOMPARE(m_view->visualRect(tile("b0")), QRect());
        QCOMPARE(m_view->visualRect(tile("c0")).top(), topOfNext - 80);
        click(header);
        QCOMPARE(m_view->visualRect(tile("c0")).top(), topOfNext);
        QCOMPARE(changes, QList<QVariantList>({{"b", true}, {"b", false}}));

        press(header); // the button is released elsewhere
        release(headerOf("c0"));
        QCOMPARE(changes.size(), 2);
        // The model changes while the mouse button is pressed.
        press(header);
        // Groups are shown by name, so a gets the place of b, and the release at the same point
        // meets another header than the press.
        add("a", "a0");
        release(header);
        QCOMPARE(changes.size(), 2);
    }

    void selectsWithTheMouse()
    {
        QSignalSpy activations(m_view.get(), &QAbstractItemView::activated);
        click(middleOf("b1"));
        QCOMPARE(m_view->selectionModel()->selectedIndexes(), {tile("b1")});
        QCOMPARE(currentName(), "b1");
        click(headerOf("0") + QPoint(300, 40)); // next to the tiles
        QCOMPARE(m_view->selectionModel()->selectedIndexes(), {tile("b1")});
        QCOMPARE(activations.size(), 0);
        click(middleOf("b1"));
        QTest::mouseDClick(m_view->viewport(), Qt::LeftButton, {}, middleOf("b1"));
        QCOMPARE(activations, QList<QVariantList>({{tile("b1")}}));
    }

    void movesWithKeys_data()
    {
        QTest::addColumn<QString>("start");
        QTest::addColumn<QList<int>>("keys");
        QTest::addColumn<QString>("end");
        const auto row = [](const QString& start, const QList<int>& keys, const QString& end) {
            QTest::addRow("%s to %s", qPrintable(start), qPrintable(end)) << start << keys << end;
        };
        row("0", {Qt::Key_Down}, "3");
        row("2", {Qt::Key_Down, Qt::Key_Down}, "b1");               // the last tile of a short row
        row("2", {Qt::Key_Down, Qt::Key_Down, Qt::Key_Down}, "c2"); // then back to the column of "2"
        row("3", {Qt::Key_Right}, "b0");
        row("b0", {Qt::Key_Left}, "3");
        row("0", {Qt::Key_Left}, "0");
        row("c3", {Qt::Key_Down}, "c3");
        row("1", {Qt::Key_Home, Qt::Key_Up}, "0");
        row("0", {Qt::Key_End}, "2");
        row("", {}, ""); // focus alone selects nothing
        row("", {Qt::Key_Up}, "0");
        row("", {Qt::Key_End}, "0");
    }

    void movesWithKeys()
    {
        QFETCH(QString, start);
        QFETCH(QList<int>, keys);
        if (!start.isEmpty())
            m_view->setCurrentIndex(tile(start));
        // Sent by hand, so the test does not depend on the platform giving the window the focus.
        QFocusEvent focus(QEvent::FocusIn);
        QApplication::sendEvent(m_view.get(), &focus);
        for (int key : keys)
            QTest::keyClick(m_view.get(), Qt::Key(key));
        QTEST(currentName(), "end");
        QCOMPARE(m_view->selectionModel()->selectedIndexes().value(0), m_view->currentIndex());
    }

    void stepsOverCollapsedGroups()
    {
        m_view->setCurrentIndex(tile("b1"));
        click(headerOf("b0"));
        // b1 stays current although it is hidden. From there Down leads to the first tile of c,
        // not to c1 in the column of b1.
        QTest::keyClick(m_view.get(), Qt::Key_Down);
        QCOMPARE(currentName(), "c0");
        QTest::keyClick(m_view.get(), Qt::Key_Up);
        QCOMPARE(currentName(), "3");
        QTest::keyClick(m_view.get(), Qt::Key_Right);
        QCOMPARE(currentName(), "c0");
    }

    void findsTheNamesThatAreTyped_data()
    {
        QTest::addColumn<QString>("start");
        QTest::addColumn<QString>("end");
        // The typed text is also the name of the row, from which the test reads it back with
        // currentDataTag.
        const auto row = [](const char* typed, const char* start, const char* end) {
            QTest::newRow(typed) << start << end;
        };
        row("C", "0", "c0");
        // Repeating a letter steps on to the next match, while a text without a match, such as c4
        // below, stays where its first letter led.
        row("cc", "0", "c1");
        row("c3", "", "c3");
        row("c", "c3", "c0");
        row("c4", "0", "c0");
        row("b", "0", "0"); // its group is collapsed
    }
    void findsTheNamesThatAreTyped()
    {
        QFETCH(QString, start);
        m_view->setCurrentIndex(tile(start));
        click(headerOf("b0"));
        QTest::keyClicks(m_view.get(), QTest::currentDataTag());
        QTEST(currentName(), "end");
    }

    void showsWhatItStarts()
    {
        QSignalSpy activations(m_view.get(), &QAbstractItemView::activated);
        m_view->setCurrentIndex(tile("b1"));
        click(headerOf("b0"));
        QTest::keyClick(m_view.get(), Qt::Key_Return);
        // The first Return opens the group of the hidden tile and the second activates it, so
        // nothing is started unseen.
        QVERIFY(activations.isEmpty() && !m_view->visualRect(tile("b1")).isNull());
        QTest::keyClick(m_view.get(), Qt::Key_Return);
        QCOMPARE(activations, QList<QVariantList>({{tile("b1")}}));
    }

    void goesOnToTheNearestTileThatIsShown()
    {
        m_view->setCurrentIndex(tile("3"));
        click(headerOf("b0"));
        // From 3 it goes forwards over the collapsed b to c0 and on to c3, then backwards from 2
        // to 0. When just b0 and b1 are left, both hidden, there is no current tile.
        for (const QString next : {"c0", "c1", "c2", "c3", "2", "1", "0", ""}) {
            m_model->removeRow(m_view->currentIndex().row());
            QCOMPARE(currentName(), next);
            QCOMPARE(m_view->selectionModel()->selectedIndexes().value(0), m_view->currentIndex());
        }
        QCOMPARE(m_model->rowCount(), 2);
    }

    void scrollsToTheCurrentTile()
    {
        m_view->resize(325, 200);
        const QRect shown = m_view->viewport()->rect();
        for (const char* name : {"c3", "b0", "0"}) {
            m_view->setCurrentIndex(tile(name));
            QVERIFY2(shown.contains(m_view->visualRect(tile(name))), name);
        }
    }

    void showsTheTileThatIsRenamed()
    {
        m_view->resize(325, 200);
        m_view->setCurrentIndex(tile("c3"));
        click(headerOf("c0"));
        QCOMPARE(m_view->visualRect(tile("c3")), QRect());
        // To edit a hidden tile the view must open its group and scroll to it, or the editor would
        // have no place.
        m_view->edit(tile("c3"));
        QVERIFY(m_view->viewport()->rect().contains(m_view->visualRect(tile("c3"))));
        QVERIFY(m_view->indexWidget(tile("c3")));
    }

    /// If the editor changed the model during the removal, the proxy models would become inconsistent.
    void forgetsWhatWasTypedWhenTheTileGoes()
    {
        m_view->setCurrentIndex(tile("b0"));
        m_view->edit(tile("b0"));
        const QPointer editor = m_view->findChild<QLineEdit*>();
        editor->setText("new");
        // takeRow hands the items over, so their text can still be read after the removal and they
        // must be deleted here.
        const QList<QStandardItem*> taken = m_model->takeRow(tile("b0").row());
        QCOMPARE(taken.first()->text(), "b0");
        qDeleteAll(taken);
        QTRY_VERIFY(!editor);
    }

    void takesDroppedFiles()
    {
        QSignalSpy drops(m_view.get(), &InstanceView::droppedURLs);
        const QList<QUrl> urls = {QUrl("file:///a.zip"), QUrl("https://example.com/b")};
        // The first round carries only text and must not emit the signal, so the single drop
        // counted below is the one with the URLs.
        for (bool hasUrls : {false, true}) {
            QMimeData data;
            data.setText("text");
            if (hasUrls)
                data.setUrls(urls);
            QDragEnterEvent enter({10, 10}, Qt::CopyAction, &data, Qt::LeftButton, {});
            QApplication::sendEvent(m_view->viewport(), &enter);
            QDropEvent drop({10, 10}, Qt::CopyAction, &data, Qt::LeftButton, {});
            QApplication::sendEvent(m_view->viewport(), &drop);
        }
        QCOMPARE(drops.size(), 1);
        QCOMPARE(drops.first().first().value<QList<QUrl>>(), urls);
    }

    void movesADraggedInstanceIntoAGroup()
    {
        InstanceList& list = *m_services->instances();
        m_services->add({"one", "two"});
        list.setInstanceGroup("two", "b");
        m_view->setModel(&list);
        const QPoint from = m_view->visualRect(list.getInstanceIndexById("one")).center();
        const QPoint to = m_view->visualRect(list.getInstanceIndexById("two")).center();

        drag(from, [&] {
            QWindow* window = m_view->windowHandle();
            QTest::mouseMove(window, to);
            QTest::mouseRelease(window, Qt::LeftButton, {}, to);
        });
        QCOMPARE(list.getInstanceGroup("one"), "b");
    }

    void mayCloseDuringADrag()
    {
        drag(middleOf("0"), [this] {
            // Deletes the QDrag as well, since it is a child of the view. cancel is static, so it
            // can still end the loop of the drag.
            m_view.reset();
            QDrag::cancel();
        });
        QVERIFY(!m_view);
    }
};

QTEST_MAIN(tst_InstanceView)
#include "tst_InstanceView.moc"
