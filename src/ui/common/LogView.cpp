// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/LogView.h"

#include <QScrollBar>

namespace {

/// Longer lines are shown as several, because the layout of a word of millions of letters takes minutes.
constexpr qsizetype maxShownLength = 30'000;

} // namespace

// Unbroken text such as a long path wraps inside a word where it must. The document keeps no undo
// steps, which would otherwise pile up with the log.
LogView::LogView(QWidget* parent) : QPlainTextEdit(parent)
{
    setWordWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    setUndoRedoEnabled(false);

    m_newLinesTimer.setSingleShot(true);
    m_newLinesTimer.setInterval(20);
    connect(&m_newLinesTimer, &QTimer::timeout, this, &LogView::showNewLines);
}

void LogView::setModel(QAbstractItemModel* model)
{
    // The old model must not reach this view any more. A destroyed model has already cleared
    // `m_model` here, so the call from its `destroyed` signal only empties the view.
    if (m_model)
        m_model->disconnect(this);
    m_model = model;
    if (model) {
        connect(model, &QAbstractItemModel::modelReset, this, &LogView::repopulate);
        connect(model, &QAbstractItemModel::rowsInserted, this, &LogView::rowsInserted);
        connect(model, &QObject::destroyed, this, [this] { setModel(nullptr); });
    }
    repopulate();
}

void LogView::repopulate()
{
    // Has to be asked before `clear()`, as an empty view is at its end by definition. A view that
    // did not follow stays that way, so the first model is shown from its top.
    m_follow = m_follow && isAtEnd();
    clear();
    // Queued lines hold positions in `m_looks`, so both lists are emptied together.
    m_looks.clear();
    m_newLines.clear();
    // An empty model gives the range 0 to -1, for which the loop does not run.
    if (m_model)
        rowsInserted({}, 0, m_model->rowCount() - 1);
    // Does not wait for the timer, so callers can restore a scroll position right away.
    insertNewLines();
    if (m_follow)
        scrollToBottom();
}

void LogView::setWordWrap(bool wrapping)
{
    // Wrapping changes the scroll range, so the old state has to be read first.
    const bool wasAtEnd = isAtEnd();
    setLineWrapMode(wrapping ? WidgetWidth : NoWrap);
    setHorizontalScrollBarPolicy(wrapping ? Qt::ScrollBarAlwaysOff : Qt::ScrollBarAsNeeded);
    if (wasAtEnd)
        scrollToBottom();
}

void LogView::resizeEvent(QResizeEvent* event)
{
    const bool wasAtEnd = isAtEnd();
    QPlainTextEdit::resizeEvent(event);
    if (wasAtEnd)
        scrollToBottom();
}

void LogView::setColorLines(bool colorLines)
{
    if (m_colorLines == colorLines)
        return;
    m_colorLines = colorLines;
    if (!m_model) // another text may be shown
        return;
    const int place = verticalScrollBar()->value();
    repopulate();
    if (!m_follow)
        verticalScrollBar()->setValue(place);
}

// Copies text and look at once, because the model may have dropped the rows when the timer fires.
// Rows go to the end of the queue wherever the model inserted them.
void LogView::rowsInserted(const QModelIndex& parent, int first, int last)
{
    for (int row = first; row <= last; ++row) {
        const QModelIndex line = m_model->index(row, 0, parent);
        m_newLines.append({line.data().toString(), lookOf(line)});
    }
    // A running timer is not restarted, or a steady stream of lines would put off their display
    // again and again.
    if (!m_newLinesTimer.isActive())
        m_newLinesTimer.start();
}

// Returns the position of the line's look in `m_looks`, adding it if it is new. With two looks
// known, a third gets position 2. Positions stay valid until `repopulate`, as looks are only
// appended.
int LogView::lookOf(const QModelIndex& line)
{
    const QVariant font = line.data(Qt::FontRole);
    // Without colours, lines that differ only in colour share one look.
    const QVariant foreground = m_colorLines ? line.data(Qt::ForegroundRole) : QVariant();
    const QVariant background = m_colorLines ? line.data(Qt::BackgroundRole) : QVariant();
    const auto known = std::find_if(m_looks.cbegin(), m_looks.cend(), [&](const Look& look) {
        return look.foreground == foreground && look.background == background && look.font == font;
    });
    if (known != m_looks.cend())
        return int(known - m_looks.cbegin());

    QTextCharFormat format;
    if (font.isValid())
        format.setFont(font.value<QFont>());
    if (foreground.isValid())
        format.setForeground(foreground.value<QColor>());
    if (background.isValid())
        format.setBackground(background.value<QColor>());
    m_looks.append({font, foreground, background, format});
    return int(m_looks.size()) - 1;
}

/// Once the player has scrolled up, only the very end counts.
bool LogView::isAtEnd() const
{
    // With a maximum of 200 and a value of 199, a following view counts as at its end, another
    // does not.
    const int below = verticalScrollBar()->maximum() - verticalScrollBar()->value();
    return below <= (m_follow ? 1 : 0);
}

void LogView::showNewLines()
{
    // The insertion raises the maximum, so this has to come first.
    m_follow = isAtEnd();
    insertNewLines();
    if (m_follow)
        scrollToBottom();
}

void LogView::insertNewLines()
{
    // `repopulate` and `findNext` get here with the timer still running, and the queue is empty
    // afterwards.
    m_newLinesTimer.stop();
    const int position = textCursor().position();
    const int anchor = textCursor().anchor();
    QTextCursor end(document());
    end.movePosition(QTextCursor::End);
    // Groups the insertions, so the layout is updated once for the whole batch.
    end.beginEditBlock();
    for (const Line& line : std::exchange(m_newLines, {})) {
        qsizetype start = 0;
        // A line of 70,000 characters becomes pieces of 30,000, 30,000 and 10,000. An empty line
        // still passes once and gives an empty block.
        do {
            end.insertText(line.text.mid(start, maxShownLength), m_looks[line.look].format);
            end.insertBlock();
            start += maxShownLength;
        } while (start < line.text.size());
    }
    end.endEditBlock();

    // Where the player's own cursor or selection ended at the end of the text, it went along.
    QTextCursor own = textCursor();
    if (own.position() == position && own.anchor() == anchor)
        return;
    // `setTextCursor` scrolls to the cursor, which would pull the view away from where it is.
    const int place = verticalScrollBar()->value();
    own.setPosition(anchor);
    own.setPosition(position, QTextCursor::KeepAnchor);
    setTextCursor(own);
    verticalScrollBar()->setValue(place);
}

void LogView::scrollToBottom()
{
    verticalScrollBar()->setSliderPosition(verticalScrollBar()->maximum());
}

void LogView::findNext(const QString& what, bool reverse)
{
    if (what.isEmpty())
        return;
    // Lines that still wait for the timer are searched too.
    showNewLines();
    const QTextDocument::FindFlags flags = reverse ? QTextDocument::FindBackward : QTextDocument::FindFlags();
    // The search starts behind a selected match, or before it when going backwards, so repeated
    // calls step through the matches.
    QTextCursor match = document()->find(what, textCursor(), flags);
    if (match.isNull()) {
        // Starts over from the other end. If the only match is the selected one, it is found
        // again; without any match, the cursor stays.
        QTextCursor otherEnd(document());
        otherEnd.movePosition(reverse ? QTextCursor::End : QTextCursor::Start);
        match = document()->find(what, otherEnd, flags);
    }
    if (!match.isNull())
        setTextCursor(match);
}
