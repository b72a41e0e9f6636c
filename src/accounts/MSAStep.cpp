// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/MSAStep.h"

#include "accounts/AccountData.h"
#include "accounts/OAuthReplyHandlers.h"
#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/DesktopServices.h"
#include "core/SettingsObject.h"
#include "core/StringUtils.h"
#include "net/NetRequest.h"

#include <QCryptographicHash>
#include <QJsonDocument>
#include <QJsonObject>
#include <QRandomGenerator>
#include <QTimer>
#include <QUuid>

namespace {

/// Qt leaves some characters of a link's query encoded, and spaces as "+".
QString decodedQueryItem(QString value)
{
    return QUrl::fromPercentEncoding(value.replace('+', ' ').toUtf8());
}

/// Encodes bytes for a URL, in the form that the service expects.
QByteArray toText(const QByteArray& bytes)
{
    return bytes.toBase64(QByteArray::Base64UrlEncoding | QByteArray::OmitTrailingEquals);
}

QByteArray makeCodeVerifier()
{
    QByteArray random(32, Qt::Uninitialized);
    for (char& byte : random)
        byte = char(QRandomGenerator::system()->generate());
    return toText(random);
}

/// Whether the answer is a page. Some networks answer each request with a page of their own.
bool isPage(const QNetworkReply& request)
{
    return request.error() == QNetworkReply::NoError &&
           request.header(QNetworkRequest::ContentTypeHeader).toString().startsWith("text/html");
}

/// Tells the player why there is no answer from the service.
QString whyUnanswered(const QNetworkReply& request)
{
    const QString host = request.url().host();
    const QUrl target = request.attribute(QNetworkRequest::RedirectionTargetAttribute).toUrl();
    if (!target.isEmpty())
        return MSAStep::tr("%1 leads on to %2.").arg(host, request.url().resolved(target).host());
    if (isPage(request))
        return MSAStep::tr("%1 answers with a web page. This network may need a log-in.").arg(host);
    if (request.error() == QNetworkReply::OperationCanceledError) // by the time limit
        return MSAStep::tr("%1 did not answer in time.").arg(host);
    return request.errorString();
}

} // namespace

MSAStep::MSAStep(AccountData* data, bool silent, const QString& program) : AuthStep(data), m_silent(silent)
{
    if (DesktopServices::isInAppImage(program))
        m_replyHandler = new LoggingOAuthHttpServerReplyHandler(this);
    else
        m_replyHandler = new CustomOAuthOobReplyHandler(this);

    // Connected before Qt's own slot, which sends the token request.
    connect(m_replyHandler, &QAbstractOAuthReplyHandler::callbackReceived, this,
            [this](const QVariantMap& answer) { m_code = decodedQueryItem(answer.value("code").toString()); });
    m_flow.setReplyHandler(m_replyHandler);
    m_flow.setAuthorizationUrl(QUrl(BuildConfig.msaAuthorizeURL));
    m_flow.setAccessTokenUrl(QUrl(BuildConfig.msaTokenURL));
    m_flow.setScope("XboxLive.SignIn XboxLive.offline_access");
    m_flow.setClientIdentifier(AppServices::instance()->getMSAClientID());
    m_flow.setNetworkAccessManager(AppServices::instance()->network());
    m_flow.setModifyParametersFunction(
        [this](QAbstractOAuth::Stage stage, auto* parameters) { adjustParameters(stage, *parameters); });

    connect(&m_flow, &QAbstractOAuth::granted, this, &MSAStep::onGranted);
    connect(&m_flow, &QAbstractOAuth::authorizeWithBrowser, this, [this](const QUrl& url) {
        // Connected after Qt's own slot, so that Qt has sent the token request when `onRedirect` looks for it.
        connect(m_replyHandler, &QAbstractOAuthReplyHandler::callbackReceived, this, &MSAStep::onRedirect);
        emit authorizeWithBrowser(url);
    });
}

MSAStep::~MSAStep()
{
    MSAStep::abort();
    m_replyHandler->setParent(nullptr);
    m_replyHandler->deleteLater(); // the browser may still be loading its page
}

QString MSAStep::describe() const
{
    return tr("Logging in with Microsoft account.");
}

void MSAStep::perform()
{
    if (!m_silent) {
        m_data->reset();
        m_data->msaClientId = m_flow.clientIdentifier();
        m_codeVerifier = makeCodeVerifier();
        m_flow.setState(QUuid::createUuid().toString(QUuid::Id128)); // Qt's own value can be guessed
        m_flow.grant();
        return;
    }

    if (m_data->msaClientId != m_flow.clientIdentifier()) {
        finish(AccountTaskState::ClientIdChanged,
               tr("Microsoft user authentication failed - client identification has changed."));
        return;
    }
    if (m_data->msaToken.refreshToken.isEmpty()) {
        finish(AccountTaskState::ClientIdChanged, tr("Microsoft user authentication failed - refresh token is empty."));
        return;
    }
    m_flow.setRefreshToken(m_data->msaToken.refreshToken);
    m_flow.refreshAccessToken();
    watchRequest();
}

void MSAStep::abort()
{
    m_flow.disconnect(this);
    m_replyHandler->disconnect();
    if (!m_request)
        return;
    m_request->disconnect(); // Qt would pass the reply to the handler, even after the handler was deleted
    m_request->abort();
    m_request->deleteLater(); // Qt does not always delete the reply
}

