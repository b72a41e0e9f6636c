// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/LauncherPartLaunch.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/Commandline.h"
#include "core/Platform.h"
#include "launch/PlayerCommand.h"
#include "meta/JavaVersion.h"

#include <QApplication>
#include <QRegularExpression>
#include <QStandardPaths>

#include <algorithm>
#include <utility>

LauncherPartLaunch::LauncherPartLaunch(LaunchTask* parent)
    : GameStep(parent)
    , m_process(m_instance->getJavaVersion().defaultsToUtf8() ? QStringConverter::Utf8 : QStringConverter::System)
{
    m_process.setDetachable(true);
    connect(&m_process, &LoggedProcess::log, this, &LaunchStep::logLines);
    connect(&m_process, &LoggedProcess::stateChanged, this, &LauncherPartLaunch::on_state);
    if (m_instance->settings()->get("CloseAfterLaunch").toBool())
        m_signInWatcher = connect(&m_process, &LoggedProcess::log, this, &LauncherPartLaunch::closeWindowsOnSignIn);
}

void LauncherPartLaunch::executeTask()
{
    const AppServices& services = *AppServices::instance();
    const QString jar = services.getJarPath("VozErovur.jar");
    if (jar.isEmpty()) {
        fail(tr("Launcher library could not be found. Please check your installation."));
        return;
    }
    QStringList classPath{jar};
    QProcessEnvironment environment = m_instance->createLaunchEnvironment();
    if (m_instance->getLauncher() == "legacy" || m_instance->shouldApplyOnlineFixes()) {
        const QString legacyJar = services.getJarPath("VozErovurLegacy.jar");
        if (legacyJar.isEmpty()) {
            fail(tr("Legacy launcher library could not be found. Please check your installation."));
            return;
        }
        classPath.prepend(legacyJar);
        // The legacy jar contains no server addresses.
        environment.insert("TARNWICK_GAME_SERVICES", BuildConfig.gameServicesBaseURL);
        environment.insert("TARNWICK_SESSION_SERVER", BuildConfig.sessionServerBaseURL);
    }
    classPath += m_instance->getClassPath();

    m_launchScript = m_instance->createLaunchScript(m_session.get(), m_joinTarget.get());
    QStringList arguments = m_instance->javaArguments();
    emit logLine(tr("Java arguments:\n  %1\n").arg(m_parent->censorPrivateInfo(arguments.join(' '))),
                 MessageLevel::Launcher);

    arguments = Platform::filterJavaArguments(arguments);
    arguments << "-Djava.library.path=" + m_instance->getNativePath() << "-cp" << classPath.join(':')
              << "org.vidaveridaduze.EntryPoint";
    qDebug().noquote() << "Java is started with:" << m_parent->censorPrivateInfo(arguments.join(' '));

    m_process.setProcessEnvironment(environment);
    startProcess(m_instance->getJavaProgram(), arguments);
}

/// Starts the program, through the wrapper command if there is one.
void LauncherPartLaunch::startProcess(QString program, QStringList arguments)
{
    const QString wrapper = m_instance->getWrapperCommand().trimmed();
    QStringList words = wordsOfCommand(wrapper, m_process.processEnvironment(), &Commandline::splitArgs);
    if (!words.isEmpty()) {
        if (QStandardPaths::findExecutable(words.first()).isEmpty()) {
            fail(tr("The wrapper command \"%1\" couldn't be found.").arg(words.first()));
            return;
        }
        emit logLine(tr("Wrapper command is:\n%1\n\n").arg(m_parent->substituteVariables(wrapper, false)),
                     MessageLevel::Launcher);
        arguments.prepend(program);
        program = words.takeFirst();
        arguments = words + arguments;
    }
    m_process.start(program, arguments);
}

void LauncherPartLaunch::on_state(LoggedProcess::State state)
{
    switch (state) {
    case LoggedProcess::State::NotRunning:
    case LoggedProcess::State::Starting:
        return;
    case LoggedProcess::State::FailedToStart:
        fail(tr("Could not launch Minecraft: %1").arg(m_process.errorString()));
        return;
    case LoggedProcess::State::Running:
        onProcessStarted();
        return;
    case LoggedProcess::State::Finished:
        if (m_instance->settings()->get("CloseAfterLaunch").toBool())
            emit AppServices::instance()->mainWindowNeeded();
        recordProcessEnd();
        if (m_process.exitCode() == 0) {
            emitSucceeded();
            return;
        }
        break;
    case LoggedProcess::State::Crashed:
    case LoggedProcess::State::Aborted:
        recordProcessEnd();
        break;
    }
    emitFailed(tr("Game crashed."));
}

void LauncherPartLaunch::onProcessStarted()
{
    emit logLine(tr("Minecraft process ID: %1\n\n").arg(m_process.processId()), MessageLevel::Launcher);
    m_parent->setPid(m_process.processId());
    m_process.write(std::exchange(m_launchScript, {}).toUtf8());
    m_mayProceed = true;
    emit readyForLaunch();
}

void LauncherPartLaunch::recordProcessEnd()
{
    m_mayProceed = false;
    m_parent->setPid(-1);
    // Only report the end if the game has started. Otherwise, the last play time would become 0.
    if (std::exchange(m_gameStarted, false))
        m_instance->setMinecraftRunning(false);
}

void LauncherPartLaunch::proceed()
{
    // Start no game while the launcher is closing, which may take a while.
    if (AppServices::instance()->isEnding() || !std::exchange(m_mayProceed, false))
        return;
    m_gameStarted = true;
    m_instance->setMinecraftRunning(true);
    m_process.write("launch\n");
}

bool LauncherPartLaunch::abort()
{
    if (std::exchange(m_mayProceed, false)) {
        m_process.write("abort\n");
        return true;
    }
    const LoggedProcess::State state = m_process.state();
    if (state == LoggedProcess::State::Starting || state == LoggedProcess::State::Running)
        m_process.kill();
    return true;
}

/// Closes the launcher's windows when the game logs the player's name, as its own window is open then.
void LauncherPartLaunch::closeWindowsOnSignIn(const QStringList& lines)
{
    static const QRegularExpression signIn("Setting user.+", QRegularExpression::CaseInsensitiveOption);
    qDebug().noquote() << m_parent->censorPrivateInfo(lines.join('\n'));
    if (std::none_of(lines.begin(), lines.end(), [](const QString& line) { return signIn.match(line).hasMatch(); }))
        return;
    disconnect(m_signInWatcher);
    QApplication::closeAllWindows();
}

void LauncherPartLaunch::fail(const QString& reason)
{
    emit logLine(reason, MessageLevel::Fatal);
    emitFailed(reason);
}
