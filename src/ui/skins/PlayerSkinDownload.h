// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/AccountData.h"
#include "net/NetJob.h"

#include <QCoreApplication>

/// Downloads the skin of any player into a file.
class PlayerSkinDownload : public Task
{
    // Makes `tr()` look up this task's messages in the translation context of `SkinManageDialog`.
    // Another name here would lose their translations.
    Q_DECLARE_TR_FUNCTIONS(SkinManageDialog)

public:
    PlayerSkinDownload(const QString& player, const QString& file);

    // Has content only after the profile answer was parsed. The reference is valid as long as this
    // task lives.
    const MinecraftProfile& profile() const { return m_profile; }

    bool canAbort() const override { return true; }
    // Returns false before the first request exists.
    bool abort() override { return m_job && m_job->abort(); }

protected:
    void executeTask() override;

private:
    void ask(const QString& address, const char* whatFailed, void (PlayerSkinDownload::*read)(const QByteArray&));
    void download(const Net::NetRequest::Ptr& request, const char* whatFailed, const std::function<void()>& next);
    void requestProfile(const QByteArray& answer);
    void downloadSkin(const QByteArray& answer);

    const QString m_player;
    const QString m_file;
    MinecraftProfile m_profile;
    NetJob::Ptr m_job; ///< the current request
};
