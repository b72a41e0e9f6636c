// SPDX-License-Identifier: GPL-3.0-or-later
#include "instances/InstanceImportTask.h"

#include "appearance/IconList.h"
#include "appearance/IconUtils.h"
#include "core/AppServices.h"
#include "core/FileSystem.h"
#include "core/FileTree.h"
#include "core/INISettingsObject.h"
#include "core/StringUtils.h"
#include "formats/ArchiveReader.h"
#include "formats/ZipTasks.h"
#include "instances/InstanceCommands.h"
#include "instances/InstanceList.h"
#include "instances/InstanceQuestions.h"
#include "instances/NullInstance.h"
#include "modplatform/Hashing.h"
#include "net/Download.h"
#include "net/HttpMetaCache.h"
#include "net/NetJob.h"

#include <QRegularExpression>
#include <QWidget>

#include <algorithm>

namespace {

// Turns a modpack archive into an instance in the staging folder, as a chain of smaller tasks in
// which the success of one starts the next. The archive is downloaded if it is not local, its kind
// is recognised from its entry names on a worker thread, and it is extracted. A native instance
// then gets its settings cleaned up and its game files fetched, while the other kinds go to the
// installer registered for them. `m_part` holds the running task, so that an abort can reach it,
// and `m_kind` selects the path after the recognition.
constexpr char configName[] = "instance.cfg";

// All names but the native one are compared with the whole path, so they count only at the top of
// the archive: "manifest.json" is a Flame pack, "old/manifest.json" is nothing. A native settings
// file is found at any depth.
PackKind kindFromEntry(const QString& entryName)
{
    if (entryName == "modrinth.index.json")
        return PackKind::Modrinth;
    if (entryName == "bin/modpack.jar" || entryName == "bin/version.json")
        return PackKind::Technic;
    if (entryName == "manifest.json")
        return PackKind::Flame;
    return entryName.section('/', -1) == configName ? PackKind::Native : PackKind::Unknown;
}

/// Returns the name that is used in the log and in the keys of icons.
QString packKindKey(PackKind kind)
{
    switch (kind) {
    case PackKind::Native:
        return "Bellweir";
    case PackKind::Technic:
        return "Technic";
    case PackKind::Flame:
        return "Flame";
    case PackKind::Modrinth:
        return "Modrinth";
    case PackKind::Unknown:
        break;
    }
    return {};
}

/// Recognises the pack in an archive by the names of its entries. Packs can contain other packs and old instances, so
/// the one nearest to the top counts, and the first of several there.
struct ArchivedPack
{
    PackKind kind = PackKind::Unknown;
    QString prefix; ///< the folder to extract, with "/" at its end; empty for all
    // The number of folders above the file that identified the pack. Has no meaning while `kind`
    // is `Unknown`.
    qsizetype depth = 0;
    // Set by `recognize`, not by `detectPackFromEntry`.
    bool isReadable = false;
    QString whyUnreadable;

