// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QPushButton>

class QVariantAnimation;

/// The button that leads to the home. While its property "playReady" is true, colors run through it twice when the
/// pointer enters.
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
    bool isColored() const;
    void paintColors();

    QVariantAnimation* const m_animation;
};
