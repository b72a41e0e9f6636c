// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/AutoInstallJava.h"

#include "core/AppServices.h"
#include "core/FileSystem.h"
#include "core/SettingsObject.h"
#include "core/SysInfo.h"
#include "java/JavaInstall.h"
#include "java/JavaInstallList.h"
#include "java/JavaInstallTasks.h"
#include "java/JavaUtils.h"
#include "meta/Index.h"
#include "meta/JavaMetadata.h"
#include "meta/LaunchProfile.h"
#include "meta/Version.h"
#include "meta/VersionList.h"

#include <QDir>

namespace {

const QString javaPackage = "net.minecraft.java";

QString managedRuntimeFolder(const QString& name)
{
    return QDir(AppServices::instance()->javaPath()).absoluteFilePath(name);
}

QString managedJava(const QString& name)
{
    return FS::PathCombine(managedRuntimeFolder(name), "bin", JavaUtils::javaExecutable);
}

} // namespace

AutoInstallJava::AutoInstallJava(LaunchTask* parent, Net::Mode mode)
    : GameStep(parent), m_mode(mode), m_supportedArchitecture(SysInfo::getSupportedJavaArchitecture())
{
}

void AutoInstallJava::executeTask()
{
    SettingsObject& global = *AppServices::instance()->settings();
    SettingsObject& own = *m_instance->settings();
    const bool hasOwnJava =
        own.get("OverrideJavaLocation").toBool() && QFileInfo::exists(own.get("JavaPath").toString());
    if (!global.get("AutomaticJavaSwitch").toBool() || hasOwnJava)
        emitSucceeded();
    else if (global.get("AutomaticJavaDownload").toBool())
        findManagedJava();
    else
        detectJava();
}

void AutoInstallJava::detectJava()
{
    const Task::Ptr detection = AppServices::instance()->javalist()->getLoadTask();
    if (!detection) { // it has ended already
        useDetectedJava();
        return;
    }
    connect(detection.get(), &Task::finished, this, &AutoInstallJava::useDetectedJava);
    const bool isShown = !m_currentTask.isNull();
    follow(detection);
    if (isShown)
        proceed();
    else
        emit progressReportingRequest();
}

void AutoInstallJava::useDetectedJava()
{
    const QList<int> majors = compatibleMajors();
    const JavaInstallList& javas = *AppServices::instance()->javalist();
    for (int row = 0; row < javas.count(); ++row) {
        const auto java = std::dynamic_pointer_cast<JavaInstall>(javas.at(row));
        if (!java || !majors.contains(java->id.major()))
            continue;
        if (!java->is64Bit)
            emit logLine(tr("The automatic Java mechanism detected a 32-bit installation of Java."),
                         MessageLevel::Launcher);
        setJavaPath(java->path);
        return;
    }
    useDefaultJava(tr("No compatible Java version was found. Using the default one."));
}

void AutoInstallJava::findManagedJava()
{
    if (m_supportedArchitecture.isEmpty()) {
        useDefaultJava(tr("Your system (%1-%2) is not compatible with automatic Java installation. Using the default "
                          "Java path.")
                           .arg(SysInfo::currentSystem(), SysInfo::useQTForArch()));
        return;
    }
    const QString name = wantedName();
    if (name.isEmpty()) {
        useDefaultJava(tr("Your meta information is out of date or doesn't have the information necessary to determine "
                          "what installation of Java should be used. Using the default Java path."));
        return;
    }
    if (QFileInfo::exists(managedJava(name))) {
        setJavaPathFromPartial();
        return;
    }

    const Task::Ptr load = AppServices::instance()->metadataIndex()->get(javaPackage)->getLoadTask(false);
    connect(load.get(), &Task::succeeded, this, &AutoInstallJava::tryNextMajorJava);
    connect(load.get(), &Task::failed, this, &AutoInstallJava::downloadFailed);
    follow(load);
    emit progressReportingRequest();
}

/// Starts the task once the step is shown. Earlier, it could end the step, and the launch would pause at the next one.
void AutoInstallJava::proceed()
{
    if (m_currentTask && !m_currentTask->isRunning())
        m_currentTask->start();
}

