// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/IniText.h"

#include "core/FileSystem.h"

#include <QDataStream>
#include <QStringDecoder>
#include <QStringList>

#include <algorithm>
#include <charconv>

namespace {

struct IniLine
{
    QByteArrayView text;
    qsizetype equals = -1;
};

bool isIniBreak(char c)
{
    return c == '\n' || c == '\r';
}

bool isIniBlank(char c)
{
    return c == ' ' || c == '\t';
}

template <class Condition>
void skipWhile(QByteArrayView& text, Condition condition)
{
    text = text.sliced(std::find_if_not(text.begin(), text.end(), condition) - text.begin());
}

/// Removes a line break at the start of the text. Two different characters, such as "\r\n", are one line break.
void skipIniBreak(QByteArrayView& text)
{
    const bool isPair = text.size() > 1 && isIniBreak(text[1]) && text[1] != text[0];
    text = text.sliced(isPair ? 2 : 1);
}

/// Removes the next line with content from the text and returns it. Quoted text, and a line that ends with a backslash,
/// continue on the line below. Returns an empty line at the end.
IniLine takeIniLine(QByteArrayView& text)
{
    const auto isSpace = [](char c) { return isIniBlank(c) || isIniBreak(c); };
    skipWhile(text, isSpace);
    while (text.startsWith(';')) {
        skipWhile(text, [](char c) { return !isIniBreak(c); });
        skipWhile(text, isSpace);
    }

    IniLine line;
    bool isQuoted = false;
    QByteArrayView rest = text;
    const auto isPlain = [&](char c) {
        return c != '"' && c != '\\' && (isQuoted || (c != ';' && !isIniBreak(c) && (c != '=' || line.equals >= 0)));
    };
    for (skipWhile(rest, isPlain); !rest.isEmpty(); skipWhile(rest, isPlain)) {
        const char special = rest.front();
        if (special == '"')
            isQuoted = !isQuoted;
        else if (special == '=')
            line.equals = text.size() - rest.size();
        else if (special != '\\')
            break;
        rest = rest.sliced(1);
        if (special == '\\' && !rest.isEmpty()) {
            if (isIniBreak(rest.front()))
                skipIniBreak(rest);
            else
                rest = rest.sliced(1);
        }
    }
    line.text = text.chopped(rest.size());
    text = rest;
    return line;
}

/// Decodes the name of a section or key: a backslash means "/", and "%20" or "%U20AC" a character.
QString decodedIniName(QByteArrayView text)
{
    QString escaped = QString::fromUtf8(text.trimmed());
    if (!escaped.contains('%'))
        return escaped.replace('\\', '/');
    QString name;
    for (qsizetype i = 0; i < escaped.size(); ++i) {
        const QStringView rest = QStringView(escaped).sliced(i);
        const qsizetype start = rest.startsWith(u"%U") ? 2 : 1;
        const qsizetype end = start == 2 ? 6 : 3;
        bool isNumber = false;
        if (rest.front() == '%' && rest.size() >= end) {
            const ushort code = rest.sliced(start, end - start).toUShort(&isNumber, 16);
            if (isNumber)
                name += QChar(code);
        }
        if (isNumber)
            i += end - 1;
        else
            name += rest.front() == '\\' ? QChar('/') : rest.front();
    }
    return name;
}

/// Removes and decodes an escape sequence, without its backslash. Returns an empty string if it is unknown.
QString takeIniEscape(QByteArrayView& text)
{
    constexpr QByteArrayView letters = "abfnrtv\"?'\\";
    constexpr QByteArrayView characters = "\a\b\f\n\r\t\v\"?'\\";
    if (text.isEmpty())
        return {};
    const char c = text.front();
    if (isIniBreak(c)) {
        skipIniBreak(text);
        return {};
    }
    const bool isOctal = c >= '0' && c <= '7';
    if (!isOctal)
        text = text.sliced(1);
    if (const qsizetype letter = letters.indexOf(c); letter >= 0)
        return QChar(characters[letter]);
    if (!isOctal && c != 'x')
        return {};
    quint64 code = 0;
    const char* const end = std::from_chars(text.begin(), text.end(), code, isOctal ? 8 : 16).ptr;
    const bool hasDigits = end != text.begin();
    text = text.sliced(end - text.begin());
    return hasDigits ? QString(QChar(ushort(code))) : QString();
}

/// Decodes a value and splits it at its commas. Returns an empty list when there are more strings than any settings
/// have, as each takes many times its size in memory.
QStringList splitIniValue(QByteArrayView value)
{
    constexpr qsizetype maxTexts = 10'000;
    QStringList texts(1);
    QStringDecoder decode(QStringDecoder::Utf8);
    bool isQuoted = false;
    bool hasQuotes = false;
    qsizetype fixedLength = 0; // unquoted blanks after this length are removed
    const auto endText = [&] {
        QString& text = texts.last();
        while (!hasQuotes && text.size() > fixedLength && (text.back() == ' ' || text.back() == '\t'))
            text.chop(1);
        hasQuotes = false;
        fixedLength = 0;
    };
    const auto isPlain = [&isQuoted](char c) { return c != '\\' && c != '"' && (c != ',' || isQuoted); };

    skipWhile(value, isIniBlank);
    while (!value.isEmpty()) {
        const QByteArrayView from = value;
        skipWhile(value, isPlain);
        texts.last() += decode(from.chopped(value.size()));
        if (value.isEmpty())
            break;
        const char special = value.front();
        value = value.sliced(1);
        if (special == '\\') {
            texts.last() += takeIniEscape(value);
            fixedLength = texts.last().size();
            continue;
        }
        if (special == '"') {
            isQuoted = !isQuoted;
            hasQuotes = true;
        } else {
            endText();
            if (texts.size() == maxTexts)
                return {};
            texts.append(QString());
        }
        if (!isQuoted)
            skipWhile(value, isIniBlank);
    }
    endText();
    return texts;
}

/// Reads a serialised map of strings: files before version 1.3 store the environment variables like this.
QVariant readMapOfTexts(const QByteArray& bytes)
{
    constexpr quint32 mapType = 8;
    constexpr quint32 textType = 10;
    QDataStream stream(bytes);
    stream.setVersion(QDataStream::Qt_4_0);
    quint32 type = 0;
    quint32 count = 0;
    stream >> type >> count;
    if (type != mapType)
        return {};
    QVariantMap map;
    for (; count > 0; --count) {
        QString key;
        QString text;
        stream >> key >> type;
        if (type != textType || stream.status() != QDataStream::Ok)
            return {};
        stream >> text;
        map.insert(key, text);
    }
    return stream.status() == QDataStream::Ok ? map : QVariant();
}

/// Values that are not strings begin with "@" and their type.
QVariant iniValue(const QString& text)
{
    if (!text.startsWith('@'))
        return text;
    if (text.startsWith("@@"))
        return text.sliced(1);
    const qsizetype bracket = text.indexOf('(');
    if (bracket < 0 || !text.endsWith(')'))
        return text;
    const QString type = text.first(bracket);
    const QStringView content = QStringView(text).sliced(bracket + 1).chopped(1);
    if (type == "@ByteArray")
        return content.toLatin1();
    if (type == "@String")
        return content.toString();
    if (type == "@Variant")
        return readMapOfTexts(content.toLatin1());
    const bool isOther = QStringList{"@DateTime", "@Invalid", "@Point", "@Rect", "@Size"}.contains(type);
    return isOther ? QVariant() : text;
}

QVariant iniValue(QByteArrayView value)
{
    QStringList texts = splitIniValue(value);
    if (texts.isEmpty())
        return {};
    if (texts.size() == 1)
        return iniValue(texts.first());
    for (QString& text : texts) {
        const QVariant element = iniValue(text);
        if (element.typeId() != QMetaType::QString)
            return {};
        text = element.toString();
    }
    return texts;
}

} // namespace

