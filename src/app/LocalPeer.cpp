// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/LocalPeer.h"

#include "core/Json.h"

#include <QCryptographicHash>
#include <QDeadlineTimer>
#include <QDir>
#include <QLocalSocket>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QThread>
#include <QTimer>
#include <QtEndian>

#include <cerrno>
#include <chrono>
#include <cstring>
#include <fcntl.h>
#include <sys/socket.h>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

constexpr quint32 maxMessageSize = 1024 * 1024;
constexpr int pollInterval = 100; // ms
const QByteArray acknowledgement = "ack";

/// A connection from another copy: the length in four bytes, the message, and our answer. The message is only handled
/// if the answer could be sent, as a copy that gets no answer may handle the request itself.
class Reception : public QObject
{
public:
    Reception(LocalPeer* peer, QLocalSocket* socket) : QObject(peer), m_peer(peer), m_socket(socket)
    {
        socket->setParent(this);
        m_timer.setSingleShot(true);
        m_timer.callOnTimeout(this, [this] { m_length ? answer() : close(); });
        connect(socket, &QLocalSocket::readyRead, this, &Reception::read);
        connect(socket, &QLocalSocket::disconnected, this, &Reception::close);
        connect(socket, &QLocalSocket::errorOccurred, this, [this](QLocalSocket::LocalSocketError error) {
            if (error != QLocalSocket::PeerClosedError)
                fail(m_socket->errorString());
        });
        m_timer.start(30s);
    }

private:
    void read()
    {
        if (!m_length) {
            if (m_socket->bytesAvailable() < qint64(sizeof(quint32)))
                return;
            m_length = qFromBigEndian<quint32>(m_socket->read(sizeof(quint32)).constData());
            if (*m_length > maxMessageSize)
                return fail(QString("(it has %1 bytes)").arg(*m_length));
        }
        m_message += m_socket->read(*m_length - m_message.size());
        if (m_message.size() == *m_length)
            answer();
        else
            m_timer.start(2s);
    }

    void answer()
    {
        if (!m_peer->isAcceptingMessages())
            return;
        m_socket->disconnect(this);
        m_socket->write(acknowledgement);
        const bool isAnswered = m_socket->flush();
        close();
        if (isAnswered)
            emit m_peer->messageReceived(m_message.leftJustified(*m_length, '\0'));
    }

    void fail(const QString& reason)
    {
        qWarning("QtLocalPeer: Message reception failed %s", qPrintable(reason));
        close();
    }

    void close()
    {
        m_timer.stop();
        m_socket->disconnect(this);
        m_socket->close();
        deleteLater();
    }

    LocalPeer* m_peer;
    QLocalSocket* m_socket;
    QTimer m_timer;
    std::optional<quint32> m_length;
    QByteArray m_message;
};

/// Folders to which only this user can write. In others, another user could replace the socket, and read the sign-in
/// codes in messages. "/proc/self/cwd" is a name of the data folder that is short enough for a socket address.
QStringList socketFolders()
{
    QStringList folders("/proc/self/cwd/");
    const QString session = qEnvironmentVariable("XDG_RUNTIME_DIR");
    // Qt returns another folder if other users can write to this one.
    if (!session.isEmpty() && QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) == session)
        folders.prepend(session + '/');
    return folders;
}

/// Stops users who can only read the file from locking it, which would keep the launcher from starting.
void denyReadToNonWriters(QFile& file)
{
    QFile::Permissions permissions = file.permissions();
    for (const auto& [read, write] :
         {std::pair(QFile::ReadGroup, QFile::WriteGroup), {QFile::ReadOther, QFile::WriteOther}})
        permissions.setFlag(read, permissions.testFlag(read) && permissions.testFlag(write));
    if (permissions != file.permissions())
        file.setPermissions(permissions);
}

/// Whether the other copy belongs to this user, as several users may share a data folder.
bool isServedByThisUser(const QLocalSocket& socket)
{
    ucred peer = {};
    socklen_t size = sizeof(peer);
    return getsockopt(int(socket.socketDescriptor()), SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0 &&
           peer.uid == geteuid();
}

} // namespace

ApplicationId ApplicationId::fromPathAndVersion(const QString& path, const QString& version)
{
    const QByteArray text = (path + '-' + version).toUtf8();
    ApplicationId id;
    id.m_name = "kl" + QCryptographicHash::hash(text, QCryptographicHash::Sha1).toHex().left(12);
    return id;
}

LockedFile::~LockedFile()
{
    if (isOpen())
        unlock();
}

bool LockedFile::open(OpenMode mode)
{
    if (mode & Truncate) {
        qWarning("QtLockedFile::open(): Truncate mode not allowed.");
        return false;
    }
    return QFile::open(mode);
}

bool LockedFile::lock(LockMode mode, bool wait)
{
    m_lockedElsewhere = false;
    if (!isOpen()) {
        qWarning("QtLockedFile::lock(): file is not opened");
        return false;
    }
    if (mode == NoLock)
        return unlock();
    if (mode == m_mode)
        return true;
    if (isLocked())
        unlock();

    struct flock whole = {};
    whole.l_type = mode == ReadLock ? F_RDLCK : F_WRLCK;
    whole.l_whence = SEEK_SET;
    if (fcntl(handle(), wait ? F_OFD_SETLKW : F_OFD_SETLK, &whole) == -1) {
        m_lockedElsewhere = errno == EACCES || errno == EAGAIN;
        if (!m_lockedElsewhere && errno != EINTR)
            qWarning("QtLockedFile::lock(): fcntl: %s", std::strerror(errno));
        return false;
    }
    m_mode = mode;
    return true;
}

