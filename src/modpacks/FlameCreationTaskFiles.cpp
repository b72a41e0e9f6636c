// SPDX-License-Identifier: GPL-3.0-or-later
// The part of `FlameCreationTask` that installs the files of the manifest.
#include "modpacks/FlameCreationTask.h"

#include "core/AppServices.h"
#include "core/DisabledName.h"
#include "core/FileSystem.h"
#include "modpacks/FlameFileResolvingTask.h"
#include "modpacks/PackQuestions.h"
#include "modplatform/Hashing.h"
#include "modplatform/ResourceRecords.h"
#include "net/Download.h"
#include "net/NetJob.h"
#include "resources/ResourceUtils.h"
#include "resources/World.h"
#include "tasks/WorkerTask.h"

namespace {

// Returns the path below the game folder for the enabled file. `chooseOptionalFiles` offers these
// texts and `isEnabled` searches for them in the answer, so both must build them here.
QString flameFilePath(const Flame::ManifestFile& file)
{
    return file.targetFolder + '/' + file.version.fileName;
}

/// Returns an empty text for types without a folder of their own.
QString folderFor(ModPlatform::ResourceType type)
{
    switch (type) {
    case ModPlatform::ResourceType::Mod:
        return "mods";
    case ModPlatform::ResourceType::ResourcePack:
        return "resourcepacks";
    case ModPlatform::ResourceType::ShaderPack:
        return "shaderpacks";
    case ModPlatform::ResourceType::DataPack:
        return "datapacks";
    case ModPlatform::ResourceType::TexturePack:
        return "texturepacks";
    case ModPlatform::ResourceType::WorldSave:
        return "saves";
    // `moveToTypeFolders` leaves such files where they are.
    default:
        return {};
    }
}

// What the worker found out. It is returned as a result, and `validateOtherResources` copies it
// into the task once the worker has ended.
struct MovedFiles
{
    QSet<int> mods; ///< their ids
    bool hasDataPacks = false;
    QStringList failedWorlds;
};

/// Moves the files into the folders of their types, and unpacks worlds. `files` has their paths by id.
MovedFiles moveToTypeFolders(const QDir& game, const QMap<int, QString>& files, const IsAborted& isAborted)
{
    MovedFiles moved;
    // An abort takes effect between two files. Those already moved are not moved back.
    for (auto file = files.begin(); file != files.end() && !isAborted(); ++file) {
        QString path = game.filePath(*file);
        const ModPlatform::ResourceType type = ResourceUtils::identify(QFileInfo(path));
        const QString folder = folderFor(type);
        if (type == ModPlatform::ResourceType::Mod)
            moved.mods += file.key();
        moved.hasDataPacks = moved.hasDataPacks || type == ModPlatform::ResourceType::DataPack;
        // The first part of the path is the folder: "mods/pack.zip" with the type of a resource
        // pack becomes "resourcepacks/pack.zip". The rest of the path stays, so a disabled file is
        // still disabled after the move.
        if (!folder.isEmpty() && folder != file->section('/', 0, 0)) {
            const QString rightPath = game.filePath(folder + '/' + file->section('/', 1));
            qDebug() << "Moving" << path << "to" << rightPath;
            QFile::remove(toggledName(rightPath)); // a copy from the overrides, disabled or enabled
            // `path` changes only if the move worked, so that worlds are then read from where the
            // archive really lies.
            if (FS::move(path, rightPath))
                path = rightPath;
        }
        if (type == ModPlatform::ResourceType::WorldSave) {
            // An archive may hold several worlds. One that can't be installed is noted by name and
            // does not stop the others.
            for (const World& world : World::allIn(QFileInfo(path))) {
                if (!world.install(game.filePath("saves"), {}, isAborted))
                    moved.failedWorlds += world.name();
            }
        }
    }
    return moved;
}

} // namespace

