// SPDX-License-Identifier: GPL-3.0-or-later
#include "java/JavaInstall.h"

#include "core/StringUtils.h"

// Orders Java runtimes by architecture, then version, then path. The overloads for `BaseVersion`
// cast to `JavaInstall` first and leave other types to the order of the base class, so a mixed
// comparison does not fail.
bool JavaInstall::operator<(const BaseVersion& other) const
{
    const auto* install = dynamic_cast<const JavaInstall*>(&other);
    return install ? *this < *install : BaseVersion::operator<(other);
}

bool JavaInstall::operator>(const BaseVersion& other) const
{
    const auto* install = dynamic_cast<const JavaInstall*>(&other);
    return install ? *this > *install : BaseVersion::operator>(other);
}

bool JavaInstall::operator<(const JavaInstall& other) const
{
    // Natural order compares digits as numbers, so "jdk-9" comes before "jdk-10".
    const int byArchitecture = StringUtils::naturalCompare(arch, other.arch, Qt::CaseInsensitive);
    if (byArchitecture != 0)
        return byArchitecture < 0;
    // Versions where neither is less than the other count as equal here, and the path decides.
    if (id < other.id || id > other.id)
        return id < other.id;
    return StringUtils::naturalCompare(path, other.path, Qt::CaseInsensitive) < 0;
}

bool JavaInstall::operator==(const JavaInstall& other) const
{
    return arch == other.arch && id == other.id && path == other.path;
}

bool JavaInstall::operator>(const JavaInstall& other) const
{
    return !(*this < other) && !(*this == other);
}
