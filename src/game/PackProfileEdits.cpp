// SPDX-License-Identifier: GPL-3.0-or-later
// The functions of `PackProfile` that change the list, or return its mod loaders.
#include "core/FileCopy.h"
#include "core/FileSystem.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"
#include "meta/OneSixVersionFormat.h"
#include "meta/ProfileUtils.h"

#include <QUuid>

namespace {

// Edits the ordered component list of an instance and keeps three things in step: the rows that
// views see, the index by uid, and the patch files on disk. Installers put a jar or patch file in
// place first, then append a component for it, and save the list last. Edits that only touch the
// list schedule a save for later, while those that create or delete files go through
// saveAfterEdit(), whose result tells whether the list reached the disk. The queries at the end
// turn the enabled components into mod loaders.
VersionFilePtr newPatch(const QString& uid, const QString& name)
{
    auto patch = std::make_shared<VersionFile>();
    patch->uid = uid;
    patch->name = name;
    return patch;
}

// The "local" hint marks a jar that the instance stores itself. Without `fileName` the override
// stays empty, and the jar has to be stored under the file name of its coordinate, as
// installCustomJar() does.
LibraryPtr localLibrary(const GradleSpecifier& name, const QString& displayName, const QString& fileName = {})
{
    auto library = std::make_shared<Library>();
    library->name = name;
    library->displayNameOverride = displayName;
    library->fileNameOverride = fileName;
    library->hint = "local";
    return library;
}

// An empty list becomes `nullopt`, not an empty set of flags, so callers can tell "no loader" by
// testing the optional.
std::optional<ModPlatform::ModLoaderTypes> combineLoaders(const QList<ModPlatform::ModLoaderType>& loaders)
{
    if (loaders.isEmpty())
        return std::nullopt;
    return modLoaderTypesFromList(loaders);
}

} // namespace

// A row outside the list gives a null pointer. That includes -1, which becomes a huge number on
// its way through `unsigned long` and is out of range after the cast too. remove() relies on this
// for a uid that indexOf() did not find.
ComponentPtr PackProfile::getComponent(unsigned long row) const
{
    return m_components.value(qsizetype(row));
}

ComponentPtr PackProfile::getComponent(const QString& uid) const
{
    return m_componentIndex.value(uid);
}

// A null string means that the component is absent, so comparing the result with a version is
// false then and needs no check first.
QString PackProfile::getComponentVersion(const QString& uid) const
{
    const ComponentPtr component = getComponent(uid);
    return component ? component->getVersion() : QString();
}

// A uid must be non-empty and unique, as it is the key of the index. A refused component is only
// logged, and the list stays as it was. `row` can be from 0 to rowCount(), where rowCount()
// appends.
void PackProfile::insertComponent(int row, const ComponentPtr& component)
{
    const QString uid = component->getID();
    if (uid.isEmpty()) {
        qCWarning(instanceProfileC) << m_instance->name() << "| Attempt to add a component with empty ID!";
        return;
    }
    if (m_componentIndex.contains(uid)) {
        qCWarning(instanceProfileC) << m_instance->name() << "| Attempt to add a component that is already present!";
        return;
    }
    beginInsertRows({}, row, row);
    m_components.insert(row, component);
    // Both containers have to change between the begin and end calls, since a view may look up
    // components as soon as endInsertRows() notifies it.
    m_componentIndex.insert(uid, component);
    endInsertRows();
    connect(component.get(), &Component::dataChanged, this, &PackProfile::componentDataChanged);
    // The new component may need others that are not in the list yet.
    setResolutionRequired();
    scheduleSave();
}

void PackProfile::appendComponent(const ComponentPtr& component)
{
    insertComponent(rowCount(), component);
}

