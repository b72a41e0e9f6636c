// SPDX-License-Identifier: GPL-3.0-or-later
#include "launch/MessageLevel.h"

#include <algorithm>

// Translates level names and Qt message types into levels, and takes level prefixes off log lines.
// Both `takeFrom` methods cut the name out of the line, look it up here and shorten the line in
// place. Without their prefix they leave the line as it is and return Unknown.
MessageLevel MessageLevel::fromName(const QString& name)
{
    struct Word
    {
        QLatin1StringView text;
        Enum level;
    };
    static constexpr Word words[] = {
        {QLatin1StringView("LAUNCHER"), Launcher}, {QLatin1StringView("TRACE"), Trace},
        {QLatin1StringView("DEBUG"), Debug},       {QLatin1StringView("INFO"), Info},
        {QLatin1StringView("MESSAGE"), Message},   {QLatin1StringView("WARNING"), Warning},
        {QLatin1StringView("WARN"), Warning},      {QLatin1StringView("ERROR"), Error},
        {QLatin1StringView("CRITICAL"), Error},    {QLatin1StringView("FATAL"), Fatal},
    };
    // The words in the table must be upper case to be found. The whole name has to match, so "
    // info" with its blank is Unknown.
    const QString upper = name.toUpper();
    const auto word = std::find_if(std::begin(words), std::end(words), [&](const Word& w) { return upper == w.text; });
    return word == std::end(words) ? Unknown : word->level;
}

MessageLevel MessageLevel::fromQtMsgType(const QtMsgType& type)
{
    switch (type) {
    case QtDebugMsg:
        return Debug;
    case QtInfoMsg:
        return Info;
    case QtWarningMsg:
        return Warning;
    case QtCriticalMsg:
        return Error;
    case QtFatalMsg:
        return Fatal;
    }
    return Unknown;
}

MessageLevel MessageLevel::takeFromLine(QString& line)
{
    const QLatin1StringView opening("!![");
    if (!line.startsWith(opening))
        return Unknown;
    const qsizetype closing = line.indexOf(QLatin1StringView("]!"));
    if (closing < 0)
        return Unknown;

    // "!![WARN]!text" gives Warning and leaves "text". The prefix is removed even if its name is
    // unknown.
    const MessageLevel level = fromName(line.sliced(opening.size(), closing - opening.size()));
    line.remove(0, closing + 2);
    return level;
}

MessageLevel MessageLevel::takeFromLauncherLine(QString& line)
{
    // Skips a leading time made of digits, dots and blanks. In "12.345 DEBUG: text" the name
    // starts at 7 and ends before the colon at 12.
    const auto isTime = [](QChar c) { return c.isDigit() || c.isSpace() || c == '.'; };
    const qsizetype start = std::find_if_not(line.cbegin(), line.cend(), isTime) - line.cbegin();
    const qsizetype colon = line.indexOf(':', start);
    if (colon < 0)
        return Unknown;

    const MessageLevel level = fromName(line.sliced(start, colon - start));
    // Removes the colon and the blank after it, too, which leaves "text" in that example.
    line.remove(0, colon + 2);
    return level;
}