    void detectPackFromEntry(const QString& entryName)
    {
        const PackKind found = kindFromEntry(entryName);
        if (found == PackKind::Unknown)
            return;
        // Only a native instance may be in a folder of the archive.
        const QString folder = found == PackKind::Native ? entryName.chopped(qsizetype(strlen(configName))) : QString();
        // For "a/b/instance.cfg" the folder is "a/b/" and the depth 2. For "./instance.cfg" it is
        // 1 - 1 = 0, so such an archive counts as having the pack at its top, and the prefix stays
        // empty.
        const qsizetype folderDepth = folder.count('/') - (folder.startsWith("./") ? 1 : 0);
        if (kind == PackKind::Unknown || folderDepth < depth) {
            kind = found;
            prefix = folderDepth > 0 ? folder : QString();
            depth = folderDepth;
        }
    }
    // Once this is true, no further entry can change the result, since only a smaller depth
    // replaces a pack.
    bool isAtArchiveRoot() const { return kind != PackKind::Unknown && depth == 0; }
};

/// Removes links through which files of the game folder could later replace the settings and version files.
void removeUnsafeLinks(const QString& instance)
{
    // Without `Hidden`, names with a leading dot would be left out, and without `System`, broken
    // links on Unix.
    constexpr auto all = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
    // Links are tested first because `isDir` is also true for a link to a folder, and the search
    // would then continue in its target. Removing a link leaves the target alone.
    for (const QFileInfo& entry : QDir(instance).entryInfoList(all)) {
        if (entry.isSymLink())
            QFile::remove(entry.filePath());
        else if (entry.isDir())
            FS::removeLinksToOutside(entry.filePath());
    }
}

qsizetype longestLineLength(const QString& text)
{
    qsizetype longest = 0;
    // Goes through views of the text, so that no line of a possibly huge text is copied.
    for (const QStringView line : QStringView(text).tokenize(u'\n'))
        longest = std::max(longest, line.size());
    return longest;
}

/// Returns the length of all values, to reject settings that are too large. The notes may contain whole logs. They only
/// count by their longest line, as Qt cannot lay out one of 50 MB, or by their number of lines, as Qt needs over 100
/// bytes even for an empty one.
qsizetype totalValueLength(const INIFile& settings)
{
    qsizetype length = 0;
    for (auto value = settings.begin(); value != settings.end(); ++value) {
        const QString text = value->toString();
        // With a longest line of 5,000 characters, notes with 1,000 line breaks count max(5000,
        // 4000) = 5000, and with 2,000 line breaks 8000.
        length += value.key() == "notes" ? std::max(longestLineLength(text), 4 * text.count('\n')) : text.size();
    }
    return length;
}

// Runs on a worker thread, so it gets the path and returns a value instead of using the task.
ArchivedPack recognize(const QString& archivePath)
{
    ArchivedPack pack;
    BWRZip::ArchiveReader reader(archivePath);
    const bool isOpened = reader.parse([&pack](BWRZip::ArchiveReader::File* file, bool& stop) {
        pack.detectPackFromEntry(file->filename());
        stop = pack.isAtArchiveRoot();
        return true;
    });
    // Only selects the error message when no pack was found. A pack that was recognised is
    // extracted even if this is false.
    pack.isReadable = isOpened && !reader.endedEarly();
    if (pack.kind == PackKind::Unknown)
        pack.whyUnreadable = BWRZip::whyUnreadable(archivePath);
    return pack;
}

/// Adds the pack's icon to the icon list. Returns its key there, or an empty text when the pack has none.
QString installIcon(const QString& root, const QString& iconKey)
{
    // Every instance without an icon of its own has the key "default".
    if (iconKey.isEmpty() || iconKey == "default")
        return {};
    // An icon named after the key is preferred, then "icon.png" in the root, then the one in
    // "overrides".
    QString file = IconUtils::findBestIconIn(root, iconKey);
    if (file.isEmpty())
        file = IconUtils::findBestIconIn(root, "icon.png");
    if (file.isEmpty())
        file = IconUtils::findBestIconIn(FS::PathCombine(root, "overrides"), "icon.png");
    // The icon is stored under its key, whatever its file was called: "icon.png" with the key
    // "Flame_Test_Icon" becomes "Flame_Test_Icon.png". Without a file the name is not used.
    const QString name = iconKey + '.' + QFileInfo(file).suffix();
    return file.isEmpty() ? QString() : AppServices::instance()->icons()->installIcon(file, name);
}

} // namespace

InstanceImportTask::InstanceImportTask(const QUrl& url, bool trustedSource, QWidget* parent,
                                       QMap<QString, QString>&& extraInfo)
    : m_sourceUrl(url), m_trustedSource(trustedSource), m_parent(parent), m_extraInfo(std::move(extraInfo))
{
}

// An empty `existingInstanceId` means a new instance, as `processZipPack` tests the value and not
// whether the key is there.
InstanceImportTask::InstanceImportTask(const ModPlatform::IndexedVersion& pack, bool trustedSource, QWidget* parent,
                                       const QString& existingInstanceId)
    : InstanceImportTask(QUrl(pack.downloadUrl), trustedSource, parent,
                         {{"pack_id", pack.projectId.toString()},
                          {"pack_version_id", pack.fileId.toString()},
                          {"original_instance_id", existingInstanceId}})
{
    // Assigned here because a constructor that delegates to another one cannot initialise members
    // itself.
    m_hashType = pack.hashType;
    m_hash = pack.hash;
}

// Applies the same rules as `recognize`. It does not stop early, but that makes no difference to
// the result.
PackKind InstanceImportTask::kindOf(const QStringList& entries)
{
    ArchivedPack pack;
    for (const QString& name : entries)
        pack.detectPackFromEntry(name);
    return pack.kind;
}

