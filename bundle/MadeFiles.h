// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QDir>
#include <QDomDocument>

// Shared by the programs that draw pictures during the build.

struct Error
{
    QString text;
};

inline QByteArray readFile(const QString& path)
{
    QFile file(path);
    if (!file.open(QFile::ReadOnly))
        throw Error{path + ": " + file.errorString()};
    return file.readAll();
}

inline void writeFile(const QString& path, const QByteArray& content)
{
    QDir().mkpath(QFileInfo(path).path());
    QFile file(path);
    if (!file.open(QFile::WriteOnly) || file.write(content) != content.size())
        throw Error{path + ": " + file.errorString()};
}

inline QDomDocument readSvg(const QString& path)
{
    QDomDocument result;
    if (!result.setContent(readFile(path)))
        throw Error{path + ": invalid XML"};
    return result;
}

/// Generated files in a folder, with a list of them (.qrc) for the resource compiler.
class MadeFiles
{
public:
    /// `prefix` is the path of the folder among the resources.
    MadeFiles(const QString& parent, const QString& name, const QString& prefix)
        : m_parent(parent), m_name(name), m_prefix(prefix)
    {
    }

    void add(const QString& path, const QByteArray& content)
    {
        writeFile(m_parent + '/' + m_name + '/' + path, content);
        m_list += QString("<file alias=\"%2\">%1/%2</file>\n").arg(m_name, path).toUtf8();
    }

    void finish()
    {
        writeFile(m_parent + '/' + m_name + ".qrc",
                  "<RCC><qresource prefix=\"" + m_prefix.toUtf8() + "\">\n" + m_list + "</qresource></RCC>\n");
    }

private:
    QString m_parent;
    QString m_name;
    QString m_prefix;
    QByteArray m_list;
};
