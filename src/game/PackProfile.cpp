// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/PackProfile.h"

#include "core/FileCopy.h"
#include "core/FileSystem.h"
#include "core/Json.h"
#include "core/UnsavedFiles.h"
#include "game/ComponentUpdateTask.h"
#include "game/MinecraftInstance.h"
#include "meta/LaunchProfile.h"

#include <utility>

// Keeps the ordered components of an instance, shows them as a table and combines them on demand
// into a launch profile, which is cached until something invalidates it. `reload` replaces the
// list with the file's content and starts a resolution task, whose end arrives in `endUpdate`,
// drops the cached profile and is announced with `resolved`. In the other direction, a component's
// signal refreshes its row and starts a timer that leads to writing the file. Both paths share
// `m_saveScheduled`: pending changes have to be written before the file is read again, or reading
// would lose them.
Q_LOGGING_CATEGORY(instanceProfileC, "launcher.instance.profile")

namespace {

// Written into each file and compared when reading. A file with another number is rejected,
// whether it is higher or lower.
constexpr int componentsFileVersion = 1;

// Only the uid is required, and an entry without it throws, which rejects the whole file. Other
// missing values become empty strings or false.
ComponentPtr componentFromJson(PackProfile* parent, const QJsonObject& entry)
{
    const QString uid = Json::requireIsType<QString>(entry["uid"]);
    Component::Data data;
    data.version = entry["version"].toString();
    data.dependencyOnly = entry["dependencyOnly"].toBool();
    data.important = entry["important"].toBool();
    data.cachedVersion = entry["cachedVersion"].toString();
    data.cachedName = entry["cachedName"].toString();
    Meta::parseRequires(entry, &data.cachedRequires, "cachedRequires");
    Meta::parseRequires(entry, &data.cachedConflicts, "cachedConflicts");
    data.cachedVolatile = entry["cachedVolatile"].toBool();

    const auto component = makeShared<Component>(parent, uid, data);
    component->setEnabled(!entry["disabled"].toBool());
    // The two keys keep a pending update across a restart of the launcher. `componentToJson`
    // writes at most one of them; if a file has both, "changedFrom" wins.
    if (entry.contains("changedFrom"))
        component->setUpdateAction(UpdateActionImportantChanged{entry["changedFrom"].toString()});
    else if (entry.contains("follows"))
        component->setUpdateAction(UpdateActionLatestRecommendedCompatible{entry["follows"].toString()});
    return component;
}

// The counterpart of `componentFromJson`. Flags that are false are left out, as a missing key is
// read as false. QJsonObject sorts its keys, so the order of the writes here does not affect the
// comparison with the saved data.
QJsonObject componentToJson(const Component& component)
{
    const Component::Data& data = component.data();
    QJsonObject entry{{"uid", component.getID()}};
    const auto writeFlag = [&entry](const QString& key, bool isSet) {
        if (isSet)
            entry[key] = true;
    };
    Json::writeString(entry, "version", data.version);
    writeFlag("dependencyOnly", data.dependencyOnly);
    writeFlag("important", data.important);
    writeFlag("disabled", data.disabled);
    Json::writeString(entry, "cachedVersion", data.cachedVersion);
    Json::writeString(entry, "cachedName", data.cachedName);
    Meta::serializeRequires(entry, &data.cachedRequires, "cachedRequires");
    Meta::serializeRequires(entry, &data.cachedConflicts, "cachedConflicts");
    writeFlag("cachedVolatile", data.cachedVolatile);
    const UpdateAction& action = component.getUpdateAction();
    if (const auto* change = std::get_if<UpdateActionImportantChanged>(&action))
        entry["changedFrom"] = change->oldVersion;
    else if (const auto* late = std::get_if<UpdateActionLatestRecommendedCompatible>(&action))
        entry["follows"] = late->parentUid;
    return entry;
}

QList<ComponentPtr> componentsFromJson(PackProfile* parent, const QJsonDocument& document)
{
    const QJsonObject root = Json::requireObject(document);
    if (Json::requireIsType<int>(root["formatVersion"]) != componentsFileVersion)
        throw Exception(QString("Invalid component file version, expected %1").arg(componentsFileVersion));
    QList<ComponentPtr> components;
    for (const auto& entry : Json::requireIsType<QJsonArray>(root["components"]))
        components.append(
            componentFromJson(parent, Json::requireIsType<QJsonObject>(entry, "Component must be an object.")));
    return components;
}

/// In a copy with links, replaces the link to the original's file, which saving would change. A copy that also shares
/// the game folder keeps the link, as the game has to match the mods.
bool replaceLinkWithCopy(const QString& path, const QString& gameFolder)
{
    // True lets `save_internal` continue with writing, false counts as a failed save. A copy is
    // only attempted if the file is a link and the game folder is not.
    return !QFileInfo(path).isSymLink() || QFileInfo(gameFolder).isSymLink() ||
           !FS::copyFile(path, path, {.overwrite = true});
}

bool writeComponentsFile(const QString& path, const QByteArray& data)
{
    PSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly)) {
        qCCritical(instanceProfileC) << "Couldn't open" << path << "for writing:" << file.errorString();
        return false;
    }
    // A short write also counts as an error, and returns before `commit`, so that incomplete data
    // is not committed.
    if (file.write(data) != data.size()) {
        qCCritical(instanceProfileC) << "Couldn't write all the data into" << path << "because:" << file.errorString();
        return false;
    }
    if (!file.commit()) {
        qCCritical(instanceProfileC) << "Couldn't save" << path << "because:" << file.errorString();
        return false;
    }
    return true;
}

} // namespace