bool InstanceImportTask::abort()
{
    // Returns false when no part is running. Otherwise this only passes the request on. For a part
    // started by `runPart`, this task ends when the part reports that it was aborted.
    return canAbort() && m_part && m_part->isRunning() && m_part->abort();
}

void InstanceImportTask::executeTask()
{
    setAbortable(true);
    if (m_sourceUrl.isLocalFile()) {
        m_archivePath = m_sourceUrl.toLocalFile();
        processZipPack();
    } else {
        setStatus(tr("Downloading modpack:\n%1").arg(m_sourceUrl.toDisplayString()));
        downloadFromUrl();
    }
}

// Connects everything before the start, as a part may finish while it is being started. Success is
// left to the caller, who must connect it before this call.
void InstanceImportTask::runPart(const Task::Ptr& part, const QString& problem)
{
    connect(part.get(), &Task::failed, this, [this, problem](const QString& reason) {
        emitFailed(problem.isEmpty() ? reason : StringUtils::withReason(problem, reason));
    });
    connect(part.get(), &Task::aborted, this, &InstanceImportTask::emitAborted);
    connect(part.get(), &Task::warningLogged, this, [this](const QString& line) { m_warnings += line; });
    // Keeps the part alive, since the callers only have a local pointer to it. This also gives up
    // the previous part.
    m_part = part;
    part->start();
}

void InstanceImportTask::downloadFromUrl()
{
    const AppServices* const app = AppServices::instance();
    const MetaEntryPtr entry = app->metacache()->entryOfLink("general", m_sourceUrl);
    // The archive is read from its place in the cache, so the path is known before the download
    // begins.
    m_archivePath = entry->getFullPath();

    const auto job = makeShared<NetJob>(tr("Modpack download"), app->network());
    const auto download = Net::ApiDownload::makeCached(m_sourceUrl, entry);
    if (Hashing::addChecksum(*download, m_hashType, m_hash))
        entry->markForRefetch(); // the copy of an earlier download may not have been checked
    job->addNetAction(download);
    connect(job.get(), &Task::succeeded, this, &InstanceImportTask::processZipPack);
    connect(download.get(), &Task::progress, this, &InstanceImportTask::setProgress); // the job only counts files
    connect(job.get(), &Task::stepProgress, this, &InstanceImportTask::propagateStepProgress);
    runPart(job);
}

void InstanceImportTask::processZipPack()
{
    setStatus(tr("Attempting to determine instance type"));
    qDebug() << "Attempting to create instance from" << m_archivePath;
    qDebug() << "Attempting to determine instance type";

    // Captures a copy of the path and not `this`, so the worker thread does not touch the task.
    const auto search = makeShared<WorkerTask<ArchivedPack>>([path = m_archivePath] { return recognize(path); });
    // Captures a plain pointer. A shared one, held by a connection of the same object, would keep
    // that object alive.
    connect(search.get(), &Task::succeeded, this, [this, search = search.get()] {
        const ArchivedPack pack = search->result();
        m_kind = pack.kind;
        // The key may be present with an empty value, which means that nothing is updated.
        const bool isUpdate = !m_extraInfo.value("original_instance_id").isEmpty();
        if (isUpdate && (m_kind == PackKind::Native || m_kind == PackKind::Technic)) // these become new instances
            emitFailed(tr("An instance can only be updated from a modpack of CurseForge or Modrinth."));
        else if (m_kind != PackKind::Unknown)
            extract(pack.prefix);
        else
            emitFailed(StringUtils::withReason(pack.isReadable
                                                   ? tr("Archive does not contain a recognized modpack type.")
                                                   : tr("Unable to open supplied modpack zip file."),
                                               pack.whyUnreadable));
    });
    runPart(search);
}

void InstanceImportTask::extract(const QString& prefix)
{
    qDebug() << qPrintable(packKindKey(m_kind) + ':') << true;

    setStatus(tr("Extracting modpack"));
    // The contents of a Technic pack belong in the game folder, so they go one level deeper than
    // those of the other kinds.
    const QString target =
        m_kind == PackKind::Technic ? FS::PathCombine(stagingFolder(), "minecraft") : stagingFolder();
    const auto extraction = makeShared<BWRZip::ExtractZipTask>(m_archivePath, QDir(target), prefix);
    propagateAsStep(extraction.get());
    // Queued, so the next step starts from the event loop, after the extraction has finished
    // emitting its signal.
    connect(extraction.get(), &Task::succeeded, this, &InstanceImportTask::extractFinished, Qt::QueuedConnection);
    runPart(extraction, tr("Failed to extract modpack"));
}

