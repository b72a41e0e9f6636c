// SPDX-License-Identifier: GPL-3.0-or-later
#include "resources/ModFolderModel.h"

#include "instances/InstanceQuestions.h"
#include "resources/LocalModParseTask.h"
#include "resources/Mod.h"
#include "resources/ModRelations.h"
#include "resources/ModUtils.h"

namespace {

// Presents the mods of a folder as a table and follows the dependencies between them. Enabling,
// disabling and counting each build a fresh `ModRelations` from `loadedMods`, as its raw pointers
// must not be kept. The changes themselves go through `ResourceFolderModel`; `onResourcesChanged`
// then brings the counts up to date, once no parse task is pending, because dependencies are known
// only after parsing. Icons take a separate path: a worker reads them, and a row change announces
// the result.
QList<Mod*> toMods(const QList<Resource*>& resources)
{
    QList<Mod*> mods;
    for (Resource* resource : resources)
        mods.append(static_cast<Mod*>(resource));
    return mods;
}

QSet<Mod*> toSet(const QList<Mod*>& mods)
{
    return {mods.begin(), mods.end()};
}

// Uses `internalId()`, by which the model finds a row, and not `mod_id()`, which several files can
// share.
QStringList idsOfMods(const QSet<Mod*>& mods)
{
    QStringList ids;
    for (const Mod* mod : mods)
        ids.append(mod->internalId());
    return ids;
}

} // namespace

// The factory `makeResource<Mod>` makes the rows of this model `Mod` objects. The static casts in
// this file and the one for the parse task rely on that.
ModFolderModel::ModFolderModel(const QDir& folder, BaseInstance* instance, bool isIndexed, bool createFolder,
                               QObject* parent)
    : ResourceFolderModel(
          {"mods", [this] { return modColumns(this); }, makeResource<Mod>,
           [](const Resource& mod) -> ParseTask* { return new LocalModParseTask(static_cast<const Mod&>(mod)); }},
          folder, instance, isIndexed, createFolder, parent)
{
}

QList<ResourceColumn> ModFolderModel::modColumns(ModFolderModel* list)
{
    // The first drawing of a mod claims its icon, starts the read and goes on with what the cache
    // has. Later drawings get no claim, so no second task starts for the same details.
    const auto icon = [list](Mod& mod, const QSize& size, Qt::AspectRatioMode mode) {
        if (mod.claimIconLoading())
            list->startReadingIcon(mod);
        return mod.icon(size, mode);
    };
    // A single file or a folder shows its kind in place of a version.
    const auto version = [](const Mod& mod) {
        switch (mod.type()) {
        case ResourceType::SINGLEFILE:
            return tr("File");
        case ResourceType::FOLDER:
            return tr("Folder");
        default:
            return mod.version();
        }
    };
    return {
        {"Enable", tr("Enable"), tr("Is the mod enabled?"), SortType::ENABLED, {}, false},
        {"Image", tr("Image"), {}, SortType::NAME, pictureCell<Mod>(icon)},
        {"Name", tr("Name"), tr("The name of the mod."), SortType::NAME, {}, false, QHeaderView::Stretch},
        {"Version", tr("Version"), tr("The version of the mod."), SortType::VERSION, textCell<Mod>(version)},
        {"Last Modified", tr("Last Modified"), tr("The date and time this mod was last changed (or added)."),
         SortType::DATE},
        {"Provider", tr("Provider"), tr("The source provider of the mod."), SortType::PROVIDER},
        {"Size", tr("Size"), tr("The size of the mod."), SortType::SIZE},
        {"Side", tr("Side"), tr("On what environment the mod is running."), SortType::SIDE, textCell<Mod>(&Mod::side)},
        {"Loaders", tr("Loaders"), tr("The mod loader."), SortType::LOADERS, textCell<Mod>(&Mod::loaders)},
        {"Minecraft Versions", tr("Minecraft Versions"), tr("The supported minecraft versions."),
         SortType::GAME_VERSIONS, textCell<Mod>(&Mod::mcVersions)},
        {"Release Type", tr("Release Type"), tr("The release type."), SortType::RELEASE_TYPE,
         textCell<Mod>(&Mod::releaseType)},
        {"Requires", tr("Requires"), tr("For each mod, the number of other mods it depends on."), SortType::REQUIRES,
         textCell<Mod>(&Mod::requiresCount)},
        {"Required By", tr("Required By"), tr("For each mod, the number of other mods which depend on it."),
         SortType::REQUIRED_BY, textCell<Mod>(&Mod::requiredByCount)},
    };
}

/// Reads the picture on another thread, as the list is being drawn and must not wait for files.
void ModFolderModel::startReadingIcon(Mod& mod)
{
    // The worker gets copies of the file info and the details, and builds a `Mod` of its own. It
    // must not touch the one in the list, which this thread can change or delete in the meantime.
    auto* task = new WorkerTask<std::shared_ptr<Mod>>([file = mod.fileInfo(), details = mod.details()] {
        auto read = std::make_shared<Mod>(file);
        read->setDetails(details);
        ModUtils::loadIconFile(*read);
        return read;
    });
    task->setParent(this);
    connect(task, &Task::finished, task, &QObject::deleteLater);
    // With the mod as the context object, Qt drops this connection when the mod is deleted, so the
    // captured reference is not used after that.
    connect(task, &Task::succeeded, &mod, [this, task, &mod] {
        mod.takeIcon(*task->result());
        if (const QModelIndex index = indexOf(mod.internalId()); index.isValid())
            emitRowChanged(index.row());
    });
    task->start();
}

