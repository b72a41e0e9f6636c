// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/ModpackTask.h"

#include "core/DisabledName.h"
#include "core/FileCopy.h"
#include "core/FileSystem.h"
#include "core/InheritedText.h"
#include "core/Json.h"
#include "core/StringUtils.h"
#include "formats/ZipTasks.h"
#include "game/PackProfile.h"
#include "modpacks/BlockedMod.h"
#include "net/JsonRequest.h"
#include "net/NetJob.h"
#include "tasks/RunToEnd.h"
#include "tasks/WorkerTask.h"

#include <QCoreApplication>

namespace {

/// Returns the job's error message, with the URL of the failed file if the message lacks that.
QString describeFailedDownloads(const NetJob& job)
{
    const QString reason = job.failReason();
    const QString address = job.getFailedFiles().value(0);
    // Without a failed file the address is empty, which contains() finds in any text, so no blank
    // line is added.
    return job.hasDamagedFiles() || reason.contains(address) ? reason : reason + '\n' + address;
}

} // namespace

ModpackTask::~ModpackTask()
{
    if (m_part) { // its end also ends the event loop that waits for it
        // Disconnected first, so that the signals of the abort do not reach an object that is
        // being destroyed.
        m_part->disconnect(this);
        m_part->abort();
    }
}

bool ModpackTask::abort()
{
    if (!m_part)
        return InstanceCreationTask::abort();
    // A part that has already ended needs no abort, but the request still counts: wait() then
    // returns false even if the part succeeded. If the part refuses, nothing is recorded and the
    // installation goes on.
    if (!canAbort() || (m_part->isRunning() && !m_part->abort()))
        return false;
    m_abortRequested = true; // this task ends after the part, when `wait` returns
    return true;
}

bool ModpackTask::runPart(const Task::Ptr& part, bool isAbortable)
{
    propagateAsStep(part.get());
    // False has two meanings: the part failed, and m_errorMessage says why, or the installation
    // has ended, and the message is left alone.
    return wait(part, isAbortable) && checkResult(*part);
}

bool ModpackTask::runPartAllowingFailure(const Task::Ptr& part, bool isAbortable)
{
    propagateAsStep(part.get());
    // True only means that the installation goes on. The caller has to ask the part whether it was
    // successful.
    return wait(part, isAbortable);
}

bool ModpackTask::runJob(const Task::Ptr& job, bool isAbortable)
{
    // The job's own connection stores this lambda. A shared pointer in it would keep the job alive
    // for as long as this task exists, hence the plain one.
    connect(job.get(), &Task::progress, this, [this, job = job.get()](qint64 current, qint64 total) {
        if (!job->hasMultipleSteps()) // the progress is in bytes, and the step already shows it
            return;
        setDetails(QCoreApplication::translate("FlameCreationTask", "%1 out of %2 complete").arg(current).arg(total));
        setProgress(current, total);
    });
    connect(job.get(), &Task::stepProgress, this, &ModpackTask::propagateStepProgress);
    return wait(job, isAbortable) && checkResult(*job);
}

bool ModpackTask::fetchJsonAndWait(const QString& name, const QUrl& url,
                                   const std::function<void(const QJsonObject& answer)>& read)
{
    const auto request = Net::JsonRequest::get(name, url);
    if (!runPartAllowingFailure(request))
        return false;
    QString problem = request->failReason();
    if (request->wasSuccessful()) {
        try {
            // Both the parsing and `read` may throw, and either way the fetch fails. `read` may
            // have stored some values by then, so its results count only when this method returns
            // true.
            read(Json::requireObject(request->takeAnswer()));
            return true;
        } catch (const Exception& error) {
            problem = error.what();
        }
    }
    // A status such as 200 gives 2, so the server did answer and the content is at fault. With
    // 404, which gives 4, the request's own reason is shown instead.
    const bool isAnswered = request->statusCode() / 100 == 2;
    m_errorMessage =
        isAnswered ? inheritedText("Could not understand pack manifest:\n%1", metaObject()).arg(problem) : problem;
    return false;
}

/// Waits in an event loop until the part has ended. Returns false when the installation has ended.
bool ModpackTask::wait(const Task::Ptr& part, bool isAbortable)
{
    // Whatever runs in the event loop may delete this task. After runToEnd() no member may be
    // touched until this pointer has been checked.
    const QPointer<ModpackTask> alive(this);
    const Task::Ptr waitedFor = part; // a copy, as `part` may be a member of this task
    m_part = part;
    setAbortable(isAbortable);
    runToEnd(*waitedFor);
    if (!alive)
        return false;

    // From here on, abort() no longer sees a part and goes to the base class.
    m_part.reset();
    setDetails({});
    if (waitedFor->isRunning()) // the launcher ends, and all its event loops with it
        waitedFor->abort();
    // Adds to the flag instead of replacing it, as abort() may have set it while the part still
    // ended successfully.
    m_abortRequested |= !waitedFor->isFinished() || waitedFor->wasAborted();
    // The task itself may also have ended during the wait, without an abort.
    return isRunning() && !m_abortRequested;
}

