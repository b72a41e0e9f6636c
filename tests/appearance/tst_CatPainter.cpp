// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/CatPainter.h"

#include "core/FileSystem.h"
#include "core/SettingsObject.h"
#include "kit/TestServices.h"

#include <QElapsedTimer>
#include <QMovie>
#include <QPainter>
#include <QSignalSpy>
#include <QTest>

namespace {

/// Paints the black picture on a white view of 100 by 60, and returns the area that became black.
QRect paintedArea(CatPainter& cat, qreal ratio = 1)
{
    // The image has more pixels at a higher ratio, but the painter still works in units of 100 by
    // 60. The returned area counts real pixels, so at a ratio of 2 its numbers are doubled.
    QImage view(QSize(100, 60) * ratio, QImage::Format_RGB32);
    view.setDevicePixelRatio(ratio);
    view.fill(Qt::white);
    QPainter painter(&view);
    cat.paint(&painter, QRect(0, 0, 100, 60));
    // Painting has to restore the opacity of the painter. If it doesn't, the area stays empty and
    // the tests that expect a picture fail.
    if (painter.opacity() != 1)
        return {};
    painter.end();

    QRect area;
    for (int y = 0; y < view.height(); ++y) {
        for (int x = 0; x < view.width(); ++x) {
            // Only pure black counts; a pixel blended with the white background is left out.
            if (view.pixelColor(x, y) == Qt::black)
                area |= QRect(x, y, 1, 1);
        }
    }
    return area;
}

} // namespace

// Paints cats into an image and looks at the area they cover. Some pictures arrive only after the
// event loop has run, so the tests either repeat the painting or wait for updateFrame first.
class tst_CatPainter : public QObject
{
    Q_OBJECT

private slots:
    // Runs before each row, so a setting changed by one row does not reach the next.
    void init() { m_services = std::make_unique<TestServices>(); }

    void cleanup() { m_services.reset(); }

    void fits_data()
    {
        QTest::addColumn<QSize>("picture");
        QTest::addColumn<QString>("fit");
        QTest::addColumn<QRect>("area");
        // A small picture keeps its size and sits in the lower right corner: 100 - 20 = 80 and 60
        // - 10 = 50.
        QTest::newRow("small, fit") << QSize(20, 10) << "fit" << QRect(80, 50, 20, 10);
        // The height of 60 is the limit, so the square shrinks to 60 by 60 and starts at 100 - 60
        // = 40.
        QTest::newRow("large, fit") << QSize(300, 300) << "fit" << QRect(40, 0, 60, 60);
        // Unlike "fit", this enlarges: five times 20 by 10 is 100 by 50, which leaves 10 free at
        // the top.
        QTest::newRow("small, fill") << QSize(20, 10) << "fill" << QRect(0, 10, 100, 50);
        QTest::newRow("small, stretched") << QSize(20, 10) << "strech" << QRect(0, 0, 100, 60);
        // Values are compared with their case, and one that is not known stretches the picture.
        QTest::newRow("small, any other") << QSize(20, 10) << "FIT" << QRect(0, 0, 100, 60);
    }
    void fits()
    {
        QFETCH(QSize, picture);
        QFETCH(QString, fit);
        QFETCH(QRect, area);
        CatPainter cat(save(picture));
        QTRY_VERIFY(!paintedArea(cat).isEmpty()); // fills the cache, which must not show up below
        m_services->settings()->set("CatFit", fit);
        QCOMPARE(paintedArea(cat), area);
        QCOMPARE(paintedArea(cat, 2), QRect(area.topLeft() * 2, area.size() * 2));
    }

    void showsTheOpacity()
    {
        CatPainter cat(save({20, 10}));
        QTRY_VERIFY(!paintedArea(cat).isEmpty());
        m_services->settings()->set("CatOpacity", 0);
        QVERIFY(paintedArea(cat).isEmpty());
    }