// The state is read once here, because `runningStatusChanged` only tells of later changes.
PackProfile::PackProfile(MinecraftInstance* instance)
    : m_instance(instance), m_interactionDisabled(instance->isRunning())
{
    m_saveTimer.setSingleShot(true);
    // Each start begins the interval anew, so quick edits share one write: changes after 0 and 3
    // seconds are saved after 8.
    m_saveTimer.setInterval(5000);
    connect(&m_saveTimer, &QTimer::timeout, this, [this] {
        // While the instance is being updated, this tries again every 5 seconds. `m_saveScheduled`
        // stays set, so the changes are not forgotten.
        if (m_instance->isBeingUpdated()) // the file may be newer than the list
            m_saveTimer.start();
        else
            save_internal();
    });
    connect(instance, &BaseInstance::runningStatusChanged, this, &PackProfile::disableInteraction);
}

PackProfile::~PackProfile()
{
    // Comes first, and also disconnects the task, so that aborting it does not call `endUpdate`
    // during destruction.
    replaceUpdateTask({});
    if (m_saveScheduled && m_instance->isFolderStillPresent()) // otherwise another instance may have this path
        saveNow();
}

int PackProfile::rowCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : int(m_components.size());
}

int PackProfile::columnCount(const QModelIndex& parent) const
{
    return parent.isValid() ? 0 : NumColumns;
}

QVariant PackProfile::data(const QModelIndex& index, int role) const
{
    // Rejects invalid indexes and rows outside the list, so the row can be used for access below.
    if (!checkIndex(index, CheckIndexOption::IndexIsValid | CheckIndexOption::ParentIsInvalid))
        return {};

    const Component& component = *m_components[index.row()];
    if (index.column() == VersionColumn) {
        // Without this, the check box and the icon would appear in the version column as well.
        if (role != Qt::DisplayRole)
            return {};
        return component.isCustom() ? component.getVersion() + " (Custom)" : component.getVersion();
    }
    switch (role) {
    case Qt::DisplayRole:
        return component.getName();
    case Qt::CheckStateRole:
        return component.isEnabled() ? Qt::Checked : Qt::Unchecked;
    case Qt::DecorationRole:
        switch (component.getProblemSeverity()) {
        case ProblemSeverity::Warning:
            return "warning";
        case ProblemSeverity::Error:
            return "error";
        case ProblemSeverity::None:
            return {};
        }
    }
    return {};
}

