// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ResourceUpdateDialog.h"
#include "ui_ReviewMessageBox.h"

#include "core/AppServices.h"
#include "core/SettingsObject.h"
#include "core/StringUtils.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"
#include "modplatform/FlameAPI.h"
#include "resources/EnsureMetadataTask.h"
#include "resources/FlameCheckUpdate.h"
#include "resources/GetModDependenciesTask.h"
#include "resources/ModFolderModel.h"
#include "resources/ModrinthCheckUpdate.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/Markdown.h"
#include "ui/common/RunWithProgress.h"
#include "ui/common/TextBrowser.h"
#include "ui/download/ChooseProviderDialog.h"
#include "ui/download/ScrollMessageBox.h"

using ModPlatform::ResourceProvider;

namespace {

// Checks installed resources for newer versions and fills the tree with one row per update or
// missing dependency. `checkCandidates` drives the stages in a fixed order: the metadata tells
// which platform knows a file, the check collects updates and failures, one question covers what
// was skipped, and the dependency search starts from the newest versions in `m_newest`. The stages
// show progress and questions while events keep running, so the page, the folder and the instance
// may vanish in between, and `shouldStop` is asked again after such waits. `m_updates` ties each
// row to its download, and `getTasks` picks those still checked.
constexpr int changelogType = QTreeWidgetItem::UserType; // the type of the item that shows a changelog

ResourceProvider otherPlatform(ResourceProvider provider)
{
    return provider == ResourceProvider::CurseForge ? ResourceProvider::Modrinth : ResourceProvider::CurseForge;
}

/// CurseForge rejects requests without an API key.
bool isProviderAvailable(ResourceProvider provider)
{
    return provider != ResourceProvider::CurseForge ||
           AppServices::instance()->capabilities().testFlag(AppServices::SupportsFlame);
}

int tasksAtOnce()
{
    return AppServices::instance()->settings()->get("NumberOfConcurrentTasks").toInt();
}

QString asHtml(const QString& text)
{
    // Escapes first. In the reverse order, the inserted break tags would be escaped as well and
    // show up as text.
    return text.toHtmlEscaped().replace('\n', "<br>");
}

} // namespace

ResourceUpdateDialog::ResourceUpdateDialog(QWidget* page, MinecraftInstance* instance, ResourceFolderModel* folder,
                                           const QList<ResourcePtr>& candidates, bool includeDependencies,
                                           const QList<ModPlatform::ModLoaderType>& loaders)
    : ReviewMessageBox(page, tr("Confirm resources to update"))
    , m_page(page)
    , m_instance(instance)
    , m_folder(folder)
    , m_candidates(candidates)
    , m_includesDependencies(includeDependencies)
    , m_loaders(loaders)
{
    resize(800, 600);
    m_ui->explainLabel->setText(tr("You're about to update the following resources:"));
    m_ui->onlyCheckedLabel->setText(tr("Only resources with a check will be updated!"));
    connect(m_ui->modTreeWidget, &QTreeWidget::itemExpanded, this, &ResourceUpdateDialog::showChangelog);
}

ResourceUpdateDialog::Outcome ResourceUpdateDialog::checkCandidates()
{
    // The first stage that returns false skips the later ones, which rely on its results. Without
    // an abort this gives `Reported`, also when the page, the folder or the instance is gone.
    if (!ensureMetadata() || !checkForUpdates() || !confirmSkippedResources() || !findDependencies())
        return m_isAborted ? Outcome::Aborted : Outcome::Reported;
    if (m_updates.isEmpty())
        return reportOutcome();
    sortRows();
    return Outcome::Found;
}

/// Returns `UpToDate` only when no resource was skipped or failed.
ResourceUpdateDialog::Outcome ResourceUpdateDialog::reportOutcome()
{
    // With 10 candidates, 8 of them sent to a platform and 1 of these failed, 7 were checked, and
    // the message says 7 of 10. If nothing was checked and the player has already answered a
    // question about it, no message follows.
    const qsizetype checked = m_askedCount - m_failedChecks.size();
    if (checked == m_candidates.size())
        return Outcome::UpToDate;
    if (checked > 0 || !m_hasAsked)
        CustomMessageBox::showMessage(
            m_page, tr("Update checker"),
            tr("No updates were found. %1 of %2 resources could be checked.").arg(checked).arg(m_candidates.size()));
    return Outcome::Reported;
}

