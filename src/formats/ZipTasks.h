// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/WorkerTask.h"

#include <QDir>
#include <QMap>
#include <QSet>

/// When one of these tasks is aborted or let go of, its work ends before the next file.
namespace BWRZip {

/// Writes files of a folder, and others from memory, to a new zip archive. A failure leaves no archive, or the old one
/// that was to be replaced.
class ExportToZipTask : public FallibleTask
{
    Q_OBJECT

public:
    /// `prefix` goes before the names of the files. Links are stored as such unless they are followed.
    ExportToZipTask(const QString& archivePath, const QDir& folder, const QList<QFileInfo>& files,
                    const QString& prefix = {}, bool followSymlinks = false);

    // For before the task is started.

    /// Paths relative to the folder.
    void setExcludeFiles(const QStringList& paths) { m_export->excluded = QSet<QString>(paths.begin(), paths.end()); }
    void addExtraFile(const QString& entryName, const QByteArray& data) { m_export->extra.insert(entryName, data); }
    /// On: what others delete before its turn is left out, as where a game runs.
    void setFilesMayVanish(bool mayVanish) { m_export->filesMayVanish = mayVanish; }

protected:
    void executeTask() override;

private:
    struct Export
    {
        QString archivePath;
        QString folder;
        QList<QFileInfo> files;
        QString prefix;
        bool followSymlinks;
        QSet<QString> excluded = {};
        QMap<QString, QByteArray> extra = {};
        bool filesMayVanish = false;
    };

    explicit ExportToZipTask(const std::shared_ptr<Export>& content);
    static QString exportZip(const Export& content, const IsAborted& isAborted, const ReportProgress& report);

    const std::shared_ptr<Export> m_export; ///< shared with the worker thread
};

/// Extracts the entries whose names begin with `prefix`, and removes them again when it fails.
class ExtractZipTask : public FallibleTask
{
    Q_OBJECT

public:
    ExtractZipTask(const QString& archivePath, const QDir& target, const QString& prefix);

    /// `abort` works all the same: the task around this one decides whether the player may stop it.
    bool canAbort() const override { return false; }

protected:
    void finishWork() override;

private:
    static QString extractZip(const QString& archivePath, const QString& target, const QString& prefix,
                              const IsAborted& isAborted, const ReportProgress& report);
};

} // namespace BWRZip
