// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/PrepareSteps.h"

#include "accounts/AuthSession.h"
#include "core/AppServices.h"
#include "core/HardwareInfo.h"
#include "game/AssetsIndex.h"
#include "meta/LaunchProfile.h"

#include <QMutex>
#include <QSysInfo>
#include <QtConcurrentRun>

namespace {

// Runs the steps that prepare an instance for its launch, each of which reports its end by a
// signal. Slow work goes to a worker thread through QtConcurrent::run(), and a QFutureWatcher
// brings the result back to the step, which then logs it and finishes. Of these steps, only a
// missing main game folder fails the launch; other problems are logged.
QStringList describeSystem()
{
    QStringList lines = {
        "",
        QString("OS: %1 | %2 | %3")
            .arg(QSysInfo::prettyProductName(), QSysInfo::kernelType(), QSysInfo::kernelVersion()),
        "CPU: " + HardwareInfo::cpuInfo(),
        "Memory pressure level: " + MacOSHardwareInfo::memoryPressureLevelName(),
    };
    lines += HardwareInfo::gpuInfo();
    lines += "";
    return lines;
}

bool lockAndReconstructAssets(const QString& assetsId, const QString& resourcesFolder)
{
    static QMutex mutex; // instances can share the files, and a game must not read an incomplete one
    // Held until the reconstruction returns. A second launch waits here on its worker thread, so
    // the user interface stays responsive.
    const QMutexLocker lock(&mutex);
    return AssetsUtils::reconstructAssets(assetsId, resourcesFolder);
}

} // namespace

// The account stays null unless the launch mode is Normal, and executeTask() then claims nothing.
ClaimAccount::ClaimAccount(LaunchTask* parent, const std::shared_ptr<AuthSession>& session)
    : GameStep(parent), m_account(session->launchMode == LaunchMode::Normal ? session->account : nullptr)
{
}

void ClaimAccount::executeTask()
{
    if (m_account) {
        m_account->incrementUses();
        // The hold does not own the account; its deleter only takes back the increment above.
        // `m_hold` is declared after `m_account`, so it is released first if the step is destroyed
        // without finalize().
        m_hold.reset(m_account.get());
    }
    emitSucceeded();
}

void CreateGameFolders::executeTask()
{
    const QString folder = m_instance->gameRoot();
    if (!QDir().mkpath(folder)) {
        emit logLine("Couldn't create the main game folder", MessageLevel::Error);
        emitFailed(tr("Couldn't create the main game folder"));
        return;
    }
    // The game does not create this folder, and cannot load a server's resource pack without it.
    if (!QDir(folder).mkpath("server-resource-packs"))
        emit logLine("Couldn't create the 'server-resource-packs' folder", MessageLevel::Error);
    emitSucceeded();
}

PrintInstanceInfo::PrintInstanceInfo(LaunchTask* parent, std::shared_ptr<AuthSession> session,
                                     std::shared_ptr<MinecraftTarget> targetToJoin)
    : GameStep(parent), m_session(std::move(session)), m_targetToJoin(std::move(targetToJoin))
{
    // Connected before executeTask() sets the future, so that even a very quick end is noticed.
    connect(&m_system, &QFutureWatcherBase::finished, this, &PrintInstanceInfo::print);
}

void PrintInstanceInfo::executeTask()
{
    m_system.setFuture(QtConcurrent::run(describeSystem));
}

void PrintInstanceInfo::print()
{
    emit logLines(m_system.result(), MessageLevel::Launcher);
    emit logLines(m_instance->verboseDescription(m_session, m_targetToJoin), MessageLevel::Launcher);
    emitSucceeded();
}

ReconstructAssets::ReconstructAssets(LaunchTask* parent) : GameStep(parent)
{
    connect(&m_reconstruction, &QFutureWatcherBase::finished, this, [this] {
        if (!m_reconstruction.result())
            emit logLine("Failed to reconstruct Minecraft assets.", MessageLevel::Error);
        emitSucceeded();
    });
}

void ReconstructAssets::executeTask()
{
    // Read here and passed by value, so the worker thread does not touch the instance.
    const QString assetsId = m_instance->launchProfile()->getMinecraftAssets()->id;
    m_reconstruction.setFuture(QtConcurrent::run(lockAndReconstructAssets, assetsId, m_instance->resourcesDir()));
}
