// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/Filter.h"
#include "meta/BaseVersionList.h"
#include "ui/common/VersionListView.h"

#include <QPointer>
#include <QWidget>

class QLabel;
class QLineEdit;
class QProgressBar;
class QPushButton;
class VersionProxyModel;

/// Picks one version from any version list, which it loads when that is needed. Where versions come from a server that
/// the player has to name, it leads to the field for its address.
/// The first time that a list has versions, it selects the current or the recommended one.
class VersionSelectWidget : public QWidget
{
    Q_OBJECT

public:
    explicit VersionSelectWidget(QWidget* parent = nullptr);

    /// The list is not owned.
    void initialize(BaseVersionList* list, bool forceLoad = false);
    void loadList(bool forceReload = false);

    /// The text of the version that is in use: it is marked, and selected before any other.
    void setCurrentVersion(const QString& version);
    /// The text of the version to select before any other.
    void setPreferredVersion(const QString& version) { m_preferredVersion = version; }
    void setEmptyString(const QString& text) { m_view->setEmptyString(text); }
    void setEmptyErrorString(const QString& text) { m_view->setEmptyErrorString(text); }
    void setEmptyMode(VersionListView::EmptyMode mode) { m_view->setEmptyMode(mode); }
    /// The column that takes the space that others leave.
    void setResizeOn(int column);

    // Each replaces the role's earlier filter.
    void setFilter(BaseVersionList::ModelRoles role, Filter filter);
    void setFuzzyFilter(BaseVersionList::ModelRoles role, const QString& filter);
    void setExactFilter(BaseVersionList::ModelRoles role, const QString& filter);
    void setExactIfPresentFilter(BaseVersionList::ModelRoles role, const QString& filter);

    void selectCurrent();
    void selectRecommended();
    void selectSearch();
    void clearSearch();

    VersionListView* view() const { return m_view; }
    bool hasVersions() const;
    bool isLoading() const { return bool(m_loadTask); }
    /// Null when none is selected.
    BaseVersion::Ptr selectedVersion() const;

signals:
    void selectedVersionChanged(BaseVersion::Ptr version);
    /// The list is there, or cannot be loaded.
    void listShown(bool isLoaded);

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void changeEvent(QEvent* event) override;

private slots:
    void onTaskFinished();
    void onTaskFailed(const QString& reason);
    void changeProgress(qint64 current, qint64 total);
    void currentRowChanged(const QModelIndex& current, const QModelIndex& previous);
    void search(const QString& text);

private:
    void createWidgets();
    void createServerWidgets();
    void askForServer();
    void changeServer();
    bool lacksServer() const;
    bool hasOwnServer() const;
    bool isEmpty() const;
    void updateColumns();
    void dropLoadTask();
    void showVersions(bool isLoaded);
    /// Tells why there are no versions to choose from right now.
    void updatePassingText();
    void updateServerWidgets();
    void preselect();
    void select(const QModelIndex& index);
    /// A list that is loaded again drops its rows and brings them back.
    void restoreChoice();

    QString m_preferredVersion;
    QPointer<BaseVersionList> m_list;
    VersionProxyModel* m_proxy;
    int m_resizeColumn = 0;
    Task::Ptr m_loadTask;
    bool m_preselected = false;
    QVariantList m_choice; ///< what tells the selected version from all others

    VersionListView* m_view;
    QLabel* m_serverNote; ///< for a list with rows; an empty one has its own text
    QPushButton* m_serverButton;
    QLineEdit* m_search;
    QProgressBar* m_progressBar;
};
