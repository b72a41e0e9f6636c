// SPDX-License-Identifier: GPL-3.0-or-later
#include "appearance/PixmapCache.h"

#include "kit/LogCapture.h"

#include <QSemaphore>
#include <QTest>
#include <QThreadPool>

#include <atomic>
#include <future>

using namespace std::chrono_literals;

namespace {

QPixmap dot(const QColor& color)
{
    QPixmap pixmap(4, 4);
    pixmap.fill(color);
    return pixmap;
}

/// A cache whose clock the test controls.
class TimedCache : public PixmapCache
{
public:
    // Moves the clock on first and then counts a miss at the new time, so the pause is the gap
    // since the previous miss. The result tells whether the cache grew.
    bool missAfter(std::chrono::milliseconds pause) { return countMiss(m_now += pause); }

private:
    std::chrono::steady_clock::time_point m_now;
};

} // namespace

// QPixmapCache is shared by the whole process, so each test begins with the contents and limit
// that cleanup() left behind. Most tests create a PixmapCache of their own, because the static
// functions work only while one exists.
class tst_PixmapCache : public QObject
{
    Q_OBJECT

private slots:
    // Some tests raise the limit, and others count on starting at 10240.
    void cleanup()
    {
        QPixmapCache::clear();
        QPixmapCache::setCacheLimit(10240);
    }

    void serves_data()
    {
        QTest::addColumn<bool>("fromWorker");
        QTest::newRow("the main thread") << false;
        QTest::newRow("a worker thread") << true;
    }
    void serves()
    {
        QFETCH(bool, fromWorker);
        PixmapCache cache;
        const QPixmap red = dot(Qt::red);

        // The faults are collected because QVERIFY in the lambda would only leave the lambda, and
        // the test would go on.
        QStringList faults;
        const auto use = [&] {
            QPixmap found;
            const QPixmapCache::Key key = PixmapCache::insert(red);
            // Equal cache keys mean that the very same picture came back, not just one that looks
            // alike.
            if (!PixmapCache::find(key, &found) || found.cacheKey() != red.cacheKey())
                faults << "not found by its key";
            PixmapCache::remove(key);
            if (PixmapCache::find(key, &found))
                faults << "found by its key after its removal";

            found = {};
            if (!PixmapCache::insert("red", red) || !PixmapCache::find("red", &found) || found.isNull())
                faults << "not found by name";
            PixmapCache::remove("red");
            if (PixmapCache::find("red", &found))
                faults << "found by name after its removal";

            // With the default threshold, 15 quick misses pass and the 16th makes the cache grow.
            for (int miss = 0; miss < 15; ++miss) {
                if (PixmapCache::markCacheMissByEviciton())
                    faults << "grew too early";
            }
            if (!PixmapCache::markCacheMissByEviciton())
                faults << "did not grow";
        };
        if (fromWorker) {
            const auto done = std::async(std::launch::async, use);
            // QTRY_VERIFY handles events while it waits, so a call from the worker that needs the
            // main thread can be answered. Waiting on the future directly would stop the event
            // loop.
            QTRY_VERIFY(done.wait_for(0s) == std::future_status::ready);
        } else {
            use();
        }
        QCOMPARE(faults, QStringList());
    }

    void replacesOnlyWhatIsThere()
    {
        PixmapCache cache;
        QPixmap found;
        QPixmapCache::Key key;
        // A key that was never inserted has nothing to replace; the call fails and must not turn
        // the key into a valid one.
        QVERIFY(!cache._replace(key, dot(Qt::red)));
        QVERIFY(!key.isValid());

        key = cache._insert(dot(Qt::red));
        const QPixmap green = dot(Qt::green);
        QVERIFY(cache._replace(key, green));
        QVERIFY(cache._find(key, &found));
        QCOMPARE(found.cacheKey(), green.cacheKey());
    }

