// SPDX-License-Identifier: GPL-3.0-or-later
#include "formats/ZipTasks.h"

#include "core/FileSystem.h"
#include "core/FileTree.h"
#include "core/StringUtils.h"
#include "formats/Extraction.h"
#include "formats/ZipWriter.h"

namespace BWRZip {

using StringUtils::withReason;

// Packs files into a zip archive, and unpacks one into a folder, as tasks whose work is done by
// static functions on the global thread pool. These functions get a test for aborting and a
// callback for progress, and return an empty string on success or else the reason for the failure.
// An export keeps its settings in a shared object, which the setters fill before the start and the
// worker then reads. An extraction binds its arguments at construction, and afterwards removes
// what it wrote if it did not complete.
ExportToZipTask::ExportToZipTask(const QString& archivePath, const QDir& folder, const QList<QFileInfo>& files,
                                 const QString& prefix, bool followSymlinks)
    : ExportToZipTask(std::make_shared<Export>(Export{archivePath, folder.path(), files, prefix, followSymlinks}))
{
}

// The work holds its own share of the settings, so it does not depend on the task staying alive.
// It captures the parameter, as the base class is initialized before m_export.
ExportToZipTask::ExportToZipTask(const std::shared_ptr<Export>& content)
    : FallibleTask([content](const IsAborted& isAborted,
                             const ReportProgress& report) { return exportZip(*content, isAborted, report); },
                   QThreadPool::globalInstance(), true)
    , m_export(content)
{
}

void ExportToZipTask::executeTask()
{
    setStatus("Adding files...");
    setProgress(0, m_export->files.size());
    FallibleTask::executeTask();
}

QString ExportToZipTask::exportZip(const Export& content, const IsAborted& isAborted, const ReportProgress& report)
{
    const QDir folder(content.folder);
    if (!folder.exists())
        return tr("Folder doesn't exist");
    ZipWriter writer(content.archivePath, isAborted);
    if (!writer.open())
        return withReason(tr("Could not create file"), writer.error());
    const auto zipError = [&writer] { return withReason(tr("A zip error occurred"), writer.error()); };

    // These entries get their names as given, without the prefix, and the exclusions do not apply
    // to them.
    for (auto extra = content.extra.cbegin(); extra != content.extra.cend(); ++extra) {
        if (!writer.addData(extra.key(), extra.value()))
            return zipError();
    }
    // A copy, because files to be retried are appended to it during the loop. The total stays that
    // of the original list.
    QList<QFileInfo> files = content.files;
    const qsizetype total = files.size();
    for (qsizetype i = 0; i < files.size(); ++i) {
        const QFileInfo file = files.at(i);
        const QString absolutePath = file.absoluteFilePath();
        const QString path = folder.relativeFilePath(absolutePath);
        // Retries have indexes from the total upwards, so the progress is capped: with 10 files,
        // the first retry still reports 10 of 10.
        report("Compressing: " + path, std::min(i + 1, total), total);
        if (content.excluded.contains(path))
            continue;
        const bool isLink = !content.followSymlinks && file.isSymLink();
        const QString name = content.prefix + path;
        if (isLink ? writer.addLink(file, name) : writer.addFile(absolutePath, name))
            continue;
        // If the folder itself is gone, every file would seem to have vanished, so that counts as
        // a failure and not as files to skip.
        const bool isLeftOut = content.filesMayVanish && writer.wasSourceMissing() && folder.exists();
        if (!isLeftOut)
            return writer.error().isEmpty() ? tr("Could not read and compress %1").arg(path) : zipError();
        // Only the first attempt adds a retry, so the loop ends. A file that is missing again at
        // its retry is left out without an error.
        if (i < total)
            files.append(file); // retried at the end: games delete some files just before they replace them
    }
    // Closing can fail too, so the export has succeeded only after this.
    return writer.close() ? QString() : zipError();
}

ExtractZipTask::ExtractZipTask(const QString& archivePath, const QDir& target, const QString& prefix)
    : FallibleTask(std::bind_front(&extractZip, archivePath, target.absolutePath(), prefix),
                   QThreadPool::globalInstance(), true)
{
}

void ExtractZipTask::finishWork()
{
    if (result().isEmpty() && getProgress() == 0) // no entry was reached
        logWarning(tr("Extracting empty archives seems odd..."));
    FallibleTask::finishWork();
}

QString ExtractZipTask::extractZip(const QString& archivePath, const QString& target, const QString& prefix,
                                   const IsAborted& isAborted, const ReportProgress& report)
{
    qDebug() << "Extracting subdir" << prefix << "from" << archivePath << "to" << target;
    ArchiveReader reader(archivePath);
    if (!reader.collectFiles(true))
        return withReason(tr("Failed to enumerate files in archive"), reader.error());
    const qint64 total = reader.getFiles().size();
    if (total == 0 || isAborted()) // do not recreate the target, which may have been deleted after an abort
        return {};

    Extraction extraction(prefix, target, Extraction::Names::AsTheyAre);
    QString status = "Extracting files...";
    report(status, 0, total);
    qint64 reached = 0;
    // The reason unless the callback below sets a more exact one, as when the archive itself
    // cannot be parsed.
    QString reason = tr("Failed to parse file %1").arg(archivePath);
    const bool extracted = reader.parse([&](ArchiveReader::File* file, bool& stop) {
        stop = isAborted();
        // An abort is not reported as an error here, which is why isAborted is asked again after
        // the parsing.
        if (stop)
            return true;
        const auto place = extraction.placeOf(file->filename());
        if (place)
            status = "Unpacking: " + place->entry;
        // Entries outside the prefix count as well, since the total covers the whole archive.
        report(status, ++reached, total);
        if (!place)
            return true;
        // Must come before the write, so that nothing is created for an entry that leads out of
        // the target, for instance through a link.
        if (!extraction.isInTarget(*place)) {
            reason = tr("Extracting %1 was cancelled, because it was effectively outside of the target path %2")
                         .arg(place->fileName, target);
            return false;
        }
        if (!extraction.write(file, *place)) {
            const QString problem = tr("Failed to extract file %1 to %2").arg(place->entry, place->path);
            reason = file->isLocked() ? passwordNeededText() : withReason(problem, file->lastWriteError());
            return false;
        }
        return true;
    });
    const bool isWhole = extracted && !reader.endedEarly();
    // Count the paths, as a few links between folders can make billions. Later steps list them all, which would fill
    // the memory, and not every step can be aborted.
    int pathsLeft = 5'000'000;
    // The walk only counts: path 5000001 brings the counter to -1. An abort leaves the counter as
    // it is, so the condition below tests both.
    if (isWhole)
        FS::listTree(target, FS::LinkedFolders::Enter, [&] { return isAborted() || --pathsLeft < 0; });
    if (isWhole && pathsLeft >= 0 && !isAborted())
        return {};
    // Reached after errors, aborts, archives that ended early and trees with too many paths.
    FS::removeFiles(extraction.written());
    return reason;
}

} // namespace BWRZip