bool LockedFile::unlock()
{
    if (!isOpen()) {
        qWarning("QtLockedFile::unlock(): file is not opened");
        return false;
    }
    if (!isLocked())
        return true;

    struct flock whole = {};
    whole.l_type = F_UNLCK;
    whole.l_whence = SEEK_SET;
    if (fcntl(handle(), F_OFD_SETLKW, &whole) == -1) {
        qWarning("QtLockedFile::lock(): fcntl: %s", std::strerror(errno));
        return false;
    }
    m_mode = NoLock;
    return true;
}

QByteArray ApplicationMessage::serialize() const
{
    QJsonObject members;
    for (auto it = args.begin(); it != args.end(); ++it)
        members.insert(it.key(), it.value());
    return Json::toText({{"command", command}, {"args", members}});
}

void ApplicationMessage::parse(const QByteArray& message)
{
    const QString what = "ApplicationMessage";
    const QJsonObject object = Json::requireObject(Json::requireDocument(message, what), what);
    command = object["command"].toString();
    args.clear();
    const QJsonObject members = object["args"].toObject();
    for (auto it = members.begin(); it != members.end(); ++it)
        args.insert(it.key(), it.value().toString());
}

QString ApplicationMessage::loggable(const QByteArray& message)
{
    // Matches up to the end of the JSON string, even in invalid messages. Incomplete ones are padded with zeros.
    static const QRegularExpression secrets(R"((?<=//)[^/?#@"]*+@|[?#](?:[^"\\]|\\.)*+)",
                                            QRegularExpression::DotMatchesEverythingOption);
    return QString::fromUtf8(message.constData()).remove(secrets);
}

LocalPeer::LocalPeer(QObject* parent, const ApplicationId& id)
    : QObject(parent), m_socketName(id.toString()), m_lockFile(QDir::current().filePath(m_socketName + "-lockfile"))
{
    if (m_lockFile.open(QIODevice::ReadWrite | QIODevice::Unbuffered))
        denyReadToNonWriters(m_lockFile);
    m_server.setSocketOptions(QLocalServer::UserAccessOption);
    connect(&m_server, &QLocalServer::newConnection, this, &LocalPeer::receiveConnection);
}

bool LocalPeer::isClient()
{
    if (m_isServer)
        return false;
    if (!m_lockFile.isOpen())
        qWarning() << "Could not open the lock file:" << m_lockFile.fileName() << m_lockFile.errorString();
    else if (!m_lockFile.lock(LockedFile::WriteLock, false) && m_lockFile.isLockedElsewhere())
        return true;
    m_isServer = true;
    listen();
    return false;
}

void LocalPeer::listen()
{
    if (!m_lockFile.isLocked())
        return; // no copy will look for the socket
    for (const QString& folder : socketFolders()) {
        if (!m_server.listen(folder + m_socketName)) // also replaces a socket that a crash has left
            continue;
        if (m_lockFile.resize(0))
            m_lockFile.write(QFile::encodeName(m_server.fullServerName()));
        return;
    }
    qWarning("QtSingleCoreApplication: listen on local socket failed, %s", qPrintable(m_server.errorString()));
}

/// The lock file has the address, as the other copy may have another environment. It is empty if the disk was full.
QString LocalPeer::serverAddress()
{
    m_lockFile.seek(0);
    const QByteArray address = m_lockFile.readAll();
    return address.isEmpty() ? socketFolders().constFirst() + m_socketName : QFile::decodeName(address);
}

bool LocalPeer::sendMessage(const QByteArray& message, int timeout)
{
    QByteArray length(sizeof(quint32), Qt::Uninitialized);
    qToBigEndian(quint32(message.size()), length.data());

    const QDeadlineTimer deadline(timeout);
    QLocalSocket socket;
    while (true) {
        // Checked before the socket: once this copy has the lock, no answer will come any more.
        const bool isOver = !isClient() || deadline.hasExpired();
        const bool isConnected = socket.state() == QLocalSocket::ConnectedState;
        if (isConnected && socket.waitForReadyRead(isOver ? 0 : pollInterval))
            return socket.read(acknowledgement.size()) == acknowledgement;
        if (isOver)
            return false;
        if (isConnected)
            continue;
        socket.connectToServer(serverAddress());
        if (socket.waitForConnected(pollInterval) ? !isServedByThisUser(socket)
                                                  : socket.error() == QLocalSocket::SocketAccessError)
            return false; // another user's copy accepts no messages
        if (socket.state() == QLocalSocket::ConnectedState)
            socket.write(length + message);
        else
            QThread::msleep(pollInterval); // the other copy may be starting, or ending
    }
}

void LocalPeer::receiveConnection()
{
    if (QLocalSocket* socket = m_server.nextPendingConnection())
        new Reception(this, socket);
}
