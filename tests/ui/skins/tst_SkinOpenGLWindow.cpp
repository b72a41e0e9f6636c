// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/skins/SkinOpenGLWindow.h"

#include "kit/OpenGLDriver.h"
#include "kit/TemporaryData.h"
#include "ui/skins/PlayerModel.h"

#include <QMouseEvent>
#include <QPainter>
#include <QTest>

namespace {

// Marks a rectangle of a texture with a colour of its own. partAt() goes from the colour back to
// the name, so no colour may occur twice in the two lists below.
struct PaintedPart
{
    const char* name;
    QRect place;
    QRgb color;
};

// Places are those of the 64x64 layout. What is not painted here is not recognised by partAt(),
// which then reports the background.
const QList<PaintedPart> skinParts = {
    {"face", {8, 8, 8, 8}, 0xffff0000},
    {"top of the head", {8, 0, 8, 8}, 0xff00ff00},
    {"back of the head", {24, 8, 8, 8}, 0xff0000ff},
    {"chest", {20, 20, 8, 12}, 0xffffff00},
    {"back", {32, 20, 8, 12}, 0xff00ffff},
    {"right arm", {44, 20, 4, 12}, 0xffff00ff},
    {"right arm from its side", {40, 20, 4, 12}, 0xff800000},
    {"left arm", {36, 52, 4, 12}, 0xff008000},
    {"right leg", {4, 20, 4, 12}, 0xff000080},
    {"right sole", {8, 16, 4, 4}, 0xff808000},
    {"left leg", {20, 52, 4, 12}, 0xff008080},
    {"left trouser leg from behind", {12, 52, 4, 12}, 0xff800080},
};
const QList<PaintedPart> capeParts = {
    {"cape", {1, 1, 10, 16}, 0xffff8000},
    {"wings", {22, 0, 24, 22}, 0xff0080ff},
};

QImage paint(const QList<PaintedPart>& parts, const QSize& size)
{
    QImage image(size, QImage::Format_ARGB32);
    // A new QImage holds undefined pixels, so the parts that stay unpainted have to be cleared
    // first.
    image.fill(Qt::transparent);
    QPainter painter(&image);
    for (const PaintedPart& part : parts)
        painter.fillRect(part.place, QColor(part.color));
    return image;
}

// Ways to drag, in pixels of the window. Going 360 to the side is half a turn and 180 a quarter,
// so two pixels make one degree.
const QPoint above(0, 180);
const QPoint below(0, -180);
const QPoint behind(360, 0);
const QPoint rightSide(180, 0);

} // namespace

// Draws a player painted in plain colours and reads back which part appears at a given place. The
// test is also the provider that the window asks for the skin and the capes. A test prepares
// these, calls show(), then drags or turns the wheel and waits for the next frame.
class tst_SkinOpenGLWindow : public QObject, public SkinProvider
{
    Q_OBJECT

    const TemporaryData m_data;
    const QImage m_cape = paint(capeParts, {64, 32});
    std::unique_ptr<SkinModel> m_skin;
    std::unique_ptr<SkinOpenGLWindow> m_window;

    // Gives null after a test has dropped the skin; the window then has nobody to draw.
    SkinModel* getSelectedSkin() override { return m_skin.get(); }
    QHash<QString, QImage> capes() override { return {{"cape", m_cape}}; }

    // The model reads its picture from a file. The former model is destroyed here, so a pointer to
    // it must not be used afterwards.
    void wear(const QImage& skin)
    {
        const QString path = m_data.path("skin.png");
        QVERIFY(skin.save(path));
        m_skin = std::make_unique<SkinModel>(path);
    }
    void show()
    {
        // colorAt() counts on this size: at its scale the 32 pixels of the player's height take up
        // 400 of the 480.
        m_window->resize(400, 480);
        m_window->show();
        QVERIFY(QTest::qWaitForWindowExposed(m_window.get()));
    }

    void move(const QPoint& position, Qt::MouseButtons buttons)
    {
        // The event is built by hand to choose which buttons it reports as held, whatever was
        // pressed before.
        QMouseEvent event(QEvent::MouseMove, position, position, Qt::NoButton, buttons, {});
        QCoreApplication::sendEvent(m_window.get(), &event);
    }
    void drag(const QPoint& way)
    {
        const QPoint start(200, 200);
        QTest::mousePress(m_window.get(), Qt::LeftButton, {}, start);
        // A single move covers the whole way, and the release adds nothing to it.
        move(start + way, Qt::LeftButton);
        QTest::mouseRelease(m_window.get(), Qt::LeftButton, {}, start);
    }
    void turnWheel(int angle)
    {
        // Angles are in eighths of a degree, and a common notch is 120, so 12000 stands for a
        // hundred notches.
        QWheelEvent event({}, {}, {}, {0, angle}, {}, {}, {}, false);
        QCoreApplication::sendEvent(m_window.get(), &event);
    }

