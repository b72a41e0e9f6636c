// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/ExternalTools.h"

#include <utility>

void BaseProfiler::startProfiler(const QString& program, const QStringList& arguments)
{
    m_profilerProcess = new QProcess(this);
    connect(m_profilerProcess, &QProcess::started, this, &BaseProfiler::profilerStarted);
    connect(m_profilerProcess, &QProcess::finished, this, &BaseProfiler::profilerFinished);
    connect(m_profilerProcess, &QProcess::errorOccurred, this, &BaseProfiler::profilerError);
    m_profilerProcess->start(program, arguments);
}

void BaseProfiler::profilerFinished(int, QProcess::ExitStatus status)
{
    releaseProfiler();
    if (status == QProcess::CrashExit)
        emit abortLaunch(tr("Profiler aborted"));
}

/// A program that does not start reports no end.
void BaseProfiler::profilerError(QProcess::ProcessError error)
{
    if (error != QProcess::FailedToStart)
        return;
    const QString reason = m_profilerProcess->errorString();
    releaseProfiler();
    emit abortLaunch(reason);
}

void BaseProfiler::abortProfilingImpl()
{
    if (!m_profilerProcess)
        return;
    QProcess* const process = std::exchange(m_profilerProcess, nullptr);
    process->disconnect(this); // its end is reported here
    connect(process, &QProcess::finished, process, &QObject::deleteLater);
    process->terminate();
    emit abortLaunch(tr("Profiler aborted"));
}

void BaseProfiler::releaseProfiler()
{
    std::exchange(m_profilerProcess, nullptr)->deleteLater();
}
