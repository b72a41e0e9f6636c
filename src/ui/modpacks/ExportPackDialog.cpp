// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/modpacks/ExportPackDialog.h"
#include "ui_ExportPackDialog.h"

#include "core/SettingsObject.h"
#include "modpacks/FlamePackExportTask.h"
#include "modpacks/ModrinthPackExportTask.h"
#include "resources/ResourceFolderModel.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/FileDialogs.h"
#include "ui/common/RunWithProgress.h"

#include <QPushButton>

// Asks for the details of a pack and exports an instance for Modrinth or, with any other provider,
// for CurseForge. The fields start with the values from the instance's settings. Closing the
// dialog in any way leads to done(), which saves them first and, if accepted, asks for an archive
// and runs the export task. `m_isForModrinth` decides which fields are shown, saved and passed to
// the task, so these places must agree. `m_files` holds the choice of files and later serves as
// the task's filter.
ExportPackDialog::ExportPackDialog(MinecraftInstance* instance, QWidget* parent, ModPlatform::ResourceProvider provider)
    : Dialog(parent)
    , m_ui(std::make_unique<Ui::ExportPackDialog>())
    , m_instance(instance)
    , m_isForModrinth(provider == ModPlatform::ResourceProvider::Modrinth)
    , m_files(instance)
{
    m_ui->setupUi(this);
    m_ui->buttonBox->button(QDialogButtonBox::Ok)->setText(tr("OK"));
    m_ui->buttonBox->button(QDialogButtonBox::Cancel)->setText(tr("Cancel"));

    SettingsObject* const settings = instance->settings();
    // exportPack() uses this name if the field is left empty.
    m_ui->name->setPlaceholderText(instance->name());
    m_ui->name->setText(settings->get("ExportName").toString());
    m_ui->version->setText(settings->get("ExportVersion").toString());
    m_ui->optionalFiles->setChecked(settings->get("ExportOptionalFiles").toBool());
    m_isForModrinth ? setUpModrinth() : setUpCurseForge();
    setUpFiles();

    // textEdited is emitted only for the player's own changes, so the text loaded above needs the
    // direct call below.
    connect(m_ui->version, &QLineEdit::textEdited, this, &ExportPackDialog::validate);
    validate();
}

ExportPackDialog::~ExportPackDialog() = default;

void ExportPackDialog::setUpCurseForge()
{
    setWindowTitle(tr("Export CurseForge Pack"));
    m_ui->summaryLabel->hide();
    m_ui->summary->hide();

    SettingsObject* const settings = m_instance->settings();
    m_ui->author->setText(settings->get("ExportAuthor").toString());
    const int recommended = settings->get("ExportRecommendedRAM").toInt();
    // Suggests the instance's own limit, but at most 12288: a limit of 8192 is kept, while 16384
    // becomes 12288.
    const int own = std::min(settings->get("MaxMemAlloc").toInt(), 12 * 1024);
    // Without a positive stored value the box is unchecked, and the number beside it is only a
    // suggestion.
    m_ui->recommendedMemoryCheckBox->setChecked(recommended > 0);
    m_ui->recommendedMemory->setValue(recommended > 0 ? recommended : own);
}

void ExportPackDialog::setUpModrinth()
{
    setWindowTitle(tr("Export Modrinth Pack"));
    m_ui->authorLabel->hide();
    m_ui->author->hide();
    m_ui->recommendedMemoryWidget->hide();
    m_ui->summary->setPlainText(m_instance->settings()->get("ExportSummary").toString());
}

/// Hides the launcher's metadata files of mods, which no platform supports in its packs.
void ExportPackDialog::setUpFiles()
{
    FileIgnoreProxy& files = m_files.files();
    files.ignoredSuffixes().append(".pw.toml");
    for (const ResourceFolderModel* list : m_instance->resourceLists()) {
        // If the metadata lies in the same folder as the resources, ignoring that folder would
        // hide the resources too. The suffix above covers this case.
        if (list && list->indexDir().exists() && list->indexDir() != list->dir())
            files.ignoredPaths().insert(files.relPath(list->indexDir().absolutePath()));
    }
    // Comes last, so that the rules above already apply when the files are shown.
    m_files.showIn(m_ui->files, m_instance->gameRoot());
}

