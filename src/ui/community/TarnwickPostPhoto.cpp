// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickPostPhoto.h"

// Fits a photo to the label's width without showing it wider than its own. `setPhoto` keeps the
// full photo, and each resize scales from it again, so shrinking and growing back loses no detail.
// Until then, sizes come from QLabel's text.
TarnwickPostPhoto::TarnwickPostPhoto(QWidget* parent) : QLabel(parent)
{
    setObjectName("postPhoto");
    setTextFormat(Qt::PlainText);
    setWordWrap(true);
    setAlignment(Qt::AlignLeft | Qt::AlignTop);
    QSizePolicy policy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    policy.setHeightForWidth(true);
    setSizePolicy(policy);
}

void TarnwickPostPhoto::setPhoto(const QPixmap& photo)
{
    m_photo = photo;
    fitPhotoToWidth();
    updateGeometry();
}

QSize TarnwickPostPhoto::sizeHint() const
{
    return m_photo.isNull() ? QLabel::sizeHint() : QSize(320, heightForWidth(320));
}

int TarnwickPostPhoto::heightForWidth(int width) const
{
    if (m_photo.isNull())
        return QLabel::heightForWidth(width);
    // A 640x480 photo gets 480 * 320 / 640 = 240 at width 320, and stays at 480 from width 640 on.
    return std::max(1, m_photo.height() * std::min(width, m_photo.width()) / m_photo.width());
}

void TarnwickPostPhoto::resizeEvent(QResizeEvent* event)
{
    QLabel::resizeEvent(event);
    fitPhotoToWidth();
}

void TarnwickPostPhoto::fitPhotoToWidth()
{
    if (m_photo.isNull())
        return;
    const qreal ratio = devicePixelRatioF();
    const int shownWidth = std::max(1, std::min(width(), m_photo.width()));
    // Scales to device pixels: a width of 320 at a ratio of 2 needs 640 pixels to look sharp.
    QPixmap scaled = m_photo.scaledToWidth(qRound(shownWidth * ratio), Qt::SmoothTransformation);
    scaled.setDevicePixelRatio(ratio);
    setPixmap(scaled);
}
