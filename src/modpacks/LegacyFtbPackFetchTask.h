// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/LegacyFtbModpack.h"
#include "tasks/Task.h"

class NetJob;
class QNetworkAccessManager;

namespace LegacyFTB {

/// Downloads lists of modpacks from the legacy FTB file server: both public ones together, and one for each code of a
/// private pack. Deleting this object ends the downloads.
class PackFetchTask : public QObject
{
    Q_OBJECT

public:
    explicit PackFetchTask(QNetworkAccessManager* network) : m_network(network) {}

    /// Downloads both public lists, unless that is already running.
    void fetch();
    void fetchPrivate(const QStringList& codes);

signals:
    // The reasons are shown to the player.
    void finished(const QList<LegacyFTB::Modpack>& publicPacks, const QList<LegacyFTB::Modpack>& thirdPartyPacks);
    void failed(const QString& reason);
    void aborted();
    void paused(const QString& notice);

    void privateFileDownloadFinished(const QList<LegacyFTB::Modpack>& packs, const QString& packCode);
    void privateFileDownloadFailed(const QString& reason, const QString& packCode);

private:
    void fileDownloadFinished(const QByteArray& publicData, const QByteArray& thirdPartyData);
    void fileDownloadFailed(const QString& reason);

    QNetworkAccessManager* const m_network;
    shared_qobject_ptr<NetJob> m_job; ///< for the public lists
};

} // namespace LegacyFTB
