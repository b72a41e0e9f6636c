// SPDX-License-Identifier: GPL-3.0-or-later
#include "Player.h"

#include <QDir>

// Builds the scripts of a simulated player as lists of steps, each a text paired with a callable
// that reports whether the step succeeded. The order within a list matters, since later steps need
// the dialogs, instances and files that earlier ones brought about. Where a step depends on a
// dialog having closed, it checks that first and reports false while the dialog is still open. The
// callables outlive the method that returns them, so they capture their values by copy or use a
// static. copyWorld gives a list of its own, which changeInstance sets between its own steps.
QList<Player::Step> Player::answerQuestions()
{
    // The paste page takes two steps: the choice is pressed first, and the page is left
    // afterwards. The main window is closed before the message about the sign-in is answered, so
    // that message has to be reachable without the main window.
    return {
        {"takes the language of the system", [] { return goOnFrom("LanguageWizardPage"); }},
        {"lets the launcher see to Java", [] { return goOnFrom("JavaWizardPage"); }},
        {"wants the old paste service", [] { return press("PasteWizardPage", "Keep previous settings"); }},
        {"keeps it", [] { return goOnFrom("PasteWizardPage"); }},
        {"looks at the icons", [] { return goOnFrom("ThemeWizardPage"); }},
        {"wants to sign in", [] { return press("LoginWizardPage", "Add Microsoft account"); }},
        {"does so in the browser", [] { return press("MSALoginDialog", "Sign in with Microsoft"); }},
        {"closes the main window", [] { return close("MainWindow"); }},
        {"reads that the sign-in cannot be kept", [] { return press("QMessageBox", "OK"); }},
    };
}

// Gives no answer at all. The main window must still appear once the wizard has been closed, or
// the second step cannot succeed.
QList<Player::Step> Player::closeQuestions()
{
    return {
        {"closes the questions", [] { return close("SetupWizard"); }},
        {"closes the main window", [] { return close("MainWindow"); }},
    };
}

// The check for the wizard comes first in the condition, so the main window stays open while
// questions are shown, and the script cannot finish at a start that keeps asking.
QList<Player::Step> Player::leave()
{
    return {{"closes the main window", [] { return !window("SetupWizard") && close("MainWindow"); }}};
}

// The path runningGame must name an existing file when the last step runs, because QFile::remove
// returns false for a missing one. The step captures the path by copy, since the referenced string
// may be gone by then.
QList<Player::Step> Player::firstGame(const QString& runningGame)
{
    // A static can be used in a lambda without a capture. It is read once, at the first call in
    // the process, so the variable has to be set before that.
    static const QString metadataServer = qEnvironmentVariable("METADATA_SERVER");
    // The instance must be named First, because putMods writes into the folder of that name. The
    // mods are put there before the launch, so that the lines about them can be read afterwards.
    // Closing both windows is one step: the main window is closed only if closing the instance
    // window succeeded.
    return {
        {"sees the main window", [] { return window("MainWindow"); }},
        {"opens the accounts", [] { return trigger("actionManageAccounts"); }},
        {"adds an offline one", [] { return trigger("actionAddOffline", "PageDialog"); }},
        {"names it", [] { return type("ChooseOfflineNameDialog", "usernameTextBox", "Alex"); }},
        {"confirms the name", [] { return press("ChooseOfflineNameDialog", "OK"); }},
        {"closes the accounts", [] { return !window("ChooseOfflineNameDialog") && close("PageDialog"); }},
        {"asks for an instance", [] { return !window("PageDialog") && trigger("actionAddInstance"); }},
        {"names it", [] { return type("NewInstanceDialog", "instNameTextBox", "First"); }},
        {"reads that there are no versions without a server",
         [] { return press("NewInstanceDialog", "Set Metadata Server..."); }},
        {"types its address where the cursor is", [] { return typeAtCursor("PageDialog", metadataServer); }},
        {"stores it", [] { return press("PageDialog", "OK"); }},
        {"creates it, once the versions are there", [] { return press("NewInstanceDialog", "OK"); }},
        {"sees it", [] { return window("MainWindow")->findChild<QWidget*>("instanceToolBar")->isEnabled(); }},
        {"puts mods into it", [] { return putMods({"useful.jar", "old.jar.disabled"}); }},
        {"launches it", [] { return !window("ProgressDialog") && trigger("actionLaunchInstance"); }},
        {"looks at its window", [] { return trigger("actionEditInstance"); }},
        {"reads that the useful mod is there", [] { return reads("InstanceWindow", "[✔] useful"); }},
        {"reads that the old one is disabled", [] { return reads("InstanceWindow", "[✘] old.jar (disabled)"); }},
        {"reads what the game says", [] { return reads("InstanceWindow", "Setting user: Alex"); }},
        {"closes both windows", [] { return close("InstanceWindow") && close("MainWindow"); }},
        {"sees no window while the game goes on", [] { return !window("InstanceWindow") && !window("MainWindow"); }},
        {"ends the game", [runningGame] { return QFile::remove(runningGame); }},
    };
}

