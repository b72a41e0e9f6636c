// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/FlameCreationTask.h"

#include "core/AppServices.h"
#include "core/DisabledName.h"
#include "core/Exception.h"
#include "core/FileSystem.h"
#include "core/HardwareInfo.h"
#include "core/SettingsObject.h"
#include "core/StringUtils.h"
#include "game/PackProfile.h"
#include "meta/Index.h"
#include "meta/VersionList.h"
#include "modpacks/PackLoaders.h"
#include "modplatform/FlameAPI.h"
#include "modplatform/FlameMod.h"
#include "modplatform/Override.h"
#include "modplatform/ResourceRecords.h"

#include <QJsonArray>

namespace {

/// An author whose name is part of the names of many packs.
constexpr char flameAuthorHandle[] = "SteveOfTheHills";

// Compares with case, so a name with "ftb" in small letters gets "flame". The author's handle is
// looked for first: a name that has both it and "FTB" gets "steve".
QString flameIconFor(const QString& packName)
{
    if (packName.contains(flameAuthorHandle))
        return "steve";
    return packName.contains("FTB") || packName.contains("Feed The Beast") ? "ftb_logo" : "flame";
}

} // namespace

FlameCreationTask::FlameCreationTask(const ExtractedPack& pack)
    : PlatformPackTask(pack, "flame", "manifest.json", "flame")
{
}

// Fills `m_pack`, which the other steps build on. `createInstance` calls this only if the manifest
// has not been loaded yet.
bool FlameCreationTask::readIndex()
{
    if (!readManifest(stagedIndex(), m_pack))
        return false;
    const QString written = m_pack.gameVersion;
    // The version is later set as that of the "net.minecraft" component and used to look for a
    // loader, where "1.20.1.." would match nothing. The loop makes it "1.20.1", however many dots
    // there are.
    while (m_pack.gameVersion.endsWith('.'))
        m_pack.gameVersion.chop(1);
    if (m_pack.gameVersion != written)
        logWarning(tr("Mysterious trailing dots removed from Minecraft version while importing pack."));
    return true;
}

// Turns the exceptions of `loadManifest` into `m_errorMessage` and false. After a failure
// `manifest` has its former content, as the assignment comes after the whole file was read.
bool FlameCreationTask::readManifest(const QString& path, Flame::Manifest& manifest)
{
    try {
        manifest = Flame::loadManifest(path);
        return true;
    } catch (const Exception& e) {
        m_errorMessage = tr("Could not understand pack manifest:\n%1").arg(e.what());
        return false;
    }
}

// Compares the installed version of the pack with `m_pack` by file id, so `m_pack` must have been
// read before. Files that both have are taken out of `m_pack.files` and thus not downloaded again.
// The old files are entered into `m_installedFiles`. Returns the projects of the new pack of which
// no file was kept, or nothing if the installation has to end.
std::optional<QSet<QString>> FlameCreationTask::keepUnchangedFiles(const QString& installedIndex)
{
    Flame::Manifest installed;
    // The names have to be found before the loop below, because `possiblePaths` returns no paths
    // for a file without a name.
    if (!readManifest(installedIndex, installed) || !resolveFileNames(installed))
        return {};
    QSet<QString> keptProjects; // a pack can have several files of one project
    for (const Flame::ManifestFile& file : std::as_const(installed.files)) {
        const QString project = QString::number(file.projectId);
        // The player may have left out an optional file that the pack now requires.
        const bool isNeededNow = !file.isRequired && m_pack.files.value(file.fileId).isRequired;
        // `remove` must not run for a file that is needed now, as that has to stay in
        // `m_pack.files` to be installed again. For a file that the new pack lacks, `remove` finds
        // nothing, so it is not kept.
        const bool isKept = !isNeededNow && m_pack.files.remove(file.fileId);
        if (isKept)
            keptProjects += project;
        // The manifest does not tell into which folder a file was moved, so the candidates are
        // tried until `add` accepts one. An optional file is entered by its disabled name.
        for (const QString& place : possiblePaths(file)) {
            if (m_installedFiles.add(file.isRequired ? place : disabledName(place), project,
                                     isKept ? InstalledFiles::Next::Unchanged : InstalledFiles::Next::Unknown))
                break;
        }
    }
    QSet<QString> newProjects;
    for (const Flame::ManifestFile& file : std::as_const(m_pack.files))
        newProjects += QString::number(file.projectId);
    // A project counts as kept as soon as one of its files is. If project 5 had files 10 and 11
    // and now has 10 and 12, file 10 is kept and 12 is new, but the project is not in the result.
    return newProjects - keptProjects;
}

