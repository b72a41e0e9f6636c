// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/Rainbow.h"

#include <QImage>

#include <algorithm>
#include <array>
#include <cmath>

namespace {

using RgbChannels = std::array<double, 3>; // red, green, blue

// They add up to 1, so white has luma 1 and a grey has the value of its linear channels as luma.
constexpr RgbChannels lumaWeights{0.2126, 0.7152, 0.0722};
constexpr double gammaExponent = 2.2;

/// Returns 1 for NaN.
double clampToUnit(double value)
{
    return value < 1 ? std::max(value, 0.0) : 1;
}

double wrapHue(double hue)
{
    // Also brings negative hues into the circle: -0.25 becomes 0.75.
    return hue - std::floor(hue);
}

RgbChannels linearChannels(const QColor& color)
{
    const auto linear = [](double encoded) { return std::pow(clampToUnit(encoded), gammaExponent); };
    return {linear(color.redF()), linear(color.greenF()), linear(color.blueF())};
}

float encodedChannel(double linear)
{
    return float(std::pow(clampToUnit(linear), 1 / gammaExponent));
}

double lumaOf(const RgbChannels& linear)
{
    return lumaWeights[0] * linear[0] + lumaWeights[1] * linear[1] + lumaWeights[2] * linear[2];
}

double contrastOfLumas(double y1, double y2)
{
    // Keeps the division finite for black: white on black gives 1.05 / 0.05 = 21.
    constexpr double offset = 0.05;
    return (std::max(y1, y2) + offset) / (std::min(y1, y2) + offset);
}

} // namespace

Rainbow::HcyColor::HcyColor(const QColor& color) : a(color.alphaF())
{
    const RgbChannels linear = linearChannels(color);
    const auto [r, g, b] = linear;
    y = lumaOf(linear);

    const double highest = std::max({r, g, b});
    const double lowest = std::min({r, g, b});
    // A grey keeps hue and chroma 0. Beyond this point the channels differ, so `circle` is not 0
    // and `y` lies strictly between 0 and 1, which the divisions below need.
    if (highest == lowest)
        return;

    const double circle = 6 * (highest - lowest);
    // The highest channel sets the third of the circle, the other two the offset from it. Yellow
    // gets 1/6, while magenta gets -1/6, which `toColor` wraps to 5/6.
    if (r == highest)
        h = (g - b) / circle;
    else if (g == highest)
        h = (b - r) / circle + 1.0 / 3;
    else
        h = (r - g) / circle + 2.0 / 3;
    // Full chroma means that the lowest channel is at 0 or the highest at 1. Linear (0.5, 0, 0)
    // has luma 0.1063 and gives 1 and about 0.44, so this dark red counts as fully coloured.
    c = std::max((y - lowest) / y, (highest - y) / (1 - y));
}

QColor Rainbow::HcyColor::toColor() const
{
    // The highest and the middle channel in each sixth of the colour circle.
    constexpr std::array highest{0, 1, 1, 2, 2, 0};
    constexpr std::array middle{1, 0, 2, 1, 0, 2};
    const double position = wrapHue(h) * 6;
    // For a tiny negative hue, `wrapHue` can round to exactly 1, and sector 6 would be outside the
    // arrays.
    const int sector = std::min(int(position), 5);

    RgbChannels linear{};
    linear[highest[sector]] = 1;
    // The middle channel rises in even sectors and falls in odd ones: position 1.25 is in sector 1
    // and gives red 1 + 1 - 1.25 = 0.75.
    linear[middle[sector]] = sector % 2 == 0 ? position - sector : sector + 1 - position;

    // Stretch the pure hue around its own luma, as far as the chroma asks, and move it to the wanted luma.
    const double pureLuma = lumaOf(linear);
    const double luma = clampToUnit(y);
    // At full chroma, this brings the lowest channel to exactly 0 or the highest to exactly 1,
    // whichever limit comes first. The pure luma lies between 0.0722 (blue) and 0.9278 (yellow),
    // so neither divisor is 0.
    const double stretch = clampToUnit(c) * (pureLuma >= luma ? luma / pureLuma : (1 - luma) / (1 - pureLuma));
    for (double& channel : linear)
        channel = luma + (channel - pureLuma) * stretch;
    return QColor::fromRgbF(encodedChannel(linear[0]), encodedChannel(linear[1]), encodedChannel(linear[2]), float(a));
}

