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

// What the next update has to do with a component, besides loading it.

struct UpdateActionChangeVersion
{
    QString targetVersion;
};

/// Move to the recommended, else the newest version that goes with the parent. Saved until that is done, or the player
/// chooses a version: the service may not tell for days which ones there are.
struct UpdateActionLatestRecommendedCompatible
{
    QString parentUid;
};

struct UpdateActionRemove
{
};

/// The component's version was changed, and those linked to it have to follow. Saved until that is done: the metadata
/// service may be gone for days.
struct UpdateActionImportantChanged
{
    QString oldVersion;
};

using UpdateAction = std::variant<std::monostate, UpdateActionChangeVersion, UpdateActionLatestRecommendedCompatible,
                                  UpdateActionRemove, UpdateActionImportantChanged>;

/// One part of what makes up an instance's game: the game itself, a loader, a jar mod. It names a version of a package
/// of the metadata index, or is custom: then a patch file in the instance says what it is.
///
/// Lives in a `PackProfile`, which saves what `data()` holds.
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

    /// What is remembered from one run to the next. The cached values are those of the version file seen last.
    struct Data
    {
        QString version; ///< that was asked for; a custom component returns to it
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
    /// A custom one.
    Component(PackProfile* parent, const QString& uid, std::shared_ptr<VersionFile> file);

    const Data& data() const { return m_data; }

    QString getID() const { return m_uid; }
    QString getName() const;
    /// The version that was asked for, as long as its version file was never seen.
    QString getVersion() const { return m_data.cachedVersion.isEmpty() ? m_data.version : m_data.cachedVersion; }
    /// Of the patch file, which need not exist. Empty when the uid is no name for a file.
    QString getFilename() const;
    /// Null while nothing is loaded.
    std::shared_ptr<VersionFile> getVersionFile() const;
    /// Null for a package that the metadata index does not know.
    std::shared_ptr<Meta::VersionList> getVersionList() const;
    QDateTime getReleaseDateTime() const;

    bool isEnabled() const;
    bool canBeDisabled() const;
    bool isRemovable() const { return !m_data.important; }
    bool isCustom() const { return m_file != nullptr; }
    bool isCustomizable() const;
    bool isRevertible() const;
    bool isMoveable() const { return true; }
    /// Handles events while it waits for the list of versions.
    bool isVersionChangeable(bool wait) const;
    QStringList knownConflictingComponents() const;

    QList<ProblemEntry> getProblems() const override;
    ProblemSeverity getProblemSeverity() const override;
    void addComponentProblem(ProblemSeverity severity, const QString& description);
    void resetComponentProblems();

    /// Whether anything changed.
    bool setEnabled(bool enabled);
    void setImportant(bool important);
    void setVersion(const QString& version);
    /// Makes the version file in use the component's own patch.
    bool customize();
    /// Back to the version of the metadata index that was asked for, or else that the file names.
    bool revert();

    bool isLoaded() const { return getVersionFile() != nullptr; }
    void setPatch(std::shared_ptr<VersionFile> file);
    void setMetaVersion(std::shared_ptr<Meta::Version> version) { m_metaVersion = std::move(version); }
    /// Whether the version that was asked for is in memory, as the service has it. Else nothing is loaded.
    bool useVersionInMemory();
    void updateCachedData();

    const UpdateAction& getUpdateAction() const { return m_updateAction; }
    void setUpdateAction(const UpdateAction& action) { m_updateAction = action; }
    void clearUpdateAction() { m_updateAction = {}; }
    bool hasUpdateAction() const { return !std::holds_alternative<std::monostate>(m_updateAction); }

    void applyTo(LaunchProfile* profile) const;

signals:
    void dataChanged();

private:
    void showVersion();

    PackProfile* const m_parent;
    const QString m_uid;
    Data m_data;
    std::shared_ptr<Meta::Version> m_metaVersion;
    std::shared_ptr<VersionFile> m_file; ///< of a custom component
    QList<ProblemEntry> m_problems;
    ProblemSeverity m_problemSeverity = ProblemSeverity::None;
    UpdateAction m_updateAction;
};

using ComponentPtr = shared_qobject_ptr<Component>;
