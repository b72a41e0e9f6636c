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

/// A copy without the tokens, as `Token::extra` is written to the accounts file in the clear.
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

/// All data of one account. The sign-in fills it; the accounts file and the key store keep it.
struct AccountData
{
    /// Loads an entry of the accounts file into a new object. Returns false for an unknown account type; other invalid
    /// values stay empty.
    bool resumeStateFromV3(const QJsonObject& object);
    /// Saves changed secrets in the key store. Returns the entry for the accounts file.
    QJsonObject saveState();
    /// Loads the tokens of earlier runs from the key store. Called only when a token is needed, as loading those
    /// of all accounts would delay the start. Returns false when the key store is not available.
    bool readSecrets();
    /// Loads the secrets, or asks the player to unlock the key store. Calls `then` afterwards, even if the store stays
    /// locked. Call this only in response to a click.
    void unlockSecrets(QObject* context, std::function<void()> then);
    /// The id of this account's items in the key store. Accounts of the same player share them.
    QString secretsId() const { return m_secrets.id(); }
    /// Returns and clears the former ids, whose items can be removed once the accounts file no longer names them.
    QStringList takeOldSecretsIds() { return m_secrets.takeOldIds(); }
    /// Called when the account is removed: `takeOldSecretsIds` then returns the current id, too.
    void markSecretsForRemoval() { m_secrets.changeId({}); }
    /// Whether the next start of the launcher would need a new sign-in.
    bool areSecretsUnsaved() const { return m_secrets.areUnsaved(); }
    /// Clears all but `internalId` and the state of the key store's items for a new sign-in.
    void reset();

    /// The token that the game is started with.
    QString accessToken();
    QString profileId() const { return profile.id; }
    /// "No Minecraft profile" when the player has no name.
    QString profileName() const;
    QString lastError() const { return errorText; }

    AccountType type = AccountType::MSA;
    QString msaClientId; ///< used for the last sign-in
    Token msaToken;
    Token xboxUserToken;
    Token xboxSecurityToken;
    Token gameServicesToken;
    MinecraftProfile profile;
    MinecraftEntitlement entitlement;
    Validity validity = Validity::None;

    // Not saved.
    QString internalId;
    QString errorText;
    int lastNetworkError = 0;
    AccountState accountState = AccountState::Unchecked;

private:
    Token readTokenRecord(const QJsonObject& object, const QString& key);
    void writeTokenRecord(QJsonObject& object, const Token& token, const QString& key);
    void updateSecretsId();

    AccountSecrets m_secrets;
};