// Takes the component out of the list, saves that, and only then deletes its files. If the save or
// the deletion of the patch file fails, the component returns to its old row. The local shared
// pointer keeps it alive in between.
bool PackProfile::remove(int row)
{
    const ComponentPtr component = getComponent(row);
    if (!component)
        return false;
    const QString uid = component->getID();
    if (!component->isRemovable()) {
        qCWarning(instanceProfileC) << m_instance->name() << "| Patch" << uid << "is non-removable";
        return false;
    }
    beginRemoveRows({}, row, row);
    m_components.removeAt(row);
    m_componentIndex.remove(uid);
    endRemoveRows();
    // Undoes the connection from insertComponent(). Otherwise a later change of the removed
    // component would still reach this profile, and putting it back below would connect it twice.
    component->disconnect(this);
    setResolutionRequired(); // other components may need this one
    // The order matters: the patch file is deleted only once the saved list no longer names it, so
    // a crash between the two leaves an unused file, not a list with a missing one. The jar mods
    // go last, as a rollback could not bring them back.
    if (saveAfterEdit() && deleteFile(component->getFilename())) {
        deleteJarMods(*component);
        return true;
    }
    qCCritical(instanceProfileC) << m_instance->name() << "| Patch" << uid << "could not be removed";
    insertComponent(row, component);
    // The list without the component may already be on disk, so the restored one is saved at once
    // too.
    saveAfterEdit();
    return false;
}

// For an unknown uid getComponent() gives null, indexOf() gives -1, and the other overload returns
// false.
bool PackProfile::remove(const QString& uid)
{
    return remove(int(m_components.indexOf(getComponent(uid))));
}

// A file that does not exist counts as deleted, so a component without a patch file of its own can
// be removed.
bool PackProfile::deleteFile(const QString& path) const
{
    QFile file(path);
    if (!file.exists() || file.remove())
        return true;
    qCCritical(instanceProfileC) << m_instance->name() << "| File" << path
                                 << "could not be removed because:" << file.errorString();
    return false;
}

/// Deletes the jar mods of a removed component. Ignores errors, as unused jars do no harm.
void PackProfile::deleteJarMods(const Component& component) const
{
    const auto patch = component.getVersionFile();
    if (!patch)
        return;
    // Only local jar mods have a jar that was copied into the instance. The version file is still
    // available here, because the component object outlives its row.
    for (const LibraryPtr& jarMod : std::as_const(patch->jarMods)) {
        if (!jarMod->isLocal())
            continue;
        const QString jar = jarMod->jarPath(runtimeContext(), m_instance->jarModsDir());
        if (jar.isEmpty())
            qCWarning(instanceProfileC) << m_instance->name() << "| Jar mod" << jarMod->name.toString() << "has no jar";
        else
            deleteFile(jar);
    }
}

bool PackProfile::customize(int row)
{
    const ComponentPtr component = getComponent(row);
    if (!component)
        return false;
    if (!component->isCustomizable()) {
        qCDebug(instanceProfileC) << m_instance->name() << "| Patch" << component->getID() << "is not customizable";
        return false;
    }
    if (!component->customize()) {
        qCCritical(instanceProfileC) << m_instance->name() << "| Patch" << component->getID()
                                     << "could not be customized";
        return false;
    }
    saveAfterEdit();
    return true;
}

bool PackProfile::revertToBase(int row)
{
    const ComponentPtr component = getComponent(row);
    if (!component)
        return false;
    if (!component->isRevertible()) {
        qCDebug(instanceProfileC) << m_instance->name() << "| Patch" << component->getID() << "is not revertible";
        return false;
    }
    if (!component->revert()) {
        qCCritical(instanceProfileC) << m_instance->name() << "| Patch" << component->getID()
                                     << "could not be reverted";
        return false;
    }
    saveAfterEdit();
    return true;
}

// Swaps two rows. With A B C D, moving A up gives target 3: the first moveRow() makes B C D A, and
// the second takes D from row 2 to row 0, giving D B C A. Neighbours need just the first call.
// Moving the last component down, or the sole one either way, does nothing.
void PackProfile::move(int row, MoveDirection direction)
{
    const int last = rowCount() - 1;
    if (row < 0 || row > last)
        return;
    // Moving the first component up swaps it with the last one.
    const int target = direction == MoveDown ? std::min(row + 1, last) : row == 0 ? last : row - 1;
    // The other component is displaced as well, so both have to be moveable.
    if (target == row || !m_components[row]->isMoveable() || !m_components[target]->isMoveable())
        return;
    moveRow(row, target);
    if (target - row > 1)
        moveRow(target - 1, row);
    // The set of components is the same, so no new resolution is requested, but the launch profile
    // depends on their order.
    invalidateLaunchProfile();
    scheduleSave();
}

void PackProfile::moveRow(int from, int to)
{
    // Qt counts the destination in rows before the move and inserts in front of it, while
    // QList::move() takes the final index. Moving row 0 to row 3 thus needs 4 here, but moving row
    // 3 to row 0 needs 0.
    beginMoveRows({}, from, from, {}, to > from ? to + 1 : to);
    m_components.move(from, to);
    endMoveRows();
}

