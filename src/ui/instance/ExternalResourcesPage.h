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

/// What lies in one folder of an instance, such as its mods, with all that can be done to it. A derived page says what
/// the folder holds, and puts more of the actions of the form onto the bar.
class ExternalResourcesPage : public ToolBarPage
{
    Q_OBJECT

public:
    ~ExternalResourcesPage() override;

    /// Which files "Add File" offers; "%1" stands for the name of the page. Without one, all.
    void setFileFilter(const QString& pattern) { m_fileFilter = pattern; }
    /// How many there are, for behind the title.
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
    /// Shows the current row, which is a valid one, below the list. Both are rows of the view. Called once for all
    /// changes of a moment, and again when the row gets other details.
    virtual void updateFrame(const QModelIndex& current, const QModelIndex& previous);
    virtual void addItem();
    void removeItem();
    /// `selection` has rows of the folder's list, and follows them while the player is asked something.
    virtual void removeItems(const QItemSelection& selection);
    virtual void enableItem();
    virtual void disableItem();
    virtual void viewHomepage();
    virtual void viewFolder();
    virtual void viewConfigs();

protected:
    /// What is selected in the view, as rows of the folder's list.
    QItemSelection selection() const;
    /// The same as indexes of the first column. They only count until the list changes.
    QModelIndexList selectedRows() const;
    /// The row of the folder's list behind one of the view.
    int sourceRow(const QModelIndex& index) const;
    /// To be called after the last question. Tells the player what could not be deleted.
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
    void sortWhenRead();
    void showHeaderInfo();
    void install(const QStringList& paths);
    void tellFailure(const QString& text, const QStringList& paths);
    void showSoon();
    void showCurrent();
    void saveColumns();

    QString m_fileFilter;
    int m_selectedCount = 0;
    QPersistentModelIndex m_shownRow; ///< below the list
    QTimer m_showTimer;
    QTimer m_saveTimer;
};
