// SPDX-License-Identifier: GPL-3.0-or-later
#include "launch/LogModel.h"

#include <QMetaMethod>

#include <algorithm>

// Holds the lines of a log in a ring and presents them as the rows of a list. Row 0 lies at
// `m_firstLine` in `m_content`, and later rows follow modulo `m_maxLines`. `append` either
// replaces the oldest line when the ring is full or, if set to stop, writes a message into the
// last free row.
LogModel::LogModel(QObject* parent) : QAbstractListModel(parent) {}

int LogModel::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : m_numLines;
}

QVariant LogModel::data(const QModelIndex& index, int role) const
{
    if (index.row() < 0 || index.row() >= m_numLines)
        return {};

    const LogLine& line = lineAt(index.row());
    switch (role) {
    case Qt::DisplayRole:
    case Qt::EditRole:
        return line.line;
    case Qt::UserRole:
        return static_cast<int>(MessageLevel::Enum(line.level));
    default:
        return {};
    }
}

void LogModel::append(MessageLevel level, QString line)
{
    if (m_suspended || isOverFlow())
        return;

    if (m_numLines == m_maxLines) {
        removeOldest();
    } else if (m_stopOnOverflow && m_numLines == m_maxLines - 1) {
        level = MessageLevel::Fatal;
        line = m_overflowMessage;
    }

    beginInsertRows({}, m_numLines, m_numLines);
    // In a full ring of 3 that starts at 0, `removeOldest` leaves start 1 and 2 lines; (1 + 2) % 3
    // = 0 reuses the freed place.
    const int place = (m_firstLine + m_numLines) % m_maxLines;
    if (place == m_content.size())
        m_content.append({level, std::move(line)});
    else
        m_content[place] = {level, std::move(line)};
    m_numLines++;
    endInsertRows();
}

void LogModel::removeOldest()
{
    beginRemoveRows({}, 0, 0);
    m_firstLine = (m_firstLine + 1) % m_maxLines;
    m_numLines--;
    endRemoveRows();
}

void LogModel::clear()
{
    beginResetModel();
    m_content = {}; // also frees the memory
    m_firstLine = 0;
    m_numLines = 0;
    endResetModel();
}

QString LogModel::toPlainText() const
{
    QString text;
    text.reserve(qsizetype(m_numLines) * 80);
    // The last line gets its newline too, which `EndedLogs` needs to split the text.
    for (int row = 0; row < m_numLines; row++)
        text.append(lineAt(row).line).append('\n');
    return text;
}

bool LogModel::isShown() const
{
    // Any connection to this signal counts as a window, and keeps `EndedLogs` from saving the log.
    return isSignalConnected(QMetaMethod::fromSignal(&LogModel::rowsInserted));
}

void LogModel::clearAndSetSavedFile(const QString& file)
{
    clear();
    m_savedFile = file;
}

MessageLevel LogModel::previousLevel() const
{
    return m_numLines == 0 ? MessageLevel() : lineAt(m_numLines - 1).level;
}

void LogModel::setMaxLines(int maxLines)
{
    // At least 1, as places are computed modulo this number.
    maxLines = std::max(maxLines, 1);
    if (maxLines == m_maxLines)
        return;

    const int surplus = std::max(m_numLines - maxLines, 0);
    if (surplus > 0)
        beginRemoveRows({}, 0, surplus - 1);

    // Puts row 0 at place 0 before the modulus changes. From `D B C` with start 1 comes `B C D`,
    // and a new limit of 2 then drops `B`.
    std::rotate(m_content.begin(), m_content.begin() + m_firstLine, m_content.end());
    m_content.remove(0, surplus);
    m_firstLine = 0;
    m_numLines -= surplus;
    m_maxLines = maxLines;

    if (surplus > 0)
        endRemoveRows();
}
