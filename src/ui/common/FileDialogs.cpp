// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/common/FileDialogs.h"

#include "core/FileSystem.h"
#include "ui/common/Dialog.h"

#include <QAbstractItemView>
#include <QFileDialog>
#include <QLineEdit>
#include <QRegularExpression>
#include <QStandardPaths>

namespace {

/// Adds a missing ending to the name before checking whether the file exists.
class SaveDialog : public QFileDialog
{
public:
    using QFileDialog::QFileDialog;

    QStringList m_endings; ///< the first is added to a name without any of them

protected:
    // Completes the name in the dialog's own text field, so that the base class checks the final
    // path. With the endings ".zip" and ".jar", "Pack" becomes "Pack.zip", while "Pack.JAR" stays
    // as it is.
    void accept() override
    {
        const QString path = selectedFiles().value(0);
        const bool isComplete = std::any_of(m_endings.begin(), m_endings.end(), [&path](const QString& ending) {
            return path.endsWith(ending, Qt::CaseInsensitive);
        });
        // The base class enters a folder instead of accepting it, so a folder's name gets no
        // ending.
        if (!isComplete && !QFileInfo(path).isDir()) {
            // These child widgets exist only in Qt's own dialog, not in a native one. They are
            // found by Qt's internal object names.
            findChild<QAbstractItemView*>("listView")->clearSelection(); // a selected file would override the name
            // The list is not empty, as chooseSavePath starts it with the ending of the new file.
            findChild<QLineEdit*>("fileNameEdit")->setText(path + m_endings.first());
        }
        QFileDialog::accept();
    }
};

// Reads the endings from the patterns of a name filter: "Mods (*.jar *.zip)" gives ".jar" and
// ".zip". A lone "*" gives nothing.
QStringList endingsIn(const QString& filter)
{
    static const QRegularExpression ending("\\*(\\.[^\\s;)]+)");
    QStringList endings;
    for (const auto& match : ending.globalMatch(filter))
        endings.append(match.captured(1));
    return endings;
}

QList<QUrl> sidebarUrls(const QString& folder)
{
    QList<QUrl> urls;
    for (const auto location : {QStandardPaths::DesktopLocation, QStandardPaths::DocumentsLocation,
                                QStandardPaths::DownloadLocation, QStandardPaths::HomeLocation}) {
        const QString path = QStandardPaths::writableLocation(location);
        // Two locations may be the same folder, which is then listed once.
        if (QFileInfo::exists(path) && !urls.contains(QUrl::fromLocalFile(path)))
            urls.append(QUrl::fromLocalFile(path));
    }
    if (!folder.isEmpty())
        urls.append(QUrl::fromLocalFile(QDir(folder).absolutePath()));
    return urls;
}

// Runs a prepared dialog. The last folders are kept in memory by purpose, so they are forgotten
// when the program ends.
QStringList run(QFileDialog& dialog, const FileDialogs::Options& options)
{
    static QMap<QString, QString> lastFolders;

    outliveParent(&dialog);                             // the dialog may show a question when its parent is deleted
    dialog.setOption(QFileDialog::DontUseNativeDialog); // native dialogs lack our folders and endings
    dialog.setSidebarUrls(sidebarUrls(options.folder));
    dialog.setNameFilter(options.filter);
    // The first folder that still exists wins: the last one used, then the caller's, then the home
    // folder.
    for (const QString& folder : {lastFolders.value(options.purpose), options.folder, QDir::homePath()}) {
        if (!folder.isEmpty() && QDir(folder).exists()) {
            dialog.setDirectory(QDir(folder).absolutePath());
            break;
        }
    }
    // An absolute path also moves the dialog to the folder of that file, so this has to follow the
    // choice of the start folder.
    dialog.selectFile(options.chosen);

    const bool accepted = dialog.exec() == QDialog::Accepted;
    // Also remembered when the player cancels.
    lastFolders[options.purpose] = dialog.directory().absolutePath();
    return accepted ? dialog.selectedFiles() : QStringList();
}

QStringList choose(FileDialogs::Options options, QFileDialog::FileMode mode)
{
    const QFileInfo chosen(options.chosen);
    // A path that no longer exists is dropped, so that the dialog falls back to the start folders
    // in run.
    options.chosen = chosen.exists() ? chosen.absoluteFilePath() : QString();
    QFileDialog dialog(options.parent, options.caption);
    dialog.setFileMode(mode);
    dialog.setOption(QFileDialog::ShowDirsOnly, mode == QFileDialog::Directory);
    return run(dialog, options);
}

} // namespace

QString FileDialogs::chooseFile(const Options& options)
{
    // An empty list, as after canceling, gives an empty string here.
    return choose(options, QFileDialog::ExistingFile).value(0);
}

QStringList FileDialogs::chooseFiles(const Options& options)
{
    return choose(options, QFileDialog::ExistingFiles);
}

QString FileDialogs::chooseFolder(const Options& options)
{
    return choose(options, QFileDialog::Directory).value(0);
}

QString FileDialogs::chooseSavePath(Options options, const NewFile& file)
{
    options.chosen = FS::FileNameFromString(file.title, file.ending);
    SaveDialog dialog(options.parent, options.caption);
    // The preferred ending goes first, because accept adds the first one. The filter may repeat
    // it, which does no harm.
    dialog.m_endings = QStringList(file.ending) + endingsIn(options.filter);
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setOption(QFileDialog::DontConfirmOverwrite, !file.replaces);
    return run(dialog, options).value(0);
}
