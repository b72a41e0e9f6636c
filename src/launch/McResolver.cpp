// SPDX-License-Identifier: GPL-3.0-or-later
#include "launch/McResolver.h"

#include <QDebug>
#include <QDnsLookup>
#include <QHostInfo>
#include <QTimer>

using namespace std::chrono_literals;

// Finds the IP address and port for a host name and emits them, or a failure, followed by
// `finished`. An IP address skips all lookups. Otherwise the host itself is looked up first, and
// then its SRV record. If there is a record, its target is looked up and its port replaces
// `m_port`; if not, the first result is used.
void McResolver::ping()
{
    if (!QHostAddress(m_domain).isNull()) {
        // This is emitted before `ping` returns, so the signals must be connected before the call.
        emitSucceed(m_domain, m_port);
        return;
    }
    // Fails early if no DNS server answers: Qt runs only five SRV lookups at a time, so others would have to wait.
    QHostInfo::lookupHost(m_domain, this, [this](const QHostInfo& host) {
        // A host that was not found still goes on to the SRV lookup, because a name can have an
        // SRV record without having an address.
        if (host.error() == QHostInfo::UnknownError)
            emitResult(host, m_port);
        else
            lookUpSrvRecord(host);
    });
}

/// Without an SRV record, the host is the server itself.
void McResolver::lookUpSrvRecord(const QHostInfo& host)
{
    auto* lookup = new QDnsLookup(QDnsLookup::SRV, "_minecraft._tcp." + m_domain, this);
    connect(lookup, &QDnsLookup::finished, this, [this, lookup, host] {
        // Deleted later, because the object is still emitting the signal that runs this code.
        lookup->deleteLater();
        const QList<QDnsServiceRecord> records = lookup->serviceRecords();
        if (lookup->error() != QDnsLookup::NoError) {
            qDebug()
                << QString("Warning: SRV record lookup failed (%1), trying A record lookup").arg(lookup->errorString());
            // Uses the addresses found before, without another query.
            emitResult(host, m_port);
        } else if (records.isEmpty()) {
            qDebug() << "Warning: no SRV entries found for domain, trying A record lookup";
            emitResult(host, m_port);
        } else {
            const int port = records.first().port();
            // An SRV record names a host, not an address, so this needs a lookup of its own.
            QHostInfo::lookupHost(records.first().target(), this,
                                  [this, port](const QHostInfo& target) { emitResult(target, port); });
        }
    });
    // The abort also emits `finished`, with an error, and so leads to the fallback above. With
    // `lookup` as its context, the timer does nothing once the lookup is deleted.
    QTimer::singleShot(5s, lookup, &QDnsLookup::abort); // some routers drop SRV queries
    lookup->lookup();
}

void McResolver::emitResult(const QHostInfo& host, int port)
{
    // Of several addresses, the first one is used.
    if (host.error() != QHostInfo::NoError)
        emitFail("A record lookup failed");
    else if (host.addresses().isEmpty())
        emitFail("No A entries found for domain");
    else
        emitSucceed(host.addresses().first().toString(), port);
}

void McResolver::emitSucceed(const QString& ip, int port)
{
    emit succeeded(ip, port);
    emit finished();
}

void McResolver::emitFail(const QString& reason)
{
    qDebug() << "DNS resolver error:" << reason;
    emit failed(reason);
    emit finished();
}
