// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/AuthStep.h"

#include <QCoreApplication>
#include <QNetworkReply>
#include <QOAuth2AuthorizationCodeFlow>
#include <QPointer>

/// Signs in to Microsoft in the browser, or silently with the stored refresh token. The browser does not report when
/// the player gives up, so the step can run until it is aborted.
class MSAStep : public AuthStep
{
    Q_OBJECT

public:
    /// `program` is the path of the launcher. It decides whether the browser returns to a link or to a local port.
    MSAStep(AccountData* data, bool silent, const QString& program = QCoreApplication::applicationFilePath());
    ~MSAStep() override;

    QString describe() const override;
    void perform() override;
    void abort() override;

signals:
    void authorizeWithBrowser(const QUrl& url);

private:
    void adjustParameters(QAbstractOAuth::Stage stage, QMultiMap<QString, QVariant>& parameters) const;
    void addPkceParameters(QAbstractOAuth::Stage stage, QMultiMap<QString, QVariant>& parameters) const;
    void onRedirect(const QVariantMap& answer);
    void watchRequest();
    void onGranted();
    void onRequestFailed();
    void finishRefused(const QString& error, const QString& description);
    void finish(AccountTaskState state, const QString& message);

    const bool m_silent;
    QOAuth2AuthorizationCodeFlow m_flow;
    QByteArray m_codeVerifier;
    QString m_code; ///< from the last redirect
    QAbstractOAuthReplyHandler* m_replyHandler;
    QPointer<QNetworkReply> m_request; ///< the running request for tokens
};
