// SPDX-License-Identifier: GPL-3.0-or-later
#include "launch/ServerSteps.h"

#include <QHostAddress>
#include <QTimer>

// Two launch steps that wait for DNS answers. The first looks up an SRV record and writes host and
// port into a shared target, so the address and the target have to be set before it starts; a
// failed or empty lookup still ends it successfully, with the plain address and default port. The
// second looks up several names at once and logs the results together when the last answer is in.
LookupServerAddress::LookupServerAddress(LaunchTask* parent) : LaunchStep(parent)
{
    m_dnsLookup.setType(QDnsLookup::SRV);
    connect(&m_dnsLookup, &QDnsLookup::finished, this, &LookupServerAddress::on_dnsLookupFinished);
}

void LookupServerAddress::setLookupAddress(const QString& address)
{
    m_lookupAddress = address;
    m_dnsLookup.setName("_minecraft._tcp." + address);
}

void LookupServerAddress::executeTask()
{
    // Aborting the lookup makes it emit `finished`, so a timeout takes the same path as a DNS
    // error and falls back to the plain address.
    QTimer::singleShot(s_timeout, &m_dnsLookup, &QDnsLookup::abort);
    m_dnsLookup.lookup();
}

void LookupServerAddress::on_dnsLookupFinished()
{
    QList<Endpoint> records;
    for (const QDnsServiceRecord& record : m_dnsLookup.serviceRecords())
        records.append({record.target(), record.port()});
    handleDnsResult(m_dnsLookup.error(), m_dnsLookup.errorString(), records);
}

void LookupServerAddress::handleDnsResult(QDnsLookup::Error error, const QString& errorText,
                                          const QList<Endpoint>& records)
{
    // The lookup also reports its end after this step was aborted; the target must then stay as it
    // is, and the step must not end twice.
    if (!isRunning())
        return;

    Endpoint endpoint{m_lookupAddress, MinecraftTarget::defaultPort};
    const QString query = m_dnsLookup.name();
    if (error != QDnsLookup::NoError) {
        emit logLine(QString("Failed to resolve server address (this is NOT an error!) %1: %2\n").arg(query, errorText),
                     MessageLevel::Launcher);
    } else if (records.isEmpty()) {
        emit logLine(QString("Failed to resolve server address %1: the DNS lookup succeeded,"
                             " but no records were returned.\n")
                         .arg(query),
                     MessageLevel::Warning);
    } else {
        // Qt sorts the records by priority and weight, so the first is the preferred one.
        endpoint = records.first();
        emit logLine(QString("Resolved server address %1 to %2 with port %3\n")
                         .arg(query, endpoint.host, QString::number(endpoint.port)),
                     MessageLevel::Launcher);
    }
    m_outputTarget->address = endpoint.host;
    m_outputTarget->port = endpoint.port;
    emitSucceeded();
}

bool LookupServerAddress::abort()
{
    LaunchStep::abort(); // first, as the lookup emits its end during `abort`
    m_dnsLookup.abort();
    return true;
}

PrintServers::PrintServers(LaunchTask* parent, const QStringList& servers) : LaunchStep(parent), m_servers(servers)
{
    // The results are keyed by name, so with a duplicate their number would never reach that of
    // the list, and the step would not end.
    m_servers.removeDuplicates();
}

void PrintServers::executeTask()
{
    if (m_servers.isEmpty()) {
        emitSucceeded();
        return;
    }
    // `info` may have another name than the lookup, such as "localhost" for 127.0.0.1.
    for (const QString& name : std::as_const(m_servers))
        QHostInfo::lookupHost(name, this, [this, name](const QHostInfo& info) { resolveServer(name, info); });
}

void PrintServers::resolveServer(const QString& name, const QHostInfo& info)
{
    QStringList addresses;
    for (const QHostAddress& address : info.addresses())
        addresses.append(address.toString());
    // A failed lookup gets an entry too, with "N/A", as the count below needs one for each name.
    m_resolvedServers[name] =
        QString("%1 resolves to:\n  %2\n").arg(name, addresses.isEmpty() ? "N/A" : addresses.join(", "));

    // With three names, the first two answers return here and the third logs everything.
    if (!isRunning() || m_resolvedServers.size() < m_servers.size())
        return;
    // Goes through the list rather than the map, to log in the given order instead of
    // alphabetically.
    for (const QString& server : std::as_const(m_servers))
        emit logLine(m_resolvedServers.value(server), MessageLevel::Launcher);
    emitSucceeded();
}
