// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/GetModDependenciesTask.h"

#include "core/Json.h"
#include "instances/ModTarget.h"
#include "modplatform/ResourceAPI.h"
#include "resources/Mod.h"
#include "resources/ModFolderModel.h"

using ModPlatform::Dependency;
using ModPlatform::DependencyType;
using ModPlatform::IndexedVersion;
using ModPlatform::ResourceProvider;

namespace {

// Walks the dependency tree of the selected mods through queued web requests. The constructor
// records what is installed and starts a look-up for each unknown required dependency. A look-up
// puts an unfinished entry in `m_found`, asks for the project and then for a fitting version, and
// passes the answer to `processVersion()`. That either drops the entry or goes on to its own
// dependencies with one level less. `m_found` is thus both the result and the record of what has
// been asked for, so entries are added early and removed when they turn out to be unwanted.
constexpr int maxDependencyDepth = 20;
constexpr int notFound = 404; // the HTTP status

/// A library with separate projects for Quilt and Fabric.
struct LoaderTwins
{
    ResourceProvider provider;
    QVariant quilt;
    QVariant fabric;
};

/// The APIs of both loaders, and their Kotlin libraries.
const LoaderTwins loaderTwins[] = {
    {ResourceProvider::CurseForge, 634179, 306612},
    {ResourceProvider::CurseForge, 720410, 308769},
    {ResourceProvider::Modrinth, "qvIfYCYJ", "P7dR8mSH"},
    {ResourceProvider::Modrinth, "lwVhp9o5", "Ha28R6CL"},
};

/// Replaces a project by its twin. Returns the dependency unchanged when there is none.
Dependency forOtherLoader(const Dependency& dependency, ResourceProvider provider, QVariant LoaderTwins::* from,
                          QVariant LoaderTwins::* to)
{
    // The twin gets no version, as a version of one project cannot name a file of the other. From
    // `fabric` to `quilt`, CurseForge's 306612 becomes 634179. The provider is compared too,
    // because an id has a meaning only on its own platform.
    for (const LoaderTwins& twins : loaderTwins) {
        if (twins.provider == provider && twins.*from == dependency.projectId)
            return {.projectId = twins.*to, .type = dependency.type};
    }
    return dependency;
}

/// A dependency on Modrinth may name a version, but no project.
bool namesOnlyVersion(const Dependency& dependency)
{
    return dependency.projectId.toString().isEmpty();
}

/// Whether the dependency refers to this project or file. `QVariant` treats a number and its text as equal.
bool refersTo(const Dependency& dependency, const QVariant& projectId, const QVariant& fileId)
{
    // The version counts only when no project is named. Two dependencies on different versions of
    // one project are therefore the same dependency.
    return namesOnlyVersion(dependency) ? fileId == dependency.version : projectId == dependency.projectId;
}

bool refersTo(const Dependency& dependency, const PackDependency& it)
{
    // Until the version request is answered there is no file id, so the requested version stands
    // in for it. Otherwise a second dependency on that version would be looked up again.
    const bool isPending = it.version.fileId.isNull();
    return refersTo(dependency, it.pack->projectId, isPending ? it.dependency.version : it.version.fileId);
}

/// Normalises a file name, as separators and case vary.
QString normalizedName(const QString& fileName)
{
    // "Some-Mod_1.2.jar" becomes "some mod 1 2 jar".
    static const QRegularExpression marks("[-+._]");
    return fileName.toLower().replace(marks, " ").simplified();
}

QString normalizedNameWithoutDigits(const QString& fileName)
{
    // Digits become spaces before the rest is normalised, so that the gaps they leave collapse:
    // "Some-Mod_1.2.jar" and "some-mod-1.10.jar" both become "some mod jar".
    static const QRegularExpression digits("[0-9]");
    return normalizedName(QString(fileName).replace(digits, " "));
}

} // namespace

/// The requests for one dependency. If the platform does not have it, calls `onMissing` instead of failing.
class GetModDependenciesTask::LookUp : public SequentialTask
{
public:
    LookUp(const QString& id, std::function<void()> onMissing)
        : SequentialTask("DependencyInfo: " + id), m_onMissing(std::move(onMissing))
    {
    }

    void ask(const Net::JsonRequest::Ptr& request)
    {
        // A missing project is an expected answer here, and asking again would only delay
        // `onMissing`.
        request->disableRetryOnNotFound();
        addTask(request);
    }

protected:
    void subTaskFailed(Task::Ptr task, const QString& reason) override
    {
        // The cast relies on `ask()` being the way tasks get in here, as it accepts only JSON
        // requests.
        if (static_cast<const Net::JsonRequest&>(*task).statusCode() != notFound) {
            SequentialTask::subTaskFailed(std::move(task), reason);
            return;
        }
        // When the project request gets a 404, the version request is still queued. It has to go,
        // or it could report the same dependency as missing a second time.
        m_queue.clear();
        m_onMissing();
        // Counting the 404 as a success lets the search continue with the other dependencies.
        subTaskSucceeded(std::move(task));
    }

private:
    const std::function<void()> m_onMissing;
};

