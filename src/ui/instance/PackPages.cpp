// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/PackPages.h"
#include "ui_ExternalResourcesPage.h"

#include "core/SettingsObject.h"
#include "game/MinecraftInstance.h"
#include "resources/PackFolderModels.h"
#include "resources/ResourcePack.h"
#include "resources/TexturePack.h"
#include "ui/common/BasePageContainer.h"
#include "ui/download/ResourceDownloadDialog.h"

#include <QVBoxLayout>

// Supplies what differs between an instance's pages for resource, texture, shader and data packs,
// and leaves the common work to PlatformResourcesPage. Each of these constructors hands that base
// class the page's meta-object, a function for its texts and a factory for its download dialog.
// The updateFrame overrides map the view's index to a row of the model and show that pack in the
// frame. GlobalDataPackPage instead wraps a DataPackPage, which updateContent deletes and rebuilds
// when the settings or the container change. Its m_page can therefore be null, and the methods
// that forward to it check this first.
ResourcePackPage::ResourcePackPage(MinecraftInstance* instance, ResourcePackFolderModel* model, QWidget* parent)
    : PlatformResourcesPage(
          instance, model,
          {.page = &staticMetaObject,
           .downloads = "Download Resource Packs",
           .texts = &texts,
           .createDialog = dialogFactory<ResourceDownload::ResourcePackDownloadDialog>(instance, model)},
          parent)
{
}

// The base class gets this as a function, not as finished texts, so each call runs tr() again in
// the language then in use. The %1 in confirmReset stays in the text, since the count is not known
// here.
PlatformResourcesPage::Texts ResourcePackPage::texts()
{
    return {
        .download = tr("Download Packs"),
        .downloadToolTip = tr("Download resource packs from online mod platforms"),
        .updateToolTip =
            tr("Try to check or update all selected resource packs (all resource packs if none are selected)"),
        .changeVersionToolTip = tr("Change a resource pack's version."),
        .metadataDisabled = tr("Resource pack updates are unavailable when metadata is disabled!"),
        .runningWarning =
            tr("Updating resource packs while the game is running may cause pack duplication and game crashes.\n"
               "The old files may not be deleted as they are in use.\n"
               "Are you sure you want to do this?"),
        .aborted = tr("The resource pack updater was aborted!"),
        .selectedAreUpToDate = tr("All selected resource packs are up-to-date! :)"),
        .allAreUpToDate = tr("All resource packs are up-to-date! :)"),
        .confirmReset = tr("You are about to remove the metadata for %1 resource packs.\n"
                           "Are you sure?"),
    };
}

bool ResourcePackPage::shouldDisplay() const
{
    // Either trait hides this page. With no traits it is shown; with only "texturepacks"
    // TexturePackPage takes its place; with only "no-texturepacks" neither page is shown.
    return !m_instance->traits().intersects({"no-texturepacks", "texturepacks"});
}

void ResourcePackPage::updateFrame(const QModelIndex& current, const QModelIndex&)
{
    // The static_cast relies on the constructor, which accepts only a ResourcePackFolderModel. The
    // index belongs to the view, so sourceRow has to translate it before the model is asked.
    m_ui->frame->updateWithResourcePack(static_cast<const ResourcePack&>(m_model->at(sourceRow(current))));
}

TexturePackPage::TexturePackPage(MinecraftInstance* instance, TexturePackFolderModel* model, QWidget* parent)
    : PlatformResourcesPage(
          instance, model,
          {.page = &staticMetaObject,
           .downloads = "Download Texture Packs",
           .texts = &texts,
           .createDialog = dialogFactory<ResourceDownload::TexturePackDownloadDialog>(instance, model)},
          parent)
{
    // This tooltip is not part of what texts() returns, so it needs a callback of its own. Set
    // only once, it would keep the old language after a change.
    addRetranslator(
        [this] { m_ui->actionViewHomepage->setToolTip(tr("View the homepages of all selected texture packs.")); });
}

