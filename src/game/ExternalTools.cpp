// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/ExternalTools.h"

#include <utility>

BaseProfiler::~BaseProfiler()
{
    // Keep the profiler running after the game, as the player may still be viewing its results.
    if (m_profilerProcess)
        takeProcess()->setParent(nullptr);
}

void BaseProfiler::startProfiler(const QString& program, const QStringList& arguments)
{
    m_profilerProcess = new ProcessGroup(this);
    connect(m_profilerProcess, &QProcess::started, this, &BaseProfiler::profilerStarted);
    connect(m_profilerProcess, &QProcess::finished, this, &BaseProfiler::profilerFinished);
    connect(m_profilerProcess, &QProcess::errorOccurred, this, &BaseProfiler::onProfilerError);
    m_profilerProcess->start(program, arguments);
}

void BaseProfiler::profilerFinished(int, QProcess::ExitStatus status)
{
    deleteProcess();
    if (status == QProcess::CrashExit)
        emit abortLaunch(tr("Profiler aborted"));
}

/// Only handles a program that fails to start, as `finished` is not emitted for it.
void BaseProfiler::onProfilerError(QProcess::ProcessError error)
{
    if (error != QProcess::FailedToStart)
        return;
    const QString reason = m_profilerProcess->errorString();
    deleteProcess();
    emit abortLaunch(reason);
}

void BaseProfiler::abortProfilingImpl()
{
    if (!m_profilerProcess)
        return;
    takeProcess()->terminate();
    emit abortLaunch(tr("Profiler aborted"));
}

/// Disconnects from the process and returns it. It deletes itself when it has finished.
ProcessGroup* BaseProfiler::takeProcess()
{
    ProcessGroup* const process = std::exchange(m_profilerProcess, nullptr);
    process->disconnect(this);
    connect(process, &QProcess::finished, process, &QObject::deleteLater);
    return process;
}

void BaseProfiler::deleteProcess()
{
    std::exchange(m_profilerProcess, nullptr)->deleteLater();
}