// Each step needs the ones before it. The question about optional files shows names, which
// `resolveFiles` finds; the answer decides under which name a file is installed; and the types can
// be read from the files once they are there.
bool FlameCreationTask::installManifestFiles()
{
    if (!resolveFiles() || !chooseOptionalFiles())
        return false;
    // The player's files are copied after the downloads, so that a failed download does not lose them.
    const auto blockedMods = askForBlockedMods();
    // An empty list of blocked mods still counts as an answer here, while no list at all ends the
    // installation. The copied files must be in place before `validateOtherResources`, which looks
    // into them as well.
    return blockedMods && downloadFiles() && copyBlockedMods(*blockedMods) && validateOtherResources() &&
           writeModMetadata();
}

// Lets the resolver work on a copy of `m_pack`, which then contains just the files that
// `keepUnchangedFiles` has not taken out.
bool FlameCreationTask::resolveFiles()
{
    const auto resolver = makeShared<Flame::FileResolvingTask>(m_pack);
    if (!runPartAllowingFailure(resolver))
        return false;
    if (!resolver->wasSuccessful()) {
        m_errorMessage = tr("Unable to resolve mod IDs:\n%1").arg(resolver->failReason());
        return false;
    }
    m_pack.files = resolver->resolvedManifest().files;
    // A file that the answer of CurseForge lacked has no name. It must go now, because its path
    // would be merely that of its folder, such as "mods/".
    m_pack.files.removeIf([this](const auto& entry) {
        const Flame::ManifestFile& file = entry.value();
        const bool isGone = file.version.fileName.isEmpty();
        if (isGone)
            logWarning(tr("CurseForge does not have file %1 of project %2 any more. The pack comes without it.")
                           .arg(file.fileId)
                           .arg(file.projectId));
        return isGone;
    });
    return true;
}

// Asks only if there are optional files. Has to run after `resolveFiles`, because the player
// chooses among file names.
bool FlameCreationTask::chooseOptionalFiles()
{
    QStringList optionalFiles;
    for (const Flame::ManifestFile& file : std::as_const(m_pack.files)) {
        if (!file.isRequired)
            optionalFiles += flameFilePath(file);
    }
    if (optionalFiles.isEmpty())
        return true;
    const auto selected = ask([&] { return PackQuestions::current().chooseOptionalFiles(m_parent, optionalFiles); });
    if (selected)
        m_selectedOptionalMods = *selected;
    // An answer without any file is valid: the optional files are then all installed as disabled.
    // Only a missing answer ends the installation.
    return selected.has_value();
}

/// Returns all paths to which `moveToTypeFolders` may have moved the file. Leaves out worlds, which belong to the
/// player.
QStringList FlameCreationTask::possiblePaths(const Flame::ManifestFile& file)
{
    QStringList paths;
    for (const char* folder : {"mods/", "resourcepacks/", "shaderpacks/", "datapacks/", "texturepacks/"}) {
        // Without this check, a file without a name would yield the folders themselves as its
        // paths.
        if (!file.version.fileName.isEmpty())
            paths += folder + file.version.fileName;
    }
    return paths;
}

// For an optional file the choice of the player counts. A required one is enabled unless
// `installPathFor` gives it another path than its own, which lets a file that the player has
// disabled stay so in an update.
bool FlameCreationTask::isEnabled(const Flame::ManifestFile& file) const
{
    if (!file.isRequired)
        return m_selectedOptionalMods.contains(flameFilePath(file));
    QString path = flameFilePath(file);
    // The old version of a file may lie in another folder than the manifest suggests. An archive
    // listed for "mods" can have been moved to "resourcepacks", and has to be looked up there.
    for (const QString& other : possiblePaths(file)) {
        if (m_installedFiles.has(other))
            path = other;
    }
    return m_installedFiles.installPathFor(path, QString::number(file.projectId)) == path;
}

QString FlameCreationTask::installPath(const Flame::ManifestFile& file) const
{
    const QString path = flameFilePath(file);
    return isEnabled(file) ? path : disabledName(path);
}

// Returns an empty list without a question if no file is blocked, and nothing if the player
// cancels.
std::optional<QList<BlockedMod>> FlameCreationTask::askForBlockedMods()
{
    QList<BlockedMod> mods;
    for (const Flame::ManifestFile& file : std::as_const(m_pack.files)) {
        if (!Flame::FileResolvingTask::isBlocked(file))
            continue;
        mods.append(Flame::FileResolvingTask::toBlockedMod(file));
        // A blocked file follows the same rule as a downloaded one, so an optional file that was
        // not chosen is copied as disabled.
        mods.last().installDisabled = !isEnabled(file);
    }
    if (mods.isEmpty())
        return mods;
    qWarning() << "Blocked mods found, displaying mod list";
    return ask(
        [&] { return PackQuestions::current().askForBlockedMods(m_parent, tr("Blocked mods found"), mods, "sha1"); },
        "Canceled");
}

