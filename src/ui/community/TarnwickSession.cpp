// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickSession.h"

#include "core/AppServices.h"
#include "core/Json.h"
#include "core/SecretStore.h"
#include "core/UnsavedFiles.h"
#include "ui/community/TarnwickSite.h"

#include <QCryptographicHash>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QRegularExpression>
#include <QUrlQuery>

#include <algorithm>

using namespace std::chrono_literals;

namespace {

/// Whether the text is an access token or a device code.
bool isTarnwickToken(const QString& text)
{
    // Matches the whole text: exactly 64 digits, with letters in lower case. One more character,
    // even a line break at the end, makes it fail.
    static const QRegularExpression pattern(QRegularExpression::anchoredPattern("[a-f0-9]{64}"));
    return pattern.match(text).hasMatch();
}

// Ten digits with letters in upper case, so "0A1B2C3D4E" passes and "0a1b2c3d4e" does not.
bool isUserCode(const QString& text)
{
    static const QRegularExpression pattern(QRegularExpression::anchoredPattern("[A-F0-9]{10}"));
    return pattern.match(text).hasMatch();
}

// Accepts only the 8-4-4-4-12 form of a UUID. `photo` puts the id into a path, which a slash or
// question mark would change.
bool isPostId(const QString& text)
{
    static const QRegularExpression pattern(
        QRegularExpression::anchoredPattern("[a-fA-F0-9]{8}(-[a-fA-F0-9]{4}){3}-[a-fA-F0-9]{12}"));
    return pattern.match(text).hasMatch();
}

/// Checks the page before the browser opens it, as the service could send any address.
bool isVerificationPage(const QUrl& url, const QString& userCode)
{
    // The path has to match exactly, and the page has to carry the same code that the player is
    // shown.
    return TarnwickSite::isOurs(url) && url.userInfo().isEmpty() && !url.hasFragment() &&
           url.path(QUrl::FullyDecoded) == "/launcher/connect" &&
           QUrlQuery(url).queryItemValue("code", QUrl::FullyDecoded) == userCode;
}

// Gives an empty object when there is no readable JSON object. The callers then see missing
// fields, which fail their checks.
QJsonObject readReplyObject(QNetworkReply& reply)
{
    if (!reply.isOpen())
        return {}; // timed out, or aborted
    return QJsonDocument::fromJson(reply.readAll()).object();
}

SecretStore* tarnwickSecretStore()
{
    const AppServices* services = AppServices::instance();
    return services ? services->secrets() : nullptr;
}

/// Called when the key store could not save or remove the token on the disk. The store has the latest value in memory.
/// Retries until the launcher ends, even after the session was deleted.
void retrySavingTokenLater(const QString& key)
{
    // The callback holds only the key, not the session, and so can outlive it.
    UnsavedFiles::report(AppServices::instance(), {}, [key] {
        SecretStore& store = *tarnwickSecretStore();
        // Reads the value at the time of the retry. A token remembered from the first attempt
        // could overwrite a newer one.
        const SecretStore::Reading newest = store.read(key);
        if (newest.status == SecretStore::Status::Unavailable)
            return; // there is no unsaved value any more
        if (!(newest.status == SecretStore::Status::Found ? store.write(key, newest.value) : store.remove(key)))
            retrySavingTokenLater(key);
    });
}

} // namespace

TarnwickSession::TarnwickSession(QNetworkAccessManager* network, QObject* parent)
    : QObject(parent), m_network(network), m_pollTimer(this), m_linkTimer(this)
{
    m_pollTimer.setObjectName("pollTimer");
    // Each answer decides whether and when to poll again, so two polls never overlap through a
    // repeating timer.
    m_pollTimer.setSingleShot(true);
    connect(&m_pollTimer, &QTimer::timeout, this, &TarnwickSession::poll);

    m_linkTimer.setObjectName("linkTimer");
    m_linkTimer.setSingleShot(true);
    // A coarse timer may be off by 5%, which would be 30 seconds in ten minutes.
    m_linkTimer.setTimerType(Qt::PreciseTimer);
}

