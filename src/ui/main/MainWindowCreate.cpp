// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/MainWindow.h"

#include "ui_MainWindow.h"

void MainWindow::on_actionAddInstance_triggered() {}

void MainWindow::addInstance(const QString&, const QMap<QString, QString>&) {}

void MainWindow::on_actionCopyInstance_triggered() {}

void MainWindow::runModalTask(Task*) {}

void MainWindow::deleteGroup(const QString&) {}

void MainWindow::renameGroup(const QString&) {}

void MainWindow::showInstanceContextMenu(const QPoint&) {}

void MainWindow::on_actionViewSelectedInstFolder_triggered() {}

void MainWindow::on_actionViewLauncherRootFolder_triggered() {}

void MainWindow::on_actionViewInstanceFolder_triggered() {}

void MainWindow::on_actionViewCentralModsFolder_triggered() {}

void MainWindow::on_actionViewSkinsFolder_triggered() {}

void MainWindow::on_actionViewIconThemeFolder_triggered() {}

void MainWindow::on_actionViewCatPackFolder_triggered() {}

void MainWindow::on_actionViewIconsFolder_triggered() {}

void MainWindow::on_actionViewLogsFolder_triggered() {}

void MainWindow::on_actionViewJavaFolder_triggered() {}
