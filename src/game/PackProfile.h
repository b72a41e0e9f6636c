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

/// The components of one instance, in the order in which they are applied. Kept in "bwr-pack.json", which is read by
/// `load` alone and written some seconds after the last change, but at once when an edit makes or deletes other
/// files. What they add up to is the launch profile.
///
/// One resolution of the components runs at a time, and serves all who need them. Only a new one that an edit calls for
/// takes its place.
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
    /// Turns a component on or off, whatever the value.
    bool setData(const QModelIndex& index, const QVariant& value, int role = Qt::EditRole) override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;

    MinecraftInstance* instance() const { return m_instance; }
    const RuntimeContext& runtimeContext() const;
    QString componentsFilePath() const;
    /// Empty for a uid that is no name for a file.
    QString patchFilePathForUid(const QString& uid) const;

    /// Reads the file, and no more.
    LoadResult load();
    /// Reads the file again and begins to resolve the components, unless they are being resolved already.
    LoadResult reload(Net::Mode mode);
    /// For a new components file: ends a resolution, drops unsaved changes to the old file, and reads the new one.
    void fileReplaced();
    bool isLoaded() const { return m_loaded; }
    /// Begins to load the components' versions and to settle what they need of each other.
    void resolve(Net::Mode mode);
    /// Ends a resolution that only looks for newer metadata, for those who make do with the copies on the disk.
    void stopRefresh();
    /// Components are new or gone, or have other versions: nothing stops the resolution before they are settled.
    void beginChange() { m_isChanging = true; }
    /// Null when nothing is being resolved.
    shared_qobject_ptr<ComponentUpdateTask> getCurrentTask() const { return m_updateTask; }
    /// Why the last resolution failed; empty when it did not.
    QString lastFailure() const { return m_lastFailure; }

    /// For a new instance, whose components file does not exist yet.
    void buildingFromScratch();
    bool saveIsScheduled() const { return m_saveScheduled; }
    void scheduleSave();
    void saveNow();

    /// What all components add up to. Null when they cannot be applied.
    std::shared_ptr<LaunchProfile> getProfile();
    void invalidateLaunchProfile() { m_launchProfile.reset(); }

    const QList<ComponentPtr>& components() const { return m_components; }
    // Null, or an empty text, when there is none.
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
    /// Adds the component if there is none. A change of an important one begins to resolve the list.
    bool setComponentVersion(const QString& uid, const QString& version, bool important = false);

    // Whether all went well. What was installed before a failure stays.
    bool installJarMods(const QStringList& files);
    bool installCustomJar(const QString& file);
    bool installAgents(const QStringList& files);
    bool installComponents(const QStringList& files);
    bool installEmpty(const QString& uid, const QString& name);
    /// A custom component. Its uid becomes the name of its file.
    bool installPatch(const std::shared_ptr<VersionFile>& patch);

    /// No value without a loader.
    std::optional<ModPlatform::ModLoaderTypes> getModLoaders() const;
    /// Also has the loaders whose mods these can use.
    std::optional<ModPlatform::ModLoaderTypes> getSupportedModLoaders() const;
    QList<ModPlatform::ModLoaderType> getModLoadersList() const;

signals:
    /// The game has another version; its version file may still be missing.
    void minecraftChanged();
    /// A resolution has ended, well or not, and nobody has begun another: all that can be known of the components is.
    void resolved();

private slots:
    bool save_internal();
    void componentDataChanged();
    void disableInteraction(bool disable);

private:
    QString patchesFolder() const;
    /// Not before it was loaded, and never in the place of a file that the player can still repair.
    bool isSaveable() const { return m_loaded && !m_isFileUnreadable; }
    QByteArray toJson() const;
    /// The error, if there is one; then nothing was read.
    QString readComponents(QList<ComponentPtr>& components);
    void startResolution(Net::Mode mode);
    void setUpdateTask(shared_qobject_ptr<ComponentUpdateTask> task);
    void endUpdate(const QString& failure);

    /// Whether the list is saved.
    bool finishEdit();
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
    /// What the file held when we last read or wrote it. Only changes of our own replace what others have put there
    /// since.
    QByteArray m_inFile;
    bool m_isFileUnreadable = false; ///< when we last looked
    bool m_saveScheduled = false;
    QTimer m_saveTimer{this};
    shared_qobject_ptr<ComponentUpdateTask> m_updateTask;
    QString m_lastFailure;
    bool m_isChanging = false;
    bool m_loaded = false; ///< a list that is not loaded is not saved
    bool m_interactionDisabled;
};
