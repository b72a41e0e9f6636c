// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/MainWindow.h"

#include "appearance/IconList.h"
#include "core/AppServices.h"
#include "core/SettingsObject.h"
#include "instances/InstanceList.h"
#include "launch/LaunchRequest.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/IconPickerDialog.h"
#include "ui/common/InstanceProxyModel.h"
#include "ui/common/InstanceRename.h"
#include "ui/common/LabeledToolButton.h"
#include "ui/main/ExportInstanceDialog.h"
#include "ui/main/InstanceView.h"
#include "ui/main/KonamiCode.h"
#include "ui_MainWindow.h"

#include <QActionGroup>
#include <QInputDialog>
#include <QItemSelection>
#include <QKeyEvent>
#include <QLabel>
#include <QMenu>

// Keeps m_currentInstance in step with the current row of the view and runs the actions on it.
// instanceChanged takes over a row, listens to its instance and refreshes the buttons, labels,
// icon and launch menu, while forgetInstance resets them when there is none.
// refreshCurrentInstance repeats instanceChanged for the same row, so that method must cope with
// the instance it already shows. Slots that go on using the instance after a dialog hold it in a
// QPointer, as it may be deleted while the dialog is open.
void MainWindow::instanceChanged(const QModelIndex& current)
{
    const QString id = current.data(InstanceList::InstanceIdRole).toString();
    const QPointer instance(AppServices::instance()->instances()->getInstanceById(id));
    if (!instance) {
        forgetInstance();
        return;
    }

    // Needed for a refresh of the same instance, too: without it, each call would add another pair
    // of connections, and one signal would then refresh the window several times.
    if (m_currentInstance)
        m_currentInstance->disconnect(this);
    m_currentInstance = instance;
    // When an instance goes, its neighbour is only the current one.
    m_instanceView->selectionModel()->select(current, QItemSelectionModel::ClearAndSelect);
    connect(instance, &BaseInstance::runningStatusChanged, this, &MainWindow::refreshCurrentInstance);
    connect(instance, &BaseInstance::profilerChanged, this, &MainWindow::refreshCurrentInstance);
    // Fetched before the widgets are touched, but after m_currentInstance is set. If the selection
    // changes in here, the nested call has already filled the widgets for the newer instance, and
    // this one must not overwrite them.
    const QString description = instance->getStatusbarDescription();
    if (!instance || m_currentInstance != instance) // it may handle events
        return;

    // Has to precede the single settings below, since it also enables the export action, which
    // canExport may turn off again.
    enableInstanceActions(true);
    m_ui->actionLaunchInstance->setEnabled(instance->canLaunch());
    m_ui->actionKillInstance->setEnabled(instance->isRunning());
    m_ui->actionExportInstance->setEnabled(instance->canExport());
    m_renameButton->setText(instance->name());
    m_statusLabel->setText(description);
    updateStatusCenter();
    updateInstanceToolIcon(instance->iconKey());
    updateLaunchButton();
    storeSelectionSoon();
}

// Resets the window to the state without an instance. The pointer is cleared before
// updateLaunchButton and storeSelectionSoon, as both read it: the launch menu stays empty, and an
// empty ID is stored.
void MainWindow::forgetInstance()
{
    if (m_currentInstance)
        m_currentInstance->disconnect(this);
    m_currentInstance = nullptr;
    m_statusLabel->setText(tr("No instance selected"));
    statusBar()->clearMessage();
    enableInstanceActions(false);
    updateLaunchButton();
    m_renameButton->setText(tr("Rename Instance"));
    updateInstanceToolIcon("grass");
    storeSelectionSoon();
}

void MainWindow::storeSelection()
{
    AppServices::instance()->settings()->set("SelectedInstance", m_currentInstance ? m_currentInstance->id() : "");
}

/// Not those on the way to another one: each save waits for the disk.
void MainWindow::storeSelectionSoon()
{
    // The lambda keeps the instance that was current when the timer started. Moving from A over B
    // to C within 500 ms starts three timers, but those of A and B find C current and store
    // nothing.
    QTimer::singleShot(500, this, [this, instance = m_currentInstance] {
        if (instance == m_currentInstance)
            storeSelection();
    });
}

void MainWindow::instanceDataChanged(const QModelIndex& topLeft, const QModelIndex& bottomRight)
{
    // Changes of other rows are ignored. If rows 3 to 5 changed, a current row 4 leads to a
    // refresh, and a current row 6 does not.
    if (QItemSelectionRange(topLeft, bottomRight).contains(m_instanceView->currentIndex()))
        refreshCurrentInstance();
}

void MainWindow::refreshCurrentInstance()
{
    instanceChanged(m_instanceView->currentIndex());
}

// Tries to select the same instance again. The ID has to be read before forgetInstance clears the
// pointer, and the stored setting steps in when no instance is current. If the ID leads to no row,
// the window stays without a selection.
void MainWindow::selectionBad()
{
    const QString id = m_currentInstance ? m_currentInstance->id()
                                         : AppServices::instance()->settings()->get("SelectedInstance").toString();
    forgetInstance();
    instanceSelectRequest(id);
}

