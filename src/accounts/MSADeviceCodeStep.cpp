// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/MSADeviceCodeStep.h"

#include "accounts/AccountData.h"
#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "net/Download.h"

#include <QJsonDocument>

#include <limits>

namespace {

const QList<Net::RawHeader> formHeaders = {{"Content-Type", "application/x-www-form-urlencoded"},
                                           {"Accept", "application/json"}};

QByteArray toForm(std::initializer_list<std::pair<QByteArray, QString>> fields)
{
    QByteArrayList pairs;
    for (const auto& [name, value] : fields)
        pairs.append(name + '=' + QUrl::toPercentEncoding(value));
    return pairs.join('&');
}

QJsonObject readDeviceCodeReply(const QByteArray& data)
{
    QJsonParseError error;
    const auto document = QJsonDocument::fromJson(data, &error);
    if (error.error != QJsonParseError::NoError)
        qWarning().noquote() << "Failed to parse device authorization response due to err:" << error.errorString();
    else if (!document.isObject())
        qWarning() << "Device authorization response is not an object";
    return document.object();
}

/// Limits the time, as a timer has an int for its milliseconds and the service can send any value.
void startWait(QTimer& timer, std::chrono::milliseconds wait)
{
    timer.start(std::min(wait, std::chrono::milliseconds(std::numeric_limits<int>::max())));
}

/// Returns an empty text when the response has no error.
QString errorOf(const auto& answer)
{
    return answer.errorDescription.isEmpty() ? answer.error : answer.errorDescription;
}

} // namespace

DeviceAuthorizationResponse parseDeviceAuthorizationResponse(const QByteArray& data)
{
    const auto object = readDeviceCodeReply(data);
    return {
        .deviceCode = object["device_code"].toString(),
        .userCode = object["user_code"].toString(),
        .verificationUri = object["verification_uri"].toString(),
        .expiresIn = object["expires_in"].toInt(),
        .interval = object["interval"].toInt(),
        .error = object["error"].toString(),
        .errorDescription = object["error_description"].toString(),
    };
}

AuthenticationResponse parseAuthenticationResponse(const QByteArray& data)
{
    const auto object = readDeviceCodeReply(data);
    return {
        .accessToken = object["access_token"].toString(),
        .tokenType = object["token_type"].toString(),
        .refreshToken = object["refresh_token"].toString(),
        .expiresIn = object["expires_in"].toInt(),
        .error = object["error"].toString(),
        .errorDescription = object["error_description"].toString(),
        .extra = object.toVariantMap(),
    };
}

MSADeviceCodeStep::MSADeviceCodeStep(AccountData* data)
    : WebStep(data), m_clientId(AppServices::instance()->getMSAClientID())
{
    m_pollTimer.setObjectName("pollTimer");
    m_expiryTimer.setObjectName("expiryTimer");
    for (auto* timer : {&m_pollTimer, &m_expiryTimer}) {
        timer->setSingleShot(true);
        timer->setTimerType(Qt::VeryCoarseTimer);
    }
    connect(&m_pollTimer, &QTimer::timeout, this, &MSADeviceCodeStep::poll);
    connect(&m_expiryTimer, &QTimer::timeout, this, &MSADeviceCodeStep::abort);
}

QString MSADeviceCodeStep::describe() const
{
    return tr("Logging in with Microsoft account(device code).");
}

void MSADeviceCodeStep::perform()
{
    m_expiryTimer.stop(); // started for the previous code
    const auto form = toForm({{"client_id", m_clientId}, {"scope", "XboxLive.SignIn XboxLive.offline_access"}});
    send(Net::Upload::makeByteArray(QUrl(BuildConfig.msaDeviceCodeURL), form), formHeaders);
}