/// Qt sends some values unchanged and expects others to be encoded.
void MSAStep::adjustParameters(QAbstractOAuth::Stage stage, QMultiMap<QString, QVariant>& parameters) const
{
    if (!m_silent)
        parameters.replace("prompt", "select_account");
    if (stage == QAbstractOAuth::Stage::RefreshingAccessToken) {
        parameters.replace("refresh_token", QUrl::toPercentEncoding(m_flow.refreshToken()));
        parameters.remove("client_secret"); // the launcher has no client secret
    } else if (stage == QAbstractOAuth::Stage::RequestingAccessToken) {
        parameters.replace("code", QUrl::toPercentEncoding(m_code)); // Qt's value is encoded in some versions only
    }
    if constexpr (QT_VERSION < QT_VERSION_CHECK(6, 8, 0)) // newer versions of Qt add the verifier themselves
        addPkceParameters(stage, parameters);
}

/// Adds a verifier that only this step knows (PKCE). The desktop passes the code on a command line, which all users of
/// the machine can read; without the verifier, it is useless.
void MSAStep::addPkceParameters(QAbstractOAuth::Stage stage, QMultiMap<QString, QVariant>& parameters) const
{
    if (stage == QAbstractOAuth::Stage::RequestingAuthorization) {
        parameters.replace("code_challenge",
                           toText(QCryptographicHash::hash(m_codeVerifier, QCryptographicHash::Sha256)));
        parameters.replace("code_challenge_method", "S256");
    } else if (stage == QAbstractOAuth::Stage::RequestingAccessToken) {
        parameters.replace("code_verifier", m_codeVerifier);
    }
}

void MSAStep::onRedirect(const QVariantMap& answer)
{
    // Any web page can open such a link, and the player may reload the last page.
    if (answer.value("state") != m_flow.state() || m_request)
        return;
    if (m_flow.status() == QAbstractOAuth::Status::TemporaryCredentialsReceived) {
        watchRequest();
    } else if (const auto error = answer.value("error").toString(); !error.isEmpty()) {
        finishRefused(error, decodedQueryItem(answer.value("error_description").toString()));
    }
}

/// Finds the request that Qt has just sent, the newest child of the network manager. Qt neither sets a timeout, nor
/// aborts the request, nor reports its errors.
void MSAStep::watchRequest()
{
    auto* const network = AppServices::instance()->network();
    m_request = network->findChildren<QNetworkReply*>(QString(), Qt::FindDirectChildrenOnly).constLast();
    connect(m_request, &QNetworkReply::finished, this, &MSAStep::onRequestFailed);
    const std::chrono::seconds limit(AppServices::instance()->settings()->get("RequestTimeout").toInt());
    if (limit.count() > 0)
        QTimer::singleShot(limit, m_request, &QNetworkReply::abort);
}

void MSAStep::onGranted()
{
    m_data->msaClientId = m_flow.clientIdentifier();
    auto& token = m_data->msaToken;
    token.issuedAt = QDateTime::currentDateTimeUtc();
    token.expiresAt = m_flow.expirationAt();
    token.extra = withoutTokens(m_flow.extraTokens());
    token.refreshToken = m_flow.refreshToken();
    token.token = m_flow.token();
    token.validity = Validity::Certain;
    finish(AccountTaskState::Working, tr("Got MSA token"));
}

/// Called after Qt has read the reply. If there was a token, the step has already finished.
void MSAStep::onRequestFailed()
{
    // Usually leads to the login page of a public network. Not followed, as the request contains tokens.
    const bool isRedirected = m_request->attribute(QNetworkRequest::RedirectionTargetAttribute).isValid();
    const bool isFromNetwork = isRedirected || isPage(*m_request);
    const auto error = isFromNetwork ? QNetworkReply::UnknownNetworkError : m_request->error();
    const bool isRefused = Net::isApplicationError(error) && !Net::isServerError(error);
    if (isRefused) {
        const auto answer = QJsonDocument::fromJson(m_request->readAll()).object();
        if (const auto code = answer["error"].toString(); !code.isEmpty()) {
            finishRefused(code, answer["error_description"].toString());
            return;
        }
    }

    const bool isUnreachable = error != QNetworkReply::NoError && !isRefused;
    QString message = m_silent ? tr("Failed to refresh token.") : tr("Microsoft user authentication failed.");
    if (isUnreachable)
        message = StringUtils::withReason(message, whyUnanswered(*m_request));
    qWarning() << message;
    if (!m_silent && !isFromNetwork) {
        finish(AccountTaskState::SessionExpired, message);
    } else if (isUnreachable) {
        m_data->lastNetworkError = error;
        finish(AccountTaskState::ServerUnreachable, message);
    } else {
        finish(AccountTaskState::SoftFailure, message);
    }
}

void MSAStep::finishRefused(const QString& error, const QString& description)
{
    qWarning() << "Failed to login because" << error << description;
    finish(AccountTaskState::SessionExpired, description.isEmpty() ? error : description);
}

void MSAStep::finish(AccountTaskState state, const QString& message)
{
    abort(); // ignores replies that arrive later
    emit finished(state, message);
}
