// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

#include <utility>

/// The name of a new instance: the name of its source, unless the player typed another.
class InstanceName
{
public:
    InstanceName() = default;
    InstanceName(QString name, QString version) : m_originalName(std::move(name)), m_version(std::move(version)) {}

    /// The displayed name, with the version.
    QString name() const
    {
        if (!m_modifiedName.isEmpty() || m_version.isEmpty())
            return modifiedName();
        const bool namesPack = (m_version + ' ').startsWith(m_originalName + ' '); // common on Modrinth
        return namesPack ? m_version : m_originalName + ' ' + m_version;
    }
    /// The name for the folder: without the version, which an update changes.
    QString modifiedName() const { return m_modifiedName.isEmpty() ? m_originalName : m_modifiedName; }

    QString originalName() const { return m_originalName; }
    QString version() const { return m_version; }

    void setName(const InstanceName& other) { *this = other; }
    void setModifiedName(const QString& name) { m_modifiedName = name; }

    /// Whether a name contains the version of a pack as a separate word: "1" is in "Pack v1 (1.20.1)", not in "1.20.1".
    static bool containsVersion(const QString& name, const QString& version);
    /// Replaces the version in a name. Returns the name unchanged when one of the versions is unknown.
    static QString withNextVersion(const QString& name, const QString& version, const QString& next);

private:
    QString m_originalName;
    QString m_version;
    QString m_modifiedName;
};
