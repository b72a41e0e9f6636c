// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/MainWindow.h"

#include "appearance/IconList.h"
#include "appearance/ThemeManager.h"
#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/DesktopServices.h"
#include "core/FileSystem.h"
#include "core/ProgramPath.h"
#include "core/SettingsObject.h"
#include "instances/InstanceList.h"
#include "net/HttpMetaCache.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/RunWithProgress.h"
#include "ui/main/AboutDialog.h"
#include "ui_MainWindow.h"

#include <functional>

namespace {

// Serves the menu entries for links, folders, the program link and the downloaded files, and warns
// of an unsuitable instance folder. connectLinks() and connectFolders() walk tables that tie an
// action to its target: an address is fixed when it is connected, a folder is looked up at each
// click. The folder check opens its messages without waiting, so several can lie on top of each
// other. Clearing the downloaded files does wait for an answer, and so has to look again at what
// has changed in the meantime.
void showMessage(QWidget* window, QMessageBox::Icon icon, const QString& title, const QString& text,
                 const QString& moreText = {})
{
    QMessageBox* box = CustomMessageBox::selectable(window, title, text, icon, QMessageBox::Ok, QMessageBox::Ok);
    box->setInformativeText(moreText);
    // open() returns at once, so the box is on the heap and deletes itself once it is closed.
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->open();
}

/// Whether a game, a launch or an installation needs the downloaded files.
bool isCacheInUse()
{
    const InstanceList* instances = AppServices::instance()->instances();
    // A running installation counts as much as a running game. The loop ends at the first instance
    // in use.
    bool isInUse = runningInstanceTask() != nullptr;
    for (int row = 0; row < instances->count() && !isInUse; ++row)
        isInUse = instances->at(row)->isInUse();
    return isInUse;
}

bool isInTemporaryFolder(const QString& path)
{
    const QString temporary = QDir::tempPath(); // empty when the folder is missing
    // The added slashes compare whole folder names: with "/tmp" as the temporary folder, the path
    // "/tmp" itself matches but "/tmpfiles" doesn't. An empty temporary path would leave "/" as
    // the prefix, which each absolute Unix path has.
    return (!temporary.isEmpty() && (path + '/').startsWith(temporary + '/')) || path.contains("/TempState/");
}

} // namespace

void MainWindow::connectLinks()
{
    const std::pair<QAction*, QString> links[] = {
        {m_ui->actionReportBug, BuildConfig.bugTrackerURL}, {m_ui->actionOpenWiki, BuildConfig.wikiURL},
        {m_ui->actionDISCORD, BuildConfig.discordURL},      {m_ui->actionMATRIX, BuildConfig.matrixURL},
        {m_ui->actionREDDIT, BuildConfig.subredditURL},
    };
    for (const auto& [action, link] : links) {
        action->setVisible(!link.isEmpty());
        connect(action, &QAction::triggered, this, [url = QUrl(link)] { DesktopServices::openLink(url); });
    }
}

void MainWindow::connectFolders()
{
    const AppServices* services = AppServices::instance();
    // The resulting function reads the setting at each click, so a changed folder needs no new
    // connection. It keeps only the pointer id, so the text behind it has to last as long as the
    // connection, as a string literal does.
    const auto setting = [services](const char* id) {
        return [=] { return services->settings()->get(id).toString(); };
    };
    const auto iconThemes = [services] { return services->themeManager()->getIconThemesFolder().path(); };
    const auto catPacks = [services] { return services->themeManager()->getCatPacksFolder().path(); };
    const auto icons = [services] { return services->icons()->getDirectory(); };
    const auto java = [services] { return services->javaPath(); };
    // The last value is handed to openPath() as its request to create the folder. It is false for
    // the instance folder, whose absence checkInstancePathForProblems() reports.
    const std::tuple<QAction*, std::function<QString()>, bool> folders[] = {
        {m_ui->actionViewLauncherRootFolder, [] { return "."; }, false},
        {m_ui->actionViewInstanceFolder, setting("InstanceDir"), false},
        {m_ui->actionViewCentralModsFolder, setting("CentralModsDir"), true},
        {m_ui->actionViewSkinsFolder, setting("SkinsDir"), true},
        {m_ui->actionViewIconThemeFolder, iconThemes, true},
        {m_ui->actionViewCatPackFolder, catPacks, true},
        {m_ui->actionViewIconsFolder, icons, true},
        {m_ui->actionViewLogsFolder, [] { return "logs"; }, true},
        {m_ui->actionViewJavaFolder, java, true},
    };
    // Each lambda keeps copies, as the table ends with this method. The captures with an
    // initializer are needed before C++20, where a lambda can't capture a structured binding by
    // its name.
    for (const auto& [action, folder, create] : folders)
        connect(action, &QAction::triggered, this,
                [folder = folder, create = create] { DesktopServices::openPath(folder(), create); });
}

