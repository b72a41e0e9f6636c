// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/NetJob.h"

#include <QDir>
#include <QFuture>
#include <QMap>

/// A sound, a text or another file that the game reads besides its jar. All instances share it: it is kept under its
/// SHA-1 digest.
struct AssetObject
{
    QString hash;
    qint64 size = -1; ///< negative when the index does not state it

    QString getRelPath() const;
    QString getLocalPath() const;
    QUrl getUrl() const;

    /// Whether the file is not there as a whole. Only its size tells: to hash thousands takes too long for a launch.
    bool isMissing() const;
    Net::NetRequest::Ptr getDownloadAction() const;
};

/// The assets of some versions of the game, by the names under which the game knows them.
struct AssetsIndex
{
    /// Several threads look, as each of thousands of files may have to be waited for.
    QFuture<AssetObject> findMissing() const;
    /// Null when nothing is missing.
    NetJob::Ptr getDownloadJob(const QList<AssetObject>& missing) const;

    QString id;
    QMap<QString, AssetObject> objects;
    // Where old versions of the game look for files of these names.
    bool isVirtual = false;      ///< in a folder that belongs to the index
    bool mapToResources = false; ///< in a folder of the instance
};

/// The folder "assets", as the game wants to find it.
namespace AssetsUtils {

/// False, with a line in the log, when the file is no asset index.
bool loadAssetsIndexJson(const QString& assetsId, const QString& path, AssetsIndex& index);

/// What the game gets as its folder of assets. Quick to ask again.
QDir getAssetsDir(const QString& assetsId, const QString& resourcesFolder);

/// Gives an old version of the game the files that it looks for, and removes none. Any thread may call this.
/// False when there is no index.
bool reconstructAssets(const QString& assetsId, const QString& resourcesFolder);

} // namespace AssetsUtils
