// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonObject>
#include <QString>

#include <optional>

struct RuntimeContext;

enum class RuleAction { Allow, Disallow, Undecided };

struct RuleOs
{
    QString name;
    QString version; ///< only kept for saving, and not evaluated
};

/// Allows or disallows a library, on one platform or on all.
struct Rule
{
    RuleAction action = RuleAction::Undecided;
    std::optional<RuleOs> os;

    static Rule fromJson(const QJsonObject& object);
    QJsonObject toJson() const;

    RuleAction apply(const RuntimeContext& context) const;
};
