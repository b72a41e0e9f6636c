// SPDX-License-Identifier: GPL-3.0-or-later
#include "launch/EndedLogs.h"

#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "launch/LogModel.h"
#include "tasks/WorkerTask.h"

namespace {

/// Relative to the game's folder.
QString endedGameLogPath(int part)
{
    // Part 1 has no number in its name, and part 2 ends in `-2.log`.
    return QString("logs/%1%2.log").arg(BuildConfig.launcherName, part == 1 ? QString() : QString("-%1").arg(part));
}

/// Saves a log as files that are small enough to be shown: pages stop at `maxLines`. Returns the error, or nothing.
QString saveLogInParts(const QString& log, int maxLines, const QDir& gameFolder)
{
    if (!gameFolder.exists()) // the instance has just been deleted
        return gameFolder.path() + " is gone.";
    // Cut as UTF-8, because the size limit is one of bytes. Each cut follows a newline, so no
    // character is split.
    const QByteArray text = log.toUtf8();
    int part = 0;
    try {
        // The text must end with a newline, as that of `LogModel::toPlainText` does. Otherwise
        // `indexOf` would return -1, and `end` would go back to 0.
        for (qsizetype start = 0, end = 0; start < text.size(); start = end) {
            int lines = 0;
            // Takes at least one line, even one beyond the size limit. With `maxLines` 1000, a
            // part ends after 999 lines, or earlier if the next line would make it too large.
            do
                end = text.indexOf('\n', end) + 1;
            while (++lines < maxLines - 1 && end < text.size() &&
                   text.indexOf('\n', end) - start < LogModel::maxFileSize);
            FS::writeReplacingLink(gameFolder.filePath(endedGameLogPath(++part)), text.sliced(start, end - start));
        }
    } catch (const FS::FileSystemException& e) {
        return QString::fromUtf8(e.what());
    }
    // After two parts, this tries `-3`, `-4` and so on, up to the first file that cannot be
    // removed.
    while (QFile::remove(gameFolder.filePath(endedGameLogPath(++part)))) // left from an older, longer log
        ;
    return {};
}

} // namespace

void EndedLogs::add(LogModel* log, const QString& gameFolder)
{
    m_logs.removeIf([=](const EndedLog& known) { return known.model == log; }); // the last launch created no new log
    log->setGameFolder(gameFolder);
    m_logs.prepend({log});
    for (EndedLog& known : m_logs)
        known.hasFailed = false;
    limit();
}

void EndedLogs::limit()
{
    m_logs.removeIf([](const EndedLog& log) { return !log.model; });
    // While a log is being saved, nothing is lost by returning, as `saved` calls this again.
    if (m_saving || m_logs.isEmpty())
        return;
    qint64 lines = 0;
    const EndedLog* oldest = nullptr;
    for (const EndedLog& log : std::as_const(m_logs)) {
        if (log.hasFailed || log.model->isShown() || log.model->rowCount() == 0)
            continue;
        lines += log.model->rowCount();
        // The list runs from new to old, so the last log that gets here is the oldest.
        oldest = &log;
    }
    // With a limit of 1000, logs of 600 and 700 lines exceed it together, and the older one is
    // saved.
    if (lines <= m_logs.first().model->getMaxLines())
        return;

    const LogModel& log = *oldest->model;
    // The task gets copies of the text and the folder, so the model may change or be deleted
    // meanwhile.
    m_saving = makeShared<FallibleTask>(
        std::bind_front(&saveLogInParts, log.toPlainText(), log.getMaxLines(), QDir(log.gameFolder())));
    connect(m_saving.get(), &Task::finished, this, [this, log = *oldest] { saved(log); });
    m_saving->start();
}

void EndedLogs::saved(const EndedLog& log)
{
    // Emptied first, or the `limit()` below would return at once.
    const Task::Ptr task = std::exchange(m_saving, nullptr);
    if (!task->wasSuccessful()) {
        qWarning() << "Could not save the log of a game:" << task->failReason();
        // Without this mark, `limit()` would choose the same log again immediately.
        for (EndedLog& other : m_logs)
            other.hasFailed |= other.model == log.model;
    } else if (log.model && !log.model->isShown()) { // a window may have opened meanwhile
        log.model->clearAndSetSavedFile(endedGameLogPath(1));
        m_logs.removeIf([&](const EndedLog& other) { return other.model == log.model; });
    }
    limit();
}
