// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "net/NetRequest.h"
#include "net/ScreenShot.h"

/// Uploads a screenshot to the image host, and stores the link in the `ScreenShot`.
class ImgurUpload : public Net::NetRequest
{
    Q_OBJECT

public:
    static Ptr make(std::shared_ptr<ScreenShot> screenshot);

protected:
    QNetworkReply* getReply(QNetworkRequest& request) override;

private:
    QFileInfo m_file;
};

/// Groups uploaded screenshots in one hidden album.
class ImgurAlbumCreation : public Net::NetRequest
{
    Q_OBJECT

public:
    struct Result
    {
        QString deleteHash;
        QString id;
    };

    static Ptr make(std::shared_ptr<Result> result, const QList<std::shared_ptr<ScreenShot>>& screenshots);

protected:
    QNetworkReply* getReply(QNetworkRequest& request) override;

private:
    QList<std::shared_ptr<ScreenShot>> m_screenshots;
};
