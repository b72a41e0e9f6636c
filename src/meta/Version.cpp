// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/Version.h"

#include "core/Version.h"
#include "meta/JsonFormat.h"
#include "meta/VersionFile.h"

#include <QTimeZone>

#include <algorithm>

namespace Meta {

namespace {

/// Ignores the exact versions: a set that differs only in these is not replaced.
bool haveSamePackages(const RequireSet& a, const RequireSet& b)
{
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](const Require& one, const Require& other) { return one.uid == other.uid; });
}

} // namespace

Version::Version(const QString& uid, const QString& version) : m_uid(uid), m_version(version) {}

Version::~Version() = default;

QString Version::name() const
{
    return m_data ? m_data->name : m_uid;
}

QString Version::localFilename() const
{
    // "index.json" is the file name of the list of versions.
    return m_version.compare("index", Qt::CaseInsensitive) == 0 ? QString() : m_uid + '/' + m_version + ".json";
}

void Version::parse(const QJsonObject& document)
{
    parseVersion(document, this);
}

QDateTime Version::time() const
{
    return QDateTime::fromSecsSinceEpoch(m_time, QTimeZone::utc());
}

::Version Version::toComparableVersion() const
{
    return ::Version(m_version);
}

void Version::setType(const QString& type)
{
    m_type = type;
    emit typeChanged();
}

void Version::setTime(qint64 seconds)
{
    m_time = seconds;
    emit timeChanged();
}

void Version::setRequires(const RequireSet& requirements, const RequireSet& conflicts)
{
    m_requirements = requirements;
    m_conflicts = conflicts;
    emit requiresChanged();
}

void Version::mergeFromList(const Version& other)
{
    if (other.m_providesRecommendations)
        m_recommended = other.m_recommended;
    if (m_type != other.m_type)
        setType(other.m_type);
    if (m_time != other.m_time)
        setTime(other.m_time);
    if (!haveSamePackages(m_requirements, other.m_requirements))
        m_requirements = other.m_requirements;
    if (!haveSamePackages(m_conflicts, other.m_conflicts))
        m_conflicts = other.m_conflicts;
    m_volatile = other.m_volatile;
    if (!other.expectedSha256().isEmpty())
        setSha256(other.expectedSha256());
}

void Version::merge(const Version& other)
{
    mergeFromList(other);
    if (other.m_data)
        m_data = other.m_data;
}

} // namespace Meta