bool ModpackTask::checkResult(const Task& part)
{
    if (part.wasSuccessful())
        return true;
    const auto* const job = qobject_cast<const NetJob*>(&part);
    m_errorMessage = job ? describeFailedDownloads(*job) : part.failReason();
    return false;
}

QString ModpackTask::gamePath(const QString& path) const
{
    return FS::PathCombine(stagingFolder(), m_gameFolder, path);
}

bool ModpackTask::checkGamePath(const QString& path)
{
    // The path is judged after it is joined to the game folder, so "mods/../../x" counts by where
    // it leads.
    if (FS::isInside(gamePath(), gamePath(path)))
        return true;
    m_errorMessage =
        QCoreApplication::translate(
            "ModrinthCreationTask",
            "One of the files has a path that leads to an arbitrary location (%1). This is a security risk "
            "and isn't allowed.")
            .arg(path);
    return false;
}

bool ModpackTask::copyBlockedMods(const QList<BlockedMod>& mods)
{
    if (mods.isEmpty())
        return true;
    setStatus(inheritedText("Copying Blocked Mods...", metaObject()));
    setProgress(0, mods.size());
    int done = 0;
    // runPart() runs an event loop in each round, so the caller's list must stay alive and
    // unchanged until this method returns.
    for (const BlockedMod& mod : mods) {
        if (!mod.matched) {
            // Skipped mods do not raise `done`, so the progress can end below the total.
            qDebug() << mod.name << "was not matched to a local file, skipping copy";
            continue;
        }
        const QString file = mod.installDisabled ? disabledName(mod.name) : mod.name;
        const QString destination = gamePath(FS::PathCombine(mod.destinationFolder, file));
        // Unlike checkGamePath(), this costs only the one mod and not the whole installation.
        if (!FS::isInside(gamePath(), destination)) {
            logWarning(tr("\"%1\" was left out, as it would lie outside of the game folder.").arg(mod.name));
            continue;
        }
        setStatus(
            inheritedText("Copying Blocked Mods (%1 out of %2 are done)", metaObject()).arg(done).arg(mods.size()));
        qDebug() << "Will try to copy" << mod.localPath << "to" << destination;
        // The worker gets copies of the paths and uses no member, as this task may be deleted
        // while the copying still runs.
        const auto copying = makeShared<WorkerTask<std::error_code>>(
            [source = mod.localPath, destination, sharesStorage = mod.moveFromDownloads](const IsAborted& isAborted) {
                FS::ensureFilePathExists(destination);
                // A hard link is allowed only if the download is to be removed later. Otherwise
                // both names would stay on one file, and a change to either would show in the
                // other.
                return FS::copyFile(source, destination,
                                    {.overwrite = true, .hardLink = sharesStorage, .isAborted = isAborted});
            });
        if (!runPart(copying))
            return false;
        // A failed copy is a result of the worker and not a failure of the part, so it leads to a
        // warning and the next mod follows.
        if (const std::error_code error = copying->result())
            logWarning(tr("Could not copy \"%1\": %2").arg(mod.localPath, QString::fromStdString(error.message())));
        else if (mod.moveFromDownloads) // not deleted earlier, as the installation may still fail
            connect(this, &InstanceTask::committed, this, [file = mod.localPath] { QFile::remove(file); });
        setProgress(++done, mods.size());
    }
    return true;
}

bool ModpackTask::extract(const QString& archive, const QString& folder, const QString& name)
{
    const auto extraction = makeShared<BWRZip::ExtractZipTask>(archive, QDir(folder), QString());
    // The failure is handled below instead of in runPart(), so that the message can name the
    // archive. False here means that the installation has ended.
    if (!runPartAllowingFailure(extraction, false))
        return false;
    if (extraction->wasSuccessful())
        return true;
    const QString text = StringUtils::withReason(
        QCoreApplication::translate("Technic::SingleZipPackInstallTask", "Failed to extract modpack"), name);
    m_errorMessage = StringUtils::withReason(text, extraction->failReason());
    return false;
}

QString ModpackTask::iconKeyOr(const QString& packIcon) const
{
    // The player's own choice comes first; "default" counts as no choice.
    return iconKey().isEmpty() || iconKey() == "default" ? packIcon : iconKey();
}

void ModpackTask::installJarMods(PackProfile& components, const QString& folder)
{
    // Sorted by name, so that the order of the jar mods does not depend on the file system.
    QStringList files;
    // Hidden files, such as the ".DS_Store" of a Mac, are no archives, and the game would not start with them.
    for (const QFileInfo& file : QDir(folder).entryInfoList(QDir::Files, QDir::Name))
        files += file.absoluteFilePath();
    if (files.isEmpty())
        return;
    qDebug() << "Found jarmods, installing..." << files;
    if (!components.installJarMods(files))
        logWarning(tr("Not all jar mods of the pack could be installed."));
    // Also done when some could not be installed. Callers that need to know whether the folder
    // existed must look before this call.
    FS::deletePath(folder);
}
