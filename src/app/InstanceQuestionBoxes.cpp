// SPDX-License-Identifier: GPL-3.0-or-later
#include "app/InstanceQuestionBoxes.h"

#include "core/AppServices.h"
#include "core/SettingsObject.h"
#include "game/CheckSteps.h"
#include "instances/InstanceCommands.h"
#include "resources/ModFolderModel.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/ReviewDialog.h"
#include "ui/instance/ModFolderPage.h"

#include <QApplication>
#include <QPushButton>

// Puts each question to the user in a window that blocks until it is closed, and turns the result
// into an enum value or a bool. Plain yes-or-no questions go through `CustomMessageBox::confirm`,
// those with three outcomes build a box of their own and find out which button was pressed, and
// the list of commands gets a `ReviewDialog`. The methods share no state and keep nothing between
// calls.
NameAnswer InstanceQuestionBoxes::askForChangingInstanceName(QWidget* parent, const QString& oldName,
                                                             const QString& newName)
{
    // Both names go into one call of `arg`, which replaces the two markers in a single pass. With
    // two chained calls, an old name such as "Pack %2" would have its own "%2" replaced by the new
    // name.
    const QString text =
        QObject::tr("The instance's name seems to include the old version. Would you like to update it?\n\n"
                    "Old name: %1\n"
                    "New name: %2")
            .arg(oldName, newName);
    return CustomMessageBox::confirm(parent, QObject::tr("Change instance name"), text, QMessageBox::Question,
                                     QMessageBox::Yes)
               ? NameAnswer::ChangeName
               : NameAnswer::KeepName;
}

UpdateAnswer InstanceQuestionBoxes::askIfShouldUpdate(QWidget* parent, const QString& versionText)
{
    // A skipped question counts as answered with the choice that leaves the existing instance
    // alone, since an update can damage worlds, as the text below warns.
    if (AppServices::instance()->settings()->get("SkipModpackUpdatePrompt").toBool())
        return UpdateAnswer::CreateNew;

    // `%1` directly follows "modpack", so a version text has to bring its own leading space: "
    // 1.2" gives "modpack 1.2." and an empty text gives "modpack.".
    const QString text =
        QObject::tr(
            "One or more of your instances are from this same modpack%1. Do you want to create a separate instance, or "
            "update the existing one?\n\n"
            "NOTE: Make sure you made a backup of your important instance data before updating, as worlds can be "
            "corrupted and some configuration may be lost (due to pack overrides).")
            .arg(versionText);
    QMessageBox* const box = CustomMessageBox::plain(parent, QObject::tr("Similar modpack was found!"), text,
                                                     QMessageBox::Information, QMessageBox::Cancel);
    // Buttons with texts of their own have no `StandardButton` value that `exec` could return, so
    // each one records its answer through its `clicked` signal instead.
    const QAbstractButton* const update =
        box->addButton(QObject::tr("Update existing instance"), QMessageBox::AcceptRole);
    const QAbstractButton* const create = box->addButton(QObject::tr("Create new instance"), QMessageBox::ResetRole);
    // Stays as it is when the user presses Cancel or Escape or closes the window, as neither
    // handler runs then.
    UpdateAnswer answer = UpdateAnswer::Cancelled;
    QObject::connect(update, &QAbstractButton::clicked, box, [&answer] { answer = UpdateAnswer::UpdateExisting; });
    QObject::connect(create, &QAbstractButton::clicked, box, [&answer] { answer = UpdateAnswer::CreateNew; });
    box->exec();
    return answer;
}

bool InstanceQuestionBoxes::askIfShouldUpdateWhileRunning(QWidget* parent)
{
    // Translations are looked up by context and exact source text. A change to either makes the
    // box fall back to English until the translations follow.
    const QString text =
        ModFolderPage::tr("Updating mods while the game is running may cause mod duplication and game crashes.\n"
                          "The old files may not be deleted as they are in use.\n"
                          "Are you sure you want to do this?");
    return CustomMessageBox::confirm(parent, ModFolderPage::tr("Confirm Update"), text, QMessageBox::Warning);
}

SavesAnswer InstanceQuestionBoxes::askIfShouldDeleteSaves(QWidget* parent)
{
    const QString text = QObject::tr("An earlier version of this mod pack installed save files.\n"
                                     "Would you like to remove those existing saves as part of this update?");
    // "No" is the default, so that Enter deletes no worlds.
    return CustomMessageBox::confirm(parent, QObject::tr("Delete Existing Save Files"), text) ? SavesAnswer::DeleteSaves
                                                                                              : SavesAnswer::KeepSaves;
}

bool InstanceQuestionBoxes::askIfShouldKeepCommands(QWidget* parent, const QList<InstanceCommand>& commands)
{
    // Has no `default`, so that compilers can warn when a new kind lacks a label. `tr` is static
    // and needs no capture.
    const auto labelOf = [](InstanceCommand::Kind kind) {
        switch (kind) {
        case InstanceCommand::PreLaunch:
            return tr("Before the game starts");
        case InstanceCommand::Wrapper:
            return tr("Program that starts the game");
        case InstanceCommand::PostExit:
            return tr("After the game has ended");
        case InstanceCommand::Java:
            return tr("Java of its own");
        case InstanceCommand::JavaArguments:
            return tr("Java arguments");
        case InstanceCommand::EnvironmentVariable:
            return tr("Environment variables");
        case InstanceCommand::OpenAL:
            return tr("Library for sound (OpenAL)");
        case InstanceCommand::GLFW:
            return tr("Library for the window (GLFW)");
        }
        return QString();
    };
    QList<ReviewDialog::Entry> entries;
    for (const InstanceCommand& command : commands)
        entries.append({labelOf(command.kind), command.text});
    const QString text = tr("This instance brings commands of its own, which run together with the game. They can do "
                            "anything on your computer that you can. Only keep them if you trust whoever made the "
                            "instance.\n\nIf you leave them out, the instance is imported all the same.");
    ReviewDialog dialog(tr("Keep these commands?"), text, entries, tr("Keep"), tr("Leave Out"), parent);
    // Any result but Accepted, such as that of Escape, leaves the commands out, so they are kept
    // only by a deliberate choice.
    return dialog.exec() == QDialog::Accepted;
}

