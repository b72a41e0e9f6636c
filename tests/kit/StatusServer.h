// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QTcpServer>

/// A game server on 127.0.0.1 that players cannot join, only ask for its status. It says what it is told to, be that
/// nonsense.
class StatusServer
{
public:
    enum End { HangUp, Hold };

    /// Answers with these bytes, which arrive one piece after the other. Without any and with `Hold` it stays silent.
    explicit StatusServer(const QList<QByteArray>& pieces, End end = HangUp);

    /// The answer of a real server.
    static QByteArray withPlayers(int online);
    /// A whole packet around the text. It can bear another id, and claim another length.
    static QByteArray packet(const QByteArray& json, int id = 0, int length = -1);

    quint16 port() const { return m_server.serverPort(); }
    /// As it stands in a server list.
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
