// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/PlatformPackTask.h"

#include "core/AppServices.h"
#include "core/DisabledName.h"
#include "core/FileCopy.h"
#include "core/FileSystem.h"
#include "core/FileTree.h"
#include "core/InheritedText.h"
#include "instances/InstanceImportTask.h"
#include "instances/InstanceList.h"
#include "meta/Index.h"
#include "meta/VersionList.h"
#include "modpacks/PackQuestions.h"
#include "modplatform/Override.h"
#include "modplatform/ResourceRecords.h"
#include "tasks/WorkerTask.h"

#include <QDirIterator>

namespace {

/// The player's settings in the game. An update does not replace them with those of the pack.
constexpr const char* gameSettingsFiles[] = {"options.txt", "servers.dat"};

/// Deletes the new version's copies of worlds that the player already has, as mixing their files would break them.
/// Returns all files of the worlds that the player has agreed to delete.
QStringList removeDuplicateWorlds(const QDir& staged, const QDir& installed, const QStringList& obsolete)
{
    QStringList worldFiles;
    for (const QFileInfo& world : installed.entryInfoList(QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot)) {
        const QString path = QDir::cleanPath(world.absoluteFilePath());
        QDirIterator files(path, QDir::Files | QDir::Hidden | QDir::System, QDirIterator::Subdirectories);
        // One obsolete file is enough to give up the whole world. The slash in the comparison
        // keeps "saves/World" from matching the files of "saves/World 2".
        const bool isObsolete = std::any_of(obsolete.begin(), obsolete.end(),
                                            [&path](const QString& file) { return file.startsWith(path + '/'); });
        if (!isObsolete && files.hasNext()) // otherwise only the empty folders of a deleted world are left
            FS::deletePath(staged.filePath(world.fileName()));
        // `hasNext` has not moved the iterator, so this starts at the first file. It also lists
        // what the game has added to the world since the installation, so that no half of a world
        // stays behind.
        while (isObsolete && files.hasNext())
            worldFiles += files.next();
    }
    return worldFiles;
}

/// Returns the name of the instance, with its folder if others have the same name, as copies do.
QString uniqueDisplayName(const BaseInstance& instance)
{
    const InstanceList& instances = *AppServices::instance()->instances();
    for (int row = 0; row < instances.count(); ++row) {
        // Compares addresses to skip the instance itself. If two instances are named "Pack", the
        // one with the id "Pack1" becomes "Pack" [Pack1], with the quotes around the name only.
        if (instances.at(row) != &instance && instances.at(row)->name() == instance.name())
            return QString("\"%1\" [%2]").arg(instance.name(), instance.id());
    }
    return '"' + instance.name() + '"';
}

} // namespace

PlatformPackTask::PlatformPackTask(const ExtractedPack& pack, QString type, QString index, QString recordFolder)
    : ModpackTask(pack.parent)
    , m_packId(pack.packId)
    , m_versionId(pack.versionId)
    , m_isTrusted(pack.isTrusted)
    , m_type(std::move(type))
    , m_index(std::move(index))
    , m_recordFolder(std::move(recordFolder))
{
    setStagingFolder(pack.stagingFolder);
    setGlobalSettings(pack.globalSettings);
    // Only notes which instance was requested. `confirmUpdate` turns overriding on once the player
    // has agreed, and the destructor relies on it being off until then.
    setOverridesExisting(false, pack.existingInstanceId);
}

// Unlocks the instance only if this task has locked it. When `confirmUpdate` finds that another
// task is updating the instance, `m_installed` is set as well, but `overridesExisting()` is still
// false, and the lock of the other task stays.
PlatformPackTask::~PlatformPackTask()
{
    if (overridesExisting() && m_installed)
        m_installed->setBeingUpdated(false);
}

// Only leads to the index until `unpack` moves it to the record folder.
QString PlatformPackTask::stagedIndex() const
{
    return FS::PathCombine(stagingFolder(), m_index);
}

