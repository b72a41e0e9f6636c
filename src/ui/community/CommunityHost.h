// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/community/Bilingual.h"

#include <QPointer>
#include <QWidget>

#include <functional>

class BaseInstance;
class BasePage;
class QStackedWidget;
class TarnwickHome;
class TarnwickNewsPage;
class TarnwickPack;
class TarnwickResidents;
class TarnwickSession;
class TarnwickWorkspace;

/// The community's half of the main window. Owns the session, the official pack, the home, the residents and the
/// workspaces, connects them, and carries out what the player chooses on the home.
class CommunityHost : public QWidget, private Bilingual
{
    Q_OBJECT

public:
    /// Creates the pages of an instance. A callback, as `ui/instance` must not be included here.
    using PageMaker = std::function<QList<BasePage*>(BaseInstance*)>;
    explicit CommunityHost(PageMaker makeInstancePages, QWidget* parent = nullptr);
    ~CommunityHost() override;

    // These show the community in the main window. If a page cannot be saved, that page is shown instead.
    void showTarnwickHome();
    /// An empty `page` shows the first one.
    void showTarnwickSettings(const QString& page);
    /// Shows a page of the community or of its pack. If the page is missing, shows the home, which tells the reason.
    void showTarnwickTools(const QString& page);
    /// Returns false unless this is the pack's instance.
    bool showTarnwickInstance(BaseInstance* instance, const QString& page);

    /// The instance whose pages are shown here, or null.
    BaseInstance* shownInstance() const;
    /// Called before the instance is launched. Returns false if a page cannot be saved.
    bool savePagesOf(const BaseInstance* instance);
    /// Returns false if a page cannot be saved.
    bool savePagesAndCloseSettings();
    /// Called before the window closes. Returns false if a page cannot be saved, or if the pack is being installed or
    /// updated, which this cancels.
    bool prepareToClose();

signals:
    void showRequested();
    /// Emitted when the player closes the settings, if they were opened from the instances.
    void instancesRequested();
    /// Emitted when `shownInstance` changes, and when its game starts or stops.
    void shownInstanceChanged();

protected:
    void changeEvent(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    // CommunityHost.cpp: construction, connections to signals, refreshing the home page and the header
    void setUpWorkspace();
    void connectHome();
    void connectServices();
    void refreshTarnwickHome();
    void refreshTarnwickHeader();

    // CommunityHostPages.cpp: the pages of the pack, and the settings
    void showWorkspace(TarnwickWorkspace* workspace);
    bool save(TarnwickWorkspace* workspace);
    void ensureTarnwickPages();
    bool applyAndCloseSettings();
    void closeSettings();

    // CommunityHostPlay.cpp: installing the pack, signing in to Microsoft, launching the game
    void launchTarnwick(bool join);
    void launchGame(bool join);
    bool ensureCanLaunch(bool join);
    void toggleInstallation();
    void updateMicrosoftState();
    void connectTarnwickMicrosoft();
    void retryMicrosoftSignIn();
    void showHomeMessage(const QString& text);

    const PageMaker m_makeInstancePages;
    TarnwickSession* const m_session;
    TarnwickPack* const m_pack;
    TarnwickResidents* const m_residents;
    QStackedWidget* const m_pages; ///< contains the workspaces
    TarnwickHome* const m_home;
    TarnwickNewsPage* const m_news;
    TarnwickWorkspace* const m_workspace;
    TarnwickWorkspace* m_settings = nullptr; ///< the launcher's settings; null while they are closed

    QPointer<BaseInstance> m_shownInstance; ///< the instance whose pages are in `m_workspace`
    QString m_microsoftMessage;             ///< the result of the last sign-in, for the player
    bool m_isVerifying = false;             ///< the pack's files are being checked before a launch
    bool m_isPainted = false;
};
