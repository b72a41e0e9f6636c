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

/// The kinds of archives. A native one is an instance that this launcher has exported.
enum class PackKind { Unknown, Native, Technic, Flame, Modrinth };

/// A modpack whose archive was extracted into the staging folder.
struct ExtractedPack
{
    QString stagingFolder;
    bool isTrusted; ///< if false, the player is asked about files that come from no known platform
    SettingsObject* globalSettings;
    QWidget* parent; ///< for questions
    QString packId;
    QString versionId;
    QString existingInstanceId; ///< the instance to update, or empty
};

/// Creates an instance from an archive, which is a local file or is downloaded first. Extracts the archive, and runs
/// the installer for its kind of modpack. For a native instance, only downloads the game's files. If that download
/// fails, the import succeeds with a warning.
class InstanceImportTask : public InstanceTask
{
    Q_OBJECT

public:
    using Installer = std::function<std::unique_ptr<InstanceTask>(const ExtractedPack& pack)>;

    /// The installers for the kinds of modpacks. Registered when the launcher starts.
    static inline QMap<PackKind, Installer> s_installers;

    /// Creates a task that downloads what the game in `folder` needs. Also registered when the launcher starts.
    static inline std::function<std::unique_ptr<Task>(SettingsObject* globalSettings, const QString& folder)>
        s_makeGameFilesTask;

    /// `extraInfo` has "pack_id", "pack_version_id" and "original_instance_id" as far as the caller knows them, and
    /// "link", the URL of a file that the caller has already downloaded.
    InstanceImportTask(const QUrl& url, bool trustedSource, QWidget* parent, QMap<QString, QString>&& extraInfo);
    /// Installs a modpack of a mod platform, or updates the instance with the given id. Checks the archive with the
    /// platform's hash.
    InstanceImportTask(const ModPlatform::IndexedVersion& pack, bool trustedSource, QWidget* parent,
                       const QString& existingInstanceId = {});

    /// Keeps the pack's commands without asking. For the community's own pack, which is as trusted as the launcher.
    void setCommandsTrusted() { m_trustsCommands = true; }

    /// `Unknown` until the archive was downloaded and recognised.
    PackKind kind() const { return m_kind; }
    /// Returns the kind of an archive with these entries.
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
    /// Extracts the entries below `prefix`.
    void extract(const QString& prefix);
    void processBellweir();
    void confirmCommands(INIFile& settings) const;
    void failToSaveSettings();
    void fetchGameFiles();
    void installPack();
    std::unique_ptr<NullInstance> loadAsNewInstance() const;
    /// If the part fails, `problem` comes before its error message.
    void runPart(const Task::Ptr& part, const QString& problem = {});
    void forwardTaskState(Task* part);

    const QUrl m_sourceUrl;
    const bool m_trustedSource;
    const QPointer<QWidget> m_parent;
    const QMap<QString, QString> m_extraInfo;
    bool m_trustsCommands = false;
    QString m_hashType;
    QString m_hash; ///< of the archive; empty when unknown
    QString m_archivePath;
    PackKind m_kind = PackKind::Unknown;
    Task::Ptr m_part; ///< the current part: the download, the search in the archive, the extraction or the installer
};
