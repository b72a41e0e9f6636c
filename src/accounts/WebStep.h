// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/AuthStep.h"
#include "net/NetJob.h"
#include "net/Sink.h"

/// A step that sends one request to one service.
class WebStep : public AuthStep
{
    Q_OBJECT

public:
    using AuthStep::AuthStep;

    void abort() override;

protected:
    /// The result of `makeByteArray`: a request, and the buffer for its response.
    using Request = std::pair<Net::NetRequest::Ptr, QByteArray*>;

    /// Sends the request in a job with the name of the step's class, which retries by itself and never asks the player.
    void send(const Request& request, const QList<Net::RawHeader>& headers = {});
    /// Sends a request to a service with a JSON interface.
    void getJson(const QString& address, const QList<Net::RawHeader>& furtherHeaders);
    void postJson(const QString& address, const QString& body, const QList<Net::RawHeader>& furtherHeaders = {});
    /// Returns a JSON string with its quotes, to be inserted into a JSON template.
    static QString quoted(const QString& text);

    /// Called after the last attempt, successful or not: see `m_request`.
    virtual void onRequestDone(const QByteArray& reply) = 0;

    /// Whether the service was unreachable or had an internal error, instead of refusing the request.
    bool isUnreachable() const;
    /// Finishes the step. If the service was unreachable, the account keeps the network error.
    void finishWithError(const QString& message);

    Net::NetRequest::Ptr m_request;

private:
    NetJob::Ptr m_job;
};
