// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "tasks/Task.h"

#include <QByteArray>
#include <QFuture>
#include <QNetworkRequest>

#include <functional>
#include <memory>
#include <vector>

class QNetworkReply;

namespace Net {

/// Checks the data of an answer, and can reject it. All functions return false on errors.
class Validator
{
public:
    virtual ~Validator() = default;
    virtual bool init(QNetworkRequest& request) = 0;
    virtual bool write(QByteArray& data) = 0;
    virtual bool abort() = 0;
    virtual bool validate(QNetworkReply& reply) = 0;
};

/// Receives the answer of a request and decides whether it has succeeded. Each retry calls `init` again, so a sink must
/// be able to start over.
class Sink
{
public:
    virtual ~Sink() = default;

    /// Called before every attempt. Returns `Running` to send the request, or `Succeeded` if the answer already exists.
    virtual Task::State init(QNetworkRequest& request) = 0;
    virtual Task::State write(QByteArray& data) = 0;
    /// Discards the received data.
    virtual Task::State abort() = 0;
    /// Called once, when the whole answer was received. Syncs it to the disk on another thread, if the sink needs
    /// that. `finalize` is called when the sync has ended, `abort` at any time.
    virtual QFuture<void> startDiskSync() { return {}; }
    virtual Task::State finalize(QNetworkReply& reply) = 0;
    /// Whether there is usable data even without the transfer.
    virtual bool hasLocalData() = 0;

    void addValidator(std::shared_ptr<Validator> validator)
    {
        if (validator)
            m_validators.push_back(std::move(validator));
    }

    /// Sets a check of the whole file, for sinks that write one. It is called on another thread, before the new file
    /// replaces the old one. `path` does not end with the name of the file.
    void setFileCheck(std::function<bool(const QString& path)> isGood) { m_isGoodFile = std::move(isGood); }

    /// The error message of the last operation.
    QString failReason() const { return m_failReason; }

protected:
    bool initAllValidators(QNetworkRequest& request);
    bool writeAllValidators(QByteArray& data);
    bool finalizeAllValidators(QNetworkReply& reply);
    void abortAllValidators();

    std::vector<std::shared_ptr<Validator>> m_validators;
    std::function<bool(const QString& path)> m_isGoodFile;
    QString m_failReason;
};

struct RawHeader
{
    QByteArray name;
    QByteArray value;
};

/// Adds headers to a request, depending on its URL. Applied again for every attempt and every redirect.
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
