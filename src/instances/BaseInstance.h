// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/SettingsObject.h"
#include "launch/LaunchHost.h"
#include "meta/RuntimeContext.h"
#include "tasks/SharedQObjectPtr.h"

#include <QDateTime>
#include <QMap>
#include <QSet>

#include <memory>

struct AuthSession;
class LaunchTask;
struct MinecraftTarget;
class QMenu;
class Task;

enum class ShortcutTarget {
    Desktop,
    Applications,
    Other ///< a place that the player chose
};

/// A shortcut that was made for an instance.
struct ShortcutData
{
    QString name;
    QString filePath;
    ShortcutTarget target = ShortcutTarget::Other;
};

/// An instance: a folder with a game, and its settings in "instance.cfg". The instance list owns the listed ones, and
/// deletes them when their folders disappear. That can happen in any event loop, so hold a `QPointer`.
///
/// The constructor only registers the settings that the list needs. The first call of `settings()` registers those that
/// override global settings, and those of a subclass.
class BaseInstance : public QObject, public LaunchHost
{
    Q_OBJECT

public:
    enum class Status {
        Present,
        Invalidated ///< the folder is gone or was replaced, and this object will be deleted
    };
    Q_ENUM(Status)

    /// `globalSettings` may be null: then the instance has no settings that override global ones.
    BaseInstance(SettingsObject* globalSettings, std::unique_ptr<SettingsObject> settings, const QString& rootDir);
    ~BaseInstance() override;

    /// The name of the folder.
    QString id() const { return m_id; }
    QString instanceRoot() const { return m_rootDir; }
    /// Whether the folder still exists, and was not replaced by another one.
    bool isFolderStillPresent() const;
    /// Whether the folder was created before the other's; false where the file system does not know.
    bool wasCreatedBefore(const BaseInstance& other) const;
    /// Stays the same when the folder is renamed.
    QString uuid() const { return m_uuid; }
    void regenerateUuid();

    QString name() const;
    void setName(const QString& name);
    QString iconKey() const;
    void setIconKey(const QString& key);
    QString notes() const;
    void setNotes(const QString& notes);
    QString windowTitle() const;

    bool reloadSettings();
    QString getPreLaunchCommand() override;
    QString getWrapperCommand();
    QString getPostExitCommand() override;

    /// Counts the play time. Called when the game starts, and when it has ended or failed to start.
    void setMinecraftRunning(bool running, const QDateTime& now = QDateTime::currentDateTime());
    /// In milliseconds since the epoch; 0 when the instance was never launched.
    qint64 lastLaunch() const;
    void setLastLaunch(qint64 msecsSinceEpoch);
    /// In seconds, including the running game.
    qint64 totalTimePlayed() const;
    qint64 lastTimePlayed() const;
    void resetTimePlayed();

    /// True from the creation of a launch until its end.
    bool isRunning() const { return m_isRunning; }
    void setRunning(bool running) override;
    /// Whether an update is replacing the files. Meanwhile players cannot launch, edit or move the instance.
    bool isBeingUpdated() const { return m_isBeingUpdated; }
    void setBeingUpdated(bool updated);
    /// A text that asks players to wait until the update is done.
    QString beingUpdatedText() const;
    /// Whether the game is running, or an update.
    bool isInUse() const { return m_isRunning || m_isBeingUpdated; }
    /// The latest launch, even after it has ended. Null when there was none.
    LaunchTask* getLaunchTask() const { return m_launchTask.get(); }
    /// Takes over the log and the result of the latest launch from the object that had the former path of the folder.
    void adoptLaunchLog(const BaseInstance& former);
    bool lastLaunchFailed() const { return m_lastLaunchFailed; }
    void setLastLaunchFailed(bool failed) override;
    const RuntimeContext& runtimeContext() const { return m_runtimeContext; }
    /// A broken instance cannot be launched.
    bool isBroken() const { return m_isBroken; }
    void setBroken(bool broken);
    Status currentStatus() const { return m_status; }
    void changeStatus(Status status);
    void invalidate();
    bool isLegacy();

    /// The settings that describe the instance's modpack.
    static const QStringList managedPackSettings;
    bool isManagedPack() const;
    QString getManagedPackType() const;
    QString getManagedPackID() const;
    QString getManagedPackName() const;
    QString getManagedPackVersionID() const;
    QString getManagedPackVersionName() const;
    void setManagedPack(const QString& type, const QString& id, const QString& name, const QString& versionId,
                        const QString& versionName);
    /// Copies the settings of the modpack, and calls `resetAutomaticJava`.
    void copyManagedPack(BaseInstance& other);
    /// Resets a Java that the launcher chose automatically, as it was for the old version of the game. The next launch
    /// chooses one again.
    void resetAutomaticJava();

