// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/MainWindow.h"

#include "ui_MainWindow.h"

void MainWindow::instanceChanged(const QModelIndex&) {}

void MainWindow::instanceDataChanged(const QModelIndex&, const QModelIndex&) {}

void MainWindow::refreshCurrentInstance() {}

void MainWindow::selectionBad() {}

void MainWindow::instanceSelectRequest(const QString&) {}

void MainWindow::iconUpdated(const QString&) {}

void MainWindow::updateInstanceToolIcon(const QString&) {}

void MainWindow::updateLaunchButton() {}

void MainWindow::instanceActivated(const QModelIndex&) {}

void MainWindow::activateInstance(BaseInstance*) {}

void MainWindow::on_actionLaunchInstance_triggered() {}

void MainWindow::on_actionKillInstance_triggered() {}

void MainWindow::on_actionRenameInstance_triggered() {}

void MainWindow::on_actionChangeInstIcon_triggered() {}

void MainWindow::on_actionChangeInstGroup_triggered() {}

void MainWindow::on_actionEditInstance_triggered() {}

void MainWindow::on_actionDeleteInstance_triggered() {}

void MainWindow::undoTrashInstance() {}

void MainWindow::on_actionExportInstanceZip_triggered() {}

bool MainWindow::eventFilter(QObject* watched, QEvent* event)
{
    return QMainWindow::eventFilter(watched, event);
}
