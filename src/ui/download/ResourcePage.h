// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"
#include "ui/common/BasePage.h"
#include "ui/download/ProjectLink.h"
#include "ui/download/RowPause.h"

#include <QSet>
#include <QWidget>

#include <functional>
#include <memory>

class ProgressWidget;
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
    /// Forgets the rows that were to be chosen as soon as their versions are there.
    void dropPendingToggles() { m_pendingToggles.clear(); }

    bool eventFilter(QObject* watched, QEvent* event) override;

public slots:
    void triggerSearch();

protected:
    ResourcePage(ResourceDownloadDialog* dialog, std::unique_ptr<ResourceModel> model);

    virtual QString kindPluralName() const = 0;
    virtual QString kindSingularName() const = 0;
    virtual SiteFolders siteFolders() const = 0;
    /// Whether the filter is another one than at the last search.
    virtual bool takeFilterChange() { return false; }
    /// A link in the description. One to another project leads there.
    virtual void openUrl(const QUrl& url);

    const std::unique_ptr<Ui::ResourcePage> m_ui;

private:
    void setUpSearch();
    void setUpList();
    void setUpDescription();
    void setUpVersions();
    void showKind();

    /// Calls the handler when the search that is under way has ended, unless another search begins before.
    void whenFound(const std::function<void()>& handler);
    void selectProject(const QString& slug, const QUrl& link);

    ModPlatform::IndexedPack::Ptr currentPack() const;
    void showPack(const QModelIndex& index);
    void loadAgain(const QModelIndex& index);
    void showDescription();
    void toggle(const QModelIndex& index);
    void chooseProposed(const ModPlatform::IndexedPack::Ptr& pack);

    void takeVersions(const QModelIndex& index);
    void listVersions(const ModPlatform::IndexedPack& pack);
    void chooseVersion(int row);
    void toggleChosenVersion();
    void updateSelectionButton();

    void addReinstallButtons();

    ResourceDownloadDialog* const m_dialog;
    const std::unique_ptr<ResourceModel> m_model;
    ProgressWidget* const m_progress;
    std::function<void()> m_whenFound;
    RowPause m_pause;
    QSet<int> m_pendingToggles; ///< rows whose versions have to be there first
    int m_chosenVersion = -1;   ///< its place among all versions of the project
    bool m_suppressesSearch = false;
    QPushButton* m_reinstallButton = nullptr; ///< only where no other project can be chosen
};

} // namespace ResourceDownload
