// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>

class QHostInfo;

/// Finds where a game server really is: by the service record of its host name, else by the name itself.
/// An IP address is the answer already.
class McResolver : public QObject
{
    Q_OBJECT

public:
    /// The port counts where no service record names another.
    McResolver(QObject* parent, const QString& domain, int port) : QObject(parent), m_domain(domain), m_port(port) {}

    void ping();

signals:
    void succeeded(QString ip, int port);
    void failed(QString reason);
    void finished();

private:
    void lookUpService(const QHostInfo& host);
    void useHost(const QHostInfo& host, int port);
    void emitSucceed(const QString& ip, int port);
    void emitFail(const QString& reason);

    const QString m_domain;
    const int m_port;
};
