// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/ExternalTools.h"

#include <utility>

BaseProfiler::~BaseProfiler()
{
    // The game is over, but the player may still study what the profiler found out about it.
    if (m_profilerProcess)
        letGo()->setParent(nullptr);
}

void BaseProfiler::startProfiler(const QString& program, const QStringList& arguments)
{
    m_profilerProcess = new ProcessGroup(this);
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
    letGo()->terminate();
    emit abortLaunch(tr("Profiler aborted"));
}

/// Gives the process away, and hears nothing more of it.
ProcessGroup* BaseProfiler::letGo()
{
    ProcessGroup* const process = std::exchange(m_profilerProcess, nullptr);
    process->disconnect(this);
    connect(process, &QProcess::finished, process, &QObject::deleteLater);
    return process;
}

void BaseProfiler::releaseProfiler()
{
    std::exchange(m_profilerProcess, nullptr)->deleteLater();
}
