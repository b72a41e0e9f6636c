// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "modplatform/PlatformRecords.h"
#include "ui/common/BasePage.h"
#include "ui/download/ProjectLink.h"
#include "ui/download/RequestThrottle.h"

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

/// Searches one platform for one kind of resource, shows the results with their descriptions, and lets the player
/// choose versions. `ResourceDownloadDialog` collects the choices of all pages.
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
    /// Skips the search when the page is opened next.
    void setSuppressInitialSearch(bool suppress) { m_suppressesSearch = suppress; }

    /// Makes the page only offer versions of this project. With a null id, it shows that the resource was not found.
    void openProject(const QVariant& projectId);

    // Called by the dialog.
    void addResourceToPage(const ModPlatform::IndexedPack::Ptr& pack, const ModPlatform::IndexedVersion& version,
                           ResourceFolderModel* folder, const QString& reason);
    void removeResourceFromPage(const QString& name);
    /// Cancels the choice of rows whose versions are still loading.
    void dropPendingToggles() { m_pendingToggles.clear(); }

    bool eventFilter(QObject* watched, QEvent* event) override;

public slots:
    void triggerSearch();

protected:
    ResourcePage(ResourceDownloadDialog* dialog, std::unique_ptr<ResourceModel> model);

    virtual QString kindPluralName() const = 0;
    virtual QString kindSingularName() const = 0;
    virtual ProjectUrlFolders projectUrlFolders() const = 0;
    /// Returns whether the filter has changed since the last call.
    virtual bool takeFilterChange() { return false; }
    /// Opens a link of the description: a project in this dialog, any other link in the browser.
    virtual void openUrl(const QUrl& url);

    const std::unique_ptr<Ui::ResourcePage> m_ui;

private:
    void setUpSearch();
    void setUpList();
    void setUpDescription();
    void connectVersionControls();
    void updateKindTexts();

    /// Calls the handler after the running search, or at once if there is none. A new search drops the handler.
    void runAfterSearch(const std::function<void()>& handler);
    void findOrOpenLink(const QString& slug, const QUrl& link);

    ModPlatform::IndexedPack::Ptr currentPack() const;
    void showPack(const QModelIndex& index);
    void retryLoading(const QModelIndex& index);
    void showDescription();
    void toggle(const QModelIndex& index);
    void addProposedVersion(const ModPlatform::IndexedPack::Ptr& pack);

    void onVersionsLoaded(const QModelIndex& index);
    void listVersions(const ModPlatform::IndexedPack& pack);
    void chooseVersion(int row);
    void toggleChosenVersion();
    void updateSelectionButton();

    void addReinstallButtons();

    ResourceDownloadDialog* const m_dialog;
    const std::unique_ptr<ResourceModel> m_model;
    ProgressWidget* const m_progress;
    std::function<void()> m_afterSearch;
    RequestThrottle m_requestThrottle;
    QSet<int> m_pendingToggles; ///< rows to choose once their versions are loaded
    int m_chosenVersion = -1;   ///< index in the versions of the current project, or -1
    bool m_suppressesSearch = false;
    QPushButton* m_reinstallButton = nullptr; ///< null unless `openProject` was called
};

} // namespace ResourceDownload
