// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/LogView.h"

#include "launch/LogModel.h"

#include <QScrollBar>
#include <QStandardItemModel>
#include <QTest>
#include <QTextBlock>

// Checks how a LogView mirrors a model: its text, scroll position, formats, search and wrapping.
// Lines that are in the model before setModel() are shown at once, while lines appended later
// reach the view with a delay, so the tests wait for them before they compare. Several tests act
// within that delay on purpose, to see that lines still on their way are neither lost nor shown
// twice. init() gives each test a new LogModel and a small visible view, which stay unconnected
// until the test calls setModel().
class tst_LogView : public QObject
{
    Q_OBJECT

    std::unique_ptr<LogModel> m_model;
    std::unique_ptr<LogView> m_view;

    // Appends one-line messages and waits until the view has gained as many blocks. This works
    // only while the model is below its maximum, as otherwise old lines go and the count is not
    // reached. The view must also be up to date beforehand, because the target is counted from
    // what it shows now.
    void append(int count)
    {
        const int lines = m_view->blockCount() + count;
        for (int i = 0; i < count; ++i)
            m_model->append(MessageLevel::Info, "line " + QString::number(m_model->rowCount()));
        QTRY_COMPARE(m_view->blockCount(), lines);
    }

    // The text ends in a line break, so the last element is an empty string after the real lines.
    QStringList shownLines() const { return m_view->toPlainText().split('\n'); }
    int place() const { return m_view->verticalScrollBar()->value(); }
    int end() const { return m_view->verticalScrollBar()->maximum(); }

private slots:
    void init()
    {
        // The view of the previous test still exists at this point and loses its model here, so a
        // view has to survive that.
        m_model = std::make_unique<LogModel>();
        m_view = std::make_unique<LogView>();
        m_view->resize(300, 200);
        m_view->show();
    }

    void showsTheLinesOfItsModel()
    {
        m_model->setMaxLines(3);
        for (const char* line : {"a", "b", "c"})
            m_model->append(MessageLevel::Info, line);
        m_view->setModel(m_model.get());
        QCOMPARE(shownLines(), QStringList({"a", "b", "c", ""}));
        m_view->moveCursor(QTextCursor::End, QTextCursor::KeepAnchor);

        m_model->append(MessageLevel::Info, "d"); // removes "a"
        QTRY_COMPARE(shownLines(), QStringList({"b", "c", "d", ""}));
        // The selection covered "a", "b" and "c". What remains is "b" and "c" with their line
        // breaks, so 4 characters: the removed line has left it and "d" has not joined it.
        QCOMPARE(m_view->textCursor().selectedText().size(), 4);

        // A single row of the model that fills three lines of the view, the last one empty. When
        // the row goes, its three lines must go together, as the next comparison shows.
        m_model->append(MessageLevel::Info, "e\n at\n"); // a message with a stack trace
        QTRY_COMPARE(shownLines(), QStringList({"c", "d", "e", " at", "", ""}));
        for (const char* line : {"f", "g", "h"})
            m_model->append(MessageLevel::Info, line);
        QTRY_COMPARE(shownLines(), QStringList({"f", "g", "h", ""}));

        // "i" may still be on its way when the change of colors renews the text, and "j" follows
        // right after. Both must appear exactly once.
        m_model->append(MessageLevel::Info, "i");
        m_view->setColorLines(false);
        m_model->append(MessageLevel::Info, "j");
        QTRY_COMPARE(shownLines(), QStringList({"h", "i", "j", ""}));

        // "k" is still waiting when the model is cleared, and must not turn up afterwards.
        m_model->append(MessageLevel::Info, "k");
        m_model->clear();
        QCOMPARE(m_view->toPlainText(), "");
        m_model->append(MessageLevel::Info, "f");
        QTRY_COMPARE(shownLines(), QStringList({"f", ""}));
        m_model.reset();
        QCOMPARE(m_view->toPlainText(), "");
        QVERIFY(!m_view->model());
    }

    // The scroll bar of a QPlainTextEdit counts lines, not pixels. The view starts at the top and
    // follows new lines only once it has been at the end.
    void followsTheEnd()
    {
        for (int i = 0; i < 100; ++i)
            m_model->append(MessageLevel::Info, "old line");
        m_view->setModel(m_model.get());
        QCOMPARE(place(), 0);
        append(1);
        QCOMPARE(place(), 0);

        m_view->scrollToBottom();
        append(100);
        QCOMPARE(place(), end());
        // A view that was following may be one line short of the end and still follow; two lines
        // short, as below, it stops.
        m_view->verticalScrollBar()->setValue(end() - 1);
        append(1);
        QCOMPARE(place(), end());

        m_view->verticalScrollBar()->setValue(end() - 2);
        const int left = place();
        append(1);
        QCOMPARE(place(), left);
        m_view->setColorLines(false);
        QCOMPARE(place(), left);

        // The same place as before, but reached from further up. Once the view has stopped
        // following, only the very end makes it start again, so one line short is not enough here.
        m_view->verticalScrollBar()->setValue(end() - 1);
        append(1);
        QVERIFY(place() < end());
        m_view->verticalScrollBar()->setValue(end());
        append(1);
        QCOMPARE(place(), end());
        m_view->setColorLines(true);
        QCOMPARE(place(), end());
    }

