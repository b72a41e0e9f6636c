// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QCoreApplication>

#include <optional>

/// The game mode of a world, from the number in its level data.
class GameType
{
    Q_DECLARE_TR_FUNCTIONS(GameType)

public:
    explicit GameType(std::optional<int> number = {}) : m_number(number) {}

    QString toTranslatedString() const { return fillInNumber(tr(text())); }
    QString toLogString() const { return fillInNumber(text()); }

private:
    const char* text() const;
    QString fillInNumber(const QString& text) const;

    std::optional<int> m_number;
};
