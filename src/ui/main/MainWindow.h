// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "instances/BaseInstance.h"

#include <QMainWindow>
#include <QPointer>
#include <QUrl>

#include <memory>

class InstanceProxyModel;
class InstanceTask;
class InstanceView;
class KonamiCode;
class LabeledToolButton;
class NewsChecker;
class QActionGroup;
class QLabel;
class QToolButton;
class Task;

namespace Ui {
class MainWindow;
}

/// The launcher's main window: the player's instances and all that can be done with them. It deletes itself when it is
/// closed. Each of its faces has a source file of its own.
class MainWindow : public QMainWindow
{
    Q_OBJECT

public:
    explicit MainWindow(QWidget* parent = nullptr);
    ~MainWindow() override;

    /// Files and links that the player opened with the launcher, dropped on it or named at its start.
    void processURLs(const QList<QUrl>& urls);
    /// Warns of places where games do not run or files do not last.
    void checkInstancePathForProblems();
    void updatesAllowedChanged(bool isAllowed);
    /// Shows it or the menu bar, as the player chose.
    void updateMainToolBar();

signals:
    void isClosing();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void changeEvent(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    QMenu* createPopupMenu() override;

private:
    // MainWindow.cpp: how it is built
    void setUpInstanceView();
    void setUpInstanceToolBar();
    void setUpMenus();
    void setUpShortcuts();
    void setUpStatusBar();
    void setUpNews();
    void setUpSwitches();
    void connectActions();
    void connectServices();
    void retranslateUi();
    void instanceRenamed(const QString& oldName, const QString& newName);
    void renameFolderToo(const QPointer<BaseInstance>& instance, const QString& oldName, const QString& newName);
    void showExportMenu();
    void konamiTriggered();

    // MainWindowInstances.cpp: the selected instance
    void instanceChanged(const QModelIndex& current);
    void instanceDataChanged(const QModelIndex& topLeft, const QModelIndex& bottomRight);
    void refreshCurrentInstance();
    void forgetInstance();
    void storeSelection();
    void storeSelectionSoon();
    /// Selects the instance again, or that of the last time.
    void selectionBad();
    void enableInstanceActions(bool enable);
    void instanceSelectRequest(const QString& id);
    void iconUpdated(const QString& key);
    void updateInstanceToolIcon(const QString& key);
    void updateLaunchButton();
    void instanceActivated(const QModelIndex& index);
    void activateInstance(BaseInstance* instance);
    void on_actionLaunchInstance_triggered();
    void on_actionKillInstance_triggered();
    void on_actionRenameInstance_triggered();
    void on_actionChangeInstIcon_triggered();
    void on_actionChangeInstGroup_triggered();
    void on_actionEditInstance_triggered();
    void on_actionDeleteInstance_triggered();
    /// Tells the player when the game runs.
    bool refuseToDeleteRunning(const BaseInstance& instance);
    void undoTrashInstance();
    void on_actionExportInstanceZip_triggered();

    // MainWindowCreate.cpp: new instances, groups, folders
    void on_actionAddInstance_triggered();
    /// From a file to import, or from what the player chooses. Without a group, the one of the last time is offered.
    void addInstance(const QString& source = {}, const QString& group = {});
    void on_actionCopyInstance_triggered();
    void runInstanceTask(std::unique_ptr<InstanceTask> task);
    /// Tells the player about each end that needs it.
    void runModalTask(Task* task);
    /// Whether the task succeeded. Tells the player why it failed.
    bool runWithProgress(Task* task);
    void deleteGroup(const QString& name);
    void renameGroup(const QString& name);
    void showInstanceContextMenu(const QPoint& position);
    void on_actionViewSelectedInstFolder_triggered();
    void on_actionViewLauncherRootFolder_triggered();
    void on_actionViewInstanceFolder_triggered();
    void on_actionViewCentralModsFolder_triggered();
    void on_actionViewSkinsFolder_triggered();
    void on_actionViewIconThemeFolder_triggered();
    void on_actionViewCatPackFolder_triggered();
    void on_actionViewIconsFolder_triggered();
    void on_actionViewLogsFolder_triggered();
    void on_actionViewJavaFolder_triggered();

    // MainWindowImport.cpp: files and links
    void processURL(QUrl url);
    void openImportLink(const QUrl& link);
    bool confirmImport(const QUrl& link);
    void downloadPack(const QUrl& link);
    void importFile(const QString& path);
    void showImportError(const QString& reason);

    // MainWindowStatus.cpp: accounts, news, updates, status bar, tool bars, the settings, closing
    void repopulateAccountsMenu();
    void defaultAccountChanged();
    void changeActiveAccount(const QAction* entry);
    void updateNewsLabel();
    void newsButtonClicked();
    void on_actionMoreNews_triggered();
    void checkForUpdates();
    void updateStatusCenter();
    void setStatusBarVisibility(bool isVisible);
    void lockToolbars(bool lock);
    void onCatToggled(bool isOn);
    void onCatChanged();
    void on_actionSettings_triggered();
    void on_actionManageAccounts_triggered();
    void globalSettingsClosed();

    // MainWindowHelp.cpp: links, program path, metadata
    void on_actionReportBug_triggered();
    void on_actionOpenWiki_triggered();
    void on_actionDISCORD_triggered();
    void on_actionMATRIX_triggered();
    void on_actionREDDIT_triggered();
    void on_actionAbout_triggered();
    void on_actionAddToPATH_triggered();
    void on_actionClearMetadata_triggered();

    std::unique_ptr<Ui::MainWindow> m_ui;
    InstanceView* m_instanceView = nullptr;
    InstanceProxyModel* m_sortProxy = nullptr;
    QPointer<BaseInstance> m_currentInstance; ///< the selected one, which can vanish at any time
    QString m_currentIconKey;

    LabeledToolButton* m_changeIconButton = nullptr;
    LabeledToolButton* m_renameButton = nullptr;
    QToolButton* m_newsButton = nullptr;
    QLabel* m_statusLabel = nullptr;
    QLabel* m_playtimeLabel = nullptr;
    QActionGroup* m_accountEntries = nullptr; ///< of the accounts menu

    KonamiCode* m_konamiDetector = nullptr;
    NewsChecker* m_newsChecker = nullptr;
};
