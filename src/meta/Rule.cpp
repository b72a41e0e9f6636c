// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/Rule.h"

#include "core/Json.h"
#include "meta/RuntimeContext.h"

Rule Rule::fromJson(const QJsonObject& object)
{
    Rule rule;
    if (object["action"] == QStringLiteral("allow"))
        rule.action = RuleAction::Allow;
    else if (object["action"] == QStringLiteral("disallow"))
        rule.action = RuleAction::Disallow;

    const QJsonObject os = object["os"].toObject();
    if (os["name"].isString())
        rule.os = RuleOs{os["name"].toString(), os["version"].toString()};
    return rule;
}

QJsonObject Rule::toJson() const
{
    QJsonObject object;
    if (action != RuleAction::Undecided)
        object["action"] = action == RuleAction::Allow ? "allow" : "disallow";
    if (os) {
        QJsonObject osObject{{"name", os->name}};
        Json::writeString(osObject, "version", os->version);
        object["os"] = osObject;
    }
    return object;
}

RuleAction Rule::apply(const RuntimeContext& context) const
{
    return !os || context.matchesPlatform(os->name) ? action : RuleAction::Undecided;
}
