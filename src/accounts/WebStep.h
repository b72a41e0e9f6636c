// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/AuthStep.h"
#include "net/NetJob.h"
#include "net/Sink.h"

/// A step that is one request to one service.
class WebStep : public AuthStep
{
    Q_OBJECT

public:
    using AuthStep::AuthStep;

    void abort() override;

protected:
    /// What `makeByteArray` gives: a request, and where its answer will stand.
    using Request = std::pair<Net::NetRequest::Ptr, QByteArray*>;

    /// Sends it in a job named after the step's class, which retries by itself and never asks the player.
    void send(const Request& request, const QList<Net::RawHeader>& headers = {});
    /// The same with services that speak JSON.
    void getJson(const QString& address, const QList<Net::RawHeader>& furtherHeaders);
    void postJson(const QString& address, const QString& body, const QList<Net::RawHeader>& furtherHeaders = {});
    /// The text with its quotes, to be filled into a JSON template.
    static QString quoted(const QString& text);

    /// After the last attempt, whether that went well or not: `m_request` tells.
    virtual void onRequestDone(const QByteArray& reply) = 0;

    /// Whether the service was out of reach or at fault itself, and did not just refuse.
    bool isUnreachable() const;
    /// Ends the step after a failed request. The account remembers the error of an unreachable service.
    void reportFailedRequest(const QString& message);

    Net::NetRequest::Ptr m_request;

private:
    NetJob::Ptr m_job;
};
