// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/SecretStore.h"

#include <QDeadlineTimer>
#include <QDebug>
#include <QThread>

#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>
#include <utility>

#undef signals // the name of a member in GLib
#include <libsecret/secret.h>

namespace {

using namespace std::chrono_literals;

constexpr char service[] = "org.freedesktop.secrets";
constexpr int callTimeout = 5'000; // milliseconds; not for calls that wait for the player

bool isNullObjectPath(const char* path)
{
    return qstrcmp(path, "/") == 0;
}

/// Cancels all calls of a request after a time limit, as they block the GUI thread.
class TimeLimit
{
public:
    explicit TimeLimit(std::chrono::milliseconds limit) : m_limit(limit) {}

    GCancellable* cancellable() const { return m_cancellable.get(); }
    bool hasPassed() const { return g_cancellable_is_cancelled(cancellable()); }

private:
    void watch(const std::stop_token& stop) const
    {
        std::mutex mutex;
        std::unique_lock lock(mutex);
        std::condition_variable_any().wait_for(lock, stop, m_limit, [] { return false; });
        if (!stop.stop_requested())
            g_cancellable_cancel(cancellable());
    }

    const std::chrono::milliseconds m_limit;
    std::unique_ptr<GCancellable, decltype(&g_object_unref)> m_cancellable{g_cancellable_new(), g_object_unref};
    std::jthread m_thread{[this](const std::stop_token& stop) { watch(stop); }};
};

const SecretSchema* secretSchema()
{
    static const SecretSchema* schema =
        secret_schema_new("org.freedesktop.Secret.Generic", SECRET_SCHEMA_NONE, "application",
                          SECRET_SCHEMA_ATTRIBUTE_STRING, "key", SECRET_SCHEMA_ATTRIBUTE_STRING, nullptr);
    return schema;
}

GDBusConnection* connectToSessionBus(GCancellable* cancellable, GError** error)
{
    GDBusConnection* bus = g_bus_get_sync(G_BUS_TYPE_SESSION, cancellable, error);
    if (bus) // GLib would end the program together with the session bus
        g_dbus_connection_set_exit_on_close(bus, false);
    return bus;
}

/// Starts the service if it is not running yet. D-Bus only knows KDE's wallet under the wallet's own name.
void startService(GDBusConnection* bus, GCancellable* cancellable)
{
    struct Call
    {
        const char *name, *object, *interface, *method;
    };
    // KDE 6 comes first. Its wallet can also be started under the name of KDE 5, but if the player has switched the
    // wallet off, D-Bus would wait 25 seconds for that name.
    for (const Call& call : {Call{service, "/", "org.freedesktop.DBus.Peer", "Ping"},
                             Call{"org.kde.kwalletd6", "/modules/kwalletd6", "org.kde.KWallet", "isEnabled"},
                             Call{"org.kde.kwalletd5", "/modules/kwalletd5", "org.kde.KWallet", "isEnabled"}}) {
        g_autoptr(GError) error = nullptr;
        g_autoptr(GVariant) answer =
            g_dbus_connection_call_sync(bus, call.name, call.object, call.interface, call.method, nullptr, nullptr,
                                        G_DBUS_CALL_FLAGS_NONE, callTimeout, cancellable, &error);
        if (!g_error_matches(error, G_DBUS_ERROR, G_DBUS_ERROR_SERVICE_UNKNOWN))
            return;
    }
}

/// The player's default key ring, if it can be used without a password prompt.
SecretCollection* getCollectionIfUnlocked(GCancellable* cancellable, GError** error)
{
    g_autoptr(SecretService) session = secret_service_get_sync(SECRET_SERVICE_OPEN_SESSION, cancellable, error);
    if (!session)
        return nullptr;
    g_autoptr(SecretCollection) collection = secret_collection_for_alias_sync(
        session, SECRET_COLLECTION_DEFAULT, SECRET_COLLECTION_NONE, cancellable, error);
    if (collection && secret_collection_get_locked(collection)) {
        g_set_error_literal(error, SECRET_ERROR, SECRET_ERROR_IS_LOCKED, "the key ring is locked");
        return nullptr;
    }
    return static_cast<SecretCollection*>(g_steal_pointer(&collection));
}

/// Has the service ask the player to unlock the default key ring and the program's items in it, or to create a key
/// ring. Runs on its own thread, as the player may take long, and the store can be used meanwhile. Avoids the calls of
/// libsecret for this, which never return when a service answers a refusal with an empty string.
class KeyRingPrompt : public QThread
{
public:
    explicit KeyRingPrompt(const QByteArray& program) : m_program(program) {}

