// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/PixmapCache.h"
#include "resources/CachedImage.h"

#include <QTest>

// Checks that a pixmap held in the cache is scaled, fetched again through a callback once it was
// dropped, and not shown if the cache had no room for it. CachedImage is not handed the cache, so
// a test creates a PixmapCache first. The callback may call `set` while `pixmap` runs, and that
// same call then returns the new pixmap.
class tst_CachedImage : public QObject
{
    Q_OBJECT

private slots:
    void comesBackOnceWhenItWasDropped()
    {
        PixmapCache cache;
        QImage picture(200, 100, QImage::Format_RGB32);
        picture.fill(Qt::red);
        CachedImage image;
        int reloads = 0;
        const auto reload = [&] {
            reloads++;
            image.set(picture);
        };
        QVERIFY(image.pixmap({}, Qt::KeepAspectRatio, reload).isNull());

        image.set(picture);
        // Without a size, 200 x 100 is scaled by 0.64 to 128 x 64.
        QCOMPARE(image.pixmap({}, Qt::KeepAspectRatio, reload).size(), QSize(128, 64));
        QCOMPARE(image.pixmap({32, 32}, Qt::IgnoreAspectRatio, reload).size(), QSize(32, 32));
        QCOMPARE(reloads, 0);

        cache._clear();
        cache._setFastEvictionThreshold(0);
        const int limit = cache._cacheLimit();
        QVERIFY(!image.pixmap({}, Qt::KeepAspectRatio, reload).isNull());
        QCOMPARE(reloads, 1);
        QVERIFY(cache._cacheLimit() > limit); // the cache counts each miss, and grows

        cache._clear();
        // This callback sets no picture, so both calls get null and each of them tries again.
        int attempts = 0;
        for (int i = 0; i < 2; i++)
            QVERIFY(image.pixmap({}, Qt::KeepAspectRatio, [&] { attempts++; }).isNull());
        QCOMPARE(attempts, 2);
    }

    void keepsStripsSmall()
    {
        PixmapCache cache;
        CachedImage image;
        image.set(QImage(1, 1'000'000, QImage::Format_RGB32));
        QCOMPARE(image.pixmap({}, Qt::KeepAspectRatio, [] {}).size(), QSize(64, 1024));
    }

    void isNotShownWhenTheCacheRefusedIt()
    {
        PixmapCache cache;
        const int limit = cache._cacheLimit();
        // With a limit of 0 the cache takes nothing. The callback must not run then, not even on
        // the second call.
        cache._setCacheLimit(0);
        CachedImage image;
        image.set(QImage(64, 64, QImage::Format_RGB32));
        QVERIFY(image.pixmap({}, Qt::KeepAspectRatio, [] { QFAIL("there is nothing to reload"); }).isNull());
        QVERIFY(image.pixmap({}, Qt::KeepAspectRatio, [] { QFAIL("there is nothing to reload"); }).isNull());
        cache._setCacheLimit(limit);
    }
};

QTEST_MAIN(tst_CachedImage)
#include "tst_CachedImage.moc"