// A profile counts only as a whole. A missing version reads as 0 and a missing name or status as
// empty text, so each of them fails.
bool TarnwickSession::validProfile(const QJsonObject& profile)
{
    static const QStringList states{"none",     "pending", "granted",       "synchronizing",
                                    "rejected", "revoked", "guild_required"};
    return profile["version"].toInt() == 1 && !profile["user"].toObject()["display_name"].toString().isEmpty() &&
           states.contains(profile["access"].toObject()["status"].toString());
}

QNetworkReply* TarnwickSession::request(const QString& path, const QJsonObject& body, bool post)
{
    QNetworkRequest request(TarnwickSite::url("/api/launcher/v1/" + path));
    request.setRawHeader("Accept", "application/json");
    request.setHeader(QNetworkRequest::ContentTypeHeader, "application/json");
    // Redirects are not followed, so the token in the header goes to no other address. A redirect
    // arrives as a plain 3xx status, which the answer methods treat as a failure.
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::ManualRedirectPolicy);
    request.setAttribute(QNetworkRequest::CacheLoadControlAttribute, QNetworkRequest::AlwaysNetwork);
    request.setAttribute(QNetworkRequest::CacheSaveControlAttribute, false);
    request.setTransferTimeout(20000);
    // These two paths belong to signing in, before there is a new token to send.
    if (linked() && path != "device" && path != "token")
        request.setRawHeader("Authorization", "Bearer " + m_accessToken.toLatin1());
    // `body` is ignored for GET requests.
    if (!post)
        return TarnwickSite::get(m_network, request);
    QNetworkReply* reply = m_network->post(request, Json::toText(body));
    TarnwickSite::limitReplySize(reply);
    return reply;
}

// Ties the answer to the current `m_generation`. `start` and `clearCredentials` raise the number,
// after which a late reply is still deleted but no longer handled. The status is 0 when no HTTP
// response arrived.
void TarnwickSession::expect(QNetworkReply* reply, Answer answer)
{
    m_reply = reply;
    connect(reply, &QNetworkReply::finished, this, [this, reply, answer, generation = m_generation] {
        reply->deleteLater();
        if (generation == m_generation)
            (this->*answer)(reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt(),
                            readReplyObject(*reply));
    });
}

void TarnwickSession::finish(const QString& text)
{
    m_isBusy = false;
    m_status = text;
    emit changed();
}

void TarnwickSession::start()
{
    loadStoredToken(); // the player may have unlocked the key store
    if (m_isBusy || linked())
        return;
    ++m_generation;
    m_isBusy = true;
    m_status = text("Préparation de la connexion Discord…", "Preparing Discord sign-in…");
    emit changed();
    SecretStore* store = tarnwickSecretStore();
    // Without a key or a store, signing in still works, but `saveToken` then stores nothing.
    if (m_secretKey.isEmpty() || !store) {
        requestCode();
        return;
    }
    store->unlock(this, [this, generation = m_generation] {
        if (generation != m_generation)
            return; // the player has cancelled
        // `loadStoredToken` does nothing while busy, so the flag has to be cleared first. A token
        // found after unlocking makes a new sign-in needless.
        m_isBusy = false;
        loadStoredToken();
        if (!linked())
            requestCode();
    });
}

void TarnwickSession::requestCode()
{
    m_isBusy = true;
    // An earlier sign-in may have raised this through "slow_down".
    m_pollInterval = 5s;
    expect(request("device", {{"client_id", "tarnwick-launcher"}}, true), &TarnwickSession::startConfirmation);
}

