// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/AutoInstallJava.h"

#include "core/AppServices.h"
#include "core/FileSystem.h"
#include "core/SettingsObject.h"
#include "core/SysInfo.h"
#include "game/CheckJava.h"
#include "java/JavaChecker.h"
#include "java/JavaInstall.h"
#include "java/JavaInstallList.h"
#include "java/JavaInstallTasks.h"
#include "java/JavaUtils.h"
#include "meta/Index.h"
#include "meta/JavaMetadata.h"
#include "meta/JavaVersion.h"
#include "meta/LaunchProfile.h"
#include "meta/Version.h"
#include "meta/VersionList.h"

#include <QDir>

namespace {

// Picks the Java for a launch by working through a queue of sources, and stores the pick in the
// instance's settings. The settings and the network mode decide the order of the queue.
// tryNextSource takes one source off it at a time, and a source either ends the step or calls
// tryNextSource again, at once or from the signals of a task given to runSubtask. A failed
// download leaves its message in m_downloadFault, which helps decide at the end of the queue
// whether the launch fails or goes on with the default Java.
const QString javaPackage = "net.minecraft.java";

QString managedRuntimeFolder(const QString& name)
{
    return QDir(AppServices::instance()->javaPath()).absoluteFilePath(name);
}

QString managedJavaPath(const QString& name)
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
    // An override whose program cannot be found counts as none, so a Java that was removed can
    // lead to a new search.
    const bool hasOwnJava = own.get("OverrideJavaLocation").toBool() && !m_instance->getJavaProgram().isEmpty();
    // An override without AutomaticJava is the player's own and stays, even if it does not fit.
    // One that setJavaPath stored must still fit: if it is Java 8 and the game now wants 17, the
    // search starts again.
    const bool isKept = hasOwnJava && (!own.get("AutomaticJava").toBool() || isLastJavaCompatible());
    if (!global.get("AutomaticJavaSwitch").toBool() || isKept) {
        emitSucceeded();
        return;
    }

    using Self = AutoInstallJava;
    if (!global.get("AutomaticJavaDownload").toBool())
        m_sources = {&Self::detectInstalledJava};
    else if (m_mode == Net::Mode::Online)
        m_sources = {&Self::tryManagedJava, &Self::downloadManagedJava, &Self::detectInstalledJava,
                     &Self::tryJavaFromSettings};
    else
        m_sources = {&Self::tryManagedJava, &Self::detectInstalledJava, &Self::tryJavaFromSettings,
                     &Self::downloadManagedJava};
    tryNextSource();
}

/// Whether the Java of the last launch is still compatible. The version of the game may have changed, or the system may
/// have updated that Java.
bool AutoInstallJava::isLastJavaCompatible() const
{
    // No majors means that the game accepts any version. Otherwise the stored version only counts
    // while the signature matches, since it may describe a program that has been replaced.
    const QList<int> majors = compatibleMajors();
    return majors.isEmpty() ||
           (majors.contains(m_instance->getJavaVersion().major()) && CheckJava::isJavaUnchanged(*m_instance));
}

void AutoInstallJava::tryNextSource()
{
    // The source is removed before it is called, because it may call this method again before it
    // returns. Thus each source is tried at most once.
    if (m_sources.isEmpty())
        useDefaultJavaOrFail();
    else
        (this->*m_sources.takeFirst())();
}

void AutoInstallJava::useDefaultJavaOrFail()
{
    QStringList majors;
    for (const int major : compatibleMajors())
        majors += QString::number(major);
    // The step fails only if a download failed, the game names versions and the player has not
    // turned off the compatibility check. With majors 17 and 21, the message asks for Java 17/21.
    const bool anyWillDo = majors.isEmpty() || m_instance->settings()->get("IgnoreJavaCompatibility").toBool();
    if (!m_downloadFault || anyWillDo)
        fallBackToDefaultJava(tr("No compatible Java version was found. Using the default one."));
    else
        emitFailed(tr("This game needs Java %1, which is not on this computer and could not be downloaded:\n%2\n\n"
                      "Check your internet connection and launch the game again. You can also install Java %1 "
                      "yourself: the launcher will find it.")
                       .arg(majors.join('/'), *m_downloadFault));
}

