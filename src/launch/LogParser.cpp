// SPDX-License-Identifier: GPL-3.0-or-later
#include "launch/LogParser.h"

#include <QRegularExpression>
#include <QTimeZone>

#include <algorithm>
#include <utility>

namespace {

/// Long enough for the stack traces of a crash, short enough that a line which only looks like an event
/// does not hide the log for long.
constexpr qsizetype maxEventLength = 256 * 1024;

/// Whether an event begins here; also true when the text ends within the first word.
bool isPotentialLog4JStart(QStringView text)
{
    // The comparison is turned round: the text is cut to at most 12 characters and must be a
    // prefix of `start`. So "<lo" at the end of the buffer counts as a possible event, while "<b"
    // does not.
    constexpr QLatin1StringView start("<log4j:event");
    return !text.isEmpty() && start.startsWith(text.first(std::min(text.size(), start.size())), Qt::CaseInsensitive);
}

/// Returns the position where the first event may begin, or the length of the text.
qsizetype findLog4JStart(QStringView text)
{
    // Tries each '<' in turn. In "a < b <log4j:Event" the one at 2 fails and 6 is returned.
    qsizetype position = text.indexOf('<');
    while (position >= 0 && !isPotentialLog4JStart(text.sliced(position)))
        position = text.indexOf('<', position + 1);
    return position < 0 ? text.size() : position;
}

// The name includes the prefix, as in "log4j:Event", because `parseLog4J` turns namespace
// processing off.
bool isLog4JElement(const QXmlStreamReader& reader, QLatin1StringView name)
{
    return reader.qualifiedName().compare(name, Qt::CaseInsensitive) == 0;
}

} // namespace

void LogParser::appendLine(QAnyStringView line)
{
    // Puts back the line break that the caller removed, so that messages of several lines keep
    // their breaks. An empty line added to an empty buffer leaves it empty and yields no item.
    if (!m_buffer.isEmpty())
        m_buffer += '\n';
    m_buffer += line.toString();
}

QList<LogParser::Item> LogParser::parseAvailable()
{
    QList<Item> items;
    std::optional<Item> item = parseNext();
    // An incomplete event ends the loop but stays in the buffer, so the next call sees it again
    // together with the lines added since.
    while (item && !std::holds_alternative<IncompleteEvent>(*item)) {
        items.append(*std::move(item));
        item = parseNext();
    }
    // `parseNext` returns no item both for an empty buffer and for an error; only `m_error` tells
    // them apart.
    return m_error ? QList<Item>() : items;
}

// Takes one item from the front of the buffer: the text before a possible event, or the event
// itself. An incomplete event is returned as a copy and stays in the buffer. The error is reset on
// each call, so `getError` is about the latest one.
std::optional<LogParser::Item> LogParser::parseNext()
{
    clearError();
    if (m_buffer.isEmpty())
        return {};

    const qsizetype start = findLog4JStart(m_buffer);
    const bool onlyBlanksBefore = QStringView(m_buffer).first(start).trimmed().isEmpty();
    // Text before an event goes out first, and the event waits for the next call:
    // "abc\n<log4j:Event" yields "abc\n" here. Mere blanks before an event are dropped below,
    // since `parseLog4J` expects the event at the start of the buffer.
    if (start == m_buffer.size() || !onlyBlanksBefore)
        return TextChunk{takeText(start)};
    if (start > 0)
        takeText(start);

    if (mayBeComplete()) {
        std::optional<LogEvent> event = parseLog4J();
        if (event) {
            // The offset is where the reader stopped, just behind the end tag. Whatever follows
            // remains for the next call.
            takeText(m_reader.characterOffset());
            return event;
        }
        // Only `raiseError` sets this code, for a missing logger, timestamp or message. The buffer
        // is emptied so that the same event does not fail again on the next call.
        if (m_reader.error() == QXmlStreamReader::CustomError) {
            setError();
            takeText(m_buffer.size());
            return {};
        }
        // More lines can only help if the text ended too early. Other errors make the buffer plain
        // text, and so does a reader without an error, which means another element name or too
        // deep nesting.
        if (m_reader.error() != QXmlStreamReader::PrematureEndOfDocumentError || m_buffer.size() > maxEventLength)
            return TextChunk{takeText(m_buffer.size())};
    }
    m_incompleteLength = m_buffer.size();
    return IncompleteEvent{m_buffer};
}

/// Avoids parsing a long event again for each of its lines.
bool LogParser::mayBeComplete() const
{
    // Searches only what was added since the last attempt. An end tag can't straddle that border,
    // because `appendLine` puts a line break there. A buffer above the limit is parsed in any
    // case, so that `parseNext` can give it up as text.
    return m_incompleteLength == 0 || m_buffer.size() > maxEventLength ||
           QStringView(m_buffer).sliced(m_incompleteLength).contains(u"</log4j:event", Qt::CaseInsensitive);
}

