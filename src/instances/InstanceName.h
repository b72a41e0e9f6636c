// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

#include <utility>

/// The name of a new instance: what its source suggests, unless the player typed another.
class InstanceName
{
public:
    InstanceName() = default;
    InstanceName(QString name, QString version) : m_originalName(std::move(name)), m_version(std::move(version)) {}

    /// What the instance is called.
    QString name() const
    {
        if (!m_modifiedName.isEmpty() || m_version.isEmpty())
            return modifiedName();
        const bool namesPack = (m_version + ' ').startsWith(m_originalName + ' '); // as many do on Modrinth
        return namesPack ? m_version : m_originalName + ' ' + m_version;
    }
    /// What its folder is named after: without the version, which an update changes.
    QString modifiedName() const { return m_modifiedName.isEmpty() ? m_originalName : m_modifiedName; }

    QString originalName() const { return m_originalName; }
    QString version() const { return m_version; }

    void setName(const InstanceName& other) { *this = other; }
    void setModifiedName(const QString& name) { m_modifiedName = name; }

    /// Whether a name holds the version of a pack as a word of its own: "1" is in "Pack v1 (1.20.1)", not in "1.20.1".
    static bool holdsVersion(const QString& name, const QString& version);
    /// The name after an update. It stays when one of the versions is unknown.
    static QString withNextVersion(const QString& name, const QString& version, const QString& next);

private:
    QString m_originalName;
    QString m_version;
    QString m_modifiedName;
};
