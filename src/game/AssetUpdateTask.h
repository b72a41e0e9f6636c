// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/AssetsIndex.h"
#include "game/GameUpdateTask.h"

#include <QFutureWatcher>

struct MetaEntry;

/// Downloads the index of the assets that an instance's game needs, unless it exists, and then the missing assets. In
/// offline mode, failed downloads only give a warning, and the game lacks some sounds.
class AssetUpdateTask : public GameUpdateTask
{
    Q_OBJECT

public:
    explicit AssetUpdateTask(MinecraftInstance* instance, Net::Mode mode = Net::Mode::Online);

    /// The base URL of all assets.
    static QString resourceUrl();

    /// The timeout for a service that does not respond in offline mode.
    static inline std::chrono::milliseconds s_timeout = std::chrono::seconds(10);

protected:
    void executeTask() override;

protected slots:
    void emitFailed(QString reason) override;

private slots:
    void assetIndexFinished();
    void assetIndexFailed(const QString& reason);
    void assetsFailed(const QString& reason);

private:
    bool hasCurrentIndex(const QString& sha1);
    bool readIndexFile();
    void checkObjects();
    void fetchObjects(const QList<AssetObject>& missing);
    void download(const NetJob::Ptr& job);

    AssetsIndex m_index;
    std::shared_ptr<MetaEntry> m_indexEntry;
    QFutureWatcher<AssetObject> m_missing;
};
