// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "meta/ProblemProvider.h"
#include "meta/Require.h"
#include "modplatform/ModLoader.h"
#include "tasks/SharedQObjectPtr.h"

#include <QDateTime>
#include <QMap>
#include <QStringList>

#include <memory>
#include <variant>

class LaunchProfile;
class PackProfile;
class VersionFile;
namespace Meta {
class Version;
class VersionList;
} // namespace Meta

// What the next `ComponentUpdateTask` has to do with a component, besides loading it.

struct UpdateActionChangeVersion
{
    QString targetVersion;
};

/// Change to the recommended, or else the newest version that is compatible with the parent. Saved until that is done
/// or the player chooses a version, as the metadata service may be unavailable for days.
struct UpdateActionLatestRecommendedCompatible
{
    QString parentUid;
};

struct UpdateActionRemove
{
};

/// The component's version was changed, and linked components have to follow. Saved until that is done, as the metadata
/// service may be unavailable for days.
struct UpdateActionImportantChanged
{
    QString oldVersion;
};

using UpdateAction = std::variant<std::monostate, UpdateActionChangeVersion, UpdateActionLatestRecommendedCompatible,
                                  UpdateActionRemove, UpdateActionImportantChanged>;

/// A part of an instance's game: the game itself, a loader, or a jar mod. It is either a version of a package in the
/// metadata index, or custom, which means that a patch file in the instance describes it.
///
/// Owned by a `PackProfile`, which saves its `data()`.
class Component : public QObject, public ProblemProvider
{
    Q_OBJECT

public:
    struct ModLoaderEntry
    {
        ModPlatform::ModLoaderType type;
        QStringList conflictingUids; ///< of the loaders that cannot be used with this one
    };
    static const QMap<QString, ModLoaderEntry> KNOWN_MODLOADERS;

    /// The data that is saved. The cached values are those of the last loaded version file.
    struct Data
    {
        QString version; ///< the chosen version, to which a custom component reverts
        bool dependencyOnly = false;
        bool important = false;
        bool disabled = false;
        QString cachedName;
        QString cachedVersion;
        Meta::RequireSet cachedRequires;
        Meta::RequireSet cachedConflicts;
        bool cachedVolatile = false;
    };

    Component(PackProfile* parent, const QString& uid);
    Component(PackProfile* parent, const QString& uid, const Data& data);
    /// Creates a custom component.
    Component(PackProfile* parent, const QString& uid, std::shared_ptr<VersionFile> file);

    const Data& data() const { return m_data; }

    QString getID() const { return m_uid; }
    QString getName() const;
    /// The version in the version file, or the chosen one if no file was ever loaded.
    QString getVersion() const { return m_data.cachedVersion.isEmpty() ? m_data.version : m_data.cachedVersion; }
    /// The path of the patch file, which need not exist. Empty when the uid is no valid file name.
    QString getFilename() const;
    /// Null while nothing is loaded.
    std::shared_ptr<VersionFile> getVersionFile() const;
    /// Null for a package that is not in the metadata index.
    std::shared_ptr<Meta::VersionList> getVersionList() const;
    QDateTime getReleaseDateTime() const;

    bool isEnabled() const;
    bool canBeDisabled() const;
    bool isRemovable() const { return !m_data.important; }
    bool isCustom() const { return m_file != nullptr; }
    bool isCustomizable() const;
    bool isRevertible() const;
    bool isMoveable() const { return true; }
    /// With `wait`, runs an event loop until the list of versions is loaded.
    bool isVersionChangeable(bool wait) const;
    QStringList knownConflictingComponents() const;

    QList<ProblemEntry> getProblems() const override;
    ProblemSeverity getProblemSeverity() const override;
    void addComponentProblem(ProblemSeverity severity, const QString& description);
    void resetComponentProblems();

    /// Returns whether anything has changed.
    bool setEnabled(bool enabled);
    void setImportant(bool important);
    void setVersion(const QString& version);
    /// Saves the current version file as a patch file, which makes the component custom.
    bool customize();
    /// Deletes the patch file, and returns to the chosen version, or else to the one that the file named.
    bool revert();

    bool isLoaded() const { return getVersionFile() != nullptr; }
    void setPatch(std::shared_ptr<VersionFile> file);
    void setMetaVersion(std::shared_ptr<Meta::Version> version) { m_metaVersion = std::move(version); }
    /// Uses the chosen version if it is current and in memory. Otherwise returns false, and no version is loaded.
    bool useVersionIfLoaded();
    void updateCachedData();

    const UpdateAction& getUpdateAction() const { return m_updateAction; }
    void setUpdateAction(const UpdateAction& action) { m_updateAction = action; }
    void clearUpdateAction() { m_updateAction = {}; }
    bool hasUpdateAction() const { return !std::holds_alternative<std::monostate>(m_updateAction); }

    void applyTo(LaunchProfile* profile) const;

signals:
    void dataChanged();

private:
    void updateCachedVersion();

    PackProfile* const m_parent;
    const QString m_uid;
    Data m_data;
    std::shared_ptr<Meta::Version> m_metaVersion;
    std::shared_ptr<VersionFile> m_file; ///< the patch file; null unless the component is custom
    QList<ProblemEntry> m_problems;
    ProblemSeverity m_problemSeverity = ProblemSeverity::None;
    UpdateAction m_updateAction;
};

using ComponentPtr = shared_qobject_ptr<Component>;
