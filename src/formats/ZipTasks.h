// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/Task.h"

#include <QFutureWatcher>
#include <QMutex>
#include <QPromise>
#include <QTimer>

namespace BWRZip {

/// Works on an archive in one call on the global thread pool.
class ArchiveTask : public Task
{
    Q_OBJECT

public:
    /// The work ends before its next file, and the task after it.
    bool abort() override;

protected:
    using FailReason = std::optional<QString>; ///< none when all went well
    using Promise = QPromise<FailReason>;      ///< tells the work that it is cancelled

    ArchiveTask();

    void startWork(const std::function<FailReason(const Promise&)>& work);

    /// Shows how far the work is, soon.
    void report(const QString& status, qint64 current, qint64 total);

    /// For each subclass's destructor: the work uses its members.
    void stopWork();

private:
    struct Report
    {
        QString status;
        qint64 current;
        qint64 total;
    };

    void finish();
    void showReports();

    QFuture<FailReason> m_work;
    QFutureWatcher<FailReason> m_watcher;

    /// Collected for a moment: to wake this thread for each small file would slow the work by a fifth.
    QList<Report> m_reports;
    QMutex m_reportsMutex;
    QTimer m_reportsTimer;
};

/// Writes files of a folder, and others from memory, to a new zip archive. Leaves none when it fails, or the older one
/// that was to be replaced.
class ExportToZipTask : public ArchiveTask
{
    Q_OBJECT

public:
    /// `prefix` goes before the names of the files. Links are stored as such unless they are followed.
    ExportToZipTask(const QString& archivePath, const QDir& folder, const QList<QFileInfo>& files,
                    const QString& prefix = {}, bool followSymlinks = false);
    ~ExportToZipTask() override { stopWork(); }

    /// Paths relative to the folder.
    void setExcludeFiles(const QStringList& paths) { m_excludeFiles = QSet<QString>(paths.begin(), paths.end()); }
    void addExtraFile(const QString& entryName, const QByteArray& data) { m_extraFiles.insert(entryName, data); }

protected:
    void executeTask() override;

private:
    FailReason exportZip(const Promise& promise);

    QString m_archivePath;
    QDir m_folder;
    QList<QFileInfo> m_files;
    QString m_prefix;
    bool m_followSymlinks;
    QSet<QString> m_excludeFiles;
    QMap<QString, QByteArray> m_extraFiles;
};

/// Extracts the entries whose names begin with `prefix`, and removes them again when it fails.
class ExtractZipTask : public ArchiveTask
{
    Q_OBJECT

public:
    ExtractZipTask(const QString& archivePath, const QDir& target, const QString& prefix);
    ~ExtractZipTask() override { stopWork(); }

protected:
    void executeTask() override;

private:
    FailReason extractZip(const Promise& promise);

    QString m_archivePath;
    QDir m_target;
    QString m_prefix;
};

} // namespace BWRZip
