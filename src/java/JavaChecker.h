// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/ProcessGroup.h"
#include "meta/JavaVersion.h"
#include "tasks/Task.h"

#include <QTimer>

#include <chrono>

/// Runs a `java` once to learn what it is and whether it works with these options.
///
/// The task succeeds whatever comes out; the outcome comes with `checkFinished`, right before the end.
class JavaChecker : public Task
{
    Q_OBJECT

public:
    struct Result
    {
        enum Outcome {
            Errored,       ///< did not start, crashed, took too long, or says that it failed
            InvalidOutput, ///< ran, but did not tell what it is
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

    /// `args` is one command line. Sizes are in MiB; 0 sets none, nor does a `permGen` of 64.
    /// `id` only comes back with the result.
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
    const shared_qobject_ptr<ProcessGroup> m_process = makeShared<ProcessGroup>(); ///< may outlive us while it reports
    QTimer m_killTimer;
};
