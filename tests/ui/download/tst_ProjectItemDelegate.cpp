// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ProjectItemDelegate.h"

#include "ui/download/ProjectRole.h"

#include <QListView>
#include <QPainter>
#include <QSignalSpy>
#include <QStandardItemModel>
#include <QTest>

namespace {

// Paints rows with ProjectItemDelegate into images and examines the pixels, and clicks on a row in
// a real list view. Before each test, init() fills the model with a single row, whose roles the
// tests change with set(). The result of paint() then goes through inkedColumns() or countLines(),
// which reduce it to numbers, so that most checks need no reference picture.
constexpr int rowHeight = 58;
constexpr int logoSize = 48;
// These 400 characters do not fit into one line of a row 400 pixels wide.
const QString longText = QString("word ").repeated(80);

// One solid colour, so that any other colour at a point of the logo reveals the dimming.
QPixmap blueLogo()
{
    QPixmap logo(logoSize, logoSize);
    logo.fill(Qt::blue);
    return logo;
}

} // namespace

class tst_ProjectItemDelegate : public QObject
{
    Q_OBJECT

private slots:
    void init()
    {
        m_model.clear();
        m_model.appendRow(new QStandardItem);
        set(Qt::DecorationRole, blueLogo());
        set(Qt::CheckStateRole, Qt::Unchecked);
        set(Qt::SizeHintRole, QSize(0, rowHeight));
        set(TitleRole, "Copper Lanterns");
    }

    // An installed row is dimmed only while it is neither ticked nor selected.
    void dimsWhatIsInstalled_data()
    {
        QTest::addColumn<bool>("isInstalled");
        QTest::addColumn<Qt::CheckState>("tick");
        QTest::addColumn<bool>("isSelected");
        QTest::addColumn<bool>("isDimmed");
        QTest::newRow("installed") << true << Qt::Unchecked << false << true;
        QTest::newRow("not installed") << false << Qt::Unchecked << false << false;
        QTest::newRow("ticked") << true << Qt::Checked << false << false;
        QTest::newRow("selected") << true << Qt::Unchecked << true << false;
    }
    void dimsWhatIsInstalled()
    {
        QFETCH(bool, isInstalled);
        QFETCH(Qt::CheckState, tick);
        QFETCH(bool, isSelected);
        set(InstalledRole, isInstalled);
        set(Qt::CheckStateRole, tick);
        const QImage row = paint(400, rowHeight, isSelected ? QStyle::State_Selected : QStyle::State_None);
        // The point (48, 29) lies on the right part of the logo, away from the check box at its
        // left.
        const QColor logo = row.pixelColor(logoSize, rowHeight / 2);
        QTEST(logo != QColor(Qt::blue), "isDimmed");
    }

    void writesTickedTitlesInBold()
    {
        // Counts from right of the logo to the end of the row. Bold letters are wider, so the same
        // title has to cover more columns.
        const int plain = inkedColumns(paint(), rowHeight + 10, 400);
        set(Qt::CheckStateRole, Qt::Checked);
        QVERIFY(inkedColumns(paint(), rowHeight + 10, 400) > plain);
    }

    void darkensLightColours()
    {
        set(Qt::ForegroundRole, QColor(Qt::yellow));
        const QImage row = paint();
        QColor darkest = Qt::white;
        // Starts right of the logo, whose blue would otherwise count as well.
        for (int x = rowHeight; x < row.width(); ++x) {
            for (int y = 0; y < row.height(); ++y)
                darkest = std::min(darkest, row.pixelColor(x, y), [](const QColor& left, const QColor& right) {
                    return left.value() < right.value();
                });
        }
        // The edges of letters blend into the white, so only the darkest pixel tells the colour of
        // the text. A low value with a high saturation means a dark yellow, whereas black or grey
        // would have no saturation.
        QVERIFY2(darkest.value() < 150 && darkest.saturation() > 200, qPrintable(darkest.name()));
    }

    void showsAsMuchTextAsFits_data()
    {
        QTest::addColumn<QString>("description");
        QTest::addColumn<int>("height");
        QTest::addColumn<int>("lines"); ///< including the title
        QTest::newRow("none") << "" << 80 << 1;
        // Line breaks and surrounding spaces are folded, so this text takes one line below the
        // title.
        QTest::newRow("one line") << "  a \n b " << 80 << 2;
        QTest::newRow("more than fits") << longText << 80 << 3;
        // At a height of 52 there is room for one line of the description, at 80 for two.
        QTest::newRow("no room for two") << longText << 52 << 2;
    }
    void showsAsMuchTextAsFits()
    {
        QFETCH(QString, description);
        QFETCH(int, height);
        set(TitleRole, longText);
        set(InstalledRole, true);
        set(DescriptionRole, description);
        const QImage row = paint(400, height);
        QTEST(countLines(row), "lines");
        // The image is 100 pixels wider than the row, and no text may run into that part.
        QCOMPARE(inkedColumns(row, 400, row.width()), 0);
    }

