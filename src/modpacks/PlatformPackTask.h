// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/AddedComponents.h"
#include "game/MinecraftInstance.h"
#include "modpacks/ModpackTask.h"
#include "modpacks/PlacedFiles.h"

#include <QSet>

#include <optional>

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
        QString folder; ///< empty when the archive has none
        QString list;   ///< names the list of its files, which the next update needs
        QString error;  ///< when it cannot be put in place
    };

    /// `type` is the one that the instance gets as a managed pack. `index` is the name of the file that lists the
    /// pack's content. An instance keeps it in `recordFolder`.
    PlatformPackTask(const ExtractedPack& pack, QString type, QString index, QString recordFolder);

    bool updateInstance() override;
    QString describeFailure() const override { return InstanceCreationTask::describeFailure(); }

    // For an update.

    /// Reads the index of the pack, and asks nothing. False, with an error message, when it cannot be read.
    virtual bool readIndex() = 0;
    /// Tells `m_placed` of the files in the index of the installed version, and leaves those out of the downloads that
    /// the pack still has. Returns the platform's ids of the projects whose files are downloaded, and nothing when the
    /// installation is over.
    virtual std::optional<QSet<QString>> compareWithInstalled(const QString& installedIndex) = 0;
    /// What the installed version has among the components of its instance, according to its records.
    virtual AddedComponents::Pack installedComponents(const QString& records) const = 0;
    /// The names of all lists that `unpack` may have written.
    virtual QStringList overrideLists() const = 0;

    /// The instance to update, as `overridesExisting` tells. Null when it has vanished.
    MinecraftInstance* installed() const { return m_installed; }

    QString stagedIndex() const;

    /// Makes the game folder from the first overrides, with the others laid over it. Nothing else of the archive stays
    /// but the index: its settings or version files would make an instance run whatever they say.
    bool unpack(const QList<Overrides>& overrides);
    /// The file takes the place of one that came with the overrides, also when only one of them is disabled.
    void makeWayFor(const QString& download);
    /// Once all files of the new version are there: settles which of the old ones go. Returns like `runPart`.
    bool settleOldFiles();
    /// In an update, takes over what the player has added to the components. Returns like `runPart`.
    bool keepAddedComponents(PackProfile& next);
    /// Warns of these files, and of all mods that came with the archive, unless the source is trusted.
    bool promptForUntrustedMods(QStringList files = {});

    PlacedFiles m_placed; ///< by the version that this one replaces

    const QString m_packId; ///< may be empty, like the next one
    const QString m_versionId;

private:
    bool findInstalled();
    bool confirmUpdate();
    void addOverrides(const QString& records);
    void addModsOfPlayer(const QSet<QString>& projects);

    const bool m_isTrusted;
    const QString m_type;
    const QString m_index;
    const QString m_recordFolder;
    QPointer<MinecraftInstance> m_installed;
};
