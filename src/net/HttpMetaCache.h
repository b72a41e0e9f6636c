// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMap>
#include <QObject>
#include <QTimer>
#include <QUrl>

#include <memory>

/// What the server said about one file that is kept on disk. A stale entry must be fetched again.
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

    /// The next request fetches all of the file: "not modified" is no answer to it.
    void refetch();
};

using MetaEntryPtr = std::shared_ptr<MetaEntry>;

class Task;

/// Remembers, over restarts, which downloaded files are still fresh. Files lie in named base folders;
/// the bases are added first, then `Load` reads what was known of them.
class HttpMetaCache : public QObject
{
    Q_OBJECT

public:
    explicit HttpMetaCache(QString indexFile = {});
    ~HttpMetaCache() override;

    void addBase(const QString& base, const QString& folder);
    QString getBasePath(const QString& base) const;

    /// The entry as remembered, unchecked; null when there is none.
    MetaEntryPtr getEntry(const QString& base, const QString& path) const;

    /// The entry when its file is present, unchanged and fresh, otherwise a new stale one. Never null.
    /// An evicted entry is still stale: its next request asks the server whether the file has changed.
    MetaEntryPtr resolveEntry(const QString& base, QString path, const QString& expectedEtag = {});
    MetaEntryPtr staleEntry(const QString& base, const QString& path) const;

    /// The entry of the file behind a link, always stale, as its next version may have the same link. Each link has a
    /// place of its own, where the file keeps its name. A copy that is there already gets the current date, so that
    /// `evictAll` and `deleteOldFiles` leave it to whoever installs it.
    MetaEntryPtr entryOfLink(const QString& base, const QUrl& link);

    bool updateEntry(const MetaEntryPtr& entry);
    bool evictEntry(const MetaEntryPtr& entry);
    /// Deletes all files as they were downloaded, except the archives that were fetched from links within the last day:
    /// something may be installing them. What others have put among the files stays.
    bool evictAll();
    /// Deletes in the background the downloads in the folder that were fetched more than a day ago, but for folders of
    /// these names. Players may have had a folder of that name before, with files of their own.
    void deleteOldFiles(const QString& folder, const QStringList& keptNames);

    void Load();
    /// Some time after the first change that is not saved yet.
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
    std::unique_ptr<Task> m_search; ///< for old files
};
