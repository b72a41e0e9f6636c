// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QList>
#include <QMap>
#include <QString>
#include <QUrl>

/// "modrinth.index.json", which names all that belongs to a Modrinth pack but what comes in its archive.
struct ModrinthIndex
{
    struct File
    {
        QString path;          ///< below the game folder, or so it should be
        QByteArray hash;       ///< SHA-512
        QList<QUrl> downloads; ///< of the same file
        bool isOptional = false;
    };

    /// Throws an `Exception` when the file is missing or is no such index.
    static ModrinthIndex load(const QString& filePath);

    QString name;
    QString versionId;
    QString gameVersion;
    QMap<QString, QString> loaderVersions; ///< by the uids of their components
    QList<File> files;                     ///< without those that only servers need; the optional ones come last
};
