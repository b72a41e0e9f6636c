// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/AddedComponents.h"

#include "core/AppServices.h"
#include "core/FileCopy.h"
#include "core/FileSystem.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"
#include "meta/Index.h"
#include "meta/ProfileUtils.h"
#include "meta/Version.h"
#include "meta/VersionList.h"

#include <algorithm>

namespace {

const QString gamePackage = "net.minecraft";

/// The name of the file that a jar mod was made from, without suffix. Empty for any other component.
QString jarModSourceName(const QString& uid, const VersionFilePtr& patch)
{
    const bool isJarMod = uid.startsWith("custom.jarmod.") && patch && patch->jarMods.size() == 1;
    return isJarMod ? patch->jarMods.first()->displayNameOverride : QString();
}

/// Whether a version exists. The list also contains versions that were requested but do not exist; these have no date.
bool isVersionKnown(const QString& uid, const QString& version)
{
    const auto versions = AppServices::instance()->metadataIndex()->get(uid)->versions();
    return std::any_of(versions.begin(), versions.end(), [&version](const auto& known) {
        return known->descriptor() == version && known->rawTime() > 0;
    });
}

/// Whether a version no longer exists. False as long as the service has not answered.
bool isWithdrawn(const QString& uid, const QString& version)
{
    const auto versions = AppServices::instance()->metadataIndex()->get(uid);
    return versions->isMissingOnServer() || (versions->isLoaded() && !isVersionKnown(uid, version));
}

/// Sorts the components by this order of their uids.
void reorderComponents(PackProfile& list, const QStringList& order)
{
    for (int row = 0; row < order.size(); ++row) {
        for (int from = int(list.components().indexOf(list.getComponent(order[row]))); from > row; --from)
            list.move(from, PackProfile::MoveUp);
    }
}

} // namespace

AddedComponents::AddedComponents(MinecraftInstance& installed, Pack pack)
    : m_installed(installed), m_pack(std::move(pack)), m_list(std::make_unique<PackProfile>(&installed))
{
    m_list->load();
    for (const ComponentPtr& component : m_list->components())
        m_entries += classifyComponent(component);
}

AddedComponents::~AddedComponents() = default;

AddedComponents::Entry AddedComponents::classifyComponent(const ComponentPtr& component)
{
    const QString uid = component->getID();
    Entry entry{component, QFileInfo(component->getFilename()).absoluteFilePath()};
    if (QFileInfo(entry.file).isFile())
        entry.patch = ProfileUtils::parseJsonFile(QFileInfo(entry.file), false);
    const QString source = jarModSourceName(uid, entry.patch);
    // Each name only counts once, as the player may have added another file of that name.
    entry.isJarModOfPack = !source.isEmpty() && m_pack.jarMods.removeOne(source);
    entry.isOfPack = entry.isJarModOfPack || uid == gamePackage || m_pack.loaders.contains(uid) ||
                     (component->data().dependencyOnly && !entry.patch);
    return entry;
}

QStringList AddedComponents::packages() const
{
    QStringList packages;
    for (const Entry& entry : m_entries) {
        if (entry.isOfPack || entry.patch)
            continue;
        packages += entry.component->getID();
        for (const Meta::Require& requirement : entry.component->data().cachedRequires) {
            if (requirement.equals.isEmpty())
                packages += requirement.uid;
        }
    }
    packages.removeDuplicates();
    return packages;
}

void AddedComponents::addTo(PackProfile& next)
{
    QStringList order;
    for (const Entry& entry : std::as_const(m_entries)) {
        const ComponentPtr kept = entry.isJarModOfPack ? replaceJarMod(entry, next, order) : keep(entry, next);
        if (!kept)
            continue;
        kept->setEnabled(entry.component->isEnabled());
        order += kept->getID();
    }

    QString previous;
    for (const ComponentPtr& component : next.components()) { // new components stay behind their predecessor
        const QString uid = component->getID();
        if (!order.contains(uid))
            order.insert(order.indexOf(previous) + 1, uid);
        previous = uid;
    }
    reorderComponents(next, order);
}

/// Returns the jar mod in `next` from the same source, or null.
ComponentPtr AddedComponents::replaceJarMod(const Entry& entry, const PackProfile& next, const QStringList& taken)
{
    m_obsoleteFiles += filesOf(entry);
    const QString source = jarModSourceName(entry.component->getID(), entry.patch);
    for (const ComponentPtr& candidate : next.components()) {
        const QString uid = candidate->getID();
        if (!taken.contains(uid) && jarModSourceName(uid, candidate->getVersionFile()) == source)
            return candidate;
    }
    return {};
}

