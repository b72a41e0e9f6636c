// SPDX-License-Identifier: GPL-3.0-or-later
#include "modpacks/PackExportTask.h"

#include "core/AppServices.h"
#include "core/InheritedText.h"
#include "core/SettingsObject.h"
#include "formats/ZipTasks.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"
#include "modpacks/PackLoaders.h"
#include "resources/Mod.h"
#include "resources/ModFolderModel.h"
#include "tasks/ConcurrentTask.h"
#include "tasks/WorkerTask.h"

// Carries out the steps that pack exports share, each starting the next when it is done: read the
// components, search the game folder, update the mods, hash, and write the archive. Subclasses
// take over in `collectHashes`, which hands its hashers to `hash`, and in `makeApiRequest`, which
// has to lead to `buildZip`. `runStep` keeps the running step in `m_step`, where `abort` finds it,
// and turns its outcome into that of this task.
PackExportTask::PackExportTask(MinecraftInstance* instance, const QString& output, FileFilter filter)
    : m_gameFolder(instance->gameRoot()), m_instance(instance), m_output(output), m_filter(std::move(filter))
{
}

bool PackExportTask::abort()
{
    // Only passes the request on. This task ends as aborted when the step has finished and
    // `runStep` sees how.
    return canAbort() && m_step && m_step->abort();
}

void PackExportTask::executeTask()
{
    // Stays so until `startHashing`, since the update of the mods is not a step that `abort` could
    // reach.
    setAbortable(false);
    readComponents();
    collectFiles();
}

void PackExportTask::readComponents()
{
    PackProfile* components = m_instance->getPackProfile();
    if (!components->isLoaded())
        components->reload(Net::Mode::Offline);
    // A disabled component counts as missing, so the pack does not depend on it.
    const auto versionOf = [components](const QString& uid) {
        const ComponentPtr component = components->getComponent(uid);
        return component && component->isEnabled() ? component->data().version : QString();
    };
    m_gameVersion = versionOf("net.minecraft");
    m_loaders.clear();
    for (const PackLoader& loader : packLoaders) {
        // Stores a pointer into the table, so the loop variable has to be a reference and not a
        // copy.
        if (const QString version = versionOf(loader.uid); !version.isEmpty())
            m_loaders.append({&loader, version});
    }
}

void PackExportTask::collectFiles()
{
    setStatus(inheritedText("Searching for files...", metaObject()));
    using Files = std::optional<QList<QFileInfo>>;
    const auto search = makeShared<WorkerTask<Files>>([folder = m_gameFolder.path()]() -> Files {
        // Packs are for everybody, and hidden files may contain private data, such as a mod's password.
        const auto isHidden = [](const QFileInfo& file) { return file.fileName().startsWith('.'); };
        QList<QFileInfo> files;
        // Tells a failed search, which has no value, from a folder without files, which gives an
        // empty list.
        return BWRZip::collectFileListRecursively(folder, {}, &files, isHidden) ? Files(files) : std::nullopt;
    });
    runStep(search, [this, search = search.get()] {
        if (!search->result()) {
            emitFailed(inheritedText("Could not search for files", metaObject()));
            return;
        }
        m_files = std::move(*search->result());
        m_files.removeIf([this](const QFileInfo& file) {
            // If the output lies in the game folder, the archive of an earlier export would be
            // packed into the new one. The names are compared first, which spares most files the
            // costlier comparison of `QFileInfo`.
            const bool isOlderExport = file.fileName() == m_output.fileName() && file == m_output;
            return isOlderExport || (m_filter && m_filter(file));
        });
        updateMods();
    });
}

/// Loads the details of the mods, which contain their authors.
void PackExportTask::updateMods()
{
    const QString isGone = tr("The instance has been deleted.");
    // The instance may have been deleted while the search was running.
    if (!m_instance) {
        emitFailed(isGone);
        return;
    }
    ModFolderModel* mods = m_instance->loaderModList();
    const auto continueOnceParsed = [this, mods] {
        if (mods->hasPendingParseTasks())
            return;
        // Ends all connections from the model to this task, so that a later update cannot start
        // the hashing again and a later deletion does not fail the task through the handler below.
        mods->disconnect(this);
        startHashing();
    };
    connect(mods, &QObject::destroyed, this, [this, isGone] { emitFailed(isGone); });
    connect(
        mods, &ModFolderModel::updateFinished, this,
        [this, mods, continueOnceParsed] {
            // Called once directly as well, because no further signal comes if there is nothing
            // left to parse. Otherwise each finished parse checks again.
            connect(mods, &ModFolderModel::parseFinished, this, continueOnceParsed);
            continueOnceParsed();
        },
        Qt::SingleShotConnection);
    // Comes last, so that the handlers are in place before the first signal.
    mods->update();
}

void PackExportTask::startHashing()
{
    QStringList paths;
    for (const QFileInfo& file : std::as_const(m_files))
        paths += m_gameFolder.relativeFilePath(file.filePath());
    QHash<QString, const Mod*> mods;
    // The keys have the same form as `paths`, relative to the game folder, so that `collectHashes`
    // can find the mod of a file.
    for (const Mod* mod : m_instance->loaderModList()->loadedMods())
        mods.insert(m_gameFolder.relativeFilePath(mod->fileInfo().absoluteFilePath()), mod);
    setAbortable(true);
    setStatus(inheritedText("Finding file hashes...", metaObject()));
    collectHashes(paths, mods);
}

void PackExportTask::hash(const QList<Task::Ptr>& hashers)
{
    const int width = AppServices::instance()->settings()->get("NumberOfConcurrentTasks").toInt();
    const auto hashing = makeShared<ConcurrentTask>("MakeHashesTask", width);
    for (const Task::Ptr& hasher : hashers)
        hashing->addTask(hasher);
    // Has to be connected before `runStep` starts the task, or early progress would be missed.
    propagateAsStep(hashing.get());
    runStep(hashing, [this] { makeApiRequest(); });
}

void PackExportTask::runStep(const Task::Ptr& step, const std::function<void()>& next,
                             const std::function<void()>& onFailure)
{
    m_step = step;
    connect(step.get(), &Task::finished, this, [this, next, onFailure] {
        // Empties `m_step` before going on, because `next` may call `runStep` and store the
        // following step there. The local pointer keeps the finished step alive until its handler
        // returns.
        const Task::Ptr step = std::exchange(m_step, {});
        if (step->wasAborted())
            emitAborted();
        else if (step->wasSuccessful())
            next();
        else if (onFailure)
            onFailure();
        else
            emitFailed(step->failReason());
    });
    // Started only after the connection is made, as a step may finish at once.
    step->start();
}

void PackExportTask::buildZip(const QMap<QString, QByteArray>& lists, const QStringList& listedPaths)
{
    setStatus(inheritedText("Adding files...", metaObject()));
    const auto zip =
        makeShared<BWRZip::ExportToZipTask>(m_output.filePath(), m_gameFolder, m_files, "overrides/", true);
    // `lists` maps names in the archive to contents, such as "modrinth.index.json" to the index.
    for (auto list = lists.begin(); list != lists.end(); ++list)
        zip->addExtraFile(list.key(), list.value());
    zip->setExcludeFiles(listedPaths);
    // The files were listed before the hashing and a possible request, so some may be gone by now.
    zip->setFilesMayVanish(true);
    propagateAsStep(zip.get());
    runStep(zip, [this] { emitSucceeded(); });
}
