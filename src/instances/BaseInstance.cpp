// SPDX-License-Identifier: GPL-3.0-or-later
#include "instances/BaseInstance.h"

#include "core/BuildConfig.h"
#include "core/Commandline.h"
#include "core/Json.h"
#include "launch/LaunchTask.h"
#include "launch/LogModel.h"

#include <QDir>
#include <QUuid>

// Holds what all kinds of instances share: stored properties, play time, the state of a launch,
// and links to packs, other instances and shortcuts. Lasting values live in the settings object,
// while states such as running or broken are plain members that end with the program. The
// instance's own settings are registered in the constructor and can be read directly, but those
// that override global ones exist only after the first call of settings(). Setters for states emit
// their signal only on a real change.
const QStringList BaseInstance::managedPackSettings{"ManagedPack",          "ManagedPackType",
                                                    "ManagedPackID",        "ManagedPackName",
                                                    "ManagedPackVersionID", "ManagedPackVersionName"};

// The folder's name serves as the id, and its creation time is remembered to recognize the same
// folder later.
BaseInstance::BaseInstance(SettingsObject* globalSettings, std::unique_ptr<SettingsObject> settings,
                           const QString& rootDir)
    : m_globalSettings(globalSettings)
    , m_settings(std::move(settings))
    , m_rootDir(rootDir)
    , m_id(QFileInfo(rootDir).fileName())
    , m_folderBirth(QFileInfo(rootDir).birthTime())
{
    // Has to come before the reads below, which need the registered settings and their defaults.
    registerSettings();
    // A negative total cannot be right, so it goes back to the default of 0.
    if (m_settings->get("totalTimePlayed").toLongLong() < 0)
        m_settings->reset("totalTimePlayed");
    m_uuid = m_settings->get("uuid").toString();
    // Happens once per instance, as the new value is stored and found the next time.
    if (m_uuid.isEmpty())
        regenerateUuid();
}

// Defined here, where LaunchTask is a complete type, as deleting the task requires.
BaseInstance::~BaseInstance() = default;

void BaseInstance::registerSettings()
{
    // Static, so that all instances share these strings.
    static const QList<std::pair<QStringList, QVariant>> ownSettings = {
        {{"name"}, "Unnamed Instance"},
        {{"iconKey"}, "default"},
        {{"notes"}, ""},
        {{"lastLaunchTime"}, 0},
        {{"totalTimePlayed"}, 0},
        {{"lastTimePlayed"}, 0},
        {{"linkedInstances"}, "[]"},
        {{"shortcuts"}, ""},
        {{"uuid"}, ""},
        {{"ManagedPack"}, false},
        {{"ManagedPackType"}, ""},
        {{"ManagedPackID"}, ""},
        {{"ManagedPackName"}, ""},
        {{"ManagedPackVersionID"}, ""},
        {{"ManagedPackVersionName"}, ""},
        {{"ManagedPackURL"}, ""},
        {{"Profiler"}, ""},
    };
    for (const auto& [ids, defaultValue] : ownSettings)
        m_settings->registerSetting(ids, defaultValue);
    // Whoever opened the settings may have registered this one already.
    if (!m_settings->contains("InstanceType"))
        m_settings->registerSetting("InstanceType", "");
}

// Makes global settings overridable for this instance. Each gate decides whether the instance's
// own values or the global ones count for its group.
void BaseInstance::registerCommonOverrides()
{
    static const GatedSettings overrides = {
        {{"OverrideGameTime"}, {"ShowGameTime", "RecordGameTime"}},
        {{"OverrideCommands", "OverrideLaunchCmd"}, {"PreLaunchCommand", "WrapperCommand", "PostExitCommand"}},
        {{"OverrideConsole"}, {"ShowConsole", "AutoCloseConsole", "ShowConsoleOnError", "LogPrePostOutput"}},
    };
    registerOverrides(overrides);
    // Without a gate there is no switch by which the instance could turn these two on or off.
    registerPassthroughs({"ConsoleMaxLines", "ConsoleOverflowStop"}, nullptr);
    connect(m_settings.get(), &SettingsObject::SettingChanged, this, [this](const Setting& setting) {
        if (setting.id() == "OverrideGameTime" || setting.id() == "ShowGameTime")
            emit propertiesChanged(this); // views show the play time with the name
    });
}

