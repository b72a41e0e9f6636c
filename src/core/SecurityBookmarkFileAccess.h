// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QByteArray>
#include <QHash>
#include <QSet>
#include <QUrl>

#include <memory>

/// What the platform does with bookmarks. It counts starts and stops per URL.
class BookmarkBackend
{
public:
    virtual ~BookmarkBackend() = default;

    /// Empty when the platform refuses.
    virtual QByteArray create(const QString& path) = 0;
    /// Invalid when the bookmark leads nowhere. A stale one still resolves, but wants to be made anew.
    virtual QUrl resolve(const QByteArray& bookmark, bool& stale) = 0;
    virtual bool start(const QUrl& url) = 0;
    virtual void stop(const QUrl& url) = 0;
};

/// Keeps folders that the player chose reachable on later runs where the system confines the launcher to a
/// sandbox: a bookmark is a block of bytes that opens the folder again. Where there is no sandbox, a
/// bookmark is just the folder's path.
class SecurityBookmarkFileAccess
{
public:
    explicit SecurityBookmarkFileAccess(std::unique_ptr<BookmarkBackend> backend = nullptr);
    ~SecurityBookmarkFileAccess();
    Q_DISABLE_COPY_MOVE(SecurityBookmarkFileAccess)

    /// These two also start the access. Empty on failure.
    QByteArray pathToSecurityScopedBookmark(const QString& path);
    QByteArray urlToSecurityScopedBookmark(const QUrl& url);

    /// Replaces the bytes of a stale bookmark; the caller stores the new ones. Invalid on failure.
    QUrl securityScopedBookmarkToURL(QByteArray& bookmark, bool& stale);

    /// True when this call opened the access, false when it was open already or is refused.
    bool startUsingSecurityScopedBookmark(QByteArray& bookmark, bool& stale);
    void stopUsingSecurityScopedBookmark(const QByteArray& bookmark);

private:
    void record(const QByteArray& bookmark, const QUrl& url);

    std::unique_ptr<BookmarkBackend> m_backend;
    QHash<QByteArray, QUrl> m_bookmarks;
    QHash<QString, QByteArray> m_paths;
    QSet<QUrl> m_activeURLs;
};
