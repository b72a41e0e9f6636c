// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/MainWindow.h"

#include "core/AppServices.h"
#include "core/SettingsObject.h"
#include "ui_MainWindow.h"

#include <QCloseEvent>

void MainWindow::repopulateAccountsMenu() {}

void MainWindow::defaultAccountChanged() {}

void MainWindow::changeActiveAccount() {}

void MainWindow::updateNewsLabel() {}

void MainWindow::newsButtonClicked() {}

void MainWindow::on_actionMoreNews_triggered() {}

void MainWindow::checkForUpdates() {}

void MainWindow::updateStatusCenter() {}

void MainWindow::setStatusBarVisibility(bool) {}

void MainWindow::lockToolbars(bool) {}

void MainWindow::updateMainToolBar() {}

void MainWindow::onCatToggled(bool) {}

void MainWindow::onCatChanged(int) {}

void MainWindow::on_actionSettings_triggered() {}

void MainWindow::on_actionManageAccounts_triggered() {}

void MainWindow::globalSettingsClosed() {}

void MainWindow::updatesAllowedChanged(bool) {}

void MainWindow::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::LanguageChange)
        retranslateUi();
    QMainWindow::changeEvent(event);
}

void MainWindow::closeEvent(QCloseEvent* event)
{
    SettingsObject* settings = AppServices::instance()->settings();
    settings->set("MainWindowState", QString::fromUtf8(saveState().toBase64()));
    settings->set("MainWindowGeometry", QString::fromUtf8(saveGeometry().toBase64()));
    event->accept();
    emit isClosing();
}

QMenu* MainWindow::createPopupMenu()
{
    return QMainWindow::createPopupMenu();
}
