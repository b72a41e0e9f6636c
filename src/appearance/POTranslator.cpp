// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/POTranslator.h"

#include <QCoreApplication>
#include <QDebug>
#include <QFile>
#include <QHash>

#include <algorithm>
#include <optional>
#include <utility>

// Reads a gettext file line by line into hash tables, from which the translator answers lookups.
// readPOFile feeds each line to POParser, which collects the context, id and text of one entry and
// stores them once the next entry begins or the file ends. A line that the parser cannot continue
// after discards the whole result, and isEmpty then returns true. The tables are filled in the
// constructor and only read afterwards. Keys are built in commitEntry and again in translate, so
// both must use the same form.
struct POEntry
{
    QString text;
    bool fuzzy = false;
};

/// The translations of a file, by "context|msgid", and by "context|msgid@disambiguation" where there is one.
struct POTranslatorPrivate
{
    // Also holds the entries with a disambiguation, so that a lookup with an unknown one still
    // finds a text. Of several entries with the same key, the last one stays.
    QHash<QByteArray, POEntry> entries;
    QHash<QByteArray, POEntry> disambiguatedEntries;
    // Set only by finish, so it stays false after a failed open or a parse error.
    bool loaded = false;
};

namespace {

/// Decodes and removes an escape sequence (without its backslash) at the start of `text`. Returns nothing on errors.
std::optional<char> takeEscape(QByteArrayView& text)
{
    if (text.isEmpty()) {
        qDebug() << "Unterminated escape sequence...";
        return {};
    }
    // Both strings have the same order: "n" is at position 5 in the first, and the line feed at
    // position 5 in the second.
    constexpr QByteArrayView letters = "\"\\abfnrtv";
    constexpr QByteArrayView bytes = "\"\\\a\b\f\n\r\t\v";
    const char kind = text.front();
    if (const qsizetype place = letters.indexOf(kind); place >= 0) {
        text = text.sliced(1);
        return bytes[place];
    }

    const bool isHex = kind == 'x';
    const QByteArrayView digits = isHex ? "0123456789abcdefABCDEF" : "01234567";
    // The "x" is only a marker and is dropped. An octal sequence has no marker: its first
    // character is already a digit and must stay.
    if (isHex) {
        text = text.sliced(1);
    } else if (!digits.contains(kind)) {
        qDebug() << "Invalid escape sequence character:" << kind;
        return {};
    }
    const auto end = std::find_if_not(text.begin(), text.end(), [&digits](char c) { return digits.contains(c); });
    if (end == text.end()) {
        qDebug() << (isHex ? "Something went bad while parsing a hex escape string..."
                           : "Something went bad while parsing an octal escape string...");
        return {};
    }
    // For "x41 z" the two digits 41 give the byte 65, an "A", and the text goes on with the space.
    const qsizetype length = end - text.begin();
    const char byte = char(text.first(length).toUInt(nullptr, isHex ? 16 : 8));
    text = text.sliced(length);
    return byte;
}

/// Decodes the quoted string `fragment` and appends it to `target`. Returns false and appends nothing on errors.
bool appendUnescaped(QByteArrayView fragment, QByteArray& target)
{
    // A single quote character would pass both checks below, and the length of the slice would
    // become negative.
    if (fragment.size() < 2) {
        qDebug() << "String fragment is too short";
        return false;
    }
    if (fragment.front() != '"') {
        qDebug() << "String fragment does not start with" << '"';
        return false;
    }
    if (fragment.back() != '"') {
        qDebug() << "String fragment does not end with" << '"' << ", instead, there is" << fragment.back();
        return false;
    }

    QByteArray decoded;
    QByteArrayView text = fragment.sliced(1, fragment.size() - 2);
    while (!text.isEmpty()) {
        std::optional<char> byte = text.front();
        text = text.sliced(1);
        // Other bytes, including those of UTF-8 characters, pass unchanged; commitEntry converts
        // the finished text.
        if (byte == '\\')
            byte = takeEscape(text);
        if (!byte)
            return false;
        decoded.append(*byte);
    }
    target.append(decoded);
    return true;
}

// A state machine for the lines of a file. The state names the text that was begun last, which
// tells where a continuation line belongs and which keyword may follow.
class POParser
{
public:
    /// Returns false on errors after which the file cannot be parsed any further.
    bool parseLine(const QByteArray& line);
    POTranslatorPrivate finish();

private:
    enum class State { Initial, Context, Id, String };

    bool require(bool condition, const char* complaint) const;
    bool continueText(const QByteArray& fragment);
    bool beginText(const QByteArray& fragment, QByteArray& target, State state);
    void splitOffDisambiguation();
    void commitEntry();

    POTranslatorPrivate m_result;
    State m_state = State::Initial;
    int m_lineNumber = 0;

