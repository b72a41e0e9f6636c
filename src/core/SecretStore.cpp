// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/SecretStore.h"

#include <QDebug>

SecretStore::Reading SecretStore::read(const QString& key)
{
    if (const auto it = m_untaken.constFind(key); it != m_untaken.constEnd())
        return *it ? Reading{Status::Found, **it} : Reading{Status::NotFound, {}};

    const Reading reading = load(key);
    if (reading.status == Status::Unavailable)
        warnOnce();
    return reading;
}

bool SecretStore::write(const QString& key, const QString& value)
{
    return settle(key, store(key, value), value);
}

bool SecretStore::remove(const QString& key)
{
    return settle(key, erase(key), {});
}

bool SecretStore::settle(const QString& key, bool taken, const std::optional<QString>& value)
{
    if (taken) {
        m_untaken.remove(key);
    } else {
        m_untaken.insert(key, value);
        warnOnce();
    }
    return taken;
}

void SecretStore::warnOnce()
{
    if (!m_warned)
        qWarning() << "The system's key store is not available: passwords and tokens are only kept until the end";
    m_warned = true;
}
