// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Version.h"
#include "modplatform/VersionChoice.h"
#include "resources/PackDependency.h"
#include "resources/ResourceDownloadTask.h"

#include <QUrl>

#include <optional>

class Resource;

/// Asks the platform that installed resources come from for their newest versions. What both platforms have in common.
/// It succeeds whatever the platform answers: a resource that could not be checked is reported.
class CheckUpdateTask : public Task
{
    Q_OBJECT

public:
    using ResourcePtr = shared_qobject_ptr<Resource>;

    struct Update
    {
        QString name;
        QString oldVersion;
        QString newVersion;
        std::optional<ModPlatform::IndexedVersionType> newVersionType;
        QString changelog; ///< HTML from CurseForge, Markdown from Modrinth
        ModPlatform::ResourceProvider provider = ModPlatform::ResourceProvider::Modrinth;
        ResourceDownloadTask::Ptr download; ///< not started yet
        bool enabled = true;                ///< whether the player is advised to take it
    };

    /// The resources have records of the platform. The best loader comes first.
    CheckUpdateTask(const QList<ResourcePtr>& resources, const QList<Version>& gameVersions,
                    const QList<ModPlatform::ModLoaderType>& loaders, ResourceFolderModel* folder);

    // Once it has succeeded.

    /// Hands them over.
    QList<Update> getUpdates() { return std::exchange(m_updates, {}); }
    /// The newest version of each resource, also where that is the installed one.
    const QList<PackDependency::Ptr>& getDependencies() const { return m_dependencies; }

    bool canAbort() const override { return true; }

public slots:
    bool abort() override;

signals:
    /// A resource could not be checked, or the launcher may not fetch its update: then the player may, from the
    /// address.
    void checkFailed(Resource* resource, const QString& reason, const QUrl& address = {});

protected:
    struct Installed
    {
        bool isMissing() const;

        ResourcePtr resource;
        std::shared_ptr<const Packwiz::V1::Mod> record; ///< as it was before the check, as lists forget some
    };

    /// Calls `next` when the task has ended, unless this one is aborted before.
    void runStep(const Task::Ptr& task, const std::function<void()>& next);
    static ModPlatform::IndexedPack::Ptr createPack(const Installed& installed);
    /// With all that the record tells of the installed version, which may be the one to be chosen. A missing file keeps
    /// no other away.
    ModPlatform::VersionWish createWish(const Installed& installed) const;
    void addNewest(const Installed& installed, const ModPlatform::IndexedVersion& newest, bool isUpdate);
    void report(const Installed& installed, const QString& reason, const QUrl& address = {});
    void reportUnavailable(const Installed& installed);
    void finish();

    QList<Installed> m_installed;
    const QList<Version> m_gameVersions;
    const QList<ModPlatform::ModLoaderType> m_loaders;
    QList<Update> m_updates;

private:
    const QPointer<ResourceFolderModel> m_folder;
    QList<PackDependency::Ptr> m_dependencies;
    Task::Ptr m_currentTask;
};