QList<ResourceDownloadTask::Ptr> ResourceUpdateDialog::getTasks() const
{
    QList<ResourceDownloadTask::Ptr> tasks;
    for (int i = 0; i < m_ui->modTreeWidget->topLevelItemCount(); ++i) {
        const QTreeWidgetItem* const row = m_ui->modTreeWidget->topLevelItem(i);
        // A row without a check keeps its entry in `m_updates`, but its download is left out here.
        if (row->checkState(0) == Qt::Checked)
            tasks.append(m_updates.value(row).download);
    }
    return tasks;
}

bool ResourceUpdateDialog::shouldStop() const
{
    // The three `QPointer` members turn null by themselves when their object is deleted, which can
    // happen while a dialog is open.
    return m_isAborted || !m_page || !m_folder || !m_instance;
}

bool ResourceUpdateDialog::isInFolder(const Resource& resource) const
{
    // Compares the objects, not just the ids: if the folder has meanwhile put another object under
    // the same id, the old candidate no longer counts. Needs a folder that still exists, so ask
    // `shouldStop` first.
    return m_folder->find(resource.internalId()).get() == &resource;
}

QList<ResourceUpdateDialog::ResourcePtr> ResourceUpdateDialog::candidatesFrom(ResourceProvider provider) const
{
    QList<ResourcePtr> resources = m_candidates;
    // Works on a copy, as `m_candidates` has to keep owning the resources that `m_failedChecks`
    // points to. Resources that left the folder during an earlier dialog are dropped here.
    resources.removeIf([this, provider](const ResourcePtr& resource) {
        return !resource->metadata() || resource->metadata()->provider != provider || !isInFolder(*resource);
    });
    return resources;
}

/// Runs the task with a progress dialog. Returns false when the check has to end.
bool ResourceUpdateDialog::run(Task& task, const QString& title)
{
    execWithProgress(task, m_page, title);
    // Overwrites the flag of the previous task. No abort gets lost by this, as the callers end the
    // check at the first false.
    m_isAborted = task.wasAborted();
    return !shouldStop();
}

/// Like `run`, but a failed task ends the check, too, and the player sees the error.
bool ResourceUpdateDialog::runAndReport(Task& task, const QString& title)
{
    if (!run(task, title))
        return false;
    if (!task.wasSuccessful())
        CustomMessageBox::showError(m_page, tr("Error"), task.failReason());
    else if (const QStringList warnings = task.warnings(); !warnings.isEmpty())
        // Waits until the player has closed the box, which the next dialog would cover.
        CustomMessageBox::plain(m_page, tr("Warnings"), warnings.join('\n'), QMessageBox::Warning)->exec();
    // The warning box has run its own event loop, so the state is checked once more.
    return task.wasSuccessful() && !shouldStop();
}

bool ResourceUpdateDialog::ensureMetadata()
{
    // Searches in two passes. The first asks the platform chosen for each file and leaves those
    // without a match in `unknown`. The second asks the other platform, where the player allowed
    // it.
    QList<Lookup> unknown = chooseProviders();
    if (!generateMetadata(unknown))
        return false;
    QList<Lookup> elsewhere;
    for (const Lookup& lookup : std::as_const(unknown)) {
        // A file not found on Modrinth is tried on CurseForge only with an API key, otherwise it
        // goes straight to `m_unknown`. The first error message travels along, so it is still
        // there if the second platform reports none.
        if (lookup.triesOtherProvider && isProviderAvailable(otherPlatform(lookup.provider)))
            elsewhere.append({lookup.resource, otherPlatform(lookup.provider), false, lookup.failure});
        else
            m_unknown.append(lookup);
    }
    const bool isDone = generateMetadata(elsewhere);
    m_unknown += elsewhere;
    return isDone;
}

QList<ResourceUpdateDialog::Lookup> ResourceUpdateDialog::chooseProviders()
{
    QList<Lookup> lookups;
    ChooseProviderDialog::Choice choice;
    for (const ResourcePtr& resource : m_candidates) {
        // Such a folder is never looked up and does not appear in the question about skipped
        // resources, but it still counts as unchecked in `reportOutcome`.
        if (resource->metadata() || resource->type() == ResourceType::FOLDER)
            continue;
        // Once the player has confirmed an answer for the remaining files, `choice` keeps it and
        // the loop asks no more.
        if (!choice.confirmRemaining) {
            ChooseProviderDialog question(m_page);
            question.setDescription(
                tr("The resource '%1' does not have a metadata yet. We need to generate it in order to track relevant "
                   "information on how to update this mod. To do this, please select a mod provider which we can "
                   "use to check for updates for this mod.")
                    .arg(resource->name()));
            const bool isSkipped = question.exec() != Accepted;
            m_hasAsked = true;
            choice = question.choice();
            // Only ends the questions. The files gathered so far are still looked up, unless
            // `shouldStop` holds.
            if (shouldStop() || choice.skipRemaining)
                break;
            if (isSkipped)
                continue;
        }
        lookups.append({resource, choice.provider, choice.tryOtherProviders});
    }
    return lookups;
}