GetModDependenciesTask::GetModDependenciesTask(const ModTarget& instance, ModFolderModel* folder,
                                               const QList<PackDependency::Ptr>& selected)
    : SequentialTask(tr("Get dependencies")), m_selected(selected)
{
    // The version, the loaders and the installed mods must be set before the loop over
    // `m_selected`, since its look-ups already read them.
    m_gameVersion = instance.gameVersion().value_or(QString());
    m_loaders = instance.modLoaders();
    for (const Mod* mod : folder->loadedMods()) {
        m_installedNames.insert(normalizedName(mod->internalId()));
        m_installedNamesWithoutDigits.insert(normalizedNameWithoutDigits(mod->internalId()));
        if (mod->metadata())
            m_installedRecords.append(mod->metadata());
    }
    for (const PackDependency::Ptr& chosen : m_selected) {
        // A selected mod that does not fit is not searched for dependencies, but still counts as
        // known, because `isKnown()` reads all of `m_selected`.
        if (fitsInstance(*chosen))
            lookUpDependencies(chosen->version, chosen->pack->provider, maxDependencyDepth);
    }
}

bool GetModDependenciesTask::fitsInstance(const PackDependency& chosen) const
{
    const ModPlatform::ModLoaderTypes loaders = chosen.version.loaders;
    // Missing information counts as a fit: a pack without a version list, an instance without
    // loaders or a version without loaders. Otherwise one common loader is enough, so a
    // Fabric-only mod fits an instance that lists Quilt and Fabric.
    return (chosen.pack->versions.isEmpty() || chosen.version.gameVersions.contains(m_gameVersion)) &&
           (m_loaders.isEmpty() || !loaders || (modLoaderTypesFromList(m_loaders) & loaders));
}

void GetModDependenciesTask::lookUpDependencies(const IndexedVersion& version, Provider provider, int level)
{
    for (const Dependency& dependency : version.dependencies) {
        // The twin is chosen before the check with `isKnown()`, so that a selected or installed
        // twin satisfies the dependency.
        const Dependency wanted = getOverride(dependency, provider);
        const bool isNamed = !namesOnlyVersion(wanted) || !wanted.version.isEmpty(); // no id: hosted on another site
        if (wanted.type == DependencyType::REQUIRED && isNamed && !isKnown(wanted, provider))
            lookUp(wanted, provider, level);
    }
}

/// Replaces a dependency by its twin for the instance's loader. Quilt can use both, but prefers its own.
Dependency GetModDependenciesTask::getOverride(const Dependency& dependency, Provider provider) const
{
    // Quilt is tested first because the list may hold Fabric as well. In the other order, such an
    // instance would get the Fabric libraries.
    if (m_loaders.contains(ModPlatform::Quilt))
        return forOtherLoader(dependency, provider, &LoaderTwins::fabric, &LoaderTwins::quilt);
    if (m_loaders.contains(ModPlatform::Fabric))
        return forOtherLoader(dependency, provider, &LoaderTwins::quilt, &LoaderTwins::fabric);
    return dependency;
}

/// Whether the dependency is selected, found, installed, or known to be unavailable.
bool GetModDependenciesTask::isKnown(const Dependency& dependency, Provider provider) const
{
    const auto isIt = [&](const PackDependency::Ptr& it) {
        return it->pack->provider == provider && refersTo(dependency, *it);
    };
    const auto isItsRecord = [&](const auto& record) {
        return record->provider == provider && refersTo(dependency, record->projectId, record->fileId);
    };
    // `m_found` includes unfinished entries, so a mod needed by two others is requested once.
    // `m_missing` prevents repeated requests and warnings for a project that is gone.
    return std::ranges::any_of(m_selected, isIt) || std::ranges::any_of(m_found, isIt) ||
           std::ranges::any_of(m_missing, isIt) || std::ranges::any_of(m_installedRecords, isItsRecord);
}

