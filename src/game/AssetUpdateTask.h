// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/AssetsIndex.h"
#include "game/GameUpdateTask.h"

#include <QFutureWatcher>

struct MetaEntry;

/// Asks for the index of the assets that an instance's game reads, unless it is there, then fetches the assets that are
/// missing.
class AssetUpdateTask : public GameUpdateTask
{
    Q_OBJECT

public:
    explicit AssetUpdateTask(MinecraftInstance* instance);

    /// What the addresses of all assets begin with.
    static QString resourceUrl();

protected:
    void executeTask() override;

private slots:
    void assetIndexFinished();
    void assetIndexFailed(const QString& reason);
    void assetsFailed(const QString& reason);

private:
    void checkObjects();
    void fetchObjects(const QList<AssetObject>& missing);

    AssetsIndex m_index;
    std::shared_ptr<MetaEntry> m_indexEntry;
    QFutureWatcher<AssetObject> m_missing;
};
