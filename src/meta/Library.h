// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "meta/GradleSpecifier.h"
#include "meta/MojangDownloadInfo.h"
#include "meta/Rule.h"
#include "tasks/SharedQObjectPtr.h"

#include <QStringList>

class HttpMetaCache;
namespace Net {
class NetRequest;
}

/// A file that the game needs besides its assets: a Maven artifact, with the rules, address and name for its download.
/// A native library has one artifact for each platform. The token "${arch}" in its classifier stands for both 32 and
/// 64, which are two files.
///
/// A library is immutable once it is read: the metadata index, components and launch profiles share it.
struct Library
{
    GradleSpecifier name;
    QString repositoryUrl;
    QString absoluteUrl; ///< overrides `repositoryUrl`
    QString fileNameOverride;
    QString displayNameOverride;
    QString hint;
    QStringList extractExcludes;    ///< only kept for saving, as a launch extracts everything
    QMap<QString, QString> natives; ///< classifiers by platform
    QList<Rule> rules;
    std::shared_ptr<MojangLibraryDownloadInfo> downloads;

    /// Copies all but the display name, which belongs to the component.
    static std::shared_ptr<Library> profileCopy(const std::shared_ptr<Library>& library);

    bool isNative() const { return !natives.isEmpty(); }
    /// Whether the file is in the instance, and never downloaded.
    bool isLocal() const { return hint == "local"; }
    /// Whether every launch checks for a new version of the file.
    bool isAlwaysStale() const { return hint == "always-stale"; }

    bool isActive(const RuntimeContext& context) const;
    /// The classifier for the platform, which can be empty. Null when there is none.
    QString getCompatibleNative(const RuntimeContext& context) const;

    static QString storagePrefix() { return QStringLiteral("libraries/"); }
    /// The path relative to `storagePrefix()`, which may contain characters that file systems refuse.
    QString storageSuffix(const RuntimeContext& context) const;

    QString filename(const RuntimeContext& context) const;
    QString displayName(const RuntimeContext& context) const;

    /// Empty for a native library, whose files are not for the class path. Local ones lie in `localLibraryFolder`.
    QString jarPath(const RuntimeContext& context, const QString& localLibraryFolder) const;
    /// Appends each file to the list that it belongs to.
    void getApplicableFiles(const RuntimeContext& context, QStringList& jarList, QStringList& nativeList,
                            QStringList& native32List, QStringList& native64List,
                            const QString& localLibraryFolder) const;

    /// Whether the file exists, and is an archive if its name says so. Some networks answer each request with a page,
    /// which earlier versions of the launcher have stored as a library.
    static bool isIntact(const QString& path);

    /// Returns requests for files missing in the cache. `missingLocalFiles` gets those that cannot be downloaded.
    QList<shared_qobject_ptr<Net::NetRequest>> getDownloads(const RuntimeContext& context, HttpMetaCache* cache,
                                                            QStringList& missingLocalFiles,
                                                            const QString& localLibraryFolder) const;

private:
    struct RemoteFile
    {
        QString storagePath;
        QString url;
        QString sha1; ///< empty if unknown
    };

    GradleSpecifier nameForPlatform(const RuntimeContext& context) const;
    QString localPath(const QString& storagePath, const QString& localLibraryFolder) const;
    QList<RemoteFile> remoteFiles(const RuntimeContext& context) const;
    QString remoteAddress(const QString& storagePath) const;
    /// Null when the cache has the file.
    shared_qobject_ptr<Net::NetRequest> makeDownload(const RemoteFile& file, HttpMetaCache* cache) const;
};

using LibraryPtr = std::shared_ptr<Library>;
