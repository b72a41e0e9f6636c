// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/AddedComponents.h"
#include "game/MinecraftInstance.h"
#include "modpacks/InstalledFiles.h"
#include "modpacks/ModpackTask.h"

#include <QSet>

#include <optional>

struct ExtractedPack;

/// Installs the extracted archive of a modpack from a mod platform, as a new instance or as an update of an existing
/// one. The existing instance only changes when the new version is complete.
class PlatformPackTask : public ModpackTask
{
    Q_OBJECT

public:
    ~PlatformPackTask() override;

protected:
    /// A folder of the archive whose files belong into the game folder.
    struct Overrides
    {
        QString folder; ///< empty when the archive has none
        QString list;   ///< the name for the list of its files, which the next update needs
        QString error;  ///< the error message if it cannot be installed
    };

    /// `type` is the managed pack type of the instance. `index` is the name of the file that lists the pack's content,
    /// which the instance keeps in `recordFolder`.
    PlatformPackTask(const ExtractedPack& pack, QString type, QString index, QString recordFolder);

    bool updateInstance() override;
    QString describeFailure() const override { return InstanceCreationTask::describeFailure(); }

    // For an update.

    /// Reads the index of the pack without asking the player. If it is unreadable, returns false with an error message.
    virtual bool readIndex() = 0;
    /// Adds the files in the index of the installed version to `m_installedFiles`, and removes those from the downloads
    /// that are still part of the pack. Returns the ids of the projects whose files are downloaded, or nothing when the
    /// installation has ended.
    virtual std::optional<QSet<QString>> keepUnchangedFiles(const QString& installedIndex) = 0;
    /// Returns the components that the installed version has added to its instance, according to its records.
    virtual AddedComponents::Pack readPackComponents(const QString& recordsPath) const = 0;
    /// The names of all lists that `unpack` may have written.
    virtual QStringList overrideListNames() const = 0;

    /// The instance to update, if `overridesExisting()`. Null after it was deleted.
    MinecraftInstance* installed() const { return m_installed; }

    QString stagedIndex() const;

    /// Creates the game folder from the first overrides, and copies the others over it. Deletes all else from the
    /// archive except the index, as the archive's settings or version files could make the instance run any command.
    bool unpack(const QList<Overrides>& overrides);
    /// Deletes the override whose name only differs from that of the download by the suffix ".disabled".
    void removeDuplicateOverride(const QString& download);
    /// Once all new files are in place, chooses the old ones to delete. Returns false to end the installation.
    bool collectObsoleteFiles();
    /// In an update, keeps the components that the player has added. Returns false to end the installation.
    bool keepAddedComponents(PackProfile& next);
    /// Unless the source is trusted, warns of `files` and all mods in the pack. Returns false to end the installation.
    bool promptForUntrustedMods(QStringList files = {});

    InstalledFiles m_installedFiles; ///< the files of the version that this one replaces

    const QString m_packId; ///< may be empty, like the next one
    const QString m_versionId;

private:
    bool findInstalled();
    bool confirmUpdate();
    void readInstalledOverrides(const QString& recordsPath);
    void addReplacedPlayerMods(const QSet<QString>& projects);

    const bool m_isTrusted;
    const QString m_type;
    const QString m_index;
    const QString m_recordFolder;
    QPointer<MinecraftInstance> m_installed;
};