/// Looks up the files on their platforms, and removes those with a match from `lookups`.
bool ResourceUpdateDialog::generateMetadata(QList<Lookup>& lookups)
{
    if (shouldStop() || lookups.isEmpty())
        return !shouldStop();
    ConcurrentTask search("Looking for metadata", 1); // continues after an unreadable file, unlike a `SequentialTask`
    QMap<ResourceProvider, Task::Ptr> tasks;
    // Makes at most one task per platform, and none for a platform without files, so `tasks` has
    // an entry for exactly the platforms that occur in `lookups`.
    for (const auto provider : {ResourceProvider::Modrinth, ResourceProvider::CurseForge}) {
        QList<Resource*> resources;
        for (const Lookup& lookup : std::as_const(lookups)) {
            if (lookup.provider == provider)
                resources.append(lookup.resource.get());
        }
        if (resources.isEmpty())
            continue;
        const auto task = makeShared<EnsureMetadataTask>(resources, m_folder->indexDir(), provider);
        // The folder is the receiver, so the connection ends with it and the captured plain
        // pointer is not used afterwards.
        connect(task.get(), &EnsureMetadataTask::metadataReady, m_folder.get(),
                [folder = m_folder.get()](Resource* resource) { folder->onMetadataChanged(*resource); });
        // The hashing task is added before the task that needs the hashes. With one task at a
        // time, it has ended when the other starts.
        search.addTask(task->getHashingTask());
        search.addTask(task);
        tasks.insert(provider, task);
    }
    if (!run(search, tr("Generating metadata...")))
        return false;

    // Success is read from the resource itself: a match has given it metadata by now. Files that
    // left the folder meanwhile are dropped too, without being reported.
    lookups.removeIf([this](const Lookup& it) { return it.resource->metadata() || !isInFolder(*it.resource); });
    for (Lookup& lookup : lookups) {
        // The remaining lookups are a subset of those the tasks were made from, so their platform
        // is always in `tasks`.
        const Task& task = *tasks[lookup.provider];
        const QString failure = task.wasSuccessful() ? task.warnings().join('\n') : task.failReason();
        // An empty message must not replace the one from the first pass, which `describeUnknown`
        // shows later.
        if (!failure.isEmpty())
            lookup.failure = failure;
    }
    return true;
}

bool ResourceUpdateDialog::checkForUpdates()
{
    const QList<Version> games{Version(m_instance->getPackProfile()->getComponentVersion("net.minecraft"))};
    const QList<ResourcePtr> fromModrinth = candidatesFrom(ResourceProvider::Modrinth);
    const QList<ResourcePtr> fromCurseForge = candidatesFrom(ResourceProvider::CurseForge);
    // Counts only what is sent to a platform. The difference to `m_candidates` is what
    // `reportOutcome` treats as not checked.
    m_askedCount = fromModrinth.size() + fromCurseForge.size();
    QList<shared_qobject_ptr<CheckUpdateTask>> checks;
    if (!fromModrinth.isEmpty())
        checks.append(makeShared<ModrinthCheckUpdate>(fromModrinth, games, m_loaders, m_folder));
    if (!fromCurseForge.isEmpty())
        checks.append(makeShared<FlameCheckUpdate>(fromCurseForge, games, m_loaders, m_folder));
    // Not an error: the next stage still has to tell the player about the files in `m_unknown`.
    if (checks.isEmpty())
        return true;

    SequentialTask all("Checking for updates");
    for (const auto& check : std::as_const(checks)) {
        // Failures of single resources arrive by this signal while the task runs. They are
        // collected for one common question instead of ending the check.
        connect(check.get(), &CheckUpdateTask::checkFailed, this,
                [this](const Resource* resource, const QString& reason, const QUrl& address) {
                    qDebug() << resource->name() << "failed to check for updates!";
                    m_failedChecks.append({resource, reason, address});
                });
        all.addTask(check);
    }
    if (!runAndReport(all, tr("Checking for updates...")))
        return false;
    // Orders the failures of both platforms by name for the question that follows.
    std::ranges::sort(m_failedChecks, {}, [](const FailedCheck& failed) { return failed.resource->name(); });
    for (const auto& check : std::as_const(checks)) {
        for (const CheckUpdateTask::Update& update : check->getUpdates()) {
            qDebug().noquote() << QString("Mod %1 has an update available!").arg(update.name);
            appendUpdate(update);
        }
        // Gathers the versions from which `findDependencies` starts its search.
        m_newest += check->getDependencies();
    }
    return true;
}

