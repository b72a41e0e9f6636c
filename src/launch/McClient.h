// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonObject>
#include <QTcpSocket>

/// Asks one game server for its status, in the packets of the game. Whatever the server sends, there is one result.
class McClient : public QObject
{
    Q_OBJECT

public:
    /// The server is told the host name that the player knows it by.
    McClient(QObject* parent, const QString& domain, const QString& ip, quint16 port)
        : QObject(parent), m_domain(domain), m_ip(ip), m_port(port)
    {
    }

    void getStatusData();

signals:
    void succeeded(QJsonObject data);
    void failed(QString reason);
    void finished();

private slots:
    void readRawResponse();

private:
    enum class State : quint8 { WaitingForLength, LengthKnown, Done };

    void sendRequest();
    static void writeVarInt(QByteArray& packet, int value);
    static void writeString(QByteArray& packet, const QString& text);
    static void writeUInt16(QByteArray& packet, quint16 value);
    /// Leaves the packet empty for the next one.
    void writePacketToSocket(QByteArray& packet);

    // These take from the front, and throw an `Exception` when they cannot.
    static quint8 readByte(QByteArray& data);
    static int readVarInt(QByteArray& data);
    void parseResponse();

    bool end();
    void emitSucceed(const QJsonObject& data);
    void emitFail(const QString& reason);

    const QString m_domain;
    const QString m_ip;
    const quint16 m_port;
    QTcpSocket m_socket;
    State m_state = State::WaitingForLength;
    qint32 m_expectedLength = 0;
    QByteArray m_buffer;
};