void ExportPackDialog::validate()
{
    // Only Modrinth packs require a version here.
    const bool isComplete = !m_isForModrinth || !m_ui->version->text().isEmpty();
    m_ui->buttonBox->button(QDialogButtonBox::Ok)->setEnabled(isComplete);
}

void ExportPackDialog::done(int result)
{
    // Also saves when the player cancels, so the entries are there the next time.
    save();
    // If the export is cancelled or fails, the dialog stays open and the player can try again.
    if (result != Accepted || exportPack())
        Dialog::done(result);
}

void ExportPackDialog::save()
{
    m_files.saveIgnoreFile();
    if (!m_instance || !m_instance->isFolderStillPresent()) // otherwise saving would create the folder again
        return;
    SettingsObject* const settings = m_instance->settings();
    settings->suspendSave();
    // The guard also resumes saving at the early return for Modrinth below. Without it, the
    // settings would stay suspended.
    const auto resume = qScopeGuard([settings] { settings->resumeSave(); });
    // Stores the text as typed, not the placeholder, so an empty field follows the instance's name
    // if that changes later.
    settings->set("ExportName", m_ui->name->text());
    settings->set("ExportVersion", m_ui->version->text());
    settings->set("ExportOptionalFiles", m_ui->optionalFiles->isChecked());
    if (m_isForModrinth) {
        settings->set("ExportSummary", m_ui->summary->toPlainText());
        return;
    }
    settings->set("ExportAuthor", m_ui->author->text());
    // An unchecked box removes the stored value, so the number that is still in the field is not
    // kept as a recommendation.
    if (m_ui->recommendedMemoryCheckBox->isChecked())
        settings->set("ExportRecommendedRAM", m_ui->recommendedMemory->value());
    else
        settings->reset("ExportRecommendedRAM");
}

bool ExportPackDialog::exportPack()
{
    const QString name = m_ui->name->text().isEmpty() ? m_ui->name->placeholderText() : m_ui->name->text();
    const QString archive = askForArchive(name);
    // No archive was chosen. Returning false keeps the dialog open.
    if (archive.isEmpty())
        return false;
    // Checked only now, as the instance may have been removed while the file dialog was open.
    if (!m_instance) {
        CustomMessageBox::showError(this, tr("Error"), tr("The instance has been removed."));
        return false;
    }
    // The task packs files from the disk, so pending changes have to be written before it starts.
    m_instance->saveNow();
    // The task is owned here and deleted on return, after runWithProgress() has finished with it.
    const std::unique_ptr<Task> task = createTask(name, archive);
    connect(task.get(), &Task::aborted, this, [this] {
        CustomMessageBox::showMessage(this, tr("Task aborted"), tr("The task has been aborted by the user."));
    });
    return runWithProgress(*task, this);
}

QString ExportPackDialog::askForArchive(const QString& name)
{
    // Modrinth packs may also be saved as .zip, but .mrpack is the ending that is proposed.
    return FileDialogs::chooseSavePath(
        {.parent = this,
         .purpose = "export",
         .caption = tr("Export %1").arg(name),
         .filter = m_isForModrinth ? tr("Modrinth pack") + " (*.mrpack *.zip)" : tr("CurseForge pack") + " (*.zip)"},
        {.title = name, .ending = m_isForModrinth ? ".mrpack" : ".zip"});
}

std::unique_ptr<Task> ExportPackDialog::createTask(const QString& name, const QString& archive)
{
    // The filter refers to this dialog, so the task must not outlive it. exportPack() ensures this
    // by running and deleting the task before it returns.
    const auto isLeftOut = [this](const QFileInfo& file) { return m_files.files().filterFile(file); };
    if (m_isForModrinth)
        return std::make_unique<ModrinthPackExportTask>(name, m_ui->version->text(), m_ui->summary->toPlainText(),
                                                        m_ui->optionalFiles->isChecked(), m_instance, archive,
                                                        isLeftOut);
    // Without the check mark the task gets 0, even if the field shows 4096.
    const bool recommendsMemory = m_ui->recommendedMemoryCheckBox->isChecked();
    return std::make_unique<FlamePackExportTask>(
        FlamePackExportOptions{.name = name,
                               .version = m_ui->version->text(),
                               .author = m_ui->author->text(),
                               .optionalFiles = m_ui->optionalFiles->isChecked(),
                               .instance = m_instance,
                               .output = archive,
                               .filter = isLeftOut,
                               .recommendedRam = recommendsMemory ? m_ui->recommendedMemory->value() : 0});
}
