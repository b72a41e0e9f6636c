// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Version.h"
#include "modplatform/VersionChoice.h"
#include "net/JsonRequest.h"
#include "resources/PackDependency.h"
#include "resources/ResourceDownloadTask.h"

#include <QUrl>

#include <optional>

class Resource;

/// Base class for tasks that check installed resources for updates on the platform that they come from. The task
/// succeeds even if some resources could not be checked; `checkFailed` reports those.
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
        bool enabled = true;                ///< whether the update is selected by default
    };

    /// All resources must have metadata of the platform. The preferred loader comes first.
    CheckUpdateTask(const QList<ResourcePtr>& resources, const QList<Version>& gameVersions,
                    const QList<ModPlatform::ModLoaderType>& loaders, ResourceFolderModel* folder);

    // Valid after the task has succeeded.

    /// Moves the updates out of the task.
    QList<Update> getUpdates() { return std::exchange(m_updates, {}); }
    /// The newest version of each resource, even if that is already installed.
    const QList<PackDependency::Ptr>& getDependencies() const { return m_dependencies; }

    bool canAbort() const override { return true; }

public slots:
    bool abort() override;

signals:
    /// Emitted when a resource could not be checked, or when only players may download its update, from `address`.
    void checkFailed(Resource* resource, const QString& reason, const QUrl& address = {});

protected:
    struct Installed
    {
        bool isFileMissing() const;

        ResourcePtr resource;
        std::shared_ptr<const Packwiz::V1::Mod> record; ///< the metadata before the check, as lists may drop it
    };

    /// Runs `task` and then calls `next`, unless this task is aborted before.
    void runStep(const Task::Ptr& task, const std::function<void()>& next);
    /// Runs the requests in parallel. Calls `next` with a fail reason for each request, empty on success. Skips the
    /// remaining requests once the service stops answering, as hundreds of timeouts would take hours.
    void runAll(const QString& name, const QList<Net::JsonRequest::Ptr>& requests,
                const std::function<void(const QStringList& failures)>& next);
    static ModPlatform::IndexedPack::Ptr createPack(const Installed& installed);
    /// The criteria for choosing a version, which may be the installed one. If the installed file is missing, any
    /// version may replace it.
    ModPlatform::VersionCriteria createVersionCriteria(const Installed& installed) const;
    void addNewest(const Installed& installed, const ModPlatform::IndexedVersion& newest, bool isUpdate);
    void report(const Installed& installed, const QString& reason, const QUrl& address = {});
    void reportNoValidVersion(const Installed& installed);
    void finish();

    QList<Installed> m_installed;
    const QList<Version> m_gameVersions;
    const QList<ModPlatform::ModLoaderType> m_loaders;
    QList<Update> m_updates;

private:
    const QPointer<ResourceFolderModel> m_folder;
    QList<PackDependency::Ptr> m_dependencies;
    Task::Ptr m_currentTask;
    int m_unanswered = 0; ///< the number of consecutive requests without an answer
};
