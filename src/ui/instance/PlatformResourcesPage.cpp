// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/PlatformResourcesPage.h"
#include "ui_ExternalResourcesPage.h"

#include "core/AppServices.h"
#include "core/InheritedText.h"
#include "core/SettingsObject.h"
#include "game/MinecraftInstance.h"
#include "resources/ManagedFiles.h"
#include "tasks/ConcurrentTask.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/InstanceGuards.h"
#include "ui/common/RunWithProgress.h"
#include "ui/download/ResourceDownloadDialog.h"
#include "ui/download/ResourceUpdateDialog.h"

#include <QEvent>
#include <QMenu>

// Connects the actions of a resource page to dialogs that produce download tasks, and then runs
// these tasks. Downloads and version changes go through `open`, updates through `updateResources`,
// and both paths end in `download`. There, tasks that would replace files of an official pack are
// dropped, and failed ones are offered for a retry. What differs between resource kinds, such as
// texts, dialogs and loaders, comes from `m_kind`. Many steps here let events run, during which
// the page may be deleted, so a `QPointer` is checked before members are used again.
PlatformResourcesPage::PlatformResourcesPage(MinecraftInstance* instance, ResourceFolderModel* model, const Kind& kind,
                                             QWidget* parent)
    : ExternalResourcesPage(instance, model, parent), m_updateMenu(new QMenu(this)), m_kind(kind)
{
    // Fills the update menu, whose first entry the retranslator below needs.
    setUpActions();
    addRetranslator([this] {
        // Calls the function anew on each run, so that the texts follow a change of language.
        const Texts texts = m_kind.texts();
        m_ui->actionDownloadItem->setText(texts.download);
        m_ui->actionDownloadItem->setToolTip(texts.downloadToolTip);
        m_ui->actionUpdateItem->setToolTip(texts.updateToolTip);
        m_ui->actionChangeVersion->setToolTip(texts.changeVersionToolTip);
        // The entry is created without a text in `setUpActions` and takes that of the toolbar
        // action here.
        m_updateMenu->actions().first()->setText(m_ui->actionUpdateItem->text());
    });
}

QString PlatformResourcesPage::translated(const char* text) const
{
    return inheritedText(text, m_kind.page);
}

void PlatformResourcesPage::setUpActions()
{
    // Drops the `checked` flag of `triggered`, which would otherwise arrive as
    // `includeDependencies` if the signal were connected to `updateResources` directly.
    const auto update = [this] { updateResources(false); };
    connect(m_ui->actionDownloadItem, &QAction::triggered, this, &PlatformResourcesPage::downloadResources);
    connect(m_ui->actionUpdateItem, &QAction::triggered, this, update);
    connect(m_ui->actionChangeVersion, &QAction::triggered, this, &PlatformResourcesPage::changeVersion);
    connect(m_ui->actionResetItemMetadata, &QAction::triggered, this, &PlatformResourcesPage::deleteSelectedMetadata);

    // Has to stay the first entry, as the retranslator in the constructor finds it by its
    // position.
    connect(m_updateMenu->addAction(QString()), &QAction::triggered, this, update);
    m_updateMenu->addAction(m_ui->actionResetItemMetadata);
    m_ui->actionUpdateItem->setMenu(m_updateMenu);

    m_ui->actionDownloadItem->setEnabled(true);
    // Each action goes directly before the same one, so they end up in the order of this list:
    // download, update, change version, add.
    for (QAction* action : {m_ui->actionDownloadItem, m_ui->actionUpdateItem, m_ui->actionChangeVersion})
        m_ui->actionsToolbar->insertActionBefore(m_ui->actionAddItem, action);
}

/// Updates the actions again, as enabling the page also enables its menus, and with them their actions.
void PlatformResourcesPage::changeEvent(QEvent* event)
{
    ExternalResourcesPage::changeEvent(event);
    if (event->type() == QEvent::EnabledChange)
        updateActions();
}

void PlatformResourcesPage::downloadResources()
{
    if (ensureRequiredLoader())
        open(m_kind.createDialog(this, false));
}

