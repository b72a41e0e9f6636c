// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/InstanceQuestionBoxes.h"

#include "ui/common/CustomMessageBox.h"

#include <QPointer>
#include <QPushButton>

namespace {

/// A box goes with its parent, which may close while the box is open.
using QuestionBox = QPointer<QMessageBox>;

QuestionBox makeQuestionBox(QWidget* parent, const QString& title, const QString& text, QMessageBox::Icon icon,
                            QMessageBox::StandardButtons buttons,
                            QMessageBox::StandardButton defaultButton = QMessageBox::NoButton)
{
    QMessageBox* const box = CustomMessageBox::selectable(parent, title, text, icon, buttons, defaultButton);
    box->setTextFormat(Qt::PlainText); // names and versions come from packs
    return box;
}

bool isAnsweredYes(QWidget* parent, const QString& title, const QString& text,
                   QMessageBox::StandardButton defaultButton)
{
    const QuestionBox box =
        makeQuestionBox(parent, title, text, QMessageBox::Question, QMessageBox::Yes | QMessageBox::No, defaultButton);
    const bool yes = box->exec() == QMessageBox::Yes;
    delete box;
    return yes;
}

} // namespace

NameAnswer InstanceQuestionBoxes::askForChangingInstanceName(QWidget* parent, const QString& oldName,
                                                             const QString& newName)
{
    const QString text = tr("The instance's name seems to include the old version. Would you like to update it?\n\n"
                            "Old name: %1\n"
                            "New name: %2")
                             .arg(oldName, newName);
    return isAnsweredYes(parent, tr("Change instance name"), text, QMessageBox::Yes) ? NameAnswer::ChangeName
                                                                                     : NameAnswer::KeepName;
}

UpdateAnswer InstanceQuestionBoxes::askIfShouldUpdate(QWidget* parent, const QString& versionText)
{
    const QString text =
        tr("One or more of your instances are from this same modpack%1. Do you want to create a separate instance, or "
           "update the existing one?\n\n"
           "NOTE: Make sure you made a backup of your important instance data before updating, as worlds can be "
           "corrupted and some configuration may be lost (due to pack overrides).")
            .arg(versionText);
    const QuestionBox box =
        makeQuestionBox(parent, tr("Similar modpack was found!"), text, QMessageBox::Information, QMessageBox::Cancel);
    const QAbstractButton* const update = box->addButton(tr("Update existing instance"), QMessageBox::AcceptRole);
    const QAbstractButton* const create = box->addButton(tr("Create new instance"), QMessageBox::ResetRole);

    box->exec();
    const QAbstractButton* const clicked = box ? box->clickedButton() : nullptr;
    UpdateAnswer answer = UpdateAnswer::Cancelled;
    if (clicked && clicked == update)
        answer = UpdateAnswer::UpdateExisting;
    else if (clicked && clicked == create)
        answer = UpdateAnswer::CreateNew;
    delete box;
    return answer;
}

SavesAnswer InstanceQuestionBoxes::askIfShouldDeleteSaves(QWidget* parent)
{
    const QString text = tr("An earlier version of this mod pack installed save files.\n"
                            "Would you like to remove those existing saves as part of this update?");
    // Enter alone deletes no worlds.
    return isAnsweredYes(parent, tr("Delete Existing Save Files"), text, QMessageBox::No) ? SavesAnswer::DeleteSaves
                                                                                          : SavesAnswer::KeepSaves;
}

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
    const QuestionBox box = makeQuestionBox(nullptr, tr("High memory pressure"), text, QMessageBox::Warning,
                                            QMessageBox::Yes | QMessageBox::No, QMessageBox::No);
    const bool launch = box->exec() != QMessageBox::No;
    delete box;
    return launch;
}
