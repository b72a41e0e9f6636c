// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMap>
#include <QObject>
#include <QTimer>
#include <QUrl>

#include <memory>

/// The cache's record of one downloaded file. When it is stale, the file must be requested again.
struct MetaEntry
{
    QString baseId;
    QString basePath;
    QString relativePath;
    QString md5sum;
    QString etag;
    qint64 localChangedTimestamp = 0; ///< ms since the epoch
    QString remoteChangedTimestamp;
    qint64 currentAge = 0; ///< seconds
    qint64 maxAge = 0;     ///< seconds
    bool eternal = false;
    bool stale = false;

    QString getFullPath() const;

    /// Makes the next request download the whole file, even if it has not changed on the server.
    void markForRefetch();
};

using MetaEntryPtr = std::shared_ptr<MetaEntry>;

class Task;

/// Keeps track of downloaded files and of how long they are fresh, and saves that for the next start. The files are in
/// named base folders, which must be added before `Load` is called.
class HttpMetaCache : public QObject
{
    Q_OBJECT

public:
    explicit HttpMetaCache(QString indexFile = {});
    ~HttpMetaCache() override;

    void addBase(const QString& base, const QString& folder);
    QString getBasePath(const QString& base) const;

    /// Returns the entry without checking its file. Null when there is none.
    MetaEntryPtr getEntry(const QString& base, const QString& path) const;

    /// Returns the entry if its file is present, unchanged and fresh, otherwise a new stale one. Never null. An evicted
    /// entry is still stale: its next request asks the server whether the file has changed.
    MetaEntryPtr resolveEntry(const QString& base, QString path, const QString& expectedEtag = {});
    MetaEntryPtr staleEntry(const QString& base, const QString& path) const;

    /// Returns the entry for a link. Always stale, as a new version of the file may have the same link. Each link has
    /// its own folder, where the file keeps its name. A file that is already there gets the current date, so that
    /// `evictAll` and `deleteOldFiles` don't delete it while it is being installed.
    MetaEntryPtr entryOfLink(const QString& base, const QUrl& link);

    bool updateEntry(const MetaEntryPtr& entry);
    bool evictEntry(const MetaEntryPtr& entry);
    /// Removes all entries, and deletes their files. Keeps files that were changed or added by others, and archives
    /// from links that are less than a day old, as their installation may be running.
    bool evictAll();
    /// Deletes in the background the downloads in `folder` that are more than a day old. Skips folders with the names
    /// `keptNames`. Keeps files that the cache has not downloaded, as `folder` may contain some of the player's own.
    void deleteOldFiles(const QString& folder, const QStringList& keptNames);

    void Load();
    /// Saves the list 30 seconds after the first unsaved change.
    void SaveEventually();

public slots:
    void SaveNow();

private:
    struct Base
    {
        QString folder;
        QMap<QString, MetaEntryPtr> entries;
    };

    MetaEntryPtr intactEntry(const QString& base, const QString& path);
    bool isDownload(const QString& path, const QString& folder) const;
    void deleteFile(const QString& path);

    QMap<QString, Base> m_bases;
    QString m_indexFile;
    QTimer m_saveTimer{this};
    std::unique_ptr<Task> m_oldFileSearch;
};
