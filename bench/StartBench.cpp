// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include <QCoreApplication>
#include <QProcess>

namespace {

/// Until the window has been painted.
void startWindow(const QString& program, const QStringList& arguments)
{
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("QT_QPA_PLATFORM", "offscreen");
    environment.insert("QT_LOGGING_RULES", "qt.widgets.painting=true");
    QProcess process;
    process.setProcessEnvironment(environment);
    process.setReadChannel(QProcess::StandardError);
    process.start(program, arguments);
    QByteArray log;
    while (!log.contains("Flushing top level")) {
        require(process.waitForReadyRead(), "starting " + program);
        log += process.readAll();
    }
    process.kill();
    process.waitForFinished();
}

} // namespace

Comparison start(const QDir& input)
{
    const QDir programs(QCoreApplication::applicationDirPath());
    return {
        .tool = "smallest window",
        .byLauncher =
            [=](const QDir&) {
                startWindow(programs.filePath("../src/tarnwick-launcher"), {"--dir", input.filePath("data")});
            },
        .byTool = [=](const QDir&) { startWindow(programs.filePath("smallest-window"), {}); },
    };
}
