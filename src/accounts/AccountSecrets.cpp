// SPDX-License-Identifier: GPL-3.0-or-later
#include "accounts/AccountSecrets.h"

#include "core/AppServices.h"
#include "core/Json.h"
#include "core/SecretStore.h"

#include <QCryptographicHash>
#include <QDir>
#include <QJsonDocument>

namespace {

SecretStore* accountSecretStore()
{
    const auto* services = AppServices::instance();
    return services ? services->secrets() : nullptr;
}

/// The key contains the data folder, as each one has its own accounts.
QString secretItemKey(const QString& id, const QString& record)
{
    const auto folder = QCryptographicHash::hash(QDir::currentPath().toUtf8(), QCryptographicHash::Sha256);
    return QString::fromLatin1(folder.toHex()) + '/' + id + '/' + record;
}

} // namespace

void AccountSecrets::changeId(const QString& id)
{
    if (!m_id.isEmpty())
        m_oldIds.append(m_id);
    m_oldIds.removeAll(id);
    m_id = id;
    for (auto& item : m_items)
        item.stored = QJsonObject();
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

std::optional<QJsonObject> AccountSecrets::read(const QString& record)
{
    Item& item = m_items[record];
    if (!item.isUnread)
        return QJsonObject();
    auto* store = accountSecretStore();
    const auto reading = store ? store->read(secretItemKey(m_id, record)) : SecretStore::Reading();
    if (reading.status == SecretStore::Status::Unavailable)
        return {};
    item.isUnread = false;
    item.stored = QJsonDocument::fromJson(reading.value.toUtf8()).object();
    return item.stored;
}

void AccountSecrets::markAllRead()
{
    for (auto& item : m_items)
        item.isUnread = false;
}

std::optional<QJsonObject> AccountSecrets::write(const QString& record, const QJsonObject& secrets)
{
    Item& item = m_items[record];
    if (secrets.isEmpty() && item.isUnread)
        return QJsonObject();
    item.isUnread = false; // the new secrets replace what was not read

    item.isUnsaved = false;
    if (secrets != item.stored) {
        auto* store = accountSecretStore();
        const QString key = secretItemKey(m_id, record);
        if (store && (secrets.isEmpty() ? store->remove(key) : store->write(key, Json::toText(secrets))))
            item = {secrets, {}};
        else
            item.isUnsaved = true;
    }
    if (secrets.isEmpty()) {
        item.inFile = {};
        return {};
    }
    return item.inFile;
}

bool AccountSecrets::areUnsaved() const
{
    return std::any_of(m_items.begin(), m_items.end(), [](const Item& item) { return item.isUnsaved; });
}

void AccountSecrets::unlockStore(QObject* context, std::function<void()> then)
{
    if (auto* store = accountSecretStore())
        store->unlock(context, std::move(then));
    else
        QMetaObject::invokeMethod(context, std::move(then), Qt::QueuedConnection);
}

bool AccountSecrets::isStoreOpen()
{
    auto* store = accountSecretStore();
    return store && store->read(secretItemKey({}, {})).status != SecretStore::Status::Unavailable;
}

bool AccountSecrets::remove(const QString& id)
{
    auto* store = accountSecretStore();
    const auto removeItem = [&](const char* record) { return store && store->remove(secretItemKey(id, record)); };
    const auto records = {"msa", "utoken", "xrp-mc", "ygg"};
    return std::all_of(records.begin(), records.end(), removeItem);
}
