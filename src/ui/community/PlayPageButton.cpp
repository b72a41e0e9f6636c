// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/PlayPageButton.h"

#include "ui/community/TarnwickAppearance.h"

#include <QEvent>
#include <QPainter>
#include <QStyleOptionButton>
#include <QVariantAnimation>

// Draws a push button whose background moves through the hues for a while after the mouse enters.
// Mouse, hide and enabled events start or stop one animation, and its running state decides how
// the button looks. Each new value asks for a repaint, which draws the gradient first and then
// lets QPushButton draw a flat button on top. Once the animation has ended or been stopped, a last
// repaint brings back the normal background.
PlayPageButton::PlayPageButton(const QString& text, QWidget* parent)
    : QPushButton(text, parent), m_animation(new QVariantAnimation(this))
{
    m_animation->setStartValue(0);
    m_animation->setEndValue(360);
    m_animation->setDuration(4200);
    m_animation->setLoopCount(2);
    connect(m_animation, &QVariantAnimation::valueChanged, this, qOverload<>(&QWidget::update));
    connect(m_animation, &QVariantAnimation::finished, this, qOverload<>(&QWidget::update));
}

// A change of "playReady" does not call this by itself, so it takes effect at the next call or
// mouse event.
void PlayPageButton::updateAnimation(bool isHovered)
{
    if (isHovered && isVisible() && isEnabled() && property("playReady").toBool())
        m_animation->start();
    else
        m_animation->stop();
    // `stop` does not emit `finished`, so without this repaint the last gradient could stay on the
    // screen.
    update();
}

bool PlayPageButton::event(QEvent* event)
{
    switch (event->type()) {
    case QEvent::Enter:
        updateAnimation(true);
        break;
    case QEvent::Leave:
    case QEvent::Hide:
        updateAnimation(false);
        break;
    case QEvent::EnabledChange:
        // The mouse may already be over the button when it becomes enabled, and then no `Enter`
        // event follows.
        updateAnimation(underMouse());
        break;
    default:
        break;
    }
    return QPushButton::event(event);
}

void PlayPageButton::paintEvent(QPaintEvent* event)
{
    if (isAnimated())
        paintGradient();
    QPushButton::paintEvent(event);
}

/// Makes the button flat while the colours are moving, as its background would cover them.
void PlayPageButton::initStyleOption(QStyleOptionButton* option) const
{
    QPushButton::initStyleOption(option);
    option->features.setFlag(QStyleOptionButton::Flat, isAnimated());
}

bool PlayPageButton::isAnimated() const
{
    return m_animation->state() == QAbstractAnimation::Running;
}

void PlayPageButton::paintGradient()
{
    const int hue = m_animation->currentValue().toInt();
    const int lightness = TarnwickAppearance::isDark() ? 63 : 217;
    QLinearGradient colors(1, 1, width() - 1, 1);
    // The last value, 360, becomes 0 here, so the second round joins the first without a jump. The
    // right edge is 72 degrees ahead: at hue 300 it gets 372 % 360 = 12.
    colors.setColorAt(0, QColor::fromHsl(hue % 360, 186, lightness));
    colors.setColorAt(1, QColor::fromHsl((hue + 72) % 360, 186, lightness));

    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(colors);
    painter.drawRoundedRect(QRectF(1, 1, width() - 2, height() - 2), 4, 4);
}