    void growsWhenPicturesFallOutTooFast()
    {
        TimedCache cache;
        cache._setFastEvictionThreshold(3);
        const auto misses = [&cache](std::initializer_list<std::chrono::milliseconds> pauses) {
            QList<bool> grown;
            for (const auto pause : pauses)
                grown << cache.missAfter(pause);
            return grown;
        };
        // The threshold of 3 lets three misses pass, and the fourth in a row grows the cache by
        // 10240. A gap of 999 ms still counts as quick.
        QCOMPARE(misses({0ms, 100ms, 999ms, 100ms}), QList<bool>({false, false, false, true}));
        QCOMPARE(cache._cacheLimit(), 20480);
        // The count begins anew after growing. The miss after 1000 ms starts another run, the next
        // two are its second and third, and the miss on the following line is the fourth, so the
        // cache grows again.
        QCOMPARE(misses({100ms, 100ms, 1000ms, 100ms, 100ms}), QList<bool>(5, false)); // a pause restarts the count
        QCOMPARE(misses({100ms}), QList<bool>({true}));
        QCOMPARE(cache._cacheLimit(), 30720);
    }

    void growsUpToALimit()
    {
        TimedCache cache;
        cache._setFastEvictionThreshold(0);
        // One step below leaves a gap of one: 536870911 - 10241 + 10240 is 536870910. The next
        // step would go past the maximum and is cut to 536870911, where the limit then stays.
        cache._setCacheLimit(536870911 - 10241);
        LogCapture log;
        QVERIFY(cache.missAfter(0ms));
        QCOMPARE(cache._cacheLimit(), 536870910);
        for (int again = 0; again < 2; ++again) {
            // A threshold of 0 lets no miss pass, so even one after a full second counts. The
            // result stays true at the maximum, where nothing grows any more.
            QVERIFY(cache.missAfter(1s));
            QCOMPARE(cache._cacheLimit(), 536870911);
        }
        const QString reached =
            "0 pixmap cache misses by eviction happened too fast, doing nothing as the cache size reached it's limit";
        QCOMPARE(log.texts(QtDebugMsg),
                 QStringList({"0 pixmap cache misses by eviction happened too fast, increasing cache size to 536870910",
                              reached, reached}));
        // The highest limit must still be one with which pictures can be stored.
        QVERIFY(cache._insert("still works", dot(Qt::red)));
    }

    void findsNothingBeforeAndAfterItsLife()
    {
        // Without an instance the static functions report failure: false, or an invalid key.
        // remove() simply has to return.
        const auto findsNothing = [] {
            QPixmap found;
            PixmapCache::remove("red");
            return !PixmapCache::insert("red", dot(Qt::red)) && !PixmapCache::find("red", &found) &&
                   !PixmapCache::insert(dot(Qt::red)).isValid() && !PixmapCache::markCacheMissByEviciton();
        };
        QVERIFY(findsNothing());
        auto cache = std::make_unique<PixmapCache>();
        QVERIFY(PixmapCache::insert("red", dot(Qt::red)));
        cache.reset();
        QVERIFY(findsNothing());
    }

    void mayGoWhileThreadsCall()
    {
        std::atomic_bool stop = false;
        std::vector<std::future<void>> workers;
        for (int worker = 0; worker < 3; ++worker) {
            workers.push_back(std::async(std::launch::async, [&stop] {
                QPixmap found;
                while (!stop)
                    PixmapCache::find("red", &found);
            }));
        }
        // The rounds alternate between handling events, which lets waiting calls be served, and
        // only yielding, so that a cache can also go while calls are pending. Nothing is compared;
        // the test passes if it neither crashes nor hangs.
        for (int round = 0; round < 200; ++round) {
            PixmapCache cache;
            if (round % 2)
                QCoreApplication::processEvents();
            else
                QThread::yieldCurrentThread();
        }
        // The workers loop until they see this flag, so it must be set before get() waits for
        // them.
        stop = true;
        for (auto& worker : workers)
            worker.get();
    }

    /// Must be the last test. If it fails, the program never ends.
    void letsTheApplicationEnd()
    {
        // The application owns this cache, which therefore lives on until the application is
        // destroyed.
        new PixmapCache(qApp);
        // The task shares ownership of the semaphore, since it may still run after this function
        // has returned.
        auto started = std::make_shared<QSemaphore>();
        QThreadPool::globalInstance()->start([started] {
            started->release();
            PixmapCache::remove("red");
        });
        // Makes sure that the task has begun before the test ends. QCoreApplication's destructor
        // waits for the global thread pool, so a remove() that waited for the main thread in turn
        // would block for good.
        started->acquire();
    }
};

QTEST_MAIN(tst_PixmapCache)
#include "tst_PixmapCache.moc"