void MainWindow::on_actionAbout_triggered()
{
    AboutDialog dialog(this);
    dialog.exec();
}

void MainWindow::on_actionAddToPATH_triggered()
{
    const QString& name = BuildConfig.displayName;
    if (createProgramLinkAt(QCoreApplication::applicationFilePath(), "/usr/local/bin/" + BuildConfig.binaryName))
        showMessage(this, QMessageBox::Information, tr("Successfully added %1 to PATH").arg(name),
                    tr("%1 was successfully added to your PATH. You can now start it by running `%2`.")
                        .arg(name, BuildConfig.binaryName));
    else
        showMessage(this, QMessageBox::Critical, tr("Failed to add %1 to PATH").arg(name),
                    tr("An error occurred while trying to add %1 to PATH").arg(name));
}

void MainWindow::on_actionClearMetadata_triggered()
{
    const QString title = tr("Clear Metadata Cache");
    const QString question =
        tr("This deletes the game files that the launcher has downloaded for all instances, such as their libraries. "
           "They are downloaded again when they are needed: each instance needs the internet for its next start.\n\n"
           "Do you want to delete them?");
    const QPointer self(this);
    // While the files are in use no question is asked: this condition is false, and the next one
    // shows the reason. Otherwise a refusal ends the method, and so does a window deleted during
    // the question, before any further use of it.
    if (!isCacheInUse() && (!CustomMessageBox::confirm(this, title, question, QMessageBox::Warning) || !self))
        return;
    if (isCacheInUse()) { // a game may have started during the question
        const QString reason = tr("A game is running or being installed, and needs these files. Please try again "
                                  "when that is done.");
        CustomMessageBox::showMessage(this, title, reason);
        return;
    }
    HttpMetaCache* cache = AppServices::instance()->metacache();
    if (!cache->evictAll())
        CustomMessageBox::showMessage(this, tr("Error"),
                                      tr("Metadata cache clear Failed!\nTo clear the metadata cache manually, press "
                                         "Folders -> View Launcher Root "
                                         "Folder, and after closing the launcher delete the folder named \"meta\"\n"),
                                      QMessageBox::Warning);
    // Also reached after a failure, which is only reported and doesn't end the method.
    cache->SaveNow();
}

void MainWindow::checkInstancePathForProblems()
{
    const QDir folder(AppServices::instance()->settings()->get("InstanceDir").toString());
    // A relative setting has to become absolute for the prefix test: "instances" under the working
    // directory "/tmp/app" gives "/tmp/app/instances", which counts as temporary.
    const QString path = folder.absolutePath();
    QString problem;
    // Tested first, as a path such as "/tmp/Rar$01/app" matches both tests, and this reason is the
    // more exact one.
    if (path.contains("Rar$", Qt::CaseInsensitive))
        problem = tr("Your instance folder contains 'Rar$' - that means you haven't extracted the launcher archive!");
    else if (isInTemporaryFolder(path))
        problem = tr("Your instance folder is in a temporary folder: '%1'!").arg(QDir::tempPath());
    if (!problem.isEmpty())
        showMessage(this, QMessageBox::Warning, {}, problem,
                    tr("This is a problem: <br/> - The launcher will likely be deleted without warning by the "
                       "operating system <br/> - close the launcher now and extract it to a real location, not a "
                       "temporary folder"));
    // Looks at the folder that the list works with, not at the setting read above. A missing
    // folder is reported here, not created.
    if (const QString used = AppServices::instance()->instances()->folder(); !QFileInfo::exists(used))
        showMessage(this, QMessageBox::Warning, {},
                    tr("The folder of your instances is missing: '%1'").arg(QDir::toNativeSeparators(used)),
                    tr("They will be listed as soon as it is back. Is it on a disk that is not connected?"));

    // The last message lies on top, and is read first.
    if (FS::checkProblemticPathJava(folder))
        showMessage(this, QMessageBox::Warning, {},
                    tr("Your instance folder contains '!' and this is known to cause Java problems!"),
                    tr("You have now two options: <br/> - change the instance folder in the settings <br/> - move this "
                       "installation of %1 to a different folder")
                        .arg(BuildConfig.displayName));
}
