// SPDX-License-Identifier: GPL-3.0-or-later
#include "kit/StatusServer.h"

#include <QTcpSocket>
#include <QTimer>

using namespace std::chrono_literals;

namespace {

// Plays a game server on a local socket, which sends prepared bytes once a client asks for the
// status. Each connection is counted and restarts `m_received`; then timers send the pieces one by
// one, and `m_end` decides what follows the last. `packet` frames text with numbers from `varInt`,
// which puts seven bits in a byte, lowest first: 300 becomes 0xAC 0x02.
QByteArray varInt(quint32 value)
{
    QByteArray bytes;
    for (; value >= 0x80; value >>= 7)
        bytes.append(char(value | 0x80));
    return bytes.append(char(value));
}

} // namespace

StatusServer::StatusServer(const QList<QByteArray>& pieces, End end) : m_pieces(pieces), m_end(end)
{
    QObject::connect(&m_server, &QTcpServer::newConnection, &m_server, [this] {
        while (QTcpSocket* socket = m_server.nextPendingConnection())
            serve(socket);
    });
    if (!m_server.listen(QHostAddress::LocalHost))
        qFatal("the status server cannot listen: %s", qPrintable(m_server.errorString()));
}

QByteArray StatusServer::withPlayers(int online)
{
    return packet(R"({"version":{"name":"1.21.4","protocol":769},"players":{"max":20,"online":)" +
                  QByteArray::number(online) + R"(},"description":{"text":"A Minecraft Server"}})");
}

QByteArray StatusServer::packet(const QByteArray& json, int id, int length)
{
    const QByteArray body = varInt(quint32(id)) + varInt(quint32(json.size())) + json;
    // The length counts the id and the text with its own length, but not itself.
    return varInt(quint32(length < 0 ? body.size() : length)) + body;
}

void StatusServer::serve(QTcpSocket* socket)
{
    ++m_connections;
    m_received.clear();
    socket->setSocketOption(QAbstractSocket::LowDelayOption, 1);
    QObject::connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
    QObject::connect(socket, &QTcpSocket::readyRead, socket, [this, socket] {
        m_received += socket->readAll();
        // The request may arrive in parts, so the end of all bytes so far is compared: length 1,
        // then id 0.
        if (m_received.endsWith(QByteArray("\x01\x00", 2))) // the request for the status
            answer(socket, 0);
    });
}

void StatusServer::answer(QTcpSocket* socket, qsizetype piece)
{
    if (piece < m_pieces.size()) {
        socket->write(m_pieces[piece]);
        socket->flush();
        // With the socket as context, the timer does nothing once the socket is deleted.
        QTimer::singleShot(5ms, socket, [this, socket, piece] { answer(socket, piece + 1); }); // else they are merged
    } else if (m_end == HangUp) {
        socket->disconnectFromHost();
    }
}