QList<Mod*> ModFolderModel::loadedMods() const
{
    return toMods(installedResources());
}

QList<Mod*> ModFolderModel::selectedMods(const QModelIndexList& indexes) const
{
    return toMods(selectedResources(indexes));
}

QModelIndexList ModFolderModel::getAffectedMods(const QModelIndexList& indexes, EnableAction action) const
{
    // A toggle has no single direction, as it can enable some of the mods and disable others.
    if (action == EnableAction::TOGGLE)
        return {};
    const ModRelations relations(loadedMods());
    const bool enable = action == EnableAction::ENABLE;
    QSet<QString> seen;
    // Enabling follows what a mod needs, disabling follows what needs it. If B needs A, enabling B
    // yields a disabled A, and disabling A yields an enabled B.
    const QSet<Mod*> affected = collectMods(toSet(selectedMods(indexes)),
                                            enable ? relations.requiresMap() : relations.requiredByMap(), seen, enable);
    QModelIndexList rows;
    for (const QString& id : idsOfMods(affected))
        rows.append(indexOf(id));
    return rows;
}

bool ModFolderModel::deleteResources(const QModelIndexList& indexes)
{
    const bool areDeleted = ResourceFolderModel::deleteResources(indexes);
    // The mods that remain may have lost one that they need or that needs them. This runs whatever
    // the result, as some files may be gone even if not all could be deleted.
    onResourcesChanged();
    return areDeleted;
}

bool ModFolderModel::setResourceEnabled(const QModelIndexList& indexes, EnableAction action)
{
    const QList<Mod*> selected = selectedMods(indexes);
    if (selected.isEmpty())
        return false;
    QSet<Mod*> modsToEnable;
    QSet<Mod*> modsToDisable;
    for (Mod* mod : selected) {
        // A toggle decides for each mod by its own state, so a mixed selection fills both sets.
        const bool enable = action == EnableAction::TOGGLE ? !mod->enabled() : action == EnableAction::ENABLE;
        (enable ? modsToEnable : modsToDisable).insert(mod);
    }
    const ModRelations relations(loadedMods());
    // Both walks share `seen`, and the enabling one goes first. Suppose a toggle enables A, which
    // needs B, and disables B: the first walk has already visited B, so the second does not start
    // from it and offers none of the other mods that need B.
    QSet<QString> seen;
    const QStringList alsoToEnable = idsOfMods(collectMods(modsToEnable, relations.requiresMap(), seen, true));
    const QStringList alsoToDisable = idsOfMods(collectMods(modsToDisable, relations.requiredByMap(), seen, false));

    // From here on, only ids are used. Unlike the pointers, they stay usable if the mods are
    // replaced while the player decides.
    QStringList toEnable = idsOfMods(modsToEnable);
    QStringList toDisable = idsOfMods(modsToDisable);
    if (!alsoToEnable.isEmpty() || !alsoToDisable.isEmpty()) {
        // The list may be deleted while the question is open. `list` is then null, and it is
        // tested before any member is used again.
        const QPointer<ModFolderModel> list = this;
        const auto answer =
            InstanceQuestions::current().askForRelatedMods(int(alsoToEnable.size()), int(alsoToDisable.size()));
        if (!list || answer == RelatedModsAnswer::Cancelled)
            return false;
        // Any other answer that gets here changes the selected mods alone.
        if (answer == RelatedModsAnswer::ChangeToo) {
            toEnable += alsoToEnable;
            toDisable += alsoToDisable;
        }
    }
    if (!confirmToggle())
        return false;
    const bool areDisabled = enableResources(toDisable, EnableAction::DISABLE);
    // The call stands before `&&` so that mods are enabled even when disabling has failed; the
    // result still reports the failure.
    return enableResources(toEnable, EnableAction::ENABLE) && areDisabled;
}

/// Updates how many others each mod needs, and how many need it.
void ModFolderModel::onResourcesChanged()
{
    if (hasPendingParseTasks()) // the last of these tasks calls this function again
        return;
    const ModRelations relations(loadedMods());
    for (int row = 0; row < size(); ++row) {
        Mod& mod = static_cast<Mod&>(at(row));
        // The maps are keyed by `mod_id()`, so two files of the same mod show the same counts. An
        // id without relations gives an empty set, and so 0.
        const int requiresCount = int(relations.requiresMap().value(mod.mod_id()).size());
        const int requiredByCount = int(relations.requiredByMap().value(mod.mod_id()).size());
        // Without this check, each call would announce a change for every row.
        if (mod.requiresCount() == requiresCount && mod.requiredByCount() == requiredByCount)
            continue;
        mod.setRequiresCount(requiresCount);
        mod.setRequiredByCount(requiredByCount);
        emitRowChanged(row);
    }
}