/// Finds the file names, which the manifest lacks. Reads them from the metadata files of the mods, as CurseForge may
/// have deleted old files, and requests only the others from CurseForge. Returns false to end the installation.
bool FlameCreationTask::resolveFileNames(Flame::Manifest& installed)
{
    for (const ResourceRecords::Record& mod : ResourceRecords(m_installedFiles.game().filePath("mods/.index")).all()) {
        // `toInt` gives 0 for an id that is no number. An id of another provider may be a number
        // by chance, so the provider is compared too before the name is taken.
        const auto file = installed.files.find(mod.fileId.toInt());
        if (mod.provider == ModPlatform::ResourceProvider::CurseForge && file != installed.files.end())
            file->version.fileName = mod.filename;
    }
    QStringList ids;
    for (const Flame::ManifestFile& file : std::as_const(installed.files)) {
        if (file.version.fileName.isEmpty())
            ids += QString::number(file.fileId);
    }
    if (ids.isEmpty())
        return true;

    const Net::JsonRequest::Ptr request = FlameAPI::getFiles(ids);
    // A request that merely failed gets past this check. The list of files is then empty, and the
    // reason goes into the warning below, so the update goes on.
    if (!runPartAllowingFailure(request))
        return false;
    QString problem = request->failReason();
    const QJsonArray files = request->wasSuccessful() ? ResourceAPI::entriesOf(request->answer()) : QJsonArray();
    // An unreadable entry ends the loop, but the files read before it keep their names.
    try {
        for (const QJsonValue value : files) {
            const ModPlatform::IndexedVersion version = FlameMod::loadIndexedPackVersion(value.toObject());
            if (const auto file = installed.files.find(version.fileId.toInt()); file != installed.files.end())
                file->version = version;
        }
    } catch (const Exception& e) {
        problem = e.what();
    }
    // A file without a name does no harm if the new pack has it too, as its old copy is then not
    // an outdated one beside a new one.
    const bool areAllKnown = std::all_of(installed.files.begin(), installed.files.end(), [this](const auto& file) {
        return !file.version.fileName.isEmpty() || m_pack.files.contains(file.fileId);
    });
    if (!areAllKnown)
        logWarning(StringUtils::withReason(
            tr("Some files of the old version could not be looked up. They stay beside the new ones."), problem));
    return true;
}

// Works on the records of an installed pack in `recordsPath`. A manifest that can't be read costs
// the loaders after a warning, but the jar mods are still listed.
AddedComponents::Pack FlameCreationTask::readPackComponents(const QString& recordsPath) const
{
    AddedComponents::Pack pack;
    try {
        for (const Flame::ManifestLoader& entry : Flame::loadManifest(recordsPath + "/manifest.json").loaders) {
            // Takes the part before the first dash: "forge-47.2.0" is looked up as "forge".
            // Unknown loaders are left out.
            if (const PackLoader* const loader = findPackLoader(entry.id.section('-', 0, 0)))
                pack.loaders += loader->uid;
        }
    } catch (const Exception& e) {
        qWarning() << e.what();
    }
    for (const QString& path : Override::readOverrides("overrides", recordsPath)) {
        const QFileInfo file(path);
        // Accepts files directly in the folder: "jarmods/lib-1.2.jar" adds "lib-1.2", while
        // "jarmods/old/lib.jar" has the path "jarmods/old" and is skipped.
        if (file.path() == "jarmods") // as `createInstance` installs them
            pack.jarMods += file.completeBaseName();
    }
    return pack;
}

