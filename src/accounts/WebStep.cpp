// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/WebStep.h"

#include "accounts/AccountData.h"
#include "accounts/Parsers.h"
#include "core/AppServices.h"
#include "net/Download.h"

#include <QJsonArray>
#include <QJsonDocument>

namespace {

// Sends the single request of a step in a job of its own and hands the response to the subclass.
// `getJson` and `postJson` add the JSON headers and pass on to `send`, which keeps the request in
// `m_request`. `isUnreachable` and `finishWithError` read the outcome from there, so they can only
// be used after `send`, normally in `onRequestDone`.
const QList<Net::RawHeader> jsonHeaders = {{"Content-Type", "application/json"}, {"Accept", "application/json"}};

} // namespace

void WebStep::abort()
{
    if (!m_job)
        return;
    // Disconnected first, so that a `finished` signal caused by the abort cannot run
    // `onRequestDone`.
    m_job->disconnect(this);
    m_job->abort();
    m_job.reset();
}

void WebStep::send(const Request& request, const QList<Net::RawHeader>& headers)
{
    QByteArray* reply = request.second;
    m_request = request.first;
    m_request->attachHeaderProxy(new Net::RawHeaderProxy(headers));
    m_request->enableAutoRetry(true);
    m_request->keepAnswerSecret();

    m_job = makeShared<NetJob>(metaObject()->className(), AppServices::instance()->network());
    m_job->setAskRetry(false);
    m_job->addNetAction(m_request);
    connect(m_job.get(), &Task::finished, this, [this, reply] {
        if (!m_request->wasSuccessful()) // the parsers log successful responses
            Parsers::logReply(*reply);
        onRequestDone(*reply);
    });
    m_job->start();
}

void WebStep::getJson(const QString& address, const QList<Net::RawHeader>& furtherHeaders)
{
    send(Net::Download::makeByteArray(QUrl(address)), jsonHeaders + furtherHeaders);
}

void WebStep::postJson(const QString& address, const QString& body, const QList<Net::RawHeader>& furtherHeaders)
{
    send(Net::Upload::makeByteArray(QUrl(address), body.toUtf8()), jsonHeaders + furtherHeaders);
}

QString WebStep::quoted(const QString& text)
{
    // The text is wrapped in an array to let Qt do the escaping; then the brackets are cut off.
    // For the text a"b the array is ["a\"b"], and "a\"b" remains.
    const QByteArray array = QJsonDocument(QJsonArray{text}).toJson(QJsonDocument::Compact);
    return QString::fromUtf8(array.mid(1, array.size() - 2));
}

bool WebStep::isUnreachable() const
{
    return !Net::isApplicationError(m_request->error()) || Net::isServerError(m_request->error());
}

void WebStep::finishWithError(const QString& message)
{
    qWarning() << "Reply error:" << m_request->error();
    if (!isUnreachable()) {
        emit finished(AccountTaskState::SoftFailure, message);
        return;
    }
    // Qt sets no error for a refused redirect, and not always for an incomplete response.
    const int error = m_request->error();
    // `NoError` would leave no trace of the failure in the account, so it is replaced by a general
    // network error.
    m_data->lastNetworkError = error != QNetworkReply::NoError ? error : QNetworkReply::UnknownNetworkError;
    emit finished(AccountTaskState::ServerUnreachable, message);
}
