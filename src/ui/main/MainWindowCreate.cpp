// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/MainWindow.h"

#include "appearance/IconList.h"
#include "appearance/ThemeManager.h"
#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/DesktopServices.h"
#include "core/SettingsObject.h"
#include "instances/InstanceCopyTask.h"
#include "instances/InstanceList.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/GuiUtil.h"
#include "ui/common/ProgressDialog.h"
#include "ui/main/CopyInstanceDialog.h"
#include "ui/main/InstanceView.h"
#include "ui/newinstance/NewInstanceDialog.h"
#include "ui_MainWindow.h"

#include <QInputDialog>
#include <QMenu>

namespace {

/// A name stands above what can be done with it.
void addMenuHeader(QMenu& menu, QString name)
{
    // QMenu reads a single & as the mark of a shortcut letter, so it is doubled: "Tom & Co" is
    // passed as "Tom && Co" and shown as typed. The entry is disabled, so it can't be chosen.
    menu.addAction(name.replace('&', "&&"))->setEnabled(false);
    menu.addSeparator();
}

void openSettingsFolder(const char* setting, bool create)
{
    DesktopServices::openPath(AppServices::instance()->settings()->get(setting).toString(), create);
}

} // namespace

void MainWindow::on_actionAddInstance_triggered()
{
    addInstance();
}

// An empty group stands for the one used last. If "Modded" is passed in, the dialog starts with
// it; on acceptance the dialog's group is stored, so the next call with an empty group starts
// there.
void MainWindow::addInstance(const QString& source, const QString& group)
{
    const QPointer window(this);
    SettingsObject* settings = AppServices::instance()->settings();
    NewInstanceDialog dialog(group.isEmpty() ? settings->get("LastUsedGroupForNewInstance").toString() : group, source,
                             {}, this);
    // The window is deleted when it is closed, which can happen in the event loop of exec(). The
    // guarded pointer is null then, and the method ends before it uses a member.
    if (dialog.exec() != QDialog::Accepted || !window)
        return;
    settings->set("LastUsedGroupForNewInstance", dialog.instGroup());
    if (auto task = dialog.extractTask())
        runInstanceTask(std::move(task));
}

void MainWindow::on_actionCopyInstance_triggered()
{
    const QPointer window(this);
    // Keeps to the instance selected at the start, even if the selection changes during the
    // dialog. It turns null if that instance is deleted.
    const QPointer instance = m_currentInstance;
    if (!instance)
        return;
    CopyInstanceDialog dialog(instance, this);
    if (dialog.exec() != QDialog::Accepted || !window || !instance)
        return;
    auto task = std::make_unique<InstanceCopyTask>(instance, dialog.getChosenOptions());
    task->setModifiedName(dialog.instName());
    task->setGroupName(dialog.instGroup());
    task->setIconKey(dialog.iconKey());
    runInstanceTask(std::move(task));
}

void MainWindow::runInstanceTask(std::unique_ptr<InstanceTask> task)
{
    InstanceList* const instances = AppServices::instance()->instances();
    // This local keeps the wrapped task alive: runModalTask() takes a plain pointer and returns
    // only after the progress dialog has ended.
    const shared_qobject_ptr<Task> staging(instances->wrapInstanceTask(std::move(task)).release());
    runModalTask(staging.get());
}

// Shares the outcomes with runWithProgress(): warnings after a success and an abortion are
// reported here, a failure there. The connections are made before the task runs and have the task
// as their context, so they end with it rather than with the window.
void MainWindow::runModalTask(Task* task)
{
    const QPointer<QWidget> window(this); // it may close meanwhile
    connect(task, &Task::succeeded, task, [window, task] {
        if (const QStringList warnings = task->warnings(); !warnings.isEmpty())
            CustomMessageBox::plain(window, tr("Warnings"), warnings.join('\n'), QMessageBox::Warning)->show();
    });
    connect(task, &Task::aborted, task, [window] {
        CustomMessageBox::plain(window, tr("Task aborted"), tr("The task has been aborted by the user."),
                                QMessageBox::Information)
            ->show();
    });
    runWithProgress(task);
}

// Blocks until the dialog ends, and returns true only if it was accepted. A direct call, not
// through runModalTask(), reports failures but neither warnings nor an abortion.
bool MainWindow::runWithProgress(Task* task)
{
    const QPointer<QWidget> window(this);
    connect(task, &Task::failed, task, [window](const QString& reason) {
        CustomMessageBox::plain(window, tr("Error"), reason, QMessageBox::Critical)->show();
    });
    ProgressDialog dialog(this);
    dialog.setSkipButton(true, tr("Abort"));
    return dialog.execWithTask(task) == QDialog::Accepted;
}

