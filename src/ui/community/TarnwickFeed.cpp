// SPDX-License-Identifier: GPL-3.0-or-later
#include "ui/community/TarnwickFeed.h"

#include "accounts/AccountList.h"
#include "core/AppServices.h"
#include "core/BuildConfig.h"
#include "ui/common/TextBrowser.h"
#include "ui/community/TarnwickAppearance.h"
#include "ui/community/TarnwickPost.h"
#include "ui/community/TarnwickSession.h"
#include "ui/community/TarnwickSite.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QLabel>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QTimer>
#include <QUrlQuery>
#include <QUuid>
#include <QVBoxLayout>

namespace {

// Loads one kind of community content and shows it, either as web text in a browser or as a column
// of posts. `reload` starts at most one request at a time, through the session if there is one and
// otherwise from a public page, and `readAnswer` passes the result on to the widgets.
// `m_generation` ties the parts together: a request remembers its value, and an answer with an
// older value is dropped. Changes of the session, language or palette clear, rebuild or restyle
// what is shown.
constexpr Bilingual::Wording noStatus = {"", ""};
constexpr Bilingual::Wording connectDiscord = {"Connectez Discord pour lire les publications.",
                                               "Connect Discord to read posts."};
constexpr Bilingual::Wording noPosts = {"Aucune publication", "No posts"};

bool isAccessDenied(int httpStatus)
{
    // Redirects count as refusals: 302 is denied like 401 and 403, while 404 and 500 are ordinary
    // errors.
    return httpStatus == 401 || httpStatus == 403 || (httpStatus >= 300 && httpStatus < 400);
}

} // namespace

TarnwickFeed::TarnwickFeed(const QString& kind, QWidget* parent, QNetworkAccessManager* manager)
    : QWidget(parent)
    , m_kind(kind)
    , m_manager(manager)
    , m_backoffTimer(new QTimer(this))
    , m_status(new QLabel(this))
    , m_statusText(noStatus)
    , m_refresh(new QPushButton(this))
{
    setObjectName("feed-" + kind);
    m_backoffTimer->setSingleShot(true);
    m_backoffTimer->setInterval(60000);

    auto* layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addLayout(createStatusLine());
    layout->addWidget(isNewsFeed() ? createBrowser() : createPostList(), 1);

    if (const AppServices* services = AppServices::instance(); services && services->accounts())
        connect(services->accounts(), &AccountList::listChanged, this, &TarnwickFeed::showOwnAccountFaces);
    // The watcher calls `applyAppearance` at once, which uses the browser or the scroll area, so
    // the layout has to be filled before this.
    new TarnwickAppearance::PaletteWatcher(this, [this] { applyAppearance(); });
    status(isNewsFeed() ? Wording{"Contenu du site Tarnwick", "Content from the Tarnwick website"} : noStatus, false);
    setFrench(true);
}

QLayout* TarnwickFeed::createStatusLine()
{
    m_status->setObjectName("feedStatus");
    m_status->setTextFormat(Qt::PlainText);
    m_status->setWordWrap(true);
    m_refresh->setObjectName("refresh-" + m_kind);
    connect(m_refresh, &QPushButton::clicked, this, [this] {
        m_backoffTimer->stop();
        reload();
    });
    auto* line = new QHBoxLayout;
    line->addWidget(m_status, 1);
    line->addWidget(m_refresh);
    return line;
}

QWidget* TarnwickFeed::createBrowser()
{
    m_browser = new TextBrowser(this);
    m_browser->setObjectName("feedContent-" + m_kind);
    m_browser->setMinimumHeight(260);
    m_browser->setLinkHandler([this](const QUrl& link) {
        // Links in the text can be relative and are completed with the site's address before the
        // check. A link that leads elsewhere emits nothing.
        const QUrl target = TarnwickSite::url("/").resolved(link);
        if (TarnwickSite::isOurs(target))
            emit linkRequested(target);
        return true;
    });
    return m_browser;
}

QWidget* TarnwickFeed::createPostList()
{
    m_scroll = new QScrollArea(this);
    m_scroll->setObjectName("postScroll");
    m_scroll->setFrameShape(QFrame::NoFrame);
    m_scroll->setWidgetResizable(true);
    m_scroll->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_scroll->setMinimumSize(0, 0);
    m_scroll->setFocusPolicy(Qt::NoFocus); // the posts scroll the area with the arrow keys
    auto* posts = new QWidget;
    auto* layout = new QVBoxLayout(posts);
    layout->setContentsMargins(0, 0, 8, 0);
    // The posts have a layout of their own, so that `removePosts` can empty it without taking away
    // the stretch below.
    layout->addLayout(m_column = new QVBoxLayout);
    layout->addStretch(); // not `Qt::AlignTop`, which would cut off long texts
    m_column->setSpacing(16);
    m_scroll->setWidget(posts);
    return m_scroll;
}

