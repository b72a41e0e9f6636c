// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/TestServices.h"

#include "kit/HttpServer.h"

QNetworkReply* TestNetwork::createRequest(Operation operation, const QNetworkRequest& request, QIODevice* body)
{
    const QUrl url = request.url();
    if (!m_internet || url.host() == "127.0.0.1" || url.host() == "localhost" || !url.scheme().startsWith("http"))
        return QNetworkAccessManager::createRequest(operation, request, body);
    QNetworkRequest rerouted = request;
    rerouted.setUrl(m_internet->url(url.toEncoded(QUrl::RemoveScheme | QUrl::RemoveAuthority)));
    return QNetworkAccessManager::createRequest(operation, rerouted, body);
}

TestServices::TestServices()
{
    m_settings.registerSetting("RequestTimeout", 60);
    m_settings.registerSetting("NumberOfConcurrentDownloads", 6);
    m_settings.registerSetting("NumberOfManualRetries", 1);
    m_settings.registerSetting("MetaURLOverride", "");
    m_settings.registerSetting("MSAClientIDOverride", "client-id");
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

QWidget* TestServices::showInstanceWindow(BaseInstance* instance, const QString& openPage)
{
    m_instanceWindowsShown.append({instance, openPage});
    return m_instanceWindow;
}