/// Reads the event at the start of the buffer. The reader's error tells why there is none.
std::optional<LogParser::LogEvent> LogParser::parseLog4J()
{
    m_reader.clear();
    // With namespace processing, an event that uses the log4j prefix without declaring it would be
    // an XML error.
    m_reader.setNamespaceProcessing(false);
    m_reader.addData(m_buffer);

    if (!m_reader.readNextStartElement() || !isLog4JElement(m_reader, QLatin1StringView("log4j:Event")))
        return {};
    std::optional<LogEvent> event = parseAttributes();
    if (!event)
        return {};

    bool hasMessage = false;
    QString stackTrace;
    // `readElementText` consumes each child up to its end tag, so this moves from sibling to
    // sibling and stops at the end of the event or at an error. Unknown children are read and
    // ignored.
    while (m_reader.readNextStartElement()) {
        const bool isMessage = isLog4JElement(m_reader, QLatin1StringView("log4j:Message"));
        const bool isStackTrace = isLog4JElement(m_reader, QLatin1StringView("log4j:Throwable"));
        const std::optional<QString> text = readElementText();
        if (!text)
            return {};
        // The stack trace is kept apart until the loop ends, as this assignment would overwrite it
        // if the throwable came before the message.
        if (isMessage)
            event->message = *text;
        else if (isStackTrace)
            stackTrace = '\n' + text->trimmed();
        hasMessage |= isMessage;
    }
    event->message += stackTrace;
    // An error that is already set must stay: replacing a premature end would turn an event that
    // still lacks lines into a failed one. An empty message element counts as present.
    if (!hasMessage && !m_reader.hasError())
        m_reader.raiseError(QStringLiteral("log4j:Event Missing required attribute: message"));
    return m_reader.hasError() ? std::nullopt : event;
}

/// Reads the text of an element and its children. Returns nullopt if they are too deeply nested for an event. Replaces
/// `QXmlStreamReader::readElementText`, whose recursion could overflow the stack.
std::optional<QString> LogParser::readElementText()
{
    constexpr int deepest = 100;
    QString text;
    // `depth` counts the open elements, including the one whose text is read. For
    // `<a>x<b>y</b></a>` it goes 1, 2, 1, 0 and the text is "xy". On a reader error the partial
    // text is returned, and `parseLog4J` then discards the event.
    for (int depth = 1; depth > 0 && m_reader.readNext() != QXmlStreamReader::Invalid;) {
        if (m_reader.isCharacters() || m_reader.isEntityReference())
            text += m_reader.text();
        else if (m_reader.isEndElement())
            --depth;
        else if (m_reader.isStartElement() && ++depth > deepest)
            return {};
    }
    return text;
}

// Must run while the reader is still at the start tag of the event. Values are trimmed, so a
// logger or timestamp of blanks counts as missing.
std::optional<LogParser::LogEvent> LogParser::parseAttributes()
{
    const QXmlStreamAttributes attributes = m_reader.attributes();
    const auto value = [&](QLatin1StringView name) { return attributes.value(name).trimmed().toString(); };

    LogEvent event;
    event.logger = value(QLatin1StringView("logger"));
    if (event.logger.isEmpty()) {
        m_reader.raiseError(QStringLiteral("log4j:Event Missing required attribute: logger"));
        return {};
    }
    const QString timestamp = value(QLatin1StringView("timestamp"));
    if (timestamp.isEmpty()) {
        m_reader.raiseError(QStringLiteral("log4j:Event Missing required attribute: timestamp"));
        return {};
    }
    event.timestamp = QDateTime::fromMSecsSinceEpoch(timestamp.toLongLong(), QTimeZone::utc());
    event.levelText = value(QLatin1StringView("level"));
    // Without the attribute the level is Info; with a name that `fromName` doesn't know it is
    // Unknown.
    event.level = attributes.hasAttribute(QLatin1StringView("level")) ? MessageLevel::fromName(event.levelText)
                                                                      : MessageLevel(MessageLevel::Info);
    event.thread = value(QLatin1StringView("thread"));
    return event;
}

void LogParser::setError()
{
    m_error = ParseError{m_reader.errorString(), m_reader.error()};
}

QString LogParser::takeText(qsizetype length)
{
    // The length is counted from the front of the buffer, so it is void once text is removed
    // there. At 0, `mayBeComplete` lets the next event be parsed at once.
    m_incompleteLength = 0;
    if (length == m_buffer.size())
        return std::exchange(m_buffer, {});
    const QString text = m_buffer.first(length);
    m_buffer.remove(0, length);
    return text;
}

// The first rule that matches wins, so a level given in brackets outranks an exception named in
// the same line.
MessageLevel LogParser::guessLevel(const QString& line, MessageLevel previous)
{
    const auto containsAny = [&](std::initializer_list<const char*> words) {
        return std::any_of(words.begin(), words.end(),
                           [&](const char* word) { return line.contains(QLatin1StringView(word)); });
    };
    if (line.contains('[')) { // avoids the slow search for words in other lines
        // Matches a time and a thread with its level: "[12:34:56] [main/WARN] text" gives "WARN".
        // Such a prefix decides alone, even if its level name is unknown.
        static const QRegularExpression prefix(
            QStringLiteral("^\\[[^\\]:]*[0-9]:[^\\]]+\\] \\[[^/]+/(?<level>[^\\]]+)\\]"));
        const QRegularExpressionMatch match = prefix.match(line);
        if (match.hasMatch())
            return MessageLevel::fromName(match.captured(QStringLiteral("level")));
        if (containsAny({"[INFO]", "[CONFIG]", "[FINE]", "[FINER]", "[FINEST]"}))
            return MessageLevel::Info;
        if (containsAny({"[SEVERE]", "[STDERR]"}))
            return MessageLevel::Error;
        if (containsAny({"[WARNING]"}))
            return MessageLevel::Warning;
        if (containsAny({"[DEBUG]"}))
            return MessageLevel::Debug;
    }
    if (containsAny({"Exception: ", "Throwable: "}) || line.startsWith(QLatin1StringView("Caused by: ")) ||
        line.startsWith(QLatin1StringView("Exception in thread")))
        return MessageLevel::Error;
    if (containsAny({"overwriting existing"}))
        return MessageLevel::Fatal;
    // Indented lines, such as the "\tat" lines of a stack trace, continue the line before and
    // share its level.
    if (line.startsWith('\t') || line.startsWith(' '))
        return previous;
    return MessageLevel::Unknown;
}
