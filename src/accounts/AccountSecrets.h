// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonObject>
#include <QMap>
#include <QStringList>

#include <functional>
#include <optional>
#include <utility>

/// The tokens of one account in the system's key store: an item for each token record of the accounts file. Each call
/// of the store may take a moment, so nothing is read before it is needed, and nothing written that has not changed.
/// Secrets are given by the names that they have in files of older versions, which held them themselves.
class AccountSecrets
{
public:
    /// The id under which the items lie.
    QString id() const { return m_id; }
    /// From the next `write` on, the items lie under this id.
    void moveTo(const QString& id);
    /// Ids under which items were before, and may still be.
    QStringList takeOldIds() { return std::exchange(m_oldIds, {}); }

    /// Takes up a record of the accounts file. Returns the secrets that the file itself has; the store has the others.
    QJsonObject resume(const QString& record, const QJsonObject& fromFile);
    /// Reads an item once; later calls give an empty object. Nothing when the store cannot be asked: it stays unread.
    std::optional<QJsonObject> read(const QString& record);
    /// Unread items are not wanted any more.
    void forgetUnread();

    /// What the accounts file has to say in place of the secrets; nothing when there are none.
    std::optional<QJsonObject> write(const QString& record, const QJsonObject& secrets);

    /// Whether the store has not taken some of what was written. The next call of `write` tries again.
    bool areUnsaved() const;

    /// For what the player has just clicked: has the store opened first where it is locked (see `SecretStore::unlock`).
    static void unlockStore(QObject* context, std::function<void()> then);
    /// Whether the store can be asked now.
    static bool isStoreOpen();
    /// All items under the id. False when the store cannot be asked.
    static bool remove(const QString& id);

private:
    struct Item
    {
        std::optional<QJsonObject> stored = QJsonObject(); ///< nothing: not known
        QJsonObject inFile;                                ///< stays there until the store has taken it
        bool isUnread = false;
        bool isUnsaved = false;
    };

    QString m_id;
    QMap<QString, Item> m_items;
    QStringList m_oldIds;
};
