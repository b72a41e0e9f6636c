// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/SecurityBookmarkFileAccess.h"

/// Plays the folder bookmarks of a sandboxed system. The test owns `System`, which must outlive this object.
class FakeBookmarks : public BookmarkBackend
{
public:
    struct System
    {
        bool refuses = false;
        bool stale = false;
        int created = 0;
        QHash<QUrl, int> open; ///< how often access to a folder was started and not stopped
    };

    explicit FakeBookmarks(System& system) : m_system(system) {}

    QByteArray create(const QString& path) override
    {
        return m_system.refuses ? QByteArray() : QByteArray::number(++m_system.created) + ':' + path.toUtf8();
    }

    QUrl resolve(const QByteArray& bookmark, bool& stale) override
    {
        if (!bookmark.contains(':'))
            return {};
        stale = m_system.stale;
        const QUrl url = QUrl::fromLocalFile(bookmark.mid(bookmark.indexOf(':') + 1));
        ++m_system.open[url];
        return url;
    }

    bool start(const QUrl& url) override
    {
        if (!m_system.refuses)
            ++m_system.open[url];
        return !m_system.refuses;
    }

    void stop(const QUrl& url) override
    {
        int& count = m_system.open[url];
        count = qMax(0, count - 1);
    }

private:
    System& m_system;
};
