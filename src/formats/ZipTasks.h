// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/WorkerTask.h"

#include <QDir>
#include <QMap>
#include <QSet>

/// When one of these tasks is aborted or deleted, its work stops before the next file.
namespace BWRZip {

/// Writes files of a folder, and others from memory, to a new zip archive. On failure, an old archive is kept.
class ExportToZipTask : public FallibleTask
{
    Q_OBJECT

public:
    /// `prefix` is prepended to the names of the files. Links are stored as links, unless `followSymlinks` is set.
    ExportToZipTask(const QString& archivePath, const QDir& folder, const QList<QFileInfo>& files,
                    const QString& prefix = {}, bool followSymlinks = false);

    // Call these before the start.

    /// Paths relative to the folder.
    void setExcludeFiles(const QStringList& paths) { m_export->excluded = QSet<QString>(paths.begin(), paths.end()); }
    void addExtraFile(const QString& entryName, const QByteArray& data) { m_export->extra.insert(entryName, data); }
    /// On: skips files that are deleted meanwhile, as by a running game.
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

/// Extracts the entries whose names begin with `prefix`. On failure, removes the files written before the first folder.
class ExtractZipTask : public FallibleTask
{
    Q_OBJECT

public:
    ExtractZipTask(const QString& archivePath, const QDir& target, const QString& prefix);

    /// `abort` still works: the task that runs this one decides whether the player may abort.
    bool canAbort() const override { return false; }

protected:
    void finishWork() override;

private:
    static QString extractZip(const QString& archivePath, const QString& target, const QString& prefix,
                              const IsAborted& isAborted, const ReportProgress& report);
};

} // namespace BWRZip
