// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include <QCoreApplication>
#include <QProcess>

namespace {

/// Until the window has been painted. The messages go through a file, as a reader that wakes for each one would slow
/// the program down.
void startWindow(const QString& program, const QStringList& arguments, const QDir& folder)
{
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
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

void startLauncher(const QString& dataFolder, const QDir& folder)
{
    startWindow(QCoreApplication::applicationDirPath() + "/../src/tarnwick-launcher", {"--dir", dataFolder}, folder);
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
    const QString full = input.filePath("full");
    require(QDir().mkdir(full), "making " + full);
    makeInstances(QDir(full));
    return {
        .tool = "empty start",
        .byLauncher = [=](const QDir& folder) { startLauncher(full, folder); },
        .byTool = [=](const QDir& folder) { startLauncher(input.filePath("empty"), folder); },
    };
}
