// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/BuildConfig.h"

#include <QNetworkProxy>

/// Asks the system for the proxy of each request, as it can differ from host to host.
///
/// The web engine uses `applicationProxy` for all hosts, so that is the proxy of the community's site. With
/// `setUseSystemConfiguration`, the engine would read the system's settings itself, but neither GNOME's nor passwords.
class SystemProxies : public QNetworkProxyFactory
{
public:
    QList<QNetworkProxy> queryProxy(const QNetworkProxyQuery& query) override
    {
        const bool isForAllHosts = query == QNetworkProxyQuery(); // from `applicationProxy`
        return systemProxyForQuery(isForAllHosts ? QNetworkProxyQuery(QUrl(BuildConfig.siteBaseURL)) : query);
    }
};
