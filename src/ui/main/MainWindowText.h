// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QCoreApplication>

/// The texts of the main window that stand in its parts. Translations go by the name of a class, and know all of them
/// under that of the window.
struct MainWindowText
{
    Q_DECLARE_TR_FUNCTIONS(MainWindow)
};
