// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

/// The version of a Java runtime, as the runtime reports it ("1.8.0_292-b10", "17.0.2") or made from numbers.
class JavaVersion
{
public:
    JavaVersion() = default;
    JavaVersion(const QString& text); // NOLINT: implicit on purpose
    /// A build number counts as a pre-release: it comes before the same version without one.
    JavaVersion(int major, int minor, int security, int build = 0, const QString& name = {});

    JavaVersion& operator=(const QString& text);

    const QString& toString() const { return m_text; }
    const QString& name() const { return m_name; }
    int major() const { return m_major; }
    int minor() const { return m_minor; }
    int security() const { return m_security; }
    const QString& prerelease() const { return m_prerelease; }
    bool isParseable() const { return m_parseable; }

    bool requiresPermGen() const { return !m_parseable || m_major < 8; }
    bool isModular() const { return m_parseable && m_major > 8; }
    bool defaultsToUtf8() const { return m_parseable && m_major > 17; }

    bool operator<(const JavaVersion& other) const;
    bool operator==(const JavaVersion& other) const;
    bool operator>(const JavaVersion& other) const { return !(*this < other) && !(*this == other); }

private:
    void parse();

    QString m_text;
    int m_major = 0;
    int m_minor = 0;
    int m_security = 0;
    QString m_name;
    bool m_parseable = false;
    QString m_prerelease;
};