bool Player::putMods(const QStringList& names)
{
    // The path is relative, so it leads to the right instance only while the working directory is
    // the launcher's data folder.
    const QDir mods("instances/First/minecraft/mods");
    // mkpath also succeeds if the folder is already there. all_of stops at the first file that
    // cannot be opened, and an empty list of names counts as success.
    return mods.mkpath(".") && std::all_of(names.begin(), names.end(), [&mods](const QString& name) {
               // Opening for writing creates an empty file, or empties an existing one. The
               // temporary QFile closes it again at once.
               return QFile(mods.filePath(name)).open(QIODevice::WriteOnly);
           });
}

// Needs an open instance window and a world of the given name. Joining has to wait until the
// progress dialog is gone, as the copy can be chosen only when it is complete.
QList<Player::Step> Player::copyWorld(const QString& world, const QString& copy)
{
    return {
        {"looks at the worlds", [] { return choose("InstanceWindow", "Worlds"); }},
        {"goes to the only one", [world] { return choose("WorldListPage", world); }},
        {"wants to copy it", [] { return trigger("actionCopy", "WorldListPage"); }},
        {"names the copy", [copy] { return type("QInputDialog", {}, copy); }},
        {"copies it", [] { return press("QInputDialog", "OK"); }},
        {"goes to the copy", [copy] { return !window("ProgressDialog") && choose("WorldListPage", copy); }},
        {"joins it", [] { return trigger("actionJoin", "WorldListPage"); }},
        {"reads which world it is", [copy] { return reads("InstanceWindow", "Told to join the world: " + copy); }},
    };
}

// Expects an instance that already has the mod useful and a world called Home, and lantern.jar in
// the working directory. The mods are changed before copyWorld joins the world, so the lines read
// at the end show them as the game was started with them.
QList<Player::Step> Player::changeInstance()
{
    // The type is written out because operator+ cannot take a bare list in braces.
    return QList<Step>{
               {"looks at the components", [] { return choose("InstanceWindow", "Version"); }},
               {"asks for a mod loader", [] { return trigger("actionInstall_Loader", "VersionPage"); }},
               {"decides for Fabric", [] { return choose("InstallLoaderDialog", "Fabric"); }},
               {"takes the older version", [] { return choose("InstallLoaderDialog", "0.15.11"); }},
               {"installs it", [] { return press("InstallLoaderDialog", "OK"); }},
               {"sees it", [] { return !window("InstallLoaderDialog") && choose("VersionPage", "Fabric Loader"); }},

               {"looks at the mods", [] { return choose("InstanceWindow", "Mods"); }},
               {"wants to add one", [] { return trigger("actionAddItem", "ModFolderPage"); }},
               {"names its file",
                [] { return type("QFileDialog", "fileNameEdit", QDir::current().filePath("lantern.jar")); }},
               {"adds it", [] { return press("QFileDialog", "Open"); }},
               {"sees it", [] { return !window("QFileDialog") && choose("ModFolderPage", "lantern"); }},
               {"goes to another", [] { return choose("ModFolderPage", "useful"); }},
               {"disables that", [] { return trigger("actionDisableItem", "ModFolderPage"); }},
           } +
           copyWorld("Home", "Second Home") +
           QList<Step>{
               {"reads that the new mod is there", [] { return reads("InstanceWindow", "[✔] lantern"); }},
               {"reads that the other is disabled",
                [] { return reads("InstanceWindow", "[✘] useful.jar (disabled)"); }},
               {"closes the window", [] { return close("InstanceWindow"); }},
           };
}
