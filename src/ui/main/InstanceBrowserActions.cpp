// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/InstanceBrowser.h"

#include "appearance/IconList.h"
#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/DesktopServices.h"
#include "game/Component.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"
#include "instances/InstanceCopyTask.h"
#include "instances/InstanceList.h"
#include "launch/LaunchRequest.h"
#include "meta/VersionFile.h"
#include "ui/common/BasePage.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/IconPickerDialog.h"
#include "ui/common/InputDialogs.h"
#include "ui/common/InstanceGuards.h"
#include "ui/common/LauncherWindows.h"
#include "ui/common/RunWithProgress.h"
#include "ui/instance/InstanceWindow.h"
#include "ui/main/CopyInstanceDialog.h"
#include "ui/main/CreateShortcutDialog.h"
#include "ui/main/ExportInstanceDialog.h"
#include "ui/main/InstanceView.h"
#include "ui/main/MainWindowText.h"
#include "ui/modpacks/ExportPackDialog.h"

#include <QActionGroup>
#include <QCoreApplication>
#include <QMenu>
#include <QToolButton>

#include <functional>

namespace {

/// Opens the menu of the action's button in a tool bar.
void showMenuOf(const QAction& action)
{
    // An action can be in several places, such as a menu and a tool bar. The first tool button
    // found opens its menu, and without one nothing happens. `showMenu` returns after the menu has
    // closed, and the loop ends with it.
    for (QObject* place : action.associatedObjects()) {
        if (auto* button = qobject_cast<QToolButton*>(place))
            return button->showMenu();
    }
}

// Replaces the entries of the menu by those of the instance. Without an instance, the menu stays
// empty.
void fillLaunchMenu(QMenu& menu, BaseInstance* instance)
{
    // Deleted later, as this may run during a click on an old entry.
    for (QAction* old : menu.actions()) {
        // `actions` returns a copy of the list, so the loop can go on while entries are removed
        // from the menu.
        menu.removeAction(old);
        old->deleteLater();
        // A group of entries is an object of its own, which removing its entries does not delete.
        // Three entries of one group ask for its deletion three times, but Qt deletes it once.
        if (old->actionGroup())
            old->actionGroup()->deleteLater();
    }
    if (instance)
        instance->populateLaunchMenu(&menu);
}

/// Call this after a dialog about the instance. If the instance was deleted, tells the player and returns false.
bool checkStillExists(const QPointer<BaseInstance>& instance, QWidget* window)
{
    // The guarded pointer turns null when the instance is deleted, which can happen while a dialog
    // runs its own event loop.
    if (!instance)
        CustomMessageBox::showError(window, MainWindowText::tr("Error"),
                                    MainWindowText::tr("The instance has been removed."));
    return instance;
}

// Checks for null and for a running instance itself, as `updateActions` sets the Launch action by
// `canLaunch` alone, and leaves it unchanged when there is no instance.
void launchSelected(InstanceBrowser& browser)
{
    BaseInstance* const instance = browser.selectedInstance();
    if (instance && !instance->isRunning())
        AppServices::instance()->launch({instance});
}

void killSelected(InstanceBrowser& browser)
{
    BaseInstance* const instance = browser.selectedInstance();
    if (instance && instance->isRunning())
        AppServices::instance()->kill(instance);
}

void changeIcon(InstanceBrowser& browser)
{
    // Guarded like the window below, as the rest of the function runs after the dialog and its
    // event loop.
    const QPointer instance = browser.selectedInstance();
    if (!instance)
        return;
    const QPointer window = browser.window();
    IconPickerDialog dialog(window);
    // The check comes second, so a player who cancels is not told that the instance is gone.
    if (dialog.execWithSelection(instance->iconKey()) == QDialog::Accepted && checkStillExists(instance, window))
        instance->setIconKey(dialog.selectedIconKey);
}

void changeGroup(InstanceBrowser& browser)
{
    const QPointer instance = browser.selectedInstance();
    if (!instance)
        return;
    InstanceList* instances = AppServices::instance()->instances();
    // The empty first entry stands for no group. With the groups A and B, the player can choose
    // between an empty text, A and B.
    const QStringList groups = QStringList("") + instances->getGroups();
    const QPointer window = browser.window();
    const auto group = InputDialogs::getTextOrChoice(window, MainWindowText::tr("Group name"),
                                                     MainWindowText::tr("Enter a new group name."), groups,
                                                     instances->getInstanceGroup(instance->id()));
    // A cancelled dialog gives no value, which differs from an empty name: the first changes
    // nothing, the second sets an empty group. `simplified` turns "  My   packs " into "My packs",
    // so names that differ just in their spacing do not become separate groups.
    if (group && checkStillExists(instance, window))
        instances->setInstanceGroup(instance->id(), group->simplified());
}

void editSelected(InstanceBrowser& browser)
{
    BaseInstance* const instance = browser.selectedInstance();
    if (!instance)
        return;
    // Whoever receives the signal opens the instance for editing. The browser itself only handles
    // the refusal.
    if (instance->canEdit())
        emit browser.editRequested(instance);
    else
        CustomMessageBox::showError(browser.window(), MainWindowText::tr("Instance not editable"),
                                    MainWindowText::tr("This instance is not editable. It may be broken, invalid, or "
                                                       "too old. Check logs for details."));
}

void openFolder(InstanceBrowser& browser)
{
    if (const BaseInstance* instance = browser.selectedInstance())
        DesktopServices::openPath(instance->instanceRoot());
}

void exportZip(InstanceBrowser& browser)
{
    BaseInstance* const instance = browser.selectedInstance();
    // `refuseDuringUpdate` tells the player about the refusal itself, so nothing more is shown
    // here.
    if (instance && !refuseDuringUpdate(*instance, browser.window()))
        ExportInstanceDialog(instance, browser.window()).exec();
}

// Goes by the type in the version file of the game component. Returns false when the component or
// its file is missing, so an unknown version does not stop an export.
bool isSnapshot(const MinecraftInstance& instance)
{
    const ComponentPtr game = instance.getPackProfile()->getComponent("net.minecraft");
    const auto file = game ? game->getVersionFile() : nullptr;
    return file && file->type == "snapshot";
}

void exportPack(InstanceBrowser& browser, ModPlatform::ResourceProvider provider)
{
    // The cast gives null both without an instance and for one that is not a `MinecraftInstance`.
    // Either way nothing happens.
    auto* const instance = qobject_cast<MinecraftInstance*>(browser.selectedInstance());
    if (!instance || refuseDuringUpdate(*instance, browser.window()))
        return;
    // The version is looked up for CurseForge alone. Snapshots can be exported for Modrinth.
    if (provider == ModPlatform::ResourceProvider::CurseForge && isSnapshot(*instance))
        CustomMessageBox::showError(
            browser.window(), MainWindowText::tr("Error"),
            MainWindowText::tr("Snapshots are currently not supported by CurseForge modpacks."));
    else
        ExportPackDialog(instance, browser.window(), provider).exec();
}

void createShortcut(InstanceBrowser& browser)
{
    const QPointer instance = browser.selectedInstance();
    if (!instance)
        return;
    const QPointer window = browser.window();
    CreateShortcutDialog dialog(instance, window);
    // The window is tested before the instance, so no message appears when the window is gone. The
    // shortcut is created after the dialog has closed, from what the player entered in it.
    if (dialog.exec() == QDialog::Accepted && window && checkStillExists(instance, window))
        dialog.createShortcut();
}

/// Returns the id of the page that the instance's window shows. Null when the window is closed.
QString shownPageId(const QString& instanceId)
{
    const InstanceWindow* const window = InstanceWindow::find(instanceId);
    // A window that has no selected page gives null too, and `offerFolderRename` then opens no new
    // window.
    return window && window->selectedPage() ? window->selectedPage()->id() : QString();
}

/// Returns whether the instance is running or being updated, and if so tells the player.
bool refuseToDeleteInUse(const BaseInstance& instance, QWidget* window)
{
    // A running instance is reported here and any other is left to the check for updates, so the
    // player sees one message at most.
    if (!instance.isRunning())
        return refuseDuringUpdate(instance, window);
    CustomMessageBox::showMessage(window, MainWindowText::tr("Cannot Delete Running Instance"),
                                  MainWindowText::tr("The selected instance is currently running and cannot be "
                                                     "deleted. Please stop the instance before attempting to delete "
                                                     "it."),
                                  QMessageBox::Warning);
    return true;
}

bool confirmDeletion(const BaseInstance& instance, QWidget* window)
{
    // `%n` takes an int, which also selects the plural form in translations. With 2 shortcuts, the
    // untranslated text is " and its 2 registered shortcut(s)"; with none it is empty, and the
    // question goes on right after the name.
    const int shortcuts = int(instance.shortcuts().size());
    const QString andShortcuts =
        shortcuts > 0 ? MainWindowText::tr(" and its %n registered shortcut(s)", nullptr, shortcuts) : "";
    // Both texts are passed in a single call of `arg`. With two calls, a name that contains "%2"
    // would have the shortcuts inserted into it.
    const QString question = MainWindowText::tr("You are about to delete \"%1\"%2.\nThis may be permanent and will "
                                                "completely delete the instance.\n\nAre you sure?")
                                 .arg(instance.name(), andShortcuts);
    return CustomMessageBox::confirm(window, MainWindowText::tr("Confirm Deletion"), question, QMessageBox::Warning);
}

void undoDeletion(InstanceBrowser& browser)
{
    InstanceList* instances = AppServices::instance()->instances();
    const bool restoredAll = instances->undoTrashInstance();
    // Done before the result is looked at, as a failed attempt may also change what is left to
    // restore. The action stays enabled as long as there is something.
    browser.action(InstanceBrowser::UndoDelete)->setEnabled(instances->trashedSomething());
    if (restoredAll)
        emit browser.instanceCreated();
    else
        CustomMessageBox::showMessage(
            browser.window(), MainWindowText::tr("Failed to undo trashing instance"),
            MainWindowText::tr("Some instances and shortcuts could not be restored.\nPlease check "
                               "your trashbin to manually restore them."),
            QMessageBox::Warning);
}

} // namespace

