// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/LabeledToolButton.h"

#include <QLabel>
#include <QStyleOptionToolButton>
#include <QTextBoundaryFinder>

#include <algorithm>

namespace {

// Shows either wrapped text or a large icon through a child label that fills the button inside
// these margins. Long words get invisible break points, which `text()` removes again, so callers
// and repeated layouts work with the plain text. Each resize first sets the label's geometry and
// then derives the icon or the minimum height from it.
constexpr QMargins labelMargins{4, 4, 4, 4};
constexpr QChar zeroWidthSpace(0x200b);

/// Lets words that are wider than `room` wrap after each letter, as on a tile.
QString breakLongWords(const QString& text, const QFontMetrics& font, int room)
{
    QString broken;
    QTextBoundaryFinder words(QTextBoundaryFinder::Line, text);
    for (qsizetype start = 0, end; (end = words.toNextBoundary()) > 0; start = end) {
        const QString word = text.sliced(start, end - start);
        // The boundary comes after the space that follows a word, and this space needs no room.
        if (font.horizontalAdvance(word.trimmed()) <= room) {
            broken += word;
            continue;
        }
        // Splitting by grapheme keeps a letter and its combining marks together.
        QTextBoundaryFinder letters(QTextBoundaryFinder::Grapheme, word);
        for (qsizetype from = 0, to; (to = letters.toNextBoundary()) > 0; from = to)
            broken += word.sliced(from, to - from) + zeroWidthSpace;
    }
    return broken;
}

} // namespace

LabeledToolButton::LabeledToolButton(QWidget* parent) : QToolButton(parent), m_label(new QLabel(this))
{
    m_label->setTextFormat(Qt::PlainText); // names of instances can come from outside
    m_label->setWordWrap(true);
    m_label->setMouseTracking(false);
    m_label->setAlignment(Qt::AlignCenter);
    m_label->setTextInteractionFlags(Qt::NoTextInteraction);
}

QString LabeledToolButton::text() const
{
    return m_label->text().remove(zeroWidthSpace);
}

void LabeledToolButton::setText(const QString& text)
{
    m_label->setText(text);
    setAccessibleName(text);
    updateMinimumHeight();
}

/// Sets the height for the wrapped text, as the size hint does not depend on the width of the tool bar.
void LabeledToolButton::updateMinimumHeight()
{
    // Setting a text would remove the icon from the label.
    if (!m_icon.isNull())
        return;
    m_label->setText(breakLongWords(text(), m_label->fontMetrics(), m_label->width()));
    setMinimumHeight(m_label->heightForWidth(m_label->width()) + labelMargins.top() + labelMargins.bottom());
}

void LabeledToolButton::setIcon(const QIcon& icon)
{
    m_icon = icon;
    resetIcon();
}

void LabeledToolButton::resetIcon()
{
    constexpr int height = 80;
    constexpr int maxWidth = 160;
    const QSize size = m_icon.actualSize({maxWidth, height});
    if (size.isEmpty()) {
        // Clears an old icon only, as `clear()` would also delete a text.
        if (!m_label->pixmap().isNull())
            m_label->clear();
        m_label->setMinimumHeight(0);
        return;
    }
    // Keeps the proportions at the fixed height: 32 x 64 gives 40 x 80, and 64 x 64 gives 80 x 80.
    const int width = std::min(int(float(size.width()) / size.height() * height), maxWidth);
    m_label->setPixmap(m_icon.pixmap({width, height}));
    m_label->setMinimumHeight(height);
    m_label->setSizePolicy(QSizePolicy::MinimumExpanding, QSizePolicy::Preferred);
}

QSize LabeledToolButton::sizeHint() const
{
    // Applies the style's font before the text is measured.
    ensurePolished();
    QSize size = m_label->sizeHint().grownBy(labelMargins);
    QStyleOptionToolButton option;
    initStyleOption(&option);
    option.rect.setSize(size);
    if (popupMode() == MenuButtonPopup)
        size.rwidth() += style()->pixelMetric(QStyle::PM_MenuButtonIndicator, &option, this);
    return style()->sizeFromContents(QStyle::CT_ToolButton, &option, size, this);
}

void LabeledToolButton::resizeEvent(QResizeEvent* event)
{
    // Must come first, because the height below depends on the label's new width.
    m_label->setGeometry(rect().marginsRemoved(labelMargins));
    if (!m_icon.isNull())
        resetIcon();
    updateMinimumHeight();
    QToolButton::resizeEvent(event);
}
