// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/Packwiz.h"
#include "net/JsonRequest.h"
#include "tasks/Task.h"

#include <QDir>
#include <QHash>
#include <QPointer>

class Resource;

/// Asks one mod platform where files come from, by their hashes, and writes what it knows into their metadata files.
/// Reports each file once, and succeeds when the platform knows none of them too, or does not answer, which it warns
/// of. Of two equal files only one is looked up. Resources may go while it runs; those are skipped.
class EnsureMetadataTask : public Task
{
    Q_OBJECT

public:
    /// Folders and missing files are left out.
    EnsureMetadataTask(const QList<Resource*>& resources, const QDir& indexFolder,
                       ModPlatform::ResourceProvider provider);
    /// By their hashes, of the kind that the platform knows best.
    EnsureMetadataTask(const QHash<QString, Resource*>& resources, const QDir& indexFolder,
                       ModPlatform::ResourceProvider provider);

    /// Has to run before this task. Null when the hashes were given.
    Task::Ptr getHashingTask() const { return m_hashingTask; }

    bool abort() override;

signals:
    /// The resource has metadata of this platform now, or had it before, or is a folder.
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
    void checkResource(const QString& hash);
    void ask(const Net::JsonRequest::Ptr& request, void (EnsureMetadataTask::*read)(const Net::JsonRequest& answered));
    void readVersions(const Net::JsonRequest& answered);
    void readModrinthVersions(const QJsonObject& versions);
    void readFlameMatches(const QJsonDocument& answer);
    void askForProjects();
    void readProjects(const Net::JsonRequest& answered);
    void updateMetadata(const QList<ModPlatform::IndexedPack>& projects);
    Task::Ptr createWriter(const ModPlatform::IndexedPack& project, Match match);
    void updateMetadataCallback(const QString& hash, const WrittenRecord& written);

    void showParsing(const Resource& resource);
    // Nothing is said of a resource that is gone.
    void emitReady(const QPointer<Resource>& resource);
    void emitFail(const QPointer<Resource>& resource);
    void finish();
    void failAndFinish(const QString& reason);

    const QDir m_indexFolder;
    const ModPlatform::ResourceProvider m_provider;
    Task::Ptr m_hashingTask;
    QHash<QString, QPointer<Resource>> m_resources; ///< not reported yet, by hash
    QHash<QString, QList<Match>> m_matches;         ///< by project, which has not been asked for yet
    QHash<QString, QList<Match>> m_asked;
    Task::Ptr m_currentTask;
};
