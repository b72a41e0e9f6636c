// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/TestGame.h"

#include <QPixmap>
#include <QScreen>
#include <QTest>

// Checks that a maximized launch tells the game the screen size in physical pixels. The scale
// factor is set in initMain because Qt reads it when the application object is created.
class tst_MaximizedGame : public QObject
{
    Q_OBJECT

public:
    /// Called before the application is created.
    static void initMain() { qputenv("QT_SCALE_FACTOR", "2"); }

private slots:
    void fillsAScaledScreen()
    {
        TestGame game;
        game.set("LaunchMaximized", true);
        QScreen* const screen = QGuiApplication::primaryScreen();
        QCOMPARE(screen->devicePixelRatio(), 2.0);
        // A grabbed pixmap counts device pixels: at ratio 2, a logical 800x600 screen yields
        // 1600x1200.
        const QSize pixels = screen->grabWindow(0).size();
        const QString expected = QString("\nwindowParams %1x%2\n").arg(pixels.width()).arg(pixels.height());
        const QString script = game.instance().createLaunchScript(nullptr, nullptr);
        QVERIFY2(script.contains(expected), qPrintable(script));
    }
};

QTEST_MAIN(tst_MaximizedGame)
#include "tst_MaximizedGame.moc"