void TarnwickSession::startConfirmation(int httpStatus, const QJsonObject& body)
{
    const QString deviceCode = body["device_code"].toString();
    const QString userCode = body["user_code"].toString();
    const QUrl page(body["verification_uri_complete"].toString());
    if (httpStatus != 200 || !isTarnwickToken(deviceCode) || !isUserCode(userCode) ||
        !isVerificationPage(page, userCode)) {
        finish(text("Connexion indisponible. Réessayez.", "Sign-in unavailable. Please retry."));
        return;
    }
    m_deviceCode = deviceCode;
    m_confirmationPage = page;
    // Sets the end of the sign-in, just over ten minutes from now. `poll` checks whether this
    // timer still runs.
    m_linkTimer.start(600001ms);
    m_pollTimer.start(m_pollInterval);
    m_status = text("Validez dans le navigateur · code %1", "Confirm in your browser · code %1").arg(userCode);
    emit changed();
    emit browserRequested(page);
}

// The device code is empty once the sign-in has ended or was cancelled. An expired sign-in is
// noticed at the next poll, so slightly after `m_linkTimer` has run out.
void TarnwickSession::poll()
{
    if (m_deviceCode.isEmpty())
        return;
    if (m_linkTimer.isActive()) {
        expect(request("token", {{"device_code", m_deviceCode}}, true), &TarnwickSession::readToken);
        return;
    }
    m_deviceCode.clear();
    finish(text("Connexion expirée. Réessayez.", "Sign-in expired. Please retry."));
}

void TarnwickSession::readToken(int httpStatus, const QJsonObject& body)
{
    const QString error = body["error"].toString();
    const QString token = body["access_token"].toString();
    // Checked before the status, as the OAuth device flow sends these answers with an error status
    // although the sign-in goes on.
    if (error == "authorization_pending" || error == "slow_down") {
        // Adds 5 seconds each time, up to 30: 5, 10, 15, 20, 25, 30, 30.
        if (error == "slow_down")
            m_pollInterval = std::min<std::chrono::milliseconds>(m_pollInterval, 25s) + 5s;
        m_pollTimer.start(m_pollInterval);
    } else if (httpStatus == 200 && isTarnwickToken(token)) {
        // Has to be set before `saveToken`, which would otherwise remove the stored token instead
        // of writing one. Likewise, `m_isBusy` has to be false before `refresh`, which returns
        // while busy.
        m_accessToken = token;
        m_deviceCode.clear();
        saveToken();
        m_isBusy = false;
        emit credentialsChanged();
        refresh();
    } else if (httpStatus == 0 || httpStatus == 429 || httpStatus >= 500) {
        // No response, too many requests or a server error may pass, so the device code is kept.
        // Waits at least 10 seconds: an interval of 5 becomes 10, one of 25 stays. `m_linkTimer`
        // still limits the attempts.
        m_pollTimer.start(std::max<std::chrono::milliseconds>(m_pollInterval, 10s));
    } else {
        m_deviceCode.clear();
        finish(error == "access_denied"
                   ? text("Connexion annulée dans le navigateur.", "Sign-in cancelled in the browser.")
                   : text("Connexion expirée ou interrompue. Réessayez.",
                          "Sign-in expired or interrupted. Please retry."));
    }
}

void TarnwickSession::refresh()
{
    if (m_isBusy || !linked())
        return;
    m_isBusy = true;
    m_status = text("Lecture de votre accès Tarnwick…", "Reading your Tarnwick access…");
    emit changed();
    expect(request("profile", {}, false), &TarnwickSession::readProfile);
}

void TarnwickSession::readProfile(int httpStatus, const QJsonObject& body)
{
    // The token is no longer accepted, so it is also removed from the key store. After other
    // failures the token stays and only the profile is dropped, so `refresh` can try again.
    if (httpStatus == 401 || httpStatus == 403) {
        clearCredentials();
        finish(text("Reconnectez Discord.", "Reconnect Discord."));
        return;
    }
    m_profile = httpStatus == 200 && validProfile(body) ? body : QJsonObject();
    finish(m_profile.isEmpty()
               ? text("Accès non vérifié. Actualisez pour réessayer.", "Access not verified. Refresh to retry.")
               : text("Discord connecté · dossier Tarnwick retrouvé", "Discord connected · Tarnwick profile found"));
}

