// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "sample/SampleServices.h"

#include <QCoreApplication>
#include <QProcess>
#include <QTemporaryDir>

#include <csignal>

/// Runs a launcher with an empty data folder and services of its own. What it makes goes when it ends.
int main(int argc, char** argv)
{
    const QCoreApplication app(argc, argv);
    std::signal(SIGINT, [](int) {}); // the launcher gets it too, and is waited for

    const QString here = QCoreApplication::applicationDirPath();
    const SampleServices services(here + "/SampleGame.jar");
    const QTemporaryDir folder;
    QDir(folder.path()).mkdir("temporary");
    const QString addresses = folder.filePath("services.json");
    FS::write(addresses, services.addresses());

    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("TMPDIR", folder.filePath("temporary")); // or the launcher warns of its place
    environment.insert("TARNWICKLAUNCHER_SERVICES", addresses);
    QProcess launcher;
    launcher.setProcessEnvironment(environment);
    launcher.setProcessChannelMode(QProcess::ForwardedChannels);
    QObject::connect(&launcher, &QProcess::finished, &app, &QCoreApplication::exit);
    QObject::connect(&launcher, &QProcess::errorOccurred, &app, [](QProcess::ProcessError error) {
        if (error == QProcess::FailedToStart)
            QCoreApplication::exit(1);
    });
    launcher.start(here + "/../../src/tarnwick-launcher",
                   QStringList{"--dir", folder.filePath("data")} + QCoreApplication::arguments().mid(1));
    return QCoreApplication::exec();
}
