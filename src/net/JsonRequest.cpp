// SPDX-License-Identifier: GPL-3.0-or-later
#include "net/JsonRequest.h"

#include "core/AppServices.h"
#include "net/Download.h"
#include "net/NetJob.h"
#include "net/Sinks.h"

namespace Net {

/// Also aborts the job, which would otherwise retry.
class JsonRequest::SizeLimit : public Net::SizeLimit
{
public:
    // The limit is 67,108,864 bytes. Only the reference to the owner is stored here, since the
    // owner is still being constructed.
    explicit SizeLimit(const JsonRequest& owner) : Net::SizeLimit(64 * 1024 * 1024), m_owner(owner) {}

    bool write(QByteArray& data) override
    {
        if (Net::SizeLimit::write(data))
            return true;
        // Queued, so that the job is not torn down while its request is still passing data to this
        // validator. The job is looked up at this moment because each run creates a new one.
        QMetaObject::invokeMethod(m_owner.m_job.get(), &NetJob::abort, Qt::QueuedConnection);
        return false;
    }

private:
    const JsonRequest& m_owner;
};

JsonRequest::Ptr JsonRequest::get(const QString& name, const QUrl& url)
{
    return Ptr(new JsonRequest(name, Download::makeByteArray(url)));
}

JsonRequest::Ptr JsonRequest::post(const QString& name, const QUrl& url, const QJsonObject& body)
{
    return Ptr(new JsonRequest(name, Upload::makeByteArray(url, QJsonDocument(body).toJson(QJsonDocument::Compact))));
}

// The buffer pointer belongs to the request it is paired with, so the two must stay together.
JsonRequest::JsonRequest(const QString& name, const std::pair<NetRequest::Ptr, QByteArray*>& request)
    : m_request(request.first), m_text(request.second), m_sizeLimit(new SizeLimit(*this))
{
    setObjectName(name);
    m_request->addValidator(m_sizeLimit);
    m_request->enableAutoRetry(true);
    connect(m_request.get(), &NetRequest::paused, this, &JsonRequest::paused);
    m_request->attachHeaderProxy(new RawHeaderProxy({{"Accept", "application/json"}}));
}

// The state is set by hand because `cancelJob` cuts the connection that would otherwise end this
// task.
void JsonRequest::stopSilently()
{
    if (isRunning()) {
        cancelJob();
        m_state = State::AbortedByUser;
    }
}

void JsonRequest::addHeaders(std::unique_ptr<HeaderProxy> proxy)
{
    m_request->attachHeaderProxy(proxy.release());
}

// The job does not exist before the task runs, so the flag keeps the choice for `executeTask`. The
// request can be told at once.
void JsonRequest::disableRetries()
{
    m_areRetriesDisabled = true;
    m_request->enableAutoRetry(false);
}

// Clears the results of an earlier run and creates a new job around the same request.
void JsonRequest::executeTask()
{
    m_answer = {};
    m_statusCode = 0;
    m_job = makeShared<NetJob>(objectName(), AppServices::instance()->network());
    m_job->setAskRetry(m_asksRetry);
    if (m_areRetriesDisabled)
        m_job->disableRetries();
    m_job->addNetAction(m_request);
    // The job is the context object, so this connection ends with it and does not pile up on the
    // reused request. The lambda takes a plain pointer, as a shared one would keep the job alive
    // through its own connection.
    connect(m_request.get(), &Task::failed, m_job.get(), [this, job = m_job.get()] {
        if (m_expectsNotFound && m_request->replyStatusCode() == 404)
            job->setAskRetry(false);
    });
    connect(m_job.get(), &Task::status, this, &Task::setStatus);
    connect(m_job.get(), &Task::details, this, &Task::setDetails);
    connect(m_job.get(), &Task::progress, this, &Task::setProgress);
    connect(m_job.get(), &Task::finished, this, &JsonRequest::finishJob);
    m_job->start();
}

// Returns true even when nothing is running, and then emits nothing.
bool JsonRequest::abort()
{
    if (isRunning()) {
        cancelJob();
        emitAborted();
    }
    return true;
}

void JsonRequest::cancelJob()
{
    if (!m_job) // a listener may have cancelled it at the start
        return;
    // Must come before the abort, whose signals would otherwise reach `finishJob` and report a
    // failure.
    m_job->disconnect(this);
    m_job->abort();
    m_job.reset();
}

void JsonRequest::finishJob()
{
    m_job.reset();
    // Empties the request's buffer, so the text is freed at the end of this method and the next
    // run starts without it.
    const QByteArray text = std::exchange(*m_text, {});
    const bool isWhole = m_request->wasSuccessful() || isApplicationError(m_request->error());
    // The status stays 0 after a broken transfer, which makes `isUnreadable` false and selects the
    // request's own failure message. An answer over the size limit keeps its status, such as 200,
    // and counts as unreadable.
    if (isWhole || m_sizeLimit->isExceeded())
        m_statusCode = m_request->replyStatusCode();
    if (isWhole && !m_sizeLimit->isExceeded()) {
        QJsonParseError error;
        m_answer = QJsonDocument::fromJson(text, &error);
        if (m_answer.isNull())
            qCWarning(taskNetLogC) << describe() << "got no JSON:" << error.errorString() << "at" << error.offset;
    }

    // An HTTP 404 with a JSON body fails here, but callers can still read its body through
    // `answer`. A 200 with an HTML page fails as unreadable.
    if (m_request->wasSuccessful() && !m_answer.isNull())
        emitSucceeded();
    else
        emitFailed(isUnreadable() ? unreadableReason() : m_request->describeFailure());
}

QString JsonRequest::unreadableReason() const
{
    return tr("%1 sent an answer that cannot be read.").arg(m_request->url().host());
}

} // namespace Net
