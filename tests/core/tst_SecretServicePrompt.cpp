// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/SecretStore.h"

#include <QDBusConnection>
#include <QDBusError>
#include <QDBusMessage>
#include <QDBusObjectPath>
#include <QDBusVariant>
#include <QDBusVirtualObject>
#include <QProcess>
#include <QStandardPaths>
#include <QTest>
#include <QThread>

namespace {

/// A Secret Service that asks its user before it deletes. The user refuses.
class AskingSecretService : public QDBusVirtualObject
{
public:
    QString introspect(const QString&) const override { return {}; }

    bool handleMessage(const QDBusMessage& call, const QDBusConnection& bus) override
    {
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
    void tellsThatARefusedSecretIsStillThere()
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

        QVERIFY(!SecretStore::system("Test")->remove("key"));
        thread.quit();
        thread.wait();
        QDBusConnection::disconnectFromBus("service");
        daemon.terminate();
        daemon.waitForFinished();
    }
};

QTEST_GUILESS_MAIN(tst_SecretServicePrompt)
#include "tst_SecretServicePrompt.moc"
