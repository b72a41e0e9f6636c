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
class SeenByPlayer;
class TarnwickSession;

/// A section of the community's site in a web view. The live map takes a link with Discord, the wiki is public.
///
/// The web view is the system's, which starts a web engine of some hundred megabytes: only at the first page that is
/// shown, and only in a program that was prepared for it.
class TarnwickSitePage : public QWidget, public BasePage, public Bilingual
{
    Q_OBJECT

public:
    enum Section { Map, Wiki };

    TarnwickSitePage(Section section, TarnwickSession* session, QWidget* parent = nullptr);

    /// To be called before the application object is made. Without it there is no web view, and pages say that they
    /// could not load.
    static void prepareWebView();

    QString id() const override { return m_section == Map ? "map" : "wiki"; }
    QString displayName() const override { return m_section == Map ? text("Carte", "Map") : QString("Wiki"); }
    QIcon icon() const override { return QIcon(":/tarnwick/icon.png"); }
    void openedImpl() override;

    void setFrench(bool french);
    void reload();

private slots:
    void pageReady(const QUrl& url);
    void pageFailed();
    void openInBrowser(const QUrl& link);
    void passKeyboardOn(bool forward);

private:
    enum class State { Unlinked, Loading, Loaded, Failed };

    void setState(State state);
    void showView();
    void letViewGo();
    void bringViewBack();
    QString linkStatus() const;
    void takeNewLink();
    void deleteCookies();
    bool createBrowser();
    void navigate(const QUrl& url);
    /// Whether the script was started.
    bool evaluate(const QString& script);
    void askForTicket();
    void takeTicket(QNetworkReply* reply);

    const Section m_section;
    TarnwickSession* const m_session;
    SeenByPlayer* const m_seen;
    QVBoxLayout* m_layout;
    QPushButton* m_backButton;
    QPushButton* m_connectButton;
    QPushButton* m_refreshButton;
    QLabel* m_status;

    QQuickView* m_view = nullptr;   ///< with a web view in it
    QWidget* m_container = nullptr; ///< owns the view
    QUrl m_url;                     ///< what was last sent to the view, or loaded from the site
    QPointer<QNetworkReply> m_ticket;
    QTimer m_patience{this};       ///< deletes a view that nobody has seen for minutes
    bool m_isReturning = false;    ///< a new view loads the page that the deleted one had
    State m_state = State::Failed; ///< until the first opening
};
