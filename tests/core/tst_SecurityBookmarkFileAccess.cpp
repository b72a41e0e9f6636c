// SPDX-License-Identifier: GPL-3.0-or-later
#include "core/SecurityBookmarkFileAccess.h"

#include "kit/FakeBookmarks.h"

#include <QTest>

// Drives SecurityBookmarkFileAccess through a fake bookmark system whose state is the shared
// m_system. The tests set its refuses and stale flags, and read back how many bookmarks were
// created and how often each folder is open. The last test uses the default constructor instead,
// where no grant is involved.
class tst_SecurityBookmarkFileAccess : public QObject
{
    Q_OBJECT

private slots:
    // The fakes work on this one member, so counts and flags left by one test would distort the
    // next.
    void init() { m_system = {}; }

    void makesOneBookmarkPerFolder()
    {
        SecurityBookmarkFileAccess access(std::make_unique<FakeBookmarks>(m_system));
        QVERIFY(access.urlToSecurityScopedBookmark(QUrl("https://localhost/mods")).isEmpty());
        QCOMPARE(m_system.created, 0);

        const QByteArray bookmark = access.pathToSecurityScopedBookmark("/mods");
        QVERIFY(!bookmark.isEmpty());
        // Asking again for the same folder gives the known bookmark, so the count of created ones
        // stays at 1.
        QCOMPARE(access.pathToSecurityScopedBookmark("/mods"), bookmark);
        QCOMPARE(m_system.created, 1);

        m_system.refuses = true;
        QVERIFY(access.pathToSecurityScopedBookmark("/other").isEmpty());
    }

    void opensAndClosesAccess()
    {
        bool stale = false;
        // The fake's bookmarks read as a number, a colon and the path. This one was not made by
        // the object under test, as after a restart.
        QByteArray bookmark = "1:/mods";
        {
            SecurityBookmarkFileAccess access(std::make_unique<FakeBookmarks>(m_system));
            QVERIFY(access.startUsingSecurityScopedBookmark(bookmark, stale));
            // A second start is refused while the first is active. The count stays at 1, so a
            // single stop brings it to 0.
            QVERIFY(!access.startUsingSecurityScopedBookmark(bookmark, stale));
            QCOMPARE(m_system.open.value(QUrl("file:///mods")), 1);
            access.stopUsingSecurityScopedBookmark(bookmark);
            QCOMPARE(m_system.open.value(QUrl("file:///mods")), 0);

            m_system.refuses = true;
            // A failed start must not leave the bookmark marked as active, or the retry below
            // would be refused as a duplicate.
            QVERIFY(!access.startUsingSecurityScopedBookmark(bookmark, stale));
            m_system.refuses = false;
            QVERIFY(access.startUsingSecurityScopedBookmark(bookmark, stale));
        }
        // The last start had no matching stop: destroying the object closes the access.
        QCOMPARE(m_system.open.value(QUrl("file:///mods")), 0);
    }

    void renewsAStaleBookmark()
    {
        SecurityBookmarkFileAccess access(std::make_unique<FakeBookmarks>(m_system));
        const QByteArray old = access.pathToSecurityScopedBookmark("/mods");
        m_system.stale = true;
        QByteArray bookmark = old;
        bool stale = false;
        QCOMPARE(access.securityScopedBookmarkToURL(bookmark, stale), QUrl("file:///mods"));
        QVERIFY(stale);
        // Resolving replaces the caller's bookmark in place, so the caller has to store the new
        // bytes.
        QVERIFY(bookmark != old);
        QCOMPARE(access.pathToSecurityScopedBookmark("/mods"), bookmark);
    }

    void needsNoGrantWithoutASandbox()
    {
        // Unless encoded, "#" would start a fragment in a URL and "%20" would turn into a space.
        // Only the bookmark passes from one object to the other, so it has to carry the whole
        // path.
        const QString path = "/tmp/mods #1 ü%20";
        QByteArray bookmark = SecurityBookmarkFileAccess().pathToSecurityScopedBookmark(path);
        SecurityBookmarkFileAccess nextRun;
        // Starts as true to show that the call clears it.
        bool stale = true;
        QCOMPARE(nextRun.securityScopedBookmarkToURL(bookmark, stale).toLocalFile(), path);
        QVERIFY(!stale);

        for (QByteArray unreadable : {"", "/tmp", "book\0\0"})
            QVERIFY(!nextRun.securityScopedBookmarkToURL(unreadable, stale).isValid());
    }

private:
    FakeBookmarks::System m_system;
};

QTEST_GUILESS_MAIN(tst_SecurityBookmarkFileAccess)
#include "tst_SecurityBookmarkFileAccess.moc"
