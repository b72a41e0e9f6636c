// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/InstanceGuards.h"

#include "core/AppServices.h"
#include "core/FileSystem.h"
#include "core/SettingsObject.h"
#include "core/Shortcut.h"
#include "instances/BaseInstance.h"
#include "instances/InstanceList.h"
#include "ui/common/CustomMessageBox.h"

#include <QCheckBox>

namespace {

// Holds the questions and refusals around renaming, linking and updating of instances.
// askToUpdateInstanceDirName first handles the cases that need no folder rename, then puts the
// questions, and finally moves the folder and corrects the shortcuts; an empty text at any step
// means that there is no new path for the caller. The return values point in opposite directions:
// the refuse functions return true to stop the action, while checkLinkedInstances and
// confirmFolderRename return true to go on.
constexpr char renamingMode[] = "InstRenamingMode";

/// Asks whether to rename the folder. The player can have the answer remembered.
bool confirmFolderRename(const QString& oldName, const QString& newName, QWidget* parent)
{
    bool remember = false;
    auto* checkBox = new QCheckBox(QObject::tr("&Remember my choice"), parent);
    // Copies the state into a local, so that nothing here reads the check box after exec.
    QObject::connect(checkBox, &QCheckBox::toggled, checkBox, [&remember](bool checked) { remember = checked; });
    const QString text = QObject::tr("Would you also like to rename the instance folder?\n\nOld name: %1\nNew name: %2")
                             .arg(oldName, newName);
    auto* box = CustomMessageBox::plain(parent, QObject::tr("Rename instance folder"), text, QMessageBox::Question,
                                        QMessageBox::Yes | QMessageBox::No);
    box->setCheckBox(checkBox);
    const bool accepted = box->exec() == QMessageBox::Yes;
    // A "No" is remembered, too. Either value replaces "AskEverytime", so the next rename skips
    // this question.
    if (remember)
        AppServices::instance()->settings()->set(renamingMode, accepted ? "PhysicalDir" : "MetadataOnly");
    return accepted;
}

bool refuseFolderRename(const BaseInstance& instance, QWidget* parent)
{
    if (!instance.isInUse())
        return false;
    // In use but not running counts as being updated.
    const QString text =
        instance.isRunning()
            ? QObject::tr("The instance folder cannot be renamed while the instance is running.\n\nOnly the instance "
                          "name will be changed. The folder will keep its current name.")
            : QObject::tr("The instance folder cannot be renamed while the instance is being updated.\n\nOnly the "
                          "instance name will be changed. The folder will keep its current name.");
    CustomMessageBox::showMessage(parent, QObject::tr("Cannot rename instance folder"), text, QMessageBox::Warning);
    return true;
}

} // namespace

QString askToUpdateInstanceDirName(BaseInstance* instance, const QString& oldName, const QString& newName,
                                   QWidget* parent)
{
    const QString mode = AppServices::instance()->settings()->get(renamingMode).toString();
    if (oldName == newName || mode == "MetadataOnly")
        return {};

    const QString id = instance->id();
    const QString oldRoot = instance->instanceRoot();
    // The parent folder: for "/games/Old" this is "/games", and the new name "New" can lead to
    // "/games/New".
    const QString folder = QFileInfo(oldRoot).absolutePath();
    const QString newRoot = FS::PathCombine(folder, FS::DirNameFromString(newName, folder));
    // The folder already fits the new name, either as typed or without the characters that file
    // names cannot hold.
    if (newRoot == oldRoot || id == newName || id == FS::RemoveInvalidFilenameChars(newName))
        return {};
    // No free name was found, or it is the name of the temporary folder, which each start of the launcher deletes.
    if (QFileInfo::exists(newRoot) || newRoot == folder + "/.tmp") {
        CustomMessageBox::showHtml(
            parent, QObject::tr("Cannot rename instance"),
            QObject::tr("New instance root (%1) already exists. <br />Only the metadata will be renamed.")
                .arg(newRoot.toHtmlEscaped()),
            QMessageBox::Warning);
        return {};
    }

    // Turns null if the instance is deleted while a dialog runs the event loop, so it must exist
    // before the first dialog.
    const QPointer<BaseInstance> alive(instance);
    if (refuseFolderRename(*instance, parent))
        return {};
    // Other modes that get this far rename without asking.
    if (mode == "AskEverytime" && !confirmFolderRename(oldName, newName, parent))
        return {};
    if (!checkLinkedInstances(id, parent, QObject::tr("Renaming")))
        return {};
    // The instance may have been deleted or started while the dialogs were open.
    if (!alive || refuseFolderRename(*alive, parent))
        return {};

    instance->saveNow(); // a new instance object will read the files in the renamed folder
    if (!instance->syncInstanceDirName(newRoot)) {
        // Both paths are escaped because the message is HTML, where a folder name with "&" or "<"
        // would be misread.
        CustomMessageBox::showHtml(
            parent, QObject::tr("Cannot rename instance"),
            QObject::tr("An error occurred when performing the following renaming operation: <br/> - Old "
                        "instance root: %1<br/> - New instance root: %2<br/>Only the metadata is renamed.")
                .arg(oldRoot.toHtmlEscaped(), newRoot.toHtmlEscaped()),
            QMessageBox::Warning);
        return {};
    }
    // The shortcuts follow only after the move has succeeded, as paths under the old folder are
    // valid until then.
    for (const ShortcutData& shortcut : instance->shortcuts())
        FS::updateShortcutIconPath(shortcut.filePath, oldRoot, newRoot);
    return newRoot;
}

bool checkLinkedInstances(const QString& id, QWidget* parent, const QString& verb)
{
    const QStringList linked = AppServices::instance()->instances()->getLinkedInstancesById(id);
    if (linked.isEmpty())
        return true;
    // One arg call fills in both texts, so an instance name that contains "%2" stays unchanged.
    const QString text =
        QObject::tr("The following instance(s) might reference files in this instance:\n\n%1\n\n%2 it could break the "
                    "other instance(s), \n\nDo you wish to proceed?",
                    nullptr, int(linked.size()))
            .arg(linked.join('\n'), verb);
    return CustomMessageBox::confirm(parent, QObject::tr("There are linked instances"), text, QMessageBox::Warning);
}

bool refuseDuringUpdate(const BaseInstance& instance, QWidget* parent)
{
    if (instance.isBeingUpdated())
        CustomMessageBox::showMessage(parent, QObject::tr("Instance is being updated"), instance.beingUpdatedText());
    // The state is read again here, so an update that has ended in the meantime gives false.
    return instance.isBeingUpdated();
}
