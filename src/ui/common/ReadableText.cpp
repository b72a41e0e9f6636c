// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/ReadableText.h"

#include "core/Rainbow.h"

#include <QStyleOptionViewItem>

// Adds a tenth more of the usual colour at a time until the contrast with the row's background
// reaches 4.5. Each mix starts from the wanted colour, so the steps do not add up. After ten it
// keeps the last mix, whatever its contrast.
void makeTextReadable(QStyleOptionViewItem& row, const QColor& usual)
{
    constexpr double enoughContrast = 4.5;
    const QColor wanted(row.palette.color(QPalette::Text).rgb()); // without transparency
    const bool isAlternate = row.features & QStyleOptionViewItem::Alternate;
    const QColor background = row.palette.color(isAlternate ? QPalette::AlternateBase : QPalette::Base);
    QColor colour = wanted;
    for (int tenths = 1; tenths <= 10 && Rainbow::contrastRatio(colour, background) < enoughContrast; ++tenths)
        colour = Rainbow::mix(wanted, usual, tenths / 10.0);
    row.palette.setColor(QPalette::Text, colour);
}
