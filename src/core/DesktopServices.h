// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QFileInfo>
#include <QStringList>
#include <QUrl>

/// Opens folders, files and links on the player's desktop, and starts programs.
namespace DesktopServices {

/// Opens a file or folder with its default application. `ensureFolderPathExists` creates a missing folder first.
bool openPath(const QFileInfo& path, bool ensureFolderPathExists = false);
bool openPath(const QString& path, bool ensureFolderPathExists = false);

/// Opens web pages and mail addresses. Other links are only logged, as they could start a program or open a file.
bool openLink(const QUrl& link);

/// Starts a program that outlives the launcher.
bool run(const QString& program, const QStringList& arguments, const QString& workingDirectory = {},
         qint64* pid = nullptr);

bool isFlatpak();
bool isSnap();
/// The folder for the launcher's data, unless the player chose another.
QString perUserDataFolder();
/// Whether the program lies in a mounted AppImage, whose path changes with each run.
bool isInAppImage(const QString& program);
/// Returns a path that stays valid after this run: for a program in a mounted AppImage, the path of the AppImage file.
/// Empty when there is none. Use this for every stored path to the launcher.
QString persistentPath(const QString& program);

} // namespace DesktopServices
