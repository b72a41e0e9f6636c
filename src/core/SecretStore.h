// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QHash>
#include <QObject>
#include <QPointer>

#include <functional>
#include <memory>
#include <optional>
#include <vector>

/// Passwords, keys and tokens, kept by the system's own key store and never in a file of ours. While that store
/// cannot be had, new values live in memory until the program ends. Each call asks the store anew and may take a
/// moment, so callers keep what they read. For the GUI thread.
class SecretStore : public QObject
{
    Q_OBJECT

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

    Reading read(const QString& key);
    /// True when the store has taken the value; otherwise it is gone with the next start.
    bool write(const QString& key, const QString& value);
    /// True when the store no longer has the value.
    bool remove(const QString& key);

    /// For what the player has just clicked: where the store is locked, or not made yet, the system asks the player to
    /// open or make it. `then` follows from the event loop, whatever comes of that, also when there was nothing to ask.
    /// It is dropped with its context. All who wait share one prompt.
    void unlock(QObject* context, std::function<void()> then);

    /// The key store of this system. `program` keeps its secrets apart from those of others.
    static std::unique_ptr<SecretStore> system(const QString& program);

signals:
    /// It can be asked now, after it could not.
    void opened();

protected:
    virtual Reading load(const QString& key) = 0;
    virtual bool store(const QString& key, const QString& value) = 0;
    virtual bool erase(const QString& key) = 0;
    /// Ends with `endUnlocking`.
    virtual void startUnlocking() { endUnlocking(); }
    void endUnlocking();

private:
    struct Waiting
    {
        QPointer<QObject> context;
        std::function<void()> then;
    };

    bool settle(const QString& key, bool taken, const std::optional<QString>& value);
    void noteAnswer(bool answers);

    QHash<QString, std::optional<QString>> m_untaken; ///< newer than what the store has; nothing: removed
    std::vector<Waiting> m_waiting;                   ///< for the end of a prompt
    bool m_isShut = false;
    bool m_warned = false;
};
