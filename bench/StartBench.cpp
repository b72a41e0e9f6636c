// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include <QCoreApplication>
#include <QProcess>

namespace {

/// Starts the program and waits until its window is painted. The messages go through a file, as a reader that wakes for
/// each one would slow the program down.
void startWindow(const QString& program, const QStringList& arguments, const QDir& folder,
                 QProcessEnvironment environment = QProcessEnvironment::systemEnvironment())
{
    environment.insert("TMPDIR", folder.path()); // else the launcher warns of data in a temporary folder
    environment.insert("QT_QPA_PLATFORM", "offscreen");
    // Makes Qt write the painting messages that the loop below waits for.
    environment.insert("QT_LOGGING_RULES", "qt.widgets.painting=true");
    QFile messages(folder.filePath("messages"));
    // Opened before the start, so that the file exists. The same handle then reads whatever the
    // program has added since the last look.
    require(messages.open(QIODevice::ReadWrite), "making " + messages.fileName());
    QProcess process;
    process.setProcessEnvironment(environment);
    process.setStandardErrorFile(messages.fileName());
    process.start(program, arguments);
    QByteArray end;
    while (!end.contains("Flushing top level")) {
        // Waits at most 1 ms, which also sets the pace of the loop. If the program ends before it
        // has painted, this reports it.
        require(!process.waitForFinished(1), "starting " + program);
        // Keeps the last 100 bytes, so that the text of 18 characters is found even if one read
        // ends in the middle of it.
        end = end.right(100) + messages.readAll();
    }
    process.kill();
    // kill() only asks for the end. Waiting for it keeps this program from running on into the
    // next measurement.
    process.waitForFinished();
}

void startLauncher(const QString& dataFolder, const QDir& folder,
                   const QProcessEnvironment& environment = QProcessEnvironment::systemEnvironment())
{
    // Found from the folder of this program, so the current folder does not matter.
    startWindow(QCoreApplication::applicationDirPath() + "/../src/tarnwick-launcher", {"--dir", dataFolder}, folder,
                environment);
}

Comparison startWithAndWithout(const QDir& input, bool isDiskSlow)
{
    const QString full = input.filePath("full");
    require(QDir().mkdir(full), "making " + full);
    makeInstances(QDir(full));
    // Returns work that holds its own copy of the environment, so the two sides differ only in
    // their data folder.
    const auto startIn = [=](const QString& dataFolder) {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        if (isDiskSlow) {
            // Loaded into the started program only. Each start is a new process with an empty list
            // of touched files, so every run meets an uncached disk.
            environment.insert("LD_PRELOAD", slowDiskLibrary());
            environment.insert("SLOW_FOLDER", dataFolder);
        }
        return [=](const QDir& folder) { startLauncher(dataFolder, folder, environment); };
    };
    return {.tool = "empty start", .byLauncher = startIn(full), .byTool = startIn(input.filePath("empty"))};
}

} // namespace

Comparison start(const QDir& input)
{
    // Both sides go through startWindow(), so both end at the same message about the first painted
    // window.
    return {
        .tool = "smallest window",
        .byLauncher = [=](const QDir& folder) { startLauncher(input.filePath("data"), folder); },
        .byTool =
            [](const QDir& folder) {
                startWindow(QCoreApplication::applicationDirPath() + "/smallest-window", {}, folder);
            },
    };
}

/// Starts with the community's home in front. The site cannot be reached, but the window does not wait for it.
Comparison startWithSite(const QDir& input)
{
    const QString services = input.filePath("services.json");
    writeFile(services, R"({"siteBaseURL": "http://127.0.0.1:9"})");
    // Both sides set the variable and use the same data folder, so only the value of the variable
    // differs between them.
    const auto startWith = [=](const QString& file) {
        return [=](const QDir& folder) {
            QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
            environment.insert("TARNWICKLAUNCHER_SERVICES", file);
            startLauncher(input.filePath("data"), folder, environment);
        };
    };
    return {.tool = "without a site", .byLauncher = startWith(services), .byTool = startWith({})};
}

Comparison startWithInstances(const QDir& input)
{
    return startWithAndWithout(input, false);
}

Comparison startOnSlowDisk(const QDir& input)
{
    return startWithAndWithout(input, true);
}