bool PlatformPackTask::findInstalled()
{
    const InstanceList& instances = *AppServices::instance()->instances();
    BaseInstance* instance = instances.getInstanceById(existingInstanceId());
    // A requested id is final: if it is not found, there is no search by name. Without one, the
    // instance that is managed under the name of the pack comes first, then one that has this name
    // as its id.
    if (existingInstanceId().isEmpty()) {
        instance = instances.getInstanceByManagedName(originalName(), m_type);
        if (!instance)
            instance = instances.getInstanceById(originalName());
        // On another platform, the same pack has other file names, so that all old files would stay.
        const QString type = instance ? instance->getManagedPackType() : QString();
        // An instance without a managed type is accepted. The check only applies to an instance
        // that was guessed by name, not to a requested one.
        if (!type.isEmpty() && type != m_type)
            instance = nullptr;
    }
    m_installed = qobject_cast<MinecraftInstance*>(instance);
    return m_installed;
}

// The result is false in every case. Whether this is an update shows in `overridesExisting()`,
// which `confirmUpdate` sets. The index is read before the player is asked, so that nobody has to
// confirm an update to a pack that is unreadable.
bool PlatformPackTask::updateInstance()
{
    if (!findInstalled() || !readIndex() || !confirmUpdate())
        return false;
    qDebug() << "Will override instance!";
    // Has to come after `confirmUpdate`, which can look up `m_installed` again or clear it.
    m_installedFiles = InstalledFiles(QDir(m_installed->gameRoot()));
    const QString recordsPath = FS::PathCombine(m_installed->instanceRoot(), m_recordFolder);
    const QString installedIndex = FS::PathCombine(recordsPath, m_index);
    // Without the old index, `m_installedFiles` gets no entries, so the files of the old version
    // can't be told from those of the player.
    if (!QFileInfo::exists(installedIndex)) {
        ask([this] { return PackQuestions::current().askIfShouldUpdateWithoutIndex(m_parent); });
    } else if (const auto projects = keepUnchangedFiles(installedIndex)) {
        // The overrides are read from the lists that `unpack` wrote when the old version was
        // installed. The project ids come from the new version's downloads, so that only mods
        // which it brings itself are replaced.
        readInstalledOverrides(recordsPath);
        addReplacedPlayerMods(*projects);
    }
    return false;
}

/// Asks whether to update the instance. If so, nobody else can change it until this task is deleted.
bool PlatformPackTask::confirmUpdate()
{
    if (confirmsUpdate()) {
        const QString version = m_installed->getManagedPackVersionName();
        const QString versionText =
            version.isEmpty() ? QString() : inheritedText(" (version %1)", metaObject()).arg(version);
        const QString title = ": " + uniqueDisplayName(*m_installed) + versionText;
        // Taken before the question, as the instance can disappear while the dialog is open, which
        // makes `m_installed` null.
        const QString uuid = m_installed->uuid();
        // Turns a cancelled dialog into an optional without a value, so that `ask` can tell it
        // from the two real answers, to update and to create a new instance.
        const auto answer = ask([&]() -> std::optional<UpdateAnswer> {
            const UpdateAnswer given = InstanceQuestions::current().askIfShouldUpdate(m_parent, title);
            return given == UpdateAnswer::Cancelled ? std::nullopt : std::optional(given);
        });
        if (!answer)
            return false;
        if (!m_installed) // the folder of the instance was renamed
            m_installed = qobject_cast<MinecraftInstance*>(AppServices::instance()->instances()->getInstanceById(uuid));
        if (answer == UpdateAnswer::CreateNew)
            m_installed.clear();
        else if (m_installed && m_installed->isRunning() &&
                 !ask([&] { return InstanceQuestions::current().askIfShouldUpdateWhileRunning(m_parent); }))
            return false;
    }
    // Null after the choice of a new instance, but also if the instance was deleted while the
    // player was being asked. Overriding stays off in both cases.
    if (!m_installed)
        return false;
    // Checked after the questions, as another update can start while they are open. Nothing that
    // waits for the player may come between this check and the lock below.
    if (m_installed->isBeingUpdated()) {
        m_errorMessage = m_installed->beingUpdatedText();
        return false;
    }
    m_gameFolder = QFileInfo(m_installed->gameRoot()).fileName();
    m_installed->saveNow();
    // The lock and the overriding flag belong together, as the destructor only releases the lock
    // if the flag is set. The id is read again because it may differ from the requested one after
    // a renaming.
    m_installed->setBeingUpdated(true);
    setOverridesExisting(true, m_installed->id());
    return true;
}