// Gates default to false, so the global values count until the player turns an override on. A gate
// that an earlier call registered is reused, so further settings can join its group. Ids without a
// global setting are skipped, but their gate is registered even so; settings() depends on that
// when it looks for "OverrideConsole".
void BaseInstance::registerOverrides(const GatedSettings& settings)
{
    for (const auto& [gateIds, ids] : settings) {
        auto gate = m_settings->getSetting(gateIds.first());
        if (!gate)
            gate = m_settings->registerSetting(gateIds, false);
        for (const QString& id : ids) {
            if (const auto setting = globalSetting(id))
                m_settings->registerOverride(setting, gate);
        }
    }
}

void BaseInstance::registerPassthroughs(const QStringList& ids, const std::shared_ptr<Setting>& gate)
{
    for (const QString& id : ids) {
        if (const auto setting = globalSetting(id))
            m_settings->registerPassthrough(setting, gate);
    }
}

std::shared_ptr<Setting> BaseInstance::globalSetting(const QString& id) const
{
    // Without global settings every lookup gives null, and the callers then register nothing for
    // that id.
    return m_globalSettings ? m_globalSettings->getSetting(id) : nullptr;
}

// The path alone is not enough: a folder that was deleted and created again has another creation
// time. Where the file system has no such time, both values are invalid and compare equal, so only
// the presence counts.
bool BaseInstance::isFolderStillPresent() const
{
    const QFileInfo folder(m_rootDir);
    return folder.isDir() && folder.birthTime() == m_folderBirth;
}

// False as well when either time is unknown, so a false result does not mean that the other one is
// older.
bool BaseInstance::wasCreatedBefore(const BaseInstance& other) const
{
    return m_folderBirth.isValid() && other.m_folderBirth.isValid() && m_folderBirth < other.m_folderBirth;
}

void BaseInstance::regenerateUuid()
{
    // Id128 gives 32 hexadecimal digits without dashes or braces.
    m_uuid = QUuid::createUuid().toString(QUuid::Id128);
    m_settings->set("uuid", m_uuid);
}

QString BaseInstance::name() const
{
    return m_settings->get("name").toString();
}

void BaseInstance::setName(const QString& name)
{
    m_settings->set("name", name);
    emit propertiesChanged(this);
}

QString BaseInstance::iconKey() const
{
    return m_settings->get("iconKey").toString();
}

void BaseInstance::setIconKey(const QString& key)
{
    m_settings->set("iconKey", key);
    emit propertiesChanged(this);
}

QString BaseInstance::notes() const
{
    return m_settings->get("notes").toString();
}

void BaseInstance::setNotes(const QString& notes)
{
    m_settings->set("notes", notes);
}

QString BaseInstance::windowTitle() const
{
    return BuildConfig.displayName + ": " + name();
}

// Code that reads an override has to come through here and not use `m_settings`, which lacks the
// overrides until the first call.
SettingsObject* BaseInstance::settings()
{
    // Registered late to save memory, as the launcher creates all instances at its start.
    if (!m_settings->contains("OverrideConsole"))
        registerCommonOverrides();
    loadSpecificSettings();
    return m_settings.get();
}

bool BaseInstance::reloadSettings()
{
    return m_settings->reload();
}

// The commands are overrides, hence settings(); the result is the global command unless the
// instance has its own.
QString BaseInstance::getPreLaunchCommand()
{
    return settings()->get("PreLaunchCommand").toString();
}

QString BaseInstance::getWrapperCommand()
{
    return settings()->get("WrapperCommand").toString();
}

QString BaseInstance::getPostExitCommand()
{
    return settings()->get("PostExitCommand").toString();
}

QStringList BaseInstance::extraArguments()
{
    return Commandline::splitArgs(settings()->get("JvmArgs").toString());
}

// Measures one game between a call with true and one with false. A game from 12:00:00 to 12:10:30
// adds 630 to the total and becomes the last time played. With recording off, neither call stores
// anything.
void BaseInstance::setMinecraftRunning(bool running, const QDateTime& now)
{
    const bool record = settings()->get("RecordGameTime").toBool();
    if (running) {
        if (!record)
            return;
        m_gameStart = now;
        setLastLaunch(now.toMSecsSinceEpoch());
        return;
    }

    // Has to be calculated before the start time is cleared. Gives 0 if no start was recorded, for
    // example because recording was turned on during the game.
    const qint64 seconds = secondsOfThisGame(now);
    // Also called for a launch that ends before its game has started.
    m_gameStart = {};
    if (!record)
        return;
    // Both values go to disk in one save.
    m_settings->suspendSave();
    m_settings->set("totalTimePlayed", m_settings->get("totalTimePlayed").toLongLong() + seconds);
    m_settings->set("lastTimePlayed", seconds);
    m_settings->resumeSave();
    emit propertiesChanged(this);
}

