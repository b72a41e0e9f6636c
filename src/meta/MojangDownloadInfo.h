// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMap>
#include <QString>

#include <memory>

/// A file that the game's publisher offers.
struct MojangDownloadInfo
{
    QString path;
    QString url;
    QString sha1;
    int size = 0;
};

struct MojangLibraryDownloadInfo
{
    /// A null classifier returns the artifact itself, an empty one does not. Returns null when there is none.
    std::shared_ptr<MojangDownloadInfo> downloadInfo(const QString& classifier) const
    {
        return classifier.isNull() ? artifact : classifiers.value(classifier);
    }

    std::shared_ptr<MojangDownloadInfo> artifact;
    QMap<QString, std::shared_ptr<MojangDownloadInfo>> classifiers;
};

struct MojangAssetIndexInfo : MojangDownloadInfo
{
    MojangAssetIndexInfo() = default;
    /// For old versions, which have only the id.
    explicit MojangAssetIndexInfo(const QString& id);

    int totalSize = 0;
    QString id;
    bool known = true; ///< whether a version file described it
};
