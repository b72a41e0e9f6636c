// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/ModLoader.h"
#include "resources/ResourceDownloadTask.h"
#include "ui/instance/ExternalResourcesPage.h"

class ManagedFiles;
class MinecraftInstance;
namespace ResourceDownload {
class ResourceDownloadDialog;
}

/// The page for a folder of resources from mod platforms. Adds downloads, updates and changes of versions.
class PlatformResourcesPage : public ExternalResourcesPage
{
    Q_OBJECT

protected:
    using DownloadDialog = ResourceDownload::ResourceDownloadDialog;
    using ResourcePtr = shared_qobject_ptr<Resource>;

    /// The translated texts of a page.
    struct Texts
    {
        QString download;
        QString downloadToolTip;
        QString updateToolTip;
        QString changeVersionToolTip;
        QString metadataDisabled;
        QString runningWarning;
        QString aborted;
        QString selectedAreUpToDate;
        QString allAreUpToDate;
        QString confirmReset; ///< "%1" is the number of resources
    };
    /// What differs between the kinds of resources.
    struct Kind
    {
        const QMetaObject* page; ///< the translation context of the texts that all pages have
        QString downloads;       ///< name of the downloads in the log
        std::function<Texts()> texts;
        std::function<DownloadDialog*(QWidget* page, bool suppressInitialSearch)> createDialog;
        /// Returns the mod loaders that updates have to support, the preferred one first.
        std::function<QList<ModPlatform::ModLoaderType>()> loaders = [] { return QList<ModPlatform::ModLoaderType>(); };
    };

    template <typename Dialog, typename Folder>
    static auto dialogFactory(MinecraftInstance* instance, Folder* folder)
    {
        return [=](QWidget* page, bool suppressInitialSearch) {
            return new Dialog(page, folder, instance, suppressInitialSearch);
        };
    }

    PlatformResourcesPage(MinecraftInstance* instance, ResourceFolderModel* model, const Kind& kind, QWidget* parent);

    /// Returns whether the instance can use downloads. If not, first offers to change that.
    virtual bool ensureRequiredLoader() { return true; }

    void updateResources(bool includeDependencies);

    void changeEvent(QEvent* event) override;

    QMenu* const m_updateMenu;

private:
    QString translated(const char* text) const;
    void setUpActions();
    void downloadResources();
    void changeVersion();
    void deleteSelectedMetadata();

    bool ensureCanUpdate();
    QList<ResourcePtr> withoutManaged(const QList<Resource*>& resources) const;
    static QString managedFilesNotice();
    QString textForUpToDate(const QList<ResourcePtr>& checked, bool wereSelected) const;
    void tell(const QString& text);
    void open(DownloadDialog* dialog);
    bool replaces(const ManagedFiles& managed, const ResourceDownloadTask& download) const;
    void download(QList<ResourceDownloadTask::Ptr> downloads);
    QList<ResourceDownloadTask::Ptr> runDownloads(const QList<ResourceDownloadTask::Ptr>& downloads);
    bool confirmRetry(const QList<ResourceDownloadTask::Ptr>& failed);

    const Kind m_kind;
};
