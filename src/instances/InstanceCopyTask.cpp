// SPDX-License-Identifier: GPL-3.0-or-later
#include "instances/InstanceCopyTask.h"

#include "core/FileSystem.h"
#include "core/FileTree.h"
#include "core/INISettingsObject.h"
#include "core/StringUtils.h"
#include "instances/NullInstance.h"

namespace {

bool makesHardLinks(const InstanceCopyPrefs& prefs)
{
    return prefs.isLinkRecursivelyEnabled() && prefs.isUseHardLinksEnabled();
}

bool makesLinks(const InstanceCopyPrefs& prefs)
{
    return prefs.isUseSymLinksEnabled() || makesHardLinks(prefs);
}

/// Creates the files of the copy on a worker thread, which may outlive the task.
struct FileWork
{
    const QString source;
    const QString saves; ///< relative to the source
    const QString target;
    const InstanceCopyPrefs prefs;
    const Filter excluded; ///< for paths relative to the source
    const IsAborted isAborted;
    const ReportProgress report;
    qint64 done = 0;

    std::error_code copyFiles();
    std::error_code linkFiles();
    std::error_code cloneFiles();

    /// Ignores files that vanish, as the game may be running in the source.
    template <typename Operation>
    Operation& prepare(Operation& operation) const
    {
        return operation.setLinkedFolderHandling(FS::LinkedFolders::Enter).setFilesMayVanish(true).setAbort(isAborted);
    }

    /// Reports the progress after each file.
    template <typename Operation, typename Signal>
    void follow(Operation& operation, Signal fileDone, qint64 total)
    {
        report({}, 0, total);
        QObject::connect(&operation, fileDone, [this, total] { report({}, ++done, total); });
    }
};

std::error_code FileWork::copyFiles()
{
    FS::copy copy(source, target);
    prepare(copy).setFilter(excluded);
    copy(true);
    follow(copy, &FS::copy::fileCopied, copy.copiedCount());
    copy();
    return copy.osError();
}

std::error_code FileWork::cloneFiles()
{
    FS::clone clone(source, target);
    prepare(clone).setFilter(excluded);
    if (!clone(true))
        return clone.osError();
    follow(clone, &FS::clone::fileCloned, clone.clonedCount());
    clone();
    return clone.osError();
}

std::error_code FileWork::linkFiles()
{
    const bool isRecursive = prefs.isLinkRecursivelyEnabled();
    const bool copiesSaves = isRecursive && prefs.isDontLinkSavesEnabled() && prefs.isCopySavesEnabled();
    const auto isSave = [this](const QString& path) { return path == saves || path.startsWith(saves + '/'); };
    FS::copy copy(source, target);
    prepare(copy).setFilter(isSave).setWhitelistMode(true);
    if (copiesSaves)
        copy(true);

    FS::create_link link(source, target);
    prepare(link)
        .setMaxDepth(isRecursive ? -1 : 0)
        .setUseHardLinks(makesHardLinks(prefs))
        .setFilter([&](const QString& path) { return excluded(path) || (copiesSaves && isSave(path)); });
    link(true);

    const qint64 total = copy.copiedCount() + link.plannedCount();
    follow(copy, &FS::copy::fileCopied, total);
    follow(link, &FS::create_link::fileLinked, total);
    if (!link()) {
        qDebug() << "Link Failed!" << link.osError().value() << link.osError().message().c_str();
        return link.osError();
    }
    if (copiesSaves)
        copy();
    return copy.osError();
}

} // namespace

InstanceCopyTask::InstanceCopyTask(BaseInstance* source, const InstanceCopyPrefs& prefs)
    : m_sourceId(source->id())
    , m_sourceName(source->name())
    , m_sourceRoot(source->instanceRoot())
    , m_sourceGameRoot(source->gameRoot())
    , m_prefs(prefs)
{
    source->saveNow(); // the files are copied from the disk
    QString excluded = prefs.getSelectedFiltersAsRegex();
    if (makesLinks(prefs)) // writing to a link would change the source
        excluded += excluded.isEmpty() ? "instance.cfg" : "|instance.cfg";
    qDebug() << "CopyFilters:" << excluded;
    if (!excluded.isEmpty())
        m_excluded = Filters::regexp(QRegularExpression(excluded, QRegularExpression::CaseInsensitiveOption));
}

void InstanceCopyTask::executeTask()
{
    setStatus(tr("Copying instance %1").arg(m_sourceName));
    setProgress(0, 0); // until the files are counted
    const QString saves = QDir(m_sourceRoot).relativeFilePath(m_sourceGameRoot + "/saves");
    const auto makeFiles = [source = m_sourceRoot, saves, target = stagingFolder(), prefs = m_prefs,
                            excluded = m_excluded](const IsAborted& isAborted, const ReportProgress& report) {
        FileWork work{source, saves, target, prefs, excluded, isAborted, report};
        const std::error_code error = prefs.isUseCloneEnabled() ? work.cloneFiles()
                                      : makesLinks(prefs)       ? work.linkFiles()
                                                                : work.copyFiles();
        if (isAborted()) // the last file may have created a deleted folder again
            FS::deletePath(target);
        return error;
    };
    m_work = std::make_unique<WorkerTask<std::error_code>>(makeFiles);
    connect(m_work.get(), &Task::progress, this, &InstanceCopyTask::setProgress);
    connect(m_work.get(), &Task::succeeded, this, &InstanceCopyTask::copyFinished);
    connect(m_work.get(), &Task::aborted, this, &InstanceCopyTask::copyAborted);
    m_work->start();
    setAbortable(true);
}

void InstanceCopyTask::copyFinished()
{
    setAbortable(false);
    const std::error_code error = m_work->result();
    if (error || !writeSettings()) {
        const QString reason = error ? qt_error_string(error.value()) : FS::whyNotWritable(stagingFolder());
        emitFailed(StringUtils::withReason(tr("Instance folder copy failed."), reason));
        return;
    }
    if (m_prefs.isUseSymLinksEnabled())
        writeAllowedSymlinks();
    emitSucceeded();
}

void InstanceCopyTask::copyAborted()
{
    setAbortable(false);
    emitFailed(tr("Instance folder copy has been aborted."));
}

/// Returns false when the settings could not be saved: the copy would appear as its source, or not at all.
bool InstanceCopyTask::writeSettings() const
{
    auto settings = std::make_unique<INISettingsObject>(stagingFolder() + "/instance.cfg");
    settings->suspendSave();
    NullInstance copy(globalSettings(), std::move(settings), stagingFolder());
    copy.setName(name());
    copy.setIconKey(iconKey());
    copy.regenerateUuid();
    if (!m_prefs.isKeepPlaytimeEnabled())
        copy.resetTimePlayed();
    copy.setShortcuts({}); // the source's shortcuts start the source
    copy.setLinkedInstances(m_prefs.isUseSymLinksEnabled() ? QStringList(m_sourceId) : QStringList());
    return saveSettings(copy);
}

/// Allows links to the source, as the game only follows links to the folders in this file.
void InstanceCopyTask::writeAllowedSymlinks() const
{
    const QString path = stagingFolder() + "/allowed_symlinks.txt";
    try {
        QByteArray allowed;
        if (QFile::exists(path)) {
            allowed = FS::read(path);
            if (!allowed.endsWith('\n'))
                allowed += '\n';
        }
        FS::writeReplacingLink(path, allowed + m_sourceGameRoot.toUtf8() + '\n');
    } catch (const FS::FileSystemException& error) {
        qCritical() << "Failed to write symlink :" << error.what();
    }
}
