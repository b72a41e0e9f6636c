// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/MainWindow.h"

#include "core/BuildConfig.h"
#include "ui_MainWindow.h"

MainWindow::MainWindow(QWidget* parent) : QMainWindow(parent), m_ui(std::make_unique<Ui::MainWindow>())
{
    setAttribute(Qt::WA_DeleteOnClose);
    m_ui->setupUi(this);
    retranslateUi();
}

MainWindow::~MainWindow() = default;

void MainWindow::retranslateUi()
{
    m_ui->retranslateUi(this);
    setWindowTitle(BuildConfig.displayName);
}
