// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/TestServices.h"

#include "core/LauncherSettings.h"
#include "kit/HttpServer.h"

// Redirects a test's requests to its own server and records launches and kills instead of
// performing them. In `createRequest`, local hosts and schemes other than HTTP keep their normal
// way.
QNetworkReply* TestNetwork::createRequest(Operation operation, const QNetworkRequest& request, QIODevice* body)
{
    const QUrl url = request.url();
    if (!m_internet || url.host() == "127.0.0.1" || url.host() == "localhost" || !url.scheme().startsWith("http"))
        return NetworkManager::createRequest(operation, request, body);
    QNetworkRequest rerouted = request;
    // Only scheme and authority are dropped, so the server sees path and query, such as "/a?b=1".
    rerouted.setUrl(m_internet->url(url.toEncoded(QUrl::RemoveScheme | QUrl::RemoveAuthority)));
    return NetworkManager::createRequest(operation, rerouted, body);
}

TestServices::TestServices()
{
    registerLauncherSettings(m_settings, "monospace");
    m_settings.set("MSAClientIDOverride", "client-id");
}

bool TestServices::launch(const LaunchRequest& request)
{
    m_launches.append(request);
    return false;
}

bool TestServices::kill(BaseInstance* instance)
{
    m_killed.append(instance);
    return true;
}
