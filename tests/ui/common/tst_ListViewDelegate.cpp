// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/ListViewDelegate.h"

#include "instances/InstanceList.h"
#include "instances/NullInstance.h"
#include "kit/TemporaryData.h"

#include <QPainter>
#include <QSignalSpy>
#include <QStandardItemModel>
#include <QTest>

// Checks how a tile in the instance list is measured, painted and renamed. Most tests change the
// one item of m_model and then ask m_delegate for a size, a picture or an editor. The painting
// tests look at single pixels, whose positions depend on the tile's width of 100 and on the icon's
// place above the name. The editing tests follow the order of an item view: create the editor,
// fill it, then store its text or send it a key.
class tst_ListViewDelegate : public QObject
{
    Q_OBJECT

    QStandardItemModel m_model;
    ListViewDelegate m_delegate;

    /// Paints a tile on white, as tall as its name requires.
    QImage paint(QStyle::State state = QStyle::State_Enabled | QStyle::State_Active)
    {
        QStyleOptionViewItem option;
        option.state = state;
        // Two pure colours make the parts easy to find in the picture: red lies behind a selected
        // name, blue fills the progress pie.
        option.palette.setColor(QPalette::Highlight, Qt::red);
        option.palette.setColor(QPalette::Dark, Qt::blue);
        option.rect = QRect({}, m_delegate.sizeHint(option, m_model.index(0, 0)));
        QImage image(option.rect.size(), QImage::Format_RGB32);
        image.fill(Qt::white);
        QPainter painter(&image);
        m_delegate.paint(&painter, option, m_model.index(0, 0));
        return image;
    }

    // The margins allow for blending with what lies beneath. White has full blue as well, but its
    // red of 255 rules it out.
    static bool isBlue(const QColor& color) { return color.blue() > 200 && color.red() < 100; }

private slots:
    void init()
    {
        // A new item also drops the progress values that an earlier test may have set.
        m_model.clear();
        m_model.appendRow(new QStandardItem("Name"));
    }

    void makesRoomForTheWholeName()
    {
        const QStyleOptionViewItem option;
        const QSize one = m_delegate.sizeHint(option, m_model.index(0, 0));
        QCOMPARE(one.width(), 100);
        m_model.item(0)->setText("a\nb"); // an imported instance may have such a name
        // The line break must not add a line: the name takes as much room as "Name" does.
        QCOMPARE(m_delegate.sizeHint(option, m_model.index(0, 0)), one);
        m_model.item(0)->setText("three words here that wrap");
        const QSize wrapped = m_delegate.sizeHint(option, m_model.index(0, 0));
        QVERIFY(wrapped.height() > one.height());
        m_model.item(0)->setText(QString(60, 'w')); // a single word, which may break anywhere
        QVERIFY(m_delegate.sizeHint(option, m_model.index(0, 0)).height() > wrapped.height());
        QCOMPARE(m_delegate.sizeHint(option, m_model.index(0, 0)).width(), 100);
    }

    void marksTheNameOfTheSelected()
    {
        const QImage image = paint(QStyle::State_Enabled | QStyle::State_Selected);
        // Row 53 is the first of the name's background, and row 52 still belongs to the icon's
        // part. At x = 0 no letter gets in the way.
        QCOMPARE(image.pixelColor(0, 53), QColor(Qt::red));
        QCOMPARE(image.pixelColor(0, 52), QColor(Qt::white));
        QVERIFY(paint().pixelColor(0, 53) != QColor(Qt::red));
    }

    void showsProgressAsAPie()
    {
        // 25 of 100 is a quarter, drawn clockwise from the top. The tile's middle is at x = 50, so
        // (60, 20) lies inside it, while (40, 20) on the upper left and (60, 50) on the lower
        // right lie outside.
        m_model.item(0)->setData(25, ListViewDelegate::TileProgressValueRole);
        m_model.item(0)->setData(100, ListViewDelegate::TileProgressMaximumRole);
        const QImage quarter = paint();
        QVERIFY(isBlue(quarter.pixelColor(60, 20))); // the first quarter of the circle
        QVERIFY(!isBlue(quarter.pixelColor(40, 20)));
        QVERIFY(!isBlue(quarter.pixelColor(60, 50)));
        // Once the value reaches the maximum, the pie disappears instead of covering the icon as a
        // full circle.
        m_model.item(0)->setData(100, ListViewDelegate::TileProgressValueRole);
        QVERIFY(!isBlue(paint().pixelColor(60, 20)));
    }