// Goes through all files before the job starts, so a path that is not allowed ends the
// installation before the first download.
bool FlameCreationTask::downloadFiles()
{
    const auto job = makeShared<NetJob>(tr("Mod Download Flame"), AppServices::instance()->network());
    for (const Flame::ManifestFile& file : std::as_const(m_pack.files)) {
        const QString path = installPath(file);
        // The name of the file comes from an answer of the network, so the path is checked before
        // something is removed or written there.
        if (!checkGamePath(path))
            return false;
        // Comes before the check for blocked files, since a copy among the overrides must also
        // give way to a file that the player supplies.
        removeDuplicateOverride(path);
        if (Flame::FileResolvingTask::isBlocked(file))
            continue;
        const auto download = Net::ApiDownload::makeFile(QUrl(file.version.downloadUrl), gamePath(path));
        Hashing::addChecksum(*download, file.version.hashType, file.version.hash);
        job->addNetAction(download);
    }
    setStatus(tr("Downloading mods..."));
    return runJob(job);
}

/// Finds the types of files by their contents, as CurseForge only tells those of mods and worlds.
bool FlameCreationTask::validateOtherResources()
{
    QMap<int, QString> files;
    for (const Flame::ManifestFile& file : std::as_const(m_pack.files)) {
        // Files that CurseForge has named as mods are already in the right place. The paths are
        // worked out here, so that the worker needs nothing but its own copies.
        if (file.resourceType != ModPlatform::ResourceType::Mod)
            files.insert(file.fileId, installPath(file));
    }
    const auto moving =
        makeShared<WorkerTask<MovedFiles>>([game = QDir(gamePath()), files](const IsAborted& isAborted) {
            return moveToTypeFolders(game, files, isAborted);
        });
    if (!runPart(moving))
        return false;
    // `writeModMetadata` uses these ids to tell mods among the zip files, and `createInstance`
    // reads the flag for data packs.
    m_foundMods = moving->result().mods;
    m_hasDataPacks = moving->result().hasDataPacks;
    for (const QString& world : std::as_const(moving->result().failedWorlds))
        logWarning(tr("The world \"%1\" could not be installed.").arg(world));
    return true;
}

/// Writes metadata files, with which the mods can be updated later.
bool FlameCreationTask::writeModMetadata()
{
    QList<Packwiz::V1::Mod> records;
    for (const Flame::ManifestFile& file : std::as_const(m_pack.files)) {
        // A name that does not end with ".zip" counts as a mod. "pack.zip" needs its id in
        // `m_foundMods`, so a resource pack that was listed for "mods" gets no metadata.
        const bool isMod = !file.version.fileName.endsWith(".zip") || m_foundMods.contains(file.fileId);
        const bool hasRecord = !file.pack.projectId.isNull(); // false for further files of the same project
        if (file.targetFolder == "mods" && isMod && hasRecord)
            records += Packwiz::V1::createModFormat(file.pack, file.version);
    }
    if (records.isEmpty())
        return true;
    const QString path = gamePath("mods/.index");
    const auto writing = makeShared<WorkerTask<QString>>([path, records](const IsAborted& isAborted) {
        QDir().mkpath(path);
        const ResourceRecords index(path);
        QString failure;
        for (ResourceRecords::Record record : records) {
            if (isAborted())
                break;
            // A failure does not keep the remaining files from being written. The last reason is
            // the one that gets into the log.
            if (const QString reason = index.write(record); !reason.isEmpty())
                failure = reason;
        }
        return failure;
    });
    if (!runPart(writing))
        return false;
    // The mods work without metadata, so this is a warning and not the end of the installation.
    if (!writing->result().isEmpty())
        logWarning(tr("Could not write into %1: %2").arg(path, writing->result()));
    return true;
}
