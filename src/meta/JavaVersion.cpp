// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/JavaVersion.h"

#include "core/StringUtils.h"

#include <QRegularExpression>
#include <QStringList>

#include <tuple>

JavaVersion::JavaVersion(const QString& text) : m_text(text)
{
    parse();
}

JavaVersion::JavaVersion(int major, int minor, int security, int build, const QString& name)
    : m_major(major), m_minor(minor), m_security(security), m_name(name), m_parseable(true)
{
    QStringList parts;
    if (build != 0) {
        m_prerelease = QString::number(build);
        parts += m_prerelease;
    }
    for (const int number : {security, minor}) {
        if (number != 0 || !parts.isEmpty())
            parts.prepend(QString::number(number));
    }
    parts.prepend(QString::number(major));
    m_text = parts.join('.');
}

JavaVersion& JavaVersion::operator=(const QString& text)
{
    m_text = text;
    parse();
    return *this;
}

void JavaVersion::parse()
{
    // Up to Java 8, versions began with "1.". Text around the version is ignored.
    static const QRegularExpression legacy("1[.](?<major>[0-9]+)([.](?<minor>[0-9]+))?(_(?<security>[0-9]+)?)?"
                                           "(-(?<prerelease>[a-zA-Z0-9]+))?");
    static const QRegularExpression modern("(?<major>[0-9]+)([.](?<minor>[0-9]+))?([.](?<security>[0-9]+))?"
                                           "(-(?<prerelease>[a-zA-Z0-9]+))?");

    const auto match = (m_text.startsWith("1.") ? legacy : modern).match(m_text);
    m_parseable = match.hasMatch();
    m_major = match.captured("major").toInt();
    m_minor = match.captured("minor").toInt();
    m_security = match.captured("security").toInt();
    m_prerelease = match.captured("prerelease");
}

bool JavaVersion::operator<(const JavaVersion& other) const
{
    if (!m_parseable || !other.m_parseable)
        return StringUtils::naturalCompare(m_text, other.m_text, Qt::CaseSensitive) < 0;

    const std::tuple numbers(m_major, m_minor, m_security);
    const std::tuple others(other.m_major, other.m_minor, other.m_security);
    if (numbers != others)
        return numbers < others;
    if (m_prerelease.isEmpty() || other.m_prerelease.isEmpty())
        return !m_prerelease.isEmpty() && other.m_prerelease.isEmpty();
    return StringUtils::naturalCompare(m_prerelease, other.m_prerelease, Qt::CaseSensitive) < 0;
}

bool JavaVersion::operator==(const JavaVersion& other) const
{
    if (!m_parseable || !other.m_parseable)
        return m_text == other.m_text;
    return m_major == other.m_major && m_minor == other.m_minor && m_security == other.m_security &&
           m_prerelease == other.m_prerelease;
}
