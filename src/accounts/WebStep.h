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
    /// Sends the request in a job of that name, which retries by itself and never asks the player.
    void send(const QString& name, const Net::NetRequest::Ptr& request, const QByteArray* reply,
              const QList<Net::RawHeader>& headers = {});

    /// After the last attempt, whether that went well or not: `m_request` tells.
    virtual void onRequestDone(const QByteArray& reply) = 0;

    /// Whether the service was out of reach or at fault itself; the account then remembers the error.
    bool isUnreachable();
    /// Ends the step after a failed request, with the state that `isUnreachable` decides.
    void reportFailedRequest(const QString& message);

    Net::NetRequest::Ptr m_request;

private:
    NetJob::Ptr m_job;
};
