// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/LogAnonymizer.h"

#include <QRegularExpression>

#include <array>

namespace {

struct MaskingRule
{
    MaskingRule(const char* pattern, const char* mask)
        : expression(pattern, QRegularExpression::CaseInsensitiveOption | QRegularExpression::MultilineOption)
        , replacement(mask)
    {
        expression.optimize();
    }

    QRegularExpression expression;
    QString replacement;
};

} // namespace

void anonymizeLog(QString& log)
{
    // A name can also end with its line; going on to the next slash would swallow the lines between.
    static const std::array rules = {
        MaskingRule(R"(C:\\Users\\[^\\\n]+(\\|$))", R"(C:\Users\********\)"),
        MaskingRule(R"(C:/Users/[^/\n]+(/|$))", "C:/Users/********/"),
        MaskingRule(R"((?<!\\w)/home/[^/\n]+(/|$))", "/home/********/"),
        MaskingRule(R"((?<!\\w)/Users/[^/\n]+(/|$))", "/Users/********/"),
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
