// SPDX-License-Identifier: GPL-3.0-or-later
#include "Player.h"

#include <QAbstractItemView>
#include <QAction>
#include <QDateTime>
#include <QDir>
#include <QLabel>

#include <memory>

namespace {

const QString pack = "Crystal Caves";
// "Crystal Caves 1.1", the whole text of the tile, as `find()` wants an exact match. Needs `pack`
// to be defined above it.
const QString tile = pack + " 1.1";
const QString modsFolder = "instances/" + pack + "/minecraft/mods";
const QString lanterns = "Copper Lanterns";

QStringList filesOfLanterns()
{
    // The pattern covers every version, so a comparison with a list of one name also shows that no
    // other version is left.
    return QDir(modsFolder).entryList({"copper-lanterns*"});
}

} // namespace

/// The corner with the badge of a running or broken instance.
QImage Player::cornerOfTile(const QString& text)
{
    const Entry entry = find("MainWindow", text);
    if (!entry.view)
        return {};
    // In the coordinates of the viewport, which is why the viewport is grabbed below, not the
    // view.
    const QRect place = entry.view->visualRect(entry.index);
    // `right()` is the last column inside the tile: for one from 10 to 109 this starts at 86, and
    // the 24 columns end at 109.
    return entry.view->viewport()->grab({place.right() - 23, place.top(), 24, 24}).toImage();
}

/// The player's face in the accounts menu.
QImage Player::face()
{
    // Needs a visible main window with this action.
    const QAction* const account = window("MainWindow")->findChild<QAction*>("actionAccountsButton");
    // An icon with a name comes from a theme, so it is no face yet. The image stays null until
    // both the name and the face are there, and steps can wait for that.
    const bool isSignedIn = account->text() == "Steve" && account->icon().name().isEmpty();
    return isSignedIn ? account->icon().pixmap(48).toImage() : QImage();
}

/// The player's face among those of the residents.
QImage Player::faceAtHome()
{
    const QWidget* const residents = window("TarnwickResidents");
    // Without the residents' widget the list is empty, and the result is a null image.
    for (const QLabel* label : residents ? residents->findChildren<QLabel*>() : QList<QLabel*>()) {
        if (label->toolTip().startsWith("steve"))
            return label->pixmap().toImage();
    }
    return {};
}

QList<Player::Step> Player::playPack(const QString& runningGame)
{
    // Shared, as the steps run long after this function has returned, and one step stores the
    // picture that later ones compare with.
    const auto plain = std::make_shared<QImage>();
    // The step "plays for a second" waits until this file has been left unchanged for over 1000
    // ms. While there is no such file, its time is invalid, `msecsTo()` gives 0, and the step goes
    // on waiting.
    const QString log = "instances/" + pack + "/minecraft/logs/latest.log";
    return {
        {"sees its tile with the logo",
         [] { return choose("MainWindow", tile) && !pictureOf("MainWindow", tile).isNull(); }},
        {"launches it",
         [plain] {
             *plain = cornerOfTile(tile);
             // Comes after the picture was taken, so that `plain` shows the tile without a running
             // game. If the action is not enabled yet, the next try takes a new picture.
             return trigger("actionLaunchInstance");
         }},
        {"sees that it runs", [plain] { return cornerOfTile(tile) != *plain; }},
        {"looks at its window", [] { return trigger("actionEditInstance"); }},
        {"reads which mods there are",
         [] { return reads("InstanceWindow", "[✔] cave-echoes-1.1") && reads("InstanceWindow", "[✔] fabric-api"); }},
        {"reads who plays", [] { return reads("InstanceWindow", "Setting user: Steve"); }},
        {"plays for a second",
         [log] { return QFileInfo(log).lastModified().msecsTo(QDateTime::currentDateTime()) > 1000; }},
        {"ends the game", [runningGame] { return QFile::remove(runningGame); }},
        {"sees how long it ran",
         [plain] { return reads("MainWindow", "total played for") && cornerOfTile(tile) == *plain; }},
    };
}

