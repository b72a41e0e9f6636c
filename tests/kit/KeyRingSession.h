// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QProcess>
#include <QTemporaryDir>

/// A session bus with an unlocked key ring, used in place of the desktop's.
class KeyRingSession
{
public:
    KeyRingSession()
    {
        qputenv("HOME", m_home.path().toUtf8());
        qputenv("XDG_DATA_HOME", m_home.path().toUtf8());
        qputenv("XDG_RUNTIME_DIR", m_home.path().toUtf8());
        m_bus.start("dbus-daemon", {"--session", "--nofork", "--print-address"});
        if (!m_bus.waitForReadyRead())
            qFatal("no session bus"); // never continue with the developer's key ring
        qputenv("DBUS_SESSION_BUS_ADDRESS", m_bus.readLine().trimmed());

        QProcess keyring; // exits once its daemon is ready; the daemon ends with the bus
        keyring.start("gnome-keyring-daemon", {"--unlock", "--components=secrets"});
        keyring.write("password");
        keyring.closeWriteChannel();
        keyring.waitForFinished();
    }

    ~KeyRingSession() { end(); }

    void end()
    {
        m_bus.terminate();
        m_bus.waitForFinished();
    }

    static void lock()
    {
        const QString folder = "/org/freedesktop/secrets";
        QProcess::execute("dbus-send",
                          {"--session", "--print-reply=literal", "--dest=org.freedesktop.secrets", folder,
                           "org.freedesktop.Secret.Service.Lock", "array:objpath:" + folder + "/collection/login"});
    }

private:
    QTemporaryDir m_home;
    QProcess m_bus;
};
