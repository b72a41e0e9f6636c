// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/download/ResourceDownloadDialog.h"

#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "core/SettingsObject.h"
#include "game/MinecraftInstance.h"
#include "game/PackProfile.h"
#include "modplatform/ModrinthAPI.h"
#include "modplatform/Packwiz.h"
#include "resources/GetModDependenciesTask.h"
#include "resources/ModFolderModel.h"
#include "resources/PackFolderModels.h"
#include "ui/common/CustomMessageBox.h"
#include "ui/common/PageContainer.h"
#include "ui/common/RunWithProgress.h"
#include "ui/download/FlamePages.h"
#include "ui/download/ModrinthPages.h"
#include "ui/download/ReviewMessageBox.h"

#include <QDialogButtonBox>
#include <QPushButton>
#include <QVBoxLayout>

namespace ResourceDownload {

namespace {

using ExtraInfos = QHash<QString, GetModDependenciesTask::ExtraInfo>;

// Builds the dialogs for choosing downloads, whose classes differ only in the `Kind` they pass to
// the shared base. The pages hold the choices, and `getTasks` gathers them anew from the pages'
// models at each call, so `addResource` and `removeResource` change the pages and then refresh the
// OK button. `confirm` looks up dependencies, adds them as further choices, shows the review and
// takes back what was declined before it accepts. Progress and message boxes run event loops in
// between, during which the dialog may be deleted.
template <typename Page>
ResourcePage* createPage(ResourceDownloadDialog* dialog, MinecraftInstance& instance)
{
    return new Page(dialog, instance);
}

// Without a value for the loaders, the result has no flags, and `flameSupports` then returns
// false.
ModPlatform::ModLoaderTypes supportedLoaders(MinecraftInstance* instance)
{
    return instance->getPackProfile()->getSupportedModLoaders().value_or(ModPlatform::ModLoaderTypes());
}

bool flameSupports(ModPlatform::ModLoaderTypes loaders)
{
    using namespace ModPlatform;
    // One common loader is enough, whatever other flags are set.
    return (loaders & (NeoForge | Forge | Fabric | Quilt)) != 0;
}

/// `added` has the names of the dependencies that the player did not choose.
void fillReview(ReviewMessageBox& review, QList<ResourceDownloadTask::Ptr> downloads, const ExtraInfos& extraInfos,
                const QStringList& added)
{
    std::ranges::sort(downloads, [](const auto& one, const auto& other) {
        return one->pack()->name.compare(other->pack()->name, Qt::CaseInsensitive) < 0;
    });
    for (const auto& download : std::as_const(downloads)) {
        const ModPlatform::IndexedPack& pack = *download->pack();
        // A project without an entry gets a default `ExtraInfo`.
        const auto info = extraInfos.value(pack.projectId.toString());
        const Resource* const oldVersion = download->findOldVersion();
        const bool isChosen = !added.contains(pack.name);
        // An added dependency with `mayBeInstalled` starts disabled, while a mod that the player
        // chose is enabled in any case. `findSimilar` is asked only when there is no old version
        // that the download would replace.
        review.appendResource({.name = pack.name,
                               .fileName = download->version().fileName,
                               .provider = ModPlatform::ProviderCapabilities::name(pack.provider),
                               .requirers = info.requiredBy,
                               .releaseTypeText = download->version().versionType.toString(),
                               .enabled = !info.mayBeInstalled || isChosen,
                               .isChosen = isChosen,
                               .replaced = oldVersion,
                               .similar = oldVersion ? nullptr : download->findSimilar()});
    }
}

} // namespace

ResourceDownloadDialog::ResourceDownloadDialog(QWidget* parent, const Kind& kind, ResourceFolderModel* folder,
                                               MinecraftInstance* instance, bool suppressInitialSearch)
    : Dialog(parent, kind.geometrySetting)
    , m_kind(kind)
    , m_folder(folder)
    , m_instance(instance)
    , m_suppressesSearch(suppressInitialSearch)
{
    setObjectName("ResourceDownloadDialog");
    setWindowIcon(QIcon::fromTheme("new"));
    // `parent` must not be null, as its size is read here. A parent of 1000 by 600 gives 500 by
    // 450, and neither side starts below 400.
    resize(std::max(400, parent->width() / 2), std::max(400, parent->height() * 3 / 4));
    // The order matters: the buttons are added to the container, and the two calls after that use
    // the buttons. Virtual calls made from here, such as `retranslate`, reach the versions of this
    // class, as the part of a derived class does not exist yet.
    createContainer();
    createButtons();
    retranslate();
    updateOkButton();
}

QString ResourceDownloadDialog::dialogTitle()
{
    return m_changedResource.isEmpty() ? tr("Download %1").arg(m_kind.pluralName())
                                       : tr("Change %1 version").arg(m_changedResource);
}

void ResourceDownloadDialog::createContainer()
{
    // The first page opens inside this constructor, when `m_container` is not assigned yet.
    // `selectedPage` therefore checks for null.
    m_container = new PageContainer(this, {}, this);
    m_container->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Expanding);
    m_container->layout()->setContentsMargins(0, 0, 0, 0);
    (new QVBoxLayout(this))->addWidget(m_container);
    connect(m_container, &PageContainer::selectedPageChanged, this, [](BasePage* previous, BasePage* selected) {
        // Carries the search term over to the other platform's page. The casts hold because
        // `getPages` supplies only `ResourcePage` objects.
        if (previous && selected)
            static_cast<ResourcePage*>(selected)->setSearchTerm(static_cast<ResourcePage*>(previous)->getSearchTerm());
    });
}

