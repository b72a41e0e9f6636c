// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QJsonObject>
#include <QMap>
#include <QStringList>

#include <optional>

/// The tokens of one account in the system's key store: an item for each token record of the accounts file. It knows
/// what the store has, because accounts are saved on every change and each call of the store may take a moment.
class AccountSecrets
{
public:
    /// Under which the items lie.
    QString id() const { return m_id; }
    void setId(const QString& id) { m_id = id; }
    /// From now on they are written under another id. Those under the old one go with `removeLeftovers`.
    void moveTo(const QString& id);
    void removeLeftovers();

    /// The secrets of one record, by the names that they have in files of older versions, which held them themselves.
    QJsonObject read(const QString& record, const QJsonObject& fromFile);
    /// What the accounts file has to say in their place; nothing when there are none.
    std::optional<QJsonObject> write(const QString& record, const QJsonObject& secrets);
    /// Whether the store has not told some of them yet.
    bool areUnread() const;

    void removeAll();

private:
    struct Item
    {
        QJsonObject stored;
        QJsonObject inFile;    ///< stays there until the store has taken it
        bool isUnread = false; ///< the store could not be asked, so it may well have something
    };

    QString m_id;
    QMap<QString, Item> m_items;
    QStringList m_leftIds;
};
