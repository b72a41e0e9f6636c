// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QPushButton>

class QVariantAnimation;

/// The button that opens the home. When "playReady" is true and the mouse enters, colours move across the button twice.
class PlayPageButton : public QPushButton
{
public:
    PlayPageButton(const QString& text, QWidget* parent);

    void updateAnimation(bool isHovered);

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void initStyleOption(QStyleOptionButton* option) const override;

private:
    bool isAnimated() const;
    void paintGradient();

    QVariantAnimation* const m_animation;
};
