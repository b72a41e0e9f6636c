// SPDX-License-Identifier: GPL-3.0-or-later
#include "launch/ServerPingTask.h"

#include "core/Json.h"
#include "launch/McClient.h"
#include "launch/McResolver.h"

// Works in two stages: a resolver turns the domain and port into an IP address and port, then a
// client asks that address for its status, from which the number of players is read. One timer
// covers both stages. When the task finishes, the timer is stopped and the current worker is
// dropped, so no worker outlasts the task for long.
ServerPingTask::ServerPingTask(const QString& domain, int port, std::chrono::milliseconds timeout)
    : m_domain(domain), m_port(port)
{
    m_timeout.setSingleShot(true);
    m_timeout.setInterval(timeout);
    connect(&m_timeout, &QTimer::timeout, this, [this] { emitFailed("The server did not answer in time"); });
    connect(this, &Task::finished, this, [this] {
        m_timeout.stop();
        setWorker(nullptr);
    });
    setAbortable(true);
}

void ServerPingTask::executeTask()
{
    qDebug() << "Querying status of" << QString("%1:%2").arg(m_domain, QString::number(m_port));
    m_timeout.start();
    auto* resolver = new McResolver(this, m_domain, m_port);
    setWorker(resolver);
    connect(resolver, &McResolver::succeeded, this, &ServerPingTask::askServer);
    connect(resolver, &McResolver::failed, this, &ServerPingTask::emitFailed);
    resolver->ping();
}

void ServerPingTask::askServer(const QString& ip, int port)
{
    qDebug().nospace() << "Resolved address for " << m_domain << ": " << ip << ":" << port;
    auto* client = new McClient(this, m_domain, ip, quint16(port));
    setWorker(client);
    connect(client, &McClient::succeeded, this, [this](const QJsonObject& status) {
        m_onlinePlayers = getOnlinePlayers(status);
        qDebug() << "Online players:" << m_onlinePlayers;
        emitSucceeded();
    });
    connect(client, &McClient::failed, this, &ServerPingTask::emitFailed);
    client->getStatusData();
}

/// Deletes the previous worker, even if it is still running.
void ServerPingTask::setWorker(QObject* worker)
{
    if (m_worker) {
        // Later signals of the old worker must not reach this task. The deletion is deferred
        // because this can run inside a slot of that worker, as when the resolver's success starts
        // the client.
        m_worker->disconnect(this);
        m_worker->deleteLater();
    }
    m_worker = worker;
}

int getOnlinePlayers(const QJsonObject& status)
{
    try {
        // A missing or wrongly typed field throws, so 0 can also mean an unreadable answer.
        return Json::requireIsType<int>(Json::requireIsType<QJsonObject>(status, "players"), "online");
    } catch (const Json::JsonException& error) {
        qWarning() << "server ping failed to parse response" << error.what();
        return 0;
    }
}
