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

/// One kind of what the community publishes: "bulletin", "article" and "notice" as cards of which one can be open,
/// "news" as the text of the site's public page.
class TarnwickFeed : public QWidget, public Bilingual
{
    Q_OBJECT

public:
    /// Without `manager`, faces are downloaded through that of the application.
    explicit TarnwickFeed(const QString& kind, QWidget* parent = nullptr, QNetworkAccessManager* manager = nullptr);

    void setFrench(bool french);
    /// Posts are for players with access only. Without a session the feed asks the public pages.
    void setSession(TarnwickSession* session);
    /// Does nothing within a minute after the service refused the posts: the player's button asks at once.
    void reload();

    /// What the site's news page has to say, without the page around it.
    static QString publicNewsArticles(const QString& html);

    static bool isPlayerName(const QString& name);
    /// Empty when no player can have this name.
    static QUrl playerFaceUrl(const QString& name);
    /// Null when it is not the picture of a face.
    static QPixmap decodePlayerFace(const QByteArray& data);
    /// The face of one of the player's accounts, which know a new skin at once. Null for all other players.
    static QPixmap ownFace(const QString& name);
    /// `done` gets null when there is none. It is not called once `context` has gone.
    static void fetchPlayerFace(QNetworkAccessManager* network, const QString& name, const QObject* context,
                                std::function<void(const QPixmap& face)> done);

signals:
    /// To a page of the site.
    void linkRequested(const QUrl& url);

private:
    bool isNews() const { return m_kind == "news"; }
    bool hasAccess() const;
    QLayout* createStatusLine();
    QWidget* createBrowser();
    QWidget* createPostList();
    void applyAppearance();
    void status(const Wording& wording, bool retry);

    QNetworkReply* requestPublicPage() const;
    void readAnswer(QNetworkReply* reply);
    void showRefusal();
    void showPosts(const QByteArray& answer);
    void showPublicText(const QByteArray& answer);
    void followSession();
    void forgetPlayer();
    /// Ignores the answers to all requests that are under way.
    void dropRequests();

    void setContent(const QString& html);
    void setEntries(const QJsonArray& entries);
    void removePosts();
    void addPost(const QJsonObject& entry);
    TarnwickPost* findPost(const QString& id) const;
    /// After the posts have changed.
    void openPost(const QString& previousId);
    void toggle(TarnwickPost* post);

    void showOwnFaces();
    void loadFace(const QString& name, QLabel* label);
    void loadPhoto(const QString& id, TarnwickPostPhoto* photo);

    const QString m_kind;
    const QPointer<QNetworkAccessManager> m_manager;
    QPointer<TarnwickSession> m_session;
    QPointer<QNetworkReply> m_reply;
    int m_generation = 0;  ///< answers to requests of earlier ones are ignored
    QTimer* const m_pause; ///< runs after a refusal

    QLabel* const m_status;
    Wording m_statusText;
    QPushButton* const m_refresh;

    // Of the news.
    TextBrowser* m_browser = nullptr;
    QString m_html;

    // Of the posts.
    QScrollArea* m_scroll = nullptr;
    QVBoxLayout* m_column = nullptr;
    QJsonArray m_entries;
    QList<TarnwickPost*> m_posts;
    QString m_openId;
    QString m_defaultId; ///< of the post that opened by itself
    QHash<QString, QPixmap> m_faces;
};
