// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QObject>

class QHostInfo;

/// Resolves the address of a game server, by the SRV record of its host name if there is one. An IP address is returned
/// unchanged.
class McResolver : public QObject
{
    Q_OBJECT

public:
    /// `port` is used unless an SRV record has another.
    McResolver(QObject* parent, const QString& domain, int port) : QObject(parent), m_domain(domain), m_port(port) {}

    void ping();

signals:
    void succeeded(QString ip, int port);
    void failed(QString reason);
    void finished();

private:
    void lookUpSrvRecord(const QHostInfo& host);
    void emitResult(const QHostInfo& host, int port);
    void emitSucceed(const QString& ip, int port);
    void emitFail(const QString& reason);

    const QString m_domain;
    const int m_port;
};
