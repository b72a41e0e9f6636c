// SPDX-License-Identifier: GPL-3.0-or-later
#include "net/PasteUpload.h"

#include "core/LogAnonymizer.h"
#include "net/Sinks.h"

#include <QHttpMultiPart>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QNetworkAccessManager>

namespace {

/// Removes the user name and password of a private service, as players share the link.
QString withoutUserInfo(const QString& address)
{
    QUrl url(address);
    if (url.userInfo().isEmpty())
        return address;
    url.setUserInfo({});
    return url.toString(QUrl::FullyEncoded);
}

// Wraps the log as the single file of a paste that expires 100 days from now. The time is in UTC,
// so the ISO text ends with "Z" and does not depend on the player's time zone.
QByteArray makePasteJson(const QString& text)
{
    const QJsonObject content = {{"format", "text"}, {"value", text}};
    const QJsonObject file = {{"name", "log.txt"}, {"content", content}};
    const QString expires = QDateTime::currentDateTimeUtc().addDays(100).toString(Qt::ISODate);
    return QJsonDocument({{"expires", expires}, {"files", QJsonArray{file}}}).toJson();
}

} // namespace

/// Reads the link from the service's answer.
class PasteUpload::Sink : public Net::ByteArraySink
{
public:
    explicit Sink(PasteUpload& upload) : m_upload(upload) {}

    Task::State finalize(QNetworkReply& reply) override
    {
        // On failure, the base class has already set the reason, so it is not replaced here.
        if (ByteArraySink::finalize(reply) != Task::State::Succeeded)
            return Task::State::Failed;
        if (reply.error() != QNetworkReply::NoError)
            return fail(PasteUpload::tr("Network error: %1").arg(m_upload.errorString()));

        const int status = m_upload.replyStatusCode();
        // An answer such as 204 is no error to Qt, yet carries no link, so it has to be stopped
        // before parsing.
        if (status != 200 && status != 201) {
            const QString reason = reply.attribute(QNetworkRequest::HttpReasonPhraseAttribute).toString();
            return fail(PasteUpload::tr("Error: %1 returned unexpected status code %2 %3")
                            .arg(address(), QString::number(status), reason));
        }
        return m_upload.m_type == FileUpload ? readLink() : readJson();
    }

private:
    /// Accepts nothing but an address, as a page of a filter or public network may come instead.
    Task::State readLink()
    {
        const QString text = QString::fromUtf8(m_output).trimmed();
        const QUrl link(text, QUrl::StrictMode);
        // Strict parsing alone is not enough: a word like "ok" is a valid relative URL. It fails
        // here because its scheme is empty. Upper-case schemes pass, as `QUrl` returns them in
        // lower case.
        const bool isAddress = link.isValid() && (link.scheme() == "https" || link.scheme() == "http");
        return isAddress && !link.host().isEmpty() ? succeed(text) : failMalformed();
    }

    // Each service reports success under another key. The type test on that key also covers a
    // missing one, which reads as undefined, so unexpected JSON falls through to the
    // malformed-answer error at the end.
    Task::State readJson()
    {
        QJsonParseError error;
        const QJsonDocument answer = QJsonDocument::fromJson(m_output, &error);
        if (error.error != QJsonParseError::NoError) {
            const QString service = PasteTypes.at(m_upload.m_type).name;
            qDebug() << service + " server did not reply with JSON" << error.errorString();
            return fail(
                PasteUpload::tr("Failed to parse response from %1 server: expected JSON but got an invalid response. "
                                "Error: %2")
                    .arg(service, error.errorString()));
        }

        // The links built below start with the configured base, not with `m_url`, which can be a
        // separate API address or a redirect target.
        const QString base = withoutUserInfo(m_upload.m_baseAddress);
        if (m_upload.m_type == DocumentStore && answer["key"].isString())
            return succeed(base + '/' + answer["key"].toString());

        if (m_upload.m_type == PasteApi && answer["status"].isString()) {
            if (answer["status"].toString() == "success")
                return succeed(base + "/p/anonymous/" + answer["result"]["id"].toString());
            return fail(PasteUpload::tr("Error: %1 returned an error code: %2\nError message: %3")
                            .arg(address(), answer["error"].toString(), answer["message"].toString("none")));
        }

        if (m_upload.m_type == LogShare && answer["success"].isBool()) {
            if (answer["success"].toBool())
                return succeed(answer["url"].toString());
            return fail(PasteUpload::tr("Error: %1 returned an error: %2").arg(address(), answer["error"].toString()));
        }

        qDebug() << "Log upload failed:" << answer.toJson();
        return failMalformed();
    }