void PlatformPackTask::readInstalledOverrides(const QString& recordsPath)
{
    QStringList files;
    for (const QString& list : overrideListNames())
        files += Override::readOverrides(list, recordsPath);
    // Keeps the player's settings out of the list of old files, even if the pack brought them.
    // Otherwise they would be deleted when the next version lacks them.
    for (const char* file : gameSettingsFiles)
        files.removeAll(file);
    for (const QString& file : std::as_const(files)) {
        if (!file.startsWith("mods/.index/")) // the record of a mod is needed as long as the mod is there
            m_installedFiles.add(file);
    }
}

/// Adds the mods of these projects that the player has installed or updated, which are in no list of the pack. The pack
/// installs them, too, and the game does not start with a mod that exists twice.
void PlatformPackTask::addReplacedPlayerMods(const QSet<QString>& projects)
{
    for (const ResourceRecords::Record& mod : ResourceRecords(m_installedFiles.game().filePath("mods/.index")).all()) {
        // Ids can be numbers or texts, depending on the platform, and are compared as texts.
        const QString project = mod.projectId.toString();
        // If the pack installed "a-1.jar" and the player updated it to "a-2.jar", the old index
        // only knows the first name. The project id connects "a-2.jar" with the file that the new
        // version brings, whatever its name is.
        if (projects.contains(project))
            m_installedFiles.add("mods/" + mod.filename, project);
    }
}

// Works in a fixed order: set the override folders aside, delete the rest, store the index, then
// list and place one folder after the other. The lists have to be written first, as placing a
// folder moves or deletes it.
bool PlatformPackTask::unpack(const QList<Overrides>& overrides)
{
    const QDir staging(stagingFolder());
    // Renames the folders first, as one may have the name of a folder that is created here, or be inside it.
    QStringList folders;
    for (const Overrides& each : overrides) {
        folders += staging.filePath(FS::temporaryCopyName());
        // An archive without this folder gets an empty one, so that `folders` and `overrides` keep
        // the same indexes and the game folder is created in any case.
        const bool isThere = each.folder.isEmpty() ? staging.mkdir(folders.last())
                                                   : FS::move(staging.filePath(each.folder), folders.last());
        // A link in place of the folder is refused, as its target could be outside of the archive.
        if (isThere && !QFileInfo(folders.last()).isSymLink())
            continue;
        m_errorMessage = each.error;
        return false;
    }
    // Has the index by its name but the folders by their paths, which is why the loop below
    // compares both.
    const QStringList kept = QStringList(m_index) + folders;
    for (const QFileInfo& entry :
         staging.entryInfoList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot)) {
        // An entry that can't be deleted ends the installation, as it would otherwise become part
        // of the instance.
        if (!kept.contains(entry.fileName()) && !kept.contains(entry.filePath()) && !FS::deletePath(entry.filePath())) {
            m_errorMessage = tr("Could not delete \"%1\" from the pack.").arg(entry.fileName());
            return false;
        }
    }

    const QString recordsPath = staging.filePath(m_recordFolder);
    staging.mkpath(m_recordFolder);
    FS::move(stagedIndex(), FS::PathCombine(recordsPath, m_index));
    for (qsizetype i = 0; i < overrides.size(); ++i) {
        Override::createOverrides(overrides[i].list, recordsPath, folders[i]);
        // Captures copies of the paths, as the function runs as a task of its own. The first
        // folder becomes the game folder by a move, and later ones are laid over it, so that the
        // last one wins where two have the same file.
        const auto placing = makeShared<WorkerTask<bool>>(
            [from = folders[i], to = gamePath(), isFirst = i == 0](const IsAborted& isAborted) {
                FS::removeLinksToOutside(from); // before downloads are written through them
                const bool isPlaced =
                    isFirst ? FS::move(from, to) : FS::overrideFolder(to, from, true) && FS::deletePath(from);
                return isPlaced && !isAborted();
            });
        if (!runPart(placing))
            return false;
        // `runPart` has succeeded here, but the file operations may still have failed, which only
        // the result tells.
        if (!placing->result()) {
            m_errorMessage = overrides[i].error;
            return false;
        }
    }
    // Only removes the pack's file if the player has one. A player without "servers.dat" still
    // gets that of the pack, and a new instance gets both files.
    for (const char* file : gameSettingsFiles) {
        if (overridesExisting() && m_installed && QFile::exists(FS::PathCombine(m_installed->gameRoot(), file)))
            QFile::remove(gamePath(file));
    }
    // Needs the final state of the game folder, after all overrides are merged and the settings
    // are removed.
    m_installedFiles.adjustStagedOverrides(QDir(gamePath()));
    return true;
}

