// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/FileSystem.h"
#include "core/INIFile.h"
#include "sample/SampleServices.h"

#include <QCoreApplication>
#include <QProcess>
#include <QTemporaryDir>
#include <QTest>

/// Base class of tests that run the built launcher in a process of its own. The services run in the test's process.
class BuiltLauncher
{
protected:
    BuiltLauncher()
    {
        for (const char* folder : {"home", "temporary"})
            QDir(m_folder.path()).mkdir(folder);
        m_environment.insert("HOME", path("home"));        // file dialogs store recent folders there
        m_environment.insert("TMPDIR", path("temporary")); // else the launcher warns of data in a temporary folder
        m_environment.insert("TARNWICKLAUNCHER_SERVICES", path("services.json"));
    }

    static QString gameJar() { return QCoreApplication::applicationDirPath() + "/sample/SampleGame.jar"; }
    void reach(const SampleServices& services) { FS::write(path("services.json"), services.addresses()); }

    /// Runs the launcher until it ends. Returns its exit code. `player` names a story of "Player.cpp".
    int run(const QStringList& words, const QString& player = {})
    {
        const QString settingsFile = m_data + "/tarnwick-launcher.cfg";
        INIFile settings;
        settings.loadFile(settingsFile);
        settings.set("LowMemWarning", false); // other tests may fill the memory
        settings.saveFile(settingsFile);

        QProcess launcher;
        QProcessEnvironment environment = m_environment;
        if (!player.isEmpty()) {
            environment.insert("QT_PLUGIN_PATH", QCoreApplication::applicationDirPath() + "/plugins");
            environment.insert("QT_QPA_GENERIC_PLUGINS", "player:" + player);
        }
        launcher.setProcessEnvironment(environment);
        launcher.setProcessChannelMode(QProcess::MergedChannels);
        launcher.start(QCoreApplication::applicationDirPath() + "/../src/tarnwick-launcher",
                       QStringList{"--dir", m_data} + words);
        // The services need the event loop of this thread.
        [&] { QTRY_COMPARE_WITH_TIMEOUT(launcher.state(), QProcess::NotRunning, 200000); }();
        m_log = launcher.readAll();
        const int code = launcher.exitStatus() == QProcess::NormalExit ? launcher.exitCode() : -1;
        if (code != 0)
            qInfo("%s", qPrintable(m_log));
        return code;
    }

    /// The log of a game. `game` is its folder, such as "First/minecraft".
    QString gameLog(const QString& game) const { return FS::read(m_data + "/instances/" + game + "/logs/latest.log"); }
    /// A path in a folder that is deleted with the test.
    QString path(const QString& name) const { return m_folder.filePath(name); }

private:
    const QTemporaryDir m_folder;

protected:
    QString m_data = path("data");
    QProcessEnvironment m_environment = QProcessEnvironment::systemEnvironment();
    QString m_log; ///< of the last run
};