QList<BasePage*> ResourceDownloadDialog::getPages()
{
    // Each call creates new pages and appends them to `m_pages`, so a second call would double
    // them.
    if (m_kind.createModrinthPage)
        m_pages.append(m_kind.createModrinthPage(this, *m_instance));
    if (m_kind.createFlamePage && AppServices::instance()->capabilities() & AppServices::SupportsFlame)
        m_pages.append(m_kind.createFlamePage(this, *m_instance));
    // The pages have to know this before the container gets them and opens one.
    for (ResourcePage* page : std::as_const(m_pages))
        page->setSuppressInitialSearch(m_suppressesSearch);
    return {m_pages.begin(), m_pages.end()};
}

void ResourceDownloadDialog::createButtons()
{
    m_buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel | QDialogButtonBox::Help, this);
    m_buttons->button(QDialogButtonBox::Ok)->setDefault(true);
    // Push buttons in a dialog are auto-default unless told otherwise, and one that has the focus
    // would then take the Enter key from the OK button.
    m_buttons->button(QDialogButtonBox::Cancel)->setAutoDefault(false);
    m_buttons->button(QDialogButtonBox::Help)->setAutoDefault(false);
    m_buttons->button(QDialogButtonBox::Help)->setEnabled(!BuildConfig.helpURL.isEmpty());
    m_container->addButtons(m_buttons);
    // Goes to `confirm` instead of `accept`, so that the dialog closes only after the review is
    // accepted.
    connect(m_buttons, &QDialogButtonBox::accepted, this, &ResourceDownloadDialog::confirm);
    connect(m_buttons, &QDialogButtonBox::rejected, this, &ResourceDownloadDialog::reject);
    connect(m_buttons, &QDialogButtonBox::helpRequested, m_container, &PageContainer::help);
}

void ResourceDownloadDialog::retranslate()
{
    setWindowTitle(dialogTitle());
    QPushButton* const ok = m_buttons->button(QDialogButtonBox::Ok);
    ok->setText(tr("Review and confirm"));
    ok->setShortcut(tr("Ctrl+Return"));
    ok->setToolTip(tr("Opens a new popup to review your selected %1 and confirm your selection. Shortcut: Ctrl+Return")
                       .arg(m_kind.pluralName()));
    m_buttons->button(QDialogButtonBox::Cancel)->setText(tr("Cancel"));
    m_buttons->button(QDialogButtonBox::Help)->setText(tr("Help"));
}

void ResourceDownloadDialog::updateOkButton()
{
    // Counts the choices of all pages, not just the visible one.
    m_buttons->button(QDialogButtonBox::Ok)->setEnabled(!getTasks().isEmpty());
}

QList<ResourceDownloadTask::Ptr> ResourceDownloadDialog::getTasks() const
{
    QList<ResourceDownloadTask::Ptr> downloads;
    for (const ResourcePage* page : m_pages)
        downloads += page->model()->selectedPacks();
    return downloads;
}

// Removing the name from all pages first keeps one choice for each name: another version, or the
// same name on the other platform, replaces the earlier choice. The dialog needs a page for the
// provider of `pack`, as `pageOf` returns null without one.
void ResourceDownloadDialog::addResource(const ModPlatform::IndexedPack::Ptr& pack, ModPlatform::IndexedVersion version,
                                         const QString& reason)
{
    removeResource(pack->name);
    // Not the selected page, as the player may have switched to another one while the versions were loading.
    pageOf(pack->provider)->addResourceToPage(pack, version, m_folder, reason);
    updateOkButton();
}

void ResourceDownloadDialog::removeResource(const QString& name)
{
    for (ResourcePage* page : std::as_const(m_pages))
        page->removeResourceFromPage(name);
    updateOkButton();
}

