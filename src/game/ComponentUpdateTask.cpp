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

#include <algorithm>
#include <utility>

Q_LOGGING_CATEGORY(instanceResolveC, "launcher.instance.profile.resolve")

namespace {

/// Each load of a version first loads the index. Those that find this under way share it, and there is one request.
void beginToLoadIndex()
{
    Meta::Index& index = *AppServices::instance()->metadataIndex();
    if (index.status() == Meta::BaseEntity::LoadStatus::Remote)
        return;
    const Task::Ptr load = index.loadTask(Net::Mode::Online);
    if (!load->isRunning())
        load->start();
}

/// A patch file that was copied or renamed by hand gets the uid that it now stands for.
VersionFilePtr readPatch(const QString& path, const QString& uid)
{
    const VersionFilePtr patch = ProfileUtils::parseJsonFile(QFileInfo(path), false);
    if (patch->uid != uid) {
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
    m_pastLists.clear();
    loadAndSettle();
}

/// A loop, because what needs no download could else nest without end.
void ComponentUpdateTask::loadAndSettle()
{
    ComponentLoadResult result;
    do {
        result = loadComponents();
    } while (result == ComponentLoadResult::LoadedLocally && performUpdateActions() && resolveDependencies());

    if (result == ComponentLoadResult::NeedsRemote)
        setDetails(tr("Downloading metadata for %1 components").arg(m_loadRecords.size()));
    else if (result == ComponentLoadResult::Failed)
        emitFailed(tr("Some component metadata load tasks failed."));
}

bool ComponentUpdateTask::mayGoOn()
{
    if (!isRunning())
        return false;
    // A mere check stands in nobody's way.
    if (m_profile && (m_mode == Mode::CheckOnly || m_profile->getCurrentTask() == this))
        return true;
    emitFailed(tr("Aborted"));
    return false;
}

bool ComponentUpdateTask::waitFor(const std::function<void()>& wait)
{
    const QPointer<ComponentUpdateTask> alive(this);
    wait();
    return alive && mayGoOn();
}

ComponentUpdateTask::ComponentLoadResult ComponentUpdateTask::loadComponents()
{
    m_loadRecords.clear();
    auto result = ComponentLoadResult::LoadedLocally;
    const QList<ComponentPtr> components = m_profile->components();
    for (const ComponentPtr& component : components) {
        component->resetComponentProblems();
        result = std::max(result, loadComponent(component));
    }
    m_progressTotal = m_loadRecords.size();
    return result;
}

ComponentUpdateTask::ComponentLoadResult ComponentUpdateTask::loadComponent(const ComponentPtr& component)
{
    auto result = ComponentLoadResult::LoadedLocally;
    if (component->isLoaded())
        qCDebug(instanceResolveC) << component->getName() << "is already loaded";
    else if (const QString path = component->getFilename(); !path.isEmpty() && QFile::exists(path))
        component->setPatch(readPatch(path, component->getID()));
    else
        result = loadMetadata(component);

    if (result == ComponentLoadResult::LoadedLocally)
        component->updateCachedData();
    return result;
}

ComponentUpdateTask::ComponentLoadResult ComponentUpdateTask::loadMetadata(const ComponentPtr& component)
{
    const QString uid = component->getID();
    const QString wanted = component->data().version;
    if (component->useVersionInMemory())
        return ComponentLoadResult::LoadedLocally;
    Meta::Index& packages = *AppServices::instance()->metadataIndex();
    const auto version = packages.get(uid, wanted);
    component->setMetaVersion(version);

    if (m_netMode == Net::Mode::Online)
        beginToLoadIndex();
    const Task::Ptr load = packages.loadVersion(uid, wanted, m_netMode);
    load->start();
    qCDebug(instanceResolveC) << m_profile->instance()->name() << "| Remote loading is being run for"
                              << component->getName();
    const size_t index = m_loadRecords.size();
    connect(load.get(), &Task::succeeded, this, [this, index] { remoteLoadSucceeded(index); });
    connect(load.get(), &Task::failed, this, [this, index](const QString& reason) { remoteLoadFailed(index, reason); });
    connect(load.get(), &Task::aborted, this, [this, index] { remoteLoadFailed(index, tr("Aborted")); });
    m_loadRecords.append({component, wanted, load});

    if (m_netMode == Net::Mode::Online)
        return ComponentLoadResult::NeedsRemote;
    // A copy on the disk does, though nobody is there to say whether it is current.
    const bool hasCopy = version->data() && version->status() != Meta::BaseEntity::LoadStatus::NotLoaded;
    return hasCopy ? ComponentLoadResult::LoadedLocally : ComponentLoadResult::Failed;
}

void ComponentUpdateTask::remoteLoadSucceeded(size_t index)
{
    ComponentLoadRecord* record = takeResult(index);
    if (!record)
        return;
    qCDebug(instanceResolveC) << "Remote task" << index << "succeeded";
    record->succeeded = true;
    const ComponentPtr component = record->component;
    if (isInList(component) && component->data().version == record->version) {
        component->setLoaded();
        component->updateCachedData();
    }
    checkIfAllFinished();
}

void ComponentUpdateTask::remoteLoadFailed(size_t index, const QString& reason)
{
    if (!takeResult(index))
        return;
    qCDebug(instanceResolveC) << "Remote task" << index << "failed:" << reason;
    checkIfAllFinished();
}

ComponentUpdateTask::ComponentLoadRecord* ComponentUpdateTask::takeResult(size_t index)
{
    if (index >= size_t(m_loadRecords.size())) {
        qCWarning(instanceResolveC) << "Got task index outside of results" << index;
        return nullptr;
    }
    ComponentLoadRecord& record = m_loadRecords[index];
    disconnect(record.task.get(), nullptr, this, nullptr);
    if (std::exchange(record.finished, true)) {
        qCWarning(instanceResolveC) << "Got multiple results from remote load task" << index;
        return nullptr;
    }
    return &record;
}

bool ComponentUpdateTask::isInList(const ComponentPtr& component) const
{
    return m_profile && m_profile->getComponent(component->getID()) == component;
}

void ComponentUpdateTask::checkIfAllFinished()
{
    setProgress(m_progress + 1, m_progressTotal);
    const auto isFinished = [](const ComponentLoadRecord& record) { return record.finished; };
    if (!std::all_of(m_loadRecords.cbegin(), m_loadRecords.cend(), isFinished) || !mayGoOn())
        return;

    QStringList failures;
    bool allLoadsSucceeded = true;
    for (const ComponentLoadRecord& record : std::exchange(m_loadRecords, {})) {
        allLoadsSucceeded &= record.succeeded;
        if (!record.succeeded && isInList(record.component)) {
            failures.append(tr("Could not download metadata for %1 %2. Please change the version or try again later.")
                                .arg(record.component->getName(), record.version));
        }
    }
    if (!allLoadsSucceeded) {
        emitFailed(tr("Component metadata update task failed while downloading from remote server:\n%1")
                       .arg(failures.join('\n')));
    } else {
        loadAndSettle(); // the list may have changed meanwhile, so there can be more to load
    }
}

bool ComponentUpdateTask::canAbort() const
{
    return std::all_of(m_loadRecords.cbegin(), m_loadRecords.cend(),
                       [](const ComponentLoadRecord& record) { return record.task->canAbort(); });
}

bool ComponentUpdateTask::abort()
{
    bool allStopped = true;
    const QList<ComponentLoadRecord> records = m_loadRecords; // the last one that stops ends this task
    for (const ComponentLoadRecord& record : records)
        allStopped &= record.task->abort();
    return allStopped;
}

bool ComponentUpdateTask::performUpdateActions()
{
    const auto isPending = [](const ComponentPtr& component) {
        return !std::holds_alternative<std::monostate>(component->getUpdateAction());
    };
    while (std::any_of(m_profile->components().cbegin(), m_profile->components().cend(), isPending)) {
        const QList<ComponentPtr> components = m_profile->components(); // actions remove some
        for (const ComponentPtr& component : components) {
            if (!isInList(component))
                continue;
            const UpdateAction action = component->getUpdateAction();
            if (!std::visit([&](const auto& toDo) { return perform(component, toDo); }, action))
                return false;
            component->clearUpdateAction();
        }
    }
    return true;
}

bool ComponentUpdateTask::perform(const ComponentPtr& component, const UpdateActionChangeVersion& action)
{
    qCDebug(instanceResolveC) << m_profile->instance()->name() << "| UpdateActionChangeVersion" << component->getID()
                              << ":" << component->getVersion() << "change to" << action.targetVersion;
    component->setVersion(action.targetVersion);
    return waitFor([&] { component->waitLoadMeta(); });
}

bool ComponentUpdateTask::perform(const ComponentPtr& component, const UpdateActionLatestRecommendedCompatible& action)
{
    qCDebug(instanceResolveC) << m_profile->instance()->name() << "| UpdateActionLatestRecommendedCompatible"
                              << component->getID() << ":" << component->getVersion()
                              << "updating to latest recommend or compatible with" << action.parentUid
                              << action.version;
    const auto versions = AppServices::instance()->metadataIndex()->get(component->getID());
    if (!waitFor([&] { versions->waitToLoad(); }))
        return false;

    auto version = versions->getRecommendedForParent(action.parentUid, action.version);
    if (!version)
        version = versions->getLatestForParent(action.parentUid, action.version);
    if (!version) {
        component->addComponentProblem(ProblemSeverity::Error,
                                       QObject::tr("No compatible version of %1 found for %2 %3")
                                           .arg(component->getName(), action.parentName, action.version));
        return true;
    }
    component->setVersion(version->descriptor());
    return waitFor([&] { component->waitLoadMeta(); });
}

bool ComponentUpdateTask::perform(const ComponentPtr& component, const UpdateActionRemove&)
{
    qCDebug(instanceResolveC) << m_profile->instance()->name() << "| UpdateActionRemove" << component->getID() << ":"
                              << component->getVersion() << "removing";
    m_profile->remove(component->getID());
    return true;
}

/// What only the old version needed goes; what is linked to the new one follows it.
bool ComponentUpdateTask::perform(const ComponentPtr& component, const UpdateActionImportantChanged& action)
{
    const QString uid = component->getID();
    qCDebug(instanceResolveC) << m_profile->instance()->name() << "| UpdateImportantChanged" << uid << ":"
                              << component->getVersion() << "was changed from" << action.oldVersion
                              << "updating linked components";
    Meta::Index& packages = *AppServices::instance()->metadataIndex();
    std::shared_ptr<Meta::Version> oldVersion;
    if (!waitFor([&] { oldVersion = packages.getLoadedVersion(uid, action.oldVersion); }))
        return false;

    const Meta::RequireSet& requirements = component->data().cachedRequires;
    for (const Meta::Require& old : oldVersion->requirements()) {
        const ComponentPtr required = m_profile->getComponent(old.uid);
        if (required && !Meta::findRequirement(requirements, old.uid))
            required->setUpdateAction(UpdateActionRemove{});
    }
    for (const ComponentPtr& linked : collectTreeLinked(uid)) {
        if (linked->isCustom())
            continue;
        const Meta::Require* requirement = Meta::findRequirement(requirements, linked->getID());
        QString version;
        if (requirement)
            version = requirement->equals.isEmpty() ? requirement->suggests : requirement->equals;
        if (version.isEmpty())
            linked->setUpdateAction(
                UpdateActionLatestRecommendedCompatible{uid, component->getName(), component->getVersion()});
        else
            linked->setUpdateAction(UpdateActionChangeVersion{version});
    }
    return true;
}

/// What needs this component, then what it needs.
QList<ComponentPtr> ComponentUpdateTask::collectTreeLinked(const QString& uid) const
{
    const QString name = m_profile->instance()->name();
    QList<ComponentPtr> linked;
    for (const ComponentPtr& component : m_profile->components()) {
        const QString other = component->getID();
        qCDebug(instanceResolveC) << name << "| scanning" << other << ":" << component->getVersion() << "for tree link";
        if (Meta::findRequirement(component->data().cachedRequires, uid)) {
            qCDebug(instanceResolveC) << name << "|" << other << ":" << component->getVersion() << "depends on" << uid;
            linked.append(component);
        }
    }

    const ComponentPtr component = m_profile->getComponent(uid);
    if (!component)
        return linked;
    component->updateCachedData();
    const Meta::RequireSet& requirements = component->data().cachedRequires;
    qCDebug(instanceResolveC) << name << "|" << uid << ":" << component->getVersion() << "has" << requirements.size()
                              << "dependencies";
    for (const Meta::Require& requirement : requirements) {
        qCDebug(instanceProfileC) << name << "|" << uid << "depends on" << requirement.uid;
        if (const ComponentPtr required = m_profile->getComponent(requirement.uid)) {
            qCDebug(instanceProfileC) << name << "|" << requirement.uid << "is present";
            linked.append(required);
        }
    }
    return linked;
}