void GetModDependenciesTask::lookUp(const Dependency& dependency, Provider provider, int level)
{
    const auto found = std::make_shared<PackDependency>();
    found->dependency = dependency;
    found->pack = std::make_shared<ModPlatform::IndexedPack>();
    found->pack->projectId = dependency.projectId;
    found->pack->provider = provider;
    // Added before any answer arrives. If two mods require each other, the second finds the first
    // here and the recursion ends.
    m_found.append(found);

    const auto steps = createProjectLookUp(found, level);
    // The project comes before the version, because `handleUnavailable()` tells by the loaded name
    // whether the project still exists. A dependency that names only a version has no project id
    // yet, so `identifyProject()` asks later.
    if (!namesOnlyVersion(dependency))
        steps->ask(getProjectInfo(found));
    // The callbacks run after this method has returned, so they hold the entry by shared pointer
    // and the level by value.
    const auto onSucceed = [this, found, level](const IndexedVersion& version) {
        found->version = version;
        processVersion(found, level);
    };
    const auto onFail = [](const QString& reason, int status) {
        // A 404 is left to `LookUp`, which treats it as a missing dependency and not as a network
        // error.
        if (status != notFound)
            qCritical().noquote() << tr("A network error occurred. Could not load project dependencies:%1").arg(reason);
    };
    steps->ask(ResourceAPI::of(provider).getDependencyVersion({dependency, Version(m_gameVersion), m_loaders, true},
                                                              {onSucceed, onFail}));
    addTask(steps);
}

shared_qobject_ptr<GetModDependenciesTask::LookUp>
GetModDependenciesTask::createProjectLookUp(const PackDependency::Ptr& found, int level)
{
    const Dependency& wanted = found->dependency;
    const QString id = namesOnlyVersion(wanted) ? wanted.version : wanted.projectId.toString();
    return makeShared<LookUp>(id, [this, found, level] { handleUnavailable(found, level); });
}

/// Handles a dependency that its author has deleted. If only the version is gone, looks up another one.
void GetModDependenciesTask::handleUnavailable(const PackDependency::Ptr& missing, int level)
{
    // Removed first, so that the entry is not offered for installation, whichever way this ends.
    m_found.removeOne(missing);
    // The name stays empty until `readProjectInfo()` has filled in the pack.
    const bool isProjectThere = !missing->pack->name.isEmpty();
    // The new look-up names no version. If that fails with a 404 as well, this condition is false
    // and the dependency ends up in `m_missing`, so there is no endless loop.
    if (isProjectThere && !missing->dependency.version.isEmpty()) {
        lookUp({.projectId = missing->pack->projectId, .type = missing->dependency.type}, missing->pack->provider,
               level);
        return;
    }
    m_missing.append(missing);
    const QString platform = ModPlatform::ProviderCapabilities::readableName(missing->pack->provider);
    const QString projectId = missing->pack->projectId.toString();
    QString warning = projectId.isEmpty()
                          ? tr("%1 has no version \"%2\" any more.").arg(platform, missing->dependency.version)
                          : tr("%1 has no project \"%2\" any more.")
                                .arg(platform, missing->pack->name.isEmpty() ? projectId : missing->pack->name);
    // Entries still waiting for their version have no dependencies yet, so the warning lists the
    // requirers known at this moment.
    if (const QStringList requirers = requirersOf(*missing); !requirers.isEmpty())
        warning += ' ' + tr("Required by: %1").arg(requirers.join(", "));
    logWarning(warning);
}

Net::JsonRequest::Ptr GetModDependenciesTask::getProjectInfo(const PackDependency::Ptr& found)
{
    const auto request = ResourceAPI::of(found->pack->provider).getProject(found->pack->projectId.toString(), true);
    // The lambda takes the plain pointer. A shared pointer to the request, stored in the request's
    // own connection, would keep it alive forever.
    connect(request.get(), &Task::succeeded, this,
            [this, found, request = request.get()] { readProjectInfo(found, request->answer()); });
    return request;
}

void GetModDependenciesTask::readProjectInfo(const PackDependency::Ptr& found, const QJsonDocument& answer)
{
    try {
        // One project was asked for, so the first entry is the one wanted.
        const QJsonObject project = ResourceAPI::entriesOf(answer).at(0).toObject();
        ResourceAPI::of(found->pack->provider).loadIndexedPack(*found->pack, project);
    } catch (const Json::JsonException& e) {
        // Without readable project data, the entry must not appear among the results.
        m_found.removeOne(found);
        qDebug() << answer;
        qWarning() << "Error while reading mod info:" << e.what();
    }
}

void GetModDependenciesTask::processVersion(const PackDependency::Ptr& found, int level)
{
    // This is a successful answer without a match, unlike the 404 that `handleUnavailable()` deals
    // with.
    if (found->version.fileId.isNull()) { // no version fits
        m_found.removeOne(found);
        lookUpFabricVariant(*found, level);
        return;
    }
    found->version.isCurrentlySelected = true;
    // The pack lists just the chosen version and is marked as loaded.
    found->pack->versions = {found->version};
    found->pack->versionsLoaded = true;

    // Direct dependencies arrive with level 20 and each further layer with one less. Layer 20 has
    // level 1 and is kept, while layer 21 has level 0 and is dropped.
    const bool isTooDeep = level == 0;
    if (isTooDeep)
        qWarning() << "Dependency cycle exceeded";
    // The order of the conditions matters. An entry that is too deep must not start the requests
    // of `identifyProject()`, and `isInstalledOrChosen()` compares the project id which that
    // method fills in.
    if (isTooDeep || (namesOnlyVersion(found->dependency) && !identifyProject(found, level)) ||
        isInstalledOrChosen(*found))
        m_found.removeOne(found);
    else
        lookUpDependencies(found->version, found->pack->provider, level - 1);
}

