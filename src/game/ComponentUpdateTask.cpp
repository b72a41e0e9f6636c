// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/ComponentUpdateTask.h"

#include "core/AppServices.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"
#include "meta/Index.h"
#include "meta/OneSixVersionFormat.h"
#include "meta/ProfileUtils.h"
#include "meta/Version.h"
#include "meta/VersionList.h"
#include "tasks/ConcurrentTask.h"

#include <algorithm>
#include <utility>

// Brings the components of an instance to a state in which each has its version file and fitting
// dependencies. Each round loads files first; only when none is missing are pending actions
// performed, and only when no action was performed are dependencies resolved. A change starts
// another round, because a new version or component may need files of its own. Downloads interrupt
// the loop, and their end resumes it at the start of a round. The set of requested documents spans
// all rounds of a run, so that a failed download is not repeated forever.
Q_LOGGING_CATEGORY(instanceResolveC, "launcher.instance.profile.resolve")

namespace {

/// Whether the service has answered: the document was loaded, or does not exist.
bool isLoadedOrMissing(const Meta::BaseEntity& document)
{
    return document.isLoaded() || document.isMissingOnServer();
}

/// Whether the list contains all versions. The index tells whether the local copy of the list is current.
bool isListComplete(const Meta::VersionList& versions)
{
    // Both answers are needed before the absence of a version proves anything. A list that does
    // not exist on the server counts as complete.
    return isLoadedOrMissing(*AppServices::instance()->metadataIndex()) && isLoadedOrMissing(versions);
}

/// Reads a patch file. If it was copied or renamed manually, corrects the uid in it.
VersionFilePtr readPatchAndFixUid(const QString& path, const QString& uid)
{
    const VersionFilePtr patch = ProfileUtils::parseJsonFile(QFileInfo(path), false);
    // An unreadable file is left untouched on disk, so that the player can still repair it.
    if (patch->isReadable && patch->uid != uid) {
        patch->uid = uid;
        ProfileUtils::saveJsonFile(OneSixVersionFormat::versionFileToJson(patch), path);
    }
    return patch;
}

} // namespace

ComponentUpdateTask::ComponentUpdateTask(Mode mode, Net::Mode netMode, PackProfile* profile)
    : m_mode(mode), m_netMode(netMode), m_profile(profile)
{
}

void ComponentUpdateTask::executeTask()
{
    qCDebug(instanceResolveC) << "Loading components";
    setStatus(tr("Loading components"));
    m_asked.clear();
    m_seenStates.clear();
    const QList<ComponentPtr> components = m_profile->components();
    // Reset here and not in continueUpdate(), which can run several times and would drop problems
    // that an action added in an earlier round.
    for (const ComponentPtr& component : components)
        component->resetComponentProblems();
    continueUpdate();
}

/// Uses a loop, as recursion could overflow the stack when nothing has to be downloaded.
void ComponentUpdateTask::continueUpdate()
{
    // The order of the operands matters: actions and resolution rely on the cached requirements,
    // which loadComponents() refreshes. If an action changes a version, resolution is skipped and
    // the new file is loaded first. The loop also ends when downloads were started, and their
    // `finished` signal then calls this method again.
    while (loadComponents() && (performUpdateActions() || resolveDependencies()))
        m_profile->setResolutionRequired();
}

bool ComponentUpdateTask::abort()
{
    if (!isRunning())
        return true;
    if (m_loads) {
        // Disconnected first, as the end of the downloads would otherwise call continueUpdate() on
        // a task that is being aborted.
        m_loads->disconnect(this);
        m_loads->abort();
    }
    emitAborted();
    return true;
}

bool ComponentUpdateTask::loadComponents()
{
    QStringList missing;
    QStringList unreadable;
    const QList<ComponentPtr> components = m_profile->components();
    // One pending action is enough to request the lists of all components that are not custom,
    // because performing it can give actions to linked components, which then need their own
    // lists.
    const bool needsLists = std::any_of(components.begin(), components.end(),
                                        [](const ComponentPtr& component) { return component->hasUpdateAction(); });
    for (const ComponentPtr& component : components) {
        if (!loadComponent(*component)) {
            missing.append(describeMissingMetadata(*component));
        } else {
            // Has to happen before actions are performed, as they compare the cached requirements
            // with the versions of other components.
            component->updateCachedData();
            // A disabled component is not applied to the game, so its broken file does not stop
            // the update.
            if (component->isEnabled() && !component->getVersionFile()->isReadable)
                unreadable.append(describeUnreadable(*component));
        }
        if (needsLists && !component->isCustom())
            requestVersionList(component->getID());
    }
    // While anything is being downloaded, `missing` is discarded: those components are tried again
    // in the next round. Only a round that requests nothing new decides about failure.
    if (startPendingLoads())
        return false;
    // The task can fail only once, so unreadable files take precedence over missing metadata.
    if (!unreadable.isEmpty())
        emitFailed(unreadable.join("\n\n"));
    else if (!missing.isEmpty())
        failWithout(missing);
    return unreadable.isEmpty() && missing.isEmpty();
}

