// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/OAuthReplyHandlers.h"

#include "accounts/Parsers.h"
#include "core/AppServices.h"
#include "core/BuildConfig.h"

#include <QHostAddress>
#include <QJsonDocument>
#include <QNetworkReply>

namespace {

/// Whether Qt may read the reply. If that is no JSON object, Qt would log it with its tokens.
bool canPassReplyToQt(QNetworkReply* reply)
{
    const auto body = reply->isOpen() ? reply->peek(reply->bytesAvailable()) : QByteArray();
    if (reply->error() != QNetworkReply::NoError) {
        qWarning().noquote() << "OAuth2 request failed:" << Parsers::masked(body);
        return true;
    }
    Parsers::logReply(body);
    return QJsonDocument::fromJson(body).isObject();
}

/// The page that the browser shows after the redirect.
QString loginSuccessHtml()
{
    const auto text = LoggingOAuthHttpServerReplyHandler::tr("Login Successful, redirecting...");
    const QString next = QUrl(BuildConfig.loginCallbackURL).toEncoded();
    if (next.isEmpty()) // an empty address would reload this page forever
        return text;
    return QString("<noscript><meta http-equiv=\"refresh\" content=\"0; url=%1\"></noscript>%2"
                   "<script>window.location.replace(\"%1\");</script>")
        .arg(next, text);
}

} // namespace

CustomOAuthOobReplyHandler::CustomOAuthOobReplyHandler(QObject* parent) : QOAuthOobReplyHandler(parent)
{
    connect(AppServices::instance(), &AppServices::oauthReplyRecieved, this,
            &QAbstractOAuthReplyHandler::callbackReceived);
}

QString CustomOAuthOobReplyHandler::callback() const
{
    return BuildConfig.binaryName + "://oauth/microsoft";
}

void CustomOAuthOobReplyHandler::networkReplyFinished(QNetworkReply* reply)
{
    if (canPassReplyToQt(reply))
        QOAuthOobReplyHandler::networkReplyFinished(reply);
}

LoggingOAuthHttpServerReplyHandler::LoggingOAuthHttpServerReplyHandler(QObject* parent)
    : QOAuthHttpServerReplyHandler(QHostAddress::LocalHost, 0, parent)
{
    connect(this, &QAbstractOAuthReplyHandler::callbackReceived, this, [this](const QVariantMap& answer) {
        setCallbackText(answer.contains("code") ? loginSuccessHtml() : tr("The sign-in has failed."));
    });
}

void LoggingOAuthHttpServerReplyHandler::networkReplyFinished(QNetworkReply* reply)
{
    if (canPassReplyToQt(reply))
        QOAuthHttpServerReplyHandler::networkReplyFinished(reply);
}
