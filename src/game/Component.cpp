// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/Component.h"

#include "core/AppServices.h"
#include "core/FileSystem.h"
#include "game/PackProfile.h"
#include "meta/Index.h"
#include "meta/LaunchProfile.h"
#include "meta/OneSixVersionFormat.h"
#include "meta/ProfileUtils.h"
#include "meta/Version.h"
#include "meta/VersionList.h"

namespace {

/// Compares all fields, as sets only compare the uids of their entries.
bool sameRequires(const Meta::RequireSet& a, const Meta::RequireSet& b)
{
    // Passing both end iterators makes sets of different size unequal, instead of reading past the
    // shorter one. An entry whose uid stays the same while `equals` goes from "1.19" to "1.20"
    // counts as a difference here.
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), [](const Meta::Require& l, const Meta::Require& r) {
        return l.uid == r.uid && l.equals == r.equals && l.suggests == r.suggests;
    });
}

QMap<QString, Component::ModLoaderEntry> makeKnownLoaders()
{
    QStringList rivals; // LiteLoader is compatible with each of them
    // The result of findModLoader() is dereferenced unchecked, so the loader table has to contain
    // these four types, with a uid.
    for (const auto type : {ModPlatform::Forge, ModPlatform::NeoForge, ModPlatform::Fabric, ModPlatform::Quilt})
        rivals += findModLoader(type)->uid;
    QMap<QString, Component::ModLoaderEntry> known;
    for (const ModPlatform::ModLoader& loader : ModPlatform::modLoaders) {
        if (!loader.uid)
            continue;
        QStringList others = rivals;
        // removeOne() runs before `others` is read and tells whether the loader is a rival itself.
        // Forge thus gets the other three uids, while a loader outside the four gets an empty
        // list.
        known[loader.uid] = {loader.type, others.removeOne(loader.uid) ? others : QStringList()};
    }
    return known;
}

} // namespace

const QMap<QString, Component::ModLoaderEntry> Component::KNOWN_MODLOADERS = makeKnownLoaders();

Component::Component(PackProfile* parent, const QString& uid) : m_parent(parent), m_uid(uid) {}

Component::Component(PackProfile* parent, const QString& uid, const Data& data)
    : m_parent(parent), m_uid(uid), m_data(data)
{
}

Component::Component(PackProfile* parent, const QString& uid, std::shared_ptr<VersionFile> file)
    : m_parent(parent), m_uid(uid)
{
    // Name and version are read before the pointer is moved away, so `file` must not be null. The
    // chosen version stays empty, by which revert() recognizes an imported file.
    m_data.cachedName = file->name;
    m_data.cachedVersion = file->version;
    setPatch(std::move(file));
}

QString Component::getName() const
{
    return m_data.cachedName.isEmpty() ? m_uid : m_data.cachedName;
}

QString Component::getFilename() const
{
    return m_parent->patchFilePathForUid(m_uid);
}

std::shared_ptr<VersionFile> Component::getVersionFile() const
{
    // A metadata version takes precedence over the patch, even while its data is null. setPatch()
    // therefore has to drop it for a patch to take effect.
    return m_metaVersion ? m_metaVersion->data() : m_file;
}

std::shared_ptr<Meta::VersionList> Component::getVersionList() const
{
    Meta::Index& index = *AppServices::instance()->metadataIndex();
    return index.hasUid(m_uid) ? index.get(m_uid) : nullptr;
}

QDateTime Component::getReleaseDateTime() const
{
    if (m_metaVersion)
        return m_metaVersion->time();
    return m_file ? m_file->releaseTime : QDateTime::currentDateTime();
}

bool Component::isEnabled() const
{
    // A saved `disabled` flag is ignored, not cleared, while the component is important or a mere
    // dependency. It counts again as soon as neither applies.
    return !canBeDisabled() || !m_data.disabled;
}

bool Component::canBeDisabled() const
{
    return !m_data.important && !m_data.dependencyOnly;
}

bool Component::isCustomizable() const
{
    // False for a custom component, as setPatch() has reset the metadata version.
    return m_metaVersion && m_metaVersion->data();
}

bool Component::isRevertible() const
{
    return isCustom() && !getVersion().isEmpty() && AppServices::instance()->metadataIndex()->hasUid(m_uid);
}

bool Component::isVersionChangeable(bool wait) const
{
    const auto versions = getVersionList();
    if (versions && wait)
        versions->waitToLoad(); // may delete this component
    // Only the local pointer is used after the wait, as members may be gone by then. It also keeps
    // the list alive.
    return versions && versions->count() > 0;
}

QStringList Component::knownConflictingComponents() const
{
    return KNOWN_MODLOADERS.value(m_uid).conflictingUids;
}

QList<ProblemEntry> Component::getProblems() const
{
    // Problems added to the component itself are only listed once a file is loaded. Until then,
    // the single error below stands for everything, and getProblemSeverity() agrees with it.
    if (const auto file = getVersionFile())
        return file->getProblems() + m_problems;
    return {{ProblemSeverity::Error, tr("Patch is not loaded yet.")}};
}