QString ResourceUpdateDialog::describeUnknown() const
{
    const QString notFound = tr("Couldn't find a valid version on the selected mod provider(s)");
    QString list;
    for (const Lookup& lookup : m_unknown)
        list += tr("Mod name: %1<br>File name: %2<br>Reason: %3<br><br>")
                    .arg(asHtml(lookup.resource->name()), asHtml(lookup.resource->fileInfo().fileName()),
                         asHtml(lookup.failure.isEmpty() ? notFound : lookup.failure));
    return list;
}

QString ResourceUpdateDialog::describeFailedChecks() const
{
    QString list;
    for (const auto& [resource, reason, address] : m_failedChecks) {
        list += tr("Mod name: %1").arg(asHtml(resource->name())) + "<br>";
        if (!reason.isEmpty())
            list += tr("Reason: %1").arg(asHtml(reason)) + "<br>";
        // The placeholder occurs twice in the link, as its target and as its text, and one `arg`
        // call fills both.
        if (!address.isEmpty())
            list += tr("Possible solution: Getting the latest version manually:<br>%1<br>")
                        .arg(QString("<a href=\"%1\">%1</a>").arg(address.toString().toHtmlEscaped()));
        list += "<br>";
    }
    return list;
}

/// Asks once about all resources that were not checked. Without a network, that is every one.
bool ResourceUpdateDialog::confirmSkippedResources()
{
    if (m_unknown.isEmpty() && m_failedChecks.isEmpty())
        return true;
    QString title = tr("Metadata generation failed");
    QString text = tr("Could not generate metadata for the following resources:<br>"
                      "Do you wish to proceed without those resources?");
    QString option;
    // When both kinds of problems occur, this title and text win, while the list shows both. The
    // option is offered only here, as `disableFailedInFolder` acts on failed checks and not on
    // files without metadata.
    if (!m_failedChecks.isEmpty()) {
        title = tr("Failed to check for updates");
        text = tr("Could not check or get the following resources for updates:<br>"
                  "Do you wish to proceed without those resources?");
        option = tr("Disable unavailable mods");
    }
    ScrollMessageBox question(m_page, title, text, describeFailedChecks() + describeUnknown(), option);
    m_hasAsked = true;
    // Declining counts as an abort, so `checkCandidates` returns `Aborted` rather than `Reported`.
    m_isAborted = question.exec() != Accepted;
    if (shouldStop())
        return false;
    // Takes effect at once, before the updates are shown. Cancelling the dialog later does not
    // enable these resources again.
    if (question.isOptionChecked())
        disableFailedInFolder();
    return true;
}

void ResourceUpdateDialog::disableFailedInFolder()
{
    QStringList ids;
    for (const FailedCheck& failed : std::as_const(m_failedChecks)) {
        // Passing ids alone could disable another object that now has the same id, so resources no
        // longer in the folder are left out.
        if (isInFolder(*failed.resource))
            ids.append(failed.resource->internalId());
    }
    m_folder->enableResources(ids, EnableAction::DISABLE);
}

bool ResourceUpdateDialog::findDependencies()
{
    // The cast gives null for a folder of any other kind, and the stage then counts as done.
    auto* const mods = qobject_cast<ModFolderModel*>(m_folder);
    if (!m_includesDependencies || !mods ||
        AppServices::instance()->settings()->get("ModDependenciesDisabled").toBool())
        return true;
    GetModDependenciesTask search(*m_instance, mods, m_newest);
    // The changelogs have to be complete before the rows are made, as each row stores its own copy
    // of the text.
    if (!runAndReport(search, tr("Checking for dependencies...")) || !fetchChangelogs(search.getDependencies()))
        return false;

    const auto details = search.getExtraInfo();
    for (const PackDependency::Ptr& found : search.getDependencies()) {
        const ModPlatform::IndexedVersion& version = found->version;
        // A project without an entry gets default values, so it has no requirers.
        const auto& [mayBeInstalled, requiredBy] = details.value(version.projectId.toString());
        const auto download = makeShared<ResourceDownloadTask>(found->pack, version, m_folder, true, "dependency");
        const Resource* const installed = download->findSimilar(); // installed from the other platform
        // A dependency that may be installed already starts without a check, and is downloaded
        // only if the player sets it.
        appendUpdate({.name = found->pack->name,
                      .oldVersion = installed ? describe(*installed) : tr("Not installed"),
                      .newVersion = versionNumberOrName(version),
                      .newVersionType = version.versionType,
                      .changelog = version.changelog,
                      .provider = found->pack->provider,
                      .download = download,
                      .enabled = !mayBeInstalled},
                     requiredBy);
    }
    return true;
}

