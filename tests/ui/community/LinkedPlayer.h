// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/AccountList.h"
#include "core/Json.h"
#include "core/SecretStore.h"
#include "kit/CommunitySite.h"
#include "kit/HttpServer.h"
#include "kit/TestServices.h"
#include "ui/community/TarnwickSession.h"

/// A player with access who has linked Discord earlier, and the site that the community's widgets use.
class LinkedPlayer
{
public:
    LinkedPlayer()
    {
        m_services.m_network.m_internet = &m_site;
        m_services.m_secrets = &m_token;
        m_services.m_accounts = &m_accounts;
        m_site.on(path("profile"), Answer(Json::toText(CommunitySite::profile())));
    }

    /// The path of a request to the site's API.
    static QByteArray path(const QByteArray& name) { return CommunitySite::service + name; }

    /// Signs in with the token of a new data folder, as the session may have removed that of the last one.
    void signIn() { m_session.restore(QString::number(m_signIns++)); }
    /// Gives the launcher's account "Steve" this skin.
    void wear(const QByteArray& skin)
    {
        if (m_accounts.count() == 0) {
            m_accounts.addAccount(MinecraftAccount::createBlankMSA());
            m_accounts.at(0)->accountData()->profile.name = "Steve";
        }
        m_accounts.at(0)->accountData()->profile.skin.data = skin;
        emit m_accounts.at(0)->changed();
    }

    HttpServer m_site;
    TestServices m_services;
    AccountList m_accounts;
    TarnwickSession m_session{&m_services.m_network};

private:
    class Token : public SecretStore
    {
        Reading load(const QString&) override { return {Status::Found, QString(CommunitySite::token)}; }
        bool store(const QString&, const QString&) override { return true; }
        bool erase(const QString&) override { return true; }
    };

    Token m_token;
    int m_signIns = 0;
};