void TarnwickFeed::applyAppearance()
{
    const QString style =
        TarnwickAppearance::resolveStyleSheet("QLabel#feedStatus, QLabel#postAuthor {color:@muted; font-size:12px;}"
                                              "QTextBrowser {background:@surface; color:@text;}");
    // The first call always gets past this, as the feed has no style sheet yet. Later, an equal
    // result means that the same column of colours is in use, so the rest is up to date as well.
    if (styleSheet() == style)
        return;
    setStyleSheet(style);
    if (!isNewsFeed()) {
        TarnwickAppearance::applyStyleSheet(m_scroll, TarnwickAppearance::slimScrollBars);
        for (TarnwickPost* post : m_posts)
            post->updateLinks();
        return;
    }
    // A default style sheet affects only HTML that is set afterwards. The text is therefore set
    // again, and the scroll position, which this resets, is put back.
    m_browser->document()->setDefaultStyleSheet(TarnwickAppearance::resolveStyleSheet(
        "body {color:@text; font-size:14px;} h2,h3 {font-size:18px;} a {color:@link;} p {margin-bottom:12px;}"));
    const int position = m_browser->verticalScrollBar()->value();
    m_browser->setHtml(m_html);
    m_browser->verticalScrollBar()->setValue(position);
}

void TarnwickFeed::setFrench(bool french)
{
    const bool isOther = french != m_isFrench;
    m_isFrench = french;
    m_refresh->setText(text("Actualiser", "Refresh"));
    m_status->setText(text(m_statusText));
    if (m_kind == "bulletin")
        setAccessibleName(text("Intendance", "Stewardship"));
    else if (m_kind == "article")
        setAccessibleName("Gazette");
    else if (m_kind == "notice")
        setAccessibleName(text("Tableau d'affichage", "Notice board"));
    if (!isOther)
        return;
    cancelRequests(); // the answers would be in the previous language
    // `m_entries` is emptied by the exchange, so that `setEntries` sees a difference and builds
    // the posts again in the new language. Passing the field itself would compare equal and change
    // nothing.
    if (!m_entries.isEmpty())
        setEntries(std::exchange(m_entries, {}));
}

// Keeps the wording in both languages, so that `setFrench` can translate the line later. An empty
// text hides the label. The refresh button stays visible for news, and otherwise appears only with
// `retry`.
void TarnwickFeed::status(const Wording& wording, bool retry)
{
    m_statusText = wording;
    m_status->setText(text(wording));
    m_status->setVisible(!m_status->text().isEmpty());
    m_refresh->setVisible(retry || isNewsFeed());
}

void TarnwickFeed::setSession(TarnwickSession* session)
{
    // Without this, signals of the previous session would still clear or reload the feed.
    if (m_session)
        m_session->disconnect(this);
    m_session = session;
    if (!session)
        return;
    connect(session, &TarnwickSession::credentialsChanged, this, &TarnwickFeed::clearUntilConnected);
    connect(session, &TarnwickSession::changed, this, &TarnwickFeed::onSessionChanged);
}

bool TarnwickFeed::hasAccess() const
{
    // Needs a session, which callers check first. A profile without this field compares unequal
    // and so gives no access.
    return m_session->linked() && m_session->profile()["access"].toObject()["status"] == "granted";
}

void TarnwickFeed::clearUntilConnected()
{
    // The pause belonged to the old credentials, and new ones should be able to load at once.
    m_backoffTimer->stop();
    cancelRequests();
    setContent({});
    m_faces.clear();
    // Has to follow `setContent`, which ends with the status "No posts" for a list of posts.
    status(connectDiscord, false);
}

void TarnwickFeed::onSessionChanged()
{
    if (!hasAccess()) {
        cancelRequests();
        setContent({});
    } else if (isVisible() && !m_session->busy()) {
        reload();
    }
}

void TarnwickFeed::cancelRequests()
{
    // The number has to change first: `abort` emits `finished` before it returns, and the handler
    // from `reload` then finds an older number and skips the answer. It also resets `m_reply`, so
    // a new request can start right away.
    ++m_generation;
    if (m_reply)
        m_reply->abort();
}

