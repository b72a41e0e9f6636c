// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickAppearance.h"

#include <QGuiApplication>
#include <QPalette>
#include <QTest>
#include <QWidget>

namespace {

// Sets the palette of the whole application. Two colours are enough to choose between light and
// dark, as the code under test tells them apart by the palette.
void paintWindows(Qt::GlobalColor background, Qt::GlobalColor text)
{
    QPalette palette;
    palette.setColor(QPalette::Window, background);
    palette.setColor(QPalette::WindowText, text);
    QGuiApplication::setPalette(palette);
}

} // namespace

class tst_TarnwickAppearance : public QObject
{
    Q_OBJECT

private slots:
    // The palette outlives a test, so each one starts from the light one again.
    void init() { paintWindows(Qt::white, Qt::black); }

    void tokensBecomeColours()
    {
        // "@greenButton" is also the start of "@greenButtonHover"; replacing it there would leave
        // "#1a7f37Hover". The last "@text" has no semicolon after it and stays as it is.
        const QString style = "a {color: @greenButton;} b {color: @greenButtonHover;} c {color: @text}";
        QCOMPARE(TarnwickAppearance::resolveStyleSheet(style),
                 "a {color: #1a7f37;} b {color: #176d30;} c {color: @text}");
        paintWindows(Qt::black, Qt::white);
        QCOMPARE(TarnwickAppearance::resolveStyleSheet(style),
                 "a {color: #1e713c;} b {color: #236f42;} c {color: @text}");
        // Equal colours count as light.
        paintWindows(Qt::gray, Qt::gray);
        QVERIFY(!TarnwickAppearance::isDark());
    }

    void widgetsFollowThePalette()
    {
        QWidget widget;
        int calls = 0;
        // The watcher also calls the function once when it is made, which gives the widget its
        // first style.
        const TarnwickAppearance::PaletteWatcher watcher(&widget, [&] {
            ++calls;
            TarnwickAppearance::applyStyleSheet(&widget, "color: @text;");
        });
        QCOMPARE(widget.styleSheet(), "color: #1f2328;");
        paintWindows(Qt::black, Qt::white);
        QCOMPARE(calls, 1); // the change is applied later, by the event loop
        QTRY_COMPARE(widget.styleSheet(), "color: #ebeff4;");
    }
};

QTEST_MAIN(tst_TarnwickAppearance)
#include "tst_TarnwickAppearance.moc"
