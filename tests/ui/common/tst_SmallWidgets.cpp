// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/BacktabFilter.h"
#include "ui/common/NameDelegate.h"
#include "ui/common/PageScrollArea.h"
#include "ui/common/PlainToolTips.h"
#include "ui/common/TextBrowser.h"
#include "ui/common/ViewItemTextLayout.h"
#include "ui/common/VisibilityTimer.h"
#include "ui/common/VisibilityWatcher.h"
#include "ui/common/WheelFilter.h"

#include <QCheckBox>
#include <QHelpEvent>
#include <QLabel>
#include <QListWidget>
#include <QPainter>
#include <QScrollBar>
#include <QSignalSpy>
#include <QSpinBox>
#include <QStackedWidget>
#include <QStandardItemModel>
#include <QTest>
#include <QTextDocument>
#include <QTextLayout>
#include <QToolTip>
#include <QVBoxLayout>
#include <QWheelEvent>

using namespace std::chrono_literals;

// Covers small helpers that have little to do with one another: text layout, visibility, tool
// tips, pictures in cells, scrolling and keyboard focus. Each test builds its own window and
// helpers, and no state is shared between them. Filters that are installed on the application live
// on the stack of their test, and Qt drops them when they are destroyed.
class tst_SmallWidgets : public QObject
{
    Q_OBJECT

private slots:
    void breaksTextsIntoLines()
    {
        const QFont font;
        // The first three words fit exactly. The next word is wider than this by itself, so it
        // must get a line of its own and report its full width instead of being broken.
        const int width = QFontMetrics(font).horizontalAdvance("One two three");
        QTextLayout layout("One two three incomprehensibilities four", font);
        // Starts with an impossible value to show that the function sets it. The call with an
        // empty text must likewise replace the earlier height with 0.
        qreal height = -1;
        const auto lines = viewItemTextLayout(layout, width, height);
        QCOMPARE(lines.size(), 3);
        QCOMPARE(lines.at(0).second.trimmed(), "One two three");
        QCOMPARE(lines.at(1).second.trimmed(), "incomprehensibilities");
        QCOMPARE(lines.at(2).second, "four");
        QVERIFY(lines.at(0).first <= width);
        QVERIFY(lines.at(1).first > width);
        QCOMPARE(height, 3 * layout.lineAt(0).height());
        QCOMPARE(layout.lineAt(2).y(), 2 * layout.lineAt(0).height());

        QTextLayout empty("", font);
        QVERIFY(viewItemTextLayout(empty, width, height).isEmpty());
        QCOMPARE(height, 0);
    }

    void followsWhetherPlayersSeeAWidget()
    {
        QStackedWidget window;
        auto* const page = new QWidget;
        window.addWidget(page);
        window.addWidget(new QWidget);
        const VisibilityWatcher watcher(page);
        QVERIFY(!watcher.isVisible());

        // Performs the action and waits up to a second for the watcher to agree. It returns a bool
        // so that a failure is reported at the line of the action concerned.
        const auto becomes = [&watcher](bool isVisible, const std::function<void()>& act) {
            act();
            return QTest::qWaitFor([&] { return watcher.isVisible() == isVisible; }, 1000);
        };
        QVERIFY(becomes(true, [&] { window.show(); }));
        QVERIFY(becomes(false, [&] { window.setCurrentIndex(1); }));
        QVERIFY(becomes(true, [&] { window.setCurrentIndex(0); }));
        QVERIFY(becomes(false, [&] { window.showMinimized(); }));
        QVERIFY(becomes(true, [&] { window.showNormal(); }));
        QVERIFY(becomes(false, [&] { window.close(); }));
    }

