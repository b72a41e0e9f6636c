// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QLabel>

/// The photo of a post, scaled down to the width of the label. Shows a text until `setPhoto`.
class TarnwickPostPhoto : public QLabel
{
public:
    explicit TarnwickPostPhoto(QWidget* parent = nullptr);

    void setPhoto(const QPixmap& photo);

    QSize sizeHint() const override;
    int heightForWidth(int width) const override;

protected:
    void resizeEvent(QResizeEvent* event) override;

private:
    void fitPhotoToWidth();

    QPixmap m_photo;
};