bool ResourceDownloadDialog::selectPage(const QString& id)
{
    return m_container->selectPage(id);
}

ResourcePage* ResourceDownloadDialog::selectedPage() const
{
    return m_container ? static_cast<ResourcePage*>(m_container->selectedPage()) : nullptr;
}

/// Returns null when the dialog has no page for the platform.
ResourcePage* ResourceDownloadDialog::pageOf(ModPlatform::ResourceProvider provider) const
{
    return static_cast<ResourcePage*>(m_container->getPage(ModPlatform::ProviderCapabilities::name(provider)));
}

void ResourceDownloadDialog::setResourceMetadata(const Packwiz::V1::Mod& record)
{
    // Has to be set before `dialogTitle` is called, which picks its text by it.
    m_changedResource = record.name;
    setWindowTitle(dialogTitle());
    m_container->hidePageList();
    m_buttons->hide();

    selectPage(ModPlatform::ProviderCapabilities::name(record.provider));
    if (ResourcePage* const page = selectedPage()) {
        // If the dialog has no page for the record's platform, the selected page may belong to the
        // other one. A project id has no meaning there, so that page gets an empty `QVariant` and
        // no version to change.
        const bool isOfPlatform = page == pageOf(record.provider);
        if (isOfPlatform)
            page->model()->setVersionToChange(record);
        page->openProject(isOfPlatform ? record.projectId : QVariant());
        return;
    }
    QMessageBox* const box = CustomMessageBox::plain(this, tr("Error"), ResourcePage::tr("The resource was not found"),
                                                     QMessageBox::Critical);
    connect(box, &QDialog::finished, this, &ResourceDownloadDialog::reject);
    QMetaObject::invokeMethod(box, &QDialog::open, Qt::QueuedConnection); // opened after this dialog, to be above it
}

/// Shows all downloads for confirmation, including the dependencies of the chosen mods.
void ResourceDownloadDialog::confirm()
{
    for (ResourcePage* page : std::as_const(m_pages))
        page->dropPendingToggles(); // otherwise downloads could be added after the review
    // The dependency check and the review both run event loops in which the dialog may be deleted.
    // After each of them, `self` is tested before a member is used.
    const QPointer<ResourceDownloadDialog> self(this);
    ExtraInfos extraInfos;
    QStringList added;
    if (const auto task = createDependencyTask()) {
        const bool isKnown = runDependencyTask(*task);
        if (!self)
            return;
        // Without known dependencies there is no review. `reject` asks before it drops choices, so
        // the player can also stay in the dialog and try again.
        if (!isKnown) {
            reject();
            return;
        }
        // These become choices on the pages, so the call of `getTasks` for the review returns them
        // too.
        added = addDependencies(task->getDependencies());
        extraInfos = task->getExtraInfo();
    }

    ReviewMessageBox review(this);
    review.retranslateUi(m_kind.pluralName());
    fillReview(review, getTasks(), extraInfos, added);
    const bool isAccepted = review.exec() == Accepted;
    if (!self)
        return;
    // An accepted review removes what the player deselected in it. A cancelled one takes back only
    // the added dependencies: with mod A chosen and its library B added, A stays chosen and the
    // dialog stays open.
    for (const QString& name : isAccepted ? review.deselectedResources() : added)
        removeResource(name);
    if (isAccepted)
        accept();
}

/// Returns null when there are no dependencies to look up.
shared_qobject_ptr<GetModDependenciesTask> ResourceDownloadDialog::createDependencyTask() const
{
    // The cast gives null for a folder of another kind, and `confirm` then goes straight to the
    // review.
    auto* const mods = qobject_cast<ModFolderModel*>(m_folder);
    if (!mods || AppServices::instance()->settings()->get("ModDependenciesDisabled").toBool())
        return {};
    QList<PackDependency::Ptr> chosen;
    for (const auto& download : getTasks())
        chosen.append(std::make_shared<PackDependency>(PackDependency{{}, download->pack(), download->version()}));
    return makeShared<GetModDependenciesTask>(*m_instance, mods, chosen);
}

/// Returns whether the task succeeded. The dialog may be deleted meanwhile.
bool ResourceDownloadDialog::runDependencyTask(Task& task)
{
    const QPointer<ResourceDownloadDialog> self(this);
    execWithProgress(task, this, tr("Checking for dependencies..."));
    // The caller tests its own pointer before this result, so it does not take a deleted dialog
    // for a failed check.
    if (!self)
        return false;
    // Waits until the player has closed the box, which the next dialog would cover.
    if (const QStringList warnings = task.warnings(); task.wasSuccessful() && !warnings.isEmpty())
        CustomMessageBox::plain(this, tr("Warnings"), warnings.join('\n'), QMessageBox::Warning)->exec();
    else if (!task.wasSuccessful() && !task.wasAborted())
        CustomMessageBox::plain(this, tr("Error"), task.failReason(), QMessageBox::Critical)->exec();
    // Uses the task only, which the caller keeps alive, as the dialog may have been deleted while
    // a box was open. An aborted task shows no message but also gives false.
    return task.wasSuccessful();
}

