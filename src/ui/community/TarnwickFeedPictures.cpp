// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickFeed.h"

#include "accounts/AccountList.h"
#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "ui/community/TarnwickPost.h"
#include "ui/community/TarnwickPostPhoto.h"
#include "ui/community/TarnwickSession.h"
#include "ui/community/TarnwickSite.h"

#include <QBuffer>
#include <QImageReader>
#include <QLabel>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QRegularExpression>

namespace {

// Loads the pictures of a feed, player faces and post photos, and shows them in its labels. Bytes
// from the network pass through `readPictureBytes` and then `decodeSmallPicture`; both report
// failure by an empty result, so callers test only for a null picture. A face comes from a local
// account if possible, then from `m_faces`, and last from the network, while photos come from the
// session. Both loaders remember `m_generation` when they send a request and drop the answer if it
// has changed since.
constexpr qint64 maxFaceSize = 256 * 1024;
constexpr qint64 maxPhotoSize = 48 * 1024;

/// Returns null when the data or the picture is too large, or has another format. Checks that before decoding.
QImage decodeSmallPicture(QByteArray data, qint64 maxDataSize, const QSize& largest, const QByteArrayList& formats)
{
    if (data.size() > maxDataSize)
        return {};
    QBuffer buffer(&data);
    QImageReader reader(&buffer);
    // The format is read from the data itself. Empty data, as after a failed request, has no
    // format and ends here.
    if (!formats.contains(reader.format().toLower()))
        return {};
    const QSize size = reader.size();
    // `boundedTo` takes the smaller value of each dimension, so the sizes are equal only if
    // neither side is too long: 600×300 within 512×512 becomes 512×300, which differs, and is
    // refused. An unknown size counts as empty.
    return !size.isEmpty() && size == size.boundedTo(largest) ? reader.read() : QImage();
}

/// Empty when the request failed.
QByteArray readPictureBytes(QNetworkReply* reply)
{
    // A redirect that is not followed also finishes without an error, so the status must be 200 as
    // well.
    const bool isPicture = reply->error() == QNetworkReply::NoError &&
                           reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt() == 200;
    return isPicture ? reply->readAll() : QByteArray();
}

} // namespace

bool TarnwickFeed::isPlayerName(const QString& name)
{
    // Anchored, so that the whole name must match: "ab" is too short, and "a/bcd" has a wrong
    // character. `playerFaceUrl` relies on this, as it puts the name into the path without
    // escaping it.
    static const QRegularExpression pattern(QRegularExpression::anchoredPattern("[A-Za-z0-9_]{3,16}"));
    return pattern.match(name).hasMatch();
}

QUrl TarnwickFeed::playerFaceUrl(const QString& name)
{
    const QString& service = BuildConfig.playerFacesBaseURL;
    // An empty URL tells `fetchPlayerFace` that there is nothing to request.
    return service.isEmpty() || !isPlayerName(name) ? QUrl() : QUrl(service + "/render/FACE/" + name + "/JAVA?size=64");
}

QPixmap TarnwickFeed::decodePlayerFace(const QByteArray& data)
{
    const QImage face = decodeSmallPicture(data, maxFaceSize, {512, 512}, {"png", "webp"});
    // Keeps the proportions, so a picture of 64×128 becomes 16×32, not 32×32.
    return face.isNull() ? QPixmap() : QPixmap::fromImage(face.scaled(32, 32, Qt::KeepAspectRatio));
}

QPixmap TarnwickFeed::accountFace(const QString& name)
{
    const AppServices* services = AppServices::instance();
    const AccountList* accounts = services ? services->accounts() : nullptr;
    // The condition also covers missing services: `accounts` is null then, and the loop does not
    // start.
    for (int row = 0; accounts && row < accounts->count(); ++row) {
        const MinecraftAccount::Ptr account = accounts->at(row);
        if (account->accountData()->profileName().compare(name, Qt::CaseInsensitive) == 0)
            return account->getFace(32, 32);
    }
    return {};
}

void TarnwickFeed::fetchPlayerFace(QNetworkAccessManager* network, const QString& name, const QObject* context,
                                   std::function<void(const QPixmap& face)> done)
{
    QNetworkRequest request(playerFaceUrl(name));
    // Here `done` runs before this method returns; otherwise it runs later, when the reply has
    // finished.
    if (!network || request.url().isEmpty()) {
        done({});
        return;
    }
    request.setTransferTimeout(10000);
    request.setRawHeader("Accept", "image/png,image/webp,image/*");
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::ManualRedirectPolicy);
    QNetworkReply* reply = TarnwickSite::get(network, request, maxFaceSize);
    // Bound to the reply, not to `context`, so that the reply is also freed if `context` is gone
    // by then. Deletion waits for the event loop, so the next handler can still read the reply.
    connect(reply, &QNetworkReply::finished, reply, &QObject::deleteLater);
    // If `context` is destroyed first, `done` is never called. This lets callers capture a label
    // that may disappear.
    connect(reply, &QNetworkReply::finished, context,
            [reply, done = std::move(done)] { done(decodePlayerFace(readPictureBytes(reply))); });
}

void TarnwickFeed::showOwnAccountFaces()
{
    for (TarnwickPost* post : std::as_const(m_posts)) {
        const QPixmap face = accountFace(post->author());
        // A post by someone without an account here keeps the picture it has.
        if (post->face() && !face.isNull())
            post->face()->setPixmap(face);
    }
}

void TarnwickFeed::loadFace(const QString& name, QLabel* label)
{
    const QPixmap own = accountFace(name);
    if (const QPixmap face = own.isNull() ? m_faces.value(name) : own; !face.isNull()) {
        label->setPixmap(face);
        return;
    }
    const AppServices* services = AppServices::instance();
    // May still be null when there are neither a manager nor services; `fetchPlayerFace` then
    // answers with a null face.
    QNetworkAccessManager* network = m_manager || !services ? m_manager.data() : services->network();
    // A null face is not stored, so the next call with this name sends a new request.
    fetchPlayerFace(network, name, label, [this, name, label, generation = m_generation](const QPixmap& face) {
        if (face.isNull() || generation != m_generation)
            return;
        // Keeps the cache at 64 faces or fewer by emptying it completely: after the 65th name, it
        // holds just that one.
        if (m_faces.size() >= 64)
            m_faces.clear();
        m_faces.insert(name, face);
        label->setPixmap(face);
    });
}

void TarnwickFeed::loadPhoto(const QString& id, TarnwickPostPhoto* photo)
{
    // The property `requested` prevents a second request while one is running or after the photo
    // has arrived. Without a reply it stays unset, so a later call can try again.
    QNetworkReply* reply = m_session && !photo->property("requested").toBool() ? m_session->photo(id) : nullptr;
    if (!reply)
        return;
    photo->setProperty("requested", true);
    photo->setText(text("Chargement de l’image…", "Loading image…"));
    connect(reply, &QNetworkReply::finished, reply, &QObject::deleteLater);
    connect(reply, &QNetworkReply::finished, photo, [this, reply, photo, generation = m_generation] {
        if (generation != m_generation)
            return;
        const QImage picture = decodeSmallPicture(readPictureBytes(reply), maxPhotoSize, {960, 540}, {"jpeg"});
        if (!picture.isNull()) {
            photo->setPhoto(QPixmap::fromImage(picture));
            return;
        }
        photo->setText(text("Image indisponible. Rouvrez la publication pour réessayer.",
                            "Image unavailable. Reopen the post to retry."));
        // Reset only after a failure, so that reopening the post can load the photo again.
        photo->setProperty("requested", false);
    });
}
