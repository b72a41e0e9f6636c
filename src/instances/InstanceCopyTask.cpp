// SPDX-License-Identifier: GPL-3.0-or-later
#include "instances/InstanceCopyTask.h"

#include "core/FileSystem.h"
#include "core/FileTree.h"
#include "core/INISettingsObject.h"
#include "core/StringUtils.h"
#include "instances/InstanceCopyPrefs.h"
#include "instances/NullInstance.h"

#include <QtConcurrentRun>

namespace {

/// Shows each file that is done as progress, and ends the run when the copy is cancelled.
template <typename Operation, typename Signal>
void follow(Operation& operation, Signal fileDone, QPromise<std::error_code>& promise)
{
    QObject::connect(&operation, fileDone, [&operation, &promise] {
        promise.setProgressValue(promise.future().progressValue() + 1);
        if (promise.isCanceled())
            operation.stop();
    });
}

} // namespace

InstanceCopyTask::InstanceCopyTask(BaseInstance* source, const InstanceCopyPrefs& prefs)
    : m_sourceId(source->id())
    , m_sourceName(source->name())
    , m_sourceRoot(source->instanceRoot())
    , m_sourceGameRoot(source->gameRoot())
    , m_keepPlaytime(prefs.isKeepPlaytimeEnabled())
    , m_useSymLinks(prefs.isUseSymLinksEnabled())
    , m_linkRecursively(prefs.isLinkRecursivelyEnabled())
    , m_useHardLinks(m_linkRecursively && prefs.isUseHardLinksEnabled())
    , m_copySavesApart(m_linkRecursively && prefs.isDontLinkSavesEnabled() && prefs.isCopySavesEnabled())
    , m_useClone(prefs.isUseCloneEnabled())
{
    source->saveNow(); // the copy is made of what is on the disk
    QString leftOut = prefs.getSelectedFiltersAsRegex();
    if (m_useSymLinks || m_useHardLinks) // what the copy stores there must not reach the source
        leftOut += leftOut.isEmpty() ? "instance.cfg" : "|instance.cfg";
    qDebug() << "CopyFilters:" << leftOut;
    if (!leftOut.isEmpty())
        m_leftOut = Filters::regexp(QRegularExpression(leftOut, QRegularExpression::CaseInsensitiveOption));

    const auto showProgress = [this] { setProgress(m_watcher.progressValue(), m_watcher.progressMaximum()); };
    connect(&m_watcher, &QFutureWatcherBase::progressRangeChanged, this, showProgress);
    connect(&m_watcher, &QFutureWatcherBase::progressValueChanged, this, showProgress);
    // A cancelled copy comes here too, and not before its last file is done.
    connect(&m_watcher, &QFutureWatcherBase::finished, this,
            [this] { m_copy.isCanceled() ? copyAborted() : copyFinished(); });
}

InstanceCopyTask::~InstanceCopyTask()
{
    m_copy.cancel();
    m_copy.waitForFinished();
}

void InstanceCopyTask::executeTask()
{
    setStatus(tr("Copying instance %1").arg(m_sourceName));
    m_copy = QtConcurrent::run([this](Promise& promise) {
        if (m_useClone)
            promise.addResult(cloneFiles(promise));
        else if (m_useSymLinks || m_useHardLinks)
            promise.addResult(linkFiles(promise));
        else
            promise.addResult(copyFiles(promise));
    });
    m_watcher.setFuture(m_copy);
}

bool InstanceCopyTask::abort()
{
    if (!m_copy.isRunning())
        return false;
    m_copy.cancel();
    return true;
}

std::error_code InstanceCopyTask::copyFiles(Promise& promise) const
{
    FS::copy copy(m_sourceRoot, stagingFolder());
    copy.setFilter(m_leftOut).setLinkedFolders(FS::LinkedFolders::Enter);
    copy(true);
    promise.setProgressRange(0, int(copy.copiedCount()));
    follow(copy, &FS::copy::fileCopied, promise);
    copy();
    return copy.osError();
}

std::error_code InstanceCopyTask::cloneFiles(Promise& promise) const
{
    FS::clone clone(m_sourceRoot, stagingFolder());
    clone.setFilter(m_leftOut).setLinkedFolders(FS::LinkedFolders::Enter);
    if (!clone(true))
        return clone.osError();
    promise.setProgressRange(0, int(clone.clonedCount()));
    follow(clone, &FS::clone::fileCloned, promise);
    clone();
    return clone.osError();
}

std::error_code InstanceCopyTask::linkFiles(Promise& promise) const
{
    const QString saves = QDir(m_sourceRoot).relativeFilePath(m_sourceGameRoot + "/saves");
    const auto isSave = [saves](const QString& path) { return path == saves || path.startsWith(saves + '/'); };
    FS::copy copy(m_sourceRoot, stagingFolder());
    copy.setFilter(isSave).setWhitelistMode(true).setLinkedFolders(FS::LinkedFolders::Enter);
    if (m_copySavesApart)
        copy(true);

    FS::create_link link(m_sourceRoot, stagingFolder());
    link.setMaxDepth(m_linkRecursively ? -1 : 0)
        .setUseHardLinks(m_useHardLinks)
        .setLinkedFolders(FS::LinkedFolders::Enter)
        .setFilter([&](const QString& path) { return m_leftOut(path) || (m_copySavesApart && isSave(path)); });
    link(true);

    promise.setProgressRange(0, int(copy.copiedCount()) + link.plannedCount());
    follow(copy, &FS::copy::fileCopied, promise);
    follow(link, &FS::create_link::fileLinked, promise);
    if (!link()) {
        qDebug() << "Link Failed!" << link.osError().value() << link.osError().message().c_str();
        return link.osError();
    }
    if (m_copySavesApart)
        copy();
    return copy.osError();
}

void InstanceCopyTask::copyFinished()
{
    const std::error_code error = m_copy.result();
    if (error || !writeSettings()) {
        const QString reason = error ? qt_error_string(error.value()) : FS::whyNotWritable(stagingFolder());
        emitFailed(StringUtils::withReason(tr("Instance folder copy failed."), reason));
        return;
    }
    if (m_useSymLinks)
        allowLinks();
    emitSucceeded();
}

void InstanceCopyTask::copyAborted()
{
    emitFailed(tr("Instance folder copy has been aborted."));
}

/// Whether they are on the disk: without them, the copy would pass for its source, or for no instance at all.
bool InstanceCopyTask::writeSettings() const
{
    auto settings = std::make_unique<INISettingsObject>(stagingFolder() + "/instance.cfg");
    settings->suspendSave();
    NullInstance copy(globalSettings(), std::move(settings), stagingFolder());
    copy.setName(name());
    copy.setIconKey(iconKey());
    copy.regenerateUuid();
    if (!m_keepPlaytime)
        copy.resetTimePlayed();
    copy.setShortcuts({}); // those of the source start the source
    copy.setLinkedInstances(m_useSymLinks ? QStringList(m_sourceId) : QStringList());
    return saveSettings(copy);
}

/// The game follows links only to places that this file names.
void InstanceCopyTask::allowLinks() const
{
    const QString path = stagingFolder() + "/allowed_symlinks.txt";
    try {
        QByteArray allowed;
        if (QFile::exists(path)) {
            allowed = FS::read(path);
            if (!allowed.endsWith('\n'))
                allowed += '\n';
        }
        FS::writeOwn(path, allowed + m_sourceGameRoot.toUtf8() + '\n');
    } catch (const FS::FileSystemException& error) {
        qCritical() << "Failed to write symlink :" << error.what();
    }
}
