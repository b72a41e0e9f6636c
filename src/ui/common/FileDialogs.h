// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

class QWidget;

/// Asks the player for files and folders. Each dialog starts where the last one for the same purpose was left. What
/// comes back is absolute, and empty when nothing was chosen or the parent has vanished.
namespace FileDialogs {

struct Options
{
    QWidget* parent;
    QString purpose; ///< any word, the same for all dialogs that share their last folder
    QString caption;
    QString filter = {}; ///< such as "Mods (*.jar *.zip)"; ";;" separates several
    QString folder = {}; ///< where the first dialog for the purpose starts; else in the home folder
    QString chosen = {}; ///< what is chosen already; where that exists, the dialog starts there and selects it
};

QString chooseFile(const Options& options);
QStringList chooseFiles(const Options& options);
QString chooseFolder(const Options& options);

struct NewFile
{
    QString title;        ///< what the file is about, in any letters; its name is suggested from that
    QString ending;       ///< such as ".zip"; it is added to a name that has none of those in the filter
    bool replaces = true; ///< asks before it replaces a file; else the caller refuses to replace one
};

/// Where to save a new file.
QString chooseSavePath(Options options, const NewFile& file);

} // namespace FileDialogs