void InstanceImportTask::extractFinished()
{
    // No part runs while the settings are processed. `forwardTaskState` turns aborting on again
    // for the task that follows.
    setAbortable(false);
    if (m_kind != PackKind::Native) {
        installPack();
        return;
    }
    // Must come before the settings are read and written, because "instance.cfg" could itself be a
    // link to a file elsewhere.
    removeUnsafeLinks(stagingFolder());
    processBellweir();
}

/// Loads the instance in the staging folder, and resets what belongs only to the exported one. Does not save it.
std::unique_ptr<NullInstance> InstanceImportTask::loadAsNewInstance() const
{
    auto settings = std::make_unique<INISettingsObject>(FS::PathCombine(stagingFolder(), configName));
    // Keeps the resets below in memory, so that the caller writes them together with the name and
    // the icon.
    settings->suspendSave();
    auto instance = std::make_unique<NullInstance>(globalSettings(), std::move(settings), stagingFolder());
    instance->resetTimePlayed();
    instance->regenerateUuid();
    instance->setLinkedInstances({});
    instance->setShortcuts({}); // deleted with the instance, and an archive could name any file
    // The column widths, which Qt reads without checks: forged ones could crash the launcher.
    for (const char* list : {"mods", "datapacks", "resourcepacks", "shaderpacks", "texturepacks"})
        instance->settings()->getOrRegisterSetting(QString("UI/%1_Page/Columns").arg(list), "")->reset();
    return instance;
}

/// Asks the player whether the new instance may keep its commands. This task may be deleted meanwhile.
void InstanceImportTask::confirmCommands(INIFile& settings) const
{
    // Comes first, so that the player is only asked about commands that would run. This changes
    // `settings` even if there is no question.
    InstanceCommands::removeDisabled(settings);
    const QList<InstanceCommand> commands = InstanceCommands::of(settings);
    // The question only appears if there are commands and they are not trusted. That the source is
    // trusted does not count here. After the question only `settings` is used, which belongs to
    // the caller, so the task may be gone by then.
    if (!commands.isEmpty() && !m_trustsCommands &&
        !InstanceQuestions::current().askIfShouldKeepCommands(m_parent, commands))
        InstanceCommands::remove(settings);
}

void InstanceImportTask::processBellweir()
{
    const QFileInfo config(FS::PathCombine(stagingFolder(), configName));
    // The size is checked before the file is loaded, so an oversized one is never read into
    // memory.
    const bool isLoadable = config.isFile() && config.size() <= INIFile::maxFileSize;
    INIFile settings;
    const bool hasSettings = isLoadable && settings.loadFile(config.filePath());
    // Settings that could not be parsed do not fail here. They only skip the question and the
    // saving below.
    if (!isLoadable || totalValueLength(settings) > FS::maxReadSize) {
        emitFailed(tr("Archive does not contain a recognized modpack type."));
        return;
    }
    if (hasSettings) {
        // Becomes null if the task is deleted while the question is open. No member may be used
        // before this is checked.
        const QPointer<InstanceImportTask> alive(this);
        confirmCommands(settings);
        if (!alive)
            return;
        if (AppServices::instance()->isEnding()) { // the question was closed, not answered
            emitAborted();
            return;
        }
        // Written back before `loadAsNewInstance` reads the same file, or the commands that the
        // player rejected would return.
        if (!settings.saveFile(config.filePath())) {
            failToSaveSettings();
            return;
        }
    }
    const auto instance = loadAsNewInstance();
    instance->setName(name());
    // "default" means that no icon was chosen for the import, so the one from the archive is used.
    // If the archive has no image for it, its key is kept without the characters that file names
    // cannot have, as it may name an icon already in the list.
    if (iconKey() == "default") {
        const QString key = installIcon(stagingFolder(), instance->iconKey());
        setIconKey(key.isEmpty() ? FS::RemoveInvalidFilenameChars(instance->iconKey()) : key);
    }
    instance->setIconKey(iconKey());
    const bool isGame = InstanceList::isGame(instance->settings()->get("InstanceType").toString());
    if (!saveSettings(*instance)) { // the archive's own settings must not stay
        failToSaveSettings();
        return;
    }
    // Without a registered function, the import succeeds and downloads nothing.
    if (isGame && s_makeGameFilesTask)
        fetchGameFiles();
    else
        emitSucceeded();
}

