// SPDX-License-Identifier: GPL-3.0-or-later
#include "launch/McClient.h"

#include "core/Json.h"

#include <QtEndian>

#include <utility>

namespace {

// Asks a game server for its status over TCP and reports the JSON object in its answer. Once
// connected, it sends a handshake and a request, each with its length in front. The answer may
// arrive in pieces: `readRawResponse` runs for each, collects them in `m_buffer` and uses
// `m_state` to remember whether the length was read. Every result passes through `end`, which lets
// only the first one out, so an object serves for a single request.
constexpr int maxPacketSize = 2'097'151; // the game's own limit
constexpr int protocolVersion = 640;
constexpr int nextStateStatus = 1;

} // namespace

void McClient::getStatusData()
{
    qDebug() << "Connecting to socket..";
    connect(&m_socket, &QTcpSocket::connected, this, [this] {
        qDebug() << "Connected to socket successfully";
        // The request is sent as soon as there is a connection, and reading is set up only then.
        sendRequest();
        connect(&m_socket, &QTcpSocket::readyRead, this, &McClient::readRawResponse);
    });
    connect(&m_socket, &QTcpSocket::errorOccurred, this,
            [this] { emitFail("Socket disconnected: " + m_socket.errorString()); });
    m_socket.connectToHost(m_ip, m_port);
}

void McClient::sendRequest()
{
    // The first packet has the id 0, the version, the address and the wanted next state; the
    // second is just the id 0. `packet` can be reused because `writePacketToSocket` clears it.
    QByteArray packet;
    writeVarInt(packet, 0);
    writeVarInt(packet, protocolVersion);
    writeString(packet, m_domain);
    writeUInt16(packet, m_port);
    writeVarInt(packet, nextStateStatus);
    writePacketToSocket(packet);

    writeVarInt(packet, 0);
    writePacketToSocket(packet);
}

void McClient::writeVarInt(QByteArray& packet, int value)
{
    // Writes seven bits per byte, lowest first, with the high bit set while more follow: 300
    // becomes AC 02. The unsigned type makes the shift end for negative values too; -1 takes five
    // bytes.
    auto rest = quint32(value);
    for (; rest >= 0x80; rest >>= 7)
        packet.append(char(rest | 0x80));
    packet.append(char(rest));
}

void McClient::writeString(QByteArray& packet, const QString& text)
{
    const QByteArray bytes = text.toUtf8();
    // The length counts UTF-8 bytes, not characters: "é" counts as 2.
    writeVarInt(packet, int(bytes.size()));
    packet.append(bytes);
}

void McClient::writeUInt16(QByteArray& packet, quint16 value)
{
    // The high byte goes first: port 25565 is sent as 63 DD.
    const quint16 bigEndian = qToBigEndian(value);
    packet.append(reinterpret_cast<const char*>(&bigEndian), sizeof(bigEndian));
}

void McClient::writePacketToSocket(QByteArray& packet)
{
    QByteArray length;
    // The length does not include itself, so the packet 00 is sent as 01 00.
    writeVarInt(length, int(packet.size()));
    m_socket.write(length + packet);
    m_socket.flush();
    packet.clear();
}

void McClient::readRawResponse()
{
    if (m_state == State::Done)
        return;
    m_buffer.append(m_socket.readAll());
    try {
        if (m_state == State::WaitingForLength) {
            // `readVarInt` removes bytes as it reads and can't resume a partial number. Five bytes
            // are the longest that it accepts.
            if (m_buffer.size() < 5)
                return;
            m_expectedLength = readVarInt(m_buffer);
            // The fifth byte can set the sign bit, hence the check for negative lengths.
            if (m_expectedLength < 0 || m_expectedLength > maxPacketSize)
                throw Exception("VarInt is too big");
            m_state = State::LengthKnown;
        }
        // The length was already removed, so the buffer is compared with the rest of the packet
        // alone. Until that is there, the next chunk continues from here.
        if (m_buffer.size() < m_expectedLength)
            return;
        if (m_buffer.size() > m_expectedLength) {
            qDebug().nospace() << "Warning: Packet length doesn't match actual packet size (" << m_expectedLength
                               << " expected vs " << m_buffer.size() << " received)";
        }
        parseResponse();
    } catch (const Exception& error) {
        // Exceptions must not leave a slot that the event loop calls, so they become a failure.
        emitFail(error.what());
    }
}

quint8 McClient::readByte(QByteArray& data)
{
    if (data.isEmpty())
        throw Exception("No more bytes to read");
    const auto byte = quint8(data.front());
    data.remove(0, 1);
    return byte;
}

int McClient::readVarInt(QByteArray& data)
{
    quint32 value = 0;
    // The shifts run from 0 to 28, which allows five bytes. AC 02 gives 44 + (2 << 7) = 300; a
    // fifth byte with its high bit set makes the number invalid.
    for (int shift = 0; shift < 35; shift += 7) {
        const quint32 byte = readByte(data);
        value |= (byte & 0x7f) << shift;
        if (!(byte & 0x80))
            return int(value);
    }
    throw Exception("VarInt is too big");
}

void McClient::parseResponse()
{
    qDebug() << "Received response successfully";
    if (const int id = readVarInt(m_buffer); id != 0) {
        const QString hex = QString::number(quint32(id), 16);
        throw Exception(QString("Packet ID doesn't match expected value (0x00 vs 0x%1)").arg(hex));
    }
    readVarInt(m_buffer); // skips the length of the text, which fills the rest of the packet

    QJsonParseError error;
    const QJsonDocument document = Json::parseUntilGarbage(m_buffer, &error);
    if (error.error == QJsonParseError::NoError) {
        emitSucceed(document.object());
    } else {
        qDebug() << "Failed to parse JSON:" << error.errorString();
        emitFail(error.errorString());
    }
}

/// Returns false if there was a result already, as most servers disconnect after their answer.
bool McClient::end()
{
    return std::exchange(m_state, State::Done) != State::Done;
}

void McClient::emitSucceed(const QJsonObject& data)
{
    if (!end())
        return;
    emit succeeded(data);
    emit finished();
}

void McClient::emitFail(const QString& reason)
{
    if (!end())
        return;
    qDebug() << "Minecraft server ping for status error:" << reason;
    emit failed(reason);
    emit finished();
}
