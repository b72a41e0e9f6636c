// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMetaType>
#include <QString>

/// How important a log line is, and for raw output of a child process, which stream it came from.
class MessageLevel
{
public:
    enum class Enum { Unknown, StdOut, StdErr, Launcher, Trace, Debug, Info, Message, Warning, Error, Fatal };
    using enum Enum;

    constexpr MessageLevel(Enum value = Unknown) : m_value(value) {}
    constexpr operator Enum() const { return m_value; }

    /// The level of a word such as "WARN", in any case; `Unknown` for every other word.
    static MessageLevel fromName(const QString& name);
    static MessageLevel fromQtMsgType(const QtMsgType& type);

    /// Removes a prefix such as "!![WARN]!" from the line, and returns its level.
    static MessageLevel takeFromLine(QString& line);

    /// Removes the time and level from a line of the launcher's own log file, and returns the level.
    static MessageLevel takeFromLauncherLine(QString& line);

private:
    Enum m_value;
};

Q_DECLARE_METATYPE(MessageLevel)
