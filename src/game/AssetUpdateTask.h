// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/AssetsIndex.h"
#include "game/GameUpdateTask.h"

#include <QFutureWatcher>

struct MetaEntry;

/// Asks for the index of the assets that an instance's game reads, unless it is there, then fetches the assets that are
/// missing. Offline, the game may go without what the service does not give: it lacks sounds then.
class AssetUpdateTask : public GameUpdateTask
{
    Q_OBJECT

public:
    explicit AssetUpdateTask(MinecraftInstance* instance, Net::Mode mode = Net::Mode::Online);

    /// What the addresses of all assets begin with.
    static QString resourceUrl();

    /// How long the service may be silent offline.
    static inline std::chrono::milliseconds s_patience = std::chrono::seconds(10);

protected:
    void executeTask() override;

protected slots:
    void emitFailed(QString reason) override;

private slots:
    void assetIndexFinished();
    void assetIndexFailed(const QString& reason);
    void assetsFailed(const QString& reason);

private:
    bool hasIndex(const QString& sha1);
    bool readIndex();
    void checkObjects();
    void fetchObjects(const QList<AssetObject>& missing);
    void download(const NetJob::Ptr& job);

    AssetsIndex m_index;
    std::shared_ptr<MetaEntry> m_indexEntry;
    QFutureWatcher<AssetObject> m_missing;
};
