// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/CheckSteps.h"

#include "instances/InstanceQuestions.h"
#include "java/JavaUtils.h"
#include "meta/JavaVersion.h"
#include "meta/LaunchProfile.h"

#include <QPointer>

// Three launch steps that let the launch go on or stop it with a reason in the log: one for memory
// pressure, one for library files that must already be on the disk, and one for the Java version.
// They share no state with each other. VerifyJavaInstall reads the JavaArchitecture setting that
// CheckJava stores, so it needs the result of that step.
void EnsureAvailableMemory::executeTask()
{
    const int level = s_pressureLevel();
    if (level == 1) {
        emitSucceeded();
        return;
    }

    const QPointer<EnsureAvailableMemory> alive(this); // the instance may be deleted while the question is open
    // With LowMemWarning off, no question is asked, and the launch goes on with a warning in the
    // log.
    const bool mayLaunch = !m_instance->settings()->get("LowMemWarning").toBool() ||
                           InstanceQuestions::current().askIfShouldLaunchWithLittleMemory(level == 4);
    // If the step was deleted meanwhile, its members are gone, so nothing may be logged or
    // signalled.
    if (!alive)
        return;

    const QString text = tr("The system is under high memory pressure");
    emit logLine(text, mayLaunch ? MessageLevel::Warning : MessageLevel::Fatal);
    if (mayLaunch)
        emitSucceeded();
    else
        emitFailed(text);
}

void EnsureOfflineLibraries::executeTask()
{
    QStringList files; // class path and native libraries
    m_instance->launchProfile()->getLibraryFiles(m_instance->runtimeContext(), files, files,
                                                 m_instance->getLocalLibraryPath(), m_instance->binRoot(), false);
    // Leaves only the files that are not on the disk. The same list took both kinds of library, so
    // one pass covers them.
    files.removeIf([](const QString& file) { return QFileInfo::exists(file); });
    if (files.isEmpty()) {
        emitSucceeded();
        return;
    }

    emit logLine("Missing libraries:", MessageLevel::Error);
    for (const QString& file : std::as_const(files))
        emit logLine("  " + file, MessageLevel::Error);
    emit logLine(tr("\nThis instance cannot be launched because some libraries are missing or have not been downloaded "
                    "yet. Please try again in online mode with a working Internet connection"),
                 MessageLevel::Fatal);
    emitFailed("Required libraries are missing");
}

void VerifyJavaInstall::executeTask()
{
    SettingsObject* const settings = m_instance->settings();
    // This only warns: the version check below decides alone whether the step fails. A maximum
    // equal to the limit is accepted.
    if (settings->get("JavaArchitecture").toString() == "32" &&
        settings->get("MaxMemAlloc").toInt() > JavaUtils::maxMemoryOf32Bit) {
        emit logLine(tr("Max memory allocation exceeds the supported value.\n"
                        "The selected installation of Java is 32-bit and doesn't support more than 2048MiB of RAM.\n"
                        "The instance may not start due to this."),
                     MessageLevel::Error);
    }

    const QList<int> compatibleMajors = m_instance->launchProfile()->getCompatibleJavaMajors();
    const int major = m_instance->getJavaVersion().major();
    // An empty list means that the game accepts any Java. With 17 as the only entry and Java 8 in
    // use, the launch goes on with a warning if IgnoreJavaCompatibility is set, and otherwise the
    // log names version 17 and the step fails.
    if (compatibleMajors.isEmpty() || compatibleMajors.contains(major)) {
        emitSucceeded();
        return;
    }
    if (settings->get("IgnoreJavaCompatibility").toBool()) {
        emit logLine(tr("Java major version is incompatible. Things might break.\n"), MessageLevel::Warning);
        emitSucceeded();
        return;
    }

    emit logLine(tr("This instance is not compatible with Java version %1.\n"
                    "Please switch to one of the following Java versions for this instance:")
                     .arg(major),
                 MessageLevel::Error);
    for (const int compatible : compatibleMajors)
        emit logLine(tr("Java version %1").arg(compatible), MessageLevel::Error);
    emit logLine(tr("Go to instance Java settings to change your Java version or disable the Java compatibility check "
                    "if you know what you're doing."),
                 MessageLevel::Error);
    emitFailed("Incompatible Java major version");
}