void InstanceImportTask::failToSaveSettings()
{
    emitFailed(StringUtils::withReason(tr("The settings of the instance could not be saved."),
                                       FS::whyNotWritable(stagingFolder())));
}

// Does not use `runPart`, which would make the whole import fail with the download. Here the
// instance is already complete, so a failure becomes a warning, logged before the task succeeds.
void InstanceImportTask::fetchGameFiles()
{
    // Moves the ownership from the unique pointer to the shared one.
    m_part.reset(s_makeGameFilesTask(globalSettings(), stagingFolder()).release());
    connect(m_part.get(), &Task::succeeded, this, &InstanceImportTask::emitSucceeded);
    connect(m_part.get(), &Task::failed, this, [this](const QString& reason) {
        logWarning(tr("%1\n\nThe instance has been imported, but its first launch needs the internet.").arg(reason));
        emitSucceeded();
    });
    forwardTaskState(m_part.get());
    m_part->start();
}

/// Shows the part's progress as that of this task, with its abort button.
void InstanceImportTask::forwardTaskState(Task* part)
{
    propagateFromOther(part);
    connect(part, &Task::abortStatusChanged, this, &InstanceImportTask::setAbortable);
    connect(part, &Task::abortButtonTextChanged, this, &InstanceImportTask::setAbortButtonText);
    // Set at once, because the connected signal only reports later changes.
    setAbortable(true);
}

// Called for neither `Unknown`, which has failed before the extraction, nor `Native`, which has a
// path of its own.
void InstanceImportTask::installPack()
{
    ExtractedPack pack{.stagingFolder = stagingFolder(),
                       .isTrusted = m_trustedSource,
                       .globalSettings = globalSettings(),
                       .parent = m_parent,
                       .packId = m_extraInfo.value("pack_id"),
                       .versionId = m_extraInfo.value("pack_version_id"),
                       .existingInstanceId = m_extraInfo.value("original_instance_id")};
    // Tests for the key and not for its value, so ids from the caller are never replaced by
    // guesses from the address.
    if (m_kind == PackKind::Modrinth && !m_extraInfo.contains("pack_id")) {
        // "data/AbC/versions/XyZ/pack.mrpack" gives the pack "AbC" and the version "XyZ". Without
        // the folder after "versions", the version stays empty, and an address of another form
        // leaves both empty.
        static const QRegularExpression fileAddress("data/([^/]*)/versions(?:/([^/]*)/)?");
        // A caller that has already downloaded the file passes a local URL, so "link" is needed to
        // know where it came from.
        const auto ids = fileAddress.match(m_extraInfo.value("link", m_sourceUrl.toString()));
        pack.packId = ids.captured(1);
        pack.versionId = ids.captured(2);
    }

    if (m_kind != PackKind::Technic && iconKey() == "default") {
        // Gives keys such as "Modrinth_Test_Icon", so that packs of different kinds or names do
        // not share an icon.
        const QString key = installIcon(stagingFolder(), QString("%1_%2_Icon").arg(packKindKey(m_kind), name()));
        if (!key.isEmpty())
            setIconKey(key);
    }

    // Needs an installer registered for this kind. Otherwise the map returns an empty function,
    // and calling that throws an exception.
    const shared_qobject_ptr<InstanceTask> installer(s_installers[m_kind](pack).release());
    // The installer works in the same staging folder and takes over all choices made for this
    // task. They must be set before `runPart` starts it.
    installer->setStagingFolder(stagingFolder());
    installer->setGlobalSettings(globalSettings());
    installer->setName(*this);
    installer->setIconKey(iconKey());
    installer->setGroupName(groupName());
    installer->setConfirmsUpdate(confirmsUpdate());
    forwardTaskState(installer.get());
    // The installer is not committed itself, so it learns from this task when the instance has
    // been.
    connect(this, &InstanceTask::committed, installer.get(), &InstanceTask::committed);
    connect(installer.get(), &Task::succeeded, this, [this, task = installer.get()] {
        // Copied before this task reports success, so that whoever handles the signal finds the
        // installer's results here.
        setOverridesExisting(task->overridesExisting(), task->existingInstanceId());
        addObsoleteFiles(task->obsoleteFiles());
        emitSucceeded();
    });
    runPart(installer);
}
