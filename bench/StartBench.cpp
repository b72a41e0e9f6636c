// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include <QCoreApplication>
#include <QProcess>

namespace {

/// Until the window has been painted. The messages go through a file, as a reader that wakes for each one would slow
/// the program down.
void startWindow(const QString& program, const QStringList& arguments, const QDir& folder,
                 QProcessEnvironment environment = QProcessEnvironment::systemEnvironment())
{
    environment.insert("TMPDIR", folder.path()); // the launcher would warn of data in there
    environment.insert("QT_QPA_PLATFORM", "offscreen");
    environment.insert("QT_LOGGING_RULES", "qt.widgets.painting=true");
    QFile messages(folder.filePath("messages"));
    require(messages.open(QIODevice::ReadWrite), "making " + messages.fileName());
    QProcess process;
    process.setProcessEnvironment(environment);
    process.setStandardErrorFile(messages.fileName());
    process.start(program, arguments);
    QByteArray end;
    while (!end.contains("Flushing top level")) {
        require(!process.waitForFinished(1), "starting " + program);
        end = end.right(100) + messages.readAll();
    }
    process.kill();
    process.waitForFinished();
}

void startLauncher(const QString& dataFolder, const QDir& folder, bool isDiskSlow = false)
{
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    if (isDiskSlow) {
        environment.insert("LD_PRELOAD", slowDiskLibrary());
        environment.insert("SLOW_FOLDER", dataFolder);
    }
    startWindow(QCoreApplication::applicationDirPath() + "/../src/tarnwick-launcher", {"--dir", dataFolder}, folder,
                environment);
}

Comparison startWithAndWithout(const QDir& input, bool isDiskSlow)
{
    const QString full = input.filePath("full");
    require(QDir().mkdir(full), "making " + full);
    makeInstances(QDir(full));
    return {
        .tool = "empty start",
        .byLauncher = [=](const QDir& folder) { startLauncher(full, folder, isDiskSlow); },
        .byTool = [=](const QDir& folder) { startLauncher(input.filePath("empty"), folder, isDiskSlow); },
    };
}

} // namespace

Comparison start(const QDir& input)
{
    return {
        .tool = "smallest window",
        .byLauncher = [=](const QDir& folder) { startLauncher(input.filePath("data"), folder); },
        .byTool =
            [](const QDir& folder) {
                startWindow(QCoreApplication::applicationDirPath() + "/smallest-window", {}, folder);
            },
    };
}

Comparison startWithInstances(const QDir& input)
{
    return startWithAndWithout(input, false);
}

Comparison startOnSlowDisk(const QDir& input)
{
    return startWithAndWithout(input, true);
}