/// Called after edits that create or delete files. Saves the list at once, so that it matches them even after a crash.
bool PackProfile::saveAfterEdit()
{
    invalidateLaunchProfile();
    scheduleSave();
    saveNow();
    // A save that is still scheduled after saveNow() has not succeeded.
    return isSaveable() && !m_saveScheduled;
}

// Adds the component if it is missing. Otherwise it changes the version, and a customized
// component also loses its customization, as its own file would override the chosen version.
// Returns false only if that last part fails.
bool PackProfile::setComponentVersion(const QString& uid, const QString& version, bool important)
{
    const ComponentPtr component = getComponent(uid);
    if (!component) {
        Component::Data data;
        data.version = version;
        data.important = important;
        appendComponent(makeShared<Component>(this, uid, data));
        return true;
    }
    // Two different values: getVersion() is the version in effect, which the update action needs,
    // while the stored choice is what a failed change has to restore.
    const QString oldVersion = component->getVersion();
    const QString oldChoice = component->data().version;
    component->setVersion(version);
    // The new version is saved before revert() gives up the customization, so the list on disk
    // already has the choice that replaces it.
    if (component->isCustom() && !(saveAfterEdit() && component->revert())) {
        component->setVersion(oldChoice);
        return false;
    }
    component->setImportant(important);
    if (std::holds_alternative<UpdateActionLatestRecommendedCompatible>(component->getUpdateAction()))
        component->clearUpdateAction(); // the player has chosen a version now
    if (important) {
        // If linked components have not followed an earlier change yet, keep the old version of that change.
        if (!std::holds_alternative<UpdateActionImportantChanged>(component->getUpdateAction()))
            component->setUpdateAction(UpdateActionImportantChanged{oldVersion});
        resolve(Net::Mode::Online);
    }
    return true;
}

// The jars go into the folder where deleteJarMods() looks for them when the component is removed.
bool PackProfile::installJarMods(const QStringList& files)
{
    return installJars(files, m_instance->jarModsDir(), "jarmod", "jar mod",
                       [](VersionFile& patch, const LibraryPtr& jar) { patch.jarMods.append(jar); });
}

bool PackProfile::installAgents(const QStringList& files)
{
    return installJars(files, m_instance->getLocalLibraryPath(), "agent", "agent",
                       [](VersionFile& patch, const LibraryPtr& jar) { patch.agents.append({jar, {}}); });
}

// Copies each jar under a new name and wraps it in a component of its own. Stops at the first
// failure, but keeps the files installed before it. `addTo` puts the library into the right list
// of the patch; as a plain function pointer it takes only lambdas without captures.
bool PackProfile::installJars(const QStringList& files, const QString& folder, const QString& kind,
                              const QString& label, void (*addTo)(VersionFile& patch, const LibraryPtr& jar))
{
    if (!FS::ensureFolderPathExists(patchesFolder()) || !FS::ensureFolderPathExists(folder))
        return false;
    const auto install = [&](const QString& file) {
        // The random id keeps jars with equal names apart. For an id X and the kind "jarmod", the
        // file is X.jar, the uid custom.jarmod.X and the coordinate custom.jarmods:X:1. The player
        // sees the original name instead.
        const QString id = QUuid::createUuid().toString(QUuid::WithoutBraces);
        const QString fileName = id + ".jar";
        // The result of copyFile() tests true on an error.
        if (FS::copyFile(file, FS::PathCombine(folder, fileName)))
            return false;
        const QString name = QFileInfo(file).completeBaseName();
        const auto patch = newPatch("custom." + kind + '.' + id, name + " (" + label + ')');
        const GradleSpecifier coordinate("custom." + kind + "s:" + id + ":1");
        addTo(*patch, localLibrary(coordinate, name, fileName));
        return installPatch(patch);
    };
    const bool isComplete = std::all_of(files.begin(), files.end(), install);
    // saveAfterEdit() stands first so that it runs even after a failure, when some of the files
    // may have been installed.
    return saveAfterEdit() && isComplete;
}