/// Chooses the mods that are not chosen yet on any page, and returns their names.
QStringList ResourceDownloadDialog::addDependencies(const QList<PackDependency::Ptr>& mods)
{
    QStringList added;
    for (const PackDependency::Ptr& mod : mods) {
        const QString name = mod->pack->name;
        // Skipping chosen names matters, as `addResource` would replace the version that the
        // player picked. `getTasks` is called again for each mod, so that dependencies added
        // earlier in this loop count as chosen too.
        if (std::ranges::any_of(getTasks(), [&name](const auto& chosen) { return chosen->pack()->name == name; }))
            continue;
        addResource(mod->pack, mod->version, "dependency");
        added.append(name);
    }
    return added;
}

void ResourceDownloadDialog::reject()
{
    const qsizetype count = getTasks().size();
    // The order of the conditions avoids the question when nothing is chosen or the application is
    // ending.
    if (count == 0 || AppServices::instance()->isEnding() ||
        CustomMessageBox::confirm(
            this, tr("Confirmation Needed"),
            tr("You have %1 selected resources.\nAre you sure you want to close this dialog?").arg(count)))
        Dialog::reject();
}

// The loaders of the instance decide which pages exist: a null creator makes `getPages` leave out
// the platform. With no supported loader on either side, the dialog has no pages, a case that
// `setResourceMetadata` answers with an error box.
ModDownloadDialog::ModDownloadDialog(QWidget* parent, ModFolderModel* folder, MinecraftInstance* instance,
                                     bool suppressInitialSearch)
    : ResourceDownloadDialog(
          parent,
          {[] { return tr("mods"); }, "ModDownloadGeometry",
           ModrinthAPI::supportsModLoaders(supportedLoaders(instance)) ? createPage<ModrinthModPage> : nullptr,
           flameSupports(supportedLoaders(instance)) ? createPage<FlameModPage> : nullptr},
          folder, instance, suppressInitialSearch)
{
}

// Both creators are set whatever loaders the instance has. `pluralName` is a function and not a
// stored text, so that each call of `retranslate` gets the word in the current language.
ResourcePackDownloadDialog::ResourcePackDownloadDialog(QWidget* parent, ResourcePackFolderModel* folder,
                                                       MinecraftInstance* instance, bool suppressInitialSearch)
    : ResourceDownloadDialog(parent,
                             {[] { return tr("resource packs"); }, "RPDownloadGeometry",
                              createPage<ModrinthResourcePackPage>, createPage<FlameResourcePackPage>},
                             folder, instance, suppressInitialSearch)
{
}

// `createPage` is passed as a function pointer here; the pages themselves are created later, in
// `getPages`, when the dialog they need as an argument exists.
TexturePackDownloadDialog::TexturePackDownloadDialog(QWidget* parent, TexturePackFolderModel* folder,
                                                     MinecraftInstance* instance, bool suppressInitialSearch)
    : ResourceDownloadDialog(parent,
                             {[] { return tr("texture packs"); }, "TPDownloadGeometry",
                              createPage<ModrinthTexturePackPage>, createPage<FlameTexturePackPage>},
                             folder, instance, suppressInitialSearch)
{
}

// The geometry setting has a name of its own, which keeps it apart from those of the other kinds.
ShaderPackDownloadDialog::ShaderPackDownloadDialog(QWidget* parent, ShaderPackFolderModel* folder,
                                                   MinecraftInstance* instance, bool suppressInitialSearch)
    : ResourceDownloadDialog(parent,
                             {[] { return tr("shader packs"); }, "ShaderDownloadGeometry",
                              createPage<ModrinthShaderPackPage>, createPage<FlameShaderPackPage>},
                             folder, instance, suppressInitialSearch)
{
}

// A further kind needs the same parts: a plural name, a geometry setting and a creator for each
// platform, or null for a platform to leave out.
DataPackDownloadDialog::DataPackDownloadDialog(QWidget* parent, DataPackFolderModel* folder,
                                               MinecraftInstance* instance, bool suppressInitialSearch)
    : ResourceDownloadDialog(parent,
                             {[] { return tr("data packs"); }, "DataPackDownloadGeometry",
                              createPage<ModrinthDataPackPage>, createPage<FlameDataPackPage>},
                             folder, instance, suppressInitialSearch)
{
}

} // namespace ResourceDownload
