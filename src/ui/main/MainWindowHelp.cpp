// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/MainWindow.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/DesktopServices.h"
#include "core/FileSystem.h"
#include "core/ProgramPath.h"
#include "core/SettingsObject.h"
#include "net/HttpMetaCache.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/main/AboutDialog.h"

namespace {

void showMessage(QWidget* window, QMessageBox::Icon icon, const QString& title, const QString& text,
                 const QString& moreText = {})
{
    QMessageBox* box = CustomMessageBox::selectable(window, title, text, icon, QMessageBox::Ok, QMessageBox::Ok);
    box->setInformativeText(moreText);
    box->setAttribute(Qt::WA_DeleteOnClose);
    box->open();
}

bool isInTemporaryFolder(const QString& path)
{
    const QString temporary = QDir::tempPath(); // empty when the folder is missing
    return (!temporary.isEmpty() && (path + '/').startsWith(temporary + '/')) || path.contains("/TempState/");
}

} // namespace

void MainWindow::on_actionReportBug_triggered()
{
    DesktopServices::openUrl(QUrl(BuildConfig.bugTrackerURL));
}

void MainWindow::on_actionOpenWiki_triggered()
{
    DesktopServices::openUrl(QUrl(BuildConfig.wikiURL));
}

void MainWindow::on_actionDISCORD_triggered()
{
    DesktopServices::openUrl(QUrl(BuildConfig.discordURL));
}

void MainWindow::on_actionMATRIX_triggered()
{
    DesktopServices::openUrl(QUrl(BuildConfig.matrixURL));
}

void MainWindow::on_actionREDDIT_triggered()
{
    DesktopServices::openUrl(QUrl(BuildConfig.subredditURL));
}

void MainWindow::on_actionAbout_triggered()
{
    AboutDialog dialog(this);
    dialog.exec();
}

void MainWindow::on_actionAddToPATH_triggered()
{
    const QString& name = BuildConfig.displayName;
    if (linkIntoProgramPath(QCoreApplication::applicationFilePath(), "/usr/local/bin/" + BuildConfig.binaryName))
        showMessage(this, QMessageBox::Information, tr("Successfully added %1 to PATH").arg(name),
                    tr("%1 was successfully added to your PATH. You can now start it by running `%2`.")
                        .arg(name, BuildConfig.binaryName));
    else
        showMessage(this, QMessageBox::Critical, tr("Failed to add %1 to PATH").arg(name),
                    tr("An error occurred while trying to add %1 to PATH").arg(name));
}

void MainWindow::on_actionClearMetadata_triggered()
{
    HttpMetaCache* cache = AppServices::instance()->metacache();
    if (!cache->evictAll())
        CustomMessageBox::plain(this, tr("Error"),
                                tr("Metadata cache clear Failed!\nTo clear the metadata cache manually, press Folders "
                                   "-> View Launcher Root "
                                   "Folder, and after closing the launcher delete the folder named \"meta\"\n"),
                                QMessageBox::Warning)
            ->show();
    cache->SaveNow();
}

void MainWindow::checkInstancePathForProblems()
{
    const QDir folder(AppServices::instance()->settings()->get("InstanceDir").toString());
    const QString path = folder.absolutePath();
    QString problem;
    if (path.contains("Rar$", Qt::CaseInsensitive))
        problem = tr("Your instance folder contains 'Rar$' - that means you haven't extracted the launcher archive!");
    else if (isInTemporaryFolder(path))
        problem = tr("Your instance folder is in a temporary folder: '%1'!").arg(QDir::tempPath());
    if (!problem.isEmpty())
        showMessage(this, QMessageBox::Warning, {}, problem,
                    tr("This is a problem: <br/> - The launcher will likely be deleted without warning by the "
                       "operating system <br/> - close the launcher now and extract it to a real location, not a "
                       "temporary folder"));

    // The last one lies on top, and is read first.
    if (FS::checkProblemticPathJava(folder))
        showMessage(this, QMessageBox::Warning, {},
                    tr("Your instance folder contains '!' and this is known to cause Java problems!"),
                    tr("You have now two options: <br/> - change the instance folder in the settings <br/> - move this "
                       "installation of %1 to a different folder")
                        .arg(BuildConfig.displayName));
}
