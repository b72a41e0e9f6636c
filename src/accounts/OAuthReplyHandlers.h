// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QOAuthHttpServerReplyHandler>

/// Gets the browser's answer through the desktop, which brings it as a link of the launcher's own scheme.
class CustomOAuthOobReplyHandler : public QOAuthOobReplyHandler
{
    Q_OBJECT

public:
    explicit CustomOAuthOobReplyHandler(QObject* parent);

    QString callback() const override;

protected:
    void networkReplyFinished(QNetworkReply* reply) override;
};

/// Gets the browser's answer on a port of this machine, for when no desktop knows the launcher's scheme.
class LoggingOAuthHttpServerReplyHandler : public QOAuthHttpServerReplyHandler
{
    Q_OBJECT

public:
    explicit LoggingOAuthHttpServerReplyHandler(QObject* parent);

protected:
    void networkReplyFinished(QNetworkReply* reply) override;
};