    void dismiss() { g_cancellable_cancel(m_dismissal.get()); }
    /// Whether the key ring and the items are unlocked. Valid after this thread has finished.
    bool isOpen() const { return m_isOpen; }

protected:
    void run() override
    {
        g_autoptr(GError) error = nullptr;
        g_autoptr(GDBusConnection) bus = connectToSessionBus(m_dismissal.get(), &error);
        if (bus)
            startService(bus, m_dismissal.get());
        m_isOpen = bus && open(bus, &error);
        if (error)
            qDebug() << "Secret Service:" << error->message;
    }

private:
    bool open(GDBusConnection* bus, GError** error) const
    {
        g_autoptr(GVariant) alias = call(bus, "ReadAlias", g_variant_new("(s)", "default"), "(o)", callTimeout, error);
        if (!alias)
            return false;
        const char* keyRing = nullptr;
        g_variant_get(alias, "(&o)", &keyRing);
        if (isNullObjectPath(keyRing))
            return ask(bus, "CreateCollection", g_variant_new_parsed(newKeyRingArguments), "(oo)", error);
        if (!ask(bus, "Unlock", g_variant_new_parsed("([%o],)", keyRing), "(aoo)", error))
            return false;
        // KeePassXC also locks each item of an unlocked key ring, until the player grants this process access.
        g_autoptr(GVariant) items = g_dbus_connection_call_sync(
            bus, service, keyRing, "org.freedesktop.Secret.Collection", "SearchItems",
            g_variant_new_parsed("({'application': %s},)", m_program.constData()), G_VARIANT_TYPE("(ao)"),
            G_DBUS_CALL_FLAGS_NONE, callTimeout, m_dismissal.get(), error);
        return items && ask(bus, "Unlock", items, "(aoo)", error);
    }

    /// Calls a method that may prompt the player. Returns false when the player refuses.
    bool ask(GDBusConnection* bus, const char* method, GVariant* arguments, const char* answerType,
             GError** error) const
    {
        g_autoptr(GVariant) answer = call(bus, method, arguments, answerType, G_MAXINT, error);
        if (!answer)
            return false;
        const char* prompt = nullptr;
        g_variant_get_child(answer, 1, "&o", &prompt);
        return isNullObjectPath(prompt) || perform(bus, prompt, error);
    }

    GVariant* call(GDBusConnection* bus, const char* method, GVariant* arguments, const char* answer, int limit,
                   GError** error) const
    {
        return g_dbus_connection_call_sync(bus, service, "/org/freedesktop/secrets", "org.freedesktop.Secret.Service",
                                           method, arguments, G_VARIANT_TYPE(answer), G_DBUS_CALL_FLAGS_NONE, limit,
                                           m_dismissal.get(), error);
    }

    /// Shows a prompt of the service. Returns false when the player refuses.
    bool perform(GDBusConnection* bus, const char* path, GError** error) const
    {
        g_autoptr(SecretPrompt) prompt = static_cast<SecretPrompt*>(
            g_initable_new(SECRET_TYPE_PROMPT, m_dismissal.get(), error, "g-flags",
                           G_DBUS_PROXY_FLAGS_DO_NOT_LOAD_PROPERTIES, "g-connection", bus, "g-name", service,
                           "g-object-path", path, "g-interface-name", "org.freedesktop.Secret.Prompt", nullptr));
        if (!prompt)
            return false;
        g_autoptr(GVariant) result = secret_prompt_perform_sync(prompt, nullptr, m_dismissal.get(), nullptr, error);
        return result && g_variant_get_size(result) > 1; // after a refusal, an empty text or list
    }

    static constexpr char newKeyRingArguments[] =
        "({'org.freedesktop.Secret.Collection.Label': <'Default keyring'>}, 'default')";
    const QByteArray m_program;
    std::unique_ptr<GCancellable, decltype(&g_object_unref)> m_dismissal{g_cancellable_new(), g_object_unref};
    bool m_isOpen = false;
};

/// The Secret Service of the desktop (GNOME Keyring, KWallet, KeePassXC).
class SecretServiceStore : public SecretStore
{
public:
    explicit SecretServiceStore(const QString& program) : m_program(program.toUtf8()) {}

