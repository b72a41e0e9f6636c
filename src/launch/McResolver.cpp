// SPDX-License-Identifier: GPL-3.0-or-later
#include "launch/McResolver.h"

#include <QDebug>
#include <QDnsLookup>
#include <QHostInfo>

void McResolver::ping()
{
    if (QHostAddress(m_domain).isNull())
        pingWithDomainSRV(m_domain, m_port);
    else
        emitSucceed(m_domain, m_port);
}

void McResolver::pingWithDomainSRV(const QString& domain, int port)
{
    auto* lookup = new QDnsLookup(QDnsLookup::SRV, "_minecraft._tcp." + domain, this);
    connect(lookup, &QDnsLookup::finished, this, [this, lookup, domain, port] {
        lookup->deleteLater();
        const QList<QDnsServiceRecord> records = lookup->serviceRecords();
        if (lookup->error() != QDnsLookup::NoError) {
            qDebug()
                << QString("Warning: SRV record lookup failed (%1), trying A record lookup").arg(lookup->errorString());
            pingWithDomainA(domain, port);
        } else if (records.isEmpty()) {
            qDebug() << "Warning: no SRV entries found for domain, trying A record lookup";
            pingWithDomainA(domain, port);
        } else {
            pingWithDomainA(records.first().target(), records.first().port());
        }
    });
    lookup->lookup();
}

void McResolver::pingWithDomainA(const QString& domain, int port)
{
    QHostInfo::lookupHost(domain, this, [this, port](const QHostInfo& host) {
        if (host.error() != QHostInfo::NoError)
            emitFail("A record lookup failed");
        else if (host.addresses().isEmpty())
            emitFail("No A entries found for domain");
        else
            emitSucceed(host.addresses().first().toString(), port);
    });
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
