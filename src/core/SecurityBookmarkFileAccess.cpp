// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/SecurityBookmarkFileAccess.h"

#include <QDir>

namespace {

/// For systems without a sandbox, where the path gives access.
class PathBookmarks : public BookmarkBackend
{
public:
    QByteArray create(const QString& path) override { return mark + path.toUtf8(); }

    QUrl resolve(const QByteArray& bookmark, bool& stale) override
    {
        const QString path = QString::fromUtf8(bookmark.mid(mark.size()));
        if (!bookmark.startsWith(mark) || !QDir::isAbsolutePath(path))
            return {};
        stale = false;
        return QUrl::fromLocalFile(path);
    }

    bool start(const QUrl&) override { return true; }
    void stop(const QUrl&) override {}

private:
    const QByteArray mark = "path-1:";
};

} // namespace

SecurityBookmarkFileAccess::SecurityBookmarkFileAccess(std::unique_ptr<BookmarkBackend> backend)
    : m_backend(backend ? std::move(backend) : std::make_unique<PathBookmarks>())
{
}

SecurityBookmarkFileAccess::~SecurityBookmarkFileAccess()
{
    for (const QUrl& url : std::as_const(m_activeURLs))
        m_backend->stop(url);
}

QByteArray SecurityBookmarkFileAccess::pathToSecurityScopedBookmark(const QString& path)
{
    return urlToSecurityScopedBookmark(QUrl::fromLocalFile(path));
}

QByteArray SecurityBookmarkFileAccess::urlToSecurityScopedBookmark(const QUrl& url)
{
    if (!url.isLocalFile())
        return {};
    const QString path = url.toLocalFile();
    QByteArray bookmark = m_paths.value(path);
    if (bookmark.isEmpty())
        bookmark = m_backend->create(path);
    if (bookmark.isEmpty())
        return {};

    // Stops the access that the file dialog and perhaps `create` have started. The bookmark replaces it.
    m_backend->stop(url);
    m_backend->stop(url);

    bool stale = false;
    const QUrl resolved = m_backend->resolve(bookmark, stale);
    if (!resolved.isValid())
        return {};
    record(bookmark, resolved);
    startUsingSecurityScopedBookmark(bookmark, stale);
    return bookmark;
}

QUrl SecurityBookmarkFileAccess::securityScopedBookmarkToURL(QByteArray& bookmark, bool& stale)
{
    if (bookmark.isEmpty())
        return {};
    const QUrl url = m_backend->resolve(bookmark, stale);
    if (!url.isValid())
        return {};
    if (stale) {
        const QByteArray fresh = m_backend->create(url.toLocalFile());
        if (fresh.isEmpty())
            return {};
        bookmark = fresh;
    }
    record(bookmark, url);
    return url;
}

bool SecurityBookmarkFileAccess::startUsingSecurityScopedBookmark(QByteArray& bookmark, bool& stale)
{
    QUrl url = m_bookmarks.value(bookmark);
    if (!url.isValid())
        url = securityScopedBookmarkToURL(bookmark, stale);
    if (!url.isValid() || m_activeURLs.contains(url))
        return false;

    m_backend->stop(url); // resolving may have counted as a start
    if (!m_backend->start(url))
        return false;
    m_activeURLs.insert(url);
    return true;
}

void SecurityBookmarkFileAccess::stopUsingSecurityScopedBookmark(const QByteArray& bookmark)
{
    const QUrl url = m_bookmarks.value(bookmark);
    if (!m_activeURLs.remove(url))
        return;
    m_backend->stop(url);
    m_backend->stop(url);
    m_paths.remove(url.toLocalFile());
    m_bookmarks.remove(bookmark);
}

void SecurityBookmarkFileAccess::record(const QByteArray& bookmark, const QUrl& url)
{
    m_paths.insert(url.toLocalFile(), bookmark);
    m_bookmarks.insert(bookmark, url);
}