    void keepsTheTextsInLineWithoutLogo()
    {
        set(Qt::CheckStateRole, {});
        // The check box is taken away first, because it would leave ink in the columns of the
        // logo.
        const QImage withLogo = paint();
        set(Qt::DecorationRole, {});
        const QImage without = paint();
        QCOMPARE(inkedColumns(without, 0, rowHeight), 0);
        // Equal pixels mean that the text keeps its place and does not move into the empty space.
        QCOMPARE(without.copy(rowHeight, 0, 300, rowHeight), withLogo.copy(rowHeight, 0, 300, rowHeight));
    }

    void tellsOfClicksOnTheBoxOnly()
    {
        QListView view;
        ProjectItemDelegate delegate;
        view.setItemDelegate(&delegate);
        view.setModel(&m_model);
        view.resize(400, 200);
        view.show();
        QSignalSpy clicks(&delegate, &ProjectItemDelegate::checkboxClicked);
        const QPoint box(10, rowHeight / 2);

        QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, box);
        QCOMPARE(clicks.size(), 1);
        QCOMPARE(clicks.first().first().toModelIndex(), m_model.index(0, 0));
        // A click on the box is used up by it and does not make the row current.
        QVERIFY(!view.currentIndex().isValid());

        view.setLayoutDirection(Qt::RightToLeft);
        // From right to left the box is mirrored, so it lies 10 pixels from the right edge.
        QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, {view.viewport()->width() - box.x(), box.y()});
        QCOMPARE(clicks.size(), 2);
        view.setLayoutDirection(Qt::LeftToRight);

        // Neither a right click nor a press on the box that is released 100 pixels beside it may
        // count.
        QTest::mouseClick(view.viewport(), Qt::RightButton, {}, box);
        QTest::mousePress(view.viewport(), Qt::LeftButton, {}, box);
        QTest::mouseRelease(view.viewport(), Qt::LeftButton, {}, box + QPoint(100, 0));
        set(Qt::CheckStateRole, {}); // without a check box
        // Clears what the clicks before may have made current. The next click, at the same place
        // but without a box, then has to select the row as usual.
        view.setCurrentIndex({});
        QTest::mouseClick(view.viewport(), Qt::LeftButton, {}, box);
        QCOMPARE(clicks.size(), 2);
        QCOMPARE(view.currentIndex(), m_model.index(0, 0));
    }

private:
    void set(int role, const QVariant& value) { m_model.setData(m_model.index(0, 0), value, role); }

    /// Paints the row on white, with some space after it.
    QImage paint(int width = 400, int height = rowHeight, QStyle::State state = QStyle::State_None) const
    {
        // The extra 100 pixels catch whatever is painted beyond the row.
        QImage image(width + 100, height, QImage::Format_RGB32);
        image.fill(Qt::white);
        QStyleOptionViewItem option;
        option.rect = {0, 0, width, height};
        option.state = state | QStyle::State_Enabled;
        option.decorationSize = {logoSize, logoSize};
        QPainter painter(&image);
        ProjectItemDelegate().paint(&painter, option, m_model.index(0, 0));
        return image;
    }

    // Counts the columns from "from" up to but not including "to" that have at least one pixel
    // other than white. The range must lie within the image.
    static int inkedColumns(const QImage& image, int from, int to)
    {
        int inked = 0;
        for (int x = from; x < to; ++x) {
            for (int y = 0; y < image.height(); ++y) {
                if (image.pixelColor(x, y) != Qt::white) {
                    ++inked;
                    // One such pixel is enough, so that each column counts once.
                    break;
                }
            }
        }
        return inked;
    }

    /// Counts the lines of text beside the logo. No letters in the tests are tall enough to join two lines.
    static int countLines(const QImage& image)
    {
        int lines = 0;
        bool wasInked = false;
        for (int y = 0; y < image.height(); ++y) {
            // Looks at a strip one pixel high, from x = 100 to 399, which leaves out the logo and
            // the space after the row.
            const bool isInked = inkedColumns(image.copy(100, y, 300, 1), 0, 300) > 0;
            // Adds one only where ink follows a blank strip, so a line of text many pixels high
            // still counts once.
            lines += isInked && !wasInked;
            wasInked = isInked;
        }
        return lines;
    }

    QStandardItemModel m_model;
};

QTEST_MAIN(tst_ProjectItemDelegate)
#include "tst_ProjectItemDelegate.moc"
