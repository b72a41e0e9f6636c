// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/MainWindow.h"

#include "ui_MainWindow.h"

void MainWindow::on_actionReportBug_triggered() {}

void MainWindow::on_actionOpenWiki_triggered() {}

void MainWindow::on_actionDISCORD_triggered() {}

void MainWindow::on_actionMATRIX_triggered() {}

void MainWindow::on_actionREDDIT_triggered() {}

void MainWindow::on_actionAbout_triggered() {}

void MainWindow::on_actionAddToPATH_triggered() {}

void MainWindow::on_actionClearMetadata_triggered() {}

void MainWindow::checkInstancePathForProblems() {}
