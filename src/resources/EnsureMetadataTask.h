// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/Packwiz.h"
#include "net/JsonRequest.h"
#include "tasks/Task.h"

#include <QDir>
#include <QHash>
#include <QPointer>

class Resource;

/// Looks up files on a mod platform by their hashes, and writes their metadata files. Reports each file once. Succeeds
/// even if the platform knows no file or does not answer; the latter gives a warning. Of several identical files, only
/// one is looked up. Skips resources that are deleted meanwhile.
class EnsureMetadataTask : public Task
{
    Q_OBJECT

public:
    /// Ignores folders and missing files.
    EnsureMetadataTask(const QList<Resource*>& resources, const QDir& indexFolder,
                       ModPlatform::ResourceProvider provider);
    /// `resources` is keyed by hashes of the type that `Hashing::createHasher` uses for the platform.
    EnsureMetadataTask(const QHash<QString, Resource*>& resources, const QDir& indexFolder,
                       ModPlatform::ResourceProvider provider);

    /// Must run before this task. Null when the constructor was given the hashes.
    Task::Ptr getHashingTask() const { return m_hashingTask; }

    bool abort() override;

signals:
    /// Emitted when the resource has metadata of this platform, even if it had that before. Also for folders.
    void metadataReady(Resource* resource);
    void metadataFailed(Resource* resource);

protected:
    void executeTask() override;

private:
    struct Match
    {
        QString hash;
        ModPlatform::IndexedVersion version;
    };

    struct WrittenRecord
    {
        Packwiz::V1::Mod record;
        QString failure;
    };

    Task::Ptr createHasher(Resource* resource);
    void reportIfNoLookupNeeded(const QString& hash);
    void ask(const Net::JsonRequest::Ptr& request,
             void (EnsureMetadataTask::*onFinished)(const Net::JsonRequest& answered));
    void onVersionsRequestFinished(const Net::JsonRequest& answered);
    void readModrinthVersions(const QJsonObject& versions);
    void readFlameMatches(const QJsonDocument& answer);
    void requestProjects();
    void onProjectsRequestFinished(const Net::JsonRequest& answered);
    void updateMetadata(const QList<ModPlatform::IndexedPack>& projects);
    Task::Ptr createWriter(const ModPlatform::IndexedPack& project, Match match);
    void updateMetadataCallback(const QString& hash, const WrittenRecord& written);

    void showParsing(const Resource& resource);
    // These emit nothing for a deleted resource.
    void emitReady(const QPointer<Resource>& resource);
    void emitFail(const QPointer<Resource>& resource);
    void finish();
    void failAndFinish(const QString& reason);

    const QDir m_indexFolder;
    const ModPlatform::ResourceProvider m_provider;
    Task::Ptr m_hashingTask;
    QHash<QString, QPointer<Resource>> m_resources; ///< not reported yet, by hash
    QHash<QString, QList<Match>> m_matches;         ///< by project id; the projects are still to be requested
    QHash<QString, QList<Match>> m_requestedMatches;
    Task::Ptr m_currentTask;
};
