// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/SecretStore.h"

/// A key store that a test can look into and switch off.
class MemorySecretStore : public SecretStore
{
public:
    // Tests read and fill this directly, which works even while the store is unavailable.
    QHash<QString, QString> m_items;
    bool m_unavailable = false;
    bool m_playerAgrees = false; ///< unlocks the store when asked
    // While this is false, a request to unlock gets no answer, as its callbacks do not run.
    bool m_playerAnswers = true;
    int m_prompts = 0;

protected:
    void startUnlocking() override
    {
        // Counts a prompt only if the store is locked: true adds 1, false adds 0. Must come before
        // the next line, which may unlock it.
        m_prompts += m_unavailable;
        m_unavailable = m_unavailable && !m_playerAgrees;
        if (m_playerAnswers)
            runUnlockCallbacks();
    }

    Reading load(const QString& key) override
    {
        if (m_unavailable)
            return {Status::Unavailable, {}};
        return m_items.contains(key) ? Reading{Status::Found, m_items[key]} : Reading{Status::NotFound, {}};
    }

    bool store(const QString& key, const QString& value) override
    {
        if (!m_unavailable)
            m_items.insert(key, value);
        return !m_unavailable;
    }

    bool erase(const QString& key) override
    {
        if (!m_unavailable)
            m_items.remove(key);
        return !m_unavailable;
    }
};
