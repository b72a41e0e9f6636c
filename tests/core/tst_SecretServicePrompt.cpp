// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/SecretStore.h"

#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusError>
#include <QDBusMessage>
#include <QDBusMetaType>
#include <QDBusObjectPath>
#include <QDBusVariant>
#include <QDBusVirtualObject>
#include <QElapsedTimer>
#include <QProcess>
#include <QSignalSpy>
#include <QStandardPaths>
#include <QTemporaryFile>
#include <QTest>
#include <QThread>

#include <atomic>
#include <memory>

namespace {

// A secret in the form in which it goes over D-Bus. The order in which operator<< writes the
// fields is part of the format.
struct SentSecret
{
    QDBusObjectPath session;
    QByteArray parameters, value;
    QString type;
};

QDBusArgument& operator<<(QDBusArgument& argument, const SentSecret& secret)
{
    // Groups the four values into one D-Bus structure; without it they would be sent as separate
    // values.
    argument.beginStructure();
    argument << secret.session << secret.parameters << secret.value << secret.type;
    argument.endStructure();
    return argument;
}

// qDBusRegisterMetaType() needs operators for both directions, even though nothing here reads a
// secret.
const QDBusArgument& operator>>(const QDBusArgument& argument, SentSecret&)
{
    return argument; // only sent
}

/// A Secret Service that prompts its user before it deletes items, and before it unlocks or creates the key ring. Runs
/// in a thread of its own, as the store blocks the test's thread while it waits.
class AskingSecretService : public QDBusVirtualObject
{
public:
    // The flags and counters are atomic because the test sets and reads them in its own thread
    // while handleMessage() uses them in the service's thread.
    std::atomic<bool> m_hasKeyRing = true;
    std::atomic<bool> m_isLocked = false;
    std::atomic<bool> m_locksOnlyItems = false; ///< the key ring itself stays open, as in KeePassXC
    std::atomic<bool> m_hasItem = false;
    std::atomic<bool> m_hangs = false;
    std::atomic<bool> m_isSessionUseless = false; ///< until a new one is opened
    std::atomic<int> m_openPrompts = 0;
    std::atomic<int> m_prompts = 0; ///< all prompts so far

    AskingSecretService()
    {
        // D-Bus can't send a type of our own before it is registered, and the map of secrets needs
        // its own registration.
        qDBusRegisterMetaType<SentSecret>();
        qDBusRegisterMetaType<QMap<QDBusObjectPath, SentSecret>>();
        // The name comes last, so no caller can find the service before its objects are there.
        // "/modules" is for the call that wakes a wallet of KDE.
        if (!m_bus.registerVirtualObject(m_folder, this, QDBusConnection::SubPath) ||
            !m_bus.registerVirtualObject("/modules", this, QDBusConnection::SubPath) || !m_bus.registerService(m_name))
            qFatal("no bus for the service");
        moveToThread(&m_thread);
        m_thread.start();
    }

    ~AskingSecretService() override
    {
        // The thread has to stop before the members that it uses are destroyed. Giving up the
        // connection's name lets a later instance open a connection of its own instead of sharing
        // this one.
        m_thread.quit();
        m_thread.wait();
        QDBusConnection::disconnectFromBus("service");
    }

    /// Makes this a wallet of KDE, which only becomes a Secret Service when it is called under its own name.
    void sleepAs(const QString& wallet)
    {
        // From here on, calls to the Secret Service's name find nobody, until a call of isEnabled
        // under the wallet's name registers it again in handleMessage().
        m_bus.registerService(wallet);
        m_bus.unregisterService(m_name);
    }

    void answerPrompt(bool agrees)
    {
        // The new state is set before the signal goes out, as the store may look at the key ring
        // as soon as it hears of the answer.
        if (agrees) {
            m_hasKeyRing = true;
            m_isLocked = false;
        }
        // Reset before the signal as well: the store may open its next prompt right after it, and
        // a later reset would lose that one from the count.
        m_openPrompts = 0;
        // Nothing records which prompt is open, so both are reported as completed.
        for (const char* prompt : {"/keyring", "/deletion"})
            complete(path(prompt).path(), !agrees);
    }

    QString introspect(const QString&) const override { return {}; }

