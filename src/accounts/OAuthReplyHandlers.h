// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QOAuthHttpServerReplyHandler>

/// Receives the browser's redirect as a link with the launcher's own scheme, which the desktop passes on.
class CustomOAuthOobReplyHandler : public QOAuthOobReplyHandler
{
    Q_OBJECT

public:
    explicit CustomOAuthOobReplyHandler(QObject* parent);

    QString callback() const override;

protected:
    void networkReplyFinished(QNetworkReply* reply) override;
};

/// Receives the browser's redirect on a local port, for desktops that do not know the launcher's scheme.
class LoggingOAuthHttpServerReplyHandler : public QOAuthHttpServerReplyHandler
{
    Q_OBJECT

public:
    explicit LoggingOAuthHttpServerReplyHandler(QObject* parent);

protected:
    void networkReplyFinished(QNetworkReply* reply) override;
};