QString ComponentUpdateTask::describeMissingMetadata(const Component& component)
{
    return tr("Could not download metadata for %1 %2. Please change the version or try again later.")
        .arg(component.getName(), component.data().version);
}

/// The error for an unreadable patch file. Without the component, worlds would lose its blocks and items.
QString ComponentUpdateTask::describeUnreadable(const Component& component)
{
    // The problems of the file precede those of the component, so the first one describes the read
    // error. The list must not be empty, which means that an unreadable file has to report a
    // problem.
    return tr("The file of %1 cannot be read. Please repair it, or revert or disable this component.\n%2\n%3")
        .arg(component.getName(), component.getFilename(), component.getProblems().first().description);
}

void ComponentUpdateTask::failWithout(const QStringList& missing)
{
    if (m_netMode == Net::Mode::Offline)
        emitFailed(tr("Some component metadata load tasks failed."));
    else if (Meta::serverAddress().isEmpty())
        emitFailed(Meta::noServerText());
    else
        emitFailed(tr("Component metadata update task failed while downloading from remote server:\n%1")
                       .arg(missing.join('\n')));
}

/// Loads a version file, or returns false. Online, a local copy is only used after asking the service for a newer one.
bool ComponentUpdateTask::loadComponent(Component& component)
{
    if (component.isLoaded())
        return true;
    const QString uid = component.getID();
    // An existing patch file wins over the metadata. An unreadable one counts as loaded too, and
    // loadComponents() reports it.
    if (const QString path = component.getFilename(); !path.isEmpty() && QFile::exists(path)) {
        component.setPatch(readPatchAndFixUid(path, uid));
        return true;
    }
    if (component.useVersionIfLoaded())
        return true;

    Meta::Index& packages = *AppServices::instance()->metadataIndex();
    const QString wanted = component.data().version;
    const auto version = packages.get(uid, wanted);
    // Online, the first call queues the download and returns false. In the next round ask()
    // refuses to repeat it, so control reaches the local copy below if the download did not
    // provide a current version. Offline, ask() refuses at once.
    if (ask(*version, packages.loadVersion(uid, wanted, Net::Mode::Online)))
        return false;

    const Task::Ptr load = packages.loadVersion(uid, wanted, Net::Mode::Offline);
    load->start();
    // Only what start() has read from the local copy is of interest here. Offline, a task that is
    // still running would be destroyed with `load` at the end of this method, so the empty lambda
    // holds a reference until the task has finished.
    if (m_netMode == Net::Mode::Online) // the service was asked already
        load->abort();
    else if (load->isRunning()) // a late answer is stored for the next launch
        connect(load.get(), &Task::finished, load.get(), [load] {}, Qt::SingleShotConnection);
    // Unlike useVersionIfLoaded(), this accepts data that is not known to be current, so an
    // outdated local copy is enough to launch.
    if (!version->data())
        return false;
    component.setMetaVersion(version);
    return true;
}

/// Requests a list of versions, for pending actions. Even if it was missing before, it may exist now.
void ComponentUpdateTask::requestVersionList(const QString& uid)
{
    Meta::Index& packages = *AppServices::instance()->metadataIndex();
    const auto versions = packages.get(uid);
    // Without a loaded index, even a loaded list may be outdated and is requested. The result of
    // ask() is not needed: a list that fails to arrive does not fail the task, but leaves the
    // action pending.
    if (!packages.isLoaded() || !versions->isLoaded())
        ask(*versions, versions->getLoadTask(false));
}

/// Requests a document. Returns false offline, and when it was requested before.
bool ComponentUpdateTask::ask(const Meta::BaseEntity& document, const Task::Ptr& load)
{
    const QString name = document.localFilename();
    if (m_netMode == Net::Mode::Offline || m_asked.contains(name))
        return false;
    // Remembered until the next executeTask(), whether or not the download succeeds. This bounds
    // the number of rounds that wait for downloads.
    m_asked.insert(name);
    m_toLoad.append(load);
    return true;
}