    bool handleMessage(const QDBusMessage& call, const QDBusConnection& bus) override
    {
        // Claims the message as handled but sends no answer, so the caller waits until its own
        // time limit.
        if (m_hangs)
            return true;
        // Only OpenSession clears the flag; any other call leaves it as it is.
        m_isSessionUseless = m_isSessionUseless && call.member() != "OpenSession";
        QDBusMessage answer = call.createReply();
        // The first branch that matches makes the answer, so special cases stand ahead of general
        // ones: a session that is not plain is refused before a plain one is granted, and a
        // useless session fails before secrets are served. The path "/" means none, either no key
        // ring or no need for a prompt. Delete and CreateCollection lead to a prompt each time,
        // Unlock only if its first object is locked. Prompt and Dismiss have no branch and get an
        // empty reply.
        if (call.member() == "GetAll")
            answer << QVariantMap{{"Locked", isLocked(call.path())}};
        else if (call.member() == "OpenSession" && call.arguments().value(0) != "plain")
            answer = call.createErrorReply(QDBusError::NotSupported, "no encryption");
        else if (call.member() == "isEnabled")
            answer << m_bus.registerService(m_name);
        else if (call.member() == "OpenSession")
            answer << QVariant::fromValue(QDBusVariant("")) << QVariant::fromValue(path("/session"));
        else if (call.member() == "ReadAlias")
            answer << QVariant::fromValue(m_hasKeyRing ? path("/collection") : QDBusObjectPath("/"));
        else if (call.member() == "SearchItems")
            answer << QVariant::fromValue(m_hasItem && hasKey(call) ? QList{path("/item")} : QList<QDBusObjectPath>());
        else if (m_isSessionUseless && (call.member() == "GetSecrets" || call.member() == "CreateItem"))
            answer = call.createErrorReply(QDBusError::InvalidObjectPath, "no such session");
        else if (call.member() == "GetSecrets")
            answer << QVariant::fromValue(
                QMap<QDBusObjectPath, SentSecret>{{path("/item"), {path("/session"), {}, "old", "text/plain"}}});
        else if (call.member() == "CreateItem")
            answer << QVariant::fromValue(path("/item")) << QVariant::fromValue(QDBusObjectPath("/"));
        else if (call.member() == "Delete")
            answer << QVariant::fromValue(path("/deletion"));
        else if (call.member() == "Unlock")
            answer << QVariant::fromValue(QList<QDBusObjectPath>())
                   << QVariant::fromValue(isLocked(firstObject(call)) ? path("/keyring") : QDBusObjectPath("/"));
        else if (call.member() == "CreateCollection")
            answer << QVariant::fromValue(QDBusObjectPath("/")) << QVariant::fromValue(path("/keyring"));
        // The reply goes out before a signal that the same call causes, so a caller of Dismiss
        // gets its reply ahead of the Completed signal.
        bus.send(answer);

        // A prompt is only counted here and stays open until answerPrompt() is called. Dismiss
        // ends it at once, as a refusal.
        if (call.member() == "Prompt") {
            ++m_openPrompts;
            ++m_prompts;
        } else if (call.member() == "Dismiss") {
            m_openPrompts = 0;
            complete(call.path(), true);
        }
        return true;
    }

private:
    QDBusObjectPath path(const char* name) const { return QDBusObjectPath(m_folder + name); }

    bool isLocked(const QString& object) const
    {
        // With m_locksOnlyItems, the key ring reports that it is open while its item is still
        // locked.
        return m_isLocked && (!m_locksOnlyItems || object == path("/item").path());
    }

    static bool hasKey(const QDBusMessage& search)
    {
        // An empty key and the key "gone" match no item. A search that names no key at all counts
        // as a match.
        const QString key = qdbus_cast<QMap<QString, QString>>(search.arguments().value(0)).value("key", "any");
        return !key.isEmpty() && key != "gone";
    }

    static QString firstObject(const QDBusMessage& call)
    {
        // Only the first object of the list decides. An empty list gives an empty path.
        return qdbus_cast<QList<QDBusObjectPath>>(call.arguments().value(0)).value(0).path();
    }

