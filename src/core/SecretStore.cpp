// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/SecretStore.h"

#include <QDebug>

#include <utility>

SecretStore::Reading SecretStore::read(const QString& key)
{
    if (const auto it = m_untaken.constFind(key); it != m_untaken.constEnd())
        return *it ? Reading{Status::Found, **it} : Reading{Status::NotFound, {}};

    const Reading reading = load(key);
    noteAnswer(reading.status != Status::Unavailable);
    return reading;
}

bool SecretStore::write(const QString& key, const QString& value)
{
    const bool isTaken = store(key, value);
    if (isTaken)
        m_untaken.remove(key);
    else
        m_untaken.insert(key, value);
    noteAnswer(isTaken);
    return isTaken;
}

bool SecretStore::remove(const QString& key)
{
    m_untaken.insert(key, std::nullopt);
    const bool isTaken = erase(key);
    if (!isTaken) // a success must not emit `opened`, as receivers remove again, and missing values count as removed
        noteAnswer(false);
    return isTaken;
}

void SecretStore::noteAnswer(bool answers)
{
    if (!answers && !std::exchange(m_warned, true))
        qWarning() << "The system's key store is not available: passwords and tokens are only kept until the end";
    if (std::exchange(m_isShut, !answers) && answers) // queued, as receivers read from the store
        QMetaObject::invokeMethod(this, &SecretStore::opened, Qt::QueuedConnection);
}

void SecretStore::unlock(QObject* context, std::function<void()> then)
{
    m_waiting.push_back({context, std::move(then)});
    if (m_waiting.size() == 1)
        startUnlocking();
}

void SecretStore::endUnlocking()
{
    if (m_isShut)
        read({}); // emits `opened` before the waiting callbacks are called
    for (const auto& [context, then] : std::exchange(m_waiting, {})) {
        if (context)
            QMetaObject::invokeMethod(context, then, Qt::QueuedConnection);
    }
}
