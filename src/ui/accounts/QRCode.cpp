// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/accounts/QRCode.h"

#include <QDebug>
#include <QPainter>

#include <qrencode.h>

// Encodes the text as UTF-8 with libqrencode, which picks the smallest fitting version, and draws
// one square for each dark module. The smart pointer frees the symbol on every return.
void paintQR(QPainter& painter, const QSize& size, const QString& text, const QColor& color)
{
    const std::unique_ptr<QRcode, decltype(&QRcode_free)> symbol(
        QRcode_encodeString(text.toUtf8().constData(), 0, QR_ECLEVEL_M, QR_MODE_8, 1), &QRcode_free);
    if (!symbol) {
        qWarning() << "Unable to encode" << text << "as QR code";
        return;
    }
    const int modules = symbol->width;
    if (modules <= 0)
        return;

    // Whole pixels per module, then reduced to leave a margin: 29 modules in 200 pixels give 6 *
    // 0.8 = 4.8, so the code is 139.2 wide and starts at 30.4.
    const qreal module = std::min(size.width() / modules, size.height() / modules) * 0.8;
    const QPointF corner((size.width() - modules * module) / 2, (size.height() - modules * module) / 2);
    painter.setPen(Qt::NoPen);
    painter.setBrush(color);
    for (int row = 0; row < modules; ++row) {
        for (int column = 0; column < modules; ++column) {
            // The lowest bit tells dark from light; the other bits hold further information about
            // the module.
            if (symbol->data[row * modules + column] & 1)
                painter.drawRect(QRectF(corner + QPointF(column, row) * module, QSizeF(module, module)));
        }
    }
}
