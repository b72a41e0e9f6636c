// SPDX-License-Identifier: GPL-3.0-or-later
#include "net/ImgurUpload.h"

#include "core/BuildConfig.h"
#include "core/FileSystem.h"
#include "net/Download.h"
#include "net/Sinks.h"

#include <QHttpMultiPart>
#include <QJsonDocument>
#include <QJsonObject>
#include <QNetworkAccessManager>

namespace {

/// Parses the answer of the image host. On success, passes its data to `store`.
class ImgurSink : public Net::ByteArraySink
{
public:
    // The refusal is the failure message for an answer that is valid JSON but reports no success.
    ImgurSink(QString refusal, std::function<void(const QJsonObject&)> store)
        : m_refusal(std::move(refusal)), m_store(std::move(store))
    {
    }

    // Runs the store function only after both checks, so a failed answer leaves the caller's
    // object as it was.
    Task::State finalize(QNetworkReply&) override
    {
        QJsonParseError error;
        const QJsonDocument answer = QJsonDocument::fromJson(m_output, &error);
        if (error.error != QJsonParseError::NoError) {
            qDebug() << "imgur server did not reply with JSON" << error.errorString();
            m_failReason = "Invalid json reply";
            return Task::State::Failed;
        }
        // A missing key, or a value that is not a JSON boolean, also reads as false. An answer of
        // `{}` or `{"success":"true"}` is therefore a refusal.
        if (!answer["success"].toBool()) {
            qDebug() << "Screenshot upload not successful:" << answer.toJson();
            m_failReason = m_refusal;
            return Task::State::Failed;
        }
        m_store(answer["data"].toObject());
        return Task::State::Succeeded;
    }

private:
    const QString m_refusal;
    // The lambdas passed in here hold a shared pointer, which keeps their target alive as long as
    // the sink.
    const std::function<void(const QJsonObject&)> m_store;
};

Net::RawHeader imgurAuthorization()
{
    // Identifies the application, not a user account, so the player needs no login.
    return {"Authorization", "Client-ID " + BuildConfig.imgurClientID.toUtf8()};
}

// Adds the `form-data; ` prefix itself, so callers pass only the rest, such as `name="type"`. The
// image part leaves the body empty, because its content comes from a device set afterwards.
QHttpPart formPart(const QByteArray& disposition, const QByteArray& body = {})
{
    QHttpPart part;
    part.setHeader(QNetworkRequest::ContentDispositionHeader, "form-data; " + disposition);
    part.setBody(body);
    return part;
}

} // namespace

Net::NetRequest::Ptr ImgurUpload::make(std::shared_ptr<ScreenShot> screenshot)
{
    auto upload = makeShared<ImgurUpload>();
    upload->m_file = screenshot->file;
    upload->m_url = QUrl(BuildConfig.imgurBaseURL + "image");
    // The lambda shares ownership of the screenshot, so the link can still be stored if the caller
    // has dropped its own pointer.
    upload->m_sink =
        std::make_unique<ImgurSink>("Screenshot was not uploaded successfully", [screenshot](const QJsonObject& data) {
            screenshot->id = data["id"].toString();
            screenshot->link = data["link"].toString();
            screenshot->deleteHash = data["deletehash"].toString();
        });
    upload->attachHeaderProxy(new Net::RawHeaderProxy({imgurAuthorization(), {"Accept", "application/json"}}));
    return upload;
}

// Builds a new form on a newly opened file in each call. When the file cannot be opened, the
// failure is emitted first and the null result means that nothing was sent.
QNetworkReply* ImgurUpload::getReply(QNetworkRequest& request)
{
    // Until the form takes over, the unique pointer deletes the file object on the early return.
    auto file = std::make_unique<QFile>(m_file.absoluteFilePath());
    if (!file->open(QIODevice::ReadOnly)) {
        emitFailed(tr("Could not open file %1 for reading: %2").arg(file->fileName(), file->errorString()));
        return nullptr;
    }

    // Send only the file name, as the path may name the player. Quotes and line breaks would end the header.
    const QByteArray name = FS::RemoveInvalidFilenameChars(m_file.fileName()).toUtf8();
    QHttpPart image = formPart("name=\"image\"; filename=\"" + name + '"');
    image.setHeader(QNetworkRequest::ContentTypeHeader, "image/png");
    // The part does not own the device and reads it only during the transfer, so the file must
    // stay open until the upload ends.
    image.setBodyDevice(file.get());

    auto* form = new QHttpMultiPart(QHttpMultiPart::FormDataType);
    // Start of the ownership chain: the form owns the file, and the reply will own the form.
    // Deleting the reply then frees all three.
    file.release()->setParent(form);
    form->append(image);
    form->append(formPart("name=\"type\"", "file"));
    // `baseName` stops at the first dot, so `view.old.png` gets the title `view`.
    form->append(formPart("name=\"title\"", m_file.baseName().toUtf8()));
    QNetworkReply* reply = m_network->post(request, form);
    form->setParent(reply); // the reply reads from the form
    return reply;
}

Net::NetRequest::Ptr ImgurAlbumCreation::make(std::shared_ptr<Result> result,
                                              const QList<std::shared_ptr<ScreenShot>>& screenshots)
{
    auto creation = makeShared<ImgurAlbumCreation>();
    // Shares the screenshots instead of copying their hashes, which may still be empty at this
    // point.
    creation->m_screenshots = screenshots;
    creation->m_url = QUrl(BuildConfig.imgurBaseURL + "album");
    creation->m_sink = std::make_unique<ImgurSink>("Failed to create album", [result](const QJsonObject& data) {
        result->deleteHash = data["deletehash"].toString();
        result->id = data["id"].toString();
    });
    // The content type is set by hand because the body is posted as a plain byte array, which does
    // not tell its format.
    creation->attachHeaderProxy(new Net::RawHeaderProxy(
        {{"Content-Type", "application/x-www-form-urlencoded"}, imgurAuthorization(), {"Accept", "application/json"}}));
    return creation;
}

// Joins the delete hashes with commas: `a1` and `b2` become `deletehashes=a1,b2`, followed by the
// fixed title and privacy. Images without an account are added to an album by delete hash, not by
// ID.
QNetworkReply* ImgurAlbumCreation::getReply(QNetworkRequest& request)
{
    QStringList hashes; // only known after the uploads
    for (const auto& screenshot : m_screenshots)
        hashes.append(screenshot->deleteHash);
    return m_network->post(request, "deletehashes=" + hashes.join(',').toUtf8() +
                                        "&title=Minecraft%20Screenshots&privacy=hidden");
}
