// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Json.h"
#include "kit/HttpServer.h"
#include "kit/MemorySecretStore.h"
#include "kit/TestServices.h"

#include <QCryptographicHash>
#include <QUrlQuery>

/// Plays all services of a Microsoft sign-in, which accept the player "Steve" at once. Tests script other answers over
/// these.
class SignInServer : public HttpServer
{
public:
    // Paths of Microsoft's sign-in.
    inline static const QByteArray pagePath = "/consumers/oauth2/v2.0/authorize";
    inline static const QByteArray codePath = "/consumers/oauth2/v2.0/devicecode";
    inline static const QByteArray tokenPath = "/consumers/oauth2/v2.0/token";

    /// Receives all requests that the launcher under test makes to other machines.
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

    /// Signs the player in at this page. Returns the address to which the page redirects the browser.
    QUrl signInAt(const QUrl& page)
    {
        const QUrlQuery query(page);
        m_challenges = query.allQueryItemValues("code_challenge");
        QUrl back(query.queryItemValue("redirect_uri", QUrl::FullyDecoded));
        back.setQuery("code=code-secret&state=" + query.queryItemValue("state"));
        return back;
    }

    /// Offers the code "ABCD1234", which the player has to enter at `page`. The launcher may poll every `interval`
    /// seconds.
    void offerCode(const QString& page, int interval = 1)
    {
        say(codePath, {{"device_code", "device-secret"},
                       {"user_code", "ABCD1234"},
                       {"verification_uri", page},
                       {"expires_in", 900},
                       {"interval", interval}});
    }

private:
    /// Only the client that opened the sign-in page can exchange its code for tokens.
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

    QStringList m_challenges; ///< PKCE challenges of the last page opened
};

/// The services of the running application, with a key store and a server for signing in.
class SignInServices : public TestServices
{
public:
    SignInServices() { m_secrets = &m_store; }

    MemorySecretStore m_store;
    SignInServer m_server{*this};
};
