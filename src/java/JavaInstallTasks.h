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

/// Installs a managed Java runtime into a folder. `InstallTask` does all of it. The other tasks are its parts, which
/// work in a new folder, and leave incomplete files there when they fail.
namespace Java {

/// Downloads a runtime. Base class for the two forms in which runtimes are offered.
class DownloadTask : public Task
{
    Q_OBJECT

public:
    bool abort() override;

protected:
    DownloadTask(const QUrl& url, const QString& finalPath, const QString& checksumType, const QString& checksumHash);

    bool hasChecksum() const { return !m_checksumType.isEmpty() && !m_checksumHash.isEmpty(); }
    QCryptographicHash::Algorithm algorithm() const;
    /// Makes the request check the checksum. Without one, only logs a warning.
    void addChecksum(Net::NetRequest& request) const;

    /// Starts a part, and shows its progress as that of this task. Calls `whenDone` when the part has succeeded.
    void runPart(const Task::Ptr& part, const std::function<void()>& whenDone);
    /// Starts a part without showing its progress.
    void startPart(const Task::Ptr& part);

    const QUrl m_url;
    const QString m_finalPath;
    const QString m_checksumType;
    const QString m_checksumHash;

private:
    Task::Ptr m_part;
};

/// Downloads and extracts a runtime that is offered as an archive with one top folder.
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

/// Downloads a runtime that is offered as a JSON list of files.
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

    void downloadFilesOfManifest(const QByteArray& text);
    void download(const QList<File>& files);
    void makeLinks();
    void failForFileOutside(const QString& name);

    QList<Link> m_links;
};

/// Makes sure that the folder contains "bin/java", by linking the content of a Java home that lies deeper inside.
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

/// Downloads a runtime, and puts it in place of the folder when it is complete. A failure or an abort leaves the folder
/// unchanged. The task ends only when nothing writes to the disk any more.
class InstallTask : public SequentialTask
{
    Q_OBJECT

public:
    /// The download type of `runtime` must be known.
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

/// Returns a task for the caller to start. Tasks for the same folder share one installation, which continues as long as
/// one of them waits for it.
Task::Ptr installTask(const std::shared_ptr<Metadata>& runtime, const QString& folder);

/// Returns the path of `pattern` in `root` or in one of its direct subfolders. Empty when none of them has it.
QString findBinPath(const QString& root, const QString& pattern);

} // namespace Java
