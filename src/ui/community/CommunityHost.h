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

/// The community's half of the main window: session, official pack, residents, home and workspaces. It tells them of
/// each other, and does what the player asks of the home.
class CommunityHost : public QWidget, private Bilingual
{
    Q_OBJECT

public:
    /// Makes the pages of an instance, which lie in a folder above this one.
    using PageMaker = std::function<QList<BasePage*>(BaseInstance*)>;
    explicit CommunityHost(PageMaker makeInstancePages, QWidget* parent = nullptr);
    ~CommunityHost() override;

    // Each brings the community to the front. A page that refuses to be left is shown instead.
    void showTarnwickHome();
    /// An empty page is the first one.
    void showTarnwickSettings(const QString& page);
    /// A page of the community or of its pack. Where there is none now, the home tells why.
    void showTarnwickTools(const QString& page);
    /// False for any instance but that of the pack.
    bool showTarnwickInstance(BaseInstance* instance, const QString& page);

    /// The instance whose pages are here, or null.
    BaseInstance* shownInstance() const;
    /// Before it is launched. False when one of its pages refuses.
    bool savePagesOf(const BaseInstance* instance);
    /// Saves all pages and closes the settings. False when a page refuses.
    bool prepareToLeave();
    /// Cancels a running pack operation, else saves all pages. Whether the window may close.
    bool prepareToClose();

signals:
    void broughtForward();
    /// The player leaves the settings, which were opened from there.
    void instancesRequested();
    /// Emitted when `shownInstance` changes, and when its game starts or stops.
    void shownInstanceChanged();

protected:
    void changeEvent(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;

private:
    // CommunityHost.cpp: construction, signals, and the state that all parts show
    void createWorkspace();
    void connectHome();
    void connectServices();
    void refreshTarnwickHome();
    void refreshTarnwickHeader();

    // CommunityHostPages.cpp: the pages of the pack, and the settings
    void bringForward(TarnwickWorkspace* workspace);
    bool save(TarnwickWorkspace* workspace);
    void ensureTarnwickPages();
    bool leaveSettings();
    void dropSettings();

    // CommunityHostPlay.cpp: installing the pack, signing in to Microsoft, launching the game
    void launchTarnwick(bool join);
    void launchVerified(bool join);
    bool mayLaunch(bool join);
    void installTarnwick();
    void refreshMicrosoftSignIn();
    void connectTarnwickMicrosoft();
    void renewMicrosoftSignIn();
    void tellAtHome(const QString& text);

    const PageMaker m_makeInstancePages;
    TarnwickSession* const m_session;
    TarnwickPack* const m_pack;
    TarnwickResidents* const m_residents;
    QStackedWidget* const m_pages; ///< the workspaces
    TarnwickHome* const m_home;
    TarnwickNewsPage* const m_news;
    TarnwickWorkspace* const m_workspace;
    TarnwickWorkspace* m_settings = nullptr; ///< of the launcher, while they are open

    QPointer<BaseInstance> m_shownInstance; ///< whose pages the workspace has
    QString m_microsoftMessage;             ///< how the last sign-in ended
    bool m_isVerifying = false;             ///< before a launch
    bool m_isPainted = false;
};
