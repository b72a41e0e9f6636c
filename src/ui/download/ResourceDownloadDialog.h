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

/// Where players choose resources of one kind from the mod platforms, which each have a page. Of one name only one
/// version is chosen at a time. When the dialog is accepted, its caller takes the downloads.
class ResourceDownloadDialog : public Dialog, public BasePageProvider
{
    Q_OBJECT

public:
    /// Offers only other versions of what the record is about. To be called before `open`.
    void setResourceMetadata(const Packwiz::V1::Mod& record);
    /// Of all pages; not started yet.
    QList<ResourceDownloadTask::Ptr> getTasks() const;

    // For its pages.
    ResourceFolderModel* folder() const { return m_folder; }
    /// The version is a copy: choosing changes the marks in the project's own list.
    void addResource(const ModPlatform::IndexedPack::Ptr& pack, ModPlatform::IndexedVersion version,
                     const QString& reason);
    void removeResource(const QString& name);
    bool selectPage(const QString& id);
    ResourcePage* selectedPage() const;

    QString dialogTitle() override;
    QList<BasePage*> getPages() override;

public slots:
    /// Asks first when something is chosen.
    void reject() override;

protected:
    using PageCreator = ResourcePage* (*)(ResourceDownloadDialog*, MinecraftInstance&);

    /// What sets the dialogs apart.
    struct Kind
    {
        QString (*pluralName)();
        QString geometrySetting;
        // Null where the platform has nothing for the instance.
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
    QStringList addNeeded(const QList<std::shared_ptr<PackDependency>>& mods);

    const Kind m_kind;
    ResourceFolderModel* const m_folder;
    MinecraftInstance* const m_instance;
    const bool m_suppressesSearch;
    QString m_changedResource; ///< empty while any can be chosen
    QList<ResourcePage*> m_pages;
    PageContainer* m_container = nullptr; ///< null while the first page opens
    QDialogButtonBox* m_buttons = nullptr;
};

// The dialogs go with their parent, without a question. Those that shall only change a version suppress the first
// search.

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
