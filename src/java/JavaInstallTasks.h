// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "java/JavaStaging.h"
#include "meta/JavaMetadata.h"
#include "tasks/ConcurrentTask.h"

#include <QCryptographicHash>
#include <QUrl>

#include <functional>
#include <optional>

struct MetaEntry;
namespace Net {
class NetRequest;
}

/// What installs a managed Java runtime into a folder. `InstallTask` is the whole of it; the others are its parts. They
/// work in a new folder, and do not clean up what a failure leaves.
namespace Java {

/// Fetches one file that says or holds what the runtime consists of.
class DownloadTask : public Task
{
    Q_OBJECT

public:
    bool abort() override;

protected:
    DownloadTask(const QUrl& url, const QString& finalPath, const QString& checksumType, const QString& checksumHash);

    bool hasChecksum() const { return !m_checksumType.isEmpty() && !m_checksumHash.isEmpty(); }
    QCryptographicHash::Algorithm algorithm() const;
    /// Without a digest the answer is taken as it comes, which is worth a warning.
    void addChecksum(Net::NetRequest& request) const;

    /// Starts the next piece of work, shown as this task's own; `whenDone` follows its success.
    void runPart(const Task::Ptr& part, const std::function<void()>& whenDone);
    /// The same without showing it.
    void startPart(const Task::Ptr& part);

    const QUrl m_url;
    const QString m_finalPath;
    const QString m_checksumType;
    const QString m_checksumHash;

private:
    Task::Ptr m_part;
};

/// For runtimes that come as an archive with one folder at the top.
class ArchiveDownloadTask : public DownloadTask
{
    Q_OBJECT

public:
    ArchiveDownloadTask(const QUrl& url, const QString& finalPath, const QString& checksumType,
                        const QString& checksumHash);

protected:
    void executeTask() override;

private:
    void download(bool isInCache);
    void extract(const QString& archivePath);

    std::shared_ptr<MetaEntry> m_cacheEntry;
};

/// For runtimes that come as a JSON list of files.
class ManifestDownloadTask : public DownloadTask
{
    Q_OBJECT

public:
    ManifestDownloadTask(const QUrl& url, const QString& finalPath, const QString& checksumType,
                         const QString& checksumHash);

protected:
    void executeTask() override;

private:
    struct File
    {
        QString path;
        QUrl url;
        QString sha1;
        bool executable;
    };
    struct Link
    {
        QString path;
        QString target;
    };

    void readManifest(const QByteArray& text);
    void download(const QList<File>& files);
    void makeLinks();
    void failForFileOutside(const QString& name);

    QList<Link> m_links;
};

/// Sees to it that "bin/java" lies at the top of the folder, also when the runtime has its home deeper inside.
class SymlinkTask : public Task
{
    Q_OBJECT

public:
    explicit SymlinkTask(const QString& finalPath) : m_finalPath(finalPath) {}

protected:
    void executeTask() override;

private:
    const QString m_finalPath;
};

/// Downloads the runtime that fits its record, and puts it into the folder when it is complete. After a failure or an
/// abort the folder is as it was. The task ends only when nothing writes to the disk any more.
class InstallTask : public SequentialTask
{
    Q_OBJECT

public:
    /// The download type of `runtime` is known.
    InstallTask(const Metadata& runtime, const QString& finalPath);

protected:
    void executeTask() override;

protected slots:
    void emitSucceeded() override;
    void emitFailed(QString reason = {}) override;
    void emitAborted() override;

private:
    const Metadata m_runtime;
    const QString m_finalPath;
    std::optional<JavaStaging> m_staging;
    Task::Ptr m_download;
};

/// The caller starts the task. All who need the runtime at the same time share one installation, which goes on while
/// one of them waits.
Task::Ptr installTask(const std::shared_ptr<Metadata>& runtime, const QString& folder);

/// Where the relative path `pattern` exists: in `root`, or in one of the folders in it; else empty.
QString findBinPath(const QString& root, const QString& pattern);

} // namespace Java
