// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QColor>
#include <QPainter>

/// Colour functions based on perceived brightness (luma) instead of raw channels. Chroma is the distance of a colour
/// from a grey of the same luma.
namespace Rainbow {

struct HcyColor
{
    explicit HcyColor(const QColor& color);
    QColor toColor() const;

    double h = 0;
    double c = 0;
    double y = 0;
    double a = 0;
};

/// From 0 for black to 1 for white.
double luma(const QColor& color);

/// `a` may be null. If another pointer is null, nothing is written.
void getHcy(const QColor& color, double* h, double* c, double* y, double* a = nullptr);

/// From 1 for colours that look equally bright to 21 for black and white.
double contrastRatio(const QColor& c1, const QColor& c2);

/// `amount` goes from 0 (unchanged) to 1 (white or black). `darken` multiplies the chroma by `chromaFactor`, and
/// `lighten` the difference between the chroma and 1.
QColor lighten(const QColor& color, double amount, double chromaFactor);
QColor darken(const QColor& color, double amount, double chromaFactor);

/// Adds to luma and chroma.
QColor shade(const QColor& color, double lumaAmount, double chromaAmount);

/// A colour between both whose contrast with the base grows with the amount.
QColor tint(const QColor& base, const QColor& color, double amount);

/// Interpolates the raw channels.
QColor mix(const QColor& c1, const QColor& c2, double bias);

/// The result of painting `paint` over an opaque `base`.
QColor overlayColors(const QColor& base, const QColor& paint, QPainter::CompositionMode mode);

} // namespace Rainbow