    /// `place` is relative to the middle of the window, to the right and up, in pixels of the skin.
    QColor colorAt(const QPointF& place) const
    {
        const QPointF middle(m_window->width() / 2.0, m_window->height() / 2.0);
        const double pixel = 12.5;
        // The window counts downwards, hence the minus. In a window of 400x480 the place (0, 12)
        // becomes (200, 240 - 150), which is (200, 90).
        return m_window->grabFramebuffer().pixelColor((middle + QPointF(place.x(), -place.y()) * pixel).toPoint());
    }
    QString partAt(const QPointF& place) const
    {
        // rgb() reports full opacity, so the alpha of the frame does not matter for the
        // comparison.
        const QRgb color = colorAt(place).rgb();
        for (const PaintedPart& part : skinParts + capeParts) {
            if (part.color == color)
                return part.name;
        }
        return "background";
    }

private slots:
    void initTestCase()
    {
        // The default format has to be set before the first window is created, as later changes do
        // not reach existing windows.
        QSurfaceFormat format;
        format.setAlphaBufferSize(8); // always there under Wayland
        QSurfaceFormat::setDefaultFormat(format);
        keepOpenGLDriver();
    }

    void init()
    {
        wear(paint(skinParts, {64, 64}));
        m_window = std::make_unique<SkinOpenGLWindow>(this, Qt::black);
    }
    void cleanup() { m_window.reset(); }

    void drawsThePlayer_data()
    {
        QTest::addColumn<QPoint>("way");
        QTest::addColumn<QPointF>("place");
        QTest::addColumn<QString>("part");
        QTest::newRow("face") << QPoint() << QPointF(0, 12) << "face";
        QTest::newRow("chest") << QPoint() << QPointF(0, 2) << "chest";
        // The player faces the viewer, so the right arm is on the left side of the window.
        QTest::newRow("right arm") << QPoint() << QPointF(-7.5, 2) << "right arm";
        QTest::newRow("left arm") << QPoint() << QPointF(6, 2) << "left arm";
        QTest::newRow("right leg") << QPoint() << QPointF(-2, -10) << "right leg";
        QTest::newRow("left leg") << QPoint() << QPointF(2, -10) << "left leg";
        // The arms end 8 pixels from the middle, so 9 is just beside them.
        QTest::newRow("beside") << QPoint() << QPointF(-9, 2) << "background";
        QTest::newRow("from behind") << behind << QPointF(0, 12) << "back of the head";
        QTest::newRow("its outer layer") << behind << QPointF(-2, -10) << "left trouser leg from behind";
        QTest::newRow("from the right") << rightSide << QPointF(0, 2) << "right arm from its side";
        QTest::newRow("from above") << above << QPointF(0, 0) << "top of the head";
        QTest::newRow("from below") << below << QPointF(-2, 0) << "right sole";
    }
    void drawsThePlayer()
    {
        QFETCH(QPoint, way);
        QFETCH(QPointF, place);
        QFETCH(QString, part);
        show();
        drag(way);
        // The drag is drawn in a later frame, so the comparison is repeated until it holds.
        QTRY_COMPARE(partAt(place), part);
    }

    void letsTheSkinShowThroughTheOuterLayer_data()
    {
        QTest::addColumn<int>("alpha");
        QTest::addColumn<QColor>("color");
        QTest::newRow("transparent") << 0 << QColor(255, 0, 0);
        // Blue with an alpha of 128 over red leaves 255 - 128 = 127 of the red and adds 128 of
        // blue.
        QTest::newRow("half") << 128 << QColor(127, 0, 128);
        QTest::newRow("opaque") << 255 << QColor(0, 0, 255);
    }
    void letsTheSkinShowThroughTheOuterLayer()
    {
        QFETCH(int, alpha);
        QFETCH(QColor, color);
        QImage skin = paint(skinParts, {64, 64});
        // This rectangle is the outer layer of the head, which lies over the red face.
        QPainter(&skin).fillRect(32, 0, 32, 16, QColor(0, 0, 255, alpha));
        wear(skin);
        show();
        QTRY_COMPARE(colorAt({0, 12}), color);
    }

