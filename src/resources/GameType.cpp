// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/GameType.h"

// Turns an optional game mode number into a name: `text()` picks the literal and `fillInNumber()`
// inserts the number where the text asks for it.
const char* GameType::text() const
{
    static constexpr const char* names[] = {
        QT_TR_NOOP("Survival"),
        QT_TR_NOOP("Creative"),
        QT_TR_NOOP("Adventure"),
        QT_TR_NOOP("Spectator"),
    };
    if (!m_number)
        return QT_TR_NOOP("Undefined");
    // The cast makes -1 a huge value, so negative numbers count as unknown too.
    return size_t(*m_number) < std::size(names) ? names[*m_number] : QT_TR_NOOP("Unknown (%1)");
}

QString GameType::fillInNumber(const QString& text) const
{
    // "Undefined" has no placeholder, which keeps an empty `m_number` from being dereferenced.
    return text.contains("%1") ? text.arg(*m_number) : text;
}
