// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QHash>
#include <QObject>
#include <QPointer>

#include <functional>
#include <memory>
#include <optional>
#include <vector>

/// Keeps passwords, keys and tokens in the system's key store, and never in a file of ours. While the key store is not
/// available, new values stay in memory until the program ends. Each call may block for a moment, so callers keep what
/// they read. GUI thread only.
class SecretStore : public QObject
{
    Q_OBJECT

public:
    enum class Status {
        Found,
        NotFound,
        Unavailable ///< the key store does not answer; the value may exist
    };

    struct Reading
    {
        Status status = Status::Unavailable;
        QString value;
    };

    Reading read(const QString& key);
    /// Returns false when the key store has not taken the value, which is then lost when the program ends.
    bool write(const QString& key, const QString& value);
    /// Returns false when the key store is not available. The key store may ask the player before it deletes the value,
    /// but `read` no longer returns it.
    bool remove(const QString& key);

    /// Prompts the player to unlock or create the key store where necessary. Call this only in response to a click.
    /// `then` is called from the event loop in any case, unless `context` was deleted. Simultaneous calls share one
    /// prompt.
    void unlock(QObject* context, std::function<void()> then);

    /// The key store of this system. `program` keeps its secrets apart from those of others.
    static std::unique_ptr<SecretStore> system(const QString& program);

signals:
    /// Emitted when the key store is available again.
    void opened();

protected:
    virtual Reading load(const QString& key) = 0;
    virtual bool store(const QString& key, const QString& value) = 0;
    virtual bool erase(const QString& key) = 0;
    /// Must end with a call of `runUnlockCallbacks`.
    virtual void startUnlocking() { runUnlockCallbacks(); }
    void runUnlockCallbacks();

private:
    struct Waiting
    {
        QPointer<QObject> context;
        std::function<void()> then;
    };

    void updateAvailability(bool isAvailable);

    QHash<QString, std::optional<QString>> m_localChanges; ///< values not in the key store; nullopt for all removed
    std::vector<Waiting> m_waiting;                        ///< callbacks for the end of the prompt
    bool m_isUnavailable = false;
    bool m_warned = false;
};
