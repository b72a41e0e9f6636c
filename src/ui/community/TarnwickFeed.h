// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "ui/community/Bilingual.h"

#include <QHash>
#include <QJsonArray>
#include <QPixmap>
#include <QPointer>
#include <QWidget>

#include <functional>

class QLabel;
class QNetworkAccessManager;
class QNetworkReply;
class QPushButton;
class QScrollArea;
class QTimer;
class QVBoxLayout;
class TarnwickPost;
class TarnwickPostPhoto;
class TarnwickSession;
class TextBrowser;

/// Shows one kind of the community's posts: "bulletin", "article" and "notice" as a list in which one post can be open,
/// "news" as the text of the site's public page.
class TarnwickFeed : public QWidget, public Bilingual
{
    Q_OBJECT

public:
    /// `manager` downloads the players' faces. Null uses that of the application.
    explicit TarnwickFeed(const QString& kind, QWidget* parent = nullptr, QNetworkAccessManager* manager = nullptr);

    void setFrench(bool french);
    /// Sets the session that requests the posts, which only players with access can see. Without a session, the feed
    /// loads the site's public pages.
    void setSession(TarnwickSession* session);
    /// Does nothing for a minute after the service has refused a request. The player's button ignores that pause.
    void reload();

    /// Extracts the articles from the HTML of the site's news page.
    static QString publicNewsArticles(const QString& html);

    static bool isPlayerName(const QString& name);
    /// Empty for an invalid name.
    static QUrl playerFaceUrl(const QString& name);
    /// Null when the data is not the picture of a face.
    static QPixmap decodePlayerFace(const QByteArray& data);
    /// The face from an account in the launcher, which has a new skin earlier than the service. Null for other players.
    static QPixmap accountFace(const QString& name);
    /// Passes the face to `done`, or null on errors. `done` is not called after `context` was deleted.
    static void fetchPlayerFace(QNetworkAccessManager* network, const QString& name, const QObject* context,
                                std::function<void(const QPixmap& face)> done);

signals:
    /// Emitted when the player clicks a link to a page of the site.
    void linkRequested(const QUrl& url);

private:
    bool isNewsFeed() const { return m_kind == "news"; }
    bool hasAccess() const;
    QLayout* createStatusLine();
    QWidget* createBrowser();
    QWidget* createPostList();
    void applyAppearance();
    void status(const Wording& wording, bool retry);

    QNetworkReply* requestPublicPage() const;
    void readAnswer(QNetworkReply* reply);
    void handleAccessDenied();
    void showPosts(const QByteArray& answer);
    void showPublicText(const QByteArray& answer);
    void onSessionChanged();
    void clearUntilConnected();
    /// Makes this feed ignore the answers to all running requests.
    void cancelRequests();

    void setContent(const QString& html);
    void setEntries(const QJsonArray& entries);
    void removePosts();
    void addPost(const QJsonObject& entry);
    TarnwickPost* findPost(const QString& id) const;
    /// Called after the posts have changed. Opens the first post if it is new, or else the one with `previousId`.
    void restoreOpenPost(const QString& previousId);
    void toggle(TarnwickPost* post);

    void showOwnAccountFaces();
    void loadFace(const QString& name, QLabel* label);
    void loadPhoto(const QString& id, TarnwickPostPhoto* photo);

    const QString m_kind;
    const QPointer<QNetworkAccessManager> m_manager;
    QPointer<TarnwickSession> m_session;
    QPointer<QNetworkReply> m_reply;
    int m_generation = 0;         ///< increased to ignore the answers to earlier requests
    QTimer* const m_backoffTimer; ///< runs after a refused request

    QLabel* const m_status;
    Wording m_statusText;
    QPushButton* const m_refresh;

    // Only used for news.
    TextBrowser* m_browser = nullptr;
    QString m_html;

    // Only used for posts.
    QScrollArea* m_scroll = nullptr;
    QVBoxLayout* m_column = nullptr;
    QJsonArray m_entries;
    QList<TarnwickPost*> m_posts;
    QString m_openId;
    QString m_defaultId; ///< the post that was opened without a click
    QHash<QString, QPixmap> m_faces;
};
