// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "game/GameUpdateTask.h"

struct MetaEntry;

/// Asks for the index of the assets that an instance's game reads, then fetches the assets that are missing.
class AssetUpdateTask : public GameUpdateTask
{
    Q_OBJECT

public:
    using GameUpdateTask::GameUpdateTask;

    /// What the addresses of all assets begin with.
    static QString resourceUrl();

protected:
    void executeTask() override;

private slots:
    void assetIndexFinished();
    void assetIndexFailed(const QString& reason);
    void assetsFailed(const QString& reason);

private:
    QString m_assetsId;
    std::shared_ptr<MetaEntry> m_indexEntry;
};
