// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QHash>
#include <QMap>
#include <QObject>
#include <QPointer>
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

class HttpMetaCache;
class Task;

/// A downloaded file that is needed only until something has been installed from it. All who do that at the same time
/// share one of these, and the file goes with the last of them. It stays for another try when nothing was installed.
class PassingDownload
{
public:
    PassingDownload(HttpMetaCache* cache, const MetaEntry& entry);
    ~PassingDownload();
    Q_DISABLE_COPY(PassingDownload)

    void setInstalled() { m_isInstalled = true; }

private:
    const QPointer<HttpMetaCache> m_cache;
    const QString m_path;
    bool m_isInstalled = false;
};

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
    /// place of its own, where the file keeps its name.
    MetaEntryPtr entryOfLink(const QString& base, const QUrl& link);

    bool updateEntry(const MetaEntryPtr& entry);
    bool evictEntry(const MetaEntryPtr& entry);
    /// Deletes all files as they were downloaded, but for those in use. What others have put among them stays.
    bool evictAll();

    std::shared_ptr<PassingDownload> use(const MetaEntryPtr& entry);
    /// Null when nobody uses the file.
    std::shared_ptr<PassingDownload> useOf(const QString& path) const;
    void deleteFile(const QString& path);
    /// Deletes in the background the downloads that are in the folder for more than a day, but for folders of these
    /// names. Players may have had a folder of that name before, with files of their own.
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

    QMap<QString, Base> m_bases;
    QHash<QString, std::weak_ptr<PassingDownload>> m_usedFiles; ///< by path
    QString m_indexFile;
    QTimer m_saveTimer{this};
    std::unique_ptr<Task> m_search; ///< for old files
};
