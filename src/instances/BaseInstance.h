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

/// One folder with a game in it, and its settings in "instance.cfg". The instance list owns the instances that
/// players see, and deletes one when its folder goes, which any event loop can bring about: hold a `QPointer`.
///
/// What it takes to list an instance is registered at once. The settings that override global ones, and those of its
/// kind, come with the first call of `settings()`.
class BaseInstance : public QObject, public LaunchHost
{
    Q_OBJECT

public:
    enum class Status {
        Present,
        Invalidated ///< the folder is gone or was replaced, and this object will go
    };
    Q_ENUM(Status)

    /// Without global settings, the instance has none that override them.
    BaseInstance(SettingsObject* globalSettings, std::unique_ptr<SettingsObject> settings, const QString& rootDir);
    ~BaseInstance() override;

    /// The name of the folder.
    QString id() const { return m_id; }
    QString instanceRoot() const { return m_rootDir; }
    /// False when the folder is gone, or another has taken its name.
    bool hasItsFolder() const;
    /// Whether the folder was made before that of the other; false where a file system does not know.
    bool isOlderThan(const BaseInstance& other) const;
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

    /// Counts the play time. Called when the game is told to start, and when it has ended or never will start.
    void setMinecraftRunning(bool running, const QDateTime& now = QDateTime::currentDateTime());
    /// In milliseconds since the epoch; 0 when there was none.
    qint64 lastLaunch() const;
    void setLastLaunch(qint64 msecsSinceEpoch);
    /// In seconds, with those of the running game.
    qint64 totalTimePlayed() const;
    qint64 lastTimePlayed() const;
    void resetTimePlayed();

    /// From the making of a launch to its end.
    bool isRunning() const { return m_isRunning; }
    void setRunning(bool running) override;
    /// Whether its files are being updated. Meanwhile the instance stays where it is, and nobody plays or edits it.
    bool isBeingUpdated() const { return m_isBeingUpdated; }
    void setBeingUpdated(bool updated);
    /// Asks players to wait for the end of the update.
    QString beingUpdatedText() const;
    /// By the game, or by an update.
    bool isInUse() const { return m_isRunning || m_isBeingUpdated; }
    /// The newest launch, which stays when it has ended; or null.
    LaunchTask* getLaunchTask() const { return m_launchTask.get(); }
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

    /// The settings that tell of which modpack the instance was made.
    static const QStringList managedPackSettings;
    bool isManagedPack() const;
    QString getManagedPackType() const;
    QString getManagedPackID() const;
    QString getManagedPackName() const;
    QString getManagedPackVersionID() const;
    QString getManagedPackVersionName() const;
    void setManagedPack(const QString& type, const QString& id, const QString& name, const QString& versionId,
                        const QString& versionName);
    /// The instance then follows the global choice of Java again, if that is an automatic one.
    void copyManagedPack(BaseInstance& other);
    /// A Java that the launcher chose, not the player, was for the version that the game had then. The next launch
    /// chooses again.
    void forgetChosenJava();

    /// The ids of the instances whose files this one links.
    QStringList getLinkedInstances() const;
    void setLinkedInstances(const QStringList& ids);
    void addLinkedInstanceId(const QString& id);
    bool isLinkedToInstanceId(const QString& id) const;

    /// The shortcuts that still exist.
    QList<ShortcutData> shortcuts() const;
    void setShortcuts(const QList<ShortcutData>& shortcuts);
    void registerShortcut(const ShortcutData& shortcut);

    /// Renames the folder. This object keeps the old path: the list makes another for the new one.
    bool syncInstanceDirName(const QString& newRoot) const;

    virtual void saveNow() = 0;
    /// An update has put the files of another version over the old ones.
    virtual void filesReplaced() {}
    virtual QString gameRoot() const { return m_rootDir; }
    virtual QString modsRoot() const = 0;
    virtual QStringList extraArguments();
    virtual QSet<QString> traits() const = 0;
    SettingsObject* settings() override;
    /// Registers the settings of this kind of instance, unless `m_specificSettingsLoaded` tells that it has.
    virtual void loadSpecificSettings() = 0;
    /// What brings the game's files up to date before a launch, in this order.
    virtual QList<shared_qobject_ptr<Task>> createUpdateTask() = 0;
    virtual LaunchTask* createLaunchTask(std::shared_ptr<AuthSession> session,
                                         std::shared_ptr<MinecraftTarget> targetToJoin) = 0;
    virtual QStringList getLogFileSearchPaths() = 0;
    virtual QString getStatusbarDescription() = 0;
    virtual QString instanceConfigFolder() const = 0;
    /// What commands find in their environment.
    virtual QMap<QString, QString> getVariables() = 0;
    virtual QString typeName() const = 0;
    virtual void updateRuntimeContext() {}
    virtual bool canLaunch() const { return !m_isBroken && !isInUse(); }
    virtual bool canEdit() const = 0;
    virtual bool canExport() const = 0;
    virtual void populateLaunchMenu(QMenu* menu) = 0;
    /// What the log of a launch begins with.
    virtual QStringList verboseDescription(std::shared_ptr<AuthSession> session,
                                           std::shared_ptr<MinecraftTarget> targetToJoin) = 0;

signals:
    /// The files on the disk are about to be used: windows hand over what the player has changed in them.
    void aboutToSave();
    void propertiesChanged(BaseInstance* instance);
    void launchTaskChanged(LaunchTask* task);
    /// Also when an update begins or ends.
    void runningStatusChanged(bool running);
    void profilerChanged();
    void statusChanged(Status from, Status to);

protected:
    /// The previous launch is deleted from the event loop, as one of its signals may have led here.
    void setLaunchTask(std::unique_ptr<LaunchTask> task);

    /// Each gate, by its ids, and the global settings for which the instance's own values count while it is on.
    using GatedSettings = QList<std::pair<QStringList, QStringList>>;
    void registerOverrides(const GatedSettings& settings);
    /// The global settings get what is written to these, too.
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
    const QDateTime m_folderBirth; ///< tells folders apart; invalid where the file system does not know it
    QString m_uuid;
    Status m_status = Status::Present;
    bool m_isRunning = false;
    bool m_isBeingUpdated = false;
    bool m_lastLaunchFailed = false;
    bool m_isBroken = false;
    QDateTime m_gameStart;                    ///< invalid while no game runs
    std::unique_ptr<LaunchTask> m_launchTask; ///< it uses the instance until it goes
};
