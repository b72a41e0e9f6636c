// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Version.h"
#include "resources/PackDependency.h"
#include "resources/ResourceDownloadTask.h"

#include <QUrl>

#include <optional>

class Resource;

/// Asks the platform that installed resources come from for their newest versions. What both platforms have in common.
class CheckUpdateTask : public Task
{
    Q_OBJECT

public:
    using ResourcePtr = shared_qobject_ptr<Resource>;

    struct Update
    {
        QString name;
        QString oldHash;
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
                    const QList<ModPlatform::ModLoaderType>& loaders, ResourceFolderModel* folder)
        : m_resources(resources), m_gameVersions(gameVersions), m_loaders(loaders), m_folder(folder)
    {
    }

    // Once it has succeeded.

    /// Hands them over.
    QList<Update> getUpdates() { return std::exchange(m_updates, {}); }
    /// The newest version of each resource, also where that is the installed one.
    const QList<PackDependency::Ptr>& getDependencies() const { return m_dependencies; }

signals:
    /// One that could not be checked, or whose update the launcher may not fetch: then the player may, from the
    /// address.
    void checkFailed(Resource* resource, const QString& reason, const QUrl& address = {});

protected:
    const QList<ResourcePtr> m_resources;
    const QList<Version> m_gameVersions;
    const QList<ModPlatform::ModLoaderType> m_loaders;
    const QPointer<ResourceFolderModel> m_folder;
    QList<Update> m_updates;
    QList<PackDependency::Ptr> m_dependencies;
};
