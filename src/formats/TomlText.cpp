// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/TomlText.h"

#include <QRegularExpression>

bool isShallowToml(const QByteArray& text)
{
    // Each dot outside strings and comments can nest one more table. Real files have one dot for each dependency.
    constexpr int maxDots = 500;
    static const QRegularExpression textsAndComments(
        R"re("""(?:[^"\\]|\\.|"(?!""))*+"{3,5}|'''.*?'{3,5}|"(?:[^"\\\n]|\\.)*+"|'[^'\n]*'|#[^\n]*)re",
        QRegularExpression::DotMatchesEverythingOption);
    return text.count('.') <= maxDots || QString::fromLatin1(text).remove(textsAndComments).count('.') <= maxDots;
}