    ~SecretServiceStore() override
    {
        if (!m_prompt)
            return;
        m_prompt->dismiss();
        // If the service hangs, leak the thread, as waiting for it would keep the launcher from exiting.
        [[maybe_unused]] static KeyRingPrompt* leftBehind = nullptr;
        if (!m_prompt->wait(1s))
            leftBehind = m_prompt.release();
    }

protected:
    Reading load(const QString& key) override
    {
        Reading reading;
        ask(key, [&](SecretCollection* collection, GHashTable* item, GCancellable* cancellable, GError** error) {
            g_autolist(SecretItem) found = secret_collection_search_sync(
                collection, secretSchema(), item, SECRET_SEARCH_LOAD_SECRETS, cancellable, error);
            if (*error)
                return;
            if (!found) {
                reading.status = m_isItemLocked ? Status::Unavailable : Status::NotFound;
                return;
            }
            auto* const first = static_cast<SecretItem*>(found->data);
            g_autoptr(SecretValue) value = secret_item_get_secret(first);
            if (value) {
                gsize size = 0;
                const char* text = secret_value_get(value, &size);
                reading = {Status::Found, QString::fromUtf8(text, qsizetype(size))};
            } else if (!secret_item_get_locked(first)) {
                g_set_error_literal(error, G_DBUS_ERROR, G_DBUS_ERROR_FAILED, "the secret cannot be decrypted");
            }
        });
        return reading;
    }

    bool store(const QString& key, const QString& value) override
    {
        if (isDeletionPromptPending() && m_deletions.contains(key))
            return false; // the player may agree, and the new secret would be deleted
        const QByteArray text = value.toUtf8();
        const QByteArray label = m_program + ": " + key.toUtf8();
        return ask(key, [&](SecretCollection* collection, GHashTable* item, GCancellable* cancellable, GError** error) {
            g_autolist(SecretItem) old =
                secret_collection_search_sync(collection, secretSchema(), item, SECRET_SEARCH_NONE, cancellable, error);
            if (*error || failIfLocked(old, error))
                return;
            g_autoptr(SecretValue) secret = secret_value_new(text.constData(), text.size(), "text/plain");
            g_autoptr(SecretItem) created =
                secret_item_create_sync(collection, secretSchema(), item, label.constData(), secret,
                                        SECRET_ITEM_CREATE_REPLACE, cancellable, error);
        });
    }

    bool erase(const QString& key) override
    {
        if (isDeletionPromptPending()) {
            m_deletions.append(key);
            return true;
        }
        return ask(key, [&](SecretCollection* collection, GHashTable* item, GCancellable* cancellable, GError** error) {
            g_autolist(SecretItem) found =
                secret_collection_search_sync(collection, secretSchema(), item, SECRET_SEARCH_ALL, cancellable, error);
            if (*error || failIfLocked(found, error))
                return;
            for (GList* it = found; it && !*error && !isDeletionPromptPending(); it = it->next)
                deleteItem(key, static_cast<GDBusProxy*>(it->data), cancellable, error);
        });
    }

    void startUnlocking() override
    {
        m_prompt = std::make_unique<KeyRingPrompt>(m_program);
        connect(m_prompt.get(), &QThread::finished, this, [this] {
            if (m_prompt->isOpen())
                m_backoff = {};
            m_isItemLocked = false;
            m_prompt.reset();
            runUnlockCallbacks();
        });
        m_prompt->start();
    }

private:
    using Question = std::function<void(SecretCollection*, GHashTable* item, GCancellable*, GError**)>;

    /// Runs a request on the key ring. Returns false on errors, or when the service is not available.
    bool ask(const QString& key, const Question& question)
    {
        if (!m_backoff.hasExpired())
            return false;
        const TimeLimit limit(m_hangs ? 500ms : 2s); // shorter for the regular retries of unsaved secrets
        g_autoptr(GError) error = nullptr;
        g_autoptr(GDBusConnection) bus = connectToSessionBus(limit.cancellable(), &error);
        if (bus && !std::exchange(m_isStarted, true))
            startService(bus, limit.cancellable());
        bool isDone = bus && tryRequest(key, question, limit.cancellable(), &error);
        const bool isRefused = g_error_matches(error, G_IO_ERROR, G_IO_ERROR_DBUS_ERROR) || // an error unknown to GLib
                               (error && error->domain == G_DBUS_ERROR);
        if (bus && isRefused) {
            // Some sessions with KDE's wallet are useless, as it and libsecret compute different keys. Open a new one.
            secret_service_disconnect();
            g_clear_error(&error);
            isDone = tryRequest(key, question, limit.cancellable(), &error);
        }
        if (error)
            qDebug() << "Secret Service:" << error->message;
        m_hangs = limit.hasPassed();
        if (m_hangs)
            m_backoff.setRemainingTime(1min); // otherwise each secret read at the start would take the whole time limit
        return isDone;
    }