bool PackProfile::setData(const QModelIndex& index, const QVariant&, int role)
{
    if (role != Qt::CheckStateRole ||
        !checkIndex(index, CheckIndexOption::IndexIsValid | CheckIndexOption::ParentIsInvalid)) {
        return false;
    }
    const ComponentPtr component = m_components[index.row()];
    // No signal is emitted here: the row is refreshed through `componentDataChanged` when the
    // component reports its change.
    return component->setEnabled(!component->isEnabled());
}

QVariant PackProfile::headerData(int section, Qt::Orientation orientation, int role) const
{
    if (orientation != Qt::Horizontal || role != Qt::DisplayRole)
        return {};
    switch (section) {
    case NameColumn:
        return tr("Name");
    case VersionColumn:
        return tr("Version");
    default:
        return {};
    }
}

Qt::ItemFlags PackProfile::flags(const QModelIndex& index) const
{
    if (!checkIndex(index, CheckIndexOption::IndexIsValid | CheckIndexOption::ParentIsInvalid))
        return Qt::NoItemFlags;
    const Qt::ItemFlags flags = Qt::ItemIsSelectable | Qt::ItemIsEnabled;
    // While the game is running, no component can be toggled. `disableInteraction` makes the views
    // ask for these flags again.
    const bool isCheckable = !m_interactionDisabled && m_components[index.row()]->canBeDisabled();
    return isCheckable ? flags | Qt::ItemIsUserCheckable : flags;
}

const RuntimeContext& PackProfile::runtimeContext() const
{
    return m_instance->runtimeContext();
}

QString PackProfile::componentsFilePath() const
{
    return FS::PathCombine(m_instance->instanceRoot(), "bwr-pack.json");
}

QString PackProfile::patchesFolder() const
{
    return FS::PathCombine(m_instance->instanceRoot(), "patches");
}

QString PackProfile::patchFilePathForUid(const QString& uid) const
{
    // Lists of components may come from others, and must not lead out of the folder.
    const QString name = uid + ".json";
    // For example, "net.minecraft" becomes "net.minecraft.json" in the patches folder. An empty
    // uid needs its own check, as it would otherwise yield the name ".json".
    return uid.isEmpty() || !FS::isFileName(name) ? QString() : FS::PathCombine(patchesFolder(), name);
}

// Success only means that the file was read, or that a resolution is already running and the list
// was left alone. How the resolution ends is told by `resolved` and `lastFailure`.
PackProfile::LoadResult PackProfile::reload(Net::Mode mode)
{
    if (m_updateTask)
        return {};
    // Has to come before `load`, which replaces the list. If the flag is still set afterwards,
    // reading is skipped and the unsaved changes stay in memory.
    saveNow();
    invalidateLaunchProfile();
    const LoadResult result = m_saveScheduled // saving has failed, so the file is outdated
                                  ? LoadResult{false, tr("Couldn't save the changes to %1.").arg(componentsFilePath())}
                                  : load();
    if (result.success)
        startResolution(mode);
    else
        m_lastFailure = result.error;
    return result;
}

void PackProfile::discardAndReload()
{
    // The order matters: `reload` does nothing while a task is set, and with `m_saveScheduled`
    // still set it would write the old list over the new file.
    replaceUpdateTask({});
    m_saveTimer.stop();
    m_saveScheduled = false;
    reload(Net::Mode::Offline);
}

PackProfile::LoadResult PackProfile::load()
{
    // Filled completely before the model is touched, so that an error leaves the current list as
    // it was.
    QList<ComponentPtr> components;
    const QString error = readComponents(components);
    if (!error.isEmpty()) {
        qCritical() << m_instance->name() << "| Failed to load the component config";
        // A missing file does not block saving, as there is nothing to overwrite; a list that was
        // loaded earlier can then create it again.
        m_isFileUnreadable = QFile::exists(componentsFilePath());
        return {false, error};
    }

    beginResetModel();
    // Others may still hold the old components, whose signals must no longer reach this list.
    for (const ComponentPtr& component : std::as_const(m_components))
        disconnect(component.get(), &Component::dataChanged, this, nullptr);
    m_components.clear();
    m_componentIndex.clear();
    for (const ComponentPtr& component : std::as_const(components)) {
        // The first entry with a uid wins, and later ones are dropped. The index can only hold one
        // component for each uid.
        if (m_componentIndex.contains(component->getID())) {
            qWarning() << m_instance->name() << "| Ignoring duplicate component entry" << component->getID();
            continue;
        }
        connect(component.get(), &Component::dataChanged, this, &PackProfile::componentDataChanged);
        m_components.append(component);
        m_componentIndex.insert(component->getID(), component);
    }
    endResetModel();
    m_loaded = true;
    m_isFileUnreadable = false;
    return {};
}

