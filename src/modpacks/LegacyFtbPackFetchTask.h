// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modpacks/LegacyFtbModpack.h"
#include "tasks/Task.h"

class NetJob;
class QNetworkAccessManager;

namespace LegacyFTB {

/// Fetches the lists of modpacks from the legacy FTB file server: both public ones together, and one for each code of a
/// private pack. What still runs ends with this object.
class PackFetchTask : public QObject
{
    Q_OBJECT

public:
    explicit PackFetchTask(QNetworkAccessManager* network) : m_network(network) {}

    /// Both public lists, unless they are on their way.
    void fetch();
    void fetchPrivate(const QStringList& codes);

signals:
    // The reasons are for the player.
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