bool InstanceQuestionBoxes::askIfShouldFetchForeignFiles()
{
    const QString text = tr("This instance has version files of its own, which name files to download. Your other "
                            "instances may use these, too, so only go on if you trust whoever made this one.\n\n"
                            "Download them now? Otherwise this waits for the first launch.");
    return CustomMessageBox::confirm(nullptr, tr("Files from unknown places"), text, QMessageBox::Warning);
}

bool InstanceQuestionBoxes::askIfShouldLaunchWithLittleMemory(bool critical)
{
    // `critical` changes only the wording: title, icon and the meaning of the result are the same
    // for both levels.
    const QString text =
        critical ? EnsureAvailableMemory::tr("Your system is under critical memory pressure.\n"
                                             "This may lead to severe slowdowns, crashes or system instability.\n"
                                             "It is recommended to close other applications or restart your system.\n\n"
                                             "Launch anyway?")
                 : EnsureAvailableMemory::tr("The system is under increased memory pressure.\n"
                                             "This may lead to lag or slowdowns.\n"
                                             "If possible, close other applications before continuing.\n\n"
                                             "Launch anyway?");
    return CustomMessageBox::confirm(nullptr, EnsureAvailableMemory::tr("High memory pressure"), text,
                                     QMessageBox::Warning);
}

bool InstanceQuestionBoxes::askIfShouldToggleWhileRunning()
{
    const QString text = ResourceFolderModel::tr(
        "If you enable/disable this resource while the game is running it may crash your game.\n"
        "Are you sure you want to do this?");
    // The caller passes no parent, so the active window takes that part. It is null when no window
    // of the program has the focus, and the box then has no parent.
    return CustomMessageBox::confirm(QApplication::activeWindow(), ResourceFolderModel::tr("Confirm toggle"), text,
                                     QMessageBox::Warning);
}

// Expects at least one count above zero; with 0 and 0, the texts for disabling would be shown. The
// counts only pick the texts, while the three possible answers stay the same.
RelatedModsAnswer InstanceQuestionBoxes::askForRelatedMods(int toEnable, int toDisable)
{
    struct Texts
    {
        // The braces below fill these in order, so swapping `no` and `yes` here would put each
        // label on the wrong button.
        QString title, question, no, yes;
    };
    // Hides the class's own `tr` to use the context of `ModFolderModel`. A count of -1 is Qt's
    // value for "no number"; with 2, `%n` becomes "2" and a translation can pick its plural form.
    const auto tr = [](const char* text, int count = -1) { return ModFolderModel::tr(text, nullptr, count); };
    const auto texts = [&]() -> Texts {
        // Has to come first, as the next test is true for mixed changes, too. With 2 and 3, the
        // text has both "2 mod(s) will be enabled" and "3 mod(s) will be disabled".
        if (toEnable > 0 && toDisable > 0)
            return {tr("Confirm toggle"),
                    tr("Toggling these mod(s) will cause changes to other mods.\n") +
                        tr("%n mod(s) will be enabled\n", toEnable) + tr("%n mod(s) will be disabled\n", toDisable) +
                        tr("Do you want to automatically apply these related changes?\nIgnoring them may break the "
                           "game."),
                    tr("Only Toggle Selected"), tr("Toggle Required Mods")};
        if (toEnable > 0)
            return {tr("Confirm enable"),
                    tr("The enabled mod(s) require %n mod(s).\n", toEnable) +
                        tr("Would you like to enable them as well?\nIgnoring them may break the game."),
                    tr("Only Enable Selected"), tr("Enable Required")};
        return {tr("Confirm disable"),
                tr("The disabled mod(s) are required by %n mod(s).\n", toDisable) +
                    tr("Would you like to disable them as well?\nIgnoring them may break the game."),
                tr("Only Disable Selected"), tr("Disable Required")};
    }();
    QMessageBox* const box =
        CustomMessageBox::plain(QApplication::activeWindow(), texts.title, texts.question, QMessageBox::Warning,
                                QMessageBox::Yes | QMessageBox::No | QMessageBox::Cancel, QMessageBox::No);
    // Relabels standard buttons rather than adding new ones, so `exec` still returns Yes or No and
    // the `switch` needs no handlers.
    box->button(QMessageBox::No)->setText(texts.no);
    box->button(QMessageBox::Yes)->setText(texts.yes);
    switch (box->exec()) {
    case QMessageBox::Yes:
        return RelatedModsAnswer::ChangeToo;
    case QMessageBox::No:
        return RelatedModsAnswer::OnlySelected;
    default:
        return RelatedModsAnswer::Cancelled;
    }
}