void MainWindow::enableInstanceActions(bool enable)
{
    m_ui->instanceToolBar->setEnabled(enable);
    for (QAction* action : {m_ui->actionEditInstance, m_ui->actionChangeInstGroup, m_ui->actionViewSelectedInstFolder,
                            m_ui->actionExportInstance, m_ui->actionDeleteInstance, m_ui->actionCopyInstance})
        action->setEnabled(enable);
}

void MainWindow::instanceSelectRequest(const QString& id)
{
    // The view works on the sorted proxy, so the index of the list has to be mapped first. An
    // invalid result leaves the present selection as it is.
    const QModelIndex index =
        m_sortProxy->mapFromSource(AppServices::instance()->instances()->getInstanceIndexById(id));
    if (!index.isValid())
        return;
    // Qt signals a new current index only if it differs from the old one. After forgetInstance the
    // view may still be on this row, and then nobody calls instanceChanged.
    m_instanceView->selectionModel()->setCurrentIndex(index, QItemSelectionModel::ClearAndSelect);
    if (!m_currentInstance) // the view had it selected all the time
        instanceChanged(index);
}

void MainWindow::iconUpdated(const QString& key)
{
    // m_currentIconKey holds the key that was drawn last, so changes of other icons cost nothing
    // here. Without an instance it is "grass", and changes of that icon are followed as well.
    if (key == m_currentIconKey)
        updateInstanceToolIcon(key);
}

void MainWindow::updateInstanceToolIcon(const QString& key)
{
    m_currentIconKey = key;
    const QIcon icon = AppServices::instance()->icons()->getIcon(key);
    m_ui->actionChangeInstIcon->setIcon(icon);
    m_changeIconButton->setIcon(icon);
}

void MainWindow::updateLaunchButton()
{
    QMenu* menu = m_ui->actionLaunchInstance->menu();
    // The menu is created once and then reused; later calls only exchange its entries.
    if (!menu) {
        menu = new QMenu(this);
        m_ui->actionLaunchInstance->setMenu(menu);
    }
    // Later, as the click on one of them may have led here.
    for (QAction* old : menu->actions()) {
        menu->removeAction(old);
        old->deleteLater();
        // Several entries can share a group. Repeated deleteLater calls on one object still delete
        // it once. As the groups go with their entries, populateLaunchMenu has to bring new ones
        // each time.
        if (old->actionGroup())
            old->actionGroup()->deleteLater();
    }
    if (m_currentInstance)
        m_currentInstance->populateLaunchMenu(menu);
}

void MainWindow::instanceActivated(const QModelIndex& index)
{
    // Looks up the instance of the activated row instead of taking m_currentInstance, so it does
    // not depend on instanceChanged having run for that row.
    const QString id = index.data(InstanceList::InstanceIdRole).toString();
    if (BaseInstance* instance = AppServices::instance()->instances()->getInstanceById(id))
        activateInstance(instance);
}

void MainWindow::activateInstance(BaseInstance* instance)
{
    AppServices::instance()->launch({instance});
}

void MainWindow::on_actionLaunchInstance_triggered()
{
    if (m_currentInstance && !m_currentInstance->isRunning())
        activateInstance(m_currentInstance);
}

void MainWindow::on_actionKillInstance_triggered()
{
    if (m_currentInstance && m_currentInstance->isRunning())
        AppServices::instance()->kill(m_currentInstance);
}

void MainWindow::on_actionRenameInstance_triggered()
{
    if (m_currentInstance)
        m_instanceView->edit(m_instanceView->currentIndex());
}

void MainWindow::on_actionChangeInstIcon_triggered()
{
    const QPointer instance = m_currentInstance;
    if (!instance)
        return;
    IconPickerDialog dialog(this);
    if (dialog.execWithSelection(instance->iconKey()) == QDialog::Accepted && instance)
        instance->setIconKey(dialog.selectedIconKey);
}

void MainWindow::on_actionChangeInstGroup_triggered()
{
    const QPointer instance = m_currentInstance;
    if (!instance)
        return;
    InstanceList* instances = AppServices::instance()->instances();
    // The empty entry in front lets the player choose no group. It also shifts the others: with
    // the groups "A" and "B", an instance in "B" gets index 2, and an empty group name gets index
    // 0.
    const QStringList groups = QStringList("") + instances->getGroups();
    const int current = int(groups.indexOf(instances->getInstanceGroup(instance->id())));
    bool accepted = false;
    const QString group =
        QInputDialog::getItem(this, tr("Group name"), tr("Enter a new group name."), groups, current, true, &accepted);
    // simplified trims the name and joins inner whitespace, so "  My   packs " goes into "My
    // packs" instead of a second group that looks the same.
    if (accepted && instance)
        instances->setInstanceGroup(instance->id(), group.simplified());
}

