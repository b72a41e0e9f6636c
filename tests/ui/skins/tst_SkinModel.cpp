// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/skins/SkinModel.h"

#include "core/FileSystem.h"
#include "kit/FileListing.h"
#include "kit/TemporaryData.h"

#include <QTest>

// Checks how a skin file becomes a texture of 64x64, a flat preview and a name. The tests paint
// pictures whose colours encode their own coordinates, save them and load them through the model,
// so that a pixel of the result tells which pixel it was copied from. Each test gets a folder of
// its own, and the files are named relative to it.
class tst_SkinModel : public QObject
{
    Q_OBJECT

    std::unique_ptr<TemporaryData> m_data;

    /// A picture in which each pixel has its own colour.
    static QImage paintSkin(int width, int height, int alpha = 255)
    {
        // Red holds the column and green the row, so the pixel at (44, 20) has the colour (44, 20,
        // 100). This works for sizes up to 256.
        QImage skin(width, height, QImage::Format_ARGB32);
        for (int y = 0; y < height; ++y) {
            for (int x = 0; x < width; ++x)
                skin.setPixel(x, y, qRgba(x, y, 100, alpha));
        }
        return skin;
    }
    static SkinModel read(const QImage& picture, const QString& path = "skin.png")
    {
        // The model loads its picture from a path, so the picture takes a detour through a file.
        // QVERIFY cannot be used in a method that returns a value, hence the fatal message.
        if (!picture.save(path, "png"))
            qFatal("Cannot save a picture");
        return SkinModel(path);
    }

private slots:
    void init() { m_data = std::make_unique<TemporaryData>(); }
    void cleanup() { m_data.reset(); }

    /// Maps pixels of the old skin to the new limbs, whose faces are mirror images.
    void givesOldSkinsAnotherLegAndArm()
    {
        const QImage skin = read(paintSkin(64, 32)).getTexture();
        QCOMPARE(skin.size(), QSize(64, 64));
        // Rows move down by 32 and each face is flipped on its own. The front of the leg in
        // columns 4 to 7 lands in 23 to 20, so the old and the new column add up to 27; for its
        // back, 12 to 15, the sum is 43.
        const std::pair<QPoint, QPoint> copies[] = {
            {{4, 16}, {23, 48}},  {{11, 19}, {24, 51}}, {{0, 20}, {27, 52}},  {{4, 20}, {23, 52}},
            {{8, 31}, {19, 63}},  {{12, 20}, {31, 52}}, {{44, 16}, {39, 48}}, {{48, 16}, {43, 48}},
            {{40, 20}, {43, 52}}, {{44, 20}, {39, 52}}, {{48, 20}, {35, 52}}, {{52, 20}, {47, 52}},
        };
        for (const auto& [old, copy] : copies)
            QCOMPARE(skin.pixel(copy), qRgb(old.x(), old.y(), 100));
        QCOMPARE(skin.pixel(0, 48), 0U); // old skins have no outer layer for limbs
    }

    // An old skin that is opaque throughout cannot have meant its outer head to cover the face, so
    // that layer is cleared. One pixel with an alpha below 128 in that part of the picture is
    // enough to keep it: 128 still clears it, 127 does not.
    void showsTheOuterHeadOnlyWhereItWasMeant()
    {
        QImage skin = paintSkin(64, 32);
        QCOMPARE(qAlpha(read(skin).getTexture().pixel(40, 8)), 0);
        skin.setPixel(50, 30, qRgba(1, 2, 3, 128));
        QCOMPARE(qAlpha(read(skin).getTexture().pixel(40, 8)), 0);
        skin.setPixel(50, 30, qRgba(1, 2, 3, 127));
        const QImage texture = read(skin).getTexture();
        QCOMPARE(texture.pixel(40, 8), qRgb(40, 8, 100));
        // This pixel lies below the outer head, in a part that has to be opaque, so its alpha of
        // 127 becomes 255.
        QCOMPARE(texture.pixel(50, 30), qRgb(1, 2, 3));
    }

    void makesTheInnerLayersOpaque()
    {
        const QImage skin = read(paintSkin(64, 64, 50)).getTexture();
        // These points sit at the edges of the inner areas, and the ones below just beyond them.
        // Column 31 of the head's rows is inner, for example, and column 32 is outer.
        for (const QPoint& inner : {QPoint(31, 15), QPoint(63, 16), QPoint(0, 31), QPoint(16, 48), QPoint(47, 63)})
            QCOMPARE(skin.pixel(inner), qRgb(inner.x(), inner.y(), 100));
        for (const QPoint& outer : {QPoint(32, 15), QPoint(0, 32), QPoint(15, 48), QPoint(48, 63)})
            QCOMPARE(skin.pixel(outer), qRgba(outer.x(), outer.y(), 100, 50));
    }