void TarnwickFeed::reload()
{
    if (m_reply || m_backoffTimer->isActive())
        return;
    if (m_session && !hasAccess()) {
        setContent({});
        m_faces.clear();
        status(connectDiscord, false);
        return;
    }
    // Posts that are already shown stay without a loading text while they are being refreshed.
    if (m_posts.isEmpty())
        status({"Chargement…", "Loading…"}, false);
    m_reply = m_session ? m_session->feed(m_kind, m_isFrench) : requestPublicPage();
    // The reply is the receiver here, so it is deleted even if the feed no longer exists when it
    // finishes. As the deletion is deferred, `readAnswer` can still use it.
    connect(m_reply, &QNetworkReply::finished, m_reply, &QObject::deleteLater);
    connect(m_reply, &QNetworkReply::finished, this, [this, generation = m_generation] {
        // Reset even for an outdated answer, because `reload` does nothing while `m_reply` is set.
        QNetworkReply* reply = std::exchange(m_reply, nullptr);
        if (generation == m_generation)
            readAnswer(reply);
    });
}

QNetworkReply* TarnwickFeed::requestPublicPage() const
{
    QUrlQuery query;
    if (!isNewsFeed())
        query.addQueryItem("kind", m_kind);
    // For articles in French, the query is `kind=article&lang=fr`. News has only the language.
    query.addQueryItem("lang", m_isFrench ? "fr" : "en");
    QUrl url = isNewsFeed() ? QUrl(BuildConfig.newsPageURL) : TarnwickSite::url("/communaute/flux");
    url.setQuery(query);
    QNetworkRequest request(url);
    request.setRawHeader("Accept", isNewsFeed() ? "text/html" : "application/json");
    // A request that hangs ends with an error after 20 seconds. Otherwise `m_reply` would stay set
    // and block `reload`.
    request.setTransferTimeout(20000);
    // Redirects are not followed but arrive as answers with their 3xx status, which `readAnswer`
    // relies on.
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::ManualRedirectPolicy);
    return TarnwickSite::get(AppServices::instance()->network(), request);
}

void TarnwickFeed::readAnswer(QNetworkReply* reply)
{
    const int httpStatus = reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt();
    if (!isNewsFeed() && isAccessDenied(httpStatus))
        handleAccessDenied();
    else if (reply->error() != QNetworkReply::NoError || httpStatus != 200)
        status({"Contenu indisponible — Réessayez", "Content unavailable — Retry"}, true);
    else if (m_session)
        showPosts(reply->readAll());
    else
        showPublicText(reply->readAll());
}

void TarnwickFeed::handleAccessDenied()
{
    setContent({});
    if (!m_session) {
        status({"Les publications communautaires restent privées. En mode local, les comptes sont simulés : aucun "
                "contenu privé n'est affiché.",
                "Community posts stay private. Accounts are simulated in local mode, so no private content is "
                "displayed."},
               true);
        return;
    }
    status({"Reconnectez Discord.", "Reconnect Discord."}, true);
    // `refresh` emits `changed`, and this feed then reloads. The timer prevents a loop of refused requests.
    m_backoffTimer->start();
    m_session->refresh();
}

void TarnwickFeed::showPosts(const QByteArray& answer)
{
    // Invalid JSON gives an empty object, which fails the check below like an unknown version
    // does.
    const QJsonObject feed = QJsonDocument::fromJson(answer).object();
    if (feed["version"] == 1 && feed["entries"].isArray()) {
        setEntries(feed["entries"].toArray());
    } else {
        setContent({});
        status({"Contenu indisponible", "Content unavailable"}, true);
    }
}

void TarnwickFeed::showPublicText(const QByteArray& answer)
{
    const QString html = isNewsFeed() ? publicNewsArticles(QString::fromUtf8(answer))
                                      : QJsonDocument::fromJson(answer)["html"].toString();
    setContent(html);
    // Posts without text need no branch of their own, as `setContent` has already set "No posts"
    // for them.
    if (!html.isEmpty())
        status({"Dernières publications du site", "Latest website posts"}, false);
    else if (isNewsFeed())
        status({"Aucune publication disponible", "No posts available"}, false);
}

void TarnwickFeed::setContent(const QString& html)
{
    if (isNewsFeed()) {
        // An equal text is not set again, which keeps the reader's scroll position.
        if (std::exchange(m_html, html) != html)
            m_browser->setHtml(html);
        return;
    }
    // Also removes a text label from an earlier call, and resets the open and default posts.
    setEntries({});
    if (html.isEmpty())
        return;
    // Only shows the text, as a whole HTML page does not fit into a card.
    TextBrowser page;
    page.setHtml(html);
    auto* words = new QLabel(TarnwickPost::shorten(page.toPlainText()));
    // Text from the page that looks like markup is shown literally instead of being read as HTML.
    words->setTextFormat(Qt::PlainText);
    words->setTextInteractionFlags(Qt::TextSelectableByMouse | Qt::TextSelectableByKeyboard);
    // Lets the label become narrower than its text asks for, since the area has no horizontal
    // scroll bar.
    words->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    words->setWordWrap(true);
    m_column->addWidget(words);
}

