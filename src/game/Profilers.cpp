// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/Profilers.h"

#include "core/SettingsObject.h"
#include "launch/LaunchTask.h"

#include <QDir>
#include <QStandardPaths>

namespace {

// Connects external profilers to a running game and checks the paths to them. A tool gets the
// game's process id, starts its program, and emits readyToLaunch() once that has started, or at
// once if there is nothing to start. For JProfiler and VisualVM, registerSettings() has to come
// first, as it stores the settings object that the tools and checks read. A failed check returns
// false with a translated reason for the player.
bool refuseTool(QString* error, const QString& reason)
{
    *error = reason;
    return false;
}

/// The path of VisualVM. An invalid value when it is not installed.
QVariant installedVisualVM()
{
    for (const char* name : {"jvisualvm", "visualvm"}) {
        const QString path = QStandardPaths::findExecutable(name);
        if (!path.isEmpty())
            return path;
    }
    return {};
}

} // namespace

void JProfiler::beginProfilingImpl(LaunchTask* launch)
{
    // Kept in a member, as profilerStarted() reports it later and the setting may have changed by
    // then.
    m_listeningPort = m_globalSettings->get("JProfilerPort").toInt();
    const QDir folder(m_globalSettings->get("JProfilerPath").toString());
    startProfiler(folder.absoluteFilePath("bin/jpenable"),
                  {"-d", QString::number(launch->pid()), "--gui", "-p", QString::number(m_listeningPort)});
}

void JProfiler::profilerStarted()
{
    emit readyToLaunch(tr("Listening on port: %1").arg(m_listeningPort));
}

void JVisualVM::beginProfilingImpl(LaunchTask* launch)
{
    startProfiler(m_globalSettings->get("JVisualVMPath").toString(), {"--openpid", QString::number(launch->pid())});
}

void JVisualVM::profilerStarted()
{
    emit readyToLaunch(tr("VisualVM started"));
}

void GenericProfiler::beginProfilingImpl(LaunchTask* launch)
{
    // No program is started, so profilerStarted() would not come and the signal is sent from here.
    emit readyToLaunch(tr("Started process: %1").arg(launch->pid()));
}

void JProfilerFactory::registerSettings(SettingsObject* globalSettings)
{
    m_globalSettings = globalSettings;
    globalSettings->registerSetting("JProfilerPath", {});
    globalSettings->registerSetting("JProfilerPort", 42042);
}

BaseExternalTool* JProfilerFactory::createTool(BaseInstance* instance, QObject* parent)
{
    return new JProfiler(m_globalSettings, instance, parent);
}

bool JProfilerFactory::check(QString* error)
{
    return check(m_globalSettings->get("JProfilerPath").toString(), error);
}

bool JProfilerFactory::check(const QString& path, QString* error)
{
    const QDir folder(path);
    // Tested first because an empty QDir means the current folder, which exists.
    if (path.isEmpty())
        return refuseTool(error, JProfiler::tr("Empty path"));
    if (!folder.exists())
        return refuseTool(error, JProfiler::tr("Path does not exist"));
    // The name of the program depends on the platform, while the agent is needed in both cases.
    const bool hasProgram = folder.exists("bin/jprofiler") || folder.exists("bin/jprofiler.exe");
    if (!hasProgram || !folder.exists("bin/agent.jar"))
        return refuseTool(error, JProfiler::tr("Invalid JProfiler install"));
    return true;
}

void JVisualVMFactory::registerSettings(SettingsObject* globalSettings)
{
    m_globalSettings = globalSettings;
    // The search runs once, at registration, and gives the default. If nothing is found, the
    // setting reads as an empty string and check() answers "Empty path".
    globalSettings->registerSetting("JVisualVMPath", installedVisualVM());
}

BaseExternalTool* JVisualVMFactory::createTool(BaseInstance* instance, QObject* parent)
{
    return new JVisualVM(m_globalSettings, instance, parent);
}

bool JVisualVMFactory::check(QString* error)
{
    return check(m_globalSettings->get("JVisualVMPath").toString(), error);
}

bool JVisualVMFactory::check(const QString& path, QString* error)
{
    if (path.isEmpty())
        return refuseTool(error, JVisualVM::tr("Empty path"));
    const QFileInfo program(path);
    // Accepts names such as visualvm, jvisualvm and visualvm.exe. The comparison is
    // case-sensitive.
    if (!program.isFile() || !program.isExecutable() || !program.fileName().contains("visualvm"))
        return refuseTool(error, JVisualVM::tr("Invalid path to VisualVM"));
    return true;
}

BaseExternalTool* GenericProfilerFactory::createTool(BaseInstance* instance, QObject* parent)
{
    return new GenericProfiler(m_globalSettings, instance, parent);
}