    void readsAllKindsOfPictures_data()
    {
        QTest::addColumn<QImage::Format>("format");
        QTest::newRow("no alpha") << QImage::Format_RGB888;
        QTest::newRow("palette") << QImage::Format_Indexed8;
        QTest::newRow("16 bits") << QImage::Format_RGBA64;
        QTest::newRow("grey") << QImage::Format_Grayscale8;
    }
    void readsAllKindsOfPictures()
    {
        QFETCH(QImage::Format, format);
        QImage skin(64, 64, QImage::Format_ARGB32);
        skin.fill(Qt::white);
        // Qt's image reader gives a picture whose name ends in "@2x" a device pixel ratio of 2.
        // The texture and the preview must come out in plain pixels all the same.
        const SkinModel model = read(skin.convertToFormat(format), "skin@2x.png");
        QVERIFY(model.isValid());
        QCOMPARE(model.getTexture(), skin);
        QCOMPARE(model.getPreview().pixel(15, 21), qRgb(255, 255, 255));
    }

    void leavesOtherPicturesAlone()
    {
        const QImage large = paintSkin(128, 128, 50);
        QVERIFY(!read(large).isValid());
        QCOMPARE(read(large).getTexture(), large);
        QVERIFY(!read(paintSkin(64, 48)).isValid());
        QVERIFY(!SkinModel("missing.png").isValid());
    }

    void showsThePlayerFromBothSides()
    {
        QImage skin = paintSkin(64, 64);
        // Clears the outer layers of the body and the right limbs, so that the preview shows the
        // inner ones there. Those of the head and the left limbs stay.
        for (int y = 32; y < 48; ++y) {
            for (int x = 0; x < 64; ++x)
                skin.setPixel(x, y, 0);
        }
        SkinModel model = read(skin);
        // Turns a colour of the preview back into the place in the skin that it came from. An
        // empty pixel gives QPoint().
        const auto shown = [&model](int x, int y) {
            const QRgb pixel = model.getPreview().pixel(x, y);
            return pixel == 0 ? QPoint() : QPoint(qRed(pixel), qGreen(pixel));
        };
        // The front takes the columns 0 to 15 and the back 20 to 35, with a gap between them.
        QCOMPARE(shown(4, 2), QPoint(40, 8)); // the outer layer of the head
        QCOMPARE(shown(4, 10), QPoint(20, 20));
        QCOMPARE(shown(0, 10), QPoint(44, 20));
        QCOMPARE(shown(15, 10), QPoint(55, 52));
        QCOMPARE(shown(4, 22), QPoint(4, 20));
        QCOMPARE(shown(20, 10), QPoint(52, 20));
        QCOMPARE(shown(35, 21), QPoint(63, 63));
        QCOMPARE(shown(16, 10), QPoint());

        // Slim arms are three pixels wide, so the outermost columns become empty. The backs of the
        // arms also start one column earlier in the skin: 51 instead of 52, and 59 instead of 60.
        model.setModel(SkinModel::SLIM);
        QCOMPARE(shown(0, 10), QPoint());
        QCOMPARE(shown(1, 10), QPoint(44, 20));
        QCOMPARE(shown(15, 10), QPoint());
        QCOMPARE(shown(20, 10), QPoint());
        QCOMPARE(shown(21, 10), QPoint(51, 20));
        QCOMPARE(shown(32, 10), QPoint(59, 52));
    }

    void renamesItsFile()
    {
        SkinModel skin = read(paintSkin(64, 64), "a.png");
        FS::write("b.png", "x");
        // One name is taken, two would lead out of the folder, and one is empty.
        for (const char* name : {"b", "..", "../a", ""})
            QVERIFY(!skin.rename(name));
        // A dot belongs to the name and must not be taken for the start of the ending.
        QVERIFY(skin.rename("c.d"));
        QCOMPARE(skin.name(), "c.d");
        QCOMPARE(filesOf("."), QStringList({"b.png", "c.d.png"}));

        QVERIFY(QFile::remove("c.d.png"));
        QVERIFY(!skin.rename("e")); // the skin's file is missing
        QCOMPARE(skin.name(), "c.d");
    }
};

QTEST_GUILESS_MAIN(tst_SkinModel)
#include "tst_SkinModel.moc"
