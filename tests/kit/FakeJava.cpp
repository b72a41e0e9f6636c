// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/FakeJava.h"

#include "core/FileSystem.h"

namespace {

QByteArray shellQuoted(QByteArray text)
{
    return '\'' + text.replace("'", "'\\''") + '\'';
}

} // namespace

FakeJava::FakeJava(const QString& path, const QByteArray& output, int exitCode)
    : m_path(QFileInfo(path).absoluteFilePath())
{
    FS::write(m_path, "#!/bin/sh\n"
                      "printf '%s\\n' \"$@\" >" +
                          shellQuoted(QFile::encodeName(m_path + ".arguments")) +
                          "\n"
                          "printf %s " +
                          shellQuoted(output) +
                          "\n"
                          "exit " +
                          QByteArray::number(exitCode) + "\n");
    QFile::setPermissions(m_path, QFile::permissions(m_path) | QFile::ExeOwner | QFile::ExeUser);
}

QStringList FakeJava::arguments() const
{
    QFile file(m_path + ".arguments");
    if (!file.open(QIODevice::ReadOnly))
        return {};
    return QString::fromUtf8(file.readAll()).split('\n', Qt::SkipEmptyParts);
}