// One row of the table of actions. `setUpActions` uses the id, name, icon and handler once to
// create the action, while `retranslateActions` applies the text, tool tip and keys again after
// each change of the language.
struct InstanceBrowser::ActionInfo
{
    Action id;
    const char* name; ///< the object name
    // Looked up in the icon theme. Empty for an action that has no fixed icon: `updateActions`
    // gives `ChangeIcon` that of the instance.
    const char* icon;
    // Takes free functions, lambdas and methods alike. A method such as `&InstanceBrowser::rename`
    // is called on the browser that is passed.
    std::function<void(InstanceBrowser&)> handler;
    QString text;
    QString toolTip = {};
    QList<QKeySequence> keys = {};
};

/// Returns the actions with their texts in the current language.
QList<InstanceBrowser::ActionInfo> InstanceBrowser::actionInfos()
{
    // Makes one key sequence from each argument, which is a text or a standard key. The texts are
    // translated as well, so a language can have other shortcuts. `QKeySequence::keyBindings`,
    // used for some actions instead, returns all keys that the platform has for a purpose.
    const auto keys = [](const auto&... each) { return QList<QKeySequence>{QKeySequence(each)...}; };
    return {
        {Add, "actionAddInstance", "new", [](InstanceBrowser& browser) { browser.addInstance(); },
         MainWindowText::tr("Add Instanc&e..."), MainWindowText::tr("Add a new instance."),
         QKeySequence::keyBindings(QKeySequence::New)},
        {Launch, "actionLaunchInstance", "launch", launchSelected, MainWindowText::tr("&Launch"),
         MainWindowText::tr("Launch the selected instance.")},
        {Kill, "actionKillInstance", "status-bad", killSelected, MainWindowText::tr("&Kill"),
         MainWindowText::tr("Kill the running instance."), keys(MainWindowText::tr("Ctrl+K"))},
        {Rename, "actionRenameInstance", "rename", &InstanceBrowser::rename, MainWindowText::tr("Rename"),
         MainWindowText::tr("Rename the selected instance.")},
        {ChangeIcon, "actionChangeInstIcon", "", changeIcon, MainWindowText::tr("Change Icon"),
         MainWindowText::tr("Change the selected instance's icon.")},
        {ChangeGroup, "actionChangeInstGroup", "tag", changeGroup, MainWindowText::tr("&Change Group..."),
         MainWindowText::tr("Change the selected instance's group."), keys(MainWindowText::tr("Ctrl+G"))},
        {Edit, "actionEditInstance", "settings", editSelected, MainWindowText::tr("&Edit..."),
         MainWindowText::tr("Change the instance settings, mods and versions."), keys(MainWindowText::tr("Ctrl+I"))},
        {OpenFolder, "actionViewSelectedInstFolder", "viewfolder", openFolder, MainWindowText::tr("&Folder"),
         MainWindowText::tr("Open the selected instance's root folder in a file browser.")},
        {Export, "actionExportInstance", "export",
         [](InstanceBrowser& browser) { showMenuOf(*browser.action(Export)); }, MainWindowText::tr("E&xport..."),
         MainWindowText::tr("Export the selected instance to supported formats.")},
        {ExportZip, "actionExportInstanceZip", "launcher", exportZip,
         MainWindowText::tr("%1 (zip)").arg(BuildConfig.displayName)},
        {ExportMrPack, "actionExportInstanceMrPack", "modrinth",
         [](InstanceBrowser& browser) { exportPack(browser, ModPlatform::ResourceProvider::Modrinth); },
         MainWindowText::tr("Modrinth (mrpack)")},
        {ExportFlamePack, "actionExportInstanceFlamePack", "flame",
         [](InstanceBrowser& browser) { exportPack(browser, ModPlatform::ResourceProvider::CurseForge); },
         MainWindowText::tr("CurseForge (zip)")},
        {Copy, "actionCopyInstance", "copy", &InstanceBrowser::copySelected, MainWindowText::tr("Cop&y..."),
         MainWindowText::tr("Copy the selected instance."), keys(MainWindowText::tr("Ctrl+D"))},
        // Only uses the first of the platform's keys for deleting, as others are taken.
        {Delete, "actionDeleteInstance", "delete", &InstanceBrowser::deleteSelected, MainWindowText::tr("Dele&te"),
         MainWindowText::tr("Delete the selected instance."),
         keys(MainWindowText::tr("Backspace"), QKeySequence::Delete)},
        {CreateShortcut, "actionCreateInstanceShortcut", "shortcut", createShortcut,
         MainWindowText::tr("Create Shortcut"),
         MainWindowText::tr("Creates a shortcut on a selected folder to launch the selected instance.")},
        {UndoDelete, "actionUndoTrashInstance", "", undoDeletion, MainWindowText::tr("&Undo Last Instance Deletion"),
         QString(), QKeySequence::keyBindings(QKeySequence::Undo)},
    };
}

