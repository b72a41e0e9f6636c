// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/ModFolderPage.h"
#include "ui_ExternalResourcesPage.h"

#include "core/AppServices.h"
#include "core/SettingsObject.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"
#include "game/VersionFilterData.h"
#include "resources/Mod.h"
#include "resources/ModFolderModel.h"
#include "ui/common/BasePageContainer.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/download/ResourceDownloadDialog.h"
#include "ui/instance/ExportToModListDialog.h"
#include "ui/instance/InstallLoaderDialog.h"

#include <QMenu>

// Adapts the shared resources page to mods: the constructor hands the base its texts, download
// dialog and loaders, and adds actions for exporting and for checking dependencies. Installing
// needs a mod loader, which the page offers to install if there is none. Removing mods first finds
// those that depend on them. Several methods open dialogs, during which the game may start or
// objects may be deleted, so they check their state again afterwards. The two derived pages differ
// mainly in when they are displayed; the one for core mods first needs the game's version file to
// be loaded.
ModFolderPage::ModFolderPage(MinecraftInstance* instance, ModFolderModel* model, QWidget* parent)
    : PlatformResourcesPage(instance, model,
                            {.page = &staticMetaObject,
                             .downloads = "Download Mods",
                             .texts = &texts,
                             .createDialog = dialogFactory<ResourceDownload::ModDownloadDialog>(instance, model),
                             .loaders = [instance] { return instance->modLoaders(); }},
                            parent)
    , m_components(instance->getPackProfile())
    , m_mods(model)
{
    setUpUpdateMenu();
    m_ui->actionsToolbar->insertActionAfter(m_ui->actionViewHomepage, m_ui->actionExportMetadata);
    m_ui->actionsToolbar->insertActionAfter(m_ui->actionViewFolder, m_ui->actionViewConfigs);
    // Registered as a function, so that the tooltips can be set again in another language.
    addRetranslator([this] {
        m_ui->actionViewHomepage->setToolTip(tr("View the homepages of all selected mods."));
        m_ui->actionExportMetadata->setToolTip(tr("Export mod's metadata to text."));
    });
    connect(m_ui->actionExportMetadata, &QAction::triggered, this, &ModFolderPage::exportModMetadata);
}

// The constructor passes this function itself, not its result, so the texts are translated at the
// time of the call. The "%1" in `confirmReset` is left open for the number of mods.
PlatformResourcesPage::Texts ModFolderPage::texts()
{
    return {
        .download = tr("Download Mods"),
        .downloadToolTip = tr("Download mods from online mod platforms"),
        .updateToolTip = tr("Try to check or update all selected mods (all mods if none are selected)"),
        .changeVersionToolTip = tr("Change a mod's version."),
        .metadataDisabled = tr("Mod updates are unavailable when metadata is disabled!"),
        .runningWarning = tr("Updating mods while the game is running may cause mod duplication and game crashes.\n"
                             "The old files may not be deleted as they are in use.\n"
                             "Are you sure you want to do this?"),
        .aborted = tr("The mod updater was aborted!"),
        .selectedAreUpToDate = tr("All selected mods are up-to-date! :)"),
        .allAreUpToDate = tr("All mods are up-to-date! :)"),
        .confirmReset = tr("You are about to remove the metadata for %1 mods.\n"
                           "Are you sure?"),
    };
}

void ModFolderPage::setUpUpdateMenu()
{
    QAction* const verify = m_ui->actionVerifyItemDependencies;
    m_updateMenu->insertAction(m_ui->actionResetItemMetadata, verify);
    // Runs the same update as the other update actions, with the flag that includes the
    // dependencies.
    connect(verify, &QAction::triggered, this, [this] { updateResources(true); });

    const auto disabled = AppServices::instance()->settings()->getSetting("ModDependenciesDisabled");
    // Sets the state at the start, as the signal below reports later changes only. The setting
    // says "disabled", so its value is negated.
    verify->setVisible(!disabled->get().toBool());
    connect(disabled.get(), &Setting::SettingChanged, this,
            [verify](const Setting&, const QVariant& value) { verify->setVisible(!value.toBool()); });
}

// If a loader is present, the right side is not evaluated and the player is not asked.
bool ModFolderPage::ensureRequiredLoader()
{
    return m_components->getModLoaders() || promptForModLoader();
}

bool ModFolderPage::promptForModLoader()
{
    const QString question = tr("You need to install a compatible mod loader before installing mods. "
                                "Would you like to do so?");
    if (!CustomMessageBox::confirm(this, tr("Missing Mod Loader"), question, QMessageBox::Question, QMessageBox::Yes))
        return false;
    const QPointer page(this);
    InstallLoaderDialog dialog(m_components, {}, this);
    const bool isAccepted = dialog.exec() == QDialog::Accepted;
    // `exec` runs an event loop. If the page was deleted meanwhile, its members must not be used.
    if (!page)
        return false;
    // Which pages are displayed can depend on the components, as for the core mods page.
    if (parentContainer)
        parentContainer->refreshContainer();
    // Cancelling returns false, and accepting with a loader present returns true. Accepting
    // without one leads to the message below and false.
    if (!isAccepted || m_components->getModLoaders())
        return isAccepted;
    CustomMessageBox::showMessage(this, tr("Error"), tr("No mod loader was installed. Please try again."),
                                  QMessageBox::Warning);
    return false;
}

