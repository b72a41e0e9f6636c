// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/Component.h"
#include "net/Mode.h"

#include <QAbstractListModel>
#include <QHash>
#include <QLoggingCategory>
#include <QTimer>

#include <optional>

class ComponentUpdateTask;
class MinecraftInstance;
struct Library;
struct RuntimeContext;

Q_DECLARE_LOGGING_CATEGORY(instanceProfileC)

/// The components of an instance, in the order in which they are applied. Combined, they are the launch profile. Stored
/// in "bwr-pack.json", which is only read by `load`. It is written some seconds after the last change, or immediately
/// when an edit creates or deletes other files.
///
/// Only one resolution of the components runs at a time, for everyone who needs them. It is only replaced when an edit
/// requires a new one.
class PackProfile : public QAbstractListModel
{
    Q_OBJECT

public:
    enum Column { NameColumn, VersionColumn, NumColumns };
    enum MoveDirection { MoveUp, MoveDown };

    struct LoadResult
    {
        bool success = true;
        QString error; ///< for the player
    };

    explicit PackProfile(MinecraftInstance* instance);
    ~PackProfile() override;

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    /// Toggles a component, whatever the value.
    bool setData(const QModelIndex& index, const QVariant& value, int role = Qt::EditRole) override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;

    MinecraftInstance* instance() const { return m_instance; }
    const RuntimeContext& runtimeContext() const;
    QString componentsFilePath() const;
    /// Empty when the uid is no valid file name.
    QString patchFilePathForUid(const QString& uid) const;

    /// Only reads the file.
    LoadResult load();
    /// Reads the file again and starts to resolve the components, unless that is already running.
    LoadResult reload(Net::Mode mode);
    /// Called when the file was replaced: aborts a resolution, drops unsaved changes, and reads the new file.
    void discardAndReload();
    bool isLoaded() const { return m_loaded; }
    /// Starts to load the components' version files and to resolve their dependencies.
    void resolve(Net::Mode mode);
    /// Aborts a resolution that only looks for newer metadata, for callers that are content with the local copies.
    void abortOptionalRefresh();
    /// Called when components were added, removed or changed, so that `abortOptionalRefresh` does not abort the
    /// resolution.
    void setResolutionRequired() { m_isResolutionRequired = true; }
    /// The running resolution, or null.
    shared_qobject_ptr<ComponentUpdateTask> getCurrentTask() const { return m_updateTask; }
    /// The error message of the last resolution; empty if it succeeded.
    QString lastFailure() const { return m_lastFailure; }

    /// Called for a new instance, whose components file does not exist yet.
    void buildingFromScratch();
    bool saveIsScheduled() const { return m_saveScheduled; }
    void scheduleSave();
    void saveNow();

    /// The combination of all components. Null when they cannot be combined.
    std::shared_ptr<LaunchProfile> getProfile();
    void invalidateLaunchProfile() { m_launchProfile.reset(); }

    const QList<ComponentPtr>& components() const { return m_components; }
    // Return null or an empty string when there is no such component.
    ComponentPtr getComponent(unsigned long row) const;
    ComponentPtr getComponent(const QString& uid) const;
    QString getComponentVersion(const QString& uid) const;

    void insertComponent(int row, const ComponentPtr& component);
    void appendComponent(const ComponentPtr& component);
    bool remove(int row);
    bool remove(const QString& uid);
    bool customize(int row);
    bool revertToBase(int row);
    void move(int row, MoveDirection direction);
    /// Adds the component if it is missing. For an important one, starts to resolve the list after a change.
    bool setComponentVersion(const QString& uid, const QString& version, bool important = false);

    // Return false on errors. What was installed before stays.
    bool installJarMods(const QStringList& files);
    bool installCustomJar(const QString& file);
    bool installAgents(const QStringList& files);
    bool installComponents(const QStringList& files);
    bool installEmpty(const QString& uid, const QString& name);
    /// Adds a custom component. Its uid becomes the name of its patch file.
    bool installPatch(const std::shared_ptr<VersionFile>& patch);

    /// The enabled mod loaders, or nothing when there are none.
    std::optional<ModPlatform::ModLoaderTypes> getModLoaders() const;
    /// Also includes loaders whose mods these can use.
    std::optional<ModPlatform::ModLoaderTypes> getSupportedModLoaders() const;
    QList<ModPlatform::ModLoaderType> getModLoadersList() const;

signals:
    /// Emitted when the game's version was changed. Its version file may not be loaded yet.
    void minecraftChanged();
    /// Emitted when a resolution has ended, even with an error, and was not replaced by another one.
    void resolved();

private slots:
    bool save_internal();
    void componentDataChanged();
    void disableInteraction(bool disable);

private:
    QString patchesFolder() const;
    /// Whether the list may be saved: only after loading it, and never over a damaged file that the player can repair.
    bool isSaveable() const { return m_loaded && !m_isFileUnreadable; }
    QByteArray toJson() const;
    /// Reads the file. Returns the error message, or an empty string.
    QString readComponents(QList<ComponentPtr>& components);
    void startResolution(Net::Mode mode);
    void replaceUpdateTask(shared_qobject_ptr<ComponentUpdateTask> task);
    void endUpdate(const QString& failure);

    /// Saves the list. Returns whether that has succeeded.
    bool saveAfterEdit();
    void moveRow(int from, int to);
    bool deleteFile(const QString& path) const;
    void deleteJarMods(const Component& component) const;
    bool installJars(const QStringList& files, const QString& folder, const QString& kind, const QString& label,
                     void (*addTo)(VersionFile& patch, const std::shared_ptr<Library>& jar));
    void warnNotCopied(const QString& source, const QString& target) const;
    QList<ModPlatform::ModLoaderType> enabledModLoaders() const;

    MinecraftInstance* const m_instance;
    std::shared_ptr<LaunchProfile> m_launchProfile; ///< null when it has to be built
    QList<ComponentPtr> m_components;
    QHash<QString, ComponentPtr> m_componentIndex;
    /// The content of the file when it was last read or written. If the list still matches that, it is not saved, so
    /// that changes by others stay.
    QByteArray m_savedData;
    bool m_isFileUnreadable = false; ///< the last attempt to read the file has failed
    bool m_saveScheduled = false;
    QTimer m_saveTimer{this};
    shared_qobject_ptr<ComponentUpdateTask> m_updateTask;
    QString m_lastFailure;
    bool m_isResolutionRequired = false;
    bool m_loaded = false; ///< a list that is not loaded is not saved
    bool m_interactionDisabled;
};
