// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QFile>
#include <QLocalServer>
#include <QMap>

/// The name of the channel between copies of the launcher that share a data folder and a version.
class ApplicationId
{
public:
    static ApplicationId fromPathAndVersion(const QString& path, const QString& version);

    const QString& toString() const { return m_name; }

private:
    QString m_name;
};

/// A file with an advisory lock on the whole of it. The lock belongs to this object, not to the process: it stays when
/// other code of the process reads the file, as file dialogs do.
class LockedFile : public QFile
{
public:
    enum LockMode { NoLock, ReadLock, WriteLock };

    explicit LockedFile(const QString& name) : QFile(name) {}
    ~LockedFile() override;

    bool open(OpenMode mode) override;
    bool lock(LockMode mode, bool wait);
    bool unlock();

    bool isLocked() const { return m_mode != NoLock; }
    /// Whether the last `lock` failed because somebody else has the file locked.
    bool isLockedElsewhere() const { return m_lockedElsewhere; }

private:
    LockMode m_mode = NoLock;
    bool m_lockedElsewhere = false;
};

/// What a later copy of the launcher asks the running one to do: "activate", "import" or "launch".
struct ApplicationMessage
{
    QString command;
    QMap<QString, QString> args;

    QByteArray serialize() const;
    /// Throws a `Json::JsonException` when the message is no JSON object.
    void parse(const QByteArray& message);

    /// Returns a received message for the log. Removes passwords, queries and fragments of links, which may contain
    /// sign-in codes.
    static QString loggable(const QByteArray& message);
};

/// Makes one copy of the launcher the server of a data folder, which is the working directory, and sends it the
/// requests of later copies.
class LocalPeer : public QObject
{
    Q_OBJECT

public:
    LocalPeer(QObject* parent, const ApplicationId& id);

    /// Whether another copy is the server. If there is none, this copy becomes the server.
    bool isClient();

    /// Waits up to `timeout` ms for the server to accept the message. Returns false if it did not; the message can then
    /// be sent again. If the server ends meanwhile, this copy becomes the server.
    bool sendMessage(const QByteArray& message, int timeout);

    /// Called when this copy is about to end: messages then wait for the next server.
    void stopAcceptingMessages() { m_isAcceptingMessages = false; }
    bool isAcceptingMessages() const { return m_isAcceptingMessages; }

signals:
    void messageReceived(const QByteArray& message);

private slots:
    void receiveConnection();

private:
    void listen();
    QString serverAddress();

    const QString m_socketName;
    LockedFile m_lockFile;
    QLocalServer m_server; ///< destroyed before the lock, as it could remove the socket of the next copy
    bool m_isServer = false;
    bool m_isAcceptingMessages = true;
};
