// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/SecretStore.h"

#include <QDebug>

#include <utility>

SecretStore::Reading SecretStore::read(const QString& key)
{
    if (const auto it = m_localChanges.constFind(key); it != m_localChanges.constEnd())
        return *it ? Reading{Status::Found, **it} : Reading{Status::NotFound, {}};

    const Reading reading = load(key);
    updateAvailability(reading.status != Status::Unavailable);
    return reading;
}

bool SecretStore::write(const QString& key, const QString& value)
{
    const bool isTaken = store(key, value);
    if (isTaken)
        m_localChanges.remove(key);
    else
        m_localChanges.insert(key, value);
    updateAvailability(isTaken);
    return isTaken;
}

bool SecretStore::remove(const QString& key)
{
    m_localChanges.insert(key, std::nullopt);
    const bool isTaken = erase(key);
    if (!isTaken) // a success does not prove that the store is available, as missing values count as removed
        updateAvailability(false);
    return isTaken;
}

void SecretStore::updateAvailability(bool isAvailable)
{
    if (!isAvailable && !std::exchange(m_warned, true))
        qWarning() << "The system's key store is not available: passwords and tokens are only kept until the end";
    if (std::exchange(m_isUnavailable, !isAvailable) && isAvailable) // queued, as receivers read from the store
        QMetaObject::invokeMethod(this, &SecretStore::opened, Qt::QueuedConnection);
}

void SecretStore::unlock(QObject* context, std::function<void()> then)
{
    m_waiting.push_back({context, std::move(then)});
    if (m_waiting.size() == 1)
        startUnlocking();
}

void SecretStore::runUnlockCallbacks()
{
    if (m_isUnavailable)
        read({}); // emits `opened` before the waiting callbacks are called
    for (const auto& [context, then] : std::exchange(m_waiting, {})) {
        if (context)
            QMetaObject::invokeMethod(context, then, Qt::QueuedConnection);
    }
}
