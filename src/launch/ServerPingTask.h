// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/Task.h"

#include <QTimer>

class QJsonObject;

/// Asks a game server how many players are on it.
class ServerPingTask : public Task
{
    Q_OBJECT

public:
    static constexpr std::chrono::milliseconds defaultTimeout{30'000};

    ServerPingTask(const QString& domain, int port, std::chrono::milliseconds timeout = defaultTimeout);

    /// -1 unless the server has answered.
    int onlinePlayers() const { return m_onlinePlayers; }

protected:
    void executeTask() override;

private:
    void askServer(const QString& ip, int port);
    void setWorker(QObject* worker);

    const QString m_domain;
    const int m_port;
    int m_onlinePlayers = -1;
    QTimer m_timeout;
    QObject* m_worker = nullptr; ///< the resolver, then the client
};

/// Reads the number of players from a server's status; 0 if it is missing.
int getOnlinePlayers(const QJsonObject& status);
