// SPDX-License-Identifier: GPL-3.0-or-later
#include "meta/GradleSpecifier.h"

#include <QRegularExpression>

GradleSpecifier::GradleSpecifier(const QString& text)
{
    static const QRegularExpression pattern(
        QRegularExpression::anchoredPattern("([^:@]+):([^:@]+):([^:@]+)(?::([^:@]+))?(?:@([^:@]+))?"));
    const QRegularExpressionMatch match = pattern.match(text);
    m_valid = match.hasMatch();
    if (!m_valid) {
        m_invalidValue = text;
        return;
    }
    m_groupId = match.captured(1);
    m_artifactId = match.captured(2);
    m_version = match.captured(3);
    m_classifier = match.captured(4);
    if (match.hasCaptured(5))
        m_extension = match.captured(5);
}

QString GradleSpecifier::toString() const
{
    if (!m_valid)
        return m_invalidValue;
    QString text = m_groupId + ':' + m_artifactId + ':' + m_version;
    if (!m_classifier.isEmpty())
        text += ':' + m_classifier;
    if (m_extension)
        text += '@' + *m_extension;
    return text;
}

QString GradleSpecifier::fileName() const
{
    if (!m_valid)
        return {};
    QString name = m_artifactId + '-' + m_version;
    if (!m_classifier.isEmpty())
        name += '-' + m_classifier;
    return name + '.' + m_extension.value_or("jar");
}

QString GradleSpecifier::toPath(const QString& fileNameOverride) const
{
    if (!m_valid)
        return {};
    const QString folder = QString(m_groupId).replace('.', '/') + '/' + m_artifactId + '/' + m_version + '/';
    return folder + (fileNameOverride.isEmpty() ? fileName() : fileNameOverride);
}

bool GradleSpecifier::sameArtifact(const GradleSpecifier& other) const
{
    return m_artifactId == other.m_artifactId && m_groupId == other.m_groupId && m_classifier == other.m_classifier;
}