void PlatformResourcesPage::changeVersion()
{
    if (!ensureCanUpdate())
        return;
    const QList<Resource*> selected = m_model->selectedResources(selectedRows());
    // A version change needs exactly one resource, and its metadata tells the dialog which one to
    // look for. Anything else ends without a message.
    if (selected.size() != 1 || !selected.first()->metadata())
        return;
    // With one resource selected, an empty result means that this resource is managed by the
    // official pack.
    if (withoutManaged(selected).isEmpty()) {
        tell(managedFilesNotice());
        return;
    }
    // The dialog is told to skip its initial search, as the next line gives it the resource to
    // show.
    DownloadDialog* const dialog = m_kind.createDialog(this, true);
    dialog->setResourceMetadata(*selected.first()->metadata());
    open(dialog);
}

void PlatformResourcesPage::deleteSelectedMetadata()
{
    const QItemSelection selected = selection(); // follows the rows during the question
    const qsizetype count = m_model->selectedResources(selected.indexes()).size();
    // One resource is reset without a question, two or more only after a confirmation. With none
    // selected, nothing happens.
    if (count == 1 ||
        (count > 1 && CustomMessageBox::confirm(this, translated("Confirm Removal"),
                                                m_kind.texts().confirmReset.arg(count), QMessageBox::Warning)))
        m_model->deleteMetadata(selected.indexes());
}

bool PlatformResourcesPage::ensureCanUpdate()
{
    // Comes first, so a player who lacks the loader is not also told about disabled metadata.
    if (!ensureRequiredLoader())
        return false;
    const bool isPossible = !AppServices::instance()->settings()->get("ModMetadataDisabled").toBool();
    if (!isPossible)
        CustomMessageBox::showError(this, translated("Error"), m_kind.texts().metadataDisabled);
    return isPossible;
}

void PlatformResourcesPage::updateResources(bool includeDependencies)
{
    if (!ensureCanUpdate())
        return;
    if (m_instance->isRunning() && !CustomMessageBox::confirm(this, translated("Confirm Update"),
                                                              m_kind.texts().runningWarning, QMessageBox::Warning))
        return;
    // Read after the question, as the model may change while that is open and these are plain
    // pointers.
    const QList<Resource*> selected = m_model->selectedResources(selectedRows());
    // Without a selection, the update covers the whole folder.
    const QList<Resource*> wanted = selected.isEmpty() ? m_model->allResources() : selected;
    const QList<ResourcePtr> candidates = withoutManaged(wanted);
    // Everything wanted is managed, for example three of three selected files. An empty folder
    // does not count as this case and goes on to the check.
    if (candidates.isEmpty() && !wanted.isEmpty()) {
        tell(managedFilesNotice());
        return;
    }

    // Becomes null if the page is deleted while the check or the dialog lets events run.
    const QPointer page(this);
    ResourceUpdateDialog dialog(this, static_cast<MinecraftInstance*>(m_instance), m_model, candidates,
                                includeDependencies, m_kind.loaders());
    const ResourceUpdateDialog::Outcome outcome = dialog.checkCandidates();
    if (!page)
        return;
    if (outcome == ResourceUpdateDialog::Outcome::Aborted)
        CustomMessageBox::showMessage(this, translated("Aborted"), m_kind.texts().aborted, QMessageBox::Warning);
    else if (outcome == ResourceUpdateDialog::Outcome::UpToDate)
        tell(textForUpToDate(candidates, !selected.isEmpty()) +
             (candidates.size() < wanted.size() ? '\n' + managedFilesNotice() : QString()));
    else if (outcome == ResourceUpdateDialog::Outcome::Found && dialog.exec() == QDialog::Accepted && page)
        download(dialog.getTasks());
}

QList<PlatformResourcesPage::ResourcePtr> PlatformResourcesPage::withoutManaged(const QList<Resource*>& resources) const
{
    // Converts to false if there is no official pack, and then no file counts as managed.
    const auto managed = ManagedFiles::ofOfficialPack(*m_instance);
    QList<ResourcePtr> others;
    for (const Resource* resource : resources) {
        // Exchanges the plain pointer for a shared one, which keeps the resource alive during the
        // update even if the model drops it.
        if (!managed || !managed->isManaged(resource->fileInfo().absoluteFilePath()))
            others.append(m_model->find(resource->internalId()));
    }
    return others;
}

QString PlatformResourcesPage::managedFilesNotice()
{
    return tr("The official pack keeps its files up to date.");
}

QString PlatformResourcesPage::textForUpToDate(const QList<ResourcePtr>& checked, bool wereSelected) const
{
    // A single checked resource is named, whether it was selected or is the only one left in the
    // folder after leaving out managed files.
    if (checked.size() == 1)
        return translated("'%1' is up-to-date! :)").arg(checked.first()->name());
    const Texts texts = m_kind.texts();
    return wereSelected ? texts.selectedAreUpToDate : texts.allAreUpToDate;
}