void TarnwickFeed::setEntries(const QJsonArray& entries)
{
    if (isNewsFeed())
        return;
    // Equal entries keep their posts, including the open one. The second condition is for a column
    // that holds just the text label from `setContent`: it is in neither list, so comparing the
    // entries would not remove it.
    if (entries != m_entries || m_posts.isEmpty()) {
        m_entries = entries;
        // Raised before `addPost`, which may start loading faces, so that those do not count as
        // earlier requests.
        ++m_generation;
        removePosts();
        const qsizetype maxPosts = m_kind == "bulletin" ? 1 : 3;
        // Skipped entries use up their place: of four articles with an invalid second id, the
        // first and third are shown.
        for (qsizetype i = 0; i < std::min(maxPosts, entries.size()); ++i)
            addPost(entries[i].toObject());
        restoreOpenPost(std::exchange(m_openId, {}));
    }
    status(entries.isEmpty() ? noPosts : noStatus, false);
}

void TarnwickFeed::removePosts()
{
    m_posts.clear();
    // The layout hands over each item, which is deleted here, and returns null when it is empty.
    // The widgets are deleted later, so they are hidden now to keep them from showing next to the
    // new posts.
    while (const std::unique_ptr<QLayoutItem> item{m_column->takeAt(0)}) {
        item->widget()->hide();
        item->widget()->deleteLater();
    }
}

void TarnwickFeed::addPost(const QJsonObject& entry)
{
    const QString id = entry["id"].toString();
    // An id must be a UUID in its usual form without braces, in upper or lower case. Text that
    // cannot be parsed, or that has braces, differs after the conversion. An id that is already in
    // the list is skipped too.
    if (QUuid(id).toString(QUuid::WithoutBraces).compare(id, Qt::CaseInsensitive) != 0 || findPost(id))
        return;
    auto* post = new TarnwickPost(m_kind, entry, m_isFrench, m_scroll->widget());
    connect(post, &TarnwickPost::toggled, this, [this, post] { toggle(post); });
    connect(post, &TarnwickPost::linkRequested, this, &TarnwickFeed::linkRequested);
    m_column->addWidget(post);
    // Has to come before `append`, as `last` must still be the preceding post.
    post->setTabOrderAfter(m_posts.isEmpty() ? m_refresh : m_posts.last()->lastTabStop());
    m_posts.append(post);
    if (post->face())
        loadFace(post->author(), post->face());
}

TarnwickPost* TarnwickFeed::findPost(const QString& id) const
{
    const auto post = std::find_if(m_posts.begin(), m_posts.end(), [&](TarnwickPost* one) { return one->id() == id; });
    return post == m_posts.end() ? nullptr : *post;
}

void TarnwickFeed::restoreOpenPost(const QString& previousId)
{
    const bool hasDefault = !m_posts.isEmpty() && (m_kind == "bulletin" || m_kind == "article");
    const QString previousDefault = std::exchange(m_defaultId, hasDefault ? m_posts.first()->id() : QString());
    // Suppose A was the default and the new list is B, A, C. If A was open, or none was, B opens.
    // If the player had opened C, it stays open. When A is still first, a list that the player
    // closed stays closed. Notices have no default, so just the previous post can open again.
    const bool hasNews = hasDefault && m_defaultId != previousDefault;
    const bool opensDefault = hasNews && (previousId == previousDefault || !findPost(previousId));
    if (TarnwickPost* post = findPost(opensDefault ? m_defaultId : previousId))
        toggle(post);
    if (opensDefault)
        m_scroll->verticalScrollBar()->setValue(0);
}

void TarnwickFeed::toggle(TarnwickPost* post)
{
    // Read before the loop, which changes the state of this post. Opening one post closes the
    // others, and toggling the open one leaves none open.
    const bool opens = !post->isOpen();
    for (TarnwickPost* each : m_posts)
        each->setOpen(opens && each == post);
    m_openId = opens ? post->id() : QString();
    // Photos are requested when a post opens, not when the list is built.
    if (opens && post->photo())
        loadPhoto(post->id(), post->photo());
}
