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

/// The launcher's main window: a frame with menus and bars around the instances, and the home of the community where
/// there is a site for it. It deletes itself when it is closed. Each of its faces has a source file of its own.
class MainWindow : public QMainWindow
{
    Q_OBJECT

public:
    explicit MainWindow(QWidget* parent = nullptr);
    ~MainWindow() override;

    /// Files and links that the player opened with the launcher, or named at its start.
    void processURLs(const QList<QUrl>& urls);
    /// Warns of places where games do not run or files do not last.
    void checkInstancePathForProblems();
    void updatesAllowedChanged(bool isAllowed);
    /// Shows it or the menu bar, as the player chose.
    void updateMainToolBar();

    /// Nothing changes without a community.
    void showTarnwickHome();
    /// False when they need a window of their own.
    bool showTarnwickSettings(const QString& page);
    bool showTarnwickInstance(BaseInstance* instance, const QString& page);
    /// Saves the pages that are in this window, if any. False when one refuses.
    bool savePagesOf(const BaseInstance* instance);

signals:
    void isClosing();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;
    void changeEvent(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    QMenu* createPopupMenu() override;

private:
    // MainWindow.cpp: how it is built
    void setUpInstanceToolBar();
    void setUpMenus();
    void setUpShortcuts();
    void setUpStatusBar();
    void setUpNews();
    void setUpSwitches();
    void connectActions();
    void connectServices();
    void retranslateUi();
    void konamiTriggered();

    // MainWindowStatus.cpp: the selected instance, accounts, news, updates, status bar, tool bars, the settings,
    // closing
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

    // MainWindowCommunity.cpp: what is in front, the community or the instances, and what shows with it
    void setUpCommunity();
    bool isCommunityInFront() const;
    void bringForward(QWidget* half);
    QList<BasePage*> takePagesOf(BaseInstance* instance);
    void chooseInstanceOfMenus();
    void showInstances();
    void editInstance(BaseInstance* instance);
    QByteArray barsOfInstances() const;

    // MainWindowHelp.cpp: links, folders, program path, metadata
    void connectLinks();
    void connectFolders();
    void on_actionAbout_triggered();
    void on_actionAddToPATH_triggered();
    void on_actionClearMetadata_triggered();

    std::unique_ptr<Ui::MainWindow> m_ui;
    QStackedWidget* m_halves = nullptr;
    InstanceBrowser* m_browser = nullptr;
    ImportQueue* m_imports = nullptr;
    CommunityHost* m_community = nullptr; ///< null without a site
    QByteArray m_hiddenBars;              ///< their state, while the community is in front

    LabeledToolButton* m_changeIconButton = nullptr;
    LabeledToolButton* m_renameButton = nullptr;
    QToolButton* m_newsButton = nullptr;
    QLabel* m_statusLabel = nullptr;
    QLabel* m_playtimeLabel = nullptr;
    QActionGroup* m_accountEntries = nullptr; ///< of the accounts menu

    KonamiCode* m_konamiDetector = nullptr;
    NewsChecker* m_newsChecker = nullptr;
};