void PlatformResourcesPage::tell(const QString& text)
{
    CustomMessageBox::showMessage(this, translated("Update checker"), text, QMessageBox::NoIcon);
}

void PlatformResourcesPage::open(DownloadDialog* dialog)
{
    // The tasks are fetched at once, while the dialog still exists, and only the download waits.
    // The page is the context of both the connection and the queued call, so neither runs after
    // its deletion.
    connect(dialog, &QDialog::accepted, this, [this, dialog] {
        // Queued, so that the dialog is closed before the player waits for the downloads.
        QMetaObject::invokeMethod(
            this, [this, downloads = dialog->getTasks()] { download(downloads); }, Qt::QueuedConnection);
    });
    // Returns at once, unlike `exec`, so the result arrives through the signal above.
    dialog->open();
}

/// Whether the download would replace a managed file.
bool PlatformResourcesPage::replaces(const ManagedFiles& managed, const ResourceDownloadTask& download) const
{
    // Finds a managed file that the download would replace although the new file has another name,
    // such as one with a different version in it.
    const auto isReplaced = [&](const Resource* resource) {
        return managed.isManaged(resource->fileInfo().absoluteFilePath()) && download.isSimilar(*resource);
    };
    // Checks the target path first, which also covers a managed file that the model does not list.
    return managed.isManaged(m_model->dir().absoluteFilePath(download.version().fileName)) ||
           std::ranges::any_of(m_model->allResources(), isReplaced);
}

void PlatformResourcesPage::download(QList<ResourceDownloadTask::Ptr> downloads)
{
    const auto managed = ManagedFiles::ofOfficialPack(*m_instance);
    // `removeIf` returns how many tasks it dropped. The notice about them waits until the other
    // downloads are done.
    const bool hadManaged =
        managed && downloads.removeIf([&](const auto& task) { return replaces(*managed, *task); }) > 0;
    const QPointer page(this);
    // With five downloads of which two fail, a retry runs only these two. The test for an empty
    // list has to come first: `runDownloads` returns an empty list when the page was deleted, and
    // then neither `m_instance` nor `this` may be used.
    while (!downloads.isEmpty() && !refuseDuringUpdate(*m_instance, this)) { // an update may begin before a retry
        downloads = runDownloads(downloads);
        if (!downloads.isEmpty() && !confirmRetry(downloads))
            break;
    }
    if (page && hadManaged)
        tell(managedFilesNotice());
}

/// Returns the failed downloads, or none if the player has aborted them.
QList<ResourceDownloadTask::Ptr> PlatformResourcesPage::runDownloads(const QList<ResourceDownloadTask::Ptr>& downloads)
{
    ConcurrentTask all(m_kind.downloads,
                       AppServices::instance()->settings()->get("NumberOfConcurrentDownloads").toInt());
    for (const ResourceDownloadTask::Ptr& task : downloads)
        all.addTask(task);
    const QPointer page(this);
    execWithProgress(all, this);
    if (!page)
        return {};

    // Comes before the check for an abort, so that files finished until then are listed too.
    m_model->update();
    // The empty list ends the loop in `download`, so an abort does not lead to the question about
    // a retry.
    if (all.wasAborted()) {
        CustomMessageBox::showMessage(this, translated("Aborted"), translated("Download stopped by user."));
        return {};
    }
    QList<ResourceDownloadTask::Ptr> failed = downloads;
    failed.removeIf([](const auto& task) { return task->wasSuccessful(); });
    return failed;
}

/// Asks once about all failed downloads. Without a network, that is every one.
bool PlatformResourcesPage::confirmRetry(const QList<ResourceDownloadTask::Ptr>& failed)
{
    constexpr qsizetype maxLines = 10;
    QStringList lines;
    // `first` must not be asked for more elements than there are, hence the minimum. Twelve
    // failures give ten lines and then "…", three give three lines.
    for (const ResourceDownloadTask::Ptr& task : failed.first(std::min(failed.size(), maxLines)))
        lines.append(task->pack()->name + ": " + task->failReason());
    if (failed.size() > maxLines)
        lines.append("…");
    return CustomMessageBox::plain(this, translated("Error"), lines.join('\n'), QMessageBox::Critical,
                                   QMessageBox::Retry | QMessageBox::Cancel, QMessageBox::Retry)
               ->exec() == QMessageBox::Retry;
}
