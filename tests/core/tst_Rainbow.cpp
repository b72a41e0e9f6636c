// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/Rainbow.h"

#include <QTest>

#include <cmath>

using namespace Rainbow;

namespace {

// Allows for rounding, with an absolute difference below 0.0001. A NaN is near nothing, so it
// fails the check.
bool near(double a, double b)
{
    return std::abs(a - b) < 1e-4;
}

} // namespace

// Checks the color functions against values that can be worked out by hand: first brightness and
// contrast, then the split into hue, chroma and brightness and the way back, and then the
// functions that change or combine colors.
class tst_Rainbow : public QObject
{
    Q_OBJECT

private slots:
    void seesBrightness()
    {
        QVERIFY(near(luma(Qt::white), 1));
        QCOMPARE(luma(Qt::black), 0.0);
        // The highest contrast there is: (1 + 0.05) / (0 + 0.05) = 21. Equal colors give the
        // lowest, 1.
        QVERIFY(near(contrastRatio(Qt::black, Qt::white), 21));
        QCOMPARE(contrastRatio(Qt::red, Qt::red), 1.0);
    }

    void takesColorsApart_data()
    {
        QTest::addColumn<QColor>("color");
        QTest::addColumn<double>("hue");
        QTest::addColumn<double>("chroma");
        QTest::addColumn<double>("brightness");

        QTest::newRow("red") << QColor(Qt::red) << 0.0 << 1.0 << 0.2126;
        QTest::newRow("green") << QColor(Qt::green) << 1.0 / 3 << 1.0 << 0.7152;
        QTest::newRow("blue") << QColor(Qt::blue) << 2.0 / 3 << 1.0 << 0.0722;
        // The hue is a fraction of a full turn from red, and it is negative between blue and red:
        // -1/6 here, not 5/6. The brightness is the sum of red and blue, 0.2126 + 0.0722.
        QTest::newRow("magenta") << QColor(Qt::magenta) << -1.0 / 6 << 1.0 << 0.2848;
        // Grey has no hue, which is reported as 0. The weights of the three channels add up to 1,
        // so only the gamma of 2.2 is left.
        QTest::newRow("grey") << QColor::fromRgbF(0.5, 0.5, 0.5) << 0.0 << 0.0 << std::pow(0.5, 2.2);
    }
    void takesColorsApart()
    {
        QFETCH(QColor, color);
        QFETCH(double, hue);
        QFETCH(double, chroma);
        QFETCH(double, brightness);

        // 9 is outside the range of all four values, so an output that was not written is noticed.
        double h = 9, c = 9, y = 9, a = 9;
        // With one of the three main outputs missing, the hue is left untouched.
        getHcy(color, &h, nullptr, &y, &a);
        QCOMPARE(h, 9.0);
        getHcy(color, &h, &c, &y, &a);
        QVERIFY(near(h, hue));
        QVERIFY(near(c, chroma));
        QVERIFY(near(y, brightness));
        QCOMPARE(a, 1.0);
    }

    void putsColorsTogetherAgain()
    {
        const auto levels = {0, 60, 128, 201, 255};
        for (const int r : levels)
            for (const int g : levels)
                for (const int b : levels) {
                    const QColor color(r, g, b, 100);
                    // Names compare eight bits per channel, alpha included, so tiny rounding
                    // differences inside QColor don't count.
                    QCOMPARE(HcyColor(color).toColor().name(QColor::HexArgb), color.name(QColor::HexArgb));
                }
    }

    void changesBrightness()
    {
        const QColor color(200, 60, 30);
        QCOMPARE(lighten(color, 1, 1).name(), "#ffffff");
        QCOMPARE(darken(color, 1, 1).name(), "#000000");
        QCOMPARE(shade(color, -2, 0).name(), "#000000");

        // An amount of 0.5 halves the distance to white: a brightness of 0.2 would become 1 - 0.8
        // / 2 = 0.6. Darkening halves the distance to black, and shade adds its amount as it is.
        QVERIFY(near(luma(lighten(color, 0.5, 1)), 1 - (1 - luma(color)) / 2));
        QVERIFY(near(luma(darken(color, 0.5, 1)), luma(color) / 2));
        QVERIFY(near(luma(shade(color, 0.2, 0)), luma(color) + 0.2));

        // An amount of 0 keeps the brightness, while the last 0 takes away all the chroma.
        const QColor grey = darken(color, 0, 0);
        QCOMPARE(grey.red(), grey.blue());
        QVERIFY(near(luma(grey), luma(color)));
    }

    void mixes()
    {
        QCOMPARE(mix(Qt::black, Qt::white, 0.5), QColor::fromRgbF(0.5, 0.5, 0.5));
        // Both functions have the same signature and the same rules at the ends. An amount that is
        // not a number gives the first color.
        for (const auto& between : {mix, tint}) {
            QCOMPARE(between(Qt::red, Qt::blue, 0), QColor(Qt::red));
            QCOMPARE(between(Qt::red, Qt::blue, 1), QColor(Qt::blue));
            QCOMPARE(between(Qt::red, Qt::blue, std::nan("")), QColor(Qt::red));
        }
    }

    void tintsByContrast()
    {
        // Expected contrast: 1 + (21 + 1) * 0.5^3
        QVERIFY(std::abs(contrastRatio(Qt::black, tint(Qt::black, Qt::white, 0.5)) - 3.75) < 0.02);
        // The formula gives 1 + 22 * 0.125 = 3.75, and it has to hold from the light end too.
        QVERIFY(std::abs(contrastRatio(Qt::white, tint(Qt::white, Qt::black, 0.5)) - 3.75) < 0.02);
    }

    void overlays()
    {
        const auto over = QPainter::CompositionMode_SourceOver;
        QCOMPARE(overlayColors(QColor(1, 2, 3, 4), QColor(50, 60, 70), over), QColor(50, 60, 70));
        // The base counts as opaque whatever its alpha is, so a fully transparent overlay gives
        // the base color with full alpha.
        QCOMPARE(overlayColors(QColor(10, 20, 30, 0), Qt::transparent, over), QColor(10, 20, 30));
        // Multiplies each channel as a fraction of 255: 255 * 0, 128 * 255 and 0 * 255 give 0, 128
        // and 0.
        QCOMPARE(overlayColors(QColor(255, 128, 0), QColor(0, 255, 255), QPainter::CompositionMode_Multiply),
                 QColor(0, 128, 0));
    }
};

QTEST_GUILESS_MAIN(tst_Rainbow)
#include "tst_Rainbow.moc"