// Without a valid start the result is 0. If the clock goes back behind the start by five minutes,
// it is 0 too and not -300, so the total cannot shrink.
qint64 BaseInstance::secondsOfThisGame(const QDateTime& now) const
{
    return m_gameStart.isValid() ? qMax(0, m_gameStart.secsTo(now)) : 0; // the clock may be set back meanwhile
}

qint64 BaseInstance::lastLaunch() const
{
    return m_settings->get("lastLaunchTime").toLongLong();
}

void BaseInstance::setLastLaunch(qint64 msecsSinceEpoch)
{
    m_settings->set("lastLaunchTime", msecsSinceEpoch);
    emit propertiesChanged(this);
}

// Adds the current game while it runs: 1000 stored seconds and a minute of play give 1060. Once
// setMinecraftRunning(false) has stored the time, the start is cleared and 0 is added, so nothing
// counts twice even if the instance is still marked as running.
qint64 BaseInstance::totalTimePlayed() const
{
    const qint64 stored = m_settings->get("totalTimePlayed").toLongLong();
    return m_isRunning ? stored + secondsOfThisGame(QDateTime::currentDateTime()) : stored;
}

// Shows 0 during a launch until the game itself has started, not the time of the game before.
qint64 BaseInstance::lastTimePlayed() const
{
    return m_isRunning ? secondsOfThisGame(QDateTime::currentDateTime())
                       : m_settings->get("lastTimePlayed").toLongLong();
}

// The start of a running game is kept, so its time still counts afterwards.
void BaseInstance::resetTimePlayed()
{
    settings()->reset("totalTimePlayed");
    settings()->reset("lastTimePlayed");
}

void BaseInstance::setRunning(bool running)
{
    if (running == m_isRunning)
        return;
    m_isRunning = running;
    emit runningStatusChanged(running);
}

void BaseInstance::setBeingUpdated(bool updated)
{
    if (updated == m_isBeingUpdated)
        return;
    m_isBeingUpdated = updated;
    // Shares the signal with setRunning() and sends the unchanged running state, so listeners have
    // to query the update state themselves.
    emit runningStatusChanged(m_isRunning);
}

QString BaseInstance::beingUpdatedText() const
{
    return QObject::tr("\"%1\" is being updated. Please wait until that is done, or cancel it.").arg(name());
}

void BaseInstance::setLaunchTask(std::unique_ptr<LaunchTask> task)
{
    // Deleted later by the event loop, since this may be called from a signal of the old task,
    // which is then still executing.
    if (m_launchTask)
        m_launchTask.release()->deleteLater();
    m_launchTask = std::move(task);
    emit launchTaskChanged(m_launchTask.get());
}

// Carries the log of an instance that this one replaces over to here, in a task that has already
// ended. Without a launch there is nothing to carry over, and the failure flag stays as it is.
void BaseInstance::adoptLaunchLog(const BaseInstance& former)
{
    if (!former.m_launchTask)
        return;
    const auto log = former.m_launchTask->getLogModel();
    // The log has to refer to this instance's folder from now on.
    log->setGameFolder(gameRoot());
    setLaunchTask(LaunchTask::createEnded(this, log));
    setLastLaunchFailed(former.m_lastLaunchFailed);
}

void BaseInstance::setLastLaunchFailed(bool failed)
{
    if (failed == m_lastLaunchFailed)
        return;
    m_lastLaunchFailed = failed;
    emit propertiesChanged(this);
}

void BaseInstance::setBroken(bool broken)
{
    if (broken == m_isBroken)
        return;
    m_isBroken = broken;
    emit propertiesChanged(this);
}

void BaseInstance::changeStatus(Status status)
{
    if (status == m_status)
        return;
    // The new status is in place before the signal is sent, so a listener that queries it does not
    // see the old one.
    const Status previous = std::exchange(m_status, status);
    emit statusChanged(previous, status);
}

void BaseInstance::invalidate()
{
    changeStatus(Status::Invalidated);
    qDebug() << "Instance" << id() << "has been invalidated.";
}

bool BaseInstance::isLegacy()
{
    const QSet<QString> names = traits();
    return names.contains("legacyLaunch") || names.contains("alphaLaunch");
}

bool BaseInstance::isManagedPack() const
{
    return m_settings->get("ManagedPack").toBool();
}

QString BaseInstance::getManagedPackType() const
{
    return m_settings->get("ManagedPackType").toString();
}

QString BaseInstance::getManagedPackID() const
{
    return m_settings->get("ManagedPackID").toString();
}

QString BaseInstance::getManagedPackName() const
{
    return m_settings->get("ManagedPackName").toString();
}

QString BaseInstance::getManagedPackVersionID() const
{
    return m_settings->get("ManagedPackVersionID").toString();
}

