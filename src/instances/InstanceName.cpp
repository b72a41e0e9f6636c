// SPDX-License-Identifier: GPL-3.0-or-later
#include "instances/InstanceName.h"

#include <QRegularExpression>

namespace {

/// Matches a version that is neither part of a longer word or number, nor followed by a suffix, as in "1-beta".
QRegularExpression versionPattern(const QString& version)
{
    return QRegularExpression(R"((?<![\pL\pN]|\pN\.)[vV]?\K)" + QRegularExpression::escape(version) +
                              R"((?![\pL\pN]|\.\pN|-(?i:alpha|beta|pre|rc|snapshot)))");
}

} // namespace

bool InstanceName::containsVersion(const QString& name, const QString& version)
{
    return !version.isEmpty() && name.contains(versionPattern(version));
}

QString InstanceName::withNextVersion(const QString& name, const QString& version, const QString& next)
{
    return version.isEmpty() || next.isEmpty() ? name : QString(name).replace(versionPattern(version), next);
}
