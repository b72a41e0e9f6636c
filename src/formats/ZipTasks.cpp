// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/ZipTasks.h"

#include "core/FileCopy.h"
#include "core/FileSystem.h"
#include "core/StringUtils.h"
#include "formats/Extraction.h"
#include "formats/ZipWriter.h"

#include <QtConcurrentRun>

namespace BWRZip {

using StringUtils::withReason;

ArchiveTask::ArchiveTask()
{
    connect(&m_watcher, &QFutureWatcherBase::finished, this, [this] {
        m_reportsTimer.stop();
        showReports();
        finish();
    });
    connect(&m_reportsTimer, &QTimer::timeout, this, &ArchiveTask::showReports);
}

void ArchiveTask::startWork(const std::function<FailReason(const Promise&)>& work)
{
    m_work = QtConcurrent::run([work](Promise& promise) { promise.addResult(work(promise)); });
    m_watcher.setFuture(m_work);
    m_reportsTimer.start(20);
}

bool ArchiveTask::abort()
{
    if (!m_work.isRunning())
        return false;
    m_work.cancel();
    return true;
}

void ArchiveTask::stopWork()
{
    m_work.cancel();
    m_work.waitForFinished();
}

void ArchiveTask::finish()
{
    if (m_work.isCanceled()) // then there is no result to ask for
        emitAborted();
    else if (const FailReason reason = m_work.result())
        emitFailed(*reason);
    else
        emitSucceeded();
}

void ArchiveTask::report(const QString& status, qint64 current, qint64 total)
{
    const QMutexLocker lock(&m_reportsMutex);
    m_reports.append({status, current, total});
}

void ArchiveTask::showReports()
{
    QList<Report> reports;
    {
        const QMutexLocker lock(&m_reportsMutex);
        reports.swap(m_reports);
    }
    for (const auto& [status, current, total] : std::as_const(reports)) {
        setStatus(status);
        setProgress(current, total);
    }
}

ExportToZipTask::ExportToZipTask(const QString& archivePath, const QDir& folder, const QList<QFileInfo>& files,
                                 const QString& prefix, bool followSymlinks)
    : m_archivePath(archivePath), m_folder(folder), m_files(files), m_prefix(prefix), m_followSymlinks(followSymlinks)
{
    setAbortable(true);
}

void ExportToZipTask::executeTask()
{
    setStatus("Adding files...");
    setProgress(0, m_files.size());
    startWork([this](const Promise& promise) { return exportZip(promise); });
}

ArchiveTask::FailReason ExportToZipTask::exportZip(const Promise& promise)
{
    if (!m_folder.exists())
        return tr("Folder doesn't exist");
    ZipWriter writer(m_archivePath, [&promise] { return promise.isCanceled(); });
    if (!writer.open())
        return withReason(tr("Could not create file"), writer.error());
    const auto zipError = [&writer] { return withReason(tr("A zip error occurred"), writer.error()); };

    for (auto extra = m_extraFiles.cbegin(); extra != m_extraFiles.cend(); ++extra) {
        if (!writer.addData(extra.key(), extra.value()))
            return zipError();
    }
    qint64 reached = 0;
    for (const QFileInfo& file : std::as_const(m_files)) {
        const QString absolutePath = file.absoluteFilePath();
        const QString path = m_folder.relativeFilePath(absolutePath);
        report("Compressing: " + path, ++reached, m_files.size());
        if (m_excludeFiles.contains(path))
            continue;
        const bool isLink = !m_followSymlinks && file.isSymLink();
        const QString name = m_prefix + path;
        if (!(isLink ? writer.addLink(file, name) : writer.addFile(absolutePath, name)))
            return writer.error().isEmpty() ? tr("Could not read and compress %1").arg(path) : zipError();
    }
    return writer.close() ? FailReason() : zipError();
}

ExtractZipTask::ExtractZipTask(const QString& archivePath, const QDir& target, const QString& prefix)
    : m_archivePath(archivePath), m_target(target), m_prefix(prefix)
{
}

void ExtractZipTask::executeTask()
{
    startWork([this](const Promise& promise) { return extractZip(promise); });
}

ArchiveTask::FailReason ExtractZipTask::extractZip(const Promise& promise)
{
    const QString target = m_target.absolutePath();
    qDebug() << "Extracting subdir" << m_prefix << "from" << m_archivePath << "to" << target;
    ArchiveReader reader(m_archivePath);
    if (!reader.collectFiles(true))
        return tr("Failed to enumerate files in archive");
    const qint64 total = reader.getFiles().size();
    if (total == 0) {
        const auto warn = [this] { logWarning(tr("Extracting empty archives seems odd...")); };
        QMetaObject::invokeMethod(this, warn, Qt::QueuedConnection);
        return {};
    }

    Extraction extraction(m_prefix, target, Extraction::Names::AsTheyAre);
    QString status = "Extracting files...";
    report(status, 0, total);
    qint64 reached = 0;
    QString reason = tr("Failed to parse file %1").arg(m_archivePath);
    const bool extracted = reader.parse([&](ArchiveReader::File* file, bool& stop) {
        stop = promise.isCanceled();
        if (stop)
            return true;
        const auto place = extraction.placeOf(file->filename());
        if (place)
            status = "Unpacking: " + place->entry;
        report(status, ++reached, total);
        if (!place)
            return true;
        if (!extraction.isInTarget(*place)) {
            reason = tr("Extracting %1 was cancelled, because it was effectively outside of the target path %2")
                         .arg(place->fileName, target);
            return false;
        }
        if (!extraction.write(file, *place)) {
            reason =
                withReason(tr("Failed to extract file %1 to %2").arg(place->entry, place->path), file->writeError());
            return false;
        }
        return true;
    });
    if (extracted && !reader.endedEarly() && !promise.isCanceled())
        return {};
    FS::removeFiles(extraction.written());
    return reason;
}

} // namespace BWRZip