// Runs the steps in a fixed order and returns null at the first that fails. The overrides are
// unpacked before the files of the manifest are installed, because those replace copies of
// themselves among the overrides.
std::unique_ptr<MinecraftInstance> FlameCreationTask::createInstance()
{
    // A manifest that is already loaded must not be read again: that would bring back the files
    // that `keepUnchangedFiles` has removed, and they would be downloaded once more.
    const bool isRead = m_pack.isLoaded || readIndex();
    if (!isRead || !unpackOverrides() || !promptForUntrustedMods() || !findLoader() || !installManifestFiles() ||
        !collectObsoleteFiles())
        return nullptr;

    auto instance = createEmptyInstance();
    PackProfile* const components = instance->getPackProfile();
    components->setComponentVersion("net.minecraft", m_pack.gameVersion, true);
    // `m_loader` is also null if the manifest names loaders but none of them is known.
    if (m_loader)
        components->setComponentVersion(m_loader->uid, m_loaderVersion);
    installJarMods(*components, gamePath("jarmods"));

    instance->setName(nameOfInstance());
    instance->setIconKey(iconKeyOr(flameIconFor(m_pack.name)));
    // An update leaves the memory settings alone, so that it does not undo what the player has
    // set.
    if (!overridesExisting())
        setMemory(*instance->settings());
    if (m_hasDataPacks)
        instance->settings()->set("GlobalDataPacksEnabled", true); // else the player would not see them
    // Without the id of the pack, its name is recorded but no version. Otherwise both ids are
    // stored with the name and version from the manifest.
    if (m_packId.isEmpty())
        instance->setManagedPack("flame", {}, name(), {}, {});
    else
        instance->setManagedPack("flame", m_packId, m_pack.name, m_versionId, m_pack.version);
    return keepAddedComponents(*components) ? saveInstance(std::move(instance)) : nullptr;
}

// Checks the folder that the manifest names before anything is moved. An empty name skips both
// checks.
bool FlameCreationTask::unpackOverrides()
{
    QString folder = m_pack.overrides;
    // The folder is text from the pack. One such as "../../other" would lead out of the staging
    // folder, so it ends the installation before a path is built from it.
    if (!folder.isEmpty() && !FS::isInside(stagingFolder(), folder)) {
        m_errorMessage = tr("The overrides has a path that leads to an arbitrary location (%1). This is a security "
                            "risk and isn't allowed.")
                             .arg(folder);
        return false;
    }
    if (!folder.isEmpty() && !QFileInfo(FS::PathCombine(stagingFolder(), folder)).isDir()) {
        logWarning(tr("The specified overrides folder (%1) is missing. Maybe the modpack was already used before?")
                       .arg(folder));
        // A missing folder is no reason to stop, as the files of the manifest can be installed
        // without it. The name is cleared after the warning, which shows it.
        folder.clear();
    }
    return unpack({{folder, "overrides", tr("Could not rename the overrides folder:\n%1").arg(folder)}});
}