/// Chooses a compatible Java that the last search has found.
void AutoInstallJava::chooseDetectedJava()
{
    const QList<int> majors = compatibleMajors();
    const JavaInstallList& javas = *AppServices::instance()->javalist();
    for (int row = 0; row < javas.count(); ++row) {
        const auto java = std::dynamic_pointer_cast<JavaInstall>(javas.at(row));
        // The first row that fits wins. Programs that cannot be found are skipped, as the list may
        // be older than the state of the disk.
        if (!java || !majors.contains(java->id.major()) || FS::ResolveExecutable(java->path).isEmpty())
            continue;
        if (!java->is64Bit)
            emit logLine(tr("The automatic Java mechanism detected a 32-bit installation of Java."),
                         MessageLevel::Launcher);
        setJavaPath(java->path);
        return;
    }
    tryNextSource();
}

void AutoInstallJava::detectInstalledJava()
{
    const Task::Ptr search = AppServices::instance()->javalist()->getLoadTask();
    if (!search) { // the search has already ended
        chooseDetectedJava();
        return;
    }
    connect(search.get(), &Task::finished, this, &AutoInstallJava::chooseDetectedJava);
    runSubtask(search);
}

/// Chooses the Java of the global settings if it is compatible. It may be in a folder that is not searched.
void AutoInstallJava::tryJavaFromSettings()
{
    tryJavaAt(AppServices::instance()->settings()->get("JavaPath").toString());
}

// Runs the program to learn its version, and goes on to the next source if that does not fit. The
// setting gets the path as given, not the resolved program. With no compatible majors, every
// version is rejected here, so tryManagedJava handles that case itself.
void AutoInstallJava::tryJavaAt(const QString& path)
{
    const QString program = FS::ResolveExecutable(path);
    if (program.isEmpty()) {
        tryNextSource();
        return;
    }
    const auto checker = makeShared<JavaChecker>(program, QString(), 0, 0, 0, 0);
    connect(checker.get(), &JavaChecker::checkFinished, this, [this, path](const JavaChecker::Result& result) {
        if (compatibleMajors().contains(result.runtimeVersion.major()))
            setJavaPath(path);
        else
            tryNextSource();
    });
    runSubtask(checker);
}

void AutoInstallJava::tryManagedJava()
{
    if (m_supportedArchitecture.isEmpty()) {
        fallBackToDefaultJava(tr("Your system (%1-%2) is not compatible with automatic Java installation. "
                                 "Using the default Java path.")
                                  .arg(SysInfo::currentSystem(), SysInfo::useQTForArch()));
        return;
    }
    const QString name = requiredRuntimeName();
    if (name.isEmpty()) {
        fallBackToDefaultJava(tr("Your meta information is out of date or doesn't have the information necessary to "
                                 "determine what installation of Java should be used. Using the default Java path."));
        return;
    }
    const QFileInfo java(managedJavaPath(name));
    // Recorded before the check, so that downloadJava can tell a Java that another launch installs
    // in the meantime from the one rejected here.
    m_rejectedJavaTime = java.metadataChangeTime();
    if (java.exists() && compatibleMajors().isEmpty())
        setJavaPath(java.filePath());
    else
        tryJavaAt(java.filePath());
}

void AutoInstallJava::downloadManagedJava()
{
    if (m_mode == Net::Mode::Offline && compatibleMajors().isEmpty()) { // the game names no version to download
        tryNextSource();
        return;
    }
    const Task::Ptr load = AppServices::instance()->metadataIndex()->get(javaPackage)->getLoadTask(false);
    connect(load.get(), &Task::succeeded, this, &AutoInstallJava::tryNextMajorJava);
    connect(load.get(), &Task::failed, this, &AutoInstallJava::downloadFailed);
    runSubtask(load);
}

/// Starts the current task. The first one must wait until the launch shows this step: if it ended the step earlier, the
/// launch would pause at the next one.
void AutoInstallJava::proceed()
{
    if (m_currentTask && !m_currentTask->isRunning())
        m_currentTask->start();
}

