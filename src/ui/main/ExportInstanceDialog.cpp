// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/main/ExportInstanceDialog.h"
#include "ui_ExportInstanceDialog.h"

#include "appearance/IconList.h"
#include "core/AppServices.h"
#include "core/FileCopy.h"
#include "core/FileSystem.h"
#include "formats/ArchiveOperations.h"
#include "formats/ZipTasks.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/FileDialogs.h"
#include "ui/common/ProgressDialog.h"

#include <QPushButton>

// Packs the folder of an instance into a zip archive, without the files that are filtered out in
// the tree. The work happens in done, before the dialog closes: it asks for the archive, saves the
// instance and its icon, lists the files and packs them. Saving comes before listing so that the
// list includes what was just written. The folder and the name are copied at the start, so they
// remain usable if the instance is deleted meanwhile.
ExportInstanceDialog::ExportInstanceDialog(BaseInstance* instance, QWidget* parent)
    : Dialog(parent)
    , m_ui(std::make_unique<Ui::ExportInstanceDialog>())
    , m_instance(instance)
    , m_root(instance->instanceRoot())
    , m_name(instance->name())
    , m_files(instance)
{
    m_ui->setupUi(this);
    m_ui->buttonBox->button(QDialogButtonBox::Ok)->setText(tr("OK"));
    m_ui->buttonBox->button(QDialogButtonBox::Cancel)->setText(tr("Cancel"));
    m_files.showIn(m_ui->treeView, m_root);
}

ExportInstanceDialog::~ExportInstanceDialog() = default;

void ExportInstanceDialog::done(int result)
{
    // Runs for every result, so the choice of files is saved on Cancel too.
    m_files.saveIgnoreFile();
    // The result of the export replaces Accepted, so the dialog counts as rejected if the player
    // chooses no archive.
    Dialog::done(result == Accepted ? doExport() : result);
}

int ExportInstanceDialog::doExport()
{
    const QString archive = askForArchive();
    if (archive.isEmpty())
        return Rejected;

    if (m_instance) { // the instance may have been deleted
        m_instance->saveNow();
        SaveIcon(m_instance);
    }
    QList<QFileInfo> files;
    const auto isLeftOut = [this](const QFileInfo& file) { return m_files.files().filterFile(file); };
    if (!BWRZip::collectFileListRecursively(m_root, {}, &files, isLeftOut)) {
        CustomMessageBox::showMessage(parentWidget(), tr("Error"), tr("Unable to export instance"),
                                      QMessageBox::Warning);
        return Rejected;
    }
    files.removeAll(QFileInfo(archive)); // an older export that is replaced
    return pack(archive, files);
}

QString ExportInstanceDialog::askForArchive()
{
    return FileDialogs::chooseSavePath(
        {.parent = this, .purpose = "export", .caption = tr("Export %1").arg(m_name), .filter = tr("Zip") + " (*.zip)"},
        {.title = m_name, .ending = ".zip"});
}

int ExportInstanceDialog::pack(const QString& archive, const QList<QFileInfo>& files)
{
    auto task = std::make_unique<BWRZip::ExportToZipTask>(archive, QDir(m_root), files, QString(), true);
    // The list was made earlier, so a file on it can be gone when its turn comes.
    task->setFilesMayVanish(true);
    // This dialog closes at once, so the reason is shown over the window behind it.
    connect(task.get(), &Task::failed, this,
            [this](const QString& reason) { CustomMessageBox::showError(parentWidget(), tr("Error"), reason); });
    ProgressDialog progress(this);
    progress.setSkipButton(true, tr("Abort"));
    // The task is given away here, so it has to be set up and connected before this line.
    return progress.execWithTask(std::move(task));
}

void SaveIcon(BaseInstance* instance)
{
    const BWRIcon* icon = AppServices::instance()->icons()->icon(instance->iconKey());
    // There may be no icon for the key, or the icon may have no file. Both give an empty path, and
    // nothing is copied.
    const QString file = icon ? icon->getFilePath() : QString();
    if (!file.isEmpty())
        FS::copyFile(file, FS::PathCombine(instance->instanceRoot(), QFileInfo(file).fileName()), {.overwrite = true});
}