double Rainbow::luma(const QColor& color)
{
    return lumaOf(linearChannels(color));
}

void Rainbow::getHcy(const QColor& color, double* h, double* c, double* y, double* a)
{
    if (!h || !c || !y)
        return;
    const HcyColor hcy(color);
    *h = hcy.h;
    *c = hcy.c;
    *y = hcy.y;
    if (a)
        *a = hcy.a;
}

double Rainbow::contrastRatio(const QColor& c1, const QColor& c2)
{
    return contrastOfLumas(luma(c1), luma(c2));
}

QColor Rainbow::lighten(const QColor& color, double amount, double chromaFactor)
{
    HcyColor hcy(color);
    // Shrinks the distance to white: luma 0.2 with amount 0.5 gives 1 - 0.8 * 0.5 = 0.6.
    hcy.y = 1 - clampToUnit((1 - hcy.y) * (1 - amount));
    hcy.c = 1 - clampToUnit((1 - hcy.c) * chromaFactor);
    return hcy.toColor();
}

QColor Rainbow::darken(const QColor& color, double amount, double chromaFactor)
{
    HcyColor hcy(color);
    hcy.y = clampToUnit(hcy.y * (1 - amount));
    hcy.c = clampToUnit(hcy.c * chromaFactor);
    return hcy.toColor();
}

QColor Rainbow::shade(const QColor& color, double lumaAmount, double chromaAmount)
{
    HcyColor hcy(color);
    // Negative amounts darken, and the clamp stops at black or white.
    hcy.y = clampToUnit(hcy.y + lumaAmount);
    hcy.c = clampToUnit(hcy.c + chromaAmount);
    return hcy.toColor();
}

QColor Rainbow::tint(const QColor& base, const QColor& color, double amount)
{
    // Written as a negation so that NaN also returns the base.
    if (!(amount > 0))
        return base;
    if (amount >= 1)
        return color;

    const double baseLuma = luma(base);
    // The cube keeps small amounts subtle: a contrast of 7 and amount 0.5 give 1 + 8 * 0.125 = 2.
    const double wantedContrast = 1 + (contrastOfLumas(baseLuma, luma(color)) + 1) * std::pow(amount, 3);

    QColor result;
    double lower = 0;
    double upper = 1;
    // Halves the range of the factor until it is 1/4096 wide, moving the upper end down when the
    // contrast is too high. The last candidate is returned, so its contrast may be slightly above
    // or below the wanted one.
    for (int pass = 0; pass < 12; ++pass) {
        const double factor = (lower + upper) / 2;
        // The colour is mixed in faster than the luma follows: factor 0.5 mixes about 81 %, but
        // the next line moves the luma only half of the way.
        HcyColor candidate(mix(base, color, std::pow(factor, 0.3)));
        candidate.y = baseLuma + (candidate.y - baseLuma) * factor;
        result = candidate.toColor();
        (contrastOfLumas(baseLuma, luma(result)) > wantedContrast ? upper : lower) = factor;
    }
    return result;
}

QColor Rainbow::mix(const QColor& c1, const QColor& c2, double bias)
{
    if (!(bias > 0))
        return c1;
    if (bias >= 1)
        return c2;
    const auto between = [bias](double from, double to) { return float(from + (to - from) * bias); };
    return QColor::fromRgbF(between(c1.redF(), c2.redF()), between(c1.greenF(), c2.greenF()),
                            between(c1.blueF(), c2.blueF()), between(c1.alphaF(), c2.alphaF()));
}

QColor Rainbow::overlayColors(const QColor& base, const QColor& paint, QPainter::CompositionMode mode)
{
    QColor opaqueBase = base;
    opaqueBase.setAlpha(255);
    // A single pixel is enough to let `QPainter` do the blending for any composition mode.
    QImage pixel(1, 1, QImage::Format_ARGB32_Premultiplied);
    pixel.fill(opaqueBase);

    QPainter painter(&pixel);
    painter.setCompositionMode(mode);
    painter.fillRect(pixel.rect(), paint);
    painter.end();
    // `QColor` ignores the alpha of a `QRgb`, so the result is opaque in every mode.
    return QColor(pixel.pixel(0, 0));
}
