// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QHash>
#include <QString>

#include <memory>
#include <optional>

/// Passwords, keys and tokens, kept by the system's own key store and never in a file of ours. While that store
/// cannot be had, new values live in memory until the program ends. Each call asks the store anew and may take a
/// moment, so callers keep what they read. For the GUI thread.
class SecretStore
{
public:
    enum class Status {
        Found,
        NotFound,
        Unavailable ///< the store cannot be asked now; this says nothing about the value
    };

    struct Reading
    {
        Status status = Status::Unavailable;
        QString value;
    };

    virtual ~SecretStore() = default;

    Reading read(const QString& key);
    /// True when the store has taken the value; otherwise it is gone with the next start.
    bool write(const QString& key, const QString& value);
    /// True when the store no longer has the value.
    bool remove(const QString& key);

    /// The key store of this system. `program` keeps its secrets apart from those of others.
    static std::unique_ptr<SecretStore> system(const QString& program);

protected:
    virtual Reading load(const QString& key) = 0;
    virtual bool store(const QString& key, const QString& value) = 0;
    virtual bool erase(const QString& key) = 0;

private:
    bool settle(const QString& key, bool taken, const std::optional<QString>& value);
    void warnOnce();

    QHash<QString, std::optional<QString>> m_untaken; ///< newer than what the store has; nothing: removed
    bool m_warned = false;
};
