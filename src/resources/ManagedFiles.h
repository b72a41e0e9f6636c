// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonObject>
#include <QList>
#include <QSet>
#include <QString>

#include <optional>

class BaseInstance;

/// The files of an instance that the modpack's own installer manages, so that nothing else may update them. The
/// installer lists them in "packwiz.json" in the game's folder. This class only reads, so it can be used on any thread.
class ManagedFiles
{
public:
    struct File
    {
        QString key;      ///< its path in the pack's index
        QString location; ///< relative to the game's folder; empty when the file is not installed
        bool isOptional = false;
        bool isChosen = false;  ///< whether the player has selected an optional file
        QJsonObject linkedHash; ///< the hash ("type" and "value") of the file that a metadata file points to
        QJsonObject ownHash;

        bool shouldExist() const { return !location.isEmpty() && (isChosen || !isOptional); }
        const QJsonObject& hash() const { return linkedHash.isEmpty() ? ownHash : linkedHash; }
    };

    /// Reads the installer's list. Without one, there are no managed files.
    explicit ManagedFiles(const QString& gameRoot);
    /// Returns nothing unless the instance is the official pack, which would not start with other files.
    static std::optional<ManagedFiles> ofOfficialPack(const BaseInstance& instance);

    /// Sorted by key.
    const QList<File>& files() const { return m_files; }
    /// Returns an empty `File` for an unknown key.
    File file(const QString& key) const;
    /// Whether the installer has last applied the manifest with this hash, and for the client.
    bool matchesManifest(const QByteArray& manifestHash) const;
    /// Also true for a managed file that the player has disabled.
    bool isManaged(const QString& path) const;
    /// The other mods in the game's folder, relative to it. Also disabled ones.
    QStringList unmanagedMods() const;

    /// The absolute path of a location, which need not exist. Empty when it leads out of the game's folder, also
    /// through a link.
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
