// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "launch/MessageLevel.h"

#include <QDateTime>
#include <QList>
#include <QXmlStreamReader>

#include <optional>
#include <variant>

/// Splits the game's output into log4j XML events and plain text. An incomplete event is held back until its other
/// lines arrive. A broken event is returned as plain text, so that the rest of the log is still parsed.
class LogParser
{
public:
    struct LogEvent
    {
        QString logger;
        MessageLevel level;
        QString levelText;
        QDateTime timestamp; // in UTC
        QString thread;
        QString message; // with the stack trace of an exception below it
    };

    struct TextChunk
    {
        QString text;
    };

    /// Text that may be the beginning of an event.
    struct IncompleteEvent
    {
        QString text;
    };

    using Item = std::variant<LogEvent, TextChunk, IncompleteEvent>;

    struct ParseError
    {
        QString message;
        QXmlStreamReader::Error code;
    };

    /// Adds a line, without its line break.
    void appendLine(QAnyStringView line);

    /// Returns all complete events and texts. If an event lacks a required part, returns nothing; `getError` then has
    /// the error, and the caller should log the line as it is.
    QList<Item> parseAvailable();
    std::optional<Item> parseNext();

    /// Removes and returns the text of an incomplete event. Call this at the end of the output.
    QString takeIncompleteText() { return takeText(m_buffer.size()); }

    const std::optional<ParseError>& getError() const { return m_error; }
    void clearError() { m_error.reset(); }

    /// The level of a plain line, from what Java programs commonly print. `previous` is that of the line before.
    static MessageLevel guessLevel(const QString& line, MessageLevel previous);

private:
    bool mayBeComplete() const;
    std::optional<LogEvent> parseLog4J();
    std::optional<QString> readElementText();
    std::optional<LogEvent> parseAttributes();
    void setError();
    QString takeText(qsizetype length);

    QString m_buffer;
    /// The length of the buffer when it was last found to be an incomplete event; 0 if it was not.
    qsizetype m_incompleteLength = 0;
    QXmlStreamReader m_reader;
    std::optional<ParseError> m_error;
};
