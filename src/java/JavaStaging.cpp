// SPDX-License-Identifier: GPL-3.0-or-later
#include "java/JavaStaging.h"

#include "core/FileSystem.h"

#include <QTemporaryDir>

namespace {

/// For staging folders beside the runtimes. The search for Java does not look deep enough to find runtimes in them.
const QString stagingPrefix = ".install-";

QString replacedRuntimesFolder(const QString& staging)
{
    return FS::PathCombine(staging, "replaced");
}

/// Deletes a staging folder, but first restores a runtime that `commit` has replaced, if the new one is not in place.
void restoreAndRemoveStaging(const QString& staging)
{
    const bool isBeingDeleted = staging.endsWith(".old"); // a runtime in there may be incomplete
    constexpr auto all = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
    for (const QFileInfo& runtime : QDir(replacedRuntimesFolder(staging)).entryInfoList(all)) {
        const QString finalPath = FS::PathCombine(QFileInfo(staging).path(), runtime.fileName());
        const bool isMissed = !isBeingDeleted && !QFileInfo::exists(finalPath);
        if (isMissed && !FS::move(runtime.filePath(), finalPath))
            return;
    }
    FS::deleteInBackground(staging);
}

QString makeStaging(const QString& parent)
{
    constexpr auto folders = QDir::Dirs | QDir::Hidden | QDir::NoSymLinks;
    for (const QFileInfo& left : QDir(parent).entryInfoList({stagingPrefix + '*'}, folders)) {
        if (const StagingLock lock(left.filePath()); lock.isHeld())
            restoreAndRemoveStaging(left.filePath());
    }

    FS::ensureFolderPathExists(parent);
    QTemporaryDir staging(FS::PathCombine(parent, stagingPrefix + "XXXXXX"));
    staging.setAutoRemove(false);
    return staging.path();
}

} // namespace

JavaStaging::JavaStaging(const QString& finalPath)
    : m_finalPath(QDir::cleanPath(finalPath)), m_folder(makeStaging(QFileInfo(m_finalPath).path())), m_lock(m_folder)
{
}

JavaStaging::~JavaStaging()
{
    if (isValid())
        restoreAndRemoveStaging(m_folder);
}

QString JavaStaging::newRuntimePath() const
{
    return FS::PathCombine(m_folder, "new");
}

bool JavaStaging::commit()
{
    const QFileInfo current(m_finalPath);
    const StagingLock turn(current.path());
    if (turn.isHeldElsewhere()) // another launcher is moving its runtime there, and the two would mix
        return false;
    const bool isTaken = current.exists() || current.isSymLink();
    const QString aside = FS::PathCombine(replacedRuntimesFolder(m_folder), current.fileName());
    return (!isTaken || FS::move(m_finalPath, aside)) && FS::move(newRuntimePath(), m_finalPath);
}