void ModFolderPage::updateFrame(const QModelIndex& current, const QModelIndex&)
{
    // The view may be sorted or filtered, so the index is first converted to a row of the model.
    // The cast relies on this model holding nothing but mods.
    m_ui->frame->updateWithMod(static_cast<const Mod&>(m_mods->at(sourceRow(current))));
}

void ModFolderPage::removeItems(const QItemSelection& selection)
{
    // Remembered so that the player is not warned twice: the second warning below is for a game
    // that started while the question was open.
    const bool wasRunning = m_instance->isRunning();
    if (wasRunning && !confirmRemovalWhileRunning())
        return;
    // Keeps ids instead of pointers, as mods may disappear from the list before the question is
    // answered.
    QStringList dependents = m_mods->idsOf(m_mods->getAffectedMods(selection.indexes(), EnableAction::DISABLE));
    if (!dependents.isEmpty()) {
        const int answer = askToDisableDependents(int(dependents.size()));
        if (answer != QMessageBox::Yes && answer != QMessageBox::No) // cancelled, or this page was deleted
            return;
        // With No, the selected mods are still deleted, but their dependents stay enabled.
        if (answer == QMessageBox::No)
            dependents.clear();
        if (!wasRunning && m_instance->isRunning() && !confirmRemovalWhileRunning())
            return;
    }

    if (selection.indexes().isEmpty()) // the mods were deleted
        return;
    m_mods->enableResources(dependents, EnableAction::DISABLE);
    deleteResources(selection);
}

bool ModFolderPage::confirmRemovalWhileRunning()
{
    return CustomMessageBox::confirm(this, tr("Confirm Delete"),
                                     tr("If you remove mods while the game is running it may crash your game.\n"
                                        "Are you sure you want to do this?"),
                                     QMessageBox::Warning);
}

// The count fills the "%1". Cancel is the default button, so confirming by accident changes
// nothing.
int ModFolderPage::askToDisableDependents(int count)
{
    const QString text = tr("The mods you are trying to delete are required by %1 mods.\n"
                            "Do you want to disable them?");
    return CustomMessageBox::plain(this, tr("Confirm Disable"), text.arg(count), QMessageBox::Warning,
                                   QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel, QMessageBox::Cancel)
        ->exec();
}

void ModFolderPage::exportModMetadata()
{
    // Without a selection, the whole list is exported.
    QList<Mod*> mods = m_mods->selectedMods(selectedRows());
    if (mods.isEmpty())
        mods = m_mods->loadedMods();

    QList<shared_qobject_ptr<Resource>> kept; // the folder may change while the dialog is open
    // `mods` holds plain pointers. The shared pointers in `kept` keep those objects alive until
    // the dialog, which is declared later and so destroyed earlier, is gone.
    for (const Mod* mod : std::as_const(mods))
        kept.append(m_mods->find(mod->internalId()));
    ExportToModListDialog dialog(m_instance->name(), mods, this);
    // Updates the list when the names and versions of new files have been read.
    connect(m_mods, &ResourceFolderModel::parseFinished, &dialog, [list = m_mods, &dialog] {
        // Several files may be parsed at the same time, so this waits for the last of them.
        if (!list->hasPendingParseTasks())
            dialog.triggerImp();
    });
    dialog.exec();
}

CoreModFolderPage::CoreModFolderPage(MinecraftInstance* instance, ModFolderModel* model, QWidget* parent)
    : ModFolderPage(instance, model, parent)
{
    // The signal covers components that are resolved later, and the direct call covers those that
    // are already resolved.
    connect(m_components, &PackProfile::resolved, this, &CoreModFolderPage::loadGameVersionFile);
    loadGameVersionFile();
}

/// Loads the cached version file of the game if resolving the components has not loaded the file.
void CoreModFolderPage::loadGameVersionFile()
{
    const ComponentPtr game = m_components->getComponent("net.minecraft");
    // While a task is running nothing is started; the `resolved` signal calls this again.
    if (m_hasReadVersion || m_components->getCurrentTask() || !m_components->getComponent("net.minecraftforge") ||
        !game || game->isLoaded())
        return;
    // Must be set before `resolve`, which can lead back here through `resolved`. Without it, a
    // file that is not in the cache would be requested again and again.
    m_hasReadVersion = true;
    m_components->resolve(Net::Mode::Offline);
}

bool CoreModFolderPage::shouldDisplay() const
{
    // The release date comes from the game's version file, so the page stays hidden until that is
    // loaded. It also needs Forge and a game released before the cutoff.
    const ComponentPtr game = m_components->getComponent("net.minecraft");
    return m_components->getComponent("net.minecraftforge") && game && game->isLoaded() &&
           game->getReleaseDateTime() < g_VersionFilterData.legacyReleaseCutoff;
}

bool NilModFolderPage::shouldDisplay() const
{
    return m_model->dir().exists();
}
