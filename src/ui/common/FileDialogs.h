// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QStringList>

class QWidget;

/// Asks the player for files and folders. A dialog opens in the folder where the last one with the same purpose was
/// closed. Returns absolute paths, or nothing when the player cancels or the parent is deleted.
namespace FileDialogs {

struct Options
{
    QWidget* parent;
    QString purpose; ///< a key; dialogs with the same one share their last folder
    QString caption;
    QString filter = {}; ///< such as "Mods (*.jar *.zip)"; ";;" separates several
    QString folder = {}; ///< where the first dialog with this purpose opens; by default the home folder
    QString chosen = {}; ///< the current choice; if that exists, the dialog opens there and selects it
};

QString chooseFile(const Options& options);
QStringList chooseFiles(const Options& options);
QString chooseFolder(const Options& options);

struct NewFile
{
    QString title;        ///< any text; the suggested file name is made from it
    QString ending;       ///< such as ".zip"; added to a name that has no ending of the filter
    bool replaces = true; ///< asks before an existing file is replaced; if false, the caller must not replace one
};

/// Asks where to save a new file.
QString chooseSavePath(Options options, const NewFile& file);

} // namespace FileDialogs
