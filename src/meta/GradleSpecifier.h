// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

#include <optional>

/// The coordinate of a Maven artifact: "group:artifact:version", with an optional ":classifier" and "@extension". An
/// invalid one has no file name and no path, and `toString` returns the original text.
class GradleSpecifier
{
public:
    GradleSpecifier() = default;
    explicit GradleSpecifier(const QString& text);

    bool isValid() const { return m_valid; }
    const QString& groupId() const { return m_groupId; }
    const QString& artifactId() const { return m_artifactId; }
    const QString& version() const { return m_version; }
    const QString& classifier() const { return m_classifier; }
    /// The default is "jar".
    const std::optional<QString>& extension() const { return m_extension; }

    void setClassifier(const QString& classifier) { m_classifier = classifier; }

    QString toString() const;
    QString fileName() const;
    /// The path in a repository.
    QString toPath(const QString& fileNameOverride = {}) const;

    /// Ignores versions and extensions.
    bool sameArtifact(const GradleSpecifier& other) const;

private:
    QString m_invalidValue;
    QString m_groupId;
    QString m_artifactId;
    QString m_version;
    QString m_classifier;
    std::optional<QString> m_extension;
    bool m_valid = false;
};
