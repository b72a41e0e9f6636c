// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/CssMetadata.h"

#include <QRegularExpression>

QDCSS::QDCSS(const QString& text)
{
    static const QRegularExpression blocks(R"re([#.]?(@?\w+?)\s*\{(.*?)\})re",
                                           QRegularExpression::DotMatchesEverythingOption);
    static const QRegularExpression pairs(R"re((\S+?)\s*:\s*(?:\"(.*?)(?<!\\)\"|'(.*?)(?<!\\)'|(\S+?))\s*(?:;|$))re");

    // Real files are far shorter. Matching can take the square of the length, minutes for a large hostile file.
    constexpr int maxTextLength = 32'768;

    for (auto block = blocks.globalMatch(text.left(maxTextLength)); block.hasNext();) {
        const QRegularExpressionMatch rule = block.next();
        for (auto pair = pairs.globalMatch(rule.captured(2)); pair.hasNext();) {
            const QRegularExpressionMatch property = pair.next();
            // The value is in one of three groups. An empty value in quotes counts, too.
            const int value = property.hasCaptured(2) ? 2 : property.hasCaptured(3) ? 3 : 4;
            m_values.insert(rule.captured(1) + '.' + property.captured(1), property.captured(value));
        }
    }
}

std::optional<QString> QDCSS::get(const QString& key) const
{
    const auto value = m_values.find(key);
    return value == m_values.end() ? std::nullopt : std::optional(*value);
}