/// If the pack names several loaders, uses the last one.
bool FlameCreationTask::findLoader()
{
    for (const Flame::ManifestLoader& entry : std::as_const(m_pack.loaders)) {
        // Splits at the first dash, since the version may have dashes too:
        // "neoforge-1.20.1-47.1.79" gives "neoforge" and "1.20.1-47.1.79". An id without a dash
        // counts as unknown.
        const qsizetype dash = entry.id.indexOf('-');
        const PackLoader* const loader = dash < 0 ? nullptr : findPackLoader(QStringView(entry.id).left(dash));
        if (!loader) {
            logWarning(tr("Unknown mod loader in manifest: %1").arg(entry.id));
            continue;
        }
        m_loader = loader;
        m_loaderVersion = entry.id.mid(dash + 1);
        const QString gamePrefix = "1.20.1-"; // only in versions of the first NeoForge
        // Leaves "47.1.79" of "1.20.1-47.1.79". Versions of other loaders are not touched, even if
        // they begin in the same way.
        if (m_loader->type == ModPlatform::NeoForge && m_loaderVersion.startsWith(gamePrefix))
            m_loaderVersion.remove(0, gamePrefix.size());
    }
    if (!m_loader)
        return true;
    // This happens for an id that ends with its first dash, such as "forge-". `emitFailed` ends
    // the task, so `isRunning` below is false and the caller gets false as well.
    if (m_loaderVersion.isEmpty())
        emitFailed(tr("No loader version set for modpack!"));
    // "recommended" is a placeholder that has to be replaced by a real version before
    // `createInstance` sets the component. Other versions are used as written.
    return isRunning() && (m_loaderVersion != "recommended" || getVersionForLoader());
}

/// Sets `m_loaderVersion` to the recommended version.
bool FlameCreationTask::getVersionForLoader()
{
    const auto list = AppServices::instance()->metadataIndex()->get(m_loader->uid);
    // A list that has been loaded before is used as it is. Otherwise the local copy is read, and a
    // failure of that ends the installation with a message that names the loader.
    if (!list->isLoaded()) {
        const Task::Ptr loading = list->loadTask(Net::Mode::Offline);
        if (!runPartAllowingFailure(loading))
            return false;
        if (!loading->wasSuccessful()) {
            m_errorMessage = StringUtils::withReason(tr("Failed to get local metadata index for %1").arg(m_loader->uid),
                                                     loading->failReason());
            return false;
        }
    }
    // For a loader with a `minimumGameVersion`, the search gets an empty game version instead of
    // that of the pack. An empty result means that no version was found.
    m_loaderVersion = newestLoaderVersion(*list, m_loader->minimumGameVersion ? QString() : m_pack.gameVersion, true);
    if (m_loaderVersion.isEmpty())
        m_errorMessage = tr("Failed to find version for %1 loader").arg(m_loader->name);
    return !m_loaderVersion.isEmpty();
}

/// Returns the name for the instance. An update keeps the old name, unless that contains the pack's version. The caller
/// then passes the new name, or the old one if it does not know the new version.
QString FlameCreationTask::nameOfInstance() const
{
    if (!overridesExisting() || !installed())
        return name();
    const QString oldName = installed()->name();
    const QString oldVersion = installed()->getManagedPackVersionName();
    // Suppose the instance is called "Pack 1.0" and its version is 1.0. The name would be wrong
    // after the update, so it is not kept. If the caller still passes "Pack 1.0", the new name is
    // made with the version from the manifest.
    if (!containsVersion(oldName, oldVersion))
        return oldName;
    return name() == oldName ? withNextVersion(oldName, oldVersion, m_pack.version) : name();
}

void FlameCreationTask::setMemory(SettingsObject& settings)
{
    // `loadManifest` reads a missing value as 0, and then the settings stay as they are. Negative
    // values must stop here too, because the cast below would turn them into huge ones.
    if (m_pack.recommendedRam < 1)
        return;
    auto memory = quint64(m_pack.recommendedRam);
    // With 16000 MiB of RAM the limit is 14400, so a pack that recommends 15000 gets 14400 and one
    // that recommends 8000 gets 8000.
    const auto limit = quint64(double(HardwareInfo::totalRamMiB()) * 0.9);
    if (limit > 0 && memory > limit) { // 0 if the memory is unknown
        logWarning(tr("The recommended memory of the modpack exceeds 90% of your system RAM—reducing it from %1 MiB to "
                      "%2 MiB!")
                       .arg(memory)
                       .arg(limit));
        memory = limit;
    }
    settings.set("OverrideMemory", true);
    // The cast loses nothing, as the value is at most the recommended one, which was read as an
    // int.
    settings.set("MaxMemAlloc", int(memory));
}
