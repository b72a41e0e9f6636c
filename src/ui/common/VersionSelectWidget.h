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

/// Lets the player select one version of any list, which it loads if needed. When a list has versions for the first
/// time, the current or the recommended one is selected. Where no metadata server is set, a button leads to that
/// setting.
class VersionSelectWidget : public QWidget
{
    Q_OBJECT

public:
    explicit VersionSelectWidget(QWidget* parent = nullptr);

    /// The list is not owned.
    void initialize(BaseVersionList* list, bool forceLoad = false);
    void loadList(bool forceReload = false);

    /// The name of the version in use, which is marked as installed and selected at first.
    void setCurrentVersion(const QString& version);
    /// The name of the version that is selected at first.
    void setPreferredVersion(const QString& version) { m_preferredVersion = version; }
    void setEmptyString(const QString& text) { m_view->setEmptyString(text); }
    void setEmptyErrorString(const QString& text) { m_view->setEmptyErrorString(text); }
    void setEmptyMode(VersionListView::EmptyMode mode) { m_view->setEmptyMode(mode); }
    /// The column that takes the remaining width.
    void setResizeOn(int column);

    // Each of these replaces the role's previous filter.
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
    /// Emitted when the list was loaded, or could not be loaded.
    void loadFinished(bool isLoaded);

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
    void createMetadataServerWidgets();
    void openServerSetting();
    void onServerChanged();
    bool lacksServerAddress() const;
    bool usesCustomServer() const;
    bool isEmpty() const;
    void updateColumnWidths();
    void detachLoadTask();
    void finishLoading(bool isLoaded);
    /// Shows why there are no versions at the moment.
    void updateStatusText();
    void updateServerWidgets();
    void preselect();
    void select(const QModelIndex& index);
    /// Selects the same version again after a reload, which replaces all rows.
    void restoreSelection();

    QString m_preferredVersion;
    QPointer<BaseVersionList> m_list;
    VersionProxyModel* m_proxy;
    int m_resizeColumn = 0;
    Task::Ptr m_loadTask;
    bool m_preselected = false;
    QVariantList m_selectedIdentity;

    VersionListView* m_view;
    QLabel* m_serverNote; ///< for a list with rows; an empty list shows a text of its own
    QPushButton* m_serverButton;
    QLineEdit* m_search;
    QProgressBar* m_progressBar;
};