void InstanceBrowser::setUpActions()
{
    for (const ActionInfo& info : actionInfos()) {
        auto* newAction = new QAction(QIcon::fromTheme(info.icon), {}, this);
        newAction->setObjectName(info.name);
        // The handler is copied, as the table is gone after this loop. Finishing the name can open
        // a dialog in which the browser is deleted, and the handler must not run then.
        connect(newAction, &QAction::triggered, this, [this, handler = info.handler] {
            if (finishNameEditing())
                handler(*this);
        });
        m_actions.insert(info.id, newAction);
    }
    // The actions have no text or keys until now. This looks up all ids of the table in
    // `m_actions`, so it has to wait until the loop is done.
    retranslateActions();

    // An action does not own its menu, so the menu gets the window as its parent, which deletes
    // it.
    action(Launch)->setMenu(new QMenu(window()));
    connect(action(Launch)->menu(), &QMenu::aboutToShow, this,
            &InstanceBrowser::finishNameEditing); // a rename may change the menu
    action(Export)->setMenu(new QMenu(window()));
    action(Export)->menu()->addActions({action(ExportZip), action(ExportMrPack), action(ExportFlamePack)});
    // Otherwise holding the key down would trigger the action again and again.
    action(Delete)->setAutoRepeat(false);
    action(UndoDelete)->setEnabled(AppServices::instance()->instances()->trashedSomething());

    auto* separator = new QAction(this);
    separator->setSeparator(true);
    // Renaming, the icon, adding and undoing are left out of this list, and the three export
    // formats are in the menu of Export.
    m_instanceActions = {action(Launch),     action(Kill),   separator,    action(Edit),   action(ChangeGroup),
                         action(OpenFolder), action(Export), action(Copy), action(Delete), action(CreateShortcut)};
}

