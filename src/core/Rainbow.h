// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QColor>
#include <QPainter>

/// Colours by how bright they look, not by their raw channels. The ground is a colour as hue, chroma
/// (how far it is from a grey that looks as bright) and luma (how bright it looks).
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

/// `a` may be null. When another one is, nothing is written.
void getHcy(const QColor& color, double* h, double* c, double* y, double* a = nullptr);

/// From 1 for colours that look equally bright to 21 for black and white.
double contrastRatio(const QColor& c1, const QColor& c2);

/// Amounts from 0 (as it is) to 1 (white or black). The chroma factor scales, for `lighten`, what is missing
/// to full chroma.
QColor lighten(const QColor& color, double amount, double chromaFactor);
QColor darken(const QColor& color, double amount, double chromaFactor);

/// Adds to luma and chroma.
QColor shade(const QColor& color, double lumaAmount, double chromaAmount);

/// A colour between both whose contrast with the base grows with the amount.
QColor tint(const QColor& base, const QColor& color, double amount);

/// Mixes the channels as they are stored.
QColor mix(const QColor& c1, const QColor& c2, double bias);

/// What is seen when `paint` is painted over an opaque `base`.
QColor overlayColors(const QColor& base, const QColor& paint, QPainter::CompositionMode mode);

} // namespace Rainbow