    QByteArray m_context;
    QByteArray m_disambiguation;
    QByteArray m_id;
    QByteArray m_text;
    bool m_fuzzy = false;
    bool m_nextFuzzy = false; ///< set by a comment, which precedes its entry
};

bool POParser::parseLine(const QByteArray& line)
{
    bool canContinue = true;
    if (line.startsWith('#')) {
        // An entry can have several comment lines, so a later one must not clear the mark.
        m_nextFuzzy = m_nextFuzzy || line.contains(", fuzzy");
    } else if (line.startsWith('"')) {
        canContinue = continueText(line);
    } else if (line.startsWith("msgctxt ")) {
        // A context opens an entry, so it may come only at the start or after a finished
        // translation.
        canContinue = require(m_state == State::Initial || m_state == State::String, "Unexpected msgctxt line:");
        if (canContinue && beginText(line.sliced(8), m_context, State::Context))
            splitOffDisambiguation();
    } else if (line.startsWith("msgid ")) {
        // The context is optional, so an id may also open an entry. Two ids in a row are an error.
        canContinue = require(m_state != State::Id, "Unexpected msgid line:");
        if (canContinue)
            beginText(line.sliced(6), m_id, State::Id);
    } else if (line.startsWith("msgstr ")) {
        canContinue = require(m_state == State::Id, "Unexpected msgstr line:");
        if (canContinue)
            beginText(line.sliced(7), m_text, State::String);
    } else if (!line.isEmpty()) {
        qDebug() << "I did not understand line:" << m_lineNumber << ":" << QString::fromUtf8(line);
    }
    m_lineNumber++;
    return canContinue;
}

POTranslatorPrivate POParser::finish()
{
    // No further line follows to store the last entry.
    commitEntry();
    m_result.loaded = true;
    return std::move(m_result);
}

bool POParser::require(bool condition, const char* complaint) const
{
    if (!condition)
        qDebug() << complaint << m_lineNumber;
    return condition;
}

bool POParser::continueText(const QByteArray& fragment)
{
    if (!require(m_state != State::Initial, "Unexpected escaped string during initial state... line:"))
        return false;
    // Initial is ruled out above, so what remains after Context and Id is String.
    QByteArray& target = m_state == State::Context ? m_context : m_state == State::Id ? m_id : m_text;
    return require(appendUnescaped(fragment, target), "Badly formatted string on line:");
}

bool POParser::beginText(const QByteArray& fragment, QByteArray& target, State state)
{
    // A new keyword after a translation means that the entry is complete. It must be stored before
    // the append, because commitEntry clears the buffer that target refers to.
    if (m_state == State::String)
        commitEntry();
    if (!appendUnescaped(fragment, target))
        return false;
    // The first entry has no commitEntry before it to hand over the fuzzy mark, so it is taken
    // here.
    if (m_state == State::Initial)
        m_fuzzy = std::exchange(m_nextFuzzy, false);
    m_state = state;
    return true;
}

/// Splits off the disambiguation, Qt's hint for translators, which may follow after a "|".
void POParser::splitOffDisambiguation()
{
    // "MainWindow|button" gives the context "MainWindow" and the disambiguation "button". Without
    // a "|" the disambiguation is empty.
    const QList<QByteArray> parts = m_context.split('|');
    m_context = parts.first();
    m_disambiguation = parts.value(1);
}

void POParser::commitEntry()
{
    if (!m_id.isEmpty()) { // the id of the file header is empty
        const QByteArray key = m_context + '|' + m_id;
        // Converted only after all fragments are joined, so a UTF-8 character written as several
        // escapes or spread over lines stays whole.
        const POEntry entry{QString::fromUtf8(m_text), m_fuzzy};
        m_result.entries.insert(key, entry);
        // With the id "Open" the key is "MainWindow|Open@button", next to the plain
        // "MainWindow|Open" above.
        if (!m_disambiguation.isEmpty())
            m_result.disambiguatedEntries.insert(key + '@' + m_disambiguation, entry);
    }
    for (QByteArray* buffer : {&m_context, &m_disambiguation, &m_id, &m_text})
        buffer->clear();
    // The comment of the next entry is read before this one is stored. Two flags keep them apart,
    // and the waiting one now moves to the entry that begins.
    m_fuzzy = std::exchange(m_nextFuzzy, false);
}

POTranslatorPrivate readPOFile(const QString& path)
{
    QFile file(path);
    // Text mode turns Windows line ends into "\n". A leftover "\r" would stand after the closing
    // quote, and appendUnescaped would refuse the string.
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text)) {
        qDebug() << "Failed to open PO file:" << path << "error:" << file.errorString();
        return {};
    }
    POParser parser;
    for (const QByteArray& line : file.readAll().split('\n')) {
        if (!parser.parseLine(line))
            return {};
    }
    return parser.finish();
}

/// Returns null for an empty translation, so that the application shows the source text.
QString translationOf(const POEntry& entry, const QByteArray& key)
{
    if (entry.text.isEmpty())
        qDebug() << "Translation entry has no content:" << key;
    if (entry.fuzzy)
        qDebug() << "Translation entry is fuzzy:" << key << "->" << entry.text;
    return entry.text.isEmpty() ? QString() : entry.text;
}

} // namespace

POTranslator::POTranslator(const QString& filePath, QObject* parent)
    : QTranslator(parent), d(std::make_unique<POTranslatorPrivate>(readPOFile(filePath)))
{
}

POTranslator::~POTranslator()
{
    // The base class does this too late: another thread could still be using the deleted texts.
    if (QCoreApplication::instance())
        QCoreApplication::removeTranslator(this);
}

QString POTranslator::translate(const char* context, const char* sourceText, const char* disambiguation, int) const
{
    const QByteArray key = QByteArray(context) + '|' + sourceText;
    // The exact entry comes first; without one, the lookup goes on with the plain key.
    if (disambiguation) {
        const QByteArray exactKey = key + '@' + disambiguation;
        if (const auto entry = d->disambiguatedEntries.constFind(exactKey); entry != d->disambiguatedEntries.constEnd())
            return translationOf(*entry, exactKey);
    }
    const auto entry = d->entries.constFind(key);
    // A null string lets Qt ask the next installed translator, and finally show the source text.
    return entry == d->entries.constEnd() ? QString() : translationOf(*entry, key);
}

bool POTranslator::isEmpty() const
{
    return !d->loaded;
}