bool ComponentUpdateTask::startPendingLoads()
{
    if (m_toLoad.isEmpty())
        return false;
    const auto count = int(m_toLoad.size());
    setDetails(tr("Downloading metadata for %1 components").arg(count));
    m_loads = makeShared<ConcurrentTask>("Component metadata", count);
    // The exchange empties the queue, so that the next round does not start the same tasks again.
    // The count had to be read before.
    for (const Task::Ptr& load : std::exchange(m_toLoad, {}))
        m_loads->addTask(load);
    connect(m_loads.get(), &Task::progress, this, &ComponentUpdateTask::setProgress);
    // Connected to `finished`, so that a failed download also leads to the next round, where
    // loadComponent() can fall back to a local copy. The connections are made before start(), as
    // the downloads may end immediately.
    connect(m_loads.get(), &Task::finished, this, &ComponentUpdateTask::continueUpdate);
    m_loads->start();
    return true;
}

bool ComponentUpdateTask::performUpdateActions()
{
    // Offline, the actions stay pending for a launch that can ask the service.
    if (m_netMode == Net::Mode::Offline)
        return false;
    bool isAnyDone = false;
    // For example, UpdateActionImportantChanged on one component can give a component earlier in
    // the list an UpdateActionChangeVersion, which only the next pass performs. The loop ends with
    // the first pass that performs nothing.
    while (performPendingActions()) // actions can add others
        isAnyDone = true;
    // clearUpdateAction() sends no signal, so the save has to be requested explicitly, or a
    // finished action could be performed again later.
    if (isAnyDone) { // removals have saved the list with actions that were still pending
        m_profile->scheduleSave();
        m_profile->saveNow();
    }
    return isAnyDone;
}

bool ComponentUpdateTask::performPendingActions()
{
    bool isAnyDone = false;
    const QList<ComponentPtr> components = m_profile->components(); // a copy, as actions remove components
    for (const ComponentPtr& component : components) {
        // An action performed earlier in this pass may have removed the component, or another one
        // may now have its uid.
        if (m_profile->getComponent(component->getID()) != component)
            continue;
        const UpdateAction action = component->getUpdateAction();
        // The type of the action selects the overload of perform(). An action that returns false
        // is kept and tried again in a later round or run.
        if (std::visit([&](const auto& toDo) { return perform(component, toDo); }, action)) {
            component->clearUpdateAction();
            isAnyDone = true;
        }
    }
    return isAnyDone;
}

bool ComponentUpdateTask::perform(const ComponentPtr& component, const UpdateActionChangeVersion& action)
{
    qCDebug(instanceResolveC) << m_profile->instance()->name() << "| UpdateActionChangeVersion" << component->getID()
                              << ":" << component->getVersion() << "change to" << action.targetVersion;
    // For a custom component this changes only the version to which it would revert.
    component->setVersion(action.targetVersion);
    return true;
}

bool ComponentUpdateTask::perform(const ComponentPtr& component, const UpdateActionLatestRecommendedCompatible& action)
{
    const QString& parentUid = action.parentUid;
    const ComponentPtr parent = m_profile->getComponent(parentUid);
    // Without the parent there is nothing to be compatible with, and the version of a custom
    // component is set by its patch file. Returning true drops the action in both cases.
    if (!parent || component->isCustom())
        return true;
    const QString parentVersion = parent->getVersion();
    const Meta::Require* requirement = Meta::findRequirement(component->data().cachedRequires, parentUid);
    if (requirement && requirement->equals == parentVersion) // the parent has its old version again
        return true;
    qCDebug(instanceResolveC) << m_profile->instance()->name() << "| UpdateActionLatestRecommendedCompatible"
                              << component->getID() << ":" << component->getVersion()
                              << "updating to latest recommend or compatible with" << parentUid << parentVersion;
    const auto versions = AppServices::instance()->metadataIndex()->get(component->getID());
    auto version = versions->getRecommendedForParent(parentUid, parentVersion);
    if (!version)
        version = versions->getLatestForParent(parentUid, parentVersion);
    if (version) {
        component->setVersion(version->descriptor());
        return true;
    }
    // The missing match may only be due to a list that has not arrived, so the action stays
    // pending instead of blaming the component.
    if (!isListComplete(*versions))
        return false;
    component->addComponentProblem(ProblemSeverity::Error,
                                   QObject::tr("No compatible version of %1 found for %2 %3")
                                       .arg(component->getName(), parent->getName(), parentVersion));
    return true;
}