PlatformResourcesPage::Texts TexturePackPage::texts()
{
    return {
        .download = tr("Download Packs"),
        .downloadToolTip = tr("Download texture packs from online mod platforms"),
        .updateToolTip =
            tr("Try to check or update all selected texture packs (all texture packs if none are selected)"),
        .changeVersionToolTip = tr("Change a texture pack's version."),
        .metadataDisabled = tr("Texture pack updates are unavailable when metadata is disabled!"),
        .runningWarning =
            tr("Updating texture packs while the game is running may cause pack duplication and game crashes.\n"
               "The old files may not be deleted as they are in use.\n"
               "Are you sure you want to do this?"),
        .aborted = tr("The texture pack updater was aborted!"),
        .selectedAreUpToDate = tr("All selected texture packs are up-to-date! :)"),
        .allAreUpToDate = tr("All texture packs are up-to-date! :)"),
        .confirmReset = tr("You are about to remove the metadata for %1 texture packs.\n"
                           "Are you sure?"),
    };
}

bool TexturePackPage::shouldDisplay() const
{
    // An instance without traits gets false here and true in ResourcePackPage. As that page is
    // hidden by this same trait, the two are never shown together.
    return m_instance->traits().contains("texturepacks");
}

void TexturePackPage::updateFrame(const QModelIndex& current, const QModelIndex&)
{
    m_ui->frame->updateWithTexturePack(static_cast<const TexturePack&>(m_model->at(sourceRow(current))));
}

// Unlike its neighbours, this page overrides neither shouldDisplay nor updateFrame, so the
// inherited versions apply to shader packs.
ShaderPackPage::ShaderPackPage(MinecraftInstance* instance, ShaderPackFolderModel* model, QWidget* parent)
    : PlatformResourcesPage(
          instance, model,
          {.page = &staticMetaObject,
           .downloads = "Download Shader Packs",
           .texts = &texts,
           .createDialog = dialogFactory<ResourceDownload::ShaderPackDownloadDialog>(instance, model)},
          parent)
{
}

PlatformResourcesPage::Texts ShaderPackPage::texts()
{
    return {
        .download = tr("Download Packs"),
        .downloadToolTip = tr("Download shader packs from online mod platforms"),
        .updateToolTip = tr("Try to check or update all selected shader packs (all shader packs if none are selected)"),
        .changeVersionToolTip = tr("Change a shader pack's version."),
        .metadataDisabled = tr("Shader pack updates are unavailable when metadata is disabled!"),
        .runningWarning = tr("Updating shader packs while the game is running may pack duplication and game crashes.\n"
                             "The old files may not be deleted as they are in use.\n"
                             "Are you sure you want to do this?"),
        .aborted = tr("The shader pack updater was aborted!"),
        .selectedAreUpToDate = tr("All selected shader packs are up-to-date! :)"),
        .allAreUpToDate = tr("All shader packs are up-to-date! :)"),
        .confirmReset = tr("You are about to remove the metadata for %1 shader packs.\n"
                           "Are you sure?"),
    };
}

// Only this page sets loaders, to a list with the single entry DataPack; the other pages leave
// that field at its default. Whether the page shows one world's packs or the shared ones depends
// only on the model passed in.
DataPackPage::DataPackPage(MinecraftInstance* instance, DataPackFolderModel* model, QWidget* parent)
    : PlatformResourcesPage(instance, model,
                            {.page = &staticMetaObject,
                             .downloads = "Download Data Packs",
                             .texts = &texts,
                             .createDialog = dialogFactory<ResourceDownload::DataPackDownloadDialog>(instance, model),
                             .loaders = [] { return QList{ModPlatform::DataPack}; }},
                            parent)
{
}

PlatformResourcesPage::Texts DataPackPage::texts()
{
    return {
        .download = tr("Download Packs"),
        .downloadToolTip = tr("Download data packs from online mod platforms"),
        .updateToolTip = tr("Try to check or update all selected data packs (all data packs if none are selected)"),
        .changeVersionToolTip = tr("Change a data pack's version."),
        .metadataDisabled = tr("Data pack updates are unavailable when metadata is disabled!"),
        .runningWarning =
            tr("Updating data packs while the game is running may cause pack duplication and game crashes.\n"
               "The old files may not be deleted as they are in use.\n"
               "Are you sure you want to do this?"),
        .aborted = tr("The data pack updater was aborted!"),
        .selectedAreUpToDate = tr("All selected data packs are up-to-date! :)"),
        .allAreUpToDate = tr("All data packs are up-to-date! :)"),
        .confirmReset = tr("You are about to remove the metadata for %1 data packs.\n"
                           "Are you sure?"),
    };
}