    void showsEachFrameWhileItIsPainted()
    {
        // An endless animation of a black and a white pixel.
        const QByteArray twoFrames = QByteArray::fromHex("47494638396101000100800000000000ffffff"
                                                         "21ff0b4e45545343415045322e300301000000"
                                                         "21f90400030000002c0000000001000100000202440100"
                                                         "21f90400030000002c00000000010001000002024c01003b");
        const QString path = m_folder.filePath("cat.gif");
        FS::write(path, twoFrames);

        CatPainter cat(path);
        QSignalSpy updates(&cat, &CatPainter::updateFrame);
        // The first frame is there without waiting, as one black pixel in the lower right corner.
        QCOMPARE(paintedArea(cat), QRect(99, 59, 1, 1));
        QVERIFY(updates.wait());
        // The second frame is white on a white view, so an empty area proves that the frame has
        // changed.
        QVERIFY(paintedArea(cat).isEmpty());

        const auto* movie = cat.findChild<QMovie*>();
        // Nothing paints during this wait, and that alone has to stop the movie; the next painting
        // starts it again.
        QTRY_COMPARE(movie->state(), QMovie::Paused); // as when the view is hidden
        paintedArea(cat);
        QCOMPARE(movie->state(), QMovie::Running);
        QVERIFY(updates.wait());
    }

    void takesItsTime()
    {
        const QString path = m_folder.filePath("cat.webp");
        const QByteArray framesWithoutDuration =
            QByteArray::fromHex("524946468400000057454250565038580a00000002000000000000000000414e494d06000000ffff"
                                "ffff0000414e4d4626000000000000000000000000000000000000025650384c0e0000002f000000"
                                "00071011fd0f4444ff03414e4d462a000000000000000000000000000000000000005650384c1100"
                                "00002f0000000007d0fffef7bfff8188e87f0000");
        FS::write(path, framesWithoutDuration);

        QElapsedTimer time;
        time.start();
        CatPainter cat(path);
        QSignalSpy updates(&cat, &CatPainter::updateFrame);
        paintedArea(cat);
        // Paints after each update, as a view would. Without it the animation would pause before
        // the fifth update.
        connect(&cat, &CatPainter::updateFrame, &cat, [&cat] { paintedArea(cat); });
        QTRY_VERIFY(updates.size() >= 5);
        // Frames without a duration must not follow each other at full speed. The clock started
        // before the cat was made, so loading counts too.
        QVERIFY(time.elapsed() > 70);
    }

    void leavesStillPicturesAlone_data()
    {
        QTest::addColumn<QString>("path");
        // Data functions run before init(), so there are no services here, but m_folder already
        // exists.
        QTest::newRow("icon") << save({20, 10}, "icns");
        const QString gif = m_folder.filePath("still.gif");
        FS::write(gif,
                  QByteArray::fromHex("47494638396101000100800000000000ffffff21ff0b4e45545343415045322e300301000000"
                                      "21f90400030000002c00000000010001000002024401003b"));
        QTest::newRow("endless GIF of one picture") << gif;
    }
    void leavesStillPicturesAlone()
    {
        QFETCH(QString, path);
        CatPainter cat(path);
        QVERIFY(!cat.findChild<QMovie*>());
        QSignalSpy updates(&cat, &CatPainter::updateFrame);
        QVERIFY(updates.wait()); // the file has been read
        // Gives a second update, which would be wrong for a still picture, the chance to arrive.
        for (int round = 0; round < 5; ++round)
            QCoreApplication::processEvents();
        QCOMPARE(updates.size(), 1);
        QVERIFY(!paintedArea(cat).isEmpty());
    }

    void paintsNothingWithoutAPicture_data()
    {
        QTest::addColumn<QByteArray>("file");
        QTest::newRow("none") << QByteArray();
        // The rectangle alone would be painted black, so an empty area means that the whole
        // drawing is refused, not just the image in it.
        QTest::newRow("one that shows another file")
            << QByteArray("<svg xmlns:xlink='http://www.w3.org/1999/xlink' width='9' height='9'>"
                          "<rect width='9' height='9'/><image width='9' height='9' xlink:href='/dev/ptmx'/></svg>");
    }
    void paintsNothingWithoutAPicture()
    {
        QFETCH(QByteArray, file);
        const QString path = m_folder.filePath("none.svg");
        FS::write(path, file);
        CatPainter cat(path);
        QSignalSpy updates(&cat, &CatPainter::updateFrame);
        // The signal also comes when reading has failed, so the empty area below is not just a
        // picture still on its way.
        QVERIFY(updates.wait());
        QVERIFY(paintedArea(cat).isEmpty());
    }

private:
    QString save(const QSize& size, const char* format = "png")
    {
        // The path has no suffix, so the format must be named. A second call overwrites the first
        // picture.
        const QString path = m_folder.filePath("cat");
        QImage picture(size, QImage::Format_RGB32);
        picture.fill(Qt::black);
        picture.save(path, format);
        return path;
    }

    QTemporaryDir m_folder;
    std::unique_ptr<TestServices> m_services;
};

QTEST_MAIN(tst_CatPainter)
#include "tst_CatPainter.moc"