QString PackProfile::readComponents(QList<ComponentPtr>& components)
{
    QFile file(componentsFilePath());
    const QString& path = file.fileName();
    if (!file.exists()) {
        const QString error = tr("Components file %1 doesn't exist. This should never happen.").arg(path);
        qCWarning(instanceProfileC) << error;
        return error;
    }

    QString error;
    QString details = "Ignoring overridden order";
    try {
        QJsonParseError parseError;
        const QByteArray data = file.open(QIODevice::ReadOnly) ? FS::read(file) : QByteArray();
        if (!file.isOpen()) {
            error = tr("Couldn't open %1 for reading: %2").arg(path, file.errorString());
        } else if (const auto document = QJsonDocument::fromJson(data, &parseError); document.isNull()) {
            error = tr("Couldn't parse %1 as json: %2").arg(path, parseError.errorString());
        } else {
            components = componentsFromJson(this, document);
            // Set only after the content was understood. These are the raw bytes, so a file with
            // the same components but another layout differs from `toJson` and is rewritten at the
            // next save.
            m_savedData = data;
            return {};
        }
    } catch (const Exception& e) {
        // Thrown for a wrong version or a value of the wrong type. The player gets a general
        // message, and the exact reason goes to the log.
        error = tr("Couldn't parse %1 : bad file format").arg(path);
        details = QString("error: ") + e.what();
    }
    qCCritical(instanceProfileC) << error;
    qCWarning(instanceProfileC).noquote() << details;
    return error;
}

void PackProfile::resolve(Net::Mode mode)
{
    // Marked before the start, so that `abortOptionalRefresh` spares this resolution. `endUpdate`
    // clears the mark.
    setResolutionRequired();
    startResolution(mode);
}

void PackProfile::abortOptionalRefresh()
{
    if (!m_isResolutionRequired)
        replaceUpdateTask({});
}

void PackProfile::startResolution(Net::Mode mode)
{
    m_lastFailure.clear();
    const auto task = makeShared<ComponentUpdateTask>(ComponentUpdateTask::Mode::Resolve, mode, this);
    connect(task.get(), &Task::succeeded, this, [this] { endUpdate({}); });
    connect(task.get(), &Task::failed, this, &PackProfile::endUpdate);
    connect(task.get(), &Task::aborted, this, [this] { endUpdate(tr("Aborted")); });
    // The connections and the member have to be in place before the start, as the task may end
    // immediately. Stored afterwards, a finished task would stay in `m_updateTask` and make each
    // later `reload` return early.
    replaceUpdateTask(task);
    task->start();
}

void PackProfile::replaceUpdateTask(shared_qobject_ptr<ComponentUpdateTask> task)
{
    // The member already holds the new task when the old one is aborted. Only the connections to
    // this object are cut, so `endUpdate` cannot clear the new task, while others who wait for the
    // old one still hear of its end.
    const auto previous = std::exchange(m_updateTask, std::move(task));
    if (!previous)
        return;
    previous->disconnect(this);
    previous->abort();
}

void PackProfile::endUpdate(const QString& failure)
{
    qCDebug(instanceProfileC) << m_instance->name()
                              << (failure.isEmpty() ? "| Component list update/resolve task succeeded"
                                                    : "| Component list update/resolve task failed. Reason:")
                              << failure;
    m_lastFailure = failure;
    m_isResolutionRequired = false;
    m_updateTask.reset();
    invalidateLaunchProfile();
    // Comes last, so that receivers already see no running task, the new error message and a
    // profile that will be rebuilt.
    emit resolved();
}

