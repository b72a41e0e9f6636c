// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/VersionBox.h"

#include <QAbstractItemView>
#include <QHelpEvent>
#include <QScreen>
#include <QStyleOptionComboBox>
#include <QTest>

namespace {

// Checks that a box for choosing versions keeps the telling part of a label readable when it is
// narrow, and that its popup stays on the screen. ShownBox reads back the text that the box hands
// to the style for painting, which may be shorter than the label of the item. The table gives a
// project, a label and how the visible text has to start and end.
struct ShownBox : VersionBox
{
    QString shownText() const
    {
        QStyleOptionComboBox option;
        initStyleOption(&option);
        return option.currentText;
    }
};

} // namespace

class tst_VersionBox : public QObject
{
    Q_OBJECT

private slots:
    void showsTheVersionInNarrowBoxes_data()
    {
        QTest::addColumn<QString>("project");
        QTest::addColumn<QString>("label");
        QTest::addColumn<QString>("start"); ///< of the visible text
        QTest::addColumn<QString>("end");
        const auto row = [](const char* project, const char* label, const char* start, const char* end) {
            QTest::newRow(label) << project << label << start << end;
        };
        row("Trails", "Trails 1.1", "Trails 1.1", "");
        // The leading project name is what the player already knows, so it is dropped first and an
        // ellipsis takes its place.
        row("The Long Lantern Trails", "The Long Lantern Trails 1.1 for 1.20.1", "…1.1 for 1.20.1", "");
        // The project is called more than the label repeats, yet the shared beginning is still
        // dropped.
        row("The Long Lantern Trails - TLLT", "The Long Lantern Trails 1.2 for 1.20.1", "…1.2 for 1.20.1", "");
        // Only whole words are dropped: "Trail" is not the word "Trails", so that stays visible.
        row("The Long Lantern Trail", "The Long Lantern Trails 1.3 for 1.20.1", "…Trails 1.3 for 1.20.1", "");
        // Without the project name the text is still too wide, so it is also cut before the dash,
        // and the version at the end remains.
        row("Trails", "Trails and all that is new on them since autumn — 1.4 [beta]", "…and all", " — 1.4 [beta]");
        // This label does not start with the project, so its beginning is kept and only the middle
        // is cut.
        row("Trails", "Autumn has come to the very long trails — 1.5 [beta]", "Autumn", " — 1.5 [beta]");
    }
    void showsTheVersionInNarrowBoxes()
    {
        QFETCH(QString, project);
        QFETCH(QString, label);
        QFETCH(QString, start);
        QFETCH(QString, end);
        ShownBox box;
        box.setVersions(project, {{label, 1}}, {});
        // Thirty letters wide, whatever font the test runs with.
        box.resize(box.fontMetrics().horizontalAdvance(QString(30, 'n')), box.sizeHint().height());
        const QString shown = box.shownText();
        QVERIFY2(shown.startsWith(start) && shown.endsWith(end), qPrintable(shown));

        QHelpEvent help(QEvent::ToolTip, {}, {});
        QCoreApplication::sendEvent(&box, &help);
        // The tool tip gives the full label only if something was cut; "Trails 1.1" fits and gets
        // none.
        QCOMPARE(box.toolTip(), shown == label ? "" : label);
    }

    void opensOnTheScreen()
    {
        QWidget window;
        VersionBox box(&window);
        const QRect screen = window.screen()->availableGeometry();
        const int half = screen.width() / 2;
        // The window covers the right half of the screen, with the box in its top right corner. On
        // a screen 1920 wide, half is 960 and the box spans 860 to 960 within the window.
        window.setGeometry(screen.adjusted(half, 0, 0, 0));
        box.setGeometry(half - 100, 0, 100, 30);
        window.show();
        const QString label = "Trails" + QString(400, 'x') + "1.1";
        box.setVersions("Trails", {{label, 1}}, {});
        box.showPopup();
        const QWidget* const popup = box.view()->window();
        QVERIFY(popup->isVisible());
        QVERIFY(popup->width() >= half);
        // A popup this wide has no room to the right of the box's left edge, so it has to move
        // left.
        QVERIFY(screen.contains(popup->geometry()));
    }
};

QTEST_MAIN(tst_VersionBox)
#include "tst_VersionBox.moc"