// Needs the instance's window, which `playPack()` leaves open. Installs a mod with its dependency,
// goes back to an older version, and updates again.
QList<Player::Step> Player::changeMods()
{
    return {
        {"looks at the mods", [] { return choose("InstanceWindow", "Mods"); }},
        {"wants another", [] { return trigger("actionDownloadItem", "ModFolderPage"); }},
        {"finds one", [] { return choose("ResourceDownload::ResourceDownloadDialog", lanterns); }},
        {"takes it", [] { return press("ResourceDownload::ResourceDownloadDialog", "Select mod for download"); }},
        {"is through", [] { return press("ResourceDownload::ResourceDownloadDialog", "Review and confirm"); }},
        {"sees what comes along",
         [] { return find("ReviewMessageBox", "Lantern Library").view && press("ReviewMessageBox", "OK"); }},
        {"has both",
         [] {
             // While the progress is shown, the list may be incomplete. The order of the two calls
             // matters: the last one leaves the lanterns selected, not the library, and the next
             // step changes the version of what is selected.
             return !window("ProgressDialog") && choose("ModFolderPage", "Lantern Library") &&
                    choose("ModFolderPage", lanterns);
         }},
        {"wants another version", [] { return trigger("actionChangeVersion", "ModFolderPage"); }},
        {"picks the older one", [] { return pick("ResourceDownload::ResourceDownloadDialog", "2.0.0+fabric"); }},
        {"takes it", [] { return press("ResourceDownload::ResourceDownloadDialog", "Reinstall"); }},
        {"has the older one",
         [] {
             // Finds the row by its version, which has a cell of its own. The files are compared
             // as well: if the jar of 2.1.0 were still there, the list would have two names, and
             // the step would go on waiting.
             return !window("ProgressDialog") && choose("ModFolderPage", "2.0.0+fabric") &&
                    filesOfLanterns() == QStringList("copper-lanterns-2.0.0+fabric.jar");
         }},
        {"checks for updates", [] { return trigger("actionUpdateItem", "ModFolderPage"); }},
        {"takes the newer one", [] { return press("ReviewMessageBox", "OK"); }},
        {"has only the newer one",
         [] {
             // The same in the other direction: the update has to replace the older file, not only
             // add the newer one.
             return !window("ProgressDialog") && choose("ModFolderPage", "2.1.0-beta.1+fabric") &&
                    filesOfLanterns() == QStringList("copper-lanterns-2.1.0-beta.1+fabric.jar");
         }},
    };
}

// Needs the instance's window, and closes it at the end. `address` is typed as it is and has to
// appear in the log in the same form.
QList<Player::Step> Player::joinServer(const QString& address)
{
    // The row is found by the cell with the number of players, which has to be exactly "7".
    // Finding it also selects it, and thereby the server that "actionJoin" joins.
    return {
        {"looks at the servers", [] { return choose("InstanceWindow", "Servers"); }},
        {"adds one when the game has ended", [] { return trigger("actionAdd", "ServersPage"); }},
        {"names it", [] { return type("ServersPage", "nameLine", "Lantern Bay"); }},
        {"enters the address", [address] { return type("ServersPage", "addressLine", address); }},
        {"asks who is there", [] { return trigger("actionRefresh", "ServersPage"); }},
        {"sees seven players", [] { return choose("ServersPage", "7"); }},
        {"joins them", [] { return trigger("actionJoin", "ServersPage"); }},
        {"reads which server it is",
         [address] { return reads("InstanceWindow", "Told to join the server: " + address); }},
        {"sees its picture",
         [] { return choose("InstanceWindow", "Servers") && !pictureOf("ServersPage", "Lantern Bay").isNull(); }},
        {"closes the window", [] { return close("InstanceWindow"); }},
    };
}

