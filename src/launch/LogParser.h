// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "launch/MessageLevel.h"

#include <QDateTime>
#include <QList>
#include <QXmlStreamReader>

#include <optional>
#include <variant>

/// Takes the game's output line by line, and hands out the log4j XML events and the plain text in it.
/// An event that has begun is held back until the lines that complete it arrive. What can no longer
/// become an event comes out as plain text, so that one broken event does not swallow the rest of the log.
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
        QString message;
    };

    struct TextChunk
    {
        QString text;
    };

    /// The text may begin an event that has not ended yet.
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

    /// Adds a line, given without its line break.
    void appendLine(QAnyStringView line);

    /// Every event and text that is complete by now. Empty when an event lacks something that it must have:
    /// then `getError` tells what, and the caller shows the line as it came.
    QList<Item> parseAvailable();
    std::optional<Item> parseNext();

    /// The text of an event whose end is missing, for when the output is over.
    QString takeHeldText() { return takeText(m_buffer.size()); }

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
    /// How much of the buffer is known to be an event without its end.
    qsizetype m_heldLength = 0;
    QXmlStreamReader m_reader;
    std::optional<ParseError> m_error;
};