void TarnwickSession::disconnectAccount()
{
    if (linked()) {
        // Has to be created before `clearCredentials`, as `request` takes the token from
        // `m_accessToken`. It does not go through `expect`, since nobody waits for the answer.
        QNetworkReply* revocation = request("revoke", {}, true);
        connect(revocation, &QNetworkReply::finished, revocation, &QObject::deleteLater);
    }
    // Remembered first, as a receiver of `credentialsChanged` could start another request. `abort`
    // emits `finished` at once, but the generation has changed by then, so the answer is ignored.
    // This also cancels a sign-in that is still running.
    const QPointer<QNetworkReply> late = m_reply;
    clearCredentials();
    if (late)
        late->abort();
    finish(text("Discord déconnecté du launcher.", "Discord disconnected from the launcher."));
}

void TarnwickSession::clearCredentials()
{
    ++m_generation;
    m_pollTimer.stop();
    m_deviceCode.clear();
    m_profile = {};
    if (linked()) { // a token that was not read yet stays in the key store
        m_accessToken.clear();
        // With an empty token, this removes the stored one.
        saveToken();
    }
    emit credentialsChanged();
}

void TarnwickSession::restore(const QString& dataFolder)
{
    const QByteArray digest = QCryptographicHash::hash(dataFolder.toUtf8(), QCryptographicHash::Sha256);
    // Each data folder has its own token. The key is made of 64 hex digits and the suffix,
    // whatever the path contains.
    m_secretKey = QString::fromLatin1(digest.toHex()) + "/web";
    m_isTokenUnread = true;
    // A store that is locked now can deliver the token once it is opened.
    if (SecretStore* store = tarnwickSecretStore())
        connect(store, &SecretStore::opened, this, &TarnwickSession::loadStoredToken);
    loadStoredToken();
    // With a token, `loadStoredToken` has already sent the signals.
    if (!linked())
        emit changed();
}

// Called by `restore`, by `start` and when the store opens, so it has to cope with repeated calls.
// It reads nothing once a token is in use or the store has given a definite answer.
void TarnwickSession::loadStoredToken()
{
    SecretStore* store = tarnwickSecretStore();
    if (!m_isTokenUnread || m_isBusy || linked() || !store)
        return;
    const SecretStore::Reading reading = store->read(m_secretKey);
    // Only an unavailable store leaves the token unread for a later call. A missing or malformed
    // token is not looked up again.
    m_isTokenUnread = reading.status == SecretStore::Status::Unavailable;
    if (!isTarnwickToken(reading.value))
        return;
    m_accessToken = reading.value;
    emit credentialsChanged();
    refresh();
}

void TarnwickSession::saveToken()
{
    SecretStore* store = tarnwickSecretStore();
    if (!store || m_secretKey.isEmpty())
        return;
    // Whether the session is linked decides between writing and removing, so `m_accessToken` has
    // to be up to date before the call.
    if (!(linked() ? store->write(m_secretKey, m_accessToken) : store->remove(m_secretKey)))
        retrySavingTokenLater(m_secretKey);
}

// Also works without an account: `request` adds the token only when there is one.
QNetworkReply* TarnwickSession::feed(const QString& kind, bool french)
{
    QString path = QString("feed?kind=%1&lang=%2").arg(kind, french ? "fr" : "en");
    if (kind == "article")
        path += "&sort=recent";
    return request(path, {}, false);
}

// Returns null without an account or for a malformed id, so callers have to check. They also have
// to delete the reply.
QNetworkReply* TarnwickSession::photo(const QString& postId)
{
    return linked() && isPostId(postId) ? request("posts/" + postId + "/photo", {}, false) : nullptr;
}

QNetworkReply* TarnwickSession::mapTicket()
{
    return linked() ? request("map/ticket", {}, true) : nullptr;
}

// Null without an account, in which case `TarnwickResidents::reload` leaves its list alone.
QNetworkReply* TarnwickSession::residents()
{
    return linked() ? request("residents", {}, false) : nullptr;
}
