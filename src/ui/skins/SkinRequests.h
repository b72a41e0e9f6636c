// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/NetRequest.h"

// What an account wears, changed at the game services. Each takes the account's access token.

class SkinRequest : public Net::NetRequest
{
    Q_OBJECT

protected:
    /// The path is below that of the player's profile.
    void prepare(const QString& token, const QString& path);
};

/// Puts on a cape, or takes off the one that is worn.
class CapeChange : public SkinRequest
{
    Q_OBJECT

public:
    /// Without an id it takes off.
    static Ptr make(const QString& token, const QString& capeId);

protected:
    QNetworkReply* getReply(QNetworkRequest& request) override;

private:
    QString m_capeId;
};

/// Puts on the skin of a file.
class SkinUpload : public SkinRequest
{
    Q_OBJECT

public:
    /// The variant is "CLASSIC" or "SLIM".
    static Ptr make(const QString& token, const QString& path, const QString& variant);

protected:
    QNetworkReply* getReply(QNetworkRequest& request) override;

private:
    QString m_path;
    QString m_variant;
};

/// Puts on the default skin.
class SkinDelete : public SkinRequest
{
    Q_OBJECT

public:
    static Ptr make(const QString& token);

protected:
    QNetworkReply* getReply(QNetworkRequest& request) override;
};
