// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>

#include <algorithm>
#include <cstdio>
#include <stdexcept>

namespace {

struct Measure
{
    QString name;
    Comparison (*prepare)(const QDir& input);
};

const Measure measures[] = {
    {"download 2,000 assets", downloadAssets},
    {"download 500 libraries", downloadLibraries}, // while the disk writes slowly
    {"install 500 mods", installMods},
    {"install a modpack", installPack}, // with 500 files
    {"100,000 log lines", gameLog},
    {"copy 10,000 files", copyTree},
    {"copy an instance", copyInstance}, // of 10,000 files
    {"copy a world", copyWorld},        // of 10,000 files
    {"size of a world", sizeOfWorld},   // of 10,000 files
    {"500 worlds, slow disk", listWorlds},
    {"list 500 mods", listMods},
    {"list 5,000 mods again", listModsAgain}, // none of which has changed
    {"600 records of mods", writeRecords},    // 600 more exist already
    {"fingerprint of 1 GB", fingerprint},
    {"SHA-512 of 1 GB", sha512},
    {"verify a 1 GB pack", verifyPack},
    {"open 500 mods", openMods},            // on the page of their instance
    {"300 blocked mods", findBlockedMods},  // among 10,000 downloads
    {"show 1,000 projects", showProjects},  // found by a search
    {"show 1,000 packs", showPacks},        // of one service, when its page opens
    {"show 10,000 versions", showVersions}, // of the selected pack
    {"new-instance dialog", openNewInstance},
    {"200 screenshots", showScreenshots}, // as thumbnails, four at a time
    {"show 10,000 files", showFiles},     // in the dialog that chooses files to export
    {"show 100,000 lines", showLog},
    {"open a log of 12 MB", openLog},
    {"open a packed log", openPackedLog}, // 12 MB too
    {"show 10,000 steps", showSteps},
    {"open the settings", openSettings}, // with all pages
    {"open 300 skins", listSkins},
    {"add one to 300 skins", addSkin}, // the other files have not changed
    {"find 1,000 instances", findInstances},
    {"1,000 FTB instances", findFtbInstances}, // found for import
    {"sort 1,000 instances", sortInstances},
    {"show 1,000 instances", showInstances},
    {"select 1,000 instances", selectInstances},
    {"rename an instance", renameInstance},
    {"merge 5,000 versions", mergeVersionList},
    {"launch a game", launchGame},
    {"launch with 500 mods", launchWithMods},
    {"launch a game online", launchGameOnline},
    {"resolve 30 components", resolveComponents},
    {"check 10,000 assets", checkAssets},
    {"assets, slow disk", checkAssetsOnSlowDisk}, // 10,000 of them
    {"change 100 accounts", changeAccounts},
    {"start", start},
    {"start with a site", startWithSite},
    {"start, 1,000 instances", startWithInstances},
    {"start, slow disk", startOnSlowDisk}, // with 1,000 instances
    // Both sides compress at their default level.
    {"unzip 10,000 files", extractManyFiles},
    {"unzip 1 GB file", extractLargeFile},
    {"zip 10,000 files", compressManyFiles},
    {"zip 1 GB file", compressLargeFile},
    {"export 500 mods", exportPack},
};

/// Writes each message to a file at once, as the launcher's log does, so that logging counts as part of the work.
void writeLog(QtMsgType type, const QMessageLogContext& context, const QString& message)
{
    static FILE* const file = std::tmpfile();
    std::fprintf(file, "%s\n", qUtf8Printable(qFormatLogMessage(type, context, message)));
    std::fflush(file);
}

double secondsFor(const Work& work)
{
    const QTemporaryDir folder;
    QElapsedTimer timer;
    timer.start();
    work(QDir(folder.path()));
    return timer.nsecsElapsed() / 1e9;
}

double median(QList<double> values)
{
    std::sort(values.begin(), values.end());
    return values[values.size() / 2];
}

void run(const Measure& measure)
{
    const QTemporaryDir input;
    const auto [tool, byLauncher, byTool] = measure.prepare(QDir(input.path()));
    const int rounds = secondsFor(byLauncher) < 10 ? 7 : 3;
    secondsFor(byTool); // warms the caches for both sides

    QList<double> launcherTimes;
    QList<double> toolTimes;
    QList<double> ratios;
    for (int round = 0; round < rounds; ++round) {
        launcherTimes.append(secondsFor(byLauncher));
        toolTimes.append(secondsFor(byTool));
        ratios.append(launcherTimes.last() / toolTimes.last());
    }
    const auto [least, most] = std::minmax_element(ratios.begin(), ratios.end());
    std::printf("%-22s %8.3f s %8.3f s  %-16s %5.2f  (%.2f to %.2f)\n", qUtf8Printable(measure.name),
                median(launcherTimes), median(toolTimes), qUtf8Printable(tool), median(ratios), *least, *most);
    std::fflush(stdout);
}

} // namespace

void require(bool done, const QString& what)
{
    if (!done)
        throw std::runtime_error(what.toStdString());
}

void writeFile(const QString& path, const QByteArray& content)
{
    QFile file(path);
    require(file.open(QIODevice::WriteOnly) && file.write(content) == content.size(), "writing " + path);
}

QString slowDiskLibrary()
{
    return QCoreApplication::applicationDirPath() + "/libslow-disk.so";
}

void runTool(const QString& program, const QStringList& arguments, const QDir& folder)
{
    QProcess process;
    process.setWorkingDirectory(folder.path());
    process.setStandardOutputFile(QProcess::nullDevice());
    process.start(program, arguments);
    require(process.waitForFinished(-1) && process.exitStatus() == QProcess::NormalExit && process.exitCode() == 0,
            "running " + program + ' ' + process.readAllStandardError());
}

/// `bench` runs all measures, `bench WORD` only those with WORD in their names.
int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication app(argc, argv);
    QApplication::setQuitOnLastWindowClosed(false);
    qInstallMessageHandler(writeLog);
    std::printf("%-22s %10s %10s  %-16s %5s  (in the single rounds)\n", "", "launcher", "tool", "", "ratio");
    try {
        for (const Measure& measure : measures) {
            if (measure.name.contains(app.arguments().value(1)))
                run(measure);
        }
    } catch (const std::exception& error) {
        std::fprintf(stderr, "Failed: %s\n", error.what());
        return 1;
    }
}