    // After a redirect this is the last target, so messages name the server that answered rather
    // than the configured one.
    QString address() const { return Net::loggableAddress(m_upload.url()); }

    Task::State succeed(const QString& link)
    {
        m_upload.m_link = link;
        return Task::State::Succeeded;
    }

    Task::State fail(const QString& reason)
    {
        m_failReason = reason;
        return Task::State::Failed;
    }

    Task::State failMalformed()
    {
        return fail(PasteUpload::tr("Error: %1 returned a malformed response body").arg(address()));
    }

    PasteUpload& m_upload;
};

PasteUpload::PasteUpload(const QString& text, const QString& baseAddress, PasteType type)
    : m_text(text), m_baseAddress(baseAddress), m_type(type)
{
    // Rejects an unknown type before anything is sent; the end of `getReply` relies on that.
    const PasteTypeInfo& service = PasteTypes.at(type);
    // Changes the member copy before a request can exist, so every attempt sends the anonymized
    // text.
    anonymizeLog(m_text);
    if (m_baseAddress.isEmpty())
        m_baseAddress = service.defaultBase;
    // With the default base, `PasteApi` posts to a separate API URL, used as it stands. Otherwise
    // the endpoint path is appended: a custom base with `PasteApi` gets "/api/v1/pastes", and
    // `FileUpload` gets nothing.
    const bool hasApiHost = type == PasteApi && m_baseAddress == service.defaultBase;
    m_url = QUrl(hasApiHost ? BuildConfig.pasteApiUploadURL : m_baseAddress + service.endpointPath);
    m_sink = std::make_unique<Sink>(*this);
    markBodyAsPublic();
}

// May run several times, as a rate-limited request can be sent again. The body is therefore built
// anew from `m_text`, which must stay unchanged.
QNetworkReply* PasteUpload::getReply(QNetworkRequest& request)
{
    switch (m_type) {
    case FileUpload: {
        QHttpPart file;
        file.setHeader(QNetworkRequest::ContentTypeHeader, "text/plain");
        file.setHeader(QNetworkRequest::ContentDispositionHeader, "form-data; name=\"file\"; filename=\"log.txt\"");
        file.setBody(m_text.toUtf8());
        auto* form = new QHttpMultiPart(QHttpMultiPart::FormDataType);
        form->append(file);
        QNetworkReply* reply = m_network->post(request, form);
        // With the reply as parent, the form is also deleted together with it.
        form->setParent(reply); // the reply reads from the form
        return reply;
    }
    case DocumentStore:
        return m_network->post(request, m_text.toUtf8());
    case PasteApi:
        request.setHeader(QNetworkRequest::ContentTypeHeader, "application/json");
        return m_network->post(request, makePasteJson(m_text));
    case LogShare:
        request.setHeader(QNetworkRequest::ContentTypeHeader, "application/x-www-form-urlencoded");
        // Encoding keeps the log in one field: "a&b" becomes "a%26b", while a bare "&" would end
        // the value and a bare "+" would be read as a space.
        return m_network->post(request, "content=" + QUrl::toPercentEncoding(m_text));
    }
    Q_UNREACHABLE();
}
