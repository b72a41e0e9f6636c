// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include <QByteArray>
#include <QHash>
#include <QSet>
#include <QUrl>

#include <memory>

/// The platform's implementation of bookmarks. It counts starts and stops per URL.
class BookmarkBackend
{
public:
    virtual ~BookmarkBackend() = default;

    /// Returns an empty bookmark when the platform refuses.
    virtual QByteArray create(const QString& path) = 0;
    /// Returns an invalid URL for a broken bookmark. A stale one still resolves, but should be created again.
    virtual QUrl resolve(const QByteArray& bookmark, bool& stale) = 0;
    virtual bool start(const QUrl& url) = 0;
    virtual void stop(const QUrl& url) = 0;
};

/// Keeps folders that the player chose accessible in later runs when the launcher runs in a sandbox. A bookmark is a
/// byte array that gives access to a folder again; without a sandbox, it is just the folder's path.
class SecurityBookmarkFileAccess
{
public:
    explicit SecurityBookmarkFileAccess(std::unique_ptr<BookmarkBackend> backend = nullptr);
    ~SecurityBookmarkFileAccess();
    Q_DISABLE_COPY_MOVE(SecurityBookmarkFileAccess)

    /// These two create a bookmark and start the access. They return an empty one on failure.
    QByteArray pathToSecurityScopedBookmark(const QString& path);
    QByteArray urlToSecurityScopedBookmark(const QUrl& url);

    /// Recreates a stale `bookmark`, which the caller has to store. Returns an invalid URL on failure.
    QUrl securityScopedBookmarkToURL(QByteArray& bookmark, bool& stale);

    /// Returns true when this call started the access, false when it was started already or is refused.
    bool startUsingSecurityScopedBookmark(QByteArray& bookmark, bool& stale);
    void stopUsingSecurityScopedBookmark(const QByteArray& bookmark);

private:
    void record(const QByteArray& bookmark, const QUrl& url);

    std::unique_ptr<BookmarkBackend> m_backend;
    QHash<QByteArray, QUrl> m_bookmarks;
    QHash<QString, QByteArray> m_paths;
    QSet<QUrl> m_activeURLs;
};
