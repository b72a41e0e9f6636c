// SPDX-License-Identifier: GPL-3.0-or-later
#include "Player.h"

#include <QAbstractButton>
#include <QFile>

// Builds the player's scripts for modpacks: importing archives, installing from the pages of
// services, updating a pack and signing in. installPack holds the steps that the services share,
// and browsePacks chains it for one pack after another, passing the answers that a pack's own
// dialogs need. A new installation begins only when no progress dialog is open, so they do not
// overlap. An existing instance.cfg is taken as the sign that a pack has arrived.
QList<Player::Step> Player::import()
{
    return {
        {"confirms the import", [] { return press("NewInstanceDialog", "OK"); }},
        {"sees the instance", [] { return window("MainWindow")->findChild<QWidget*>("instanceToolBar")->isEnabled(); }},
        {"closes the window", [] { return !window("ProgressDialog") && close("MainWindow"); }},
    };
}

// The packs have to be offered in the order CurseForge, Modrinth, Technic, since the dialogs
// differ and the steps do not check which pack is being confirmed.
QList<Player::Step> Player::importPacks()
{
    // The lambda captures nothing, so the same one can be copied into three steps.
    const auto confirm = [] { return press("NewInstanceDialog", "OK"); };
    return {
        {"confirms the import from CurseForge", confirm},
        {"wants all optional mods", [] { return press("OptionalModDialog", "Select All"); }},
        {"goes on", [] { return press("OptionalModDialog", "OK"); }},
        {"fetches the mod that is missing",
         [] {
             // The file is moved only once the dialog is open, and this can succeed just once, as
             // fetched.jar is gone afterwards. Its new name has capitals, an underscore and a
             // number in brackets, so the launcher has to find it without an exact match of names;
             // tst_FirstModpack expects it as rune-stones-1.1.jar in the instance.
             return window("BlockedModsDialog") && QFile::rename("fetched.jar", "downloads/Rune_Stones-1.1 (1).jar");
         }},
        {"goes on, as it was found", [] { return press("BlockedModsDialog", "OK"); }},

        {"confirms the import from Modrinth", confirm},
        {"wants no optional mods", [] { return press("OptionalModDialog", "OK"); }},
        {"trusts the files",
         [] { return press("UntrustedModsDialog", "I trust this modpack and wish to proceed regardless"); }},
        {"goes on", [] { return press("UntrustedModsDialog", "OK"); }},

        {"confirms the import from Technic", confirm},
        {"sees the instance", [] { return QFile::exists("instances/lantern-isles/instance.cfg"); }},
        {"closes the window", [] { return !window("ProgressDialog") && close("MainWindow"); }},
    };
}

// The name of the service also serves as the group, and that of the pack as the instance's folder:
// for "Zero Gravity" the last step looks for instances/Zero Gravity/instance.cfg. The steps keep
// the bare pointer service, so it must outlive them, as a string literal does.
QList<Player::Step> Player::installPack(const char* service, const QString& pack, const QList<Step>& answers)
{
    // Reports false while the button still shows an icon of the launcher. Waiting for the logo
    // before the pack is taken lets the instance get it as its icon, which tst_FirstModpack looks
    // for on the disk.
    const auto seesLogo = [] {
        const auto* const icon = window("NewInstanceDialog")->findChild<QAbstractButton*>("iconButton");
        return icon->icon().name().isEmpty(); // only the launcher's own icons have a name
    };
    // The answers belong between taking the pack and finding it, because the dialogs they deal
    // with come up during the installation.
    return QList<Step>{
               {"asks for an instance", [] { return !window("ProgressDialog") && trigger("actionAddInstance"); }},
               {"goes to the page of a service", [service] { return choose("NewInstanceDialog", service); }},
               {"finds a pack there", [pack] { return choose("NewInstanceDialog", pack); }},
               {"sees its logo, once its versions are there", seesLogo},
               {"names a group", [service] { return type("NewInstanceDialog", "groupBox", service); }},
               {"takes the pack", [] { return press("NewInstanceDialog", "OK"); }},
           } +
           answers + QList<Step>{{"has it", [pack] { return QFile::exists("instances/" + pack + "/instance.cfg"); }}};
}

QList<Player::Step> Player::browsePacks()
{
    // The older loader is chosen on purpose instead of going on with what is preselected:
    // tst_FirstModpack looks for 0.15.11 in the instance's bwr-pack.json.
    const QList<Step> atlAnswers{
        {"reads what the pack says", [] { return press("Installing", "OK"); }},
        {"wants what is recommended", [] { return press("AtlOptionalModDialog", "Select Recommended"); }},
        {"goes on", [] { return press("AtlOptionalModDialog", "Install"); }},
        {"prefers the older loader", [] { return choose("VersionSelectDialog", "0.15.11"); }},
        {"goes on", [] { return press("VersionSelectDialog", "OK"); }},
    };
    const QList<Step> modrinthAnswers{{"wants no optional mods", [] { return press("OptionalModDialog", "OK"); }}};
    // The last step waits for the progress dialog too, since an instance.cfg may exist before the
    // installation has ended.
    return installPack("ATLauncher", "Crossroads", atlAnswers) +
           installPack("Modrinth", "Lantern Trails", modrinthAnswers) + installPack("FTB", "Zero Gravity") +
           installPack("FTB Legacy", "Winter Post") + installPack("FTB App Import", "Quiet Harbour") +
           installPack("Technic", "Lantern Isles") +
           QList<Step>{{"closes the window", [] { return !window("ProgressDialog") && close("MainWindow"); }}};
}

QList<Player::Step> Player::updateModpack()
{
    // One script serves both services: if the window has no page for CurseForge, the one for
    // Modrinth is tried.
    return {
        {"looks at the modpack",
         [] { return choose("InstanceWindow", "CurseForge") || choose("InstanceWindow", "Modrinth"); }},
        {"updates it", [] { return press("ManagedPackPage", "Update Pack"); }},
        {"reads that it is updated",
         [] {
             // The title is checked before OK is pressed, so a box with any other message stays
             // open and the step reports false instead of passing over a failure.
             const QWidget* const box = window("QMessageBox");
             return box && box->windowTitle() == "Update Successful" && press("QMessageBox", "OK");
         }},
        {"closes the window", [] { return !window("QMessageBox") && close("InstanceWindow"); }},
    };
}

QList<Player::Step> Player::signIn()
{
    // The account list is closed only after Steve could be chosen in it, which is how the script
    // waits for the end of the sign-in.
    return {
        {"wants to add an account", [] { return press("QMessageBox", "Yes"); }},
        {"adds that of Microsoft", [] { return trigger("actionAddMicrosoft", "PageDialog"); }},
        {"closes the accounts when it is there",
         [] { return choose("AccountListPage", "Steve") && close("PageDialog"); }},
        {"reads that the sign-in cannot be kept", [] { return press("QMessageBox", "OK"); }},
    };
}
