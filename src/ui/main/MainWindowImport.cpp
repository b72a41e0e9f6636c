// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/MainWindow.h"

#include "ui_MainWindow.h"

void MainWindow::processURL(QUrl) {}

void MainWindow::processURLs(const QList<QUrl>& urls)
{
    for (const QUrl& url : urls)
        processURL(url);
}