void AutoInstallJava::tryNextMajorJava()
{
    if (!isRunning())
        return;
    const QString name = wantedName();
    const QList<int> majors = compatibleMajors();
    if (m_majorIndex >= majors.size()) {
        if (m_mode == Net::Mode::Offline) {
            detectJava();
            return;
        }
        emit logLine(tr("No versions of Java were found for your operating system: %1-%2")
                         .arg(SysInfo::currentSystem(), SysInfo::useQTForArch()),
                     MessageLevel::Warning);
        useDefaultJava(tr("No compatible version of Java was found. Using the default one."));
        return;
    }

    Meta::Index& index = *AppServices::instance()->metadataIndex();
    const auto version = index.get(javaPackage, "java" + QString::number(majors[m_majorIndex++]));
    if (version->data() && version->isLoaded()) {
        downloadJava(version, name);
        return;
    }
    const Task::Ptr load = index.loadVersion(javaPackage, version->descriptor(), Net::Mode::Online);
    connect(load.get(), &Task::succeeded, this, [this, version, name] { downloadJava(version, name); });
    connect(load.get(), &Task::failed, this, &AutoInstallJava::tryNextMajorJava);
    follow(load);
    load->start();
}

void AutoInstallJava::downloadJava(const std::shared_ptr<Meta::Version>& version, const QString& name)
{
    const auto runtimes = version->data() ? version->data()->runtimes : QList<Java::Metadata::Ptr>();
    const auto runtime = std::find_if(runtimes.begin(), runtimes.end(), [&](const Java::Metadata::Ptr& candidate) {
        return candidate->runtimeOS == m_supportedArchitecture && candidate->name() == name;
    });
    if (runtime == runtimes.end()) {
        tryNextMajorJava();
        return;
    }

    if ((*runtime)->downloadType == Java::DownloadType::Unknown) {
        emitFailed(tr("Could not determine Java download type!"));
        return;
    }
    if (QFileInfo::exists(managedJava(name))) { // by another launch, meanwhile
        setJavaPathFromPartial();
        return;
    }
    const Task::Ptr install = Java::installTask(*runtime, managedRuntimeFolder(name));
    connect(install.get(), &Task::succeeded, this, &AutoInstallJava::setJavaPathFromPartial);
    connect(install.get(), &Task::failed, this, &AutoInstallJava::downloadFailed);
    follow(install);
    install->start();
}

/// Without the internet, a Java that is on the machine will do.
void AutoInstallJava::downloadFailed(const QString& reason)
{
    if (m_mode == Net::Mode::Offline)
        detectJava();
    else
        emitFailed(reason);
}

void AutoInstallJava::setJavaPathFromPartial()
{
    const QString path = managedJava(wantedName());
    if (QFileInfo::exists(path))
        setJavaPath(path);
    else
        useDefaultJava(tr("No compatible Java version was found (the binary file does not exist). Using the default "
                          "one."));
}

void AutoInstallJava::setJavaPath(const QString& path)
{
    SettingsObject& settings = *m_instance->settings();
    settings.set("OverrideJavaLocation", true);
    settings.set("JavaPath", path);
    settings.set("AutomaticJava", true);
    emit logLine(tr("Compatible Java found at: %1.").arg(path), MessageLevel::Launcher);
    emitSucceeded();
}

void AutoInstallJava::useDefaultJava(const QString& reason)
{
    emit logLine(reason, MessageLevel::Warning);
    emitSucceeded();
}

void AutoInstallJava::follow(const Task::Ptr& task)
{
    m_currentTask = task;
    propagateFromOther(task.get());
    connect(task.get(), &Task::aborted, this, &AutoInstallJava::emitAborted);
}

bool AutoInstallJava::abort()
{
    return canAbort() && m_currentTask->abort();
}

QString AutoInstallJava::wantedName() const
{
    const QString name = m_instance->launchProfile()->getCompatibleJavaName();
    return FS::isFileName(name) ? name : QString(); // it comes from patch files, and becomes a path
}

QList<int> AutoInstallJava::compatibleMajors() const
{
    return m_instance->launchProfile()->getCompatibleJavaMajors();
}
