// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/modpacks/PackQuestionBoxes.h"

#include "modpacks/FlameCreationTask.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/modpacks/BlockedModsDialog.h"
#include "ui/modpacks/OptionalModDialog.h"
#include "ui/modpacks/UntrustedModsDialog.h"

// Answers the questions of modpack installers by running a dialog for each and turning its outcome
// into a return value. Each method blocks in exec() until the player has decided, so the installer
// gets the answer directly. A cancelled choice of files gives nullopt, which callers must keep
// apart from the empty list of a player who accepts without checking a file.
std::optional<QStringList> PackQuestionBoxes::chooseOptionalFiles(QWidget* parent, const QStringList& files)
{
    OptionalModDialog dialog(files, parent);
    return dialog.exec() == QDialog::Accepted ? std::optional(dialog.getResult()) : std::nullopt;
}

bool PackQuestionBoxes::askIfShouldTrustFiles(QWidget* parent, const QStringList& files)
{
    UntrustedModsDialog dialog(files, parent);
    return dialog.exec() == QDialog::Accepted;
}

std::optional<QList<BlockedMod>> PackQuestionBoxes::askForBlockedMods(QWidget* parent, const QString& title,
                                                                      const QList<BlockedMod>& mods,
                                                                      const QString& hashType)
{
    const QString text =
        FlameCreationTask::tr("The following files are not available for download in third party launchers.<br/>"
                              "You will need to manually download them and add them to the instance.");
    // The caller's list is const, so the dialog gets a copy. It is declared before the dialog and
    // thus outlives it.
    QList<BlockedMod> supplied = mods;
    BlockedModsDialog dialog(parent, title, text, supplied, hashType);
    return dialog.exec() == QDialog::Accepted ? std::optional(supplied) : std::nullopt;
}

bool PackQuestionBoxes::askIfShouldUpdateWithoutIndex(QWidget* parent)
{
    const QString text = FlameCreationTask::tr(
        "We couldn't find a suitable index file for the older version. This may cause some of the "
        "files to be duplicated. Do you want to continue?");
    QMessageBox* const box = CustomMessageBox::plain(parent, FlameCreationTask::tr("No index file."), text,
                                                     QMessageBox::Warning, QMessageBox::Ok | QMessageBox::Cancel);
    // A message box returns the button that was pressed, not a dialog code, so the result is
    // compared with `Ok` and not with `Accepted`.
    return box->exec() == QMessageBox::Ok;
}
