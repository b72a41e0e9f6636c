// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "launch/LaunchTask.h"
#include "launch/MinecraftTarget.h"

#include <QDnsLookup>
#include <QHostInfo>

/// Asks the DNS where the game's service of a host name really is, and rewrites the join target with the answer.
/// Without a usable answer the launch goes on with the name itself and the default port.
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

    /// Some routers drop such questions. The game asks by itself, too.
    static inline std::chrono::milliseconds s_patience = std::chrono::seconds(3);

    /// Ends the step by what the DNS answered.
    void useAnswer(QDnsLookup::Error error, const QString& errorText, const QList<Endpoint>& records);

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

/// Writes the addresses of host names to the game log, so that it tells whether the game's services can be reached.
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
    QMap<QString, QString> m_resolvedServers; ///< name to its report
};