// The coordinate is fixed, so there is one custom jar per instance and copying another overwrites
// its file. The uid is the artifact id, "customjar".
bool PackProfile::installCustomJar(const QString& file)
{
    const QString folder = m_instance->getLocalLibraryPath();
    if (!FS::ensureFolderPathExists(patchesFolder()) || !FS::ensureFolderPathExists(folder))
        return false;
    const GradleSpecifier coordinate("custom:customjar:1");
    if (FS::copyFile(file, FS::PathCombine(folder, coordinate.fileName()), {.overwrite = true}))
        return false;
    const QString name = QFileInfo(file).completeBaseName();
    const auto patch = newPatch(coordinate.artifactId(), name + " (custom jar)");
    patch->mainJar = localLibrary(coordinate, name);
    return installPatch(patch) && saveAfterEdit();
}

// Unlike installJars(), goes on after a file that could not be copied, and reports the failure at
// the end.
bool PackProfile::installComponents(const QStringList& files)
{
    if (!FS::ensureFolderPathExists(patchesFolder()))
        return false;
    bool isComplete = true;
    for (const QString& file : files) {
        const auto patch = ProfileUtils::parseJsonFile(QFileInfo(file), false);
        const QString path = patchFilePathForUid(patch->uid);
        if (path.isEmpty() || FS::copyFile(file, path)) {
            warnNotCopied(file, path);
            isComplete = false;
            continue;
        }
        appendComponent(makeShared<Component>(this, patch->uid, patch));
    }
    return saveAfterEdit() && isComplete;
}

bool PackProfile::installEmpty(const QString& uid, const QString& name)
{
    const auto patch = newPatch(uid, name);
    patch->version = "1";
    return installPatch(patch) && saveAfterEdit();
}

// Writes the patch file and appends its component, but does not save the list. Callers do that
// with saveAfterEdit(), once for all their patches.
bool PackProfile::installPatch(const std::shared_ptr<VersionFile>& patch)
{
    const QString path = patchFilePathForUid(patch->uid);
    if (path.isEmpty() || !isSaveable()) { // an unreadable list may contain this file
        warnNotCopied(patch->uid, path);
        return false;
    }
    const QByteArray data = OneSixVersionFormat::versionFileToJson(patch).toJson();
    FS::ensureFilePathExists(path);
    PSaveFile file(path);
    // A short write counts as a failure too. The component is appended only after commit(), so the
    // list gets no entry whose file was not written.
    if (!file.open(QIODevice::WriteOnly) || file.write(data) != data.size() || !file.commit()) {
        qCCritical(instanceProfileC) << m_instance->name() << "|" << path << file.errorString();
        return false;
    }
    appendComponent(makeShared<Component>(this, patch->uid, patch));
    return true;
}

void PackProfile::warnNotCopied(const QString& source, const QString& target) const
{
    qCWarning(instanceProfileC) << m_instance->name() << "| Component" << source << "could not be copied to target"
                                << target;
}

std::optional<ModPlatform::ModLoaderTypes> PackProfile::getModLoaders() const
{
    return combineLoaders(enabledModLoaders());
}

// Also includes loaders whose mods an enabled loader can run, unlike getModLoaders().
std::optional<ModPlatform::ModLoaderTypes> PackProfile::getSupportedModLoaders() const
{
    return combineLoaders(getModLoadersList());
}

QList<ModPlatform::ModLoaderType> PackProfile::getModLoadersList() const
{
    auto loaders = enabledModLoaders();
    // Adds `loader` when `runner` is enabled, and never twice. With Quilt alone the result is
    // Quilt, Fabric; with Fabric alone it stays Fabric, as the rule works in one direction only.
    const auto addIfRunBy = [&loaders](ModPlatform::ModLoaderType loader, ModPlatform::ModLoaderType runner) {
        if (loaders.contains(runner) && !loaders.contains(loader))
            loaders.append(loader);
    };
    addIfRunBy(ModPlatform::Fabric, ModPlatform::Quilt);
    if (getComponentVersion("net.minecraft") == "1.20.1") // later versions of the two do not share mods
        addIfRunBy(ModPlatform::Forge, ModPlatform::NeoForge);
    return loaders;
}

// Keeps the order of the component list. Disabled loaders and components that are no loaders are
// left out.
QList<ModPlatform::ModLoaderType> PackProfile::enabledModLoaders() const
{
    QList<ModPlatform::ModLoaderType> loaders;
    for (const ComponentPtr& component : m_components) {
        const auto loader = Component::KNOWN_MODLOADERS.constFind(component->getID());
        if (loader != Component::KNOWN_MODLOADERS.constEnd() && component->isEnabled())
            loaders.append(loader->type);
    }
    return loaders;
}
