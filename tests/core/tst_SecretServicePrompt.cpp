// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/SecretStore.h"

#include <QDBusConnection>
#include <QDBusError>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QDBusVariant>
#include <QDBusVirtualObject>
#include <QElapsedTimer>
#include <QProcess>
#include <QStandardPaths>
#include <QTest>
#include <QThread>

#include <atomic>

namespace {

/// A Secret Service that asks its user before it deletes. The user refuses.
class AskingSecretService : public QDBusVirtualObject
{
public:
    std::atomic<bool> m_hangs = false;

    QString introspect(const QString&) const override { return {}; }

    bool handleMessage(const QDBusMessage& call, const QDBusConnection& bus) override
    {
        if (m_hangs)
            return true;
        const QString folder = "/org/freedesktop/secrets";
        const auto path = [&](const char* name) { return QDBusObjectPath(folder + name); };
        QDBusMessage answer = call.createReply();
        if (call.member() == "GetAll")
            answer << QVariantMap{{"Locked", false}};
        else if (call.member() == "OpenSession" && call.arguments().value(0) != "plain")
            answer = call.createErrorReply(QDBusError::NotSupported, "no encryption");
        else if (call.member() == "OpenSession")
            answer << QVariant::fromValue(QDBusVariant("")) << QVariant::fromValue(path("/session"));
        else if (call.member() == "ReadAlias")
            answer << QVariant::fromValue(path("/collection"));
        else if (call.member() == "SearchItems")
            answer << QVariant::fromValue(QList<QDBusObjectPath>{path("/item")});
        else if (call.member() == "Delete")
            answer << QVariant::fromValue(path("/prompt"));
        bus.send(answer);

        if (call.member() == "Prompt") {
            auto refusal = QDBusMessage::createSignal(call.path(), call.interface(), "Completed");
            refusal << true << QVariant::fromValue(QDBusVariant(""));
            bus.send(refusal);
        }
        return true;
    }
};

} // namespace

class tst_SecretServicePrompt : public QObject
{
    Q_OBJECT

private slots:
    void copesWithARefusalAndWithSilence()
    {
        if (QStandardPaths::findExecutable("dbus-daemon").isEmpty())
            QSKIP("dbus-daemon is not installed");
        QProcess daemon;
        daemon.start("dbus-daemon", {"--session", "--nofork", "--print-address"});
        QVERIFY(daemon.waitForReadyRead());
        qputenv("DBUS_SESSION_BUS_ADDRESS", daemon.readLine().trimmed());

        AskingSecretService service;
        QDBusConnection bus = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "service");
        QVERIFY(bus.registerVirtualObject("/org/freedesktop/secrets", &service, QDBusConnection::SubPath));
        QVERIFY(bus.registerService("org.freedesktop.secrets"));
        QThread thread; // the store blocks this one while it asks
        service.moveToThread(&thread);
        thread.start();

        const auto store = SecretStore::system("Test");
        const bool removed = store->remove("key");

        service.m_hangs = true;
        QElapsedTimer timer;
        timer.start();
        const SecretStore::Status first = store->read("other").status;
        const qint64 untilFirst = timer.restart();
        const SecretStore::Status second = store->read("other").status;
        const qint64 untilSecond = timer.elapsed();

        thread.quit();
        thread.wait();
        QDBusConnection::disconnectFromBus("service");
        daemon.terminate();
        daemon.waitForFinished();

        QVERIFY(!removed);
        QCOMPARE(first, SecretStore::Status::Unavailable);
        QCOMPARE(second, SecretStore::Status::Unavailable);
        QVERIFY2(untilFirst < 10'000, "D-Bus itself gives up after 25 seconds");
        QVERIFY2(untilSecond < 1'000, "each secret of a start would wait anew");
    }
};

QTEST_GUILESS_MAIN(tst_SecretServicePrompt)
#include "tst_SecretServicePrompt.moc"
