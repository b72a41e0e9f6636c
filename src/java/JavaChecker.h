// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/ProcessGroup.h"
#include "meta/JavaVersion.h"
#include "tasks/Task.h"

#include <QTimer>

#include <chrono>

/// Runs a `java` once to find out its version and architecture, and whether it works with these options.
///
/// The task always succeeds. The result comes with `checkFinished`, which is emitted right before the end.
class JavaChecker : public Task
{
    Q_OBJECT

public:
    struct Result
    {
        enum Outcome {
            Errored,       ///< did not start, crashed, timed out, or exited with an error
            InvalidOutput, ///< ran, but did not print its properties
            Valid
        };

        QString path;
        int id = 0;
        QString bitness; ///< "64" or "32"
        QString osArch;
        JavaVersion runtimeVersion;
        QString runtimeVendor;
        QString outputText;
        QString errorText;
        bool is64Bit = false;
        Outcome outcome = Errored;
    };

    /// `args` is one command line. Sizes are in MiB; 0 sets no option, nor does a `permGen` of 64. `id` is only copied
    /// to the result.
    JavaChecker(const QString& path, const QString& args, int minMem, int maxMem, int permGen, int id);

    /// How long the runtime may take before it is killed.
    void setTimeLimit(std::chrono::milliseconds limit) { m_killTimer.setInterval(limit); }

signals:
    void checkFinished(const JavaChecker::Result& result);

protected:
    void executeTask() override;

private slots:
    void timeout();
    void finished(int exitCode, QProcess::ExitStatus status);
    void error(QProcess::ProcessError kind);

private:
    QStringList arguments(const QString& checkerPath) const;
    Result newResult() const;
    static void readOutput(Result& result);
    void report(const Result& result);

    const QString m_path;
    const QString m_args;
    const int m_minMem;
    const int m_maxMem;
    const int m_permGen;
    const int m_id;
    const shared_qobject_ptr<ProcessGroup> m_process = makeShared<ProcessGroup>(); ///< deleted later than this object
    QTimer m_killTimer;
};
