// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/NetRequest.h"

/// The base class of requests that change the skin or cape of an account. `token` is the account's access token.
class SkinRequest : public Net::NetRequest
{
    Q_OBJECT

protected:
    /// `path` is relative to the URL of the player's profile.
    void prepare(const QString& token, const QString& path);
};

/// Changes or removes the account's cape.
class CapeChange : public SkinRequest
{
    Q_OBJECT

public:
    /// An empty `capeId` removes the cape.
    static Ptr make(const QString& token, const QString& capeId);

protected:
    QNetworkReply* getReply(QNetworkRequest& request) override;

private:
    QString m_capeId;
};

/// Uploads the skin that the account then wears.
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

/// Resets the account to its default skin.
class SkinDelete : public SkinRequest
{
    Q_OBJECT

public:
    static Ptr make(const QString& token);

protected:
    QNetworkReply* getReply(QNetworkRequest& request) override;
};
