// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonObject>
#include <QMap>
#include <QStringList>

#include <functional>
#include <optional>
#include <utility>

/// The tokens of one account in the system's key store, with one item for each token record of the accounts file. The
/// store can be slow, so items are only read when they are needed, and only written when they have changed. Older
/// versions kept the secrets in the accounts file itself, under the same names.
class AccountSecrets
{
public:
    /// The id that is part of the items' keys.
    QString id() const { return m_id; }
    /// Changes the id. The next `write` saves the items under the new one.
    void changeId(const QString& id);
    /// Returns and clears the former ids, under which the store may still have items.
    QStringList takeOldIds() { return std::exchange(m_oldIds, {}); }

    /// Loads a record of the accounts file. Returns the secrets that are still in the file itself.
    QJsonObject resume(const QString& record, const QJsonObject& fromFile);
    /// Reads an item once, and returns an empty object afterwards. Returns nothing while the store is not available.
    std::optional<QJsonObject> read(const QString& record);
    /// Marks all items as read, so that `read` no longer asks for them.
    void markAllRead();

    /// Saves the secrets. Returns the record for the accounts file, or nothing when there are no secrets.
    std::optional<QJsonObject> write(const QString& record, const QJsonObject& secrets);

    /// Whether the last `write` of an item failed. The next one tries again.
    bool areUnsaved() const;

    /// Asks the player to unlock the key store if it is locked, and then calls `then`. Only in response to a click.
    static void unlockStore(QObject* context, std::function<void()> then);
    /// Whether there is a key store, and it is unlocked.
    static bool isStoreOpen();
    /// Removes all items with this id. Returns false when the store is not available.
    static bool remove(const QString& id);

private:
    struct Item
    {
        std::optional<QJsonObject> stored = QJsonObject(); ///< the item in the store; nothing when it is unknown
        QJsonObject inFile;                                ///< in the accounts file, until the key store has them
        bool isUnread = false;
        bool isUnsaved = false;
    };

    QString m_id;
    QMap<QString, Item> m_items;
    QStringList m_oldIds;
};