    /// After a refusal, some services send an empty text in place of the expected list.
    void complete(const QString& prompt, bool isDismissed) const
    {
        auto answer = QDBusMessage::createSignal(prompt, "org.freedesktop.Secret.Prompt", "Completed");
        const QVariant unlocked = QVariant::fromValue(QList{path("/collection")});
        // The result of a prompt is a variant within the message, hence the QDBusVariant around
        // the value.
        answer << isDismissed << QVariant::fromValue(QDBusVariant(isDismissed ? QVariant("") : unlocked));
        m_bus.send(answer);
    }

    const QString m_name = "org.freedesktop.secrets";
    const QString m_folder = "/org/freedesktop/secrets";
    // A connection of its own, apart from the default one of the process. It is opened with the
    // object, so the address of the test's bus must be in the environment by then.
    QDBusConnection m_bus = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "service");
    QThread m_thread;
};

} // namespace

// Tests the system's SecretStore against the fake service on a private bus. initTestCase() starts
// the bus and the service, and each test sets flags of the service, uses a new store and then
// looks at its results and at the number of prompts. The service and its flags live on from test
// to test, so a test has to set the flags that it depends on.
class tst_SecretServicePrompt : public QObject
{
    Q_OBJECT

    using Status = SecretStore::Status;

    QProcess m_daemon;
    std::unique_ptr<AskingSecretService> m_service;

private slots:
    void initTestCase()
    {
        // A skip at this point skips all tests of the class.
        if (QStandardPaths::findExecutable("dbus-daemon").isEmpty())
            QSKIP("dbus-daemon is not installed");
        QTemporaryFile config; // of a bus that starts no services by itself
        QVERIFY(config.open());
        config.write("<busconfig><type>session</type><listen>unix:tmpdir=/tmp</listen><policy context='default'>"
                     "<allow own='*'/><allow send_destination='*'/><allow receive_sender='*'/></policy></busconfig>");
        config.close();
        m_daemon.start("dbus-daemon", {"--config-file=" + config.fileName(), "--nofork", "--print-address"});
        // The daemon prints its address after it has read its configuration, so the temporary file
        // may go at the end of this function.
        QVERIFY(m_daemon.waitForReadyRead());
        // Must be set before anything connects to the session bus, or the tests would reach the
        // user's real key ring.
        qputenv("DBUS_SESSION_BUS_ADDRESS", m_daemon.readLine().trimmed());
        m_service = std::make_unique<AskingSecretService>();
    }
    void cleanupTestCase()
    {
        // The service goes first, while its bus is still running.
        m_service.reset();
        m_daemon.terminate();
        m_daemon.waitForFinished();
    }

    // Comes first, as libsecret reports an error of its own when a service ends whose items it has in memory.
    void forgetsTheQuestionOfAServiceThatEnds()
    {
        m_service->m_hasItem = true;
        const auto store = SecretStore::system("Test");
        // Removing succeeds as soon as the question is asked; the item itself is still there.
        QVERIFY(store->remove("key"));
        QCOMPARE(m_service->m_openPrompts, 1);
        m_service.reset();
        m_service = std::make_unique<AskingSecretService>();
        // A store refuses to write while a deletion waits for its answer, so this succeeds only
        // once the old question is forgotten. The store may notice the change of service late,
        // hence the repeated tries.
        QTRY_VERIFY(store->write("key", "new"));
    }

    void asksThePlayerToOpenTheKeyRing_data()
    {
        QTest::addColumn<bool>("hasKeyRing");
        QTest::addColumn<bool>("agrees");
        QTest::newRow("opened") << true << true;
        QTest::newRow("stays locked") << true << false;
        // Without a key ring, the same request leads to the prompt that creates one.
        QTest::newRow("made") << false << true;
        QTest::newRow("not made") << false << false;
    }

