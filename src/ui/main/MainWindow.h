// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QMainWindow>

#include <memory>

class BaseInstance;
class BasePage;
class CommunityHost;
class ImportQueue;
class InstanceBrowser;
class KonamiCode;
class LabeledToolButton;
class NewsChecker;
class QActionGroup;
class QLabel;
class QStackedWidget;
class QToolButton;

namespace Ui {
class MainWindow;
}

/// The launcher's main window: menus and tool bars around the instances and, in builds with a site, the community. The
/// window is deleted when it is closed. Its code is divided into several source files.
class MainWindow : public QMainWindow
{
    Q_OBJECT

public:
    explicit MainWindow(QWidget* parent = nullptr);
    ~MainWindow() override;

    /// Handles files and links that the player has opened with the launcher, or named on its command line.
    void processURLs(const QList<QUrl>& urls);
    /// Warns if the instances are in a folder where games don't run or files may be deleted.
    void checkInstancePathForProblems();
    void updatesAllowedChanged(bool isAllowed);
    /// Shows the main tool bar or the menu bar, depending on the settings.
    void updateMainToolBar();

    /// Does nothing without a community.
    void showTarnwickHome();
    /// These return false if the page has to be shown in a window of its own.
    bool showTarnwickSettings(const QString& page);
    bool showTarnwickInstance(BaseInstance* instance, const QString& page);
    /// Saves the instance's pages in this window, if any. Returns false if one refuses.
    bool savePagesOf(const BaseInstance* instance);

signals:
    void isClosing();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void changeEvent(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    QMenu* createPopupMenu() override;

private:
    // MainWindow.cpp: building the window
    void setUpInstanceToolBar();
    void setUpMenus();
    void setUpShortcuts();
    void setUpStatusBar();
    void setUpNews();
    void setUpToggleActions();
    void connectActions();
    void connectServices();
    void retranslateUi();
    void konamiTriggered();

    // MainWindowStatus.cpp: selected instance, accounts, news, updates, status bar, tool bars, settings, closing
    void showSelectedInstance();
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
    void on_actionSettings_triggered();
    void on_actionManageAccounts_triggered();
    void globalSettingsClosed();

    // MainWindowCommunity.cpp: switching between the community and the instances
    void setUpCommunity();
    bool isCommunityInFront() const;
    void switchView(QWidget* view);
    QList<BasePage*> closeWindowAndCreatePages(BaseInstance* instance);
    void updateMenuTarget();
    void showInstances();
    void editInstance(BaseInstance* instance);
    QByteArray toolBarState() const;

    // MainWindowHelp.cpp: links, folders, program path, metadata
    void connectLinks();
    void connectFolders();
    void on_actionAbout_triggered();
    void on_actionAddToPATH_triggered();
    void on_actionClearMetadata_triggered();

    std::unique_ptr<Ui::MainWindow> m_ui;
    QStackedWidget* m_viewStack = nullptr;
    InstanceBrowser* m_browser = nullptr;
    ImportQueue* m_imports = nullptr;
    CommunityHost* m_community = nullptr; ///< null without a site
    QByteArray m_savedToolBarState;       ///< state of the tool bars while the community is in front

    LabeledToolButton* m_changeIconButton = nullptr;
    LabeledToolButton* m_renameButton = nullptr;
    QToolButton* m_newsButton = nullptr;
    QLabel* m_statusLabel = nullptr;
    QLabel* m_playtimeLabel = nullptr;
    QActionGroup* m_accountEntries = nullptr; ///< of the accounts menu

    KonamiCode* m_konamiDetector = nullptr;
    NewsChecker* m_newsChecker = nullptr;
};