/// Looks up the Fabric twin of a library that has no version for Quilt, as Quilt can load Fabric mods.
void GetModDependenciesTask::lookUpFabricVariant(const PackDependency& missing, int level)
{
    const Provider provider = missing.pack->provider;
    const Dependency other = forOtherLoader(missing.dependency, provider, &LoaderTwins::quilt, &LoaderTwins::fabric);
    // Without a twin, `other` is the same project, and asking for it again would repeat the failed
    // search. For 634179 it is 306612. It goes straight to `lookUp()`, because `getOverride()`
    // would turn it back into the Quilt library. The level stays the same, as the twin takes the
    // place of the entry.
    if (m_loaders.contains(ModPlatform::Quilt) && other.projectId != missing.dependency.projectId &&
        !isKnown(other, provider))
        lookUp(other, provider, level);
}

/// Looks up the project of a dependency that only named a version. Returns false if the project is already known.
bool GetModDependenciesTask::identifyProject(const PackDependency::Ptr& found, int level)
{
    const Provider provider = found->pack->provider;
    const Dependency project{.projectId = found->version.projectId, .type = found->dependency.type};
    // The entry has no project id of its own yet, so only other entries can match. If the id were
    // assigned before this check, the entry would find itself in `m_found`.
    if (isKnown(project, provider))
        return false;
    found->pack->projectId = project.projectId;
    const Dependency wanted = getOverride(project, provider);
    // Equal ids mean that no twin applies, so the version is kept and only the project's details
    // are missing.
    if (wanted.projectId == project.projectId) {
        const auto step = createProjectLookUp(found, level);
        step->ask(getProjectInfo(found));
        addTask(step);
    } else {
        // The version found belongs to the library for the other loader, so the search starts over
        // with the twin.
        m_found.removeOne(found);
        if (!isKnown(wanted, provider))
            lookUp(wanted, provider, level);
    }
    return true;
}

/// Compares file names, as some installed mods have no metadata.
bool GetModDependenciesTask::isInstalledOrChosen(const PackDependency& found) const
{
    const QString name = normalizedName(found.version.fileName);
    const auto isOther = [&](const PackDependency::Ptr& it) {
        // `found` is itself in `m_found` during this check and would otherwise count as its own
        // duplicate.
        const bool isSameProject =
            it->pack->provider == found.pack->provider && it->pack->projectId == found.pack->projectId;
        return !isSameProject && normalizedName(it->version.fileName) == name;
    };
    // An entry without a file name is reported as present, which makes the caller drop it. This
    // also keeps empty names of unfinished entries from matching.
    return name.isEmpty() || m_installedNames.contains(name) || std::ranges::any_of(m_selected, isOther) ||
           std::ranges::any_of(m_found, isOther);
}

/// Whether `pack` depends on `other`, or on its twin for another loader.
bool GetModDependenciesTask::needs(const PackDependency& pack, const PackDependency& other) const
{
    const Provider provider = other.pack->provider;
    return pack.pack->provider == provider &&
           std::ranges::any_of(pack.version.dependencies, [&](const Dependency& dependency) {
               // On Quilt, a mod may name 306612. If the Quilt twin was found, the overridden
               // dependency matches; if the search fell back to Fabric, the original one does.
               return dependency.type == DependencyType::REQUIRED &&
                      (refersTo(dependency, other) || refersTo(getOverride(dependency, provider), other));
           });
}

QStringList GetModDependenciesTask::requirersOf(const PackDependency& pack) const
{
    QStringList names;
    for (const PackDependency::Ptr& other : m_selected + m_found) {
        if (needs(*other, pack))
            names.append(other->pack->name);
    }
    return names;
}

QHash<QString, GetModDependenciesTask::ExtraInfo> GetModDependenciesTask::getExtraInfo() const
{
    QHash<QString, ExtraInfo> info;
    const QList<PackDependency::Ptr> packs = m_selected + m_found;
    for (const PackDependency::Ptr& pack : packs) {
        // The key is the id as text, so numeric and textual ids share one kind of key.
        ExtraInfo& about = info[pack->pack->projectId.toString()];
        // Names that differ only in digits suggest another version of an installed mod, but do not
        // prove it. The entry is therefore marked and not removed.
        about.mayBeInstalled =
            m_installedNamesWithoutDigits.contains(normalizedNameWithoutDigits(pack->version.fileName));
        about.requiredBy = requirersOf(*pack);
    }
    return info;
}