// Nothing is written yet and no timer is started. The set flag makes the `saveNow` in `reload`
// create the file before `load` looks for it.
void PackProfile::buildingFromScratch()
{
    m_loaded = true;
    m_saveScheduled = true;
}

void PackProfile::scheduleSave()
{
    if (!isSaveable()) {
        qDebug() << m_instance->name() << "| Component list should never save if it didn't successfully load";
        return;
    }
    if (!m_saveScheduled) {
        m_saveScheduled = true;
        qDebug() << m_instance->name() << "| Component list save is scheduled";
    }
    m_saveTimer.start();
}

// Does nothing without pending changes. After a failure, a running timer is left alone and leads
// to another attempt.
void PackProfile::saveNow()
{
    if (m_saveScheduled && save_internal())
        m_saveTimer.stop();
}

QByteArray PackProfile::toJson() const
{
    QJsonArray components;
    for (const ComponentPtr& component : m_components)
        components.append(componentToJson(*component));
    return QJsonDocument({{"formatVersion", componentsFileVersion}, {"components", components}}).toJson();
}

bool PackProfile::save_internal()
{
    qDebug() << m_instance->name() << "| Component list save performed now";
    const QByteArray data = toJson();
    const QString path = componentsFilePath();
    // If the content is the same, neither the link nor the file is touched, but the save still
    // counts as done.
    if (data != m_savedData &&
        !(replaceLinkWithCopy(path, m_instance->gameRoot()) && writeComponentsFile(path, data))) {
        // `m_saveScheduled` stays set, so the callback can try again, and `reload` does not read
        // the outdated file in the meantime.
        UnsavedFiles::report(this, path, [this] { saveNow(); });
        return false;
    }
    m_savedData = data;
    m_saveScheduled = false;
    return true;
}

std::shared_ptr<LaunchProfile> PackProfile::getProfile()
{
    if (m_launchProfile)
        return m_launchProfile;
    try {
        auto profile = std::make_shared<LaunchProfile>();
        for (const ComponentPtr& component : std::as_const(m_components)) {
            // Only used for the log: components with errors are applied too.
            const bool isBad = component->getProblemSeverity() == ProblemSeverity::Error;
            qCDebug(instanceProfileC) << m_instance->name() << "| Applying" << component->getID()
                                      << (isBad ? "ERROR" : "GOOD");
            component->applyTo(profile.get());
        }
        // Stored only when every component was applied. After an exception the member stays null,
        // and the next call tries again. Callers that hold an earlier profile keep it, as
        // invalidating only resets this pointer.
        m_launchProfile = std::move(profile);
    } catch (const Exception& e) {
        qCWarning(instanceProfileC) << m_instance->name() << "| Couldn't apply profile patches because:" << e.what();
    }
    return m_launchProfile;
}

void PackProfile::componentDataChanged()
{
    // The signal does not say which row has changed, so the component is taken from `sender()` and
    // its row is searched below. This only works when called through a signal.
    const auto* component = qobject_cast<Component*>(sender());
    if (!component) {
        qCWarning(instanceProfileC) << m_instance->name()
                                    << "| PackProfile got dataChanged signal from a non-Component!";
        return;
    }
    // Emitted before the row is refreshed and the save is scheduled, so receivers must not expect
    // the file to be up to date.
    if (component->getID() == "net.minecraft")
        emit minecraftChanged();
    for (int row = 0; row < rowCount(); ++row) {
        if (m_components[row].get() != component)
            continue;
        emit dataChanged(index(row, 0), index(row, NumColumns - 1));
        scheduleSave();
        return;
    }
    qCWarning(instanceProfileC) << m_instance->name()
                                << "| PackProfile got dataChanged signal from a Component which does not belong to it!";
}

void PackProfile::disableInteraction(bool disable)
{
    if (disable == m_interactionDisabled)
        return;
    m_interactionDisabled = disable;
    // An empty list has no valid first and last index to report. The range covers only the first
    // column, which is the one with the check boxes.
    if (!m_components.isEmpty())
        emit dataChanged(index(0), index(rowCount() - 1));
}