void DataPackPage::updateFrame(const QModelIndex& current, const QModelIndex&)
{
    m_ui->frame->updateWithDataPack(static_cast<const DataPack&>(m_model->at(sourceRow(current))));
}

GlobalDataPackPage::GlobalDataPackPage(MinecraftInstance* instance, QWidget* parent)
    : QWidget(parent), m_instance(instance)
{
    auto* layout = new QVBoxLayout(this);
    // The inner page should reach the edges of this wrapper; default margins would put a second
    // border around it.
    layout->setContentsMargins(0, 0, 0, 0);

    // Before these signals, the instance drops its old list, which is deleted when control returns to the event loop.
    const SettingsObject* settings = instance->settings();
    // A new folder calls for a page with a new list, but leaves the result of shouldDisplay as it
    // was, so the container needs no refresh here.
    connect(settings->getSetting("GlobalDataPacksPath").get(), &Setting::SettingChanged, this,
            &GlobalDataPackPage::updateContent);
    connect(settings->getSetting("GlobalDataPacksEnabled").get(), &Setting::SettingChanged, this, [this] {
        updateContent();
        // This setting decides shouldDisplay, so the container must check again which pages to
        // show. The content is updated first, so that the container finds it in its new state.
        // Before setParentContainer is called there is nothing to refresh.
        if (parentContainer)
            parentContainer->refreshContainer();
    });
}

bool GlobalDataPackPage::shouldDisplay() const
{
    return m_instance->settings()->get("GlobalDataPacksEnabled").toBool();
}

void GlobalDataPackPage::openedImpl()
{
    // If isOpen is set, updateContent calls this method again after creating m_page, and the
    // second call takes the first branch. If shared packs are disabled, it returns without that
    // call, so the recursion ends in both cases.
    if (m_page)
        m_page->opened();
    else
        updateContent(); // a launch reloads the settings without a signal
}

void GlobalDataPackPage::closedImpl()
{
    if (m_page)
        m_page->closed();
}

void GlobalDataPackPage::retranslate()
{
    if (m_page)
        m_page->retranslate();
}

void GlobalDataPackPage::setParentContainer(BasePageContainer* container)
{
    // The base class goes first because updateContent passes parentContainer on to the page it
    // builds. A page that was built earlier is replaced, so none keeps the former container.
    BasePage::setParentContainer(container);
    updateContent();
}

void GlobalDataPackPage::updateContent()
{
    // Lets the old page do its closing work before it is deleted. Calling closedImpl directly
    // concerns only the inner page; this wrapper stays open, and isOpen is tested again at the
    // end.
    if (isOpen)
        closedImpl();
    // The exchange clears m_page before the destructor runs, so nothing called meanwhile can reach
    // a half-destroyed page. The page is deleted at once, while its old list still exists. On the
    // first call m_page is null and the delete does nothing.
    delete std::exchange(m_page, nullptr);
    if (!shouldDisplay())
        return;

    m_page = new DataPackPage(m_instance, m_instance->dataPackList());
    m_page->setParentContainer(parentContainer);
    // The handler is looked up at each call, not copied, so the container may set it after this
    // page is built. Both pages return "datapacks" as their id, so the id passed on also fits the
    // wrapper.
    m_page->headerInfoHandler = [this](const QString& id, const QString& text) {
        if (headerInfoHandler) // set by the container
            headerInfoHandler(id, text);
    };
    // The page was created without a parent; adding it to the layout makes this widget its parent
    // and owner.
    layout()->addWidget(m_page);
    // The new page has not been told that it is visible, so an open wrapper passes this on now.
    if (isOpen)
        openedImpl();
}
