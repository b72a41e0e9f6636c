// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QCoreApplication>

/// Translates texts of the main window that are in other classes. Their translation context is `MainWindow`, too.
struct MainWindowText
{
    Q_DECLARE_TR_FUNCTIONS(MainWindow)
};
