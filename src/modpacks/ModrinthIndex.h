// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QList>
#include <QMap>
#include <QString>
#include <QUrl>

/// "modrinth.index.json", which lists the files of a Modrinth pack that are not in its archive.
struct ModrinthIndex
{
    struct File
    {
        QString path;          ///< relative to the game folder; not checked yet
        QByteArray hash;       ///< SHA-512
        QList<QUrl> downloads; ///< alternative URLs of the file
        bool isOptional = false;
    };

    /// Throws an `Exception` when the file is missing or invalid.
    static ModrinthIndex load(const QString& filePath);

    QString name;
    QString versionId;
    QString gameVersion;
    QMap<QString, QString> loaderVersions; ///< by the uids of their components
    QList<File> files;                     ///< without files for servers only; optional ones come last
};
