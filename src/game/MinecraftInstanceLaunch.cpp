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
#include "game/ScanModFolders.h"
#include "launch/CommandSteps.h"
#include "launch/ServerSteps.h"
#include "launch/TextPrint.h"

namespace {

/// The server or world to join according to the instance's settings, or null.
std::shared_ptr<MinecraftTarget> targetFromSettings(SettingsObject* settings)
{
    // A server takes precedence over a world. If the switch is on but both texts are empty, the
    // result is still null and nothing is joined.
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

/// Appends a step that looks up the server's real address, which can differ for a name without a port.
void appendAddressLookup(LaunchTask* launch, const std::shared_ptr<MinecraftTarget>& target)
{
    // A name with another port, such as "example.org:1234", already says where to connect and is
    // used as it stands.
    if (!target || target->address.isEmpty() || target->port != MinecraftTarget::defaultPort)
        return;
    const auto lookup = makeShared<LookupServerAddress>(launch);
    lookup->setLookupAddress(target->address);
    // The step receives the shared target itself, not a copy, so the steps that hold the same
    // pointer see the address it writes.
    lookup->setOutputAddressPtr(target);
    launch->appendStep(lookup);
}

/// Appends a step that runs a command of the player, if there is one.
template <typename Step>
void appendCommand(LaunchTask* launch, const QString& command, const QString& folder)
{
    // The text only decides whether the step exists; it is not handed to the step.
    if (command.isEmpty())
        return;
    const auto step = makeShared<Step>(launch);
    step->setWorkingDirectory(folder);
    launch->appendStep(step);
}

// Shared by `createUpdateTask`, which always works online, and by the launch, which passes its own
// mode. The launch runs the tasks in the order of this list.
QList<Task::Ptr> createUpdateTasks(MinecraftInstance* instance, Net::Mode mode)
{
    instance->settings(); // loads the settings that determine the files for this Java
    return {makeShared<FoldersTask>(instance), makeShared<LibrariesTask>(instance, mode),
            makeShared<LegacyFMLLibrariesTask>(instance, mode), makeShared<AssetUpdateTask>(instance, mode)};
}

} // namespace

QList<shared_qobject_ptr<Task>> MinecraftInstance::createUpdateTask()
{
    return createUpdateTasks(this, Net::Mode::Online);
}

// Assembles the launch without starting it, though it already refreshes the runtime context and
// saves the icon. The session is dereferenced at once and must not be null. The instance takes
// ownership of the launch, so the returned pointer is only borrowed.
LaunchTask* MinecraftInstance::createLaunchTask(std::shared_ptr<AuthSession> session,
                                                std::shared_ptr<MinecraftTarget> targetToJoin)
{
    updateRuntimeContext();
    auto launch = LaunchTask::create(this);
    // Stays valid after the `std::move` at the end, which hands over the object without relocating
    // it.
    LaunchTask* const task = launch.get();
    const bool isOffline = session->launchMode == LaunchMode::Offline;
    const Net::Mode netMode = isOffline ? Net::Mode::Offline : Net::Mode::Online;

    // The community's own instance has an icon that comes with its pack.
    if (m_globalSettings->get("TarnwickInstanceId").toString() != id())
        AppServices::instance()->icons()->saveIcon(iconKey(), FS::PathCombine(gameRoot(), "icon.png"), "PNG");
    // A target from the caller wins over the one in the settings.
    if (!targetToJoin)
        targetToJoin = targetFromSettings(settings());

    task->appendStep(
        makeShared<TextPrint>(task, "Minecraft folder is:\n  " + gameRoot() + '\n', MessageLevel::Launcher));
    task->appendStep(makeShared<CreateGameFolders>(task));
    appendAddressLookup(task, targetToJoin);
    // Loads the components, so steps that use the launch profile have to come after this one.
    task->appendStep(makeShared<TaskStepWrapper>(
        task, makeShared<MinecraftLoadAndCheck>(this, netMode, session->fetchesMissingFiles)));

    // Java is settled before the library tasks, as its settings determine which files are needed.
    task->appendStep(makeShared<AutoInstallJava>(task, netMode));
    task->appendStep(makeShared<CheckJava>(task));
    task->appendStep(makeShared<VerifyJavaInstall>(task));
    appendCommand<PreLaunchCommand>(task, getPreLaunchCommand(), gameRoot());

    if (!isOffline)
        task->appendStep(makeShared<ClaimAccount>(task, session));
    // An offline session that may fetch missing files still goes through the update tasks, but
    // with `netMode` left at offline. Only one that may not fetch gets the plain check of the
    // libraries.
    if (isOffline && !session->fetchesMissingFiles) {
        task->appendStep(makeShared<EnsureOfflineLibraries>(task));
    } else {
        for (const Task::Ptr& update : createUpdateTasks(this, netMode))
            task->appendStep(makeShared<TaskStepWrapper>(task, update));
    }

    // From here on the steps work with the libraries and assets that the tasks above provide, so
    // they must not move ahead of them.
    task->appendStep(makeShared<ModMinecraftJar>(task));
    task->appendStep(makeShared<ScanModFolders>(task));
    task->appendStep(makeShared<EnsureAvailableMemory>(task));
    task->appendStep(makeShared<PrintInstanceInfo>(task, session, targetToJoin));
    task->appendStep(makeShared<ExtractNatives>(task));
    task->appendStep(makeShared<ReconstructAssets>(task));

    const auto game = makeShared<LauncherPartLaunch>(task);
    game->setWorkingDirectory(gameRoot());
    game->setLaunchSession(session);
    game->setJoinTarget(targetToJoin);
    task->appendStep(game);

    // Placed behind the game's step, so the player's command runs after the game and before the
    // launcher may quit.
    appendCommand<PostLaunchCommand>(task, getPostExitCommand(), gameRoot());
    if (settings()->get("QuitAfterGameStop").toBool())
        task->appendStep(makeShared<QuitAfterGameStop>(task));

    // Set before the caller receives the task, so the secrets are already known when the first
    // step writes to the log.
    task->setCensorFilter(createCensorFilterFromSession(session.get()));
    setLaunchTask(std::move(launch));
    return task;
}
