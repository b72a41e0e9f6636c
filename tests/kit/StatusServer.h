// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QTcpServer>

/// A game server on 127.0.0.1 that only answers status requests, with whatever bytes a test gives it.
class StatusServer
{
public:
    enum End { HangUp, Hold };

    /// Sends the pieces one after the other. Without pieces and with `Hold`, the server never answers.
    explicit StatusServer(const QList<QByteArray>& pieces, End end = HangUp);

    /// The answer of a real server.
    static QByteArray withPlayers(int online);
    /// Wraps the text in a packet. `id` and `length` can be wrong on purpose.
    static QByteArray packet(const QByteArray& json, int id = 0, int length = -1);

    quint16 port() const { return m_server.serverPort(); }
    /// The address as players enter it in a server list.
    QString address() const { return QString("127.0.0.1:%1").arg(port()); }

    /// What the last client has sent.
    QByteArray received() const { return m_received; }
    int connections() const { return m_connections; }

private:
    void serve(QTcpSocket* socket);
    void answer(QTcpSocket* socket, qsizetype piece);

    const QList<QByteArray> m_pieces;
    const End m_end;
    QByteArray m_received;
    int m_connections = 0;
    QTcpServer m_server;
};