QString BaseInstance::getManagedPackVersionName() const
{
    return m_settings->get("ManagedPackVersionName").toString();
}

void BaseInstance::setManagedPack(const QString& type, const QString& id, const QString& name, const QString& versionId,
                                  const QString& versionName)
{
    // Combines the six changes into one save, so the file does not get the id of one pack with the
    // version of another.
    m_settings->suspendSave();
    m_settings->set("ManagedPack", true);
    m_settings->set("ManagedPackType", type);
    m_settings->set("ManagedPackID", id);
    m_settings->set("ManagedPackName", name);
    m_settings->set("ManagedPackVersionID", versionId);
    m_settings->set("ManagedPackVersionName", versionName);
    m_settings->resumeSave();
}

void BaseInstance::copyManagedPack(BaseInstance& other)
{
    settings(); // registers the settings for Java
    m_settings->suspendSave();
    // Includes the flag itself, so copying from an instance without a pack makes this one
    // unmanaged too.
    for (const QString& id : managedPackSettings)
        m_settings->set(id, other.m_settings->get(id));
    resetAutomaticJava();
    m_settings->resumeSave();
}

// Drops the stored Java path so that one can be chosen anew. This needs the automatic switch in
// the global settings, the automatic choice in this instance and a path that overrides the global
// one; otherwise the location is kept.
void BaseInstance::resetAutomaticJava()
{
    SettingsObject& own = *settings();
    const bool isAutomatic = m_globalSettings && m_globalSettings->get("AutomaticJavaSwitch").toBool();
    if (!isAutomatic || !own.get("AutomaticJava").toBool() || !own.get("OverrideJavaLocation").toBool())
        return;
    own.set("OverrideJavaLocation", false);
    own.set("JavaPath", "");
}

QStringList BaseInstance::getLinkedInstances() const
{
    return Json::toStringList(m_settings->get("linkedInstances").toString());
}

void BaseInstance::setLinkedInstances(const QStringList& ids)
{
    m_settings->set("linkedInstances", Json::fromStringList(ids));
}

void BaseInstance::addLinkedInstanceId(const QString& id)
{
    setLinkedInstances(getLinkedInstances() << id);
}

bool BaseInstance::isLinkedToInstanceId(const QString& id) const
{
    return getLinkedInstances().contains(id);
}

// Reads the list from JSON text and skips entries that are malformed or whose file is gone. The
// default, an empty text, gives an empty list.
QList<ShortcutData> BaseInstance::shortcuts() const
{
    QList<ShortcutData> result;
    const QByteArray text = m_settings->get("shortcuts").toString().toUtf8();
    for (const QJsonValue& value : QJsonDocument::fromJson(text).array()) {
        const QJsonValue name = value["name"];
        const QJsonValue path = value["filePath"];
        // A missing or non-numeric target becomes -1 and fails the range check below, which also
        // makes the cast to the enumeration valid.
        const int target = value["target"].toInt(-1);
        if (!name.isString() || !path.isString() || target < 0 || target > int(ShortcutTarget::Other))
            continue;
        if (QFileInfo::exists(path.toString()))
            result.append({name.toString(), path.toString(), ShortcutTarget(target)});
        else
            qWarning() << "Shortcut" << name.toString() << "for instance" << this->name() << "have non-existent path"
                       << path.toString();
    }
    return result;
}

// Targets are stored as numbers, so the existing values of ShortcutTarget must not be renumbered.
void BaseInstance::setShortcuts(const QList<ShortcutData>& shortcuts)
{
    QJsonArray array;
    for (const ShortcutData& shortcut : shortcuts)
        array.append(
            QJsonObject{{"name", shortcut.name}, {"filePath", shortcut.filePath}, {"target", int(shortcut.target)}});
    m_settings->set("shortcuts", QString::fromUtf8(QJsonDocument(array).toJson(QJsonDocument::Compact)));
}

void BaseInstance::registerShortcut(const ShortcutData& shortcut)
{
    const QList<ShortcutData> existing = shortcuts();
    qDebug() << "Registering shortcut for instance" << id() << "with name" << shortcut.name << "and path"
             << shortcut.filePath;
    // The existing entries come from shortcuts(), so those without a file disappear from the
    // settings here.
    setShortcuts(existing + QList{shortcut});
}

// An unchanged path is a success without a rename, which would fail because the target exists.
// After a rename this object still has its former path and id.
bool BaseInstance::syncInstanceDirName(const QString& newRoot) const
{
    return newRoot == m_rootDir || QFile::rename(m_rootDir, newRoot);
}