    void tellsWhatIsDueOncePlayersLook()
    {
        QWidget window;
        auto* const timer = new VisibilityTimer(&window, 1ms);
        // The inner timer tells whether the VisibilityTimer is still waiting, which its own signal
        // can't show.
        auto* const wait = timer->findChild<QTimer*>();
        const QSignalSpy times(timer, &VisibilityTimer::timeout);
        timer->start();
        // The window has not been shown yet, so the wait runs out once and is not started again.
        // The timeout is held back until somebody can see the window.
        QTRY_VERIFY(!wait->isActive());
        QCOMPARE(times.size(), 0);
        window.show();
        QTRY_VERIFY(times.size() > 2);

        window.showMinimized();
        QTRY_VERIFY(!wait->isActive());
        const auto count = times.size();
        // With an interval of an hour, a further timeout during this test can only be the one that
        // fell due while the window was minimized.
        wait->setInterval(1h);
        window.showNormal();
        QTRY_COMPARE(times.size(), count + 1);
        const VisibilityWatcher watcher(&window);
        // Hiding and showing the window before the hour is over must not bring a timeout, as
        // nothing is due yet. The watcher confirms that each change has arrived before the next
        // one is made.
        for (const auto& [show, isVisible] : {std::pair(&QWidget::hide, false), {&QWidget::show, true}}) {
            (window.*show)();
            QTRY_COMPARE(watcher.isVisible(), isVisible);
        }
        QCOMPARE(times.size(), count + 1);

        timer->stop();
        QVERIFY(!wait->isActive());
    }

    void showsToolTipsAsTheyAre()
    {
        QListWidget list;
        list.addItem("item");
        PlainToolTips::installOn(&list);
        list.show();
        const QString longText = QString("a long ").repeated(20) + "text";
        for (const QString& text : {QString("<b>Pack</b>"), QString("Pack"), longText}) {
            list.item(0)->setToolTip(text);
            const QPoint place = list.visualItemRect(list.item(0)).center();
            QHelpEvent hover(QEvent::ToolTip, place, list.viewport()->mapToGlobal(place));
            // Item views receive the events of the mouse through their viewport, so the event goes
            // there and its position is relative to it.
            QCoreApplication::sendEvent(list.viewport(), &hover);
            QTextDocument shown;
            // Reading the tool tip as HTML undoes the escaping, so tags such as those around
            // "Pack" must come out as they were typed.
            shown.setHtml(QToolTip::text());
            QCOMPARE(shown.toPlainText(), text);
        }
        QVERIFY(Qt::mightBeRichText(QToolTip::text())); // only rich text is wrapped
    }

    void shrinksPicturesThatWouldBeCutOff()
    {
        QPixmap wide(400, 100);
        wide.fill(Qt::blue);
        // Marks the right tenth of the picture. The painter is a temporary object and ends with
        // this statement, before the picture is copied into the model.
        QPainter(&wide).fillRect(360, 0, 40, 100, Qt::red);
        QStandardItemModel list(1, 1);
        list.setData(list.index(0, 0), wide, Qt::DecorationRole);

        QImage cell(66, 32, QImage::Format_RGB32);
        cell.fill(Qt::white);
        QPainter painter(&cell);
        QStyleOptionViewItem option;
        option.rect = cell.rect();
        option.state = QStyle::State_Enabled;
        option.decorationAlignment = Qt::AlignCenter; // as in lists
        NameDelegate().paint(&painter, option, list.index(0, 0));
        // At the full width of the cell, the picture is scaled by 66/400 to a height of about 16.
        // The red part then begins near x = 59, and the rows above y = 8 stay white. If the
        // picture were cut off instead of shrunk, the red part would be missing.
        QCOMPARE(cell.pixelColor(60, 16), QColor(Qt::red));
        QCOMPARE(cell.pixelColor(60, 5), QColor(Qt::white)); // keeps its shape
    }

    void neverScrollsAPageSideways()
    {
        QWidget window;
        auto* area = new PageScrollArea(&window);
        auto* page = new QWidget;
        page->setMinimumHeight(1000);
        auto* choice = new QCheckBox("Short", page);
        (new QVBoxLayout(page))->addWidget(choice);
        area->setWidget(page);
        (new QVBoxLayout(&window))->addWidget(area);
        // Asks for less than the window can be, so that it takes its minimum size. The text grows
        // after that, and the minimum has to follow.
        window.resize(1, 1);
        window.show();
        choice->setText(QString(100, 'W')); // a long text, as in some translations
        QTRY_VERIFY(choice->width() >= choice->sizeHint().width());
        QCOMPARE(area->horizontalScrollBar()->maximum(), 0);
        QVERIFY(area->verticalScrollBar()->maximum() > 0);
    }

