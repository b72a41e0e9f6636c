// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/FileSystem.h"
#include "sample/FilledData.h"
#include "sample/SampleServices.h"

#include <QCoreApplication>
#include <QProcess>
#include <QTemporaryDir>

#include <csignal>
#include <cstdio>

/// Runs the launcher with local services and an empty data folder, or with a filled one if the first argument is
/// "--filled". Deletes the folder at the end.
int main(int argc, char** argv)
{
    const QCoreApplication app(argc, argv);
    std::signal(SIGINT, [](int) {}); // the launcher gets SIGINT too; this process waits for it

    const QString here = QCoreApplication::applicationDirPath();
    SampleServices services(here + "/SampleGame.jar");
    services.offerSite();
    const QTemporaryDir folder;
    QDir(folder.path()).mkdir("temporary");
    const QString addresses = folder.filePath("services.json");
    FS::write(addresses, services.addresses());

    const QString data = folder.filePath("data");
    const QString ftbApp = folder.filePath("ftb-app");
    services.makeFtbApp(ftbApp);
    // The default language is French, which has few translated texts here.
    FS::write(data + "/tarnwick-launcher.cfg", "Language=en_US\nFTBAppInstancesPath=" + ftbApp.toUtf8() + '\n');
    QStringList words = QCoreApplication::arguments().mid(1);
    if (words.value(0) == "--filled") {
        words.removeFirst();
        services.fillCache(data, {"1.5.2", "1.21.4"});
        makeFilledData(data, services.modrinth(), services.gameServers(), services.modpack());
    }

    std::printf("Metadata server, also for a launcher without --sample:\n  %s\n",
                qPrintable(services.metadataServer()));
    std::puts("Modpacks to import:");
    const QMap<QString, QString> packs = services.packs();
    for (auto pack = packs.begin(); pack != packs.end(); ++pack)
        std::printf("  %-10s  %s\n", qPrintable(pack.key()), qPrintable(pack.value()));
    std::printf("Codes to type:\n  FTB Legacy  %s, for a private pack\n  ATLauncher  %s, for the mods of \"%s\"\n",
                qPrintable(PackServices::legacyFtbCode), qPrintable(PackServices::atlShareCode),
                qPrintable(PackServices::atlPackWithChoices));
    std::printf("Server to join:\n  %s\nPlayers with skins to import:\n  %s\n",
                qPrintable(services.gameServers().first()), qPrintable(SkinServices::otherPlayers().join(", ")));
    std::fflush(stdout);

    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("TMPDIR", folder.filePath("temporary")); // else the launcher warns of data in a temporary folder
    environment.insert("TARNWICKLAUNCHER_SERVICES", addresses);
    QProcess launcher;
    launcher.setProcessEnvironment(environment);
    launcher.setProcessChannelMode(QProcess::ForwardedChannels);
    QObject::connect(&launcher, &QProcess::finished, &app, &QCoreApplication::exit);
    QObject::connect(&launcher, &QProcess::errorOccurred, &app, [](QProcess::ProcessError error) {
        if (error == QProcess::FailedToStart)
            QCoreApplication::exit(1);
    });
    launcher.start(here + "/../../src/tarnwick-launcher", QStringList{"--dir", data} + words);
    return QCoreApplication::exec();
}