    void asksThePlayerToOpenTheKeyRing()
    {
        QFETCH(bool, hasKeyRing);
        QFETCH(bool, agrees);
        m_service->m_hasKeyRing = hasKeyRing;
        m_service->m_isLocked = hasKeyRing;
        m_service->m_prompts = 0;
        const auto store = SecretStore::system("Test");
        QCOMPARE(store->read("key").status, Status::Unavailable);

        QStringList events;
        connect(store.get(), &SecretStore::opened, this, [&] { events += "opened"; });
        auto gone = std::make_unique<QObject>();
        store->unlock(this, [&] { events += "first"; });
        // The object that this callback belongs to is destroyed before the answer, so the callback
        // must not run.
        store->unlock(gone.get(), [&] { events += "gone"; });
        store->unlock(this, [&] { events += "second"; });
        gone.reset();
        QTRY_COMPARE(m_service->m_openPrompts, 1);
        QElapsedTimer timer;
        timer.start();
        QCOMPARE(store->read("key").status, Status::Unavailable);
        QVERIFY2(timer.elapsed() < 1'000, "a prompt is no reason to wait");
        QCOMPARE(events, QStringList());

        m_service->answerPrompt(agrees);
        // The callbacks run after a refusal too, so that no caller waits forever. Only consent
        // adds "opened", and it comes ahead of them.
        QTRY_COMPARE(events.size(), agrees ? 3 : 2);
        QCOMPARE(events.join(' '), agrees ? "opened first second" : "first second");
        // Three requests share one prompt, and neither of the two reads has opened another.
        QCOMPARE(m_service->m_prompts, 1);
        QCOMPARE(store->read("key").status == Status::Unavailable, !agrees);

        // An unlocked key ring needs no prompt. After a refusal, the user can be asked again.
        store->unlock(this, [&] { events += "third"; });
        if (!agrees) {
            QTRY_COMPARE(m_service->m_openPrompts, 1);
            m_service->answerPrompt(true);
        }
        QTRY_COMPARE(events.last(), "third");
        // After consent the third request needs no prompt, so the count stays at 1. After a
        // refusal it opens a second one.
        QCOMPARE(m_service->m_prompts, agrees ? 1 : 2);
    }

    void asksForTheItemsOfAnOpenKeyRing()
    {
        m_service->m_hasItem = true;
        m_service->m_isLocked = true;
        m_service->m_locksOnlyItems = true;
        const auto store = SecretStore::system("Test");
        QVERIFY2(!store->write("key", "new"), "the launcher would wait for a prompt");
        QVERIFY2(store->read({}).status == Status::Unavailable, "the launcher would try again and again");

        bool isOver = false;
        store->unlock(this, [&] { isOver = true; });
        QTRY_COMPARE(m_service->m_openPrompts, 1);
        m_service->answerPrompt(true);
        QTRY_VERIFY(isOver);
        // No item has an empty key, so once the item is unlocked the answer is a plain NotFound.
        // Before that, the store could not tell.
        QCOMPARE(store->read({}).status, Status::NotFound);
        QVERIFY(store->write("key", "new"));
    }

    void closesThePromptAtTheEnd_data()
    {
        QTest::addColumn<bool>("hangs");
        QTest::newRow("answers") << false;
        QTest::newRow("hangs") << true;
    }

    void closesThePromptAtTheEnd()
    {
        QFETCH(bool, hangs);
        m_service->m_isLocked = true;
        m_service->m_locksOnlyItems = false;
        auto store = SecretStore::system("Test");
        // The store is destroyed while its prompt is open, and then it must not call back.
        store->unlock(this, [] { QFAIL("the store has gone"); });
        QTRY_COMPARE(m_service->m_openPrompts, 1);
        m_service->m_hangs = hangs;
        QElapsedTimer timer;
        timer.start();
        store.reset();
        QVERIFY2(timer.elapsed() < 3'000, "the launcher would not end");
        // A service that answers gets the Dismiss and closes its prompt. One that hangs drops the
        // call before it counts anything, so its prompt stays at 1.
        QCOMPARE(m_service->m_openPrompts, hangs ? 1 : 0);
        // The service is shared, so later tests would get no answers.
        m_service->m_hangs = false;
    }

    void letsThePlayerDecideOnADeletion_data()
    {
        QTest::addColumn<bool>("agrees");
        QTest::newRow("deleted") << true;
        QTest::newRow("kept") << false;
    }

    void letsThePlayerDecideOnADeletion()
    {
        QFETCH(bool, agrees);
        m_service->m_hasItem = true;
        m_service->m_isLocked = true;
        m_service->m_locksOnlyItems = true;
        // The row that hangs in the test before leaves its prompt in this count.
        m_service->m_openPrompts = 0;
        m_service->m_prompts = 0;
        const auto store = SecretStore::system("Test");
        QSignalSpy opened(store.get(), &SecretStore::opened);
        // The item is locked, so this fails and nobody is asked. For "gone" there is no item,
        // which counts as removed.
        QVERIFY(!store->remove("key"));
        QVERIFY(store->remove("gone"));
        // Would deliver an "opened" signal that is waiting in the queue.
        QCoreApplication::processEvents();
        QVERIFY2(opened.isEmpty(), "the launcher would remove both again and again");
        QCOMPARE(m_service->m_prompts, 0); // not at each start

        // An explicit request may prompt. Once the item is open, the signal tells the launcher
        // that it can try its removals again.
        store->unlock(this, [] {});
        QTRY_COMPARE(m_service->m_openPrompts, 1);
        m_service->answerPrompt(true);
        QVERIFY(opened.wait());
        QElapsedTimer timer;
        timer.start();
        QVERIFY(store->remove("key"));
        // Accepted as well, but its prompt has to wait for the first one, so the count below stays
        // at 1.
        QVERIFY(store->remove("next"));
        QVERIFY2(timer.elapsed() < 1'000, "the launcher would wait for the player");
        QCOMPARE(m_service->m_openPrompts, 1);
        // The service still has the item; the store hides it while its deletion is undecided.
        QCOMPARE(store->read("key").status, Status::NotFound);
        QVERIFY2(!store->write("key", "new"), "the player's answer would delete the new secret");

        m_service->answerPrompt(agrees);
        QTRY_VERIFY(store->write("key", "new"));
        // After consent, the deletion of "next" asks its own question. After a refusal, it is not
        // asked at all.
        QCOMPARE(m_service->m_openPrompts, agrees ? 1 : 0); // for the next secret
    }

    void opensANewSessionInPlaceOfAUselessOne()
    {
        m_service->m_hasItem = true;
        m_service->m_isLocked = false;
        const auto store = SecretStore::system("Test");
        m_service->m_isSessionUseless = true;
        // The first attempt fails with "no such session". The value arrives only if the store then
        // opens a new session, which clears the flag, and tries again.
        QCOMPARE(store->read("key").value, "old");
        // Set again, as the read has cleared it and writing has to recover by itself too.
        m_service->m_isSessionUseless = true;
        QVERIFY(store->write("key", "new"));
    }

    void startsTheWalletOfKde_data()
    {
        QTest::addColumn<QString>("name");
        QTest::newRow("5") << "org.kde.kwalletd5";
        QTest::newRow("6") << "org.kde.kwalletd6";
    }

    void startsTheWalletOfKde()
    {
        QFETCH(QString, name);
        m_service->m_hasItem = true;
        m_service->m_isLocked = false;
        const auto store = SecretStore::system("Test");
        m_service->sleepAs(name);
        // The value can only arrive if the store called the wallet under its KDE name, which
        // brought the Secret Service's name back.
        QCOMPARE(store->read("key").value, "old");

        m_service->sleepAs(name); // only a click starts it again, as a wallet that is switched off ends at once
        QCOMPARE(store->read("key").status, Status::Unavailable);
        bool isOver = false;
        // Counts as the click: unlocking may wake the wallet a second time, where reading did not.
        store->unlock(this, [&] { isOver = true; });
        QTRY_VERIFY(isOver);
        QCOMPARE(store->read("key").value, "old");
    }

    void copesWithSilence()
    {
        const auto store = SecretStore::system("Test");
        // Stays on at the end, which is harmless only as long as this is the last test.
        m_service->m_hangs = true;
        QElapsedTimer timer;
        timer.start();
        QCOMPARE(store->read("other").status, Status::Unavailable);
        QVERIFY2(timer.restart() < 10'000, "D-Bus itself gives up after 25 seconds");
        // The store has to remember the silence of the first read and give up at once.
        QCOMPARE(store->read("other").status, Status::Unavailable);
        QVERIFY2(timer.elapsed() < 1'000, "each secret of a start would wait anew");
    }
};

QTEST_GUILESS_MAIN(tst_SecretServicePrompt)
#include "tst_SecretServicePrompt.moc"
