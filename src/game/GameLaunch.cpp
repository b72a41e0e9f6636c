// SPDX-License-Identifier: GPL-3.0-or-later
#include "game/MinecraftInstance.h"

#include "accounts/AuthSession.h"
#include "appearance/IconList.h"
#include "core/AppServices.h"
#include "core/FileSystem.h"
#include "game/AssetUpdateTask.h"
#include "game/AutoInstallJava.h"
#include "game/CheckJava.h"
#include "game/CheckSteps.h"
#include "game/JarSteps.h"
#include "game/LauncherPartLaunch.h"
#include "game/LegacyFMLLibrariesTask.h"
#include "game/LibrariesTask.h"
#include "game/MinecraftLoadAndCheck.h"
#include "game/PrepareSteps.h"
#include "launch/CommandSteps.h"
#include "launch/ServerSteps.h"
#include "launch/TextPrint.h"

namespace {

/// The join target that the instance's settings name, or null.
std::shared_ptr<MinecraftTarget> targetFromSettings(SettingsObject* settings)
{
    // When this is off, a stored address or world is ignored. When it is on, a server address
    // takes precedence over a world.
    if (!settings->get("JoinServerOnLaunch").toBool())
        return nullptr;
    const QString address = settings->get("JoinServerOnLaunchAddress").toString();
    if (!address.isEmpty())
        return std::make_shared<MinecraftTarget>(MinecraftTarget::parse(address, false));
    const QString world = settings->get("JoinWorldOnLaunch").toString();
    if (!world.isEmpty())
        return std::make_shared<MinecraftTarget>(MinecraftTarget::parse(world, true));
    return nullptr;
}

} // namespace

// GameFilesTask and online launches both run these in the given order, so a change here affects
// the two. Offline launches skip them.
QList<shared_qobject_ptr<Task>> MinecraftInstance::createUpdateTask()
{
    return {makeShared<FoldersTask>(this), makeShared<LibrariesTask>(this), makeShared<LegacyFMLLibrariesTask>(this),
            makeShared<AssetUpdateTask>(this)};
}

// Only builds the launch; the caller starts it. The steps are appended in the order in which they
// have to run, so moving one changes what the later ones can rely on. The session must not be
// null.
LaunchTask* MinecraftInstance::createLaunchTask(std::shared_ptr<AuthSession> session,
                                                std::shared_ptr<MinecraftTarget> targetToJoin)
{
    updateRuntimeContext();
    auto launch = LaunchTask::create(this);
    // Remains valid after `launch` is moved away at the end, as the instance then holds the
    // launch.
    LaunchTask* const task = launch.get();
    const bool isOffline = session->launchMode == LaunchMode::Offline;
    const Net::Mode netMode = isOffline ? Net::Mode::Offline : Net::Mode::Online;

    // The community's own instance has an icon that comes with its pack.
    if (m_globalSettings->get("TarnwickInstanceId").toString() != id())
        AppServices::instance()->icons()->saveIcon(iconKey(), FS::PathCombine(gameRoot(), "icon.png"), "PNG");
    // A target that the caller passes overrides the one in the settings.
    if (!targetToJoin)
        targetToJoin = targetFromSettings(settings());

    task->appendStep(
        makeShared<TextPrint>(task, "Minecraft folder is:\n  " + gameRoot() + '\n', MessageLevel::Launcher));
    task->appendStep(makeShared<CreateGameFolders>(task));
    // An address with a port of its own is used as it stands. Otherwise the lookup writes its
    // result into the shared target, so it has to come before the steps that read the target, such
    // as the start of the game.
    if (targetToJoin && !targetToJoin->address.isEmpty() && targetToJoin->port == MinecraftTarget::defaultPort) {
        const auto lookup = makeShared<LookupServerAddress>(task);
        lookup->setLookupAddress(targetToJoin->address);
        lookup->setOutputAddressPtr(targetToJoin);
        task->appendStep(lookup);
    }
    task->appendStep(makeShared<TaskStepWrapper>(task, makeShared<MinecraftLoadAndCheck>(this, netMode)));

    // Java is dealt with before the player's own command runs and before the game's files are
    // downloaded.
    task->appendStep(makeShared<AutoInstallJava>(task, netMode));
    task->appendStep(makeShared<CheckJava>(task));
    task->appendStep(makeShared<VerifyJavaInstall>(task));
    // Without a command, there is no step at all. The command runs in the game's folder, like the
    // game itself.
    if (!getPreLaunchCommand().isEmpty()) {
        const auto command = makeShared<PreLaunchCommand>(task);
        command->setWorkingDirectory(gameRoot());
        task->appendStep(command);
    }

    // Offline, the libraries must already be there. Online, the account comes first, and then each
    // update is wrapped to run as a step of the launch.
    if (isOffline) {
        task->appendStep(makeShared<EnsureOfflineLibraries>(task));
    } else {
        task->appendStep(makeShared<ClaimAccount>(task, session));
        for (const Task::Ptr& update : createUpdateTask())
            task->appendStep(makeShared<TaskStepWrapper>(task, update));
    }

    // These steps prepare the game from the files that the branch above has downloaded or checked,
    // so they cannot move before it.
    task->appendStep(makeShared<ModMinecraftJar>(task));
    task->appendStep(makeShared<EnsureAvailableMemory>(task));
    task->appendStep(makeShared<PrintInstanceInfo>(task, session, targetToJoin));
    task->appendStep(makeShared<ExtractNatives>(task));
    task->appendStep(makeShared<ReconstructAssets>(task));

    // Shares the session and the target with the earlier steps, so it sees what they have changed
    // in them, such as a looked-up address.
    const auto game = makeShared<LauncherPartLaunch>(task);
    game->setWorkingDirectory(gameRoot());
    game->setLaunchSession(session);
    game->setJoinTarget(targetToJoin);
    task->appendStep(game);

    // Comes after the step of the game, so that it runs when the game has ended.
    if (!getPostExitCommand().isEmpty()) {
        const auto command = makeShared<PostLaunchCommand>(task);
        command->setWorkingDirectory(gameRoot());
        task->appendStep(command);
    }
    // Set before the caller gets the task, so that the filter is in place when the first step
    // writes to the log.
    task->setCensorFilter(createCensorFilterFromSession(session.get()));
    // Has to stay the last step, as the player's command after the game would otherwise come too
    // late.
    if (settings()->get("QuitAfterGameStop").toBool())
        task->appendStep(makeShared<QuitAfterGameStop>(task));

    setLaunchTask(std::move(launch));
    return task;
}