void InstanceBrowser::retranslateActions()
{
    // The table is built anew here, because its texts are translated at the moment it is created.
    for (const ActionInfo& info : actionInfos()) {
        action(info.id)->setText(info.text);
        action(info.id)->setToolTip(info.toolTip);
        // Replaces the former shortcuts, so those of the previous language stop working.
        action(info.id)->setShortcuts(info.keys);
    }
}

void InstanceBrowser::updateActions()
{
    BaseInstance* const instance = selectedInstance();
    for (Action id : {Edit, ChangeGroup, OpenFolder, Export, Copy, Delete, CreateShortcut})
        action(id)->setEnabled(instance);
    action(Kill)->setEnabled(instance && instance->isRunning());
    if (instance) {
        action(Launch)->setEnabled(instance->canLaunch());
        // Has to follow the loop, which enables Export for any instance. The other way round, the
        // loop would undo this restriction.
        action(Export)->setEnabled(instance->canExport());
    }
    const QString icon = instance ? instance->iconKey() : "grass";
    action(ChangeIcon)->setIcon(AppServices::instance()->icons()->getIcon(icon));
    fillLaunchMenu(*action(Launch)->menu(), instance);
    // `fillLaunchMenu` has just created new entries, so each needs the filter again. The filters
    // of the old ones go with them.
    for (QAction* entry : action(Launch)->menu()->actions())
        entry->installEventFilter(this); // see `triggerLaunchShortcut`
}

