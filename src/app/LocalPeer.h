// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QFile>
#include <QLocalServer>
#include <QMap>

/// Names the channel between the copies of the launcher that share a data folder and a version.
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
    /// Throws a `Json::JsonException` for what is no JSON object.
    void parse(const QByteArray& message);

    /// A received message for the log, its links without password, query and fragment: a link that ends a sign-in
    /// carries the code there.
    static QString loggable(const QByteArray& message);
};

/// Lets one copy of the launcher serve a data folder, which is the working directory, and brings it what later copies
/// were asked to do.
class LocalPeer : public QObject
{
    Q_OBJECT

public:
    LocalPeer(QObject* parent, const ApplicationId& id);

    /// Whether another copy is serving. If none is, this one does from now on.
    bool isClient();

    /// Waits up to `timeout` ms for the running copy to confirm the message, which it then carries out. Without that it
    /// does not, so the message may be sent again. When the other copy ends instead, this one serves from now on.
    bool sendMessage(const QByteArray& message, int timeout);

    /// For a copy that is about to end: messages wait for the next one.
    void stopAnswering() { m_isAnswering = false; }
    bool isAnswering() const { return m_isAnswering; }

signals:
    void messageReceived(const QByteArray& message);

private slots:
    void receiveConnection();

private:
    void listen();
    QString serverAddress();

    const QString m_socketName;
    LockedFile m_lockFile;
    QLocalServer m_server; ///< goes before the lock, or it would remove the socket of the next copy
    bool m_isServer = false;
    bool m_isAnswering = true;
};
