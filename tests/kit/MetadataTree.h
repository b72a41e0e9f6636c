// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonArray>
#include <QJsonObject>
#include <QMap>
#include <QUrl>

class HttpServer;

/// The documents of a metadata service, as few as a test needs. Each has the digests of the documents that it lists, so
/// that a client can tell whether its copies are current.
class MetadataTree
{
public:
    /// `members` go into the version's document: "requires", "mainClass", "libraries" and so on. The package's index
    /// repeats some of them. Versions added later are newer, unless "releaseTime" says otherwise.
    void add(const QString& uid, const QString& version, const QJsonObject& members = {});

    /// For the members "requires" and "conflicts": each text is "uid", "uid == exact version" or "uid ~ suggested one".
    static QJsonArray needs(const QStringList& packages);

    /// Lets the server offer the documents as they are now. Returns the address to set as "MetaURLOverride".
    QUrl serve(HttpServer& server) const;

    /// Writes the documents as files, as the launcher caches them in the folder "meta" of its data folder.
    void write(const QString& folder) const;

    /// All documents by name: "index.json", "net.minecraft/index.json", "net.minecraft/1.20.1.json".
    QMap<QString, QByteArray> documents() const;

private:
    QMap<QString, QMap<QString, QJsonObject>> m_packages; ///< version documents by uid and version
    int m_added = 0;
};
