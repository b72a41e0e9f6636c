// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "launch/MessageLevel.h"

#include <QAbstractListModel>
#include <QList>

/// The lines of one log, oldest first. A full model drops the oldest line for each new one, or stops with a last
/// message. `Qt::UserRole` returns the level of a row as a number. A full model emits two row signals for each line, so
/// views should combine their repaints.
class LogModel : public QAbstractListModel
{
    Q_OBJECT

public:
    explicit LogModel(QObject* parent = nullptr);

    int rowCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;

    void append(MessageLevel level, QString line);
    void clear();
    QString toPlainText() const;
    MessageLevel previousLevel() const;

    /// The folder of the game that has ended, for `EndedLogs`.
    QString gameFolder() const { return m_gameFolder; }
    void setGameFolder(const QString& folder) { m_gameFolder = folder; }
    /// Whether a view follows the log.
    bool isShown() const;
    /// Clears the log after it was saved to a file, whose path is relative to the game's folder.
    void clearAndSetSavedFile(const QString& file);
    QString savedFile() const { return m_savedFile; }
    /// Log pages don't show larger files.
    static constexpr qint64 maxFileSize = 12 * 1024 * 1024;

    /// While suspended, new lines are discarded.
    void suspend(bool suspend) { m_suspended = suspend; }
    bool suspended() const { return m_suspended; }

    /// Sets the limit, at least 1. The newest lines are kept.
    void setMaxLines(int maxLines);
    int getMaxLines() const { return m_maxLines; }
    void setStopOnOverflow(bool stop) { m_stopOnOverflow = stop; }
    void setOverflowMessage(const QString& message) { m_overflowMessage = message; }
    /// Whether the model is full and takes no more lines.
    bool isOverFlow() const { return m_stopOnOverflow && m_numLines == m_maxLines; }

    /// Settings for the views that show the model.
    void setLineWrap(bool wrap) { m_lineWrap = wrap; }
    bool wrapLines() const { return m_lineWrap; }
    void setColorLines(bool color) { m_colorLines = color; }
    bool colorLines() const { return m_colorLines; }

private:
    struct LogLine
    {
        MessageLevel level;
        QString line;
    };

    const LogLine& lineAt(int row) const { return m_content[(m_firstLine + row) % m_maxLines]; }
    void removeOldest();

    /// A ring buffer that grows until it holds `m_maxLines`.
    QList<LogLine> m_content;
    int m_maxLines = 1000;
    int m_firstLine = 0;
    int m_numLines = 0;
    bool m_stopOnOverflow = false;
    QString m_overflowMessage = QStringLiteral("OVERFLOW");
    QString m_gameFolder;
    QString m_savedFile;
    bool m_suspended = false;
    bool m_lineWrap = true;
    bool m_colorLines = true;
};