    void scrollsToWhatTheKeyboardReaches()
    {
        QWidget window;
        auto* before = new QCheckBox("Before", &window);
        auto* area = new PageScrollArea(&window);
        auto* last = new QCheckBox("Last");
        auto* page = new QWidget;
        auto* rows = new QVBoxLayout(page);
        rows->addSpacing(1000);
        rows->addWidget(last);
        area->setWidget(page);
        auto* layout = new QVBoxLayout(&window);
        layout->addWidget(before);
        layout->addWidget(area);
        window.resize(200, 200);
        window.show();
        window.activateWindow();
        before->setFocus();
        QTRY_VERIFY(before->hasFocus());
        QVERIFY(last->visibleRegion().isEmpty());
        // Stands for a control that is reached with Shift+Tab. The next line does not wait, so the
        // area must have scrolled by the time setFocus returns.
        last->setFocus(Qt::BacktabFocusReason);
        QVERIFY(!last->visibleRegion().isEmpty());
        delete area; // deletes the focused control too
    }

    void leavesTextsThatBeginWithALink()
    {
        BacktabFilter filter;
        qApp->installEventFilter(&filter);
        const QString links = "<a href='a'>a</a> <a href='b'>b</a>";
        QWidget window;
        auto* before = new QCheckBox;
        auto* label = new QLabel(links);
        label->setTextInteractionFlags(Qt::TextBrowserInteraction);
        auto* browser = new TextBrowser;
        browser->setHtml(links);
        auto* layout = new QVBoxLayout(&window);
        for (QWidget* widget : std::initializer_list<QWidget*>{before, label, browser})
            layout->addWidget(widget);
        window.show();
        QVERIFY(QTest::qWaitForWindowActive(&window));
        browser->setFocus();
        // Going backwards selects the last link first. Once a is selected, nothing is left before
        // it, and the next key press has to leave the widget although its text begins with that
        // link.
        for (const char* link : {"b", "a"}) {
            QTest::keyClick(browser, Qt::Key_Backtab);
            QCOMPARE(browser->textCursor().selectedText(), link);
        }
        QTest::keyClick(browser, Qt::Key_Backtab);
        QCOMPARE(window.focusWidget(), label);
        for (const char* link : {"b", "a"}) {
            QTest::keyClick(label, Qt::Key_Backtab);
            QCOMPARE(label->selectedText(), link);
        }
        QTest::keyClick(label, Qt::Key_Backtab);
        QCOMPARE(window.focusWidget(), before);
    }

    void scrollsPastControls()
    {
        WheelFilter filter;
        qApp->installEventFilter(&filter);
        PageScrollArea area;
        auto* memory = new QSpinBox;
        memory->setValue(20);
        auto* page = new QWidget;
        page->setMinimumHeight(2000);
        (new QVBoxLayout(page))->addWidget(memory);
        area.setWidget(page);
        area.resize(400, 300);
        area.show();
        const auto turnWheel = [memory] {
            const QPointF center = memory->rect().center();
            QWheelEvent event(center, memory->mapToGlobal(center), {}, {0, -120}, Qt::NoButton, Qt::NoModifier,
                              Qt::NoScrollPhase, false);
            QSpontaneKeyEvent::setSpontaneous(&event); // Qt only passes spontaneous events on to the scroll area
            // sendEvent would clear the mark that was just set, so notify is called directly.
            qApp->notify(memory, &event);
        };
        turnWheel();
        QCOMPARE(memory->value(), 20);
        QVERIFY(area.verticalScrollBar()->value() > 0);

        area.activateWindow();
        memory->setFocus();
        QTRY_VERIFY(memory->hasFocus());
        // With the focus, the same turn of one notch goes to the control: 20 becomes 19.
        turnWheel();
        QCOMPARE(memory->value(), 19);
    }
};

QTEST_MAIN(tst_SmallWidgets)
#include "tst_SmallWidgets.moc"
