// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QPushButton>

class QVariantAnimation;

/// The way to the home. Colors run through it under the pointer while its property "playReady" is true.
class PlayPageButton : public QPushButton
{
public:
    PlayPageButton(const QString& text, QWidget* parent);

    void updateAnimation(bool isHovered);

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    void paintColors();

    QVariantAnimation* const m_animation;
};
