// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/MinecraftInstance.h"
#include "modpacks/ModpackTask.h"

#include <QSet>

struct ExtractedPack;

/// Installs the extracted archive of a modpack from a mod platform: as a new instance, or over the one that an earlier
/// version of the pack made. Until the new version is in place, nothing of the old one changes.
class PlatformPackTask : public ModpackTask
{
    Q_OBJECT

public:
    ~PlatformPackTask() override;

protected:
    /// A folder of the archive that goes into the game folder.
    struct Overrides
    {
        QString folder;
        QString list;  ///< names the list of its files, which the next update needs
        QString error; ///< when it cannot be put in place
    };

    /// `type` is the one that the instance gets as a managed pack. `index` is the name of the file that lists the
    /// pack's content. An instance keeps it in `recordFolder`.
    PlatformPackTask(const ExtractedPack& pack, QString type, QString index, QString recordFolder);

    bool updateInstance() override;
    QString describeFailure() const override { return InstanceCreationTask::describeFailure(); }

    // For an update.

    /// Reads the index of the pack, and asks nothing. False, with an error message, when it cannot be read.
    virtual bool readIndex() = 0;
    /// Compares the pack's index with that of the installed version: files in both are not downloaded, and files that
    /// only the old one has are scheduled to be deleted from its game folder. Returns like `run`.
    virtual bool compareWithInstalled(const QString& installedIndex, const QDir& game) = 0;
    /// Has the player's own files of these projects deleted, as the next version brings their mods: the game does not
    /// start with a mod that is there twice. No index names such files, which were added or updated one by one.
    /// `installed` are the platform's ids of the files in the old index. Returns like `scheduleToDelete`.
    bool scheduleModsOfPlayer(const QDir& game, const QSet<QString>& projects, const QSet<QString>& installed);
    /// The names of all lists that `unpack` may have written.
    virtual QStringList overrideLists() const = 0;

    /// The instance to update, as `overridesExisting` tells. Null when it has vanished.
    MinecraftInstance* installed() const { return m_installed; }

    /// Whether the installed version has this file of its game folder, but disabled.
    bool hasDisabled(const QString& path) const;

    QString stagedIndex() const;

    /// Makes the game folder from the first overrides, with the others laid over it. Nothing else of the archive stays
    /// but the index: its settings or version files would make an instance run whatever they say.
    bool unpack(const QList<Overrides>& overrides);
    /// Leaves out the worlds of the new version that the player has already: files of both together would be no world.
    /// To be called again when worlds are added after `unpack`.
    bool keepWorlds();
    /// Warns of these files, and of all mods that came with the archive, unless the source is trusted.
    bool promptForUntrustedMods(QStringList files = {});

    QSet<QString> m_disabledProjects; ///< by the player, in the version that this one replaces

    const QString m_packId; ///< may be empty, like the next one
    const QString m_versionId;

private:
    bool findInstalled();
    bool confirmUpdate();
    void scheduleOverrides(const QString& records, const QDir& game);

    const bool m_isTrusted;
    const QString m_type;
    const QString m_index;
    const QString m_recordFolder;
    QPointer<MinecraftInstance> m_installed;
};
