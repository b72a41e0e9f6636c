// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Json.h"
#include "kit/HttpServer.h"
#include "kit/MemorySecretStore.h"
#include "kit/TestServices.h"

#include <QCryptographicHash>
#include <QUrlQuery>

/// All services of a Microsoft sign-in, which let the player "Steve" in at once. A test scripts other answers over
/// them.
class SignInServer : public HttpServer
{
public:
    // At Microsoft.
    inline static const QByteArray pagePath = "/consumers/oauth2/v2.0/authorize";
    inline static const QByteArray codePath = "/consumers/oauth2/v2.0/devicecode";
    inline static const QByteArray tokenPath = "/consumers/oauth2/v2.0/token";

    /// What the launcher under test asks of other machines goes here.
    explicit SignInServer(TestServices& services) : SignInServer() { services.m_network.m_internet = this; }
    SignInServer()
    {
        offerCode("https://www.microsoft.com/link");
        answerBelow(pagePath, [this](const HttpRequest& request) {
            return Answer::redirect(signInAt(QUrl::fromEncoded(request.target)).toEncoded());
        });
        answerBelow(tokenPath, [this](const HttpRequest& request) { return giveTokens(QUrlQuery(request.body)); });
        QJsonObject xboxReply{{"IssueInstant", "2020-01-01T00:00:00.0000000Z"},
                              {"NotAfter", "2100-01-01T00:00:00.0000000Z"},
                              {"Token", "user-secret"},
                              {"DisplayClaims", QJsonObject{{"xui", QJsonArray{QJsonObject{{"uhs", "hash"}}}}}}};
        say("/user/authenticate", xboxReply);
        xboxReply["Token"] = "xsts-secret";
        say("/xsts/authorize", xboxReply);
        say("/launcher/login", {{"username", "someone"}, {"access_token", "game-secret"}, {"expires_in", 86400}});
        say("/entitlements/license", {{"items", QJsonArray{QJsonObject{{"name", "product_minecraft"}},
                                                           QJsonObject{{"name", "game_minecraft"}}}}});
        say("/minecraft/profile", {{"id", "0123456789abcdef0123456789abcdef"},
                                   {"name", "Steve"},
                                   {"skins", QJsonArray{QJsonObject{{"id", "skin"},
                                                                    {"state", "ACTIVE"},
                                                                    {"url", "http://textures.minecraft.net/texture/1"},
                                                                    {"variant", "CLASSIC"}}}},
                                   {"capes", QJsonArray()}});
        on("/texture/1", Answer("no real picture"));
    }

    void say(const QByteArray& path, const QJsonObject& reply, int status = 200) { on(path, json(reply, status)); }

    /// The player does so on that page. Returns where the page leads the browser.
    QUrl signInAt(const QUrl& page)
    {
        const QUrlQuery query(page);
        m_challenges = query.allQueryItemValues("code_challenge");
        QUrl back(query.queryItemValue("redirect_uri", QUrl::FullyDecoded));
        back.setQuery("code=code-secret&state=" + query.queryItemValue("state"));
        return back;
    }

    /// The player is to enter "ABCD1234" at the page. Every `interval` seconds the launcher may ask whether that is
    /// done.
    void offerCode(const QString& page, int interval = 1)
    {
        say(codePath, {{"device_code", "device-secret"},
                       {"user_code", "ABCD1234"},
                       {"verification_uri", page},
                       {"expires_in", 900},
                       {"interval", interval}});
    }

private:
    /// The code of the page is for those only who had asked for the page.
    Answer giveTokens(const QUrlQuery& form) const
    {
        QStringList challenges;
        for (const QString& verifier : form.allQueryItemValues("code_verifier"))
            challenges += QCryptographicHash::hash(verifier.toLatin1(), QCryptographicHash::Sha256)
                              .toBase64(QByteArray::Base64UrlEncoding | QByteArray::OmitTrailingEquals);
        const bool isFromPage = form.queryItemValue("grant_type") == "authorization_code";
        if (isFromPage && (challenges.size() != 1 || challenges != m_challenges))
            return json({{"error", "invalid_grant"}}, 400);
        return json({{"token_type", "Bearer"},
                     {"scope", "XboxLive.signin"},
                     {"expires_in", 3600},
                     {"access_token", "msa-secret"},
                     {"refresh_token", "refresh-secret"}});
    }

    static Answer json(const QJsonObject& reply, int status = 200)
    {
        return Answer(status, Json::toText(reply)).with("Content-Type", "application/json");
    }

    QStringList m_challenges; ///< with the last page
};

/// The running application with a key store and these services.
class SignInServices : public TestServices
{
public:
    SignInServices() { m_secrets = &m_store; }

    MemorySecretStore m_store;
    SignInServer m_server{*this};
};
