// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/AccountSecrets.h"

#include "core/AppServices.h"
#include "core/Json.h"
#include "core/SecretStore.h"

#include <QCryptographicHash>
#include <QDir>
#include <QJsonDocument>

#include <algorithm>

namespace {

SecretStore* accountSecretStore()
{
    const auto* services = AppServices::instance();
    return services ? services->secrets() : nullptr;
}

/// Each data folder has accounts of its own.
QString secretItemKey(const QString& id, const QString& record)
{
    const auto folder = QCryptographicHash::hash(QDir::currentPath().toUtf8(), QCryptographicHash::Sha256);
    return QString::fromLatin1(folder.toHex()) + '/' + id + '/' + record;
}

bool removeSecretItems(const QString& id)
{
    auto* store = accountSecretStore();
    bool removed = true;
    for (const char* record : {"msa", "utoken", "xrp-mc", "ygg"})
        removed &= store && store->remove(secretItemKey(id, record));
    return removed;
}

} // namespace

void AccountSecrets::moveTo(const QString& id)
{
    if (id == m_id)
        return;
    if (!m_id.isEmpty())
        m_leftIds.append(m_id);
    m_leftIds.removeAll(id);
    m_id = id;
    for (auto& item : m_items)
        item.stored = QJsonObject();
}

void AccountSecrets::removeLeftovers()
{
    m_leftIds.removeIf(removeSecretItems);
}

QJsonObject AccountSecrets::resume(const QString& record, const QJsonObject& fromFile)
{
    Item& item = m_items[record];
    for (const QString name : {"token", "refresh_token"})
        Json::writeString(item.inFile, name, fromFile[name].toString());
    item.stored.reset();
    item.isUnread = item.inFile.isEmpty() && !m_id.isEmpty();
    return item.inFile;
}

QJsonObject AccountSecrets::read(const QString& record)
{
    Item& item = m_items[record];
    auto* store = accountSecretStore();
    if (!item.isUnread || !store)
        return {};
    const auto reading = store->read(secretItemKey(m_id, record));
    if (reading.status == SecretStore::Status::Unavailable)
        return {};
    item.isUnread = false;
    item.stored = QJsonDocument::fromJson(reading.value.toUtf8()).object();
    return *item.stored;
}

bool AccountSecrets::areUnread() const
{
    return std::any_of(m_items.begin(), m_items.end(), [](const Item& item) { return item.isUnread; });
}

void AccountSecrets::forgetUnread()
{
    for (auto& item : m_items)
        item.isUnread = false;
}

std::optional<QJsonObject> AccountSecrets::write(const QString& record, const QJsonObject& secrets)
{
    Item& item = m_items[record];
    if (secrets.isEmpty() && item.isUnread)
        return QJsonObject();

    if (secrets != item.stored) {
        auto* store = accountSecretStore();
        const QString key = secretItemKey(m_id, record);
        if (store && (secrets.isEmpty() ? store->remove(key) : store->write(key, Json::toText(secrets))))
            item = {secrets, {}, false};
    }
    if (secrets.isEmpty()) {
        item.inFile = {};
        return {};
    }
    return item.inFile;
}

void AccountSecrets::removeAll()
{
    removeLeftovers();
    if (!m_id.isEmpty())
        removeSecretItems(m_id);
    m_items.clear();
}