void MainWindow::deleteGroup(const QString& name)
{
    if (CustomMessageBox::plain(this, tr("Delete group"),
                                tr("Are you sure you want to delete the group '%1'?").arg(name), QMessageBox::Question,
                                QMessageBox::Yes | QMessageBox::No)
            ->exec() == QMessageBox::Yes)
        AppServices::instance()->instances()->deleteGroup(name);
}

void MainWindow::renameGroup(const QString& name)
{
    const QPointer window(this);
    bool accepted = false;
    // simplified() trims the ends and joins inner spaces, so " My packs " becomes "My packs", and
    // spaces alone become an empty name, refused below. Only the accepted flag tells an empty
    // entry from a cancelled dialog.
    const QString newName = QInputDialog::getText(this, tr("Rename group"), tr("Enter a new group name."),
                                                  QLineEdit::Normal, name, &accepted)
                                .simplified();
    if (!accepted || !window || newName == name)
        return;

    InstanceList* instances = AppServices::instance()->instances();
    // Changing "mods" to "Mods" must pass, though the list already holds that name when case is
    // ignored. Changing it to "Packs" while "packs" exists is refused.
    const bool isSameGroup = newName.compare(name, Qt::CaseInsensitive) == 0;
    QString problem;
    if (newName.isEmpty())
        problem = tr("Cannot set empty name.");
    else if (!isSameGroup && instances->getGroups().contains(newName, Qt::CaseInsensitive))
        problem = tr("Group already exists. :/");

    if (problem.isEmpty())
        instances->renameGroup(name, newName);
    else
        CustomMessageBox::plain(this, tr("Cannot rename group"), problem, QMessageBox::Warning)->exec();
}

void MainWindow::showInstanceContextMenu(const QPoint& position)
{
    QMenu menu(this);
    GuiUtil::outliveParent(&menu);
    menu.setToolTipsVisible(true);
    // A selected instance is not enough: a click on empty space brings up the group menu even
    // while one is selected.
    if (m_currentInstance && m_instanceView->indexAt(position).isValid()) {
        addMenuHeader(menu, m_currentInstance->name());
        menu.addActions({m_ui->actionRenameInstance, m_ui->actionChangeInstIcon});
        // Without the new instance at its start, and what is about the launcher at its end.
        const QList<QAction*> fileActions = m_ui->fileMenu->actions();
        // With 12 actions, separators included, this takes 9, from index 1 to 9, and leaves out
        // the first and the last two. The numbers depend on the layout of the file menu, which
        // needs at least three actions.
        menu.addActions(fileActions.sliced(1, fileActions.size() - 3));
    } else {
        // If this is empty, addInstance() falls back to the group used last, and there is nothing
        // to rename or delete.
        const QString group = m_instanceView->groupNameAt(position);
        addMenuHeader(menu, group.isEmpty() ? BuildConfig.displayName : group);
        QAction* create = menu.addAction(tr("&Create instance"), this, [this, group] { addInstance({}, group); });
        create->setToolTip(m_ui->actionAddInstance->toolTip());
        if (!group.isEmpty()) {
            menu.addAction(tr("&Delete group"), this, [this, group] { deleteGroup(group); });
            menu.addAction(tr("&Rename group"), this, [this, group] { renameGroup(group); });
        }
    }
    // Blocks while the menu is open. The window may be gone afterwards, so nothing that uses it
    // may follow.
    menu.exec(m_instanceView->viewport()->mapToGlobal(position));
}

void MainWindow::on_actionViewSelectedInstFolder_triggered()
{
    if (m_currentInstance)
        DesktopServices::openPath(m_currentInstance->instanceRoot());
}

void MainWindow::on_actionViewLauncherRootFolder_triggered()
{
    DesktopServices::openPath(".");
}

void MainWindow::on_actionViewInstanceFolder_triggered()
{
    openSettingsFolder("InstanceDir", false);
}

void MainWindow::on_actionViewCentralModsFolder_triggered()
{
    openSettingsFolder("CentralModsDir", true);
}

void MainWindow::on_actionViewSkinsFolder_triggered()
{
    openSettingsFolder("SkinsDir", true);
}

void MainWindow::on_actionViewIconThemeFolder_triggered()
{
    DesktopServices::openPath(AppServices::instance()->themeManager()->getIconThemesFolder().path(), true);
}

void MainWindow::on_actionViewCatPackFolder_triggered()
{
    DesktopServices::openPath(AppServices::instance()->themeManager()->getCatPacksFolder().path(), true);
}

void MainWindow::on_actionViewIconsFolder_triggered()
{
    DesktopServices::openPath(AppServices::instance()->icons()->getDirectory(), true);
}

void MainWindow::on_actionViewLogsFolder_triggered()
{
    // A relative path, resolved against the working directory like the "." of the root folder.
    DesktopServices::openPath("logs", true);
}

void MainWindow::on_actionViewJavaFolder_triggered()
{
    DesktopServices::openPath(AppServices::instance()->javaPath(), true);
}
