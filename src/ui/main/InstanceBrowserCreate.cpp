// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/InstanceBrowser.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/SettingsObject.h"
#include "instances/InstanceList.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/Dialog.h"
#include "ui/common/InputDialogs.h"
#include "ui/common/RunWithProgress.h"
#include "ui/main/InstanceView.h"
#include "ui/main/MainWindowText.h"
#include "ui/newinstance/NewInstanceDialog.h"

#include <QMenu>

namespace {

// The window serves just as parent of the question and isn't touched after the dialog closes, so a
// raw pointer is enough here, unlike in renameGroup().
void deleteGroup(const QString& name, QWidget* window)
{
    const QString question = MainWindowText::tr("Are you sure you want to delete the group '%1'?").arg(name);
    if (CustomMessageBox::confirm(window, MainWindowText::tr("Delete group"), question))
        AppServices::instance()->instances()->deleteGroup(name);
}

// Asks for the new name, then checks it, and shows one message when there is a problem. The window
// comes as a QPointer because the input dialog runs an event loop in which the window can be
// destroyed, and it is needed again for the warning.
void renameGroup(const QString& name, const QPointer<QWidget>& window)
{
    const auto typed = InputDialogs::getText(window, MainWindowText::tr("Rename group"),
                                             MainWindowText::tr("Enter a new group name."), name);
    // Trims the ends and reduces inner runs of whitespace to one space, so "  My   Packs " becomes
    // "My Packs". When the player cancels, the old name stands in, and the check of typed below
    // ends the method.
    const QString newName = typed.value_or(name).simplified();
    if (!typed || !window || newName == name)
        return;

    InstanceList* instances = AppServices::instance()->instances();
    // A change of case alone has to pass: for "packs" to "Packs", the search below ignores case
    // and would find the group itself.
    const bool isSameGroup = newName.compare(name, Qt::CaseInsensitive) == 0;
    QString problem;
    if (newName.isEmpty())
        problem = MainWindowText::tr("Cannot set empty name.");
    else if (!isSameGroup && instances->getGroups().contains(newName, Qt::CaseInsensitive))
        problem = MainWindowText::tr("Group already exists. :/");

    if (problem.isEmpty())
        instances->renameGroup(name, newName);
    else
        CustomMessageBox::showMessage(window, MainWindowText::tr("Cannot rename group"), problem, QMessageBox::Warning);
}

/// Adds the name of the instance or group that the menu is for.
void addMenuHeader(QMenu& menu, QString name)
{
    // A menu takes a single '&' as the mark of a shortcut key, so "Tom & Co" has to be passed as
    // "Tom && Co" to show as written. The entry is disabled because it is a title.
    menu.addAction(name.replace('&', "&&"))->setEnabled(false);
    menu.addSeparator();
}

} // namespace

// Lets the player set up an instance and runs the task that the dialog hands over. The source may
// be empty, as from the context menu, or the path of a pack, as from importFile(). An empty group
// preselects the one used last.
void InstanceBrowser::addInstance(const QString& source, const QString& group, const QMap<QString, QString>& extraInfo)
{
    const QPointer self(this);
    SettingsObject* settings = AppServices::instance()->settings();
    NewInstanceDialog dialog(group.isEmpty() ? settings->get("LastUsedGroupForNewInstance").toString() : group, source,
                             extraInfo, window());
    // The browser can be destroyed while the dialog runs its event loop, hence the check of self
    // here and again after the task.
    if (dialog.exec() != QDialog::Accepted || !self)
        return;
    settings->set("LastUsedGroupForNewInstance", dialog.instGroup());
    auto task = dialog.extractTask();
    // The dialog may hand over no task. The signal is sent just for a task that succeeded, and not
    // on behalf of a browser that is gone.
    if (task && runInstanceTask(std::move(task), window()) && self)
        emit instanceCreated();
}

void InstanceBrowser::showContextMenu(const QPoint& position)
{
    // A name that is still being edited has to be settled first. If that fails, no menu opens.
    if (!finishNameEditing())
        return;
    QMenu menu(window());
    // The menu is on the stack but has the window as its parent. A parent deletes its children,
    // which must not happen to this object while exec() still runs.
    outliveParent(&menu);
    menu.setToolTipsVisible(true);
    // The index merely tells that the click hit an item. The header and the actions are for the
    // selected instance.
    if (m_selected && m_view->indexAt(position).isValid()) {
        addMenuHeader(menu, m_selected->name());
        menu.addActions({action(Rename), action(ChangeIcon)});
        menu.addSeparator();
        menu.addActions(m_instanceActions);
        // The menu is the context of the connection, so the lambda and its reference to the menu
        // are not used after the menu is gone.
        connect(this, &InstanceBrowser::selectionChanged, &menu, [this, &menu, instance = m_selected] {
            if (!instance || instance != m_selected) // the actions are for another instance now
                menu.close();
        });
    } else {
        // Empty away from a group. Then the header shows the launcher's name, the group actions
        // are left out, and addInstance() falls back to the group used last.
        const QString group = m_view->groupNameAt(position);
        addMenuHeader(menu, group.isEmpty() ? BuildConfig.displayName : group);
        QAction* create =
            menu.addAction(MainWindowText::tr("&Create instance"), this, [this, group] { addInstance({}, group); });
        create->setToolTip(action(Add)->toolTip());
        if (!group.isEmpty()) {
            menu.addAction(MainWindowText::tr("&Delete group"), this, [=, this] { deleteGroup(group, window()); });
            menu.addAction(MainWindowText::tr("&Rename group"), this, [=, this] { renameGroup(group, window()); });
        }
    }
    menu.exec(m_view->viewport()->mapToGlobal(position));
}
