// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonArray>
#include <QJsonObject>
#include <QMap>
#include <QUrl>

class HttpServer;

/// What the metadata service offers, as small as a test needs it. Each document announces the digests of those that it
/// lists, so that a client can tell whether its copies are current.
class MetadataTree
{
public:
    /// `members` go into the version's own document: "requires", "mainClass", "libraries" and so on. The package's list
    /// repeats what it has to. Of two versions the one that was added later is newer, unless "releaseTime" says else.
    void add(const QString& uid, const QString& version, const QJsonObject& members = {});

    /// For the members "requires" and "conflicts": each text is "uid", "uid == exact version" or "uid ~ suggested one".
    static QJsonArray needs(const QStringList& packages);

    /// Answers with the tree as it is now. Returns the address to set as "MetaURLOverride".
    QUrl serve(HttpServer& server) const;

    /// Puts the tree where the launcher keeps its copies: the folder "meta" in its data folder.
    void write(const QString& folder) const;

    /// All documents by name: "index.json", "net.minecraft/index.json", "net.minecraft/1.20.1.json".
    QMap<QString, QByteArray> documents() const;

private:
    QMap<QString, QMap<QString, QJsonObject>> m_packages; ///< version documents by uid and version
    int m_added = 0;
};