void PlatformPackTask::removeDuplicateOverride(const QString& download)
{
    // For "mods/a.jar" this deletes "mods/a.jar.disabled", and the other way round. Nothing
    // happens if there is no such file.
    QFile::remove(gamePath(toggledName(download)));
}

bool PlatformPackTask::collectObsoleteFiles()
{
    if (!overridesExisting() || !m_installed)
        return true;
    const QDir game(m_installed->gameRoot());
    // Compares with the staged game folder, so a new file that is not there yet would make its old
    // counterpart look obsolete.
    for (const QString& file : m_installedFiles.obsoleteFiles(QDir(gamePath()))) {
        if (!scheduleToDelete(m_parent, game, file))
            return false;
    }
    // Has to follow the loop above, as `obsoleteFiles()` shows by then which worlds are to be
    // deleted. If "saves/World/level.dat" is among them, all other files of that world are added.
    // If none is, the old world stays and the new copy of it goes.
    const auto keeping = makeShared<WorkerTask<QStringList>>(
        [staged = gamePath("saves"), installed = FS::PathCombine(m_installed->gameRoot(), "saves"),
         obsolete = obsoleteFiles()] { return removeDuplicateWorlds(staged, installed, obsolete); });
    if (!runPart(keeping))
        return false;
    addObsoleteFiles(keeping->result());
    return true;
}

bool PlatformPackTask::keepAddedComponents(PackProfile& next)
{
    if (!overridesExisting() || !m_installed)
        return true;
    const auto pack = readPackComponents(FS::PathCombine(m_installed->instanceRoot(), m_recordFolder));
    // This first comparison only tells which packages are needed. It is made anew below, when
    // their metadata is loaded.
    const QStringList packages = AddedComponents(*m_installed, pack).packages();
    for (const QString& uid : packages) {
        const auto versions = AppServices::instance()->metadataIndex()->get(uid);
        if (!versions->isLoaded() && !runPartAllowingFailure(versions->getLoadTask(false)))
            return false;
    }
    // The instance can be deleted while the metadata loads. Then there are no added components
    // left to keep.
    if (!m_installed)
        return true;
    AddedComponents added(*m_installed, pack);
    added.addTo(next);
    addObsoleteFiles(added.obsoleteFiles());
    if (const QStringList skipped = added.skippedComponents(); !skipped.isEmpty())
        logWarning(
            tr("You have added or changed these components. They do not go with the new version of the pack, and "
               "were left out:\n%1")
                .arg(skipped.join('\n')));
    return true;
}

bool PlatformPackTask::promptForUntrustedMods(QStringList files)
{
    if (m_isTrusted)
        return true;
    // Finds what is in the folders at the time of the call. Downloads that are not in place yet
    // have to be passed in `files`.
    const QDir game(gamePath());
    for (const char* folder : {"mods", "coremods", "nilmods", "jarmods"}) { // the game runs the files in these folders
        constexpr auto options = QDirIterator::Subdirectories | QDirIterator::FollowSymlinks;
        // Lists files of any type, in subfolders too, as the name does not tell whether the game
        // loads a file. A folder that does not exist adds nothing.
        QDirIterator it(game.filePath(folder), QDir::Files | QDir::Hidden, options);
        while (it.hasNext())
            files += game.relativeFilePath(it.next());
    }
    // A pack without such files needs no question.
    return files.isEmpty() || ask([&] { return PackQuestions::current().askIfShouldTrustFiles(m_parent, files); });
}
