// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/WebStep.h"

#include "accounts/AccountData.h"
#include "core/AppServices.h"
#include "net/Download.h"

void WebStep::abort()
{
    if (!m_job)
        return;
    m_job->disconnect(this);
    m_job->abort();
    m_job.reset();
}

void WebStep::send(const QString& name, const Net::NetRequest::Ptr& request, const QByteArray* reply,
                   const QList<Net::RawHeader>& headers)
{
    m_request = request;
    if (!headers.isEmpty())
        m_request->attachHeaderProxy(new Net::RawHeaderProxy(headers));
    m_request->enableAutoRetry(true);

    m_job = makeShared<NetJob>(name, AppServices::instance()->network());
    m_job->setAskRetry(false);
    m_job->addNetAction(m_request);
    connect(m_job.get(), &Task::finished, this, [this, reply] { onRequestDone(*reply); });
    m_job->start();
}

bool WebStep::isUnreachable()
{
    const auto error = m_request->error();
    if (Net::isApplicationError(error) && !Net::isServerError(error))
        return false;
    m_data->lastNetworkError = error;
    return true;
}

void WebStep::reportFailedRequest(const QString& message)
{
    qWarning() << "Reply error:" << m_request->error();
    emit finished(isUnreachable() ? AccountTaskState::ServerUnreachable : AccountTaskState::SoftFailure, message);
}
