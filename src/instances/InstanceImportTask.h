// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/InstanceTask.h"

#include <QMap>
#include <QPointer>
#include <QUrl>

#include <functional>

class INIFile;
class NullInstance;
class QWidget;

namespace ModPlatform {
struct IndexedVersion;
}

/// What an archive can hold. A native instance is one that this launcher has exported.
enum class PackKind { Unknown, Native, Technic, Flame, Modrinth };

/// A modpack that lies in the staging folder, with what is known of it.
struct ExtractedPack
{
    QString stagingFolder;
    bool isTrusted; ///< off: the player is asked before files from other places than the known platforms are used
    SettingsObject* globalSettings;
    QWidget* parent; ///< for questions
    QString packId;
    QString versionId;
    QString existingInstanceId; ///< the instance to update, or empty
};

/// Makes an instance from an archive, which is a local file or is downloaded first. It finds out what the archive
/// holds, and extracts it. A modpack goes on to its installer. A native instance is complete, but for what its game
/// needs from the internet; without that it is imported all the same, with a warning.
class InstanceImportTask : public InstanceTask
{
    Q_OBJECT

public:
    using Installer = std::function<std::unique_ptr<InstanceTask>(const ExtractedPack& pack)>;

    /// The installers of all modpacks register here when the launcher starts.
    static inline QMap<PackKind, Installer> s_installers;

    /// Makes the task that fetches what the game in a folder needs. It registers here as well.
    static inline std::function<std::unique_ptr<Task>(SettingsObject* globalSettings, const QString& folder)>
        s_makeGameFilesTask;

    /// `extraInfo` has "pack_id", "pack_version_id" and "original_instance_id" as far as the caller knows them, and
    /// "link", the address of a file that was downloaded before.
    InstanceImportTask(const QUrl& url, bool trustedSource, QWidget* parent, QMap<QString, QString>&& extraInfo);
    /// For a pack that a mod platform offers, to update an instance if there is an id. The archive is checked by the
    /// digest in the platform's record.
    InstanceImportTask(const ModPlatform::IndexedVersion& pack, bool trustedSource, QWidget* parent,
                       const QString& existingInstanceId = {});

    /// For the community's own pack, which comes from where the launcher does: nobody is asked about its commands.
    void trustCommands() { m_trustsCommands = true; }

    /// Unknown until the archive is there and has been recognised.
    PackKind kind() const { return m_kind; }
    /// What an archive with these entries holds.
    static PackKind kindOf(const QStringList& entries);

public slots:
    bool abort() override;

protected:
    void executeTask() override;

private slots:
    void processZipPack();
    void extractFinished();

private:
    void downloadFromUrl();
    /// Takes what lies below the prefix.
    void extract(const QString& prefix);
    void processBellweir();
    void settleCommands(INIFile& settings) const;
    void failToSaveSettings();
    void fetchGameFiles();
    void installPack();
    std::unique_ptr<NullInstance> openInstance() const;
    /// `problem` stands before the reason when it fails.
    void runPart(const Task::Ptr& part, const QString& problem = {});
    void showAsThis(Task* part);

    const QUrl m_sourceUrl;
    const bool m_trustedSource;
    const QPointer<QWidget> m_parent;
    const QMap<QString, QString> m_extraInfo;
    bool m_trustsCommands = false;
    QString m_hashType;
    QString m_hash; ///< of the archive, as far as it is known
    QString m_archivePath;
    PackKind m_kind = PackKind::Unknown;
    Task::Ptr m_part; ///< the download, the extraction or what comes last
};
