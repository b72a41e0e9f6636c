// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/CheckUpdateTask.h"

/// Asks Modrinth for the newest versions by the hashes of all files at once, for one loader after the other. Of two
/// equal files only one is looked up.
class ModrinthCheckUpdate : public CheckUpdateTask
{
    Q_OBJECT

public:
    using CheckUpdateTask::CheckUpdateTask;

protected:
    void executeTask() override;

private:
    using Loader = std::optional<ModPlatform::ModLoaderType>;

    QList<Loader> loadersToAsk() const;
    Task::Ptr createHasher(const Installed& installed);
    void askForNextLoader();
    QStringList hashesFor(Loader loader) const;
    void readVersions(const QJsonObject& versions, const QStringList& hashes);

    QList<Loader> m_loadersLeft;         ///< no value stands for any loader
    QHash<QString, Installed> m_pending; ///< by hash
};
