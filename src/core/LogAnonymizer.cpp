// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/LogAnonymizer.h"

#include <QRegularExpression>

#include <array>

namespace {

struct MaskingRule
{
    MaskingRule(const QString& pattern, const QString& mask)
        : expression(pattern, QRegularExpression::CaseInsensitiveOption), replacement(mask)
    {
        expression.optimize();
    }

    QRegularExpression expression;
    QString replacement;
};

/// Masks user names, which may contain blanks. A word after a blank belongs to the name only if the path continues.
MaskingRule userNameMaskingRule(const QString& folder, const QString& condition = {})
{
    const QString word = R"([^\s/\\,;:"<>|)\]]++)";
    return {condition + QRegularExpression::escape(folder) + word + "(?:(?: " + word + R"()++(?=[/\\]))?)",
            folder + "********"};
}

} // namespace

void anonymizeLog(QString& log)
{
    static const std::array rules = {
        userNameMaskingRule(R"(C:\Users\)"),
        userNameMaskingRule("C:/Users/"),
        userNameMaskingRule("/home/"),
        userNameMaskingRule("/Users/"),
        userNameMaskingRule("/run/media/"),
        userNameMaskingRule("/media/", R"((?<![\w\pL.*)-]))"), // not inside a longer path, even a masked one, or a link
        MaskingRule("(?m)^USERNAME=.+", "USERNAME=********"), // in the log of a crash of Java itself, like the next one
        userNameMaskingRule("/hsperfdata_"),
        MaskingRule(R"(\(Session ID is [^\)]+\))", "(Session ID is <SESSION_TOKEN>)"),
        MaskingRule(R"(new refresh token: "[^"]+")", "new refresh token: \"<TOKEN>\""),
        MaskingRule(R"(sessionId=[^\s&"'<>)\]]++)", "sessionId=<SESSION_TOKEN>"),
        // JSON in Base64, such as tokens. Words like "KeyJump" also contain "eyJ", but no key such as "alg" after that.
        MaskingRule(R"((?-i)(?:(?<![A-Za-z])eyJ|eyJ\w{4}iOi)[\w.+/=-]{5,}+)", "<TOKEN>"),
        MaskingRule(R"("device_code" :  "[^"]+")", "\"device_code\" :  \"<DEVICE_CODE>\""),
    };
    // QRegularExpression matches nothing in a string with an unpaired surrogate.
    if (!log.isValidUtf16())
        log = QString::fromUtf8(log.toUtf8());
    for (const MaskingRule& rule : rules)
        log.replace(rule.expression, rule.replacement);
}