    void followsWhatThePlayerChooses()
    {
        m_skin->setCapeId("cape");
        m_window->updateCape({}); // ignored, as the window asks for the cape when it is shown
        show();
        drag(behind);
        QTRY_COMPARE(partAt({0, 2}), "cape");
        m_window->setElytraVisible(true);
        m_window->updateCape(m_cape);
        QTRY_COMPARE(partAt({0, 2}), "wings");
        // Beside the body at this height nothing else would be in the way: the wings spread
        // further than the arms.
        QCOMPARE(partAt({-9, -10}), "wings");
        QCOMPARE(partAt({9, -10}), "wings");
        m_window->updateCape({});
        QTRY_COMPARE(partAt({0, 2}), "back");

        // A second half turn brings the front back into view.
        drag(behind);
        QTRY_COMPARE(partAt({-7.5, 2}), "right arm");
        m_skin->setModel(SkinModel::SLIM);
        m_window->updateScene(m_skin.get());
        // A slim arm reaches from 4 to 7 pixels beside the middle, so 7.5 now misses it and 6
        // still meets it.
        QTRY_COMPARE(partAt({-7.5, 2}), "background");
        QCOMPARE(partAt({-6, 2}), "right arm");
    }

    void showsNobodyWithoutASkin()
    {
        m_skin.reset();
        show();
        // partAt() would also say "background" for an empty black frame. Waiting for a colour
        // other than black makes sure that the chessboard was drawn.
        QTRY_VERIFY(colorAt({0, 2}) != Qt::black);
        QCOMPARE(partAt({0, 2}), "background");
    }

    void turnsOnlyWhileTheButtonIsHeld()
    {
        show();
        QTest::mousePress(m_window.get(), Qt::LeftButton, {}, {10, 10});
        // A move without the button has to end the turning. If the next move still counted, it
        // would add about half a turn, and the drag after it would bring the face back to the
        // front.
        move({20, 10}, Qt::NoButton); // the button was released outside the window
        move({370, 10}, Qt::LeftButton);
        drag(behind);
        QTRY_COMPARE(partAt({0, 12}), "back of the head");
    }

    void comesNearerUpToALimit()
    {
        show();
        QTRY_COMPARE(partAt({0, 12}), "face");
        turnWheel(12000);
        // So close up, the chest covers the place where the face was. Without a limit the view
        // would pass through the player.
        QTRY_COMPARE(partAt({0, 12}), "chest");
        turnWheel(-12000);
        // Far away, the player is too small to reach this place.
        QTRY_COMPARE(partAt({0, 12}), "background");
    }

    void paintsAChessboardInShadesOfAColor()
    {
        // White can only get darker and black only lighter, and both still need two shades that
        // differ from the base.
        for (const QColor& base : {QColor(Qt::white), QColor(Qt::black)}) {
            // The picture is 6x4 with squares of 2 pixels. Pixel (3, 3) is in square (1, 1) and
            // has the first colour again, while (5, 2) is in square (2, 1) and has the second.
            const QImage board = generateChessboardImage(6, 4, 2, base);
            const QColor first = board.pixelColor(0, 0);
            const QColor second = board.pixelColor(2, 0);
            QVERIFY(first != second && first != base && second != base);
            QCOMPARE(board.pixelColor(1, 1), first);
            QCOMPARE(board.pixelColor(3, 3), first);
            QCOMPARE(board.pixelColor(5, 2), second);
        }
    }

    void canBeSwitchedOff()
    {
        QVERIFY(SkinOpenGLWindow::hasOpenGL());
        qputenv("TARNWICKLAUNCHER_DISABLE_GLVULKAN", "1");
        QVERIFY(!SkinOpenGLWindow::hasOpenGL());
        // The variable belongs to the whole process, so it must not be left set for the tests that
        // follow.
        qunsetenv("TARNWICKLAUNCHER_DISABLE_GLVULKAN");
    }

    /// The head is a cube of 8 pixels, at the corner of the skin.
    void takesEachSideUpright()
    {
        // Each side has four corners in a row, as fractions of the texture. Multiplying by 64
        // turns them back into pixels.
        const std::vector<QVector2D> corners = opengl::getCubeUVs({0, 0}, {8, 8, 8}, {64, 64});
        const auto from = [&](int side) { return corners[4 * side] * 64; };
        const auto to = [&](int side) { return corners[4 * side + 3] * 64; };
        // From the lower left to the upper right corner, seen from outside. The origin of textures is at the bottom.
        QCOMPARE(from(0), QVector2D(8, 48));
        // The face fills rows 8 to 15 from the top, which are 48 to 56 when counted from the
        // bottom.
        QCOMPARE(to(0), QVector2D(16, 56));
        QCOMPARE(from(4), QVector2D(16, 64)); // the underside is painted as seen from above
        QCOMPARE(to(4), QVector2D(24, 56));
        QCOMPARE(from(5), QVector2D(8, 56));
        QCOMPARE(to(5), QVector2D(16, 64));
    }
};

QTEST_MAIN(tst_SkinOpenGLWindow)
#include "tst_SkinOpenGLWindow.moc"
