// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/instance/PackPages.h"
#include "ui_ExternalResourcesPage.h"

#include "core/SettingsObject.h"
#include "game/MinecraftInstance.h"
#include "resources/PackFolderModels.h"
#include "resources/ResourcePack.h"
#include "resources/TexturePack.h"
#include "ui/common/BasePageContainer.h"

#include <QVBoxLayout>

ResourcePackPage::ResourcePackPage(MinecraftInstance* instance, ResourcePackFolderModel* model, QWidget* parent)
    : ExternalResourcesPage(instance, model, parent)
{
}

bool ResourcePackPage::shouldDisplay() const
{
    return !m_instance->traits().intersects({"no-texturepacks", "texturepacks"});
}

void ResourcePackPage::updateFrame(const QModelIndex& current, const QModelIndex&)
{
    m_ui->frame->updateWithResourcePack(static_cast<const ResourcePack&>(m_model->at(sourceRow(current))));
}

TexturePackPage::TexturePackPage(MinecraftInstance* instance, TexturePackFolderModel* model, QWidget* parent)
    : ExternalResourcesPage(instance, model, parent)
{
    setTexts([this] { m_ui->actionViewHomepage->setToolTip(tr("View the homepages of all selected texture packs.")); });
}

bool TexturePackPage::shouldDisplay() const
{
    return m_instance->traits().contains("texturepacks");
}

void TexturePackPage::updateFrame(const QModelIndex& current, const QModelIndex&)
{
    m_ui->frame->updateWithTexturePack(static_cast<const TexturePack&>(m_model->at(sourceRow(current))));
}

ShaderPackPage::ShaderPackPage(MinecraftInstance* instance, ShaderPackFolderModel* model, QWidget* parent)
    : ExternalResourcesPage(instance, model, parent)
{
}

DataPackPage::DataPackPage(BaseInstance* instance, DataPackFolderModel* model, QWidget* parent)
    : ExternalResourcesPage(instance, model, parent)
{
}

void DataPackPage::updateFrame(const QModelIndex& current, const QModelIndex&)
{
    m_ui->frame->updateWithDataPack(static_cast<const DataPack&>(m_model->at(sourceRow(current))));
}

GlobalDataPackPage::GlobalDataPackPage(MinecraftInstance* instance, QWidget* parent)
    : QWidget(parent), m_instance(instance)
{
    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins(0, 0, 0, 0);

    // The instance has dropped its old list by then, which still lives until control is back in the event loop.
    const SettingsObject* settings = instance->settings();
    connect(settings->getSetting("GlobalDataPacksPath").get(), &Setting::SettingChanged, this,
            &GlobalDataPackPage::updateContent);
    connect(settings->getSetting("GlobalDataPacksEnabled").get(), &Setting::SettingChanged, this, [this] {
        updateContent();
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
    if (m_page)
        m_page->opened();
    else
        updateContent(); // a launch reads the settings from their file again, which tells nobody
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
    BasePage::setParentContainer(container);
    updateContent();
}

void GlobalDataPackPage::updateContent()
{
    if (isOpen)
        closedImpl();
    delete std::exchange(m_page, nullptr);
    if (!shouldDisplay())
        return;

    m_page = new DataPackPage(m_instance, m_instance->dataPackList());
    m_page->setParentContainer(parentContainer);
    m_page->headerInfoHandler = [this](const QString& id, const QString& text) {
        if (headerInfoHandler) // the container sets it later
            headerInfoHandler(id, text);
    };
    layout()->addWidget(m_page);
    if (isOpen)
        openedImpl();
}
