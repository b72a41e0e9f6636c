// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonObject>
#include <QList>
#include <QSet>
#include <QString>

/// The files of an instance that belong to its pack's own installer, which alone may update them. It notes them in
/// "packwiz.json" of the game's folder. Reads only, so any thread may have one.
class ManagedFiles
{
public:
    struct File
    {
        QString key;      ///< its path in the pack's index
        QString location; ///< as noted: relative to the game's folder, empty when nothing is installed
        bool isOptional = false;
        bool isChosen = false;  ///< only an optional one needs that
        QJsonObject linkedHash; ///< of what a metadata file points to; "type" and "value"
        QJsonObject ownHash;

        bool isInstalled() const { return !location.isEmpty() && (isChosen || !isOptional); }
        const QJsonObject& hash() const { return linkedHash.isEmpty() ? ownHash : linkedHash; }
    };

    /// Reads the installer's notes. Without any, there are no managed files.
    explicit ManagedFiles(const QString& gameRoot);

    /// In the order of their keys.
    const QList<File>& files() const { return m_files; }
    /// An empty one when there is none with this key.
    File file(const QString& key) const;
    /// Whether the installer has last applied this manifest, as the game's client.
    bool areOf(const QByteArray& manifestHash) const;
    /// Also one that the player has disabled.
    bool isManaged(const QString& path) const;
    /// The other mods in the game's folder, relative to it. Also disabled ones.
    QStringList unmanagedMods() const;

    /// The absolute path of a location, where nothing needs to lie; empty when that or a link on the way leads out of
    /// the game's folder.
    QString resolveManagedPath(const QString& location) const;
    static bool fileMatchesHash(const QString& path, const QJsonObject& hash);

private:
    QString pathOf(const QString& location) const;

    const QString m_gameRoot;
    QList<File> m_files;
    QSet<QString> m_installedPaths;
    QJsonObject m_manifestHash;
    QString m_side;
};
