// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/Commandline.h"

// Walks through the text once and collects each argument in `current`, where quotes switch the
// meaning of spaces and backslashes but do not end an argument, so `a "b c"d` gives `a` and `b
// cd`.
QStringList Commandline::splitArgs(const QString& text)
{
    QStringList arguments;
    QString current;
    QChar openQuote;
    bool escaped = false;

    for (const QChar c : text) {
        if (escaped) {
            current += c;
            escaped = false;
        } else if (!openQuote.isNull()) {
            if (c == '\\')
                escaped = true;
            else if (c == openQuote)
                openQuote = QChar();
            else
                current += c;
        } else if (c == ' ') {
            if (!current.isEmpty())
                arguments += current;
            current.clear();
        } else if (c == '"' || c == '\'') {
            openQuote = c;
        } else {
            current += c;
        }
    }
    // No space follows the last argument, so it is added here, even if its quote was never closed.
    if (!current.isEmpty())
        arguments += current;
    return arguments;
}
