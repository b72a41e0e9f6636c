// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/LogView.h"

#include <QScrollBar>
#include <QTextBlock>

namespace {

/// Longer lines are split, because the layout of a word of millions of letters takes minutes.
constexpr qsizetype maxShownLength = 30'000;

/// The `userState` of a text block that continues the line of the previous block.
constexpr int continuationState = 1;

} // namespace

LogView::LogView(QWidget* parent) : QPlainTextEdit(parent)
{
    setWordWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
    setUndoRedoEnabled(false);

    m_updateTimer.setSingleShot(true);
    m_updateTimer.setInterval(20);
    connect(&m_updateTimer, &QTimer::timeout, this, &LogView::updateLines);
}

void LogView::setModel(QAbstractItemModel* model)
{
    if (m_model)
        m_model->disconnect(this);
    m_model = model;
    if (model) {
        connect(model, &QAbstractItemModel::modelReset, this, &LogView::repopulate);
        connect(model, &QAbstractItemModel::rowsInserted, this, &LogView::scheduleUpdate);
        connect(model, &QAbstractItemModel::rowsRemoved, this, &LogView::rowsRemoved);
        connect(model, &QObject::destroyed, this, [this] { setModel(nullptr); });
    }
    repopulate();
}

void LogView::repopulate()
{
    m_follow = m_follow && isAtEnd();
    clear();
    m_formats.clear();
    m_shownRows = 0;
    m_droppedRows = 0;
    insertNewLines();
    if (m_follow)
        scrollToBottom();
}

void LogView::setWordWrap(bool wrapping)
{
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
    if (!m_model) // a plain text may be shown instead of a log
        return;
    const int place = verticalScrollBar()->value();
    repopulate();
    if (!m_follow)
        verticalScrollBar()->setValue(place);
}

void LogView::rowsRemoved(const QModelIndex&, int first, int last)
{
    const int shown = std::min(last - first + 1, m_shownRows); // the other removed rows were not in the text yet
    m_shownRows -= shown;
    m_droppedRows += shown;
    scheduleUpdate();
}

void LogView::scheduleUpdate()
{
    if (!m_updateTimer.isActive())
        m_updateTimer.start();
}

int LogView::findOrAddFormat(const QModelIndex& line)
{
    const QVariant font = line.data(Qt::FontRole);
    const QVariant foreground = m_colorLines ? line.data(Qt::ForegroundRole) : QVariant();
    const QVariant background = m_colorLines ? line.data(Qt::BackgroundRole) : QVariant();
    const auto known = std::find_if(m_formats.cbegin(), m_formats.cend(), [&](const LineFormat& candidate) {
        return candidate.foreground == foreground && candidate.background == background && candidate.font == font;
    });
    if (known != m_formats.cend())
        return int(known - m_formats.cbegin());

    QTextCharFormat format;
    if (font.isValid())
        format.setFont(font.value<QFont>());
    if (foreground.isValid())
        format.setForeground(foreground.value<QColor>());
    if (background.isValid())
        format.setBackground(background.value<QColor>());
    m_formats.append({font, foreground, background, format});
    return int(m_formats.size()) - 1;
}

/// Whether the view is scrolled to the end, with a tolerance of one line while it follows new lines.
bool LogView::isAtEnd() const
{
    const int below = verticalScrollBar()->maximum() - verticalScrollBar()->value();
    return below <= (m_follow ? 1 : 0);
}

void LogView::updateLines()
{
    m_follow = isAtEnd();
    removeDroppedLines();
    insertNewLines();
    if (m_follow)
        scrollToBottom();
}

/// Removes the lines that the model has dropped. The visible lines stay in place.
void LogView::removeDroppedLines()
{
    if (m_droppedRows == 0)
        return;
    QTextBlock first = document()->firstBlock();
    for (; m_droppedRows > 0; --m_droppedRows) {
        do
            first = first.next();
        while (first.userState() == continuationState);
    }
    // Keeps the scroll position as a line within a block, as the number of wrapped lines above changes.
    const QTextBlock top = firstVisibleBlock();
    const int lineInTop = verticalScrollBar()->value() - top.firstLineNumber();
    const int newNumber = top.blockNumber() - first.blockNumber();
    QTextCursor dropped(document());
    dropped.setPosition(first.position(), QTextCursor::KeepAnchor);
    dropped.removeSelectedText();
    const QTextBlock newTop = document()->findBlockByNumber(newNumber);
    verticalScrollBar()->setValue(newTop.isValid() ? newTop.firstLineNumber() + lineInTop : 0);
}

void LogView::insertNewLines()
{
    m_updateTimer.stop();
    const int position = textCursor().position();
    const int anchor = textCursor().anchor();
    QTextCursor end(document());
    end.movePosition(QTextCursor::End);
    end.beginEditBlock();
    for (const int rows = m_model ? m_model->rowCount() : 0; m_shownRows < rows; ++m_shownRows)
        insertLine(end, m_model->index(m_shownRows, 0));
    end.endEditBlock();

    // Restores the player's cursor or selection, which moves along if it was at the end of the text.
    QTextCursor own = textCursor();
    if (own.position() == position && own.anchor() == anchor)
        return;
    const int place = verticalScrollBar()->value();
    own.setPosition(anchor);
    own.setPosition(position, QTextCursor::KeepAnchor);
    setTextCursor(own);
    verticalScrollBar()->setValue(place);
}

void LogView::insertLine(QTextCursor& end, const QModelIndex& line)
{
    const QString text = line.data().toString();
    const QTextCharFormat& format = m_formats[findOrAddFormat(line)].format;
    const int firstBlock = end.blockNumber();
    qsizetype start = 0;
    do {
        end.insertText(text.mid(start, maxShownLength), format);
        end.insertBlock();
        start += maxShownLength;
    } while (start < text.size());
    // Line breaks within the text have made further blocks, too.
    for (QTextBlock rest = end.block().previous(); rest.blockNumber() > firstBlock; rest = rest.previous())
        rest.setUserState(continuationState);
}

void LogView::scrollToBottom()
{
    verticalScrollBar()->setSliderPosition(verticalScrollBar()->maximum());
}

void LogView::findNext(const QString& what, bool reverse)
{
    if (what.isEmpty())
        return;
    updateLines();
    const QTextDocument::FindFlags flags = reverse ? QTextDocument::FindBackward : QTextDocument::FindFlags();
    QTextCursor match = document()->find(what, textCursor(), flags);
    if (match.isNull()) {
        QTextCursor otherEnd(document());
        otherEnd.movePosition(reverse ? QTextCursor::End : QTextCursor::Start);
        match = document()->find(what, otherEnd, flags);
    }
    if (!match.isNull())
        setTextCursor(match);
}