    // When the model is full, each new line removes the oldest one. The text being read must then
    // stay where it is on the screen, although the rows above it vanish.
    void leavesInPlaceWhatIsRead()
    {
        m_model->setMaxLines(100);
        const QString longLine = QString("long ").repeated(20'000); // too long, so the view cuts this line
        for (int i = 0; i < 100; ++i) {
            // The first 50 lines take several rows each, so the scroll bar has to move by more
            // than the number of lines removed.
            const QString rest = i < 50 ? longLine.first(200) : QString(); // long enough to be wrapped
            m_model->append(MessageLevel::Info, i == 10 ? longLine : "line " + QString::number(i) + ' ' + rest);
        }
        m_view->setModel(m_model.get());
        // The line at the upper left corner of the view, which is the one that has to stay.
        const auto firstShown = [this] { return m_view->cursorForPosition({5, 5}).block().text(); };
        QVERIFY(QTest::qWaitForWindowExposed(m_view.get()));
        // A cursor at the end, far from the lines being read, must not pull the view towards it.
        m_view->selectAll(); // moves the cursor to the end
        m_view->verticalScrollBar()->setValue(end() - 30);
        const QString read = firstShown();

        // Appends count + 1 lines, the last of them a marker to wait for. Comparing the first line
        // as well shows that the view has dropped as many old lines as the model.
        const auto appendAndWait = [this](int count) {
            for (int i = 0; i < count; ++i)
                m_model->append(MessageLevel::Info, "new");
            m_model->append(MessageLevel::Info, "last" + QString::number(count));
            QTRY_VERIFY(m_view->toPlainText().endsWith("last" + QString::number(count) + '\n'));
            QCOMPARE(shownLines().first(), m_model->index(0, 0).data().toString());
        };
        appendAndWait(4);
        QCOMPARE(firstShown(), read);
        // Together with the 5 lines before, 36 are now gone, among them number 10, which the view
        // had cut into pieces.
        appendAndWait(30); // including the long line
        QCOMPARE(firstShown(), read);
        // The line being read is itself removed this time, so the view can only stay at the top.
        appendAndWait(300); // most of these lines are never visible
        QCOMPARE(place(), 0);
    }

    void takesFontAndColorsFromTheModel()
    {
        // The view has to work with any item model that provides these roles. This one is
        // destroyed before the view, at the end of the test.
        QStandardItemModel model;
        // Red returns after blue, so a format wrongly kept from the line before would be noticed.
        for (const QColor& color : {QColor(Qt::red), QColor(Qt::blue), QColor(Qt::red)}) {
            auto* item = new QStandardItem("line");
            item->setData(color, Qt::ForegroundRole);
            item->setData(QColor(Qt::black), Qt::BackgroundRole);
            item->setData(QFont("Mono", 17), Qt::FontRole);
            model.appendRow(item);
        }
        m_view->setModel(&model);
        const auto format = [this](int line) {
            return m_view->document()->findBlockByNumber(line).begin().fragment().charFormat();
        };
        QCOMPARE(format(0).foreground(), QBrush(Qt::red));
        QCOMPARE(format(1).foreground(), QBrush(Qt::blue));
        QCOMPARE(format(2), format(0));
        QCOMPARE(format(0).background(), QBrush(Qt::black));
        QCOMPARE(format(0).font().pointSize(), 17);

        m_view->setColorLines(false);
        // Without colors the brushes must be absent, not merely set to a default, while the font
        // from the model stays.
        QVERIFY(!format(0).hasProperty(QTextFormat::ForegroundBrush));
        QVERIFY(!format(0).hasProperty(QTextFormat::BackgroundBrush));
        QCOMPARE(format(0).font().pointSize(), 17);
    }

    void findsText()
    {
        for (const char* line : {"one ABC", "two", "three abc"})
            m_model->append(MessageLevel::Info, line);
        m_view->setModel(m_model.get());
        // Returns the line and the selected text after the search, so a search without a match
        // shows by an unchanged pair.
        const auto find = [this](const QString& what, bool reverse) {
            m_view->findNext(what, reverse);
            return std::pair(m_view->textCursor().blockNumber(), m_view->textCursor().selectedText());
        };
        using Found = QPair<int, QString>;
        QCOMPARE(find("xyz", false), Found(0, ""));
        QCOMPARE(find("", false), Found(0, ""));
        QCOMPARE(find("abc", false), Found(0, "ABC"));
        QCOMPARE(find("abc", false), Found(2, "abc"));
        // Wraps from the last match to the first, and the backward search below wraps the other
        // way.
        QCOMPARE(find("abc", false), Found(0, "ABC"));
        QCOMPARE(find("abc", true), Found(2, "abc"));
        // A failed search leaves the earlier selection as it was.
        QCOMPARE(find("xyz", true), Found(2, "abc"));

        // There is no waiting here: the search itself must take in lines that the view has not
        // shown yet.
        m_model->append(MessageLevel::Info, "just came");
        QCOMPARE(find("just", false), Found(3, "just"));
    }

    /// Laying out such a line would take half a minute.
    void cutsEndlessLines()
    {
        const QString line = QString("x").repeated(1'000'000);
        m_model->append(MessageLevel::Info, line);
        m_view->setModel(m_model.get());
        // Joined without separators, the pieces must give the whole line again, so the cuts lose
        // and add nothing.
        QCOMPARE(shownLines().join(""), line);
        QVERIFY(shownLines().first().size() < line.size() / 10);
    }

    void wrapsLines()
    {
        m_model->append(MessageLevel::Info, QString("long ").repeated(100));
        m_view->setModel(m_model.get());
        m_view->setWordWrap(false);
        // 500 characters do not fit into 300 pixels, so there is something to scroll sideways
        // until the lines are wrapped.
        QVERIFY(m_view->horizontalScrollBar()->maximum() > 0);
        m_view->setWordWrap(true);
        QCOMPARE(m_view->horizontalScrollBar()->maximum(), 0);
    }
};

QTEST_MAIN(tst_LogView)
#include "tst_LogView.moc"