std::optional<QMap<QString, QVariant>> readIniText(QByteArrayView text)
{
    if (text.startsWith("\xef\xbb\xbf"))
        text = text.sliced(3);
    // Limits the length of all keys plus the number of strings in lists, as a small text could fill the memory: each
    // key includes the name of its section, and an empty string takes as much memory as a long key.
    constexpr qsizetype maxLength = 1024 * 1024;
    qsizetype length = 0;
    // "B\\C" in "A" and "C" in "A\\B" are the same key, for which the last section in this order counts.
    QMap<QString, QMap<QString, QVariant>> sections;
    QString section;
    for (IniLine line = takeIniLine(text); !line.text.isEmpty(); line = takeIniLine(text)) {
        if (line.text.startsWith('[')) {
            const qsizetype end = line.text.indexOf(']');
            if (end < 0)
                return {};
            const QByteArrayView name = line.text.first(end).sliced(1).trimmed();
            const bool isGeneral = name.compare("general", Qt::CaseInsensitive) == 0;
            const bool isEscaped = name.compare("%general", Qt::CaseInsensitive) == 0;
            section = isGeneral ? QString() : decodedIniName(isEscaped ? name.sliced(1) : name) + '/';
        } else if (line.equals >= 0) {
            const QString key = section + decodedIniName(line.text.first(line.equals));
            length += key.size();
            if (length > maxLength)
                return {};
            const bool hasEmptyPart = key.isEmpty() || key.startsWith('/') || key.endsWith('/') || key.contains("//");
            const QVariant value = hasEmptyPart ? QVariant() : iniValue(line.text.sliced(line.equals + 1));
            length += value.toStringList().size();
            if (value.isValid())
                sections[section].insert(key, value);
        }
    }
    QMap<QString, QVariant> values;
    for (auto& part : sections)
        values.insert(std::move(part));
    return values;
}

std::optional<QMap<QString, QVariant>> readIniFile(const QString& path)
{
    try {
        return readIniText(FS::read(path));
    } catch (const FS::FileSystemException& error) {
        qWarning() << error.what();
        return {};
    }
}