    bool tryRequest(const QString& key, const Question& question, GCancellable* cancellable, GError** error) const
    {
        g_autoptr(SecretCollection) collection = getCollectionIfUnlocked(cancellable, error);
        if (!collection)
            return false;
        g_autoptr(GHashTable) item = secret_attributes_build(secretSchema(), "application", m_program.constData(),
                                                             "key", key.toUtf8().constData(), nullptr);
        question(collection, item, cancellable, error);
        return !*error;
    }

    /// Deletes an item. KeePassXC asks the player first. Unlike libsecret, does not wait for the answer: that would
    /// block the GUI thread, and KeePassXC crashes when its question is dismissed.
    void deleteItem(const QString& key, GDBusProxy* item, GCancellable* cancellable, GError** error)
    {
        g_autoptr(GVariant) answer =
            g_dbus_proxy_call_sync(item, "Delete", nullptr, G_DBUS_CALL_FLAGS_NONE, -1, cancellable, error);
        const char* prompt = "/";
        if (answer && g_variant_is_of_type(answer, G_VARIANT_TYPE("(o)")))
            g_variant_get(answer, "(&o)", &prompt);
        if (isNullObjectPath(prompt))
            return;
        g_autofree char* process = g_dbus_proxy_get_name_owner(item);
        m_deletionPrompt.reset(g_dbus_proxy_new_sync(g_dbus_proxy_get_connection(item),
                                                     G_DBUS_PROXY_FLAGS_DO_NOT_LOAD_PROPERTIES, nullptr, process,
                                                     prompt, "org.freedesktop.Secret.Prompt", cancellable, error));
        if (!m_deletionPrompt)
            return;
        g_signal_connect(m_deletionPrompt.get(), "g-signal", G_CALLBACK(onDeletionPromptAnswered), this);
        m_deletions = {key};
        g_autoptr(GVariant) isShown = g_dbus_proxy_call_sync(m_deletionPrompt.get(), "Prompt", g_variant_new("(s)", ""),
                                                             G_DBUS_CALL_FLAGS_NONE, -1, cancellable, error);
        if (!isShown)
            m_deletionPrompt.reset();
    }

    /// Whether the player still has to answer a deletion prompt. The prompt is gone when its service has ended.
    bool isDeletionPromptPending() const
    {
        g_autofree char* process = m_deletionPrompt ? g_dbus_proxy_get_name_owner(m_deletionPrompt.get()) : nullptr;
        return process;
    }

    static void onDeletionPromptAnswered(GDBusProxy*, const char*, const char*, GVariant* answer,
                                         SecretServiceStore* store)
    {
        gboolean isRefused = true;
        if (g_variant_is_of_type(answer, G_VARIANT_TYPE("(bv)")))
            g_variant_get(answer, "(bv)", &isRefused, nullptr);
        store->m_deletionPrompt.reset();
        if (isRefused)
            return;
        for (const QString& key : store->m_deletions.mid(1))
            store->erase(key);
    }

    /// Refuses a change of a locked item, as KeePassXC would prompt the player for it.
    bool failIfLocked(const GList* items, GError** error)
    {
        if (!items || !secret_item_get_locked(static_cast<SecretItem*>(items->data)))
            return false;
        m_isItemLocked = true;
        g_set_error_literal(error, SECRET_ERROR, SECRET_ERROR_IS_LOCKED, "the secret is locked");
        return true;
    }

    QByteArray m_program;
    bool m_hangs = false;
    bool m_isStarted = false;
    bool m_isItemLocked = false; ///< until the next prompt, secrets that are not found count as unavailable
    /// Asks whether to delete a secret. Only one at a time, as KeePassXC only acts on the topmost.
    std::unique_ptr<GDBusProxy, decltype(&g_object_unref)> m_deletionPrompt{nullptr, g_object_unref};
    QStringList m_deletions; ///< the key of the prompt, then those to delete next unless the player refuses
    QDeadlineTimer m_backoff;
    std::unique_ptr<KeyRingPrompt> m_prompt;
};

} // namespace

std::unique_ptr<SecretStore> SecretStore::system(const QString& program)
{
    return std::make_unique<SecretServiceStore>(program);
}
