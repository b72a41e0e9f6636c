// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QString>

#include <optional>

/// The coordinate of a Maven artifact: "group:artifact:version", then ":classifier" and "@extension" if need be.
/// A text that is none has no file name and no path, and prints as it was given.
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
    /// None means "jar".
    const std::optional<QString>& extension() const { return m_extension; }

    void setClassifier(const QString& classifier) { m_classifier = classifier; }

    QString toString() const;
    QString fileName() const;
    /// Where it lies in a repository.
    QString toPath(const QString& fileNameOverride = {}) const;

    /// Whatever their versions and extensions.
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