bool ComponentUpdateTask::perform(const ComponentPtr& component, const UpdateActionRemove&)
{
    qCDebug(instanceResolveC) << m_profile->instance()->name() << "| UpdateActionRemove" << component->getID() << ":"
                              << component->getVersion() << "removing";
    // The caller's copy of the list still holds the component, so it can clear the action after
    // the removal.
    m_profile->remove(component->getID());
    return true;
}

/// Removes what only the old version needed, and lets linked components follow the new one.
bool ComponentUpdateTask::perform(const ComponentPtr& component, const UpdateActionImportantChanged& action)
{
    const QString uid = component->getID();
    qCDebug(instanceResolveC) << m_profile->instance()->name() << "| UpdateImportantChanged" << uid << ":"
                              << component->getVersion() << "was changed from" << action.oldVersion
                              << "updating linked components";
    const auto oldVersion = AppServices::instance()->metadataIndex()->get(uid, action.oldVersion);
    const Meta::RequireSet& requirements = component->data().cachedRequires;
    // If the old version needed A and B and the new one needs only B, A is marked for removal
    // here. It is removed when performPendingActions() reaches it, not at once. A component holds
    // one action at a time, so the loop below can replace this one.
    for (const Meta::Require& old : oldVersion->requirements()) {
        const ComponentPtr required = m_profile->getComponent(old.uid);
        if (required && !Meta::findRequirement(requirements, old.uid))
            required->setUpdateAction(UpdateActionRemove{});
    }
    for (const ComponentPtr& linked : collectTreeLinked(uid)) {
        if (linked->isCustom())
            continue;
        // Null for a component that merely needs this one, and set for one that this one needs.
        const Meta::Require* requirement = Meta::findRequirement(requirements, linked->getID());
        // Required components can then stay as they are. Those that need this one still get an
        // action below, which ends without a change if they require exactly this version.
        if (requirement && component->getVersion() == action.oldVersion) // the player has undone the change
            continue;
        QString version;
        // An exact version takes precedence over a suggested one. With empty `equals` and a
        // `suggests` of "3.3.1", the linked component changes to "3.3.1"; with both empty, or no
        // requirement at all, it looks for a version compatible with this component.
        if (requirement)
            version = requirement->equals.isEmpty() ? requirement->suggests : requirement->equals;
        if (version.isEmpty())
            linked->setUpdateAction(UpdateActionLatestRecommendedCompatible{uid});
        else
            linked->setUpdateAction(UpdateActionChangeVersion{version});
    }
    return true;
}

/// Returns the components that need this one, followed by those that it needs.
QList<ComponentPtr> ComponentUpdateTask::collectTreeLinked(const QString& uid) const
{
    const QString name = m_profile->instance()->name();
    QList<ComponentPtr> linked;
    for (const ComponentPtr& component : m_profile->components()) {
        const QString other = component->getID();
        qCDebug(instanceResolveC) << name << "| scanning" << other << ":" << component->getVersion() << "for tree link";
        // The cached requirements are enough here, so no version file is accessed. A component
        // linked in both directions ends up in the result twice.
        if (Meta::findRequirement(component->data().cachedRequires, uid)) {
            qCDebug(instanceResolveC) << name << "|" << other << ":" << component->getVersion() << "depends on" << uid;
            linked.append(component);
        }
    }

    const ComponentPtr component = m_profile->getComponent(uid);
    if (!component)
        return linked;
    // Refreshes the requirements before they are read, as they have to match the current version
    // of the component.
    component->updateCachedData();
    const Meta::RequireSet& requirements = component->data().cachedRequires;
    qCDebug(instanceResolveC) << name << "|" << uid << ":" << component->getVersion() << "has" << requirements.size()
                              << "dependencies";
    for (const Meta::Require& requirement : requirements) {
        qCDebug(instanceProfileC) << name << "|" << uid << "depends on" << requirement.uid;
        // A required component that is not in the list is skipped, as there is nothing yet that
        // could follow.
        if (const ComponentPtr required = m_profile->getComponent(requirement.uid)) {
            qCDebug(instanceProfileC) << name << "|" << requirement.uid << "is present";
            linked.append(required);
        }
    }
    return linked;
}
