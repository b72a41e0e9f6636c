// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/skins/SkinRequests.h"

#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "net/Download.h"
#include "net/Sinks.h"

#include <QHttpMultiPart>
#include <QJsonDocument>
#include <QJsonObject>
#include <QNetworkAccessManager>

namespace {

/// Ignores the answer, but fails when a redirect has turned the change into a GET, which changes nothing.
class ChangeSink : public Net::DummySink
{
public:
    // Builds the requests that change the worn skin and cape of an account. Each `make` stores
    // what is to be sent and then calls `prepare`, which sets the address, the token and the sink.
    // `getReply` later starts the transfer with the method that fits the change, and `ChangeSink`
    // judges the result by the method of the final reply, not by its content.
    Task::State write(QByteArray&) override { return Task::State::Running; } // `finalize` is only called then
    Task::State finalize(QNetworkReply& reply) override
    {
        // The requests here are sent as PUT, POST or DELETE, so a GET can only come from a
        // redirect.
        if (reply.operation() != QNetworkAccessManager::GetOperation)
            return Task::State::Succeeded;
        m_failReason = SkinRequest::tr("%1 has not confirmed the change.").arg(reply.url().host());
        return Task::State::Failed;
    }
};

} // namespace

// Has to run before the request starts. `path` begins with a slash and is appended as it is:
// "/skins" gives "/minecraft/profile/skins". The object's name uses the loggable form of the
// address, and the token goes only into the header.
void SkinRequest::prepare(const QString& token, const QString& path)
{
    m_logCategory = taskMCSkinsLogC;
    m_url = QUrl(BuildConfig.gameServicesBaseURL + "/minecraft/profile" + path);
    setObjectName("BYTES:" + Net::loggableAddress(m_url));
    m_sink = std::make_unique<ChangeSink>();
    attachHeaderProxy(new Net::RawHeaderProxy({{"Authorization", "Bearer " + token.toLocal8Bit()}}));
}

Net::NetRequest::Ptr CapeChange::make(const QString& token, const QString& capeId)
{
    auto change = makeShared<CapeChange>();
    change->m_capeId = capeId;
    change->prepare(token, "/capes/active");
    return change;
}

QNetworkReply* CapeChange::getReply(QNetworkRequest& request)
{
    // The address is the same for both changes, and only the method differs. An empty id sends a
    // DELETE without a body, while "abc" sends a PUT with {"capeId":"abc"}.
    if (m_capeId.isEmpty()) {
        setStatus(tr("Removing cape"));
        return m_network->deleteResource(request);
    }
    setStatus(tr("Equipping cape"));
    return m_network->put(request, QJsonDocument(QJsonObject{{"capeId", m_capeId}}).toJson(QJsonDocument::Compact));
}

Net::NetRequest::Ptr SkinUpload::make(const QString& token, const QString& path, const QString& variant)
{
    auto upload = makeShared<SkinUpload>();
    upload->m_path = path;
    upload->m_variant = variant;
    upload->prepare(token, "/skins");
    return upload;
}

// Reads the file only now, not in `make`, so it has to exist until the request starts.
QNetworkReply* SkinUpload::getReply(QNetworkRequest& request)
{
    QHttpPart skin;
    skin.setHeader(QNetworkRequest::ContentTypeHeader, "image/png");
    // The fixed name keeps the local file name out of the upload.
    skin.setHeader(QNetworkRequest::ContentDispositionHeader, "form-data; name=\"file\"; filename=\"skin.png\"");
    try {
        skin.setBody(FS::read(m_path));
    } catch (const FS::FileSystemException& error) {
        // The failure is reported before the return, and null means that no transfer was started.
        emitFailed(error.what());
        return nullptr;
    }
    QHttpPart variant;
    variant.setHeader(QNetworkRequest::ContentDispositionHeader, "form-data; name=\"variant\"");
    variant.setBody(m_variant.toUtf8());

    setStatus(tr("Uploading skin"));
    // Has no parent until `post` returns the reply, which then deletes it. It cannot live on the
    // stack, as the transfer goes on after this method.
    auto* form = new QHttpMultiPart(QHttpMultiPart::FormDataType);
    form->append(skin);
    form->append(variant);
    QNetworkReply* reply = m_network->post(request, form);
    form->setParent(reply); // the reply reads from the form as long as it lives
    return reply;
}

// Needs only the token, as the address stands for whichever skin is worn.
Net::NetRequest::Ptr SkinDelete::make(const QString& token)
{
    auto deletion = makeShared<SkinDelete>();
    deletion->prepare(token, "/skins/active");
    return deletion;
}

QNetworkReply* SkinDelete::getReply(QNetworkRequest& request)
{
    setStatus(tr("Deleting skin"));
    return m_network->deleteResource(request);
}
