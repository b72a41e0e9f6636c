// SPDX-License-Identifier: GPL-3.0-or-later
#include "Bench.h"

#include "kit/ScriptedTask.h"
#include "launch/LogModel.h"
#include "tasks/ConcurrentTask.h"
#include "ui/common/LogView.h"
#include "ui/common/ProgressDialog.h"

#include <QCoreApplication>
#include <QEventLoop>

namespace {

constexpr int lineCount = 100'000;

/// Adds lines as a game writes them, a hundred at a time. The end of the text stays in sight.
void fill(QPlainTextEdit& view, const std::function<void(const QString&)>& addLine)
{
    view.resize(800, 500);
    view.show();
    for (int i = 0; i < lineCount; ++i) {
        addLine(QString("[12:34:56] [Render thread/WARN]: Missing texture number %1 in resource pack").arg(i));
        if (i % 100 == 0)
            QCoreApplication::processEvents();
    }
    while (view.blockCount() < lineCount)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

std::unique_ptr<ConcurrentTask> manySteps()
{
    auto job = std::make_unique<ConcurrentTask>("job", 6);
    for (int i = 0; i < 10'000; ++i) {
        job->addTask(makeShared<ScriptedTask>([i](ScriptedTask& step) {
            step.setStatus("Downloading asset " + QString::number(i));
            step.setProgress(1, 2);
            QMetaObject::invokeMethod(&step, &ScriptedTask::emitSucceeded, Qt::QueuedConnection);
        }));
    }
    return job;
}

} // namespace

Comparison showLog(const QDir&)
{
    return {
        .tool = "plain text view",
        .byLauncher =
            [](const QDir&) {
                LogModel model;
                LogView view;
                view.setModel(&model);
                fill(view, [&model](const QString& line) { model.append(MessageLevel::Warning, line); });
            },
        .byTool =
            [](const QDir&) {
                QPlainTextEdit view;
                fill(view, [&view](const QString& line) { view.appendPlainText(line); });
            },
    };
}

Comparison showSteps(const QDir&)
{
    return {
        .tool = "without a window",
        .byLauncher =
            [](const QDir&) {
                ProgressDialog dialog;
                require(dialog.execWithTask(manySteps()) == QDialog::Accepted, "running the steps");
            },
        .byTool =
            [](const QDir&) {
                const auto job = manySteps();
                QEventLoop loop;
                QObject::connect(job.get(), &Task::finished, &loop, &QEventLoop::quit);
                job->start();
                loop.exec();
            },
    };
}
