// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/NetRequest.h"

#include "kit/HttpServer.h"

#include <QNetworkAccessManager>
#include <QSignalSpy>
#include <QSslConfiguration>

/// Runs requests as a network job would, and remembers what each was sent with.
class RequestRunner : public QNetworkAccessManager
{
public:
    /// Returns the signals about the end, in order. Empty if there were none within 10 s.
    QStringList run(Net::NetRequest& request)
    {
        start(request);
        return waitForEnd(request);
    }

    // Clears the ends of the previous run, so waitForEnd must be called before another request
    // starts. Connections come before the start, or an early end would be missed.
    void start(Net::NetRequest& request)
    {
        m_ends.clear();
        // A request can be run twice; without this its signals would be noted twice.
        request.disconnect(this);
        connect(&request, &Task::succeeded, this, [this] { m_ends << "succeeded"; });
        connect(&request, &Task::failed, this, [this](const QString& reason) { m_ends << "failed: " + reason; });
        connect(&request, &Task::aborted, this, [this] { m_ends << "aborted"; });
        connect(&request, &Task::finished, this, [this] { m_ends << "finished"; });
        request.setNetwork(this);
        request.start();
    }

    QStringList waitForEnd(Net::NetRequest& request)
    {
        // A request that has already finished emits nothing more, and waiting for it would take
        // the full 10 s.
        if (!m_ends.contains("finished"))
            QSignalSpy(&request, &Task::finished).wait(10'000);
        return m_ends;
    }

    // Grows over all requests; start does not clear it.
    QList<QNetworkRequest> m_sent;
    QStringList m_ends;

protected:
    QNetworkReply* createRequest(Operation operation, const QNetworkRequest& original, QIODevice* body) override
    {
        QNetworkRequest request = original;
        // The test server's certificate is added to the usual ones for this request only, since
        // HTTPS connections to that server would fail otherwise.
        QSslConfiguration trusting = QSslConfiguration::defaultConfiguration();
        trusting.addCaCertificate(HttpServer::certificate());
        request.setSslConfiguration(trusting);
        m_sent.append(request);
        return QNetworkAccessManager::createRequest(operation, request, body);
    }
};