/// Keeps a component where possible. Returns the one in `next` with the same uid, or null.
ComponentPtr AddedComponents::keep(const Entry& entry, PackProfile& next)
{
    const QString uid = entry.component->getID();
    const ComponentPtr fromPack = next.getComponent(uid);
    if (!entry.patch && (fromPack || entry.isOfPack))
        return fromPack;
    std::optional<Component::Data> data;
    if (!fromPack && !entry.isOfPack)
        data = findCompatibleData(entry, next);
    else if (fromPack && fromPack->getVersion() == entry.patch->version)
        data = fromPack->data();
    if (!data || !copyFiles(entry, next)) {
        backUpSkippedComponent(entry, next);
        return fromPack;
    }
    if (!fromPack)
        next.appendComponent(makeShared<Component>(&next, uid, *data));
    return next.getComponent(uid);
}

/// Returns the data of an added component for the next version, or nothing when they are incompatible.
std::optional<Component::Data> AddedComponents::findCompatibleData(const Entry& entry, const PackProfile& next) const
{
    const Component& component = *entry.component;
    const QStringList rivals = component.knownConflictingComponents();
    if (std::any_of(rivals.begin(), rivals.end(), [&next](const QString& uid) { return next.getComponent(uid); }))
        return {};
    const VersionFilePtr& patch = entry.patch;
    const bool isOfOldGame = patch && (patch->mainJar || component.data().dependencyOnly) && !hasSameGame(next);
    if (isOfOldGame || (patch && !patch->isReadable))
        return {};
    const Meta::RequireSet& requirements = patch ? patch->requirements : component.data().cachedRequires;
    const bool goesWithNext = std::all_of(requirements.begin(), requirements.end(),
                                          [&](const Meta::Require& requirement) { return isMet(requirement, next); });
    if (goesWithNext && (patch || !isWithdrawn(component.getID(), component.getVersion())))
        return component.data();
    if (patch)
        return {};

    const auto versions = AppServices::instance()->metadataIndex()->get(component.getID());
    const QString game = next.getComponentVersion(gamePackage);
    auto version = versions->getRecommendedForParent(gamePackage, game);
    if (!version)
        version = versions->getLatestForParent(gamePackage, game);
    if (!version)
        return {};
    Component::Data data;
    data.version = version->descriptor();
    return data;
}

bool AddedComponents::hasSameGame(const PackProfile& next) const
{
    return m_list->getComponentVersion(gamePackage) == next.getComponentVersion(gamePackage);
}

bool AddedComponents::isMet(const Meta::Require& requirement, const PackProfile& next) const
{
    if (const ComponentPtr other = next.getComponent(requirement.uid))
        return requirement.equals.isEmpty() || requirement.equals == other->getVersion();
    if (hasSameGame(next)) // the required component will be added again
        return true;
    const bool followsGame = requirement.uid == "net.fabricmc.intermediary" || requirement.uid == "org.quiltmc.hashed";
    return requirement.equals.isEmpty() &&
           (!followsGame || isVersionKnown(requirement.uid, next.getComponentVersion(gamePackage)));
}

/// The files of a custom component in its instance. The version file comes last, as it refers to the others.
QStringList AddedComponents::filesOf(const Entry& entry) const
{
    const VersionFile& patch = *entry.patch;
    const RuntimeContext& context = m_installed.runtimeContext();
    QStringList files;
    const auto addLocal = [&](const LibraryPtr& library, const QString& folder) {
        if (library && library->isLocal() && library->isActive(context))
            library->getApplicableFiles(context, files, files, files, files, folder);
    };
    for (const LibraryPtr& jarMod : patch.jarMods)
        addLocal(jarMod, m_installed.jarModsDir());
    for (const LibraryPtr& library : patch.libraries + patch.mavenFiles + QList<LibraryPtr>{patch.mainJar})
        addLocal(library, m_installed.getLocalLibraryPath());
    for (const Agent& agent : patch.agents)
        addLocal(agent.library, m_installed.getLocalLibraryPath());
    return files + QStringList(entry.file);
}

/// Copies the files of a custom component into the instance folder of the next version.
bool AddedComponents::copyFiles(const Entry& entry, const PackProfile& next) const
{
    if (!entry.patch)
        return true;
    const QStringList files = filesOf(entry);
    return std::all_of(files.begin(), files.end(), [&](const QString& file) {
        const QString copy =
            next.instance()->instanceRoot() + '/' + QDir(m_installed.instanceRoot()).relativeFilePath(file);
        return FS::ensureFilePathExists(copy) && !FS::copyFile(file, copy, {.overwrite = true});
    });
}

/// Keeps a version file under another name, as it would still take effect under its own.
void AddedComponents::backUpSkippedComponent(const Entry& entry, const PackProfile& next)
{
    QString name = entry.component->getName() + ' ' + entry.component->getVersion();
    if (entry.patch) {
        const QString kept = next.patchFilePathForUid(entry.component->getID()) + ".old";
        FS::ensureFilePathExists(kept);
        if (!FS::copyFile(entry.file, kept, {.overwrite = true}))
            m_obsoleteFiles += entry.file;
        name += " (patches/" + QFileInfo(kept).fileName() + ')';
    }
    m_skippedComponents += name;
}