/// Ends the editing of a name. Called before each action, as a click on a tool bar leaves the editor open, and a rename
/// may move the folder. Returns false when the browser was deleted meanwhile.
bool InstanceBrowser::finishNameEditing()
{
    const QPointer self(this);
    m_view->finishEditing();
    // Without this, the queued offer would wait until the action's own dialog runs its event loop,
    // and could then move the folder while the action is using it.
    QCoreApplication::sendPostedEvents(this, QEvent::MetaCall); // runs `offerFolderRename`, which was queued
    return self;
}

/// Triggers the entry of the launch menu with this shortcut. Ends a rename first, as that may replace the entries.
void InstanceBrowser::triggerLaunchShortcut(const QKeySequence& key)
{
    if (!finishNameEditing())
        return;
    for (QAction* entry : action(Launch)->menu()->actions()) {
        // Searches by the key, as the entry that received the shortcut may have been replaced by
        // the rename. The loop ends with the trigger, which can refill the menu and so get rid of
        // the remaining entries.
        if (entry->shortcut() == key)
            return entry->trigger();
    }
}

// Opens the editor in the tile and returns at once. When the player has entered a new name,
// `textChanged` of the delegate queues `offerFolderRename`.
void InstanceBrowser::rename()
{
    if (m_selected)
        m_view->edit(m_view->currentIndex());
}

