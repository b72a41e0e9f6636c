// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/SecretStore.h"
#include "kit/KeyRingSession.h"
#include "kit/LogCapture.h"
#include "kit/MemorySecretStore.h"

#include <QStandardPaths>
#include <QTest>

using Status = SecretStore::Status;

// Checks the contract of a secret store twice: against a memory-backed store whose flag
// m_unavailable makes the backend refuse, and against the Secret Service behind a KeyRingSession.
// Both tests expect that a refused write reports failure, yet the same object still answers reads
// with the new value.
class tst_SecretStore : public QObject
{
    Q_OBJECT

private slots:
    void keepsInMemoryWhatTheStoreDoesNotTake()
    {
        LogCapture log;
        MemorySecretStore store;
        store.m_items = {{"old", "1"}, {"removed", "1"}};
        store.m_unavailable = true;

        // An unreachable backend is told apart from a missing secret, so a caller does not take
        // "cannot look" for "not there".
        QCOMPARE(store.read("old").status, Status::Unavailable);
        QVERIFY(!store.write("new", "2"));
        QVERIFY(!store.remove("removed"));
        QCOMPARE(store.read("new").value, "2");
        QCOMPARE(store.read("removed").status, Status::NotFound);
        // Several calls met the unavailable store, but they add up to one warning.
        QCOMPARE(log.texts(QtWarningMsg).size(), 1);

        store.m_unavailable = false;
        QCOMPARE(store.read("old").value, "1");
        QCOMPARE(store.read("new").value, "2");
        // Until here "new" lives in the object only. Once this write reaches m_items, the last
        // read must give 3 and not the 2 kept before.
        QVERIFY(store.write("new", "3"));
        QCOMPARE(store.m_items.value("new"), "3");
        QCOMPARE(store.read("new").value, "3");
    }

    void usesTheSecretService()
    {
        for (const char* program : {"dbus-daemon", "dbus-send", "gnome-keyring-daemon"}) {
            if (QStandardPaths::findExecutable(program).isEmpty())
                QSKIP(qPrintable(QString("%1 is not installed").arg(program)));
        }
        KeyRingSession session;
        const auto store = SecretStore::system("Test");
        QCOMPARE(store->read("a").status, Status::NotFound);
        QVERIFY(store->write("a", "first"));
        QVERIFY(store->write("a", "zweites Geheimnis: ü\n"));
        QVERIFY(store->write("b", ""));
        QCOMPARE(store->read("a").value, "zweites Geheimnis: ü\n");
        // An empty secret is still a stored one, so its status and not its value tells that it
        // exists.
        QCOMPARE(store->read("b").status, Status::Found);
        QCOMPARE(SecretStore::system("Other")->read("a").status, Status::NotFound);
        QVERIFY(store->remove("a"));
        // Removing what is already gone counts as success.
        QVERIFY(store->remove("a"));
        QCOMPARE(SecretStore::system("Test")->read("a").status, Status::NotFound);

        session.lock();
        QCOMPARE(store->read("b").status, Status::Unavailable);
        QVERIFY(!store->write("c", "1"));
        session.end();
        // "b" was stored in the service and is out of reach now. "c" was refused while locked, so
        // this object still holds it.
        QCOMPARE(store->read("b").status, Status::Unavailable);
        QCOMPARE(store->read("c").value, "1");
    }
};

QTEST_GUILESS_MAIN(tst_SecretStore)
#include "tst_SecretStore.moc"
