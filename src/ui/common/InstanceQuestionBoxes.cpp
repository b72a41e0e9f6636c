// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/InstanceQuestionBoxes.h"

#include "core/AppServices.h"
#include "core/SettingsObject.h"
#include "ui/common/CustomMessageBox.h"

#include <QPushButton>

// Asks the player about risky or ambiguous steps and turns the answer into a value; acting on it
// is left to the callers. Questions with two answers go through CustomMessageBox::confirm, and a
// result of false stands for the cautious choice. The question about a similar modpack has three
// answers, so it builds its own box and collects the answer from its buttons.
NameAnswer InstanceQuestionBoxes::askForChangingInstanceName(QWidget* parent, const QString& oldName,
                                                             const QString& newName)
{
    const QString text = tr("The instance's name seems to include the old version. Would you like to update it?\n\n"
                            "Old name: %1\n"
                            "New name: %2")
                             .arg(oldName, newName);
    return CustomMessageBox::confirm(parent, tr("Change instance name"), text, QMessageBox::Question, QMessageBox::Yes)
               ? NameAnswer::ChangeName
               : NameAnswer::KeepName;
}

UpdateAnswer InstanceQuestionBoxes::askIfShouldUpdate(QWidget* parent, const QString& versionText)
{
    // With the prompt switched off, the answer is the one that leaves existing instances alone.
    if (AppServices::instance()->settings()->get("SkipModpackUpdatePrompt").toBool())
        return UpdateAnswer::CreateNew;

    // The version text follows "modpack" without a space, so it must bring its own: " 1.2" gives
    // "modpack 1.2".
    const QString text =
        tr("One or more of your instances are from this same modpack%1. Do you want to create a separate instance, or "
           "update the existing one?\n\n"
           "NOTE: Make sure you made a backup of your important instance data before updating, as worlds can be "
           "corrupted and some configuration may be lost (due to pack overrides).")
            .arg(versionText);
    QMessageBox* const box = CustomMessageBox::plain(parent, tr("Similar modpack was found!"), text,
                                                     QMessageBox::Information, QMessageBox::Cancel);
    // exec does not return a standard button for these two, so their click handlers record the
    // answer.
    const QAbstractButton* const update = box->addButton(tr("Update existing instance"), QMessageBox::AcceptRole);
    const QAbstractButton* const create = box->addButton(tr("Create new instance"), QMessageBox::ResetRole);
    // Stays as it is when the player presses Cancel or closes the box.
    UpdateAnswer answer = UpdateAnswer::Cancelled;
    // The captured reference is valid because the box is answered inside exec, while the local
    // still lives.
    QObject::connect(update, &QAbstractButton::clicked, box, [&answer] { answer = UpdateAnswer::UpdateExisting; });
    QObject::connect(create, &QAbstractButton::clicked, box, [&answer] { answer = UpdateAnswer::CreateNew; });
    box->exec();
    return answer;
}

SavesAnswer InstanceQuestionBoxes::askIfShouldDeleteSaves(QWidget* parent)
{
    const QString text = tr("An earlier version of this mod pack installed save files.\n"
                            "Would you like to remove those existing saves as part of this update?");
    // Enter alone deletes no worlds.
    return CustomMessageBox::confirm(parent, tr("Delete Existing Save Files"), text) ? SavesAnswer::DeleteSaves
                                                                                     : SavesAnswer::KeepSaves;
}

// Returns true to download now and false to leave it to the first launch. There is no parent, so
// the box belongs to no window.
bool InstanceQuestionBoxes::askIfShouldFetchForeignFiles()
{
    const QString text = tr("This instance has version files of its own, which name files to download. Your other "
                            "instances may use these, too, so only go on if you trust whoever made this one.\n\n"
                            "Download them now? Otherwise this waits for the first launch.");
    return CustomMessageBox::confirm(nullptr, tr("Files from unknown places"), text, QMessageBox::Warning);
}

// The flag changes only the wording; in both cases the result true means to launch in spite of the
// warning.
bool InstanceQuestionBoxes::askIfShouldLaunchWithLittleMemory(bool critical)
{
    const QString text = critical ? tr("Your system is under critical memory pressure.\n"
                                       "This may lead to severe slowdowns, crashes or system instability.\n"
                                       "It is recommended to close other applications or restart your system.\n\n"
                                       "Launch anyway?")
                                  : tr("The system is under increased memory pressure.\n"
                                       "This may lead to lag or slowdowns.\n"
                                       "If possible, close other applications before continuing.\n\n"
                                       "Launch anyway?");
    return CustomMessageBox::confirm(nullptr, tr("High memory pressure"), text, QMessageBox::Warning);
}
