// SPDX-License-Identifier: GPL-3.0-or-later
// Plays another copy of the launcher for the tests of `LocalPeer`, in a process of its own, as
// `LocalPeer::sendMessage` blocks. Two tests also kill this process, or run it as another user.
//   peer <data folder> <version> send <message>...   sends the messages, like a later copy of the launcher
//   peer <data folder> <version> answer <text> [id]  prints each message and answers <text>, as the user with this id
#include "app/LocalPeer.h"

#include <QCoreApplication>
#include <QDir>
#include <QLocalSocket>

#include <cstdio>
#include <unistd.h>

int main(int argc, char** argv)
{
    QCoreApplication app(argc, argv);
    QStringList words = app.arguments().mid(1);
    const QString folder = words.takeFirst();
    const ApplicationId id = ApplicationId::fromPathAndVersion(folder, words.takeFirst());

    if (words.takeFirst() == "send") {
        LocalPeer peer(nullptr, id);
        for (const QString& message : words) {
            if (!peer.sendMessage(message.toUtf8(), 5000))
                return 1;
        }
        return 0;
    }

    if (words.size() > 1 && setuid(words.last().toUInt()) != 0)
        return 1;
    LockedFile file(id.toString() + "-lockfile");
    QLocalServer server;
    server.setSocketOptions(QLocalServer::UserAccessOption);
    QObject::connect(&server, &QLocalServer::newConnection, &app, [&] {
        QLocalSocket* socket = server.nextPendingConnection();
        QObject::connect(socket, &QLocalSocket::readyRead, socket, [=] {
            std::puts(socket->readAll().mid(sizeof(quint32)).constData());
            std::fflush(stdout);
            socket->write(words.first().toUtf8());
        });
    });
    if (!file.open(QIODevice::ReadWrite) || !file.lock(LockedFile::WriteLock, false) ||
        !server.listen(QDir::current().filePath(id.toString())))
        return 1;
    file.write(server.fullServerName().toUtf8());
    file.flush();
    std::puts("ready");
    std::fflush(stdout);
    return QCoreApplication::exec();
}
