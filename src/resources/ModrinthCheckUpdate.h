// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/CheckUpdateTask.h"

/// Requests the newest versions for the hashes of all files at once, for one loader after the other, and chooses from
/// these. Requests all versions of a project only where the newest one may be another variant than the installed file.
/// Of several identical files, only one is checked.
class ModrinthCheckUpdate : public CheckUpdateTask
{
    Q_OBJECT

public:
    using CheckUpdateTask::CheckUpdateTask;

protected:
    void executeTask() override;

private:
    using Loader = std::optional<ModPlatform::ModLoaderType>;

    struct Lookup
    {
        Installed installed;
        ModPlatform::VersionCriteria criteria;
        QList<ModPlatform::IndexedVersion> versions = {}; ///< the newest one for each loader, or all
    };

    QList<Loader> loadersToAsk() const;
    bool isForOtherLoaders(const Installed& installed) const;
    Task::Ptr createHasher(const Installed& installed);
    void addLookup(const Installed& installed, const QString& hash);
    void ask(const Net::JsonRequest::Ptr& request, const QStringList& hashes,
             const std::function<void(const QString& hash, const QJsonObject& version)>& read,
             const std::function<void()>& next);
    void requestNextLoader();
    QStringList hashesFor(Loader loader) const;
    void addCandidateVersion(const QString& hash, const QJsonObject& version);
    void requestInstalledVersions();
    void requestAllVersions();
    Net::JsonRequest::Ptr createAllVersionsRequest(const QString& hash);
    void chooseVersions();

    QList<Loader> m_loadersLeft;      ///< no value stands for any loader
    QHash<QString, Lookup> m_lookups; ///< by hash
};
