// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "accounts/MinecraftAccount.h"

#include <QAbstractListModel>
#include <QSet>
#include <QTimer>

/// The accounts of the launcher in the player's order, with the default account. The list saves itself on every change,
/// and renews sign-ins in the background before they expire.
class AccountList : public QAbstractListModel
{
    Q_OBJECT

public:
    enum Column { NameColumn, TypeColumn, StatusColumn, ColumnCount };
    /// Returns a `MinecraftAccount::Ptr`, in every column.
    static constexpr int AccountPointerRole = 0x34B1CB48;

    explicit AccountList(QObject* parent = nullptr);
    ~AccountList() override;

    /// Call `loadList` to load the file.
    void setListFilePath(const QString& path, bool autosave = false);
    bool loadList();
    bool saveList();

    int count() const { return int(m_accounts.size()); }
    MinecraftAccount::Ptr at(int row) const { return m_accounts.at(row); }
    /// Returns the row, or -1.
    int findAccountByProfileId(const QString& id) const;
    /// Returns null when no account has that name. Prefers an account that is signed in.
    MinecraftAccount::Ptr getAccountByProfileName(const QString& name) const;
    QStringList profileNames() const;

    /// Replaces an account with the same player id.
    void addAccount(const MinecraftAccount::Ptr& account);
    /// Also removes the secrets from the key store, as soon as that is available.
    void removeAccount(const QModelIndex& index);
    void moveAccount(const QModelIndex& index, int delta);

    /// Null when there is none.
    MinecraftAccount::Ptr defaultAccount() const { return m_defaultAccount; }
    void setDefaultAccount(const MinecraftAccount::Ptr& account);

    /// Whether a sign-in is running.
    bool isActive() const { return !m_busyAccounts.isEmpty(); }

    void queueRefresh(const QString& internalId);
    /// Renews a sign-in before all others, even if it is still valid. Skipped while a game uses the account.
    void requestRefresh(const QString& internalId);

    int rowCount(const QModelIndex& parent = {}) const override;
    int columnCount(const QModelIndex& parent = {}) const override;
    QVariant data(const QModelIndex& index, int role) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role) override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;

public slots:
    /// Queues every account whose sign-in should be renewed.
    void fillQueue();

signals:
    void listChanged();
    void listActivityChanged();
    void defaultAccountChanged();
    void activityChanged(bool busy);

private slots:
    void tryNext();

private:
    void loadV3(const QJsonArray& accounts);
    void markSecretsForRemoval(const MinecraftAccount::Ptr& account);
    bool backUpUnreadFile(const char* reason);
    bool writeFile(const QJsonArray& accounts);
    void autosave();
    void saveOnceStoreOpens();

    int rowOfSameProfile(const MinecraftAccount::Ptr& account) const;
    void follow(const MinecraftAccount::Ptr& account);
    void unfollow(const MinecraftAccount::Ptr& account);
    void accountChanged();
    void accountActivityChanged(const MinecraftAccount* account, bool active);
    void setBusy(const MinecraftAccount* account, bool busy);

    bool isRow(const QModelIndex& index) const;
    void emitRowChanged(int row);
    QVariant nameData(const MinecraftAccount::Ptr& account, int role) const;
    static QString statusText(AccountState state);

    void startRefresh(const MinecraftAccount::Ptr& account);
    void authSucceeded();
    void authFailed(const QString& reason);
    void onRefreshFinished();

    QList<MinecraftAccount::Ptr> m_accounts;
    MinecraftAccount::Ptr m_defaultAccount;
    QSet<const MinecraftAccount*> m_busyAccounts; ///< signing in

    QString m_listFilePath;
    bool m_autosave = false;
    bool m_hasUnreadFile = false;     ///< the list file has content that was not loaded, and must not be overwritten
    QStringList m_secretsIdsToRemove; ///< key store ids of removed accounts

    QStringList m_refreshRequests; ///< internal ids
    QStringList m_refreshQueue;    ///< internal ids
    QTimer m_fillTimer{this};
    QTimer m_nextRefreshTimer{this};
    Task::Ptr m_currentRefresh;
};
