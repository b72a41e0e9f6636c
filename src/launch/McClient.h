// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonObject>
#include <QTcpSocket>

/// Requests the status of a game server in the game's protocol. Emits one result, whatever the server sends.
class McClient : public QObject
{
    Q_OBJECT

public:
    /// `domain` is the host name that the player entered; the server gets it, too.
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
    /// Also clears the packet for the next one.
    void writePacketToSocket(QByteArray& packet);

    // These remove a value from the front of the data. They throw an `Exception` on errors.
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