    void paintsNothingOutsideTheClip()
    {
        QImage image(200, 100, QImage::Format_RGB32);
        image.fill(Qt::white);
        const QImage before = image;
        QPainter painter(&image);
        // The clip admits the left half and the tile lies entirely in the right one. The delegate
        // may narrow the clip but must not replace it, or the selected tile would show up here.
        painter.setClipRect(0, 0, 100, 100);
        QStyleOptionViewItem option;
        option.state = QStyle::State_Enabled | QStyle::State_Selected;
        option.rect = QRect(100, 0, 100, 100);
        m_delegate.paint(&painter, option, m_model.index(0, 0));
        QCOMPARE(image, before);
    }

    void storesATypedName_data()
    {
        QTest::addColumn<QString>("typed");
        QTest::addColumn<QString>("stored");
        // The blanks at the ends go, and the line break inside becomes a space.
        QTest::newRow("two lines") << " A\nB "
                                   << "A B";
        QTest::newRow("long") << QString(200, 'a') << QString(128, 'a');
        // The typed text has 130 characters and 129 after trimming. Cutting it to 128 drops the
        // "b" and leaves the space at the end. Cut first, it would lose that space too and end up
        // with 127.
        QTest::newRow("trimmed before it is cut") << ' ' + QString(127, 'a') + " b" << QString(127, 'a') + ' ';
        // Nothing is left after trimming, so the old name stays and no change is reported.
        QTest::newRow("blanks") << " \n "
                                << "Name";
    }

    void storesATypedName()
    {
        QFETCH(QString, typed);
        QFETCH(QString, stored);
        const QModelIndex index = m_model.index(0, 0);
        QWidget parent;
        auto* editor = qobject_cast<QTextEdit*>(m_delegate.createEditor(&parent, {}, index));
        m_delegate.setEditorData(editor, index);
        QCOMPARE(editor->toPlainText(), "Name");
        // The whole name starts out selected, so that typing replaces it.
        QCOMPARE(editor->textCursor().selectedText(), "Name");

        QStringList changes;
        // The third entry is the model's text at the moment of the signal. It is expected to be
        // the old name, so listeners hear of the change before the model takes it over.
        const auto connection = connect(
            &m_delegate, &ListViewDelegate::textChanged, this,
            [&](const QString& before, const QString& after) { changes += {before, after, index.data().toString()}; });
        editor->setPlainText(typed);
        m_delegate.setModelData(editor, &m_model, index);
        // m_delegate outlives this function, while the lambda refers to its local variables.
        disconnect(connection);
        QCOMPARE(index.data().toString(), stored);
        QCOMPARE(changes, stored == "Name" ? QStringList() : QStringList({"Name", stored, "Name"}));
    }

    // "ends" is how often the key should store the text and also how often it should close the
    // editor.
    void endsEditingWithReturn_data()
    {
        QTest::addColumn<int>("key");
        QTest::addColumn<int>("ends");
        QTest::newRow("return") << int(Qt::Key_Return) << 1;
        QTest::newRow("enter") << int(Qt::Key_Enter) << 1;
        QTest::newRow("tab") << int(Qt::Key_Tab) << 0;
        QTest::newRow("letter") << int(Qt::Key_A) << 0;
    }

    void endsEditingWithReturn()
    {
        QFETCH(int, key);
        QWidget parent;
        auto* editor = qobject_cast<QTextEdit*>(m_delegate.createEditor(&parent, {}, m_model.index(0, 0)));
        editor->installEventFilter(&m_delegate); // as item views do
        QSignalSpy commits(&m_delegate, &QAbstractItemDelegate::commitData);
        QSignalSpy closes(&m_delegate, &QAbstractItemDelegate::closeEditor);
        QTest::keyClick(editor, Qt::Key(key));
        QTEST(int(commits.size()), "ends");
        QTEST(int(closes.size()), "ends");
        // The editor was never filled, so it holds only what the key typed. Neither Return, Enter
        // nor Tab may leave a character behind.
        QCOMPARE(editor->toPlainText(), key == Qt::Key_A ? "a" : "");
    }
};

QTEST_MAIN(tst_ListViewDelegate)
#include "tst_ListViewDelegate.moc"
