// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/NetJob.h"

#include <QDir>
#include <QFuture>
#include <QMap>

/// A file that the game needs besides its jar, such as a sound. All instances share it. The file is named after its
/// SHA-1 digest.
struct AssetObject
{
    QString hash;
    qint64 size = -1; ///< negative when the index does not state it

    QString getRelPath() const;
    QString getLocalPath() const;
    QUrl getUrl() const;

    /// Whether the file is missing or incomplete. Only checks its size, as hashing thousands of files is slow.
    bool isMissing() const;
    Net::NetRequest::Ptr getDownloadAction() const;
};

/// The assets of some versions of the game, by the names that the game uses.
struct AssetsIndex
{
    /// Checks the files on several threads, as each of thousands may have to wait for the disk.
    QFuture<AssetObject> findMissing() const;
    /// Null when nothing is missing.
    NetJob::Ptr getDownloadJob(const QList<AssetObject>& missing) const;

    QString id;
    QMap<QString, AssetObject> objects;
    // Old versions of the game need the files under these names:
    bool isVirtual = false;      ///< in a folder that belongs to the index
    bool mapToResources = false; ///< in a folder of the instance
};

/// Reads the folder "assets", and prepares it for the game.
namespace AssetsUtils {

/// Reads an index file. On errors, logs a message and returns false.
bool loadAssetsIndexJson(const QString& assetsId, const QString& path, AssetsIndex& index);

/// The folder that is passed to the game as its assets. The result is cached.
QDir getAssetsDir(const QString& assetsId, const QString& resourcesFolder);

/// Copies the assets to where an old version of the game expects them. Deletes no files. Can be called on any thread.
/// Returns false when there is no index.
bool reconstructAssets(const QString& assetsId, const QString& resourcesFolder);

} // namespace AssetsUtils
