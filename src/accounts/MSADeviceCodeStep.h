// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/WebStep.h"

#include <QTimer>
#include <QVariantMap>

#include <chrono>

/// The response to the request for a code. Missing values are empty.
struct DeviceAuthorizationResponse
{
    QString deviceCode;
    QString userCode;
    QString verificationUri;
    int expiresIn = 0; ///< in seconds
    int interval = 0;  ///< in seconds
    QString error;
    QString errorDescription;
};

/// The response to a poll. Missing values are empty.
struct AuthenticationResponse
{
    QString accessToken;
    QString tokenType;
    QString refreshToken;
    int expiresIn = 0; ///< in seconds
    QString error;
    QString errorDescription;
    QVariantMap extra; ///< the whole response
};

DeviceAuthorizationResponse parseDeviceAuthorizationResponse(const QByteArray& data);
AuthenticationResponse parseAuthenticationResponse(const QByteArray& data);

/// Signs in to Microsoft with a code that the player enters on any device (RFC 8628). Until then, the service is polled
/// at the interval that it requests.
class MSADeviceCodeStep : public WebStep
{
    Q_OBJECT

public:
    explicit MSADeviceCodeStep(AccountData* data);

    QString describe() const override;
    void perform() override;
    /// Finishes with "Task aborted", unless the step has finished before.
    void abort() override;

signals:
    /// The player has to enter `code` at `url` within `expiresIn` seconds. Emitted again when a code expires.
    void authorizeWithBrowser(const QString& url, const QString& code, int expiresIn);

protected:
    void onRequestDone(const QByteArray& reply) override;

private:
    void pollLater();
    void poll();
    void onPollDone(const QByteArray& reply);
    void storeTokens(const AuthenticationResponse& answer);
    void finish(AccountTaskState state, const QString& message);
    void fail(const QString& message) { finish(AccountTaskState::SessionExpired, message); }

    const QString m_clientId;
    QString m_deviceCode;
    std::chrono::seconds m_interval{5};
    QTimer m_pollTimer{this};
    QTimer m_expiryTimer{this};
    bool m_isFinished = false;
};
