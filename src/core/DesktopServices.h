// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QFileInfo>
#include <QStringList>
#include <QUrl>

/// Hands folders, files, addresses and programs over to the desktop.
namespace DesktopServices {

/// Opens a file or folder with its default application, on request after creating it as a folder.
bool openPath(const QFileInfo& path, bool ensureFolderPathExists = false);
bool openPath(const QString& path, bool ensureFolderPathExists = false);

/// Opens pages and mail addresses. Other links may come from outside and start a program or open a file, so they are
/// only logged.
bool openLink(const QUrl& link);

/// Starts a program that outlives the launcher.
bool run(const QString& program, const QStringList& arguments, const QString& workingDirectory = {},
         qint64* pid = nullptr);

bool isFlatpak();
bool isSnap();
/// The launcher's own, unless the player names another folder.
QString perUserDataFolder();
/// Whether the program lies in an image that is mounted for this run, so the next run has another path.
bool isMountedImage(const QString& program);
/// The path that starts the program also after this run: for one in a mounted image, that of the image. Empty when
/// there is none. To be asked before the path of the launcher is stored anywhere.
QString lastingPath(const QString& program);

} // namespace DesktopServices
