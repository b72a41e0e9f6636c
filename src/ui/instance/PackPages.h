// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/instance/PlatformResourcesPage.h"

class DataPackFolderModel;
class MinecraftInstance;
class ResourcePackFolderModel;
class ShaderPackFolderModel;
class TexturePackFolderModel;

// Old versions of the game have texture packs in place of resource packs, and some have neither.

class ResourcePackPage : public PlatformResourcesPage
{
    Q_OBJECT

public:
    ResourcePackPage(MinecraftInstance* instance, ResourcePackFolderModel* model, QWidget* parent = nullptr);

    QString id() const override { return "resourcepacks"; }
    QString displayName() const override { return tr("Resource Packs"); }
    QIcon icon() const override { return QIcon::fromTheme("resourcepacks"); }
    QString helpPage() const override { return "Resource-packs"; }
    bool shouldDisplay() const override;

protected:
    void updateFrame(const QModelIndex& current, const QModelIndex& previous) override;

private:
    static Texts texts();
};

class TexturePackPage : public PlatformResourcesPage
{
    Q_OBJECT

public:
    TexturePackPage(MinecraftInstance* instance, TexturePackFolderModel* model, QWidget* parent = nullptr);

    QString id() const override { return "texturepacks"; }
    QString displayName() const override { return tr("Texture packs"); }
    QIcon icon() const override { return QIcon::fromTheme("resourcepacks"); }
    QString helpPage() const override { return "Texture-packs"; }
    bool shouldDisplay() const override;

protected:
    void updateFrame(const QModelIndex& current, const QModelIndex& previous) override;

private:
    static Texts texts();
};

class ShaderPackPage : public PlatformResourcesPage
{
    Q_OBJECT

public:
    ShaderPackPage(MinecraftInstance* instance, ShaderPackFolderModel* model, QWidget* parent = nullptr);

    QString id() const override { return "shaderpacks"; }
    QString displayName() const override { return tr("Shader Packs"); }
    QIcon icon() const override { return QIcon::fromTheme("shaderpacks"); }
    QString helpPage() const override { return "shader-packs"; }

private:
    static Texts texts();
};

/// The data packs of one world, or those that all worlds of an instance share.
class DataPackPage : public PlatformResourcesPage
{
    Q_OBJECT

public:
    DataPackPage(MinecraftInstance* instance, DataPackFolderModel* model, QWidget* parent = nullptr);

    QString id() const override { return "datapacks"; }
    QString displayName() const override { return QObject::tr("Data Packs"); }
    QIcon icon() const override { return QIcon::fromTheme("datapacks"); }
    QString helpPage() const override { return "Data-packs"; }

protected:
    void updateFrame(const QModelIndex& current, const QModelIndex& previous) override;

private:
    static Texts texts();
};

/// Contains the `DataPackPage` for the packs that all worlds of an instance share. The settings enable these packs and
/// set their folder. When the settings change, the `DataPackPage` is replaced.
class GlobalDataPackPage : public QWidget, public BasePage
{
public:
    explicit GlobalDataPackPage(MinecraftInstance* instance, QWidget* parent = nullptr);

    QString id() const override { return "datapacks"; }
    QString displayName() const override { return QObject::tr("Data Packs"); }
    QIcon icon() const override { return QIcon::fromTheme("datapacks"); }
    QString helpPage() const override { return "Data-packs"; }
    bool shouldDisplay() const override;

    void openedImpl() override;
    void closedImpl() override;
    void retranslate() override;
    void setParentContainer(BasePageContainer* container) override;

private:
    void updateContent();

    MinecraftInstance* const m_instance;
    DataPackPage* m_page = nullptr; ///< null while the settings disable shared packs
};
