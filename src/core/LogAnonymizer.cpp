// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/LogAnonymizer.h"

#include <QRegularExpression>

#include <array>

namespace {

struct MaskingRule
{
    MaskingRule(const char* pattern, const char* mask)
        : expression(pattern, QRegularExpression::CaseInsensitiveOption), replacement(mask)
    {
        expression.optimize();
    }

    QRegularExpression expression;
    QString replacement;
};

} // namespace

void anonymizeLog(QString& log)
{
    static const std::array rules = {
        MaskingRule(R"(C:\\Users\\([^\\]+)\\)", R"(C:\Users\********\)"),
        MaskingRule(R"(C:/Users/([^/]+)/)", "C:/Users/********/"),
        MaskingRule(R"((?<!\\w)/home/[^/]+/)", "/home/********/"),
        MaskingRule(R"((?<!\\w)/Users/[^/]+/)", "/Users/********/"),
        MaskingRule(R"(\(Session ID is [^\)]+\))", "(Session ID is <SESSION_TOKEN>)"),
        MaskingRule(R"(new refresh token: "[^"]+")", "new refresh token: \"<TOKEN>\""),
        MaskingRule(R"("device_code" :  "[^"]+")", "\"device_code\" :  \"<DEVICE_CODE>\""),
    };
    // An expression finds nothing at all in a text with half a character in it.
    if (!log.isValidUtf16())
        log = QString::fromUtf8(log.toUtf8());
    for (const MaskingRule& rule : rules)
        log.replace(rule.expression, rule.replacement);
}