void MainWindow::on_actionEditInstance_triggered()
{
    if (!m_currentInstance)
        return;
    if (m_currentInstance->canEdit())
        AppServices::instance()->showInstanceWindow(m_currentInstance, {});
    else
        CustomMessageBox::plain(this, tr("Instance not editable"),
                                tr("This instance is not editable. It may be broken, invalid, or too old. Check logs "
                                   "for details."),
                                QMessageBox::Critical)
            ->show();
}

void MainWindow::on_actionDeleteInstance_triggered()
{
    const QPointer window(this);
    const QPointer instance = m_currentInstance;
    if (!instance || refuseToDeleteRunning(*instance))
        return;

    // Copied now, because the ID is still needed after dialogs during which the instance may
    // vanish.
    const QString id = instance->id();
    const int shortcuts = int(instance->shortcuts().size());
    const QString andShortcuts = shortcuts > 0 ? tr(" and its %n registered shortcut(s)", nullptr, shortcuts) : "";
    // Both values go into a single arg call. With two calls, a "%2" in the name of an instance
    // would be taken for the placeholder of the shortcuts.
    const QString question = tr("You are about to delete \"%1\"%2.\nThis may be permanent and will completely delete "
                                "the instance.\n\nAre you sure?")
                                 .arg(instance->name(), andShortcuts);
    // "No" is the default button, so a hasty Enter deletes nothing. The window is tested between
    // the two questions, because the second one needs it as its parent.
    if (CustomMessageBox::plain(this, tr("Confirm Deletion"), question, QMessageBox::Warning,
                                QMessageBox::Yes | QMessageBox::No, QMessageBox::No)
                ->exec() != QMessageBox::Yes ||
        !window || !checkLinkedInstances(id, this, tr("Deleting")))
        return;
    // While the player thought about it, the instance may have been deleted, or started from outside.
    if (!window || !instance || refuseToDeleteRunning(*instance))
        return;

    InstanceList* instances = AppServices::instance()->instances();
    // The trash is tried first, as it can be undone. Only if that fails are the files deleted for
    // good, and the undo action is then left as it was.
    if (instances->trashInstance(id)) {
        m_ui->actionUndoTrashInstance->setEnabled(instances->trashedSomething());
    } else if (!instances->deleteInstance(id)) {
        const QString problem = tr("Not all files of \"%1\" could be deleted.").arg(instance->name());
        CustomMessageBox::plain(this, tr("Error"), problem, QMessageBox::Critical)->show();
        return; // it is still there
    }
    // Removing the instance may already have moved the selection to a neighbour, whose display
    // must not be reset.
    if (m_currentInstance == instance)
        forgetInstance();
}

// Returns true if the deletion has to stop, after telling the player why. The caller asks twice,
// before its questions and after them, since the answer can change in between.
bool MainWindow::refuseToDeleteRunning(const BaseInstance& instance)
{
    if (!instance.isRunning())
        return false;
    CustomMessageBox::plain(this, tr("Cannot Delete Running Instance"),
                            tr("The selected instance is currently running and cannot be deleted. Please stop the "
                               "instance before attempting to delete it."),
                            QMessageBox::Warning)
        ->exec();
    return true;
}

void MainWindow::undoTrashInstance()
{
    InstanceList* instances = AppServices::instance()->instances();
    const bool restoredAll = instances->undoTrashInstance();
    // Read after the undo, so the action stays enabled as long as something is left to restore,
    // even if this attempt was not complete.
    m_ui->actionUndoTrashInstance->setEnabled(instances->trashedSomething());
    if (!restoredAll)
        CustomMessageBox::plain(this, tr("Failed to undo trashing instance"),
                                tr("Some instances and shortcuts could not be restored.\nPlease check your trashbin to "
                                   "manually restore them."),
                                QMessageBox::Warning)
            ->exec();
}

void MainWindow::on_actionExportInstanceZip_triggered()
{
    if (m_currentInstance)
        ExportInstanceDialog(m_currentInstance, this).exec();
}

bool MainWindow::eventFilter(QObject* watched, QEvent* event)
{
    if (watched != m_instanceView || event->type() != QEvent::KeyPress)
        return QMainWindow::eventFilter(watched, event);
    // Comes before the switch, so that F5, F2 and Delete are passed on here as well. The cast
    // below relies on the type check above.
    m_konamiDetector->input(event);
    switch (static_cast<QKeyEvent*>(event)->key()) {
    case Qt::Key_F5:
        AppServices::instance()->instances()->loadList();
        // Returning true keeps the key from the view, which could otherwise react to it a second
        // time. Keys not handled here go on to the base class.
        return true;
    case Qt::Key_F2:
        on_actionRenameInstance_triggered();
        return true;
    case Qt::Key_Delete:
        on_actionDeleteInstance_triggered();
        return true;
    default:
        return QMainWindow::eventFilter(watched, event);
    }
}
