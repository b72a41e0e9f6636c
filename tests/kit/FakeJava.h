// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

/// A shell script that poses as `java`: prints a text, notes its arguments, and exits.
class FakeJava
{
public:
    /// Writes the script to `path` and makes the folders above it.
    explicit FakeJava(const QString& path, const QByteArray& output = {}, int exitCode = 0);

    QString path() const { return m_path; }
    /// Arguments of the last run; empty when there was none.
    QStringList arguments() const;

private:
    QString m_path;
};