ProblemSeverity Component::getProblemSeverity() const
{
    const auto file = getVersionFile();
    return file ? std::max(file->getProblemSeverity(), m_problemSeverity) : ProblemSeverity::Error;
}

void Component::addComponentProblem(ProblemSeverity severity, const QString& description)
{
    m_problems.append({severity, description});
    // The severity can only rise until resetComponentProblems(): a warning added after an error
    // leaves it at error.
    m_problemSeverity = std::max(m_problemSeverity, severity);
    emit dataChanged();
}

void Component::resetComponentProblems()
{
    m_problems.clear();
    m_problemSeverity = ProblemSeverity::None;
    emit dataChanged();
}

bool Component::setEnabled(bool enabled)
{
    // A request to disable a component that cannot be disabled is treated as enabling it, which
    // also clears a leftover flag.
    const bool disabled = !enabled && canBeDisabled();
    if (disabled == m_data.disabled)
        return false;
    m_data.disabled = disabled;
    emit dataChanged();
    return true;
}

void Component::setImportant(bool important)
{
    if (important == m_data.important)
        return;
    m_data.important = important;
    emit dataChanged();
}

void Component::setVersion(const QString& version)
{
    if (version == m_data.version)
        return;
    m_data.version = version;
    // A custom component keeps describing its patch file, so only the version for a later revert()
    // changes.
    if (!isCustom())
        updateCachedVersion();
    emit dataChanged();
}

/// Does not wait for the file of the new version, which may still have to be loaded.
void Component::updateCachedVersion()
{
    // getVersion() prefers the cached version, so without this line it would still return the old
    // one while the new file is not loaded. Callers make sure that there is no patch, since
    // updateCachedData() would otherwise read the cache back from it.
    m_data.cachedVersion = m_data.version;
    useVersionIfLoaded();
    updateCachedData();
}

bool Component::customize()
{
    const auto file = getVersionFile();
    const QString path = getFilename();
    // The checks come before the calls that touch the disk, so a refused request creates neither
    // folder nor file. The JSON is only written when there is a version file to write.
    if (isCustom() || !file || path.isEmpty() || QFile::exists(path) || // the file was created meanwhile
        !FS::ensureFilePathExists(path) ||
        !ProfileUtils::saveJsonFile(OneSixVersionFormat::versionFileToJson(file), path)) {
        return false;
    }
    setPatch(file);
    emit dataChanged();
    return true;
}

bool Component::revert()
{
    if (!isCustom())
        return true;
    // If the file cannot be deleted, nothing in memory has changed yet and the component stays
    // custom.
    if (const QString path = getFilename(); QFile::exists(path) && !FS::deletePath(path))
        return false;
    m_file.reset();
    // This has to precede updateCachedVersion(), which overwrites the cached version with the
    // chosen one. An imported file with version "1.0" leaves the chosen version empty, so "1.0" is
    // selected here and then looked up in the index.
    if (m_data.version.isEmpty()) // the file was imported
        m_data.version = m_data.cachedVersion;
    updateCachedVersion();
    emit dataChanged();
    return true;
}

void Component::setPatch(std::shared_ptr<VersionFile> file)
{
    m_file = std::move(file);
    m_metaVersion.reset();
}

bool Component::useVersionIfLoaded()
{
    const auto version = AppServices::instance()->metadataIndex()->get(m_uid, m_data.version);
    // Data alone is not enough, as it may come from an outdated local copy. On failure the
    // previous version is dropped too, so that its file is not taken for that of the new one.
    m_metaVersion = version->data() && version->isLoaded() ? version : nullptr;
    return m_metaVersion != nullptr;
}

void Component::updateCachedData()
{
    const auto file = getVersionFile();
    if (!file) {
        // The requirements belong to a file that is no longer in use. Name and version are kept,
        // so that the component can still be shown.
        m_data.cachedRequires.clear();
        m_data.cachedConflicts.clear();
        emit dataChanged();
        return;
    }
    if (!file->isReadable) // keep the cached data until the player has repaired the file
        return;
    // ComponentUpdateTask calls this in each round for each loaded component, so the signal is
    // only sent when a value differs.
    if (m_data.cachedName == file->name && m_data.cachedVersion == file->version &&
        m_data.cachedVolatile == file->isVolatile && sameRequires(m_data.cachedRequires, file->requirements) &&
        sameRequires(m_data.cachedConflicts, file->conflicts)) {
        return;
    }
    m_data.cachedName = file->name;
    m_data.cachedVersion = file->version;
    m_data.cachedVolatile = file->isVolatile;
    m_data.cachedRequires = file->requirements;
    m_data.cachedConflicts = file->conflicts;
    emit dataChanged();
}

void Component::applyTo(LaunchProfile* profile) const
{
    // A disabled component adds nothing to the profile, not even its problems. An enabled one
    // without a file marks the profile with an error.
    if (!isEnabled())
        return;
    if (const auto file = getVersionFile())
        file->applyTo(profile, m_parent->runtimeContext());
    else
        profile->applyProblemSeverity(getProblemSeverity());
}
