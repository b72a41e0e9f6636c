// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "resources/ResourceDownloadTask.h"
#include "ui/common/BasePageProvider.h"
#include "ui/common/Dialog.h"

class DataPackFolderModel;
class GetModDependenciesTask;
class MinecraftInstance;
class ModFolderModel;
class PageContainer;
class QDialogButtonBox;
class ResourceFolderModel;
class ResourcePackFolderModel;
class ShaderPackFolderModel;
class TexturePackFolderModel;
struct PackDependency;
namespace Packwiz::V1 {
struct Mod;
}

namespace ResourceDownload {

class ResourcePage;

/// Lets the player choose resources of one kind, with a page for each mod platform. Only one resource of each name can
/// be chosen. After the dialog is accepted, the caller runs the downloads of `getTasks`.
class ResourceDownloadDialog : public Dialog, public BasePageProvider
{
    Q_OBJECT

public:
    /// Only offers other versions of the installed file with this metadata. Call this before `open`.
    void setResourceMetadata(const Packwiz::V1::Mod& record);
    /// Returns the chosen downloads of all pages, not started yet.
    QList<ResourceDownloadTask::Ptr> getTasks() const;

    // Called by the pages.
    ResourceFolderModel* folder() const { return m_folder; }
    /// `version` is passed by value, as choosing it changes the project's list of versions.
    void addResource(const ModPlatform::IndexedPack::Ptr& pack, ModPlatform::IndexedVersion version,
                     const QString& reason);
    void removeResource(const QString& name);
    bool selectPage(const QString& id);
    ResourcePage* selectedPage() const;

    QString dialogTitle() override;
    QList<BasePage*> getPages() override;

public slots:
    /// Asks for confirmation when something is chosen.
    void reject() override;

protected:
    using PageCreator = ResourcePage* (*)(ResourceDownloadDialog*, MinecraftInstance&);

    /// What differs between the dialogs of this file.
    struct Kind
    {
        QString (*pluralName)();
        QString geometrySetting;
        // Null when the platform has nothing for the instance.
        PageCreator createModrinthPage;
        PageCreator createFlamePage;
    };

    ResourceDownloadDialog(QWidget* parent, const Kind& kind, ResourceFolderModel* folder, MinecraftInstance* instance,
                           bool suppressInitialSearch);

    void retranslate() override;

private:
    void createContainer();
    void createButtons();
    void updateOkButton();
    ResourcePage* pageOf(ModPlatform::ResourceProvider provider) const;

    void confirm();
    shared_qobject_ptr<GetModDependenciesTask> createDependencyTask() const;
    bool runDependencyTask(Task& task);
    QStringList addDependencies(const QList<std::shared_ptr<PackDependency>>& mods);

    const Kind m_kind;
    ResourceFolderModel* const m_folder;
    MinecraftInstance* const m_instance;
    const bool m_suppressesSearch;
    QString m_changedResource; ///< set by `setResourceMetadata`
    QList<ResourcePage*> m_pages;
    PageContainer* m_container = nullptr; ///< null until its constructor has opened the first page
    QDialogButtonBox* m_buttons = nullptr;
};

// `suppressInitialSearch` is for callers of `setResourceMetadata`, which searches for one resource only.

class ModDownloadDialog : public ResourceDownloadDialog
{
    Q_OBJECT

public:
    ModDownloadDialog(QWidget* parent, ModFolderModel* folder, MinecraftInstance* instance, bool suppressInitialSearch);
};

class ResourcePackDownloadDialog : public ResourceDownloadDialog
{
    Q_OBJECT

public:
    ResourcePackDownloadDialog(QWidget* parent, ResourcePackFolderModel* folder, MinecraftInstance* instance,
                               bool suppressInitialSearch);
};

class TexturePackDownloadDialog : public ResourceDownloadDialog
{
    Q_OBJECT

public:
    TexturePackDownloadDialog(QWidget* parent, TexturePackFolderModel* folder, MinecraftInstance* instance,
                              bool suppressInitialSearch);
};

class ShaderPackDownloadDialog : public ResourceDownloadDialog
{
    Q_OBJECT

public:
    ShaderPackDownloadDialog(QWidget* parent, ShaderPackFolderModel* folder, MinecraftInstance* instance,
                             bool suppressInitialSearch);
};

class DataPackDownloadDialog : public ResourceDownloadDialog
{
    Q_OBJECT

public:
    DataPackDownloadDialog(QWidget* parent, DataPackFolderModel* folder, MinecraftInstance* instance,
                           bool suppressInitialSearch);
};

} // namespace ResourceDownload