// Handles one major for each call. With majors 21 and 17, the first call asks for "java21"; if its
// metadata cannot be loaded or has no fitting runtime, the next call asks for "java17", and a
// third finds the list used up.
void AutoInstallJava::tryNextMajorJava()
{
    const QString name = requiredRuntimeName();
    const QList<int> majors = compatibleMajors();
    if (m_majorIndex >= majors.size()) {
        // Metadata that failed to load may have hidden a fitting runtime, so the remaining sources
        // are tried and the fault is kept for useDefaultJavaOrFail.
        if (m_downloadFault) {
            tryNextSource();
            return;
        }
        emit logLine(tr("No versions of Java were found for your operating system: %1-%2")
                         .arg(SysInfo::currentSystem(), SysInfo::useQTForArch()),
                     MessageLevel::Warning);
        fallBackToDefaultJava(tr("No compatible version of Java was found. Using the default one."));
        return;
    }

    Meta::Index& index = *AppServices::instance()->metadataIndex();
    const auto version = index.get(javaPackage, "java" + QString::number(majors[m_majorIndex++]));
    if (version->data() && version->isLoaded()) {
        downloadJava(version, name);
        return;
    }
    // Goes online even in an offline launch, which gets here only after its other sources have
    // found nothing.
    const Task::Ptr load = index.loadVersion(javaPackage, version->descriptor(), Net::Mode::Online);
    connect(load.get(), &Task::succeeded, this, [this, version, name] { downloadJava(version, name); });
    connect(load.get(), &Task::failed, this, [this](const QString& reason) {
        m_downloadFault = reason;
        tryNextMajorJava();
    });
    runSubtask(load);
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
        downloadFailed(tr("Could not determine Java download type!"));
        return;
    }
    // An invalid time is less than any valid one. If the Java was missing before and is there now,
    // it is used as it is; if it is still missing, both times are invalid and the download starts.
    if (QFileInfo(managedJavaPath(name)).metadataChangeTime() > m_rejectedJavaTime) { // another launch has installed it
        setJavaPathFromPartial();
        return;
    }
    const Task::Ptr install = Java::installTask(*runtime, managedRuntimeFolder(name));
    connect(install.get(), &Task::succeeded, this, &AutoInstallJava::setJavaPathFromPartial);
    connect(install.get(), &Task::failed, this, &AutoInstallJava::downloadFailed);
    runSubtask(install);
}

void AutoInstallJava::downloadFailed(const QString& reason)
{
    m_downloadFault = reason;
    tryNextSource();
}

// A finished download does not prove that the program is where managedJavaPath expects it, so this
// is checked. Its version is not.
void AutoInstallJava::setJavaPathFromPartial()
{
    const QString path = managedJavaPath(requiredRuntimeName());
    if (QFileInfo::exists(path))
        setJavaPath(path);
    else
        fallBackToDefaultJava(tr("No compatible Java version was found (the binary file does not exist). "
                                 "Using the default one."));
}

void AutoInstallJava::setJavaPath(const QString& path)
{
    SettingsObject& settings = *m_instance->settings();
    // The three settings belong together: the override makes the instance use this path, and
    // AutomaticJava lets executeTask replace the choice when it no longer fits.
    settings.set("OverrideJavaLocation", true);
    settings.set("JavaPath", path);
    settings.set("AutomaticJava", true);
    emit logLine(tr("Compatible Java found at: %1.").arg(path), MessageLevel::Launcher);
    emitSucceeded();
}

void AutoInstallJava::fallBackToDefaultJava(const QString& reason)
{
    emit logLine(reason, MessageLevel::Warning);
    if (!m_instance->settings()->get("IgnoreJavaCompatibility").toBool()) // otherwise an earlier choice is kept
        m_instance->resetAutomaticJava();
    emitSucceeded();
}

void AutoInstallJava::runSubtask(const Task::Ptr& task)
{
    // An earlier task means that the launch already shows this step, so the new one starts at
    // once. The first one waits for proceed.
    const bool isShown = !m_currentTask.isNull();
    m_currentTask = task;
    propagateFromOther(task.get());
    connect(task.get(), &Task::aborted, this, &AutoInstallJava::emitAborted);
    if (isShown)
        proceed();
    else
        emit progressReportingRequest();
}

bool AutoInstallJava::abort()
{
    // The member is emptied first, so that a later proceed starts nothing. Disconnecting also
    // keeps the task's aborted signal from ending the step beside GameStep::abort.
    if (const Task::Ptr task = std::exchange(m_currentTask, {})) {
        task->disconnect(this); // a search for Java continues, as others may wait for it
        task->abort();
    }
    return GameStep::abort();
}

QString AutoInstallJava::requiredRuntimeName() const
{
    const QString name = m_instance->launchProfile()->getCompatibleJavaName();
    return FS::isFileName(name) ? name : QString(); // it comes from patch files, and becomes a path
}

QList<int> AutoInstallJava::compatibleMajors() const
{
    return m_instance->launchProfile()->getCompatibleJavaMajors();
}