void InstanceBrowser::offerFolderRename(const QPointer<BaseInstance>& instance, const QString& oldName,
                                        const QString& newName)
{
    // This call was queued, so the instance may have been deleted since.
    if (!instance)
        return;
    // Kept for moving the group and finding the open window, which are both looked up by the id of
    // the old folder.
    const QString oldId = instance->id();
    const QPointer self(this);
    const QString newRoot = askToUpdateInstanceDirName(instance, oldName, newName, window());
    // An empty path means that there is no renamed folder, so the list and its groups stay as they
    // are.
    if (newRoot.isEmpty())
        return;

    // For the list, the renamed folder is a new instance.
    const QString newId = QFileInfo(newRoot).fileName();
    InstanceList* instances = AppServices::instance()->instances();
    const QString group = instances->getInstanceGroup(oldId);
    // Groups are stored by id, so the group has to move along. When the folder "Old" in the group
    // "Packs" becomes "New", the entry of "Old" is emptied here, and "New" gets "Packs" once the
    // list has loaded it.
    instances->setInstanceGroup(oldId, {});
    const QString openPage = shownPageId(oldId); // the window closes with the old instance
    // Has to be found out before the list is loaded again, since that removes the old instance and
    // with it the selection.
    const bool isSelected = self && m_selected == instance;
    instances->loadList();
    instances->setInstanceGroup(newId, group); // also an empty one: a deleted folder of this name may have had a group
    // The player may have selected another instance while the dialog was open, and that selection
    // is kept.
    if (self && isSelected)
        selectInstance(newId);
    if (!openPage.isNull()) {
        LauncherWindows::instance()->showInstanceWindow(instances->getInstanceById(newId), openPage);
        // Brings the browser's window back to the front, where the player was renaming, as the
        // reopened window would cover it.
        if (self)
            window()->activateWindow();
    }
}

void InstanceBrowser::copySelected()
{
    const QPointer self(this);
    const QPointer instance = m_selected;
    if (!instance || refuseDuringUpdate(*instance, window()))
        return;
    CopyInstanceDialog dialog(instance, window());
    // The browser is tested before `window` is called on it, as it can be deleted while the dialog
    // is open. The instance is needed after that for the task.
    if (dialog.exec() != QDialog::Accepted || !self || !checkStillExists(instance, window()))
        return;
    auto task = std::make_unique<InstanceCopyTask>(instance, dialog.getChosenOptions());
    task->setModifiedName(dialog.instName());
    task->setGroupName(dialog.instGroup());
    task->setIconKey(dialog.iconKey());
    // The task runs while its progress is shown, so the browser is tested again before it emits
    // the signal. A failed or cancelled copy emits none.
    if (runInstanceTask(std::move(task), window()) && self)
        emit instanceCreated();
}

void InstanceBrowser::deleteSelected()
{
    const QPointer self(this);
    const QPointer instance = m_selected;
    // Checked before the questions, so that the player does not confirm a deletion that would then
    // be refused.
    if (!instance || refuseToDeleteInUse(*instance, window()))
        return;
    // Kept apart from the instance, which may be gone when the next question needs the id.
    const QString id = instance->id();
    // The order matters: the second question needs the browser's window, so the browser is tested
    // between the two. Either answer can end the deletion.
    if (!confirmDeletion(*instance, window()) || !self ||
        !checkLinkedInstances(id, window(), MainWindowText::tr("Deleting")))
        return;
    // The instance may have been deleted or started while the dialogs were open.
    if (!self || !instance || refuseToDeleteInUse(*instance, window()))
        return;

    InstanceList* instances = AppServices::instance()->instances();
    // Tries the trash first, as that can be undone. If it fails, the instance is deleted for good,
    // and the action for undoing keeps its state.
    if (instances->trashInstance(id)) {
        action(UndoDelete)->setEnabled(instances->trashedSomething());
    } else if (!instances->deleteInstance(id)) {
        const QString problem = MainWindowText::tr("\"%1\" could not be deleted.").arg(instance->name());
        CustomMessageBox::showError(window(), MainWindowText::tr("Error"), problem);
        return; // the instance still exists
    }
    // The view may have moved on already: if deleting A made B the current row, `m_selected` is B
    // and stays. Otherwise the selection is cleared here, so the actions do not refer to the
    // deleted instance.
    if (m_selected == instance)
        onCurrentInstanceChanged(nullptr);
}
