// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"
#include "ui/common/BasePage.h"

#include <QSet>
#include <QWidget>

#include <functional>
#include <memory>

class QModelIndex;
class QPushButton;
class ResourceFolderModel;
namespace Ui {
class ResourcePage;
}

namespace ResourceDownload {

class ResourceDownloadDialog;
class ResourceModel;

/// Searches one platform for one kind of resource, shows what is found and described there, and lets the player choose
/// versions. The dialog around collects those of all its pages.
class ResourcePage : public QWidget, public BasePage
{
    Q_OBJECT

public:
    ~ResourcePage() override;

    ResourceModel* model() const { return m_model.get(); }

    void openedImpl() override;
    void retranslate() override;

    QString getSearchTerm() const;
    void setSearchTerm(const QString& term);
    /// Leaves out the search that comes with the next opening.
    void setSuppressInitialSearch(bool suppress) { m_suppressesSearch = suppress; }

    /// From now on the page only offers other versions of this project. A null id stands for one that is not there.
    void openProject(const QVariant& projectId);

    // What the dialog does with its pages.
    void addResourceToPage(const ModPlatform::IndexedPack::Ptr& pack, const ModPlatform::IndexedVersion& version,
                           ResourceFolderModel* folder, const QString& reason);
    void removeResourceFromPage(const QString& name);

public slots:
    void triggerSearch();

protected:
    /// The end of the addresses that the web sites have for projects of one kind, such as "mod" in "/mod/sodium".
    struct SitePaths
    {
        QString modrinth;
        QString flame;
    };

    ResourcePage(ResourceDownloadDialog* dialog, std::unique_ptr<ResourceModel> model);

    virtual QString kindPluralName() const = 0;
    virtual QString kindSingularName() const = 0;
    virtual SitePaths sitePaths() const = 0;
    /// Whether the filter is another one than at the last search.
    virtual bool takeFilterChange() { return false; }
    /// A link in a description.
    virtual void openUrl(const QUrl& url);

    const std::unique_ptr<Ui::ResourcePage> m_ui;

private:
    ResourceDownloadDialog* const m_dialog;
    const std::unique_ptr<ResourceModel> m_model;
    bool m_suppressesSearch = false;
};

} // namespace ResourceDownload
