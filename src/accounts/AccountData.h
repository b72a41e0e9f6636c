// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/AccountSecrets.h"

#include <QDateTime>
#include <QJsonObject>
#include <QMap>
#include <QVariantMap>

enum class AccountType { MSA, Offline };

/// How far a value can be trusted.
enum class Validity {
    None,
    Assumed, ///< read from the accounts file
    Certain  ///< confirmed by the services in this run
};

enum class AccountState { Unchecked, Offline, Working, Ready, Disabled, Errored, Expired, Gone };

/// One token of the sign-in chain. Its two secrets live in the key store, the rest in the accounts file.
struct Token
{
    QDateTime issuedAt;
    QDateTime expiresAt;
    QString token;
    QString refreshToken;
    QVariantMap extra;
    Validity validity = Validity::None;
};

/// The answer of a service without its tokens: `Token::extra` stands in the accounts file as it is.
QVariantMap withoutTokens(QVariantMap answer);

struct Skin
{
    QString id;
    QString url;
    QString variant;
    QByteArray data; ///< a PNG image
};

struct Cape
{
    QString id;
    QString url;
    QString alias;
    QByteArray data;
};

struct MinecraftProfile
{
    QString id; ///< 32 hexadecimal digits without dashes
    QString name;
    Skin skin;
    QString currentCapeId;
    QMap<QString, Cape> capes; ///< by their ids
    Validity validity = Validity::None;
};

struct MinecraftEntitlement
{
    bool ownsMinecraft = false;
    bool canPlayMinecraft = false;
    Validity validity = Validity::None;
};

/// All that is known about one account. The sign-in writes into it, the accounts file and the key store keep it.
struct AccountData
{
    /// Fills a fresh record from the accounts file. False when it is of no known type; other faults only cost the
    /// values that they spoil.
    bool resumeStateFromV3(const QJsonObject& object);
    /// What the accounts file says. Secrets that have changed go to the key store first.
    QJsonObject saveState();
    /// Gets the tokens of earlier runs from the key store, when they are not here yet. Called before a token is used,
    /// as a start has no time to do it for every account. False when the key store cannot be asked for some.
    bool readSecrets();
    /// For what the player has just clicked and needs them: `then` comes at once where they can be read, and after the
    /// player was asked to open the key store otherwise, whatever came of that.
    void unlockSecrets(QObject* context, std::function<void()> then);
    /// Which items of the key store are this account's. Two accounts of one player share them.
    QString secretsId() const { return m_secrets.id(); }
    /// Ids under which the secrets lay before, to be removed once the accounts file does not name them any more.
    QStringList takeOldSecretsIds() { return m_secrets.takeOldIds(); }
    /// For an account that is removed: `takeOldSecretsIds` then names all its items.
    void leaveSecrets() { m_secrets.moveTo({}); }
    /// Whether the next start of the launcher would need a new sign-in.
    bool areSecretsUnsaved() const { return m_secrets.areUnsaved(); }
    /// For another sign-in: a fresh record, which still knows its `internalId` and what the key store has.
    void reset();

    /// What the game gets.
    QString accessToken();
    QString profileId() const { return profile.id; }
    /// Never empty.
    QString profileName() const;
    QString lastError() const { return errorText; }

    AccountType type = AccountType::MSA;
    QString msaClientId; ///< with which the account was signed in
    Token msaToken;
    Token xboxUserToken;
    Token xboxSecurityToken;
    Token gameServicesToken;
    MinecraftProfile profile;
    MinecraftEntitlement entitlement;
    Validity validity = Validity::None;

    // Only of this run.
    QString internalId;
    QString errorText;
    int lastNetworkError = 0;
    AccountState accountState = AccountState::Unchecked;

private:
    Token readTokenRecord(const QJsonObject& object, const QString& key);
    void writeTokenRecord(QJsonObject& object, const Token& token, const QString& key);
    void settleSecrets();

    AccountSecrets m_secrets;
};