void MSADeviceCodeStep::onRequestDone(const QByteArray& reply)
{
    if (!m_request->wasSuccessful()) {
        qWarning() << "Device authorization failed:" << m_request->error() << m_request->failReason();
        finish(isUnreachable() ? AccountTaskState::ServerUnreachable : AccountTaskState::SessionExpired,
               tr("Device authorization failed: %1").arg(m_request->failReason()));
        return;
    }
    const auto answer = parseDeviceAuthorizationResponse(reply);
    if (const auto error = errorOf(answer); !error.isEmpty()) {
        qWarning() << "Device authorization failed:" << answer.error;
        fail(tr("Device authorization failed: %1").arg(error));
        return;
    }
    if (answer.deviceCode.isEmpty() || answer.userCode.isEmpty() || answer.verificationUri.isEmpty() ||
        answer.expiresIn <= 0) {
        qWarning() << "Device authorization failed: required fields missing";
        fail(tr("Device authorization failed: required fields missing"));
        return;
    }

    m_deviceCode = answer.deviceCode;
    if (answer.interval > 0)
        m_interval = std::chrono::seconds(answer.interval);
    startWait(m_expiryTimer, std::chrono::seconds(answer.expiresIn));
    // `pollLater()` would ask for new codes without a pause if the service only sent codes that expire soon.
    startWait(m_pollTimer, m_interval);
    emit authorizeWithBrowser(answer.verificationUri, answer.userCode, answer.expiresIn);
}

void MSADeviceCodeStep::pollLater()
{
    // The code must still be valid when the next response arrives. The timers round to whole seconds.
    if (m_expiryTimer.remainingTimeAsDuration() < m_interval + std::chrono::seconds(1))
        perform();
    else
        startWait(m_pollTimer, m_interval);
}

/// Sends the request without a `NetJob`, which would repeat it at its own interval.
void MSADeviceCodeStep::poll()
{
    const auto form = toForm({{"client_id", m_clientId},
                              {"grant_type", "urn:ietf:params:oauth:grant-type:device_code"},
                              {"device_code", m_deviceCode}});
    const auto [request, reply] = Net::Upload::makeByteArray(QUrl(BuildConfig.msaTokenURL), form);
    m_request = request;
    m_request->attachHeaderProxy(new Net::RawHeaderProxy(formHeaders));
    m_request->keepAnswerSecret();
    m_request->expectRefusal(); // the service refuses until the player has entered the code
    m_request->setNetwork(AppServices::instance()->network());
    connect(m_request.get(), &Task::finished, this, [this, reply = reply] { onPollDone(*reply); });
    m_request->start();
}

void MSADeviceCodeStep::onPollDone(const QByteArray& reply)
{
    // Qt reports a timeout as a cancelled transfer.
    if (const auto error = m_request->error();
        error == QNetworkReply::TimeoutError || error == QNetworkReply::OperationCanceledError) {
        m_interval *= 2;
        pollLater();
        return;
    }

    const auto answer = parseAuthenticationResponse(reply);
    if (answer.error == "slow_down") {
        m_interval += std::chrono::seconds(5);
        pollLater();
    } else if (answer.error == "authorization_pending") {
        pollLater();
    } else if (const auto error = errorOf(answer); !error.isEmpty()) {
        qWarning() << "Device Access failed:" << answer.error;
        fail(tr("Device Access failed: %1").arg(error));
    } else if (!m_request->wasSuccessful() || answer.accessToken.isEmpty()) {
        pollLater(); // perhaps the login page of a public network
    } else {
        storeTokens(answer);
        finish(AccountTaskState::Working, tr("Got MSA token"));
    }
}

void MSADeviceCodeStep::storeTokens(const AuthenticationResponse& answer)
{
    m_data->msaClientId = m_clientId;
    auto& token = m_data->msaToken;
    token.issuedAt = QDateTime::currentDateTimeUtc();
    token.expiresAt = token.issuedAt.addSecs(answer.expiresIn);
    token.extra = withoutTokens(answer.extra);
    token.refreshToken = answer.refreshToken;
    token.token = answer.accessToken;
    token.validity = Validity::Certain;
}

void MSADeviceCodeStep::abort()
{
    if (m_isFinished)
        return;
    WebStep::abort();
    if (m_request) {
        m_request->disconnect(this);
        m_request->abort();
    }
    fail(tr("Task aborted"));
}

void MSADeviceCodeStep::finish(AccountTaskState state, const QString& message)
{
    m_isFinished = true;
    m_pollTimer.stop();
    m_expiryTimer.stop();
    emit finished(state, message);
}
