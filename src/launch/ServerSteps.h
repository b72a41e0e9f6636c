// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "launch/LaunchTask.h"
#include "launch/MinecraftTarget.h"

#include <QDnsLookup>
#include <QHostInfo>

/// Looks up the SRV record of a game server, and changes the join target to the host and port in it. Without a record,
/// the target is the host name itself with the default port.
class LookupServerAddress : public LaunchStep
{
    Q_OBJECT

public:
    struct Endpoint
    {
        QString host;
        quint16 port;
    };

    explicit LookupServerAddress(LaunchTask* parent);

    void setLookupAddress(const QString& address);
    void setOutputAddressPtr(std::shared_ptr<MinecraftTarget> target) { m_outputTarget = std::move(target); }

    bool canAbort() const override { return true; }

    /// The timeout, as some routers drop SRV queries. The game does this lookup itself, too.
    static inline std::chrono::milliseconds s_timeout = std::chrono::seconds(3);

    /// Changes the join target according to the DNS answer, and ends the step.
    void handleDnsResult(QDnsLookup::Error error, const QString& errorText, const QList<Endpoint>& records);

public slots:
    bool abort() override;

protected:
    void executeTask() override;

private slots:
    void on_dnsLookupFinished();

private:
    QDnsLookup m_dnsLookup;
    QString m_lookupAddress;
    std::shared_ptr<MinecraftTarget> m_outputTarget;
};

/// Logs the IP addresses of host names, to show whether the game's services can be reached.
class PrintServers : public LaunchStep
{
    Q_OBJECT

public:
    PrintServers(LaunchTask* parent, const QStringList& servers);

    bool canAbort() const override { return true; }

protected:
    void executeTask() override;

private:
    void resolveServer(const QString& name, const QHostInfo& info);

    QStringList m_servers;
    QMap<QString, QString> m_resolvedServers; ///< log text by host name
};
