// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QRegularExpression>
#include <QString>
#include <QStringList>

#include <functional>

/// Returns whether a string matches, such as a relative path or a value of a model's row. Null means no filter.
using Filter = std::function<bool(const QString&)>;

namespace Filters {

inline Filter equals(const QString& text)
{
    return [text](const QString& value) { return value == text; };
}

inline Filter equalsOrEmpty(const QString& text)
{
    return [text](const QString& value) { return value.isEmpty() || value == text; };
}

/// An empty list matches everything.
inline Filter equalsAny(const QStringList& texts)
{
    return [texts](const QString& value) { return texts.isEmpty() || texts.contains(value); };
}

inline Filter startsWith(const QString& text)
{
    return [text](const QString& value) { return value.startsWith(text); };
}

inline Filter contains(const QString& text)
{
    return [text](const QString& value) { return value.contains(text); };
}

/// Matches anywhere in the text.
inline Filter regexp(const QRegularExpression& expression)
{
    return [expression](const QString& value) { return expression.match(value).hasMatch(); };
}

} // namespace Filters
