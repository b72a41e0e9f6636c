// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/Task.h"

#include <QByteArray>
#include <QFuture>
#include <QNetworkRequest>

#include <memory>
#include <vector>

class QNetworkReply;

namespace Net {

/// Sees every byte of an answer and may refuse it. Each operation answers true when all is well.
class Validator
{
public:
    virtual ~Validator() = default;
    virtual bool init(QNetworkRequest& request) = 0;
    virtual bool write(QByteArray& data) = 0;
    virtual bool abort() = 0;
    virtual bool validate(QNetworkReply& reply) = 0;
};

/// Receives the answer of one request and decides whether the transfer succeeded.
/// A request that is tried again calls `init` anew, so a sink must be able to start over.
class Sink
{
public:
    virtual ~Sink() = default;

    /// Before every attempt. Running: send it. Succeeded: the answer is here already.
    virtual Task::State init(QNetworkRequest& request) = 0;
    virtual Task::State write(QByteArray& data) = 0;
    /// Throws away what was received.
    virtual Task::State abort() = 0;
    /// Once, when the whole answer has arrived: starts what takes so long that the thread of the request must not wait
    /// for it. `finalize` follows when that has ended, or `abort`, at any time.
    virtual QFuture<void> settle() { return {}; }
    virtual Task::State finalize(QNetworkReply& reply) = 0;
    /// Whether usable data is there without the transfer.
    virtual bool hasLocalData() = 0;

    void addValidator(std::shared_ptr<Validator> validator)
    {
        if (validator)
            m_validators.push_back(std::move(validator));
    }

    /// Why the last operation failed.
    QString failReason() const { return m_failReason; }

protected:
    bool initAllValidators(QNetworkRequest& request);
    bool writeAllValidators(QByteArray& data);
    bool finalizeAllValidators(QNetworkReply& reply);
    void failAllValidators();

    std::vector<std::shared_ptr<Validator>> m_validators;
    QString m_failReason;
};

struct RawHeader
{
    QByteArray name;
    QByteArray value;
};

/// Adds headers to a request, chosen by its address; asked again for every attempt and every redirect.
class HeaderProxy
{
public:
    virtual ~HeaderProxy() = default;
    virtual QList<RawHeader> headers(const QNetworkRequest& request) const = 0;

    void applyHeaders(QNetworkRequest& request) const
    {
        for (const RawHeader& header : headers(request))
            request.setRawHeader(header.name, header.value);
    }
};

} // namespace Net