    /// The ids of the instances whose files this one links to.
    QStringList getLinkedInstances() const;
    void setLinkedInstances(const QStringList& ids);
    void addLinkedInstanceId(const QString& id);
    bool isLinkedToInstanceId(const QString& id) const;

    /// The shortcuts that still exist.
    QList<ShortcutData> shortcuts() const;
    void setShortcuts(const QList<ShortcutData>& shortcuts);
    void registerShortcut(const ShortcutData& shortcut);

    /// Renames the folder. This object keeps the old path: the list creates another one for the new path.
    bool syncInstanceDirName(const QString& newRoot) const;

    virtual void saveNow() = 0;
    /// Called when an update has replaced the files of the instance.
    virtual void reloadComponents() {}
    virtual QString gameRoot() const { return m_rootDir; }
    virtual QString modsRoot() const = 0;
    virtual QStringList extraArguments();
    virtual QSet<QString> traits() const = 0;
    SettingsObject* settings() override;
    /// Registers the settings of this kind of instance, unless `m_specificSettingsLoaded` is already set.
    virtual void loadSpecificSettings() = 0;
    /// Creates the tasks that update the game's files before a launch, in this order.
    virtual QList<shared_qobject_ptr<Task>> createUpdateTask() = 0;
    virtual LaunchTask* createLaunchTask(std::shared_ptr<AuthSession> session,
                                         std::shared_ptr<MinecraftTarget> targetToJoin) = 0;
    virtual QStringList getLogFileSearchPaths() = 0;
    virtual QString getStatusbarDescription() = 0;
    virtual QString instanceConfigFolder() const = 0;
    /// The environment variables for the player's commands.
    virtual QMap<QString, QString> getVariables() = 0;
    virtual QString typeName() const = 0;
    virtual void updateRuntimeContext() {}
    virtual bool canLaunch() const { return !m_isBroken && !isInUse(); }
    virtual bool canEdit() const = 0;
    virtual bool canExport() const = 0;
    virtual void populateLaunchMenu(QMenu* menu) = 0;
    /// The first lines of a launch's log.
    virtual QStringList verboseDescription(std::shared_ptr<AuthSession> session,
                                           std::shared_ptr<MinecraftTarget> targetToJoin) = 0;

signals:
    /// Emitted before the files are read from the disk, so that windows save the player's changes.
    void aboutToSave();
    void propertiesChanged(BaseInstance* instance);
    void launchTaskChanged(LaunchTask* task);
    /// Also emitted when an update begins or ends.
    void runningStatusChanged(bool running);
    void profilerChanged();
    void statusChanged(Status from, Status to);

protected:
    /// Deletes the previous launch later, as one of its signals may have caused this call.
    void setLaunchTask(std::unique_ptr<LaunchTask> task);

    /// The ids of each gate, and the global settings that the instance overrides while the gate is on.
    using GatedSettings = QList<std::pair<QStringList, QStringList>>;
    void registerOverrides(const GatedSettings& settings);
    /// Registers settings that also write their values to the global ones.
    void registerPassthroughs(const QStringList& ids, const std::shared_ptr<Setting>& gate);

    SettingsObject* const m_globalSettings;
    const std::unique_ptr<SettingsObject> m_settings;
    RuntimeContext m_runtimeContext;
    bool m_specificSettingsLoaded = false;

private:
    void registerSettings();
    void registerCommonOverrides();
    std::shared_ptr<Setting> globalSetting(const QString& id) const;
    qint64 secondsOfThisGame(const QDateTime& now) const;

    const QString m_rootDir;
    const QString m_id;
    const QDateTime m_folderBirth; ///< identifies the folder; invalid where the file system does not know it
    QString m_uuid;
    Status m_status = Status::Present;
    bool m_isRunning = false;
    bool m_isBeingUpdated = false;
    bool m_lastLaunchFailed = false;
    bool m_isBroken = false;
    QDateTime m_gameStart;                    ///< invalid while no game runs
    std::unique_ptr<LaunchTask> m_launchTask; ///< last, as its destructor uses the instance
};
