// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/skins/PlayerSkinDownload.h"

#include "accounts/Parsers.h"
#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "net/Download.h"

#include <QJsonDocument>

// Fetches a player's skin in three chained requests: the player name gives a user id, the id gives
// a profile, and the skin URL in that profile gives the picture, which is written to the given
// file. Each answer starts the next request through the reader function handed to `ask`, and
// `m_job` holds the request of the current step. The task succeeds only after the file step, and
// the first step that fails ends it.
PlayerSkinDownload::PlayerSkinDownload(const QString& player, const QString& file) : m_player(player), m_file(file)
{
    setObjectName("Download user skin");
}

void PlayerSkinDownload::executeTask()
{
    // Drops the result of an earlier run, so that `profile()` does not report it when this run
    // fails before a profile is parsed.
    m_profile = {};
    ask(BuildConfig.gameServicesBaseURL + "/minecraft/profile/lookup/name/" + QUrl::toPercentEncoding(m_player),
        "Couldn't get user UUID:", &PlayerSkinDownload::requestProfile);
}

void PlayerSkinDownload::ask(const QString& address, const char* whatFailed,
                             void (PlayerSkinDownload::*read)(const QByteArray&))
{
    const auto [request, answer] = Net::Download::makeByteArray(QUrl(address));
    // The lambda holds its own copy of `answer`, because it runs after this function has returned.
    download(request, whatFailed, [this, read, answer = answer] { (this->*read)(*answer); });
}

void PlayerSkinDownload::download(const Net::NetRequest::Ptr& request, const char* whatFailed,
                                  const std::function<void()>& next)
{
    m_job = makeShared<NetJob>(objectName(), AppServices::instance()->network(), 1);
    m_job->setAskRetry(false);
    m_job->addNetAction(request);
    connect(m_job.get(), &Task::succeeded, this, next);
    connect(m_job.get(), &Task::aborted, this, &PlayerSkinDownload::emitAborted);
    connect(m_job.get(), &Task::failed, this, [this, whatFailed](const QString& reason) {
        qCritical() << whatFailed << reason;
        emitFailed(tr("failed to download skin"));
    });
    propagateFromOther(m_job.get());
    // Started last, so that a job that ends quickly still finds all the connections above.
    m_job->start();
}

void PlayerSkinDownload::requestProfile(const QByteArray& answer)
{
    QJsonParseError error;
    const QJsonDocument document = QJsonDocument::fromJson(answer, &error);
    if (error.error != QJsonParseError::NoError) {
        qWarning() << "Error while parsing JSON response from Minecraft skin service at" << error.offset
                   << "reason:" << error.errorString();
        emitFailed(tr("failed to download skin"));
        return;
    }
    // Valid JSON without a text under "id" gives an empty string here, which ends the task below.
    const QString id = document["id"].toString();
    if (id.isEmpty())
        emitFailed(tr("user id is empty"));
    else
        ask(BuildConfig.sessionServerBaseURL + "/session/minecraft/profile/" + QUrl::toPercentEncoding(id),
            "Couldn't get user profile:", &PlayerSkinDownload::downloadSkin);
}

void PlayerSkinDownload::downloadSkin(const QByteArray& answer)
{
    if (Parsers::parseMinecraftProfileMojang(answer, m_profile))
        download(Net::Download::makeFile(QUrl(m_profile.skin.url), m_file),
                 "Couldn't download skin:", [this] { emitSucceeded(); });
    else
        emitFailed(tr("failed to parse get user profile response"));
}
