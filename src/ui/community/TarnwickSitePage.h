// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/common/BasePage.h"
#include "ui/community/Bilingual.h"

#include <QPointer>
#include <QTimer>
#include <QUrl>
#include <QWidget>

class QLabel;
class QNetworkReply;
class QPushButton;
class QQuickView;
class QVBoxLayout;
class TarnwickSession;
class VisibilityWatcher;

/// Shows a section of the community's site in a web view. The live map requires Discord, the wiki is public.
///
/// The web view starts a web engine, which takes some hundred megabytes. So the view is only created when a page is
/// first shown, and only if `loadWebViewLibrary` was called.
class TarnwickSitePage : public QWidget, public BasePage, public Bilingual
{
    Q_OBJECT

public:
    enum Section { Map, Wiki };

    TarnwickSitePage(Section section, TarnwickSession* session, QWidget* parent = nullptr);

    /// Must be called before the application object is created. Otherwise, the pages only show an error.
    static void loadWebViewLibrary();

    QString id() const override { return m_section == Map ? "map" : "wiki"; }
    QString displayName() const override { return m_section == Map ? text("Carte", "Map") : QString("Wiki"); }
    QIcon icon() const override { return QIcon(":/tarnwick/icon.png"); }
    void openedImpl() override;

    void setFrench(bool french);
    void reload();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private slots:
    void pageReady(const QUrl& url, bool hasErrorStatus);
    void pageFailed();
    void openInBrowser(const QUrl& link);
    void moveFocusFromView(bool forward);
    void showMenu(QObject* request);
    void showDialog(QObject* request);
    void unloadView();

private:
    enum class State { Unlinked, Loading, Loaded, Failed };

    void setState(State state);
    void updateViewVisibility();
    void requestUnload();
    void deleteView();
    void recreateView();
    void refresh();
    QString discordConnectionStatus() const;
    void onCredentialsChanged();
    void deleteCookies();
    bool createBrowser();
    void navigate(const QUrl& url);
    /// Runs JavaScript in the page. Returns whether the script was started.
    bool evaluate(const QString& script);
    void requestTicket();
    void handleTicket(QNetworkReply* reply);

    const Section m_section;
    TarnwickSession* const m_session;
    VisibilityWatcher* const m_visibility;
    QVBoxLayout* m_layout;
    QPushButton* m_backButton;
    QPushButton* m_connectButton;
    QPushButton* m_refreshButton;
    QLabel* m_status;

    QQuickView* m_view = nullptr;   ///< contains the web view
    QWidget* m_container = nullptr; ///< owns the view
    QUrl m_url;                     ///< the last URL that was requested, or loaded from the site
    QPointer<QNetworkReply> m_ticket;
    QTimer m_unloadTimer{this};    ///< deletes the view after some minutes out of sight
    QTimer m_answerTimer{this};    ///< replaces the view when its page hangs
    bool m_isRestoring = false;    ///< a new view is loading the page of the deleted one
    State m_state = State::Failed; ///< until the page is first opened
};