/// Loads the changelogs that CurseForge sends separately. They stay empty when their request fails.
bool ResourceUpdateDialog::fetchChangelogs(const QList<PackDependency::Ptr>& dependencies)
{
    ConcurrentTask requests("Changelogs", tasksAtOnce());
    bool isNeeded = false;
    for (const PackDependency::Ptr& found : dependencies) {
        if (found->pack->provider != ResourceProvider::CurseForge)
            continue;
        const auto request =
            FlameAPI::requestModFileChangelog(found->version.projectId.toInt(), found->version.fileId.toInt());
        request->setAskRetry(false);
        // Captures the request as a plain pointer, since a shared one held by its own connection
        // would keep it alive. The text is written into the shared dependency, where
        // `findDependencies` reads it afterwards.
        connect(request.get(), &Task::succeeded, this,
                [found, request = request.get()] { found->version.changelog = request->answer()["data"].toString(); });
        requests.addTask(request);
        isNeeded = true;
    }
    // Uses `run`, so a failed request does not end the check, but an abort does. Without requests,
    // no progress dialog appears.
    return !isNeeded || run(requests, tr("Checking for dependencies..."));
}

void ResourceUpdateDialog::appendUpdate(const CheckUpdateTask::Update& update, const QStringList& requirers)
{
    QTreeWidgetItem* const row = appendRow(update.name, update.enabled);
    // Sorting moves the items without replacing them, so their addresses remain valid keys.
    m_updates.insert(row, update);

    const QString provider = ModPlatform::ProviderCapabilities::readableName(update.provider);
    appendDetail(row, tr("Provider: %1").arg(provider), provider);
    appendDetail(row, tr("Old version: %1").arg(update.oldVersion), update.oldVersion);
    appendDetail(row, tr("New version: %1").arg(update.newVersion), update.newVersion);
    if (update.newVersionType) {
        const QString type = update.newVersionType->toString();
        appendDetail(row, tr("New Version Type: %1").arg(type), type);
    }
    appendRequirers(row, requirers);
    const QString title = tr("Changelog of the latest version");
    // This empty child lets the title be expanded and marks the place for the text.
    // `showChangelog` recognizes it by its type.
    auto* const changelog = new QTreeWidgetItem(appendDetail(row, title, title), changelogType);
    // Keeps the raw text, which `copyCurrent` puts on the clipboard when this item is the current
    // one.
    changelog->setData(0, Qt::UserRole, update.changelog);
}

void ResourceUpdateDialog::sortRows()
{
    QTreeWidget* const tree = m_ui->modTreeWidget;
    tree->sortItems(0, Qt::AscendingOrder);
    // Descending order puts the English details in a useful sequence: Required by, Provider, Old
    // version, New version, and the changelog last.
    for (int i = 0; i < tree->topLevelItemCount(); ++i)
        tree->topLevelItem(i)->sortChildren(0, Qt::DescendingOrder);
    // Opens the rows but not the changelog titles below them, so no changelog is created yet.
    tree->expandToDepth(0);
}

/// Creates the text of a changelog when its row is first expanded, as there may be hundreds.
void ResourceUpdateDialog::showChangelog(QTreeWidgetItem* item)
{
    // The signal also comes for the rows of the updates and for lists of requirers. Their first
    // child has another type, so they are ignored. An existing widget means that the title was
    // expanded before.
    QTreeWidgetItem* const place = item->child(0);
    if (!place || place->type() != changelogType || m_ui->modTreeWidget->itemWidget(place, 0))
        return;
    // `item` is the changelog title, so its parent is the row that serves as key in `m_updates`.
    const CheckUpdateTask::Update update = m_updates.value(item->parent());
    auto* const text = new TextBrowser;
    // Modrinth changelogs are converted from Markdown, while those of CurseForge are used as HTML.
    text->setHtml(StringUtils::htmlListPatch(
        update.provider == ResourceProvider::Modrinth ? markdownToHTML(update.changelog) : update.changelog));
    // The tree takes ownership of the browser.
    m_ui->modTreeWidget->setItemWidget(place, 0, text);
}
