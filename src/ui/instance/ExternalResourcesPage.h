// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/instance/ToolBarPage.h"

#include <QItemSelection>
#include <QTimer>

#include <memory>

class BaseInstance;
class QKeyEvent;
class QSortFilterProxyModel;
class ResourceFolderModel;
namespace Ui {
class ExternalResourcesPage;
}

/// The page for one folder of an instance, such as its mods. A derived class says what the folder contains, and adds
/// more of the form's actions to the tool bar.
class ExternalResourcesPage : public ToolBarPage
{
    Q_OBJECT

public:
    ~ExternalResourcesPage() override;

    /// Sets the file filter of "Add File", with "%1" for the name of the page. By default, all files are offered.
    void setFileFilter(const QString& pattern) { m_fileFilter = pattern; }
    /// Returns the number of files, which is shown after the title.
    QString extraHeaderInfoString() const;

    void openedImpl() override;
    void closedImpl() override;
    void retranslate() override;

protected:
    /// `instance` may be null. `model` has to outlive the page.
    ExternalResourcesPage(BaseInstance* instance, ResourceFolderModel* model, QWidget* parent = nullptr);

    bool eventFilter(QObject* watched, QEvent* event) override;

protected slots:
    virtual void updateActions();
    /// Shows the details of `current`, a valid index of the view, below the list. Called once after several quick
    /// changes, and again when the row's details change.
    virtual void updateFrame(const QModelIndex& current, const QModelIndex& previous);
    virtual void addItem();
    void removeItem();
    /// `selection` contains rows of `m_model`, and follows them while the player is asked something.
    virtual void removeItems(const QItemSelection& selection);
    virtual void enableItem();
    virtual void disableItem();
    virtual void viewHomepage();
    virtual void viewFolder();
    virtual void viewConfigs();

protected:
    /// Returns the rows of `m_model` that are selected in the view.
    QItemSelection selection() const;
    /// Returns the selected rows as indexes of `m_model`. They are only valid until the list changes.
    QModelIndexList selectedRows() const;
    /// Converts an index of the view to a row of `m_model`.
    int sourceRow(const QModelIndex& index) const;
    /// Deletes the files without a question. Shows an error for those that could not be deleted.
    void deleteResources(const QItemSelection& selection);

    BaseInstance* const m_instance;
    ResourceFolderModel* const m_model;
    const std::unique_ptr<Ui::ExternalResourcesPage> m_ui;
    QSortFilterProxyModel* m_filterModel;

private slots:
    void itemActivated();
    void filterTextChanged(const QString& newContents);
    void ShowHeaderContextMenu(const QPoint& position);

private:
    void setUpList();
    void setUpColumns();
    void connectList();
    void connectActions();
    bool listFilter(const QKeyEvent& event);
    void sortWhenParsed();
    void showCountsInHeader();
    void install(const QStringList& paths);
    void showFailedPaths(const QString& text, const QStringList& paths);
    void scheduleDetails();
    void updateDetails();
    void saveColumns();

    QString m_fileFilter;
    int m_selectedCount = 0;
    QPersistentModelIndex m_shownRow; ///< the row whose details are shown
    QTimer m_detailsTimer;
    QTimer m_saveTimer;
};