QList<Player::Step> Player::changeSkin()
{
    // Both old pictures are shared between the step that takes them and the last two, which wait
    // for a different one.
    const auto old = std::make_shared<QImage>();
    const auto oldAtHome = std::make_shared<QImage>();
    return {
        {"looks at the accounts", [] { return trigger("actionManageAccounts"); }},
        {"sees his face there and at home",
         [old, oldAtHome] {
             *old = face();
             *oldAtHome = faceAtHome();
             // Goes on only when both are there. With a null image as the old one, the first face
             // to arrive would pass for the new skin.
             return !old->isNull() && !oldAtHome->isNull();
         }},
        {"goes to the own one", [] { return choose("AccountListPage", "Steve"); }},
        {"wants another skin", [] { return trigger("actionManageSkins", "AccountListPage"); }},
        {"remembers a player", [] { return type("SkinManageDialog", "urlLine", "Kim"); }},
        {"wants to look the same", [] { return press("SkinManageDialog", "Import user"); }},
        {"chooses that skin", [] { return !window("ProgressDialog") && choose("SkinManageDialog", "Kim"); }},
        {"puts it on", [] { return press("SkinManageDialog", "OK"); }},
        {"sees the new face", [old] { return !face().isNull() && face() != *old; }},
        {"sees it at home, too", [oldAtHome] { return !faceAtHome().isNull() && faceAtHome() != *oldAtHome; }},
    };
}

// The parts depend on their order: `installPack()` brings the instance, `playPack()` opens its
// window, the mods, worlds and servers are changed in there, and `joinServer()` closes it. The
// texts of the buttons are English here, unlike in "joinCommunity".
QList<Player::Step> Player::evening()
{
    // The two variables are read while the list is built, which is when the plugin is created, not
    // when their steps run. The third step only looks for its button and does not press it. The
    // main window is closed only after the dialog with the skins has gone.
    return QList<Step>{
               {"links Discord", [] { return press("TarnwickWorkspace", "Connect Discord"); }},
               {"signs in with Microsoft", [] { return press("TarnwickWorkspace", "Connect Microsoft"); }},
               {"reads the next step", [] { return button("TarnwickWorkspace", "Install Tarnwick"); }},
               {"looks at all instances", [] { return trigger("actionShowInstances"); }},
               {"sees his face", [] { return !face().isNull(); }},
           } +
           installPack("Modrinth", pack) + playPack(qEnvironmentVariable("RUNNING_GAME")) + changeMods() +
           copyWorld("First Trail", "Second Trail") + joinServer(qEnvironmentVariable("GAME_SERVER")) + changeSkin() +
           QList<Step>{{"closes the main window", [] { return !window("SkinManageDialog") && close("MainWindow"); }}};
}

// Mostly looks, and takes the texts from what `evening()` has entered, such as "Second Trail",
// "Lantern Bay" and "Kim". For the skin it uses `isChosen()`, as `choose()` would select "Kim"
// itself and so prove nothing. It leaves that dialog with "Cancel".
QList<Player::Step> Player::nextEvening()
{
    // Selects the tile as well, so that "actionEditInstance" opens this instance, and the time
    // played is that of this one.
    const auto seesInstance = [] { return choose("MainWindow", tile) && reads("MainWindow", "total played for"); };
    return {
        {"looks at all instances", [] { return trigger("actionShowInstances"); }},
        {"sees the one of yesterday", seesInstance},
        {"looks at its window", [] { return trigger("actionEditInstance"); }},
        {"looks at the mods", [] { return choose("InstanceWindow", "Mods"); }},
        {"sees the newest one", [] { return choose("ModFolderPage", "2.1.0-beta.1+fabric"); }},
        {"looks at the worlds", [] { return choose("InstanceWindow", "Worlds"); }},
        {"sees both", [] { return choose("WorldListPage", "First Trail") && choose("WorldListPage", "Second Trail"); }},
        {"looks at the servers", [] { return choose("InstanceWindow", "Servers"); }},
        {"sees one with its picture", [] { return !pictureOf("ServersPage", "Lantern Bay").isNull(); }},
        {"closes the window", [] { return close("InstanceWindow"); }},
        {"looks at the accounts", [] { return !face().isNull() && trigger("actionManageAccounts"); }},
        {"goes to the own one", [] { return choose("AccountListPage", "Steve"); }},
        {"looks at the skins", [] { return trigger("actionManageSkins", "AccountListPage"); }},
        {"sees which one is worn", [] { return isChosen("SkinManageDialog", "Kim"); }},
        {"leaves it so", [] { return press("SkinManageDialog", "Cancel"); }},
        {"closes the main window", [] { return !window("SkinManageDialog") && close("MainWindow"); }},
    };
}
